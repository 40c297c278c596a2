/*
 * Computes means, variances and covariances with simple loops that the library's results are timed
 * against. Both public functions first find the means, then add up products of deviations from
 * them and divide by n - 1, so n must be at least 2. In each step the layout decides the order of
 * the loops: with rows one variable is summed to its end, with columns all variables advance
 * together, and so memory is read in sequence in both cases. The caller provides all arrays, and
 * the means are left in one of them as a second result.
 */
#include "bench/stats/plain.hpp"

namespace plain {
namespace {

// The sum of term(i), or of term(j, i) for each j
template <class T>
T sum(std::int64_t n, auto term) {
  T sum = 0;
  for (std::int64_t i = 0; i < n; ++i) sum += term(i);
  return sum;
}
template <class T>
void sums(std::int64_t p, std::int64_t n, T* sums, auto term) {
  // The sums are cleared here, so the caller's array may hold anything.
  for (std::int64_t j = 0; j < p; ++j) sums[j] = 0;
  for (std::int64_t i = 0; i < n; ++i)
    for (std::int64_t j = 0; j < p; ++j) sums[j] += term(j, i);
}

template <class T>
void means(const T* x, std::int64_t p, std::int64_t n, bool rows, T* mean) {
  if (rows)
    for (std::int64_t j = 0; j < p; ++j) mean[j] = sum<T>(n, [&](auto i) { return x[j * n + i]; });
  else
    sums(p, n, mean, [&](auto j, auto i) { return x[i * p + j]; });
  for (std::int64_t j = 0; j < p; ++j) mean[j] /= n;
}

}  // namespace

template <class T>
void variances(const T* x, std::int64_t p, std::int64_t n, bool rows, T* mean, T* variance) {
  means(x, p, n, rows, mean);
  const auto square = [](T d) { return d * d; };
  if (rows)
    for (std::int64_t j = 0; j < p; ++j)
      variance[j] = sum<T>(n, [&, m = mean[j]](auto i) { return square(x[j * n + i] - m); });
  else
    sums(p, n, variance, [&](auto j, auto i) { return square(x[i * p + j] - mean[j]); });
  for (std::int64_t j = 0; j < p; ++j) variance[j] /= n - 1;
}

template <class T>
void covariances(const T* x, std::int64_t p, std::int64_t n, bool rows, T* mean, T* covariance) {
  means(x, p, n, rows, mean);
  // Clears the whole matrix: the loops fill only j <= k, and the columns branch adds to what is
  // there. For p = 3 the places 0, 3, 4, 6, 7 and 8 get values and the others stay zero.
  for (std::int64_t k = 0; k < p * p; ++k) covariance[k] = 0;
  if (rows)
    for (std::int64_t k = 0; k < p; ++k)
      for (std::int64_t j = 0; j <= k; ++j)
        covariance[k * p + j] = sum<T>(
            n, [&, a = mean[j], b = mean[k]](auto i) { return (x[j * n + i] - a) * (x[k * n + i] - b); });
  else
    for (std::int64_t i = 0; i < n; ++i)
      for (std::int64_t k = 0; k < p; ++k)
        for (std::int64_t j = 0; j <= k; ++j)
          covariance[k * p + j] += (x[i * p + j] - mean[j]) * (x[i * p + k] - mean[k]);
  for (std::int64_t k = 0; k < p * p; ++k) covariance[k] /= n - 1;
}

// The templates are defined in this source file, so callers can link only to the types
// instantiated here.
template void variances(const double*, std::int64_t, std::int64_t, bool, double*, double*);
template void variances(const float*, std::int64_t, std::int64_t, bool, float*, float*);
template void covariances(const double*, std::int64_t, std::int64_t, bool, double*, double*);
template void covariances(const float*, std::int64_t, std::int64_t, bool, float*, float*);

}  // namespace plain
