// The wide way takes some vectors of keys at a time and writes those below the bound to the left end of the
// range, the others to the right end. As many that are set aside from each end at first make room there, and
// reading goes on at the end with less room, so that there is always enough at both.
#include "stats/order/cut.hpp"

#include <immintrin.h>

namespace stats {
namespace {

#define WIDE [[gnu::target("avx512f,popcnt")]]

struct Wide64 {
  using Key = std::uint64_t;
  static constexpr int lanes = 8;
  WIDE static unsigned below(__m512i keys, Key bound) {
    return _mm512_cmplt_epu64_mask(keys, _mm512_set1_epi64(bound));
  }
  WIDE static __m512i pack(unsigned lanes, __m512i keys) { return _mm512_maskz_compress_epi64(lanes, keys); }
  WIDE static void store(Key* to, unsigned lanes, __m512i keys) { _mm512_mask_storeu_epi64(to, lanes, keys); }
};
struct Wide32 {
  using Key = std::uint32_t;
  static constexpr int lanes = 16;
  WIDE static unsigned below(__m512i keys, Key bound) {
    return _mm512_cmplt_epu32_mask(keys, _mm512_set1_epi32(bound));
  }
  WIDE static __m512i pack(unsigned lanes, __m512i keys) { return _mm512_maskz_compress_epi32(lanes, keys); }
  WIDE static void store(Key* to, unsigned lanes, __m512i keys) { _mm512_mask_storeu_epi32(to, lanes, keys); }
};

constexpr int together = 4;  // vectors, since each end waits for the count of the one before

// Where the two parts end so far
template <class W>
struct Parts {
  typename W::Key *const keys, bound;
  std::int64_t l, r;

  WIDE void put(__m512i v, unsigned present) {
    const unsigned below = W::below(v, bound) & present, above = present & ~below;
    const int countBelow = __builtin_popcount(below), countAbove = __builtin_popcount(above);
    W::store(keys + l, (1u << countBelow) - 1, W::pack(below, v));
    l += countBelow;
    r -= countAbove;
    W::store(keys + r, (1u << countAbove) - 1, W::pack(above, v));
  }
};

// At least two steps
template <class W>
WIDE std::int64_t cutWide(typename W::Key* keys, std::int64_t l, std::int64_t r, typename W::Key bound) {
  constexpr int lanes = W::lanes, step = together * lanes;
  constexpr unsigned all = (1u << lanes) - 1;
  Parts<W> parts{keys, bound, l, r};
  std::int64_t first = l + step, end = r - step;  // what has not been read
  __m512i aside[2 * together], now[together];
  for (int k = 0; k < together; ++k) {
    aside[k] = _mm512_loadu_si512(keys + l + k * lanes);
    aside[together + k] = _mm512_loadu_si512(keys + end + k * lanes);
  }
  while (end - first >= step) {
    const bool fromLeft = first - parts.l <= parts.r - end;
    end -= fromLeft ? 0 : step;
    const typename W::Key* const from = keys + (fromLeft ? first : end);
    first += fromLeft ? step : 0;
    for (int k = 0; k < together; ++k) now[k] = _mm512_loadu_si512(from + k * lanes);
    for (int k = 0; k < together; ++k) parts.put(now[k], all);
  }
  // The rest is read before anything is written, as the last lanes of these vectors.
  int rest = end - first;
  for (int k = 0; k < together; ++k) now[k] = _mm512_loadu_si512(keys + end - (k + 1) * lanes);
  for (int k = 0; k < together; ++k, rest -= lanes)
    parts.put(now[k], rest >= lanes ? all : rest > 0 ? all & ~(all >> rest) : 0);
  for (const __m512i v : aside) parts.put(v, all);
  return parts.l;
}

template <class W>
std::int64_t cutBelowBound(typename W::Key* keys, std::int64_t l, std::int64_t r, typename W::Key bound) {
  static const bool wide = __builtin_cpu_supports("avx512f");
  return wide && r - l >= 2 * together * W::lanes
             ? cutWide<W>(keys, l, r, bound)
             : cut(keys, l, r, [=](typename W::Key key) { return key < bound; });
}

}  // namespace

std::int64_t cutBelow(std::uint64_t* keys, std::int64_t l, std::int64_t r, std::uint64_t bound) {
  return cutBelowBound<Wide64>(keys, l, r, bound);
}
std::int64_t cutBelow(std::uint32_t* keys, std::int64_t l, std::int64_t r, std::uint32_t bound) {
  return cutBelowBound<Wide32>(keys, l, r, bound);
}

}  // namespace stats
