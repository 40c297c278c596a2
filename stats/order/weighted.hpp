// Quantiles of weighted observations: where the sum of the weights of the sorted values reaches the order's
// part of the whole, between two values in proportion.
#pragma once
#include <cmath>

#include "stats/common/observations.hpp"
#include "stats/util/sort.hpp"

namespace stats {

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

// Of every variable. 0 or SSStatusNoMemory.
template <class T>
std::int32_t weightedQuantiles(const Observations<const T>& x, const T* weights, T order, T* quantiles) {
  const Buffer<Weighted<T>> sorted(x.n);
  if (!sorted) return SSStatusNoMemory;
  T whole = 0;
  for (std::int64_t i = 0; i < x.n; ++i) whole += weights[i];
  for (std::int64_t j = 0; j < x.p; ++j) {
    for (std::int64_t i = 0; i < x.n; ++i) sorted[i] = {x(j, i), weights[i]};
    quickSort(Strided<Weighted<T>>{sorted.data(), 1}, x.n);
    quantiles[j] = weightedQuantile(sorted.data(), x.n, order, whole);
  }
  return SSStatusOk;
}

}  // namespace stats
