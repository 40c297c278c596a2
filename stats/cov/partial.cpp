// Covariance of some variables X without the part that others, Z, explain: S_XX - S_XZ S_ZZ^-1 S_ZX.
#include <algorithm>
#include <cmath>
#include <limits>

#include "common/room.hpp"
#include "stats/common/linear_algebra.hpp"
#include "stats/common/symmetric.hpp"

namespace stats {
namespace {

// The variables of one role: 1 for X, -1 for Z
struct Members {
  // Has room for all p variables, as the count is not known beforehand; only the first `count`
  // entries are set.
  const Room<std::int64_t> list;
  std::int64_t count = 0;

  // Indices come out ascending, and other roles are left out: 1, -1, 0, 1 gives X = 0, 3 and Z =
  // 1. Without memory the count stays 0, so callers must test the list before the count.
  Members(std::int64_t p, const CallerIntegers& roles, std::int64_t role) : list(p) {
    for (std::int64_t j = 0; list && j < p; ++j)
      if (roles[j] == role) list[count++] = j;
  }
  std::int64_t operator[](std::int64_t j) const { return list[j]; }
};

// Gives covariances by the variables' original indices, whichever kind of matrix came in. A
// correlation of 0.5 between variances 4 and 9 reads as 0.5 * 2 * 3 = 3.
template <class T>
class Given {
 public:
  // A correlation matrix has the variances on its diagonal.
  Given(const Symmetric<T>& matrix, bool correlation) : matrix_(matrix), correlation_(correlation) {}

  // Of a full matrix the triangle below the diagonal counts.
  T operator()(std::int64_t j, std::int64_t k) const {
    // Blocks of Z by X ask for indices in either order, but a packed position needs the lower one
    // first.
    const std::int64_t low = std::min(j, k), high = std::max(j, k);
    const T value =
        matrix_.storage == SSMatrixFull ? matrix_.values[high + low * matrix_.p] : matrix_(low, high);
    if (!correlation_ || j == k) return value;
    const T a = std::sqrt(matrix_(j, j)), b = std::sqrt(matrix_(k, k));
    // A product alone would not do: a correlation stored as NaN stays NaN when multiplied by 0.
    return a == 0 || b == 0 ? 0 : value * a * b;  // what never changes has no correlation, but a covariance
  }
  // By columns
  void copy(const Members& rows, const Members& columns, T* block) const {
    for (std::int64_t k = 0; k < columns.count; ++k)
      for (std::int64_t j = 0; j < rows.count; ++j) *block++ = (*this)(rows[j], columns[k]);
  }

