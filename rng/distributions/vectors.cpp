// Normal vectors T z + mean, z being standard normal numbers and T a lower triangular factor.
#include "common/core_library.hpp"
#include "rng/distributions/frame.hpp"

namespace rng {
namespace {

std::int32_t gaussian(std::int32_t method, StreamHeader* stream, std::int32_t n, double* r, double a,
                      double sigma) {
  return _ebodRngGaussian(method, stream, n, r, a, sigma);
}
std::int32_t gaussian(std::int32_t method, StreamHeader* stream, std::int32_t n, float* r, float a,
                      float sigma) {
  return _ebosRngGaussian(method, stream, n, r, a, sigma);
}

// Works in place on n vectors of d numbers each. BLAS counts by columns, so a factor stored by
// rows looks to it like an upper triangle that is transposed. Rows (2, 0) and (1, 3) with z = (1,
// 1) give (2, 4).
template <class T>
void multiplyFull(const std::int32_t& d, const std::int32_t& n, const T* factor, T* r) {
  constexpr T one = 1;
  if constexpr (sizeof(T) == 8)
    core::zyn_blas4arq_dtrmm("L", "U", "T", "N", &d, &n, &one, factor, &d, r, &d);
  else
    core::zyn_blas4arq_strmm("L", "U", "T", "N", &d, &n, &one, factor, &d, r, &d);
}
template <class T>
void multiplyPacked(const std::int32_t& d, const std::int32_t& n, const T* factor, T* r) {
  constexpr T one = 1;
  if constexpr (sizeof(T) == 8)
    core::zyn_blas4arq_dptrmm("L", "L", "N", "N", &d, &n, &one, factor, r, &d);
  else
    core::zyn_blas4arq_sptrmm("L", "L", "N", "N", &d, &n, &one, factor, r, &d);
}

template <class T>
std::int32_t vectors(std::int32_t method, StreamHeader* stream, std::int32_t n, T* r, std::int32_t dimension,
                     std::int32_t storage, const T* mean, const T* factor) {
  // One component needs no matrix product: factor[0] is then its standard deviation, whatever
  // `storage` says.
  if (dimension == 1) return gaussian(method, stream, n, r, mean[0], factor[0]);
  // 64 bits, since 100000 vectors of 50000 components exceed an int32. The signs are tested
  // because two negative sizes would have a positive product.
  const std::int64_t count = n < 0 || dimension < 0 ? 0 : std::int64_t{n} * dimension;
  // An even size, so that no part leaves a spare number behind
  const std::int32_t status = count == 0 ? gaussian(method, stream, 0, r, T{0}, T{1})
                                         : inParts(count, 1 << 30, [&](std::int64_t start, std::int32_t m) {
                                             // Parts can end within a vector, as 2^30 is no
                                             // multiple of 3, say. So factor and mean have to wait
                                             // until all numbers are there.
                                             return gaussian(method, stream, m, r + start, T{0}, T{1});
                                           });
  // For a count of 0, the status is that of a call for no numbers.
  if (status < 0 || count == 0) return status;
  // Products come before the mean, which the factor must not multiply, and before the loop below
  // moves r.
  if (storage == RNG_STORAGE_FULL) multiplyFull(dimension, n, factor, r);
  if (storage == RNG_STORAGE_PACKED) multiplyPacked(dimension, n, factor, r);
  for (T* const end = r + count; r < end; r += dimension) {
    // Factor (2, 3) and mean (10, 20) turn z = (1, -1) into (12, 17).
    if (storage == RNG_STORAGE_DIAGONAL)
      for (std::int32_t j = 0; j < dimension; ++j) r[j] = r[j] * factor[j] + mean[j];
    else if (storage == RNG_STORAGE_FULL || storage == RNG_STORAGE_PACKED)
      for (std::int32_t j = 0; j < dimension; ++j) r[j] += mean[j];
  }
  return status;
}

}  // namespace
}  // namespace rng

std::int32_t _ebodRngGaussianMV(std::int32_t method, StreamHeader* stream, std::int32_t n, double* r,
                                std::int32_t dimension, std::int32_t storage, const double* mean,
                                const double* factor) {
  return rng::vectors(method, stream, n, r, dimension, storage, mean, factor);
}
std::int32_t _ebosRngGaussianMV(std::int32_t method, StreamHeader* stream, std::int32_t n, float* r,
                                std::int32_t dimension, std::int32_t storage, const float* mean,
                                const float* factor) {
  return rng::vectors(method, stream, n, r, dimension, storage, mean, factor);
}
