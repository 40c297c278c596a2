// Values of given ranks without sorting, for quantiles. Works on keys (see radix.hpp), so that NaNs and
// signed zeros have their places too.
//
// The range that holds the rank is cut at a pivot again and again.
#pragma once
#include <algorithm>

#include "stats/order/cut.hpp"
#include "stats/order/few.hpp"
#include "stats/order/radix.hpp"

namespace stats {

// A key that should have about as many of l .. r-1 below it as rank k. The samples come from all parts of the
// range, but not evenly spaced: cutting ordered values leaves patterns that these would hit again and again.
template <class K>
K choosePivot(const K* keys, std::int64_t l, std::int64_t r, std::int64_t k) {
  constexpr int samples = few;
  const std::int64_t count = std::min<std::int64_t>(samples, (r - l) / 16 + 3), part = (r - l) / count;
  K sample[samples];
  std::uint64_t random = r - l;
  for (std::int64_t i = 0; i < count; ++i) {
    random = random * 6364136223846793005 + 1442695040888963407;
    sample[i] = keys[l + i * part + ((random >> 40) * part >> 24)];
  }
  if constexpr (std::is_integral_v<K>)
    sortFew(sample, count);
  else
    std::sort(sample, sample + count);
  // Rather too near to the middle than too far: then the small part is the one that is left.
  const std::int64_t place = (k - l) * count / (r - l), middle = count / 2;
  return sample[place + (place < middle) - (place > middle)];
}

// Puts the key of rank k in its place, with no larger one before it and no smaller one behind it.
template <class K>
void select(K* keys, std::int64_t l, std::int64_t r, std::int64_t k) {
  constexpr int patience = 100;  // of which unlucky pivots use more than lucky ones
  const std::int64_t begin = l, end = r;
  for (int tries = 0; r - l > few && tries < patience; ++tries) {
    const K pivot = choosePivot(keys, l, r, k);
    const std::int64_t middle = cutBelow(keys, l, r, pivot);
    if (k < middle) {
      r = middle;
      continue;
    }
    if (middle > l) {
      l = middle;
      continue;
    }
    l = pivot < ~K{0} ? cutBelow(keys, l, r, pivot + 1) : r;  // behind those that equal it
    if (k < l) return;
  }
  if (r - l > few) return std::sort(keys + l, keys + r);
  // Neighbours belong where they are, so some may be sorted with the range: the processor foresees which
  // length comes next where there are few.
  const std::int64_t length = std::min((r - l + 7) / 8 * 8, end - begin);
  sortFew(keys + std::min(l, end - length), length);
}

// The same for several ranks in ascending order.
template <class K>
void select(K* keys, std::int64_t l, std::int64_t r, const std::int64_t* ranks, std::int64_t count) {
  if (count == 0) return;
  if (r - l <= few) return sortFew(keys + l, r - l);
  const std::int64_t half = count / 2, k = ranks[half];
  select(keys, l, r, k);
  select(keys, l, k, ranks, half);
  select(keys, k + 1, r, ranks + half + 1, count - half - 1);
}

// Where the quantile of an order lies between the sorted values 0 .. n-1.
template <class T>
struct Position {
  std::int64_t below, above;
  T fraction;

  Position(T order, std::int64_t n) {
    const T place = order * static_cast<T>(n - 1);
    below = std::min(static_cast<std::int64_t>(place), n - 1);
    above = std::min(below + 1, n - 1);
    fraction = place - static_cast<T>(below);
  }
  // Infinite neighbours must not count where the quantile is a value itself.
  T operator()(T a, T b) const { return fraction == 0 ? a : (1 - fraction) * a + fraction * b; }
};

// Of value(0) .. value(n - 1); `keys` has room for as many.
template <class T, class F>
T median(Key<T>* keys, std::int64_t n, F value) {
  for (std::int64_t i = 0; i < n; ++i) keys[i] = keyOf<T>(value(i));
  const Position<T> at(T(0.5), n);
  const std::int64_t ranks[] = {at.below, at.above};
  select(keys, 0, n, ranks, 2);
  return at(valueOf<T>(keys[at.below]), valueOf<T>(keys[at.above]));
}

}  // namespace stats
