// The bucket table of the hybrid cell search. It cuts the range of the partition into `count` equal
// buckets and tells for each between which breakpoints the cells of its sites lie:
//
//   bucket of t = floor((t - x0) * scale),  scale = count / (last - x0),
//
// computed in the type of the task for breakpoints and sites alike, so that both fall the same way.
#pragma once
#include <algorithm>
#include <cstdint>
#include <type_traits>

#include "common/simd.hpp"
#include "zyn_fit.h"

namespace fit {

// The place of a site among the buckets, and the bucket there: within 0 .. end for every site, also a NaN.
template <class T>
T placeOf(T t, T x0, T scale, std::type_identity_t<T> end) {
  const T zero = opaque(T(0));  // g++ makes three instructions of a maximum with a known 0
  const T v = (t - x0) * scale, atLeast0 = v > zero ? v : zero;
  return atLeast0 < end ? atLeast0 : end;
}
template <class T>
std::int64_t bucketOf(T t, T x0, T scale, std::type_identity_t<T> end) {
  return static_cast<std::int64_t>(placeOf(t, x0, scale, end));
}

inline std::int64_t bucketCount(std::int64_t nx) { return std::clamp<std::int64_t>(nx / 16, 16, 1024); }

// The table of an ascending partition, with count + 1 entries. Any other gives some table, within bounds.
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