 private:
  const Symmetric<T> matrix_;
  const bool correlation_;
};

// Copies the blocks S_XX, S_ZZ and S_ZX to scratch, inverts S_ZZ there and subtracts the explained
// part from S_XX. With single variables and S_XX = 4, S_XZ = 2, S_ZZ = 2, that leaves 4 - 2 * 2 /
// 2 = 2. Results are written after the last failure return.
template <class T>
std::int32_t partialCovariance(const SSTask* task, std::uint64_t estimates, std::uint64_t methods) {
  if (!task) return SSStatusNoTask;
  // If the task has both matrices, the covariance is used.
  const bool correlation = !task->has(SSParamCovariance);
  const int input = correlation ? SSParamCorrelation : SSParamCovariance;
  if (!task->has(input)) return SSStatusNoCovariance;
  if (!task->has(input + 1)) return SSStatusNoStorage;
  if (!task->has(SSParamPartialCovIndices)) return missingStatus(SSParamPartialCovIndices);
  const bool wantsCovariance = estimates & SSEstimatePartialCovariance,
             wantsCorrelation = estimates & SSEstimatePartialCorrelation;
  for (const auto& [wanted, id] : {std::pair{wantsCovariance, SSParamPartialCovariance},
                                   {wantsCorrelation, SSParamPartialCorrelation}}) {
    if (wanted && !task->has(id)) return missingStatus(id);
    if (wanted && !task->has(id + 1)) return SSStatusNoStorage;
  }
  if (!(methods & SSMethodPartialCovariance)) return SSStatusBadMethod;
  const std::int64_t p = *task->integers(SSParamDimension);
  if (p < 1) return SSStatusBadPartialCovIndices;
  const CallerIntegers roles = task->integers(SSParamPartialCovIndices);
  const Members x(p, roles, 1), z(p, roles, -1);
  if (!x.list || !z.list) return SSStatusNoMemory;
  if (x.count == 0 || z.count == 0) return SSStatusBadPartialCovIndices;

  const std::int64_t nx = x.count, nz = z.count;
  // The square is just the four blocks: nx = 2 and nz = 3 take 4 + 9 + 6 + 6 = 25 values.
  const Room<T> room((nx + nz) * (nx + nz));
  if (!room) return SSStatusNoMemory;
  T *const xx = room.data(), *const zz = xx + nx * nx, *const zx = zz + nz * nz,
           *const explained = zx + nz * nx;
  const Given<T> given(symmetricOf<T>(*task, input, input + 1), correlation);
  given.copy(x, x, xx);
  given.copy(z, z, zz);
  given.copy(z, x, zx);
  std::int64_t info;
  LinearAlgebra<T>::potrf("U", &nz, zz, &nz, &info);
  if (info != 0) return SSStatusNotFactorized;
  // Of a variable that those before it explain, rounding may leave a little variance, which is none.
  for (std::int64_t j = 0; j < nz; ++j) {
    // The squared diagonal of the factor is the variance that the earlier Z variables leave
    // unexplained: for variances 1 and covariance 0.8, the second is 1 - 0.64 = 0.36. The negated
    // comparison also turns NaN away.
    const T left = zz[j + j * nz] * zz[j + j * nz], variance = given(z[j], z[j]);
    if (!(left >= 100 * std::numeric_limits<T>::epsilon() * variance)) return SSStatusNotFactorized;
  }
  LinearAlgebra<T>::potri("U", &nz, zz, &nz, &info);
  if (info != 0) return SSStatusNotInverted;
  // potri takes the factor and fills only the upper triangle of the inverse, but gemm reads all of
  // it.
  for (std::int64_t k = 0; k < nz; ++k)
    for (std::int64_t j = 0; j < k; ++j) zz[k + j * nz] = zz[j + k * nz];
  const T one = 1, minusOne = -1, zero = 0;
  // First S_XZ S_ZZ^-1, with S_XZ as the transpose of zx; the next call subtracts its product with
  // S_ZX from xx in place.
  LinearAlgebra<T>::gemm("T", "N", &nx, &nz, &nz, &one, zx, &nz, zz, &nz, &zero, explained, &nx);
  LinearAlgebra<T>::gemm("N", "N", &nx, &nx, &nz, &minusOne, explained, &nx, zx, &nz, &one, xx, &nx);

  // Rows and columns of a result count within X, so with X = 0, 3 variable 3 stands at index 1.
  const auto put = [&](int id, auto value) {
    const Symmetric<T> result{task->values<T>(id), nx, matrixStorage(task->word(id + 1))};
    for (std::int64_t k = 0; k < nx; ++k)
      for (std::int64_t j = 0; j <= k; ++j) result.set(j, k, value(j, k));
  };
  const auto covariance = [&](std::int64_t j, std::int64_t k) { return xx[j + k * nx]; };
  if (wantsCovariance) put(SSParamPartialCovariance, covariance);
  if (wantsCorrelation)  // with the variances on its diagonal
    put(SSParamPartialCorrelation, [&](std::int64_t j, std::int64_t k) {
      // Computed from xx, so it does not depend on the covariance being wanted too.
      const T value = covariance(j, k);
      return j == k ? value : static_cast<T>(value / rootOfProduct(covariance(j, j), covariance(k, k)));
    });
  return SSStatusOk;
}

}  // namespace
}  // namespace stats

using namespace stats;

std::int32_t _ebodSSPartialCovariance(SSTask* task, std::uint64_t estimates, std::uint64_t methods,
                                      const zyn_threading*) {
  return partialCovariance<double>(task, estimates, methods);
}
std::int32_t _ebosSSPartialCovariance(SSTask* task, std::uint64_t estimates, std::uint64_t methods,
                                      const zyn_threading*) {
  return partialCovariance<float>(task, estimates, methods);
}
