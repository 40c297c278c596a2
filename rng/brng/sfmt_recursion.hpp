// The recursion of SFMT19937 on words of 128 bits, 156 of them in the window:
//
//   w[k+156] = w[k] ^ w[k] << 8 ^ (w[k+122] >>32 11 & mask) ^ w[k+154] >> 8 ^ w[k+155] <<32 18
//
// where >>32 and <<32 shift each 32-bit part by itself.
#pragma once
#include <immintrin.h>

namespace rng {

inline __m128i sfmtNext(__m128i w0, __m128i w122, __m128i w154, __m128i w155) {
  const __m128i mask = _mm_set_epi32(0xbffffff6, 0xbffaffff, 0xddfecb7f, 0xdfffffef);
  return w0 ^ _mm_slli_si128(w0, 1) ^ (_mm_srli_epi32(w122, 11) & mask) ^ _mm_srli_si128(w154, 1) ^
         _mm_slli_epi32(w155, 18);
}

}  // namespace rng
