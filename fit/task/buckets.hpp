// The bucket table of the hybrid cell search. It cuts the range of the partition into `count` equal
// buckets and tells for each between which breakpoints the cells of its sites lie:
//
//   bucket of t = floor((t - x0) * scale),  scale = count / (last - x0),
//
// computed in the type of the task for breakpoints and sites alike, so that both fall the same way.
#pragma once
#include <algorithm>
#include <cstdint>

#include "zyn_fit.h"

namespace fit {

// Within 0 .. count for every site, also a NaN; the table holds count + 1 entries.
template <class T>
std::int64_t bucketOf(T t, T x0, T scale, std::int64_t count) {
  const T v = (t - x0) * scale, end = static_cast<T>(count), atLeast0 = v > 0 ? v : 0;
  return static_cast<std::int64_t>(atLeast0 < end ? atLeast0 : end);
}

inline std::int64_t bucketCount(std::int64_t nx) { return std::clamp<std::int64_t>(nx / 16, 16, 1024); }

// The table of an ascending partition. Any other gives some table, within bounds.
template <class T>
void fillBuckets(const T* x, std::int64_t nx, std::int64_t count, T scale, DFBucket* buckets) {
  std::int64_t lower = 0, upper = 0;  // the first buckets that still lack theirs
  for (std::int64_t i = 1; i < nx; ++i) {
    const std::int64_t k = bucketOf(x[i], x[0], scale, count);
    for (; lower <= k; ++lower) buckets[lower].lower = i - 1;
    for (; upper < k; ++upper) buckets[upper].upper = i;
  }
  for (; lower <= count; ++lower) buckets[lower].lower = nx - 2;
  for (; upper <= count; ++upper) buckets[upper].upper = nx - 1;
}

}  // namespace fit
