// Mahalanobis distances, sqrt((x - m)' S (x - m)), of observations x from a center m under a matrix S, which
// normally is an inverse covariance.
#pragma once
#include <atomic>

#include "common/threading.hpp"
#include "stats/common/observations.hpp"

namespace stats {

template <class T>
struct Metric {
  const T* center;
  const T* matrix;  // p x p by columns, of which the triangle below the diagonal is read
};

// Of the observations first .. end-1. 0 or SSStatusNoMemory.
template <class T>
std::int32_t measure(const Observations<const T>& x, std::int64_t first, std::int64_t end,
                     const Metric<T>& metric, T* distances);

// body(first, end, thread) for n observations in as many parts as threads
template <class F>
void runShares(const zyn_threading* services, std::int64_t threads, std::int64_t n, F body) {
  runPerThread(services, threads, [&](std::int64_t t) { body(n * t / threads, n * (t + 1) / threads, t); });
}

// Of all observations, on that many threads; then(first, end) follows each thread's share.
template <class T, class F>
std::int32_t measureAll(const Observations<const T>& x, const Metric<T>& metric, std::int64_t threads,
                        const zyn_threading* services, T* distances, F then) {
  std::atomic<std::int32_t> failure = SSStatusOk;
  runShares(services, threads, x.n, [&](std::int64_t first, std::int64_t end, std::int64_t) {
    const std::int32_t status = measure(x, first, end, metric, distances + first);
    status ? failure.store(status) : then(first, end);
  });
  return failure;
}

// Short work is not worth sharing.
inline std::int64_t threadsFor(std::int64_t values, const zyn_threading* services) {
  return values < 10000 ? 1 : threadCount(services);
}

}  // namespace stats
