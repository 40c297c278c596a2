// Sorted copies of variables.
#pragma once
#include <algorithm>

#include "stats/common/observations.hpp"
#include "stats/order/radix.hpp"

namespace stats {

// Not more threads than variables, nor than have room for their scratch in `budget` bytes.
template <class T>
std::int64_t sortingThreads(std::int64_t available, std::int64_t p, std::int64_t room, std::int64_t budget) {
  return std::min({available, p, std::max<std::int64_t>(1, budget / static_cast<int>(sizeof(T)) / room)});
}

// Room that sortVariable needs, in values.
template <class T>
std::int64_t sortingScratch(const Observations<T>& to, std::int64_t n) {
  return to.observationStep == 1 ? n : 2 * n;
}

// Puts the n values of variable `from` of x, sorted, into variable `place` of `to`, which may be x itself.
template <class T>
void sortVariable(const Observations<const T>& x, std::int64_t from, const Observations<T>& to,
                  std::int64_t place, std::int64_t n, T* scratch) {
  const bool together = to.observationStep == 1;
  T* const sorted = together ? &to(place, 0) : scratch + n;
  if (&x(from, 0) != sorted)
    for (std::int64_t i = 0; i < n; ++i) sorted[i] = x(from, i);
  radixSort(sorted, scratch, n);
  for (std::int64_t i = 0; !together && i < n; ++i) to(place, i) = sorted[i];
}

}  // namespace stats
