#include "bench/stats/plain.hpp"

#include <algorithm>

namespace plain {

template <class T>
void means(const T* x, std::int64_t p, std::int64_t n, bool rows, T* mean) {
  std::fill_n(mean, p, T(0));
  if (rows)
    for (std::int64_t j = 0; j < p; ++j) {
      T sum = 0;
      for (std::int64_t i = 0; i < n; ++i) sum += x[j * n + i];
      mean[j] = sum;
    }
  else
    for (std::int64_t i = 0; i < n; ++i)
      for (std::int64_t j = 0; j < p; ++j) mean[j] += x[i * p + j];
  for (std::int64_t j = 0; j < p; ++j) mean[j] /= n;
}

template <class T>
void variances(const T* x, std::int64_t p, std::int64_t n, bool rows, const T* mean, T* variance) {
  std::fill_n(variance, p, T(0));
  if (rows)
    for (std::int64_t j = 0; j < p; ++j) {
      T sum = 0;
      for (std::int64_t i = 0; i < n; ++i) sum += (x[j * n + i] - mean[j]) * (x[j * n + i] - mean[j]);
      variance[j] = sum;
    }
  else
    for (std::int64_t i = 0; i < n; ++i)
      for (std::int64_t j = 0; j < p; ++j) variance[j] += (x[i * p + j] - mean[j]) * (x[i * p + j] - mean[j]);
  for (std::int64_t j = 0; j < p; ++j) variance[j] /= n - 1;
}

template <class T>
void covariances(const T* x, std::int64_t p, std::int64_t n, bool rows, const T* mean, T* covariance) {
  std::fill_n(covariance, p * p, T(0));
  if (rows)
    for (std::int64_t j = 0; j < p; ++j)
      for (std::int64_t k = 0; k <= j; ++k) {
        T sum = 0;
        for (std::int64_t i = 0; i < n; ++i) sum += (x[j * n + i] - mean[j]) * (x[k * n + i] - mean[k]);
        covariance[j * p + k] = sum;
      }
  else
    for (std::int64_t i = 0; i < n; ++i)
      for (std::int64_t j = 0; j < p; ++j) {
        const T d = x[i * p + j] - mean[j];
        for (std::int64_t k = 0; k <= j; ++k) covariance[j * p + k] += d * (x[i * p + k] - mean[k]);
      }
  for (std::int64_t j = 0; j < p * p; ++j) covariance[j] /= n - 1;
}

#define INSTANTIATE(T)                                                               \
  template void means(const T*, std::int64_t, std::int64_t, bool, T*);               \
  template void variances(const T*, std::int64_t, std::int64_t, bool, const T*, T*); \
  template void covariances(const T*, std::int64_t, std::int64_t, bool, const T*, T*);
INSTANTIATE(double)
INSTANTIATE(float)

}  // namespace plain
