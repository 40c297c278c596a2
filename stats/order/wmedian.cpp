// Quantiles of weighted observations, one order for all variables: where the sum of the weights of the sorted
// values reaches the order's part of the whole, between two values in proportion.
#include <cmath>

#include "stats/common/observations.hpp"
#include "stats/util/sort.hpp"

namespace {

template <class T>
struct Weighted {
  T value, weight;
  friend bool operator<(const Weighted& a, const Weighted& b) { return a.value < b.value; }
  friend bool operator>(const Weighted& a, const Weighted& b) { return a.value > b.value; }
  friend bool operator>=(const Weighted& a, const Weighted& b) { return a.value >= b.value; }
};

// Of sorted values; `order` is the part of the sum of all weights, `whole`, that lies below.
template <class T>
T weightedQuantile(const Weighted<T>* x, std::int64_t n, T order, T whole) {
  const T target = whole * order;
  T sum = 0;
  std::int64_t l = 0;
  for (;; ++l) {
    sum += x[l].weight;
    if (sum >= target || l == n - 1) break;
  }
  if (sum > target) {
    const T before = sum - x[l].weight;
    if (!(before > 0)) return x[l].value;
    if (n % 2 == 1 && before == (whole - x[l].weight) * order) return x[l].value;
    std::int64_t m = l - 1;
    while (m > 0 && !(x[m].weight > 0)) --m;
    const T a = x[m].value, b = x[l].value, part = (target - before) / (sum - before);
    return std::isfinite(b - a) ? a + part * (b - a) : (1 - part) * a + part * b;
  }
  if (n % 2 == 1 || l == n - 1) return x[l].value;
  std::int64_t m = l + 1;
  while (m < n - 1 && !(x[m].weight > 0)) ++m;
  return (x[l].value + x[m].value) * T(0.5);
}

template <class T>
std::int32_t weightedMedian(const SSTask* task) {
  if (!task) return SSStatusNoTask;
  for (const int id : {SSParamObservationStorage, SSParamWeights, SSParamQuantileOrders, SSParamQuantiles})
    if (!task->has(id)) return missingStatus(id);
  if (const std::int32_t status = checkObservations(*task)) return status;

  const std::int64_t p = *task->integers(SSParamDimension), n = *task->integers(SSParamObservationCount);
  const Observations<const T> x(task->values<const T>(SSParamObservations), p, n,
                                *task->integers(SSParamObservationStorage) == SSStorageRows);
  const T* const weights = task->values<const T>(SSParamWeights);
  const Buffer<Weighted<T>> sorted(n);
  if (!sorted) return SSStatusNoMemory;
  T whole = 0;
  for (std::int64_t i = 0; i < n; ++i) whole += weights[i];
  for (std::int64_t j = 0; j < p; ++j) {
    for (std::int64_t i = 0; i < n; ++i) sorted[i] = {x(j, i), weights[i]};
    quickSort(Strided<Weighted<T>>{sorted.data(), 1}, n);
    task->values<T>(SSParamQuantiles)[j] =
        weightedQuantile(sorted.data(), n, *task->values<const T>(SSParamQuantileOrders), whole);
  }
  return SSStatusOk;
}

}  // namespace

std::int32_t _ebodSSWMedian(SSTask* task, std::uint64_t, std::uint64_t, const zyn_threading*) {
  return weightedMedian<double>(task);
}
std::int32_t _ebosSSWMedian(SSTask* task, std::uint64_t, std::uint64_t, const zyn_threading*) {
  return weightedMedian<float>(task);
}
