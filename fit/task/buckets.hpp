// The bucket table of the hybrid cell search. It cuts the range of the partition into `count` equal
// buckets and tells for each between which breakpoints the cells of its sites lie:
//
//   bucket of t = floor((t - x0) * scale),  scale = count / (last - x0),
//
// computed in the type of the task for breakpoints and sites alike, so that both fall the same way.
#pragma once
#include <algorithm>
#include <cstdint>

#include "common/memory.hpp"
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
Buffer<DFBucket> makeBuckets(const T* x, std::int64_t nx, std::int64_t count, T scale) {
  Buffer<DFBucket> buckets(count + 1);
  if (!buckets) return buckets;
  std::fill_n(buckets.data(), count, DFBucket{-1, -1});
  buckets[0].lower = 0;
  for (std::int64_t i = 1; i < nx; ++i) {
    const std::int64_t k = bucketOf(x[i], x[0], scale, count);
    if (k == 0 || k == count) continue;  // the first and the last bucket end with the partition
    if (buckets[k - 1].upper < 0) buckets[k - 1].upper = i;
    buckets[k + 1].lower = i;
  }
  buckets[count - 1].upper = nx - 1;
  // Buckets without breakpoints lie within one cell.
  for (std::int64_t k = 1; k < count; ++k)
    if (buckets[k].lower < 0) buckets[k].lower = buckets[k - 1].lower;
  for (std::int64_t k = count - 2; k >= 0; --k)
    if (buckets[k].upper < 0) buckets[k].upper = buckets[k + 1].upper;
  buckets[count] = buckets[count - 1];
  return buckets;
}

}  // namespace fit
