// Digit by digit from the least significant one, each pass stable: the time grows with the count alone.
//
// All digits are counted in one pass over the keys. Digits that are the same in all of them cost no further
// pass; data with few significant digits sort in half the time.
#include "stats/order/radix.hpp"

#include <algorithm>
#include <utility>

#include "stats/order/few.hpp"
#include "stats/order/memory.hpp"

namespace stats {
namespace {

template <int digitBits, class Count, class T>
void sortByDigits(T* values, T* work, std::int64_t n) {
  constexpr int digits = (8 * sizeof(T) + digitBits - 1) / digitBits, buckets = 1 << digitBits;
  Count places[digits][buckets];  // first how many keys have the digit, then where the next one goes
  cacheAwareFill(Count{0}, places, digits * buckets);
  const auto digit = [](T key, int d) {
    return std::bit_cast<Key<T>>(key) >> (d * digitBits) & (buckets - 1);
  };

  for (std::int64_t i = 0; i < n; ++i) {
    values[i] = std::bit_cast<T>(keyOf(values[i]));
    for (int d = 0; d < digits; ++d) ++places[d][digit(values[i], d)];
  }
  const T any = values[0];
  T *from = values, *to = work;
  for (int d = 0; d < digits; ++d) {
    if (places[d][digit(any, d)] == static_cast<Count>(n)) continue;
    Count next = 0;
    for (Count& place : places[d]) next += std::exchange(place, next);
    for (std::int64_t i = 0; i < n; ++i) to[places[d][digit(from[i], d)]++] = from[i];
    std::swap(from, to);
  }
  for (std::int64_t i = 0; i < n; ++i) values[i] = valueOf<T>(std::bit_cast<Key<T>>(from[i]));
}

// Up to so many values merging takes less time than counting digits.
template <class T>
constexpr std::int64_t mostMerged = 32 * sizeof(T);

// A few at a time; then two sorted parts become one, again and again. No comparison decides a branch.
template <class T>
void sortByMerging(T* values, std::int64_t n) {
  Key<T> keys[mostMerged<T>], merged[mostMerged<T>], *from = keys, *to = merged;
  std::transform(values, values + n, keys, keyOf<T>);
  if (n > few && std::is_sorted(keys, keys + n)) return;
  for (std::int64_t i = 0; i < n; i += few) sortFew(keys + i, std::min<std::int64_t>(few, n - i));
  for (std::int64_t length = few; length < n; length *= 2) {
    Key<T>* next = to;
    for (std::int64_t first = 0; first < n; first += 2 * length) {
      std::int64_t a = first, b = std::min(first + length, n);
      const std::int64_t endA = b, endB = std::min(b + length, n);
      while (a < endA && b < endB) {
        const Key<T> low = from[a], high = from[b];
        const bool second = high < low;
        *next++ = second ? high : low;
        a += !second;
        b += second;
      }
      next = std::copy(from + b, from + endB, std::copy(from + a, from + endA, next));
    }
    std::swap(from, to);
  }
  std::transform(from, from + n, values, valueOf<T>);
}

template <class T>
std::int32_t sort(T* values, T* work, std::int64_t n) {
  if (!values || !work) return -8;
  if (n < 1) return -6;
  // Long digits take fewer passes, but have more places to clear, and write to more of them at a time than
  // the processor can follow outside of its cache.
  constexpr std::int64_t several = 2048, cached = (2 << 20) / sizeof(T);
  if (n <= mostMerged<T>)
    sortByMerging(values, n);
  else if (n < several || n > cached)
    sortByDigits<8, std::uint64_t>(values, work, n);
  else
    sortByDigits<11, std::uint32_t>(values, work, n);
  return 0;
}

}  // namespace

std::int32_t radixSort(double* values, double* work, std::int64_t n) { return sort(values, work, n); }
std::int32_t radixSort(float* values, float* work, std::int64_t n) { return sort(values, work, n); }

}  // namespace stats
