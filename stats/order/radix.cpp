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

template <class T>
std::int32_t sort(T* values, T* work, std::int64_t n) {
  if (!values || !work) return -8;
  if (n < 1) return -6;
  // Counting digits does not pay for a few values. Long digits take fewer passes, but have more places to
  // clear, and write to more of them at a time than the processor can follow outside of its cache.
  constexpr std::int64_t some = 128, several = 2048, cached = (2 << 20) / sizeof(T);
  if (n <= few) {
    Key<T> keys[few];
    std::transform(values, values + n, keys, keyOf<T>);
    sortFew(keys, n);
    std::transform(keys, keys + n, values, valueOf<T>);
  } else if (n < some)
    std::sort(values, values + n, [](T a, T b) { return keyOf(a) < keyOf(b); });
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
