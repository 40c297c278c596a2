/*
 * Tests the rank of symmetric covariance matrices and inverts them in place. The eigenvalues are
 * taken from the triangle above the diagonal, while the inversions read and write the one below,
 * so testRank and invertInUnits need both filled. Up to order 3 the inverse comes from closed
 * formulas, beyond that from a Cholesky factorization. invertInUnits scales first, then judges the
 * eigenvalues, then inverts and scales back; if it stops after the first scaling, the matrix stays
 * scaled. The entries at the end only choose between double and float.
 */
#include "stats/util/inverse.hpp"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>

#include "common/memory.hpp"
#include "stats/common/linear_algebra.hpp"
#include "zyn_stats.h"

namespace stats {
namespace {

template <class T>
struct Limits;
template <>
struct Limits<double> {
  // The cast yields 1000 times the smallest subnormal, so `tiny` does little more than tell a
  // number from zero, while `positive` is the bound up to which a least eigenvalue calls for a
  // lift.
  static constexpr double tiny = std::bit_cast<double>(std::uint64_t{1000}), positive = 1e-15;
};
template <>
struct Limits<float> {
  static constexpr float tiny = std::bit_cast<float>(std::uint32_t{1000}), positive = 1e-6f;
};

template <class T>
void invert2(T* c) {
  const T a = c[0], b = c[1], d = c[3], determinant = a * d - b * b;
  c[0] = d / determinant;
  c[1] = -b / determinant;
  c[3] = a / determinant;
}

template <class T>
void invert3(T* m) {
  const T f = m[0], e = m[1], d = m[2], a = m[4], b = m[5], c = m[8];
  // For a diagonal matrix of 1, 2 and 4 both the minor and the determinant are 8, and the diagonal
  // becomes 1, 0.5 and 0.25.
  const T minor = a * c - b * b, determinant = f * minor + ((2 * d * b + -(c * e)) * e + -(a * (d * d)));
  m[0] = minor / determinant;
  m[1] = (b * d - c * e) / determinant;
  m[2] = (b * e - a * d) / determinant;
  m[4] = (c * f - d * d) / determinant;
  m[5] = (d * e - b * f) / determinant;
  m[8] = (a * f - e * e) / determinant;
}

template <class T>
std::int32_t invertByFactors(std::int64_t p, T* c) {
  std::int64_t info;
  LinearAlgebra<T>::potrf("L", &p, c, &p, &info);
  if (info != 0) return SSStatusNotPositive;
  // Works on the factor that potrf has left in the same triangle.
  LinearAlgebra<T>::potri("L", &p, c, &p, &info);
  return info == 0 ? SSStatusOk : SSStatusNotInvertible;
}

// In ascending order. Of the matrix only the triangle above the diagonal is lost.
template <class T>
std::int32_t findEigenvalues(std::int64_t p, T* c, T* eigenvalues) {
  if (p == 1) {
    eigenvalues[0] = c[0];
    return SSStatusOk;
  }
  const Buffer<T> buffer(4 * p);
  if (!buffer) return SSStatusNoMemory;
  T *const diagonal = buffer.data(), *const work = diagonal + p;
  // syev overwrites the diagonal together with the triangle it reads; the copy is put back so that
  // the lower half stays whole.
  for (std::int64_t j = 0; j < p; ++j) diagonal[j] = c[j + j * p];
  const std::int64_t room = 3 * p;
  std::int64_t info;
  LinearAlgebra<T>::syev("N", "U", &p, c, &p, eigenvalues, work, &room, &info);
  for (std::int64_t j = 0; j < p; ++j) c[j + j * p] = diagonal[j];
  return info == 0 ? SSStatusOk : SSStatusNoEigenvalues;
}

}  // namespace

template <class T>
std::int32_t testRank(std::int64_t p, T* c) {
  constexpr T tiny = Limits<T>::tiny;
  if (p == 1) {
    if (c[0] > 0) return SSStatusOk;
    // Negated so that a NaN ends here as well.
    if (!(c[0] >= -tiny)) return SSStatusRankTooLow;
    c[0] = tiny;
    return SSStatusOk;
  }
  const Buffer<T> eigenvalues(p);
  if (!eigenvalues) return SSStatusNoMemory;
  if (const std::int32_t status = findEigenvalues(p, c, eigenvalues.data())) return status;
  if (!(eigenvalues[0] <= Limits<T>::positive)) return SSStatusOk;
  T* const end = eigenvalues.data() + p;
  const T* const usable = std::find_if(eigenvalues.data() + 1, end, [=](T value) { return value >= tiny; });
  if (usable == end) return SSStatusRankTooLow;
  // With eigenvalues 0, 2 and 5 the diagonal grows by 0.02, which moves them to 0.02, 2.02 and
  // 5.02.
  for (std::int64_t j = 0; j < p; ++j) c[j + j * p] += T(0.01) * *usable;
  return SSStatusOk;
}

template <class T>
std::int32_t invert(std::int64_t p, T* c) {
  if (p == 1) c[0] = 1 / c[0];
  if (p == 2) invert2(c);
  if (p == 3) invert3(c);
  return p <= 3 ? std::int32_t{SSStatusOk} : invertByFactors(p, c);
}

template <class T>
std::int32_t invertInUnits(std::int64_t p, T* c, bool ofFloats, std::int64_t* rank) {
  const Buffer<T> buffer(2 * p);
  if (!buffer) return SSStatusNoMemory;
  // Powers of two, which change no digit and follow those of the caller's units; 0 without a variance
  T *const units = buffer.data(), *const eigenvalues = units + p, *const end = eigenvalues + p;
  for (std::int64_t j = 0; j < p; ++j) {
    const T variance = c[j + j * p];
    // Half the negated exponent, rounded down, brings a normal variance between 0.5 and 2: 9 has
    // exponent 3, its unit is 2^-2, and 9/16 comes out.
    units[j] = variance == 0 ? 0 : std::isnormal(variance) ? std::ldexp(T(1), -std::ilogb(variance) >> 1) : 1;
  }
  const auto scale = [&] {
    for (std::int64_t k = 0; k < p; ++k)
      for (std::int64_t j = 0; j < p; ++j) c[j + k * p] = c[j + k * p] * units[j] * units[k];
  };
  scale();
  // Row and column are zero by now. The 1 keeps the matrix invertible and adds an eigenvalue of 1,
  // which the rank leaves out again.
  for (std::int64_t j = 0; j < p; ++j)
    if (units[j] == 0) c[j + j * p] = 1;
  if (const std::int32_t status = findEigenvalues(p, c, eigenvalues)) return status;

  // The rounding errors of distances are divided by the least eigenvalue: of floats this leaves 14 bits.
  if (sizeof(T) == sizeof(float) && eigenvalues[0] < T(0x1p-10)) return needsDoubles;
  // Where variables follow from others, rounding leaves tiny eigenvalues of either sign. A little more on the
  // diagonal covers them, and leaves 17 bits of distances; more for data that were rounded to floats before.
  // Whoever breaks such a rule is far out all the same.
  const T rounding = ofFloats ? 0x1p-24 : 0x1p-36;
  // Twice a negative eigenvalue is enough to turn its sign: -2^-34 gets 2^-33 added and ends at
  // 2^-34.
  const T least = std::max(rounding * end[-1], -2 * eigenvalues[0]);
  const T* const usable = std::find_if(eigenvalues, end, [=](T value) { return value > least; });
  if (usable == end) return SSStatusRankTooLow;
  const bool dependent = usable > eigenvalues;
  for (std::int64_t j = 0; dependent && j < p; ++j) c[j + j * p] += least;
  // Eigenvalues 0, 1, 1, 2 with one constant variable give 3 usable ones less 1, a rank of 2.
  if (rank) *rank = end - usable - std::count(units, eigenvalues, T(0));

  const std::int32_t status = dependent ? invertByFactors(p, c) : invert(p, c);  // determinants lose digits
  scale();  // an inverse returns by the same factors
  return status;
}

template std::int32_t testRank(std::int64_t, double*);
template std::int32_t testRank(std::int64_t, float*);
template std::int32_t invert(std::int64_t, double*);
template std::int32_t invert(std::int64_t, float*);
template std::int32_t invertInUnits(std::int64_t, double*, bool, std::int64_t*);
template std::int32_t invertInUnits(std::int64_t, float*, bool, std::int64_t*);

}  // namespace stats

using namespace stats;

std::int32_t __ebodTestCovRank(std::int64_t p, double* covariance) { return testRank(p, covariance); }
std::int32_t __ebosTestCovRank(std::int64_t p, float* covariance) { return testRank(p, covariance); }
std::int32_t __ebodInvCov(std::int64_t p, double* covariance) { return invert(p, covariance); }
std::int32_t __ebosInvCov(std::int64_t p, float* covariance) { return invert(p, covariance); }
