// The correlation matrix closest to one that is none: negative eigenvalues are lifted next to zero, and the
// diagonal is scaled back to 1.
#include <algorithm>
#include <cmath>

#include "common/room.hpp"
#include "stats/common/linear_algebra.hpp"
#include "stats/common/symmetric.hpp"

namespace stats {
namespace {

// Two scratch copies of the given upper triangle carry the work: syev turns one into eigenvectors,
// and the other waits as the matrix to write out. Eigenvalues below the floor set here are raised
// to it, and if there were such, rebuild overwrites the second copy with the product of the
// changed parts. The result is written after the last step that can fail, so an error leaves the
// caller's matrix as it was, even in place.
template <class T>
constexpr T leastEigenvalue = sizeof(T) == sizeof(double) ? 1e-14 : 1e-6;

// With M = V diag(w) V', M becomes F F' for F = diag(M)^-1/2 V diag(w)^1/2, in the triangle above the
// diagonal.
template <class T>
void rebuild(std::int64_t p, T* vectors, const T* eigenvalues, T* diagonal, T* matrix) {
  // Sums the diagonal of V diag(w) V'. With two variables and a correlation of 1.2, the
  // eigenvalues 2.2 and -0.2 become 2.2 and 1e-14, both diagonal elements about 1.1, and the
  // scaled correlation about 1.
  std::fill_n(diagonal, p, T(0));
  for (std::int64_t j = 0; j < p; ++j)
    for (std::int64_t i = 0; i < p; ++i) {
      const T v = vectors[i + j * p];
      diagonal[i] += eigenvalues[j] * v * v;
    }
  // No root of zero here: the eigenvalues are positive once lifted, and the rows of V have length
  // 1.
  for (std::int64_t i = 0; i < p; ++i) diagonal[i] = 1 / std::sqrt(diagonal[i]);
  for (std::int64_t j = 0; j < p; ++j)
    for (std::int64_t i = 0; i < p; ++i) vectors[i + j * p] *= diagonal[i] * std::sqrt(eigenvalues[j]);
  const T one = 1, zero = 0;
  LinearAlgebra<T>::syrk("U", "N", &p, &p, &one, vectors, &p, &zero, matrix, &p);
}

template <class T>
std::int32_t parametrize(const SSTask* task, std::uint64_t methods) {
  if (!task) return SSStatusNoTask;
  const std::int64_t p = *task->integers(SSParamDimension);
  if (p < 1) return SSStatusBadDimension;
  for (const int id : {SSParamCorrelation, SSParamParametrized}) {
    if (!task->has(id)) return missingStatus(id);
    if (const std::int32_t status = checkMatrixStorage(*task, id + 1)) return status;
  }
  const Symmetric<T> given = symmetricOf<T>(*task, SSParamCorrelation, SSParamCorrelationStorage),
                     result = symmetricOf<T>(*task, SSParamParametrized, SSParamParametrizedStorage);
  const bool inPlace = given.values == result.values;
  // The full result needs more values than the packed input has, 9 against 6 for p = 3.
  if (inPlace && result.storage == SSMatrixFull && given.storage != SSMatrixFull) return SSStatusBadStorage;
  if (!(methods & SSMethodCorParametrization)) return SSStatusBadMethod;

  std::int64_t workSize = 50 * p, info;
  const Room<T> room(2 * p * p + p + workSize);
  if (!room) return SSStatusNoMemory;
  T *const matrix = room.data(), *const vectors = matrix + p * p, *const eigenvalues = vectors + p * p,
           *const work = eigenvalues + p;
  for (std::int64_t k = 0; k < p; ++k)
    for (std::int64_t j = 0; j <= k; ++j) {
      const bool one = j == k && given.storage != SSMatrixPackedByRows;  // which keeps its own diagonal
      matrix[j + k * p] = vectors[j + k * p] = one ? 1 : given(j, k);
    }
  // Reads only the upper triangle, the part filled above, and replaces the whole matrix by
  // eigenvectors in columns.
  LinearAlgebra<T>::syev("V", "U", &p, vectors, &p, eigenvalues, work, &workSize, &info);
  if (info != 0) return SSStatusNoEigenvectors;
  std::int64_t lifted = 0;
  for (std::int64_t j = 0; j < p; ++j) {
    if (std::isnan(eigenvalues[j])) return SSStatusNoEigenvectors;  // a correlation was no number
    if (eigenvalues[j] < leastEigenvalue<T>) {
      eigenvalues[j] = leastEigenvalue<T>;
      ++lifted;
    }
  }
  if (lifted == p) return SSStatusNoPositiveEigenvalues;
  // With nothing lifted, the copy still holds the given correlations, which need writing only to
  // another place or in another layout.
  if (lifted > 0)
    rebuild(p, vectors, eigenvalues, work, matrix);
  else if (inPlace && given.storage == result.storage)
    return SSStatusOk;
  // Reads from the copy, since between two packed layouts in place a write could hit an element
  // still to be read.
  for (std::int64_t k = 0; k < p; ++k)
    for (std::int64_t j = 0; j <= k; ++j) result.set(j, k, j == k ? 1 : matrix[j + k * p]);
  return SSStatusOk;
}

}  // namespace
}  // namespace stats

using namespace stats;

std::int32_t _ebodSSCorParametrization(SSTask* task, std::uint64_t, std::uint64_t methods,
                                       const zyn_threading*) {
  return parametrize<double>(task, methods);
}
std::int32_t _ebosSSCorParametrization(SSTask* task, std::uint64_t, std::uint64_t methods,
                                       const zyn_threading*) {
  return parametrize<float>(task, methods);
}
