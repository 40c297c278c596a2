// Philox4x32-10: ten rounds over the counter. In each, two of its words are multiplied by constants and
// the products mixed into the others:
//
//   p = M0 x0, q = M1 x2;   x0, x1, x2, x3 = high(q) ^ x1 ^ k0, low(q), high(p) ^ x3 ^ k1, low(p)
//
// Many blocks are computed side by side, one in each 64-bit lane. Only the lower half of a lane counts, so
// that a product serves as its own lower half.
#include <immintrin.h>

#include "rng/brng/counter.hpp"

#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"  // g++ 12 finds it in its own headers
#define AVX2 __attribute__((target("avx2")))
#define AVX512 __attribute__((target("avx512f")))

namespace rng {
namespace {

constexpr std::uint32_t multiplier0 = 0xD2511F53, multiplier1 = 0xCD9E8D57;
constexpr std::uint32_t keyStep0 = 0x9E3779B9, keyStep1 = 0xBB67AE85;

// For each width of vectors: the same number in every lane; counters such that store() puts the blocks in
// their order; high(p) ^ x ^ k; and the blocks into memory.
struct Sse {
  using Lanes = __m128i;
  static void set(Lanes& r, std::uint64_t x) { r = _mm_set1_epi64x(x); }
  static void count(Lanes& r, std::uint64_t c) { r = _mm_set_epi64x(c + 1, c); }
  static void multiply(Lanes& r, const Lanes& x, const Lanes& y) { r = _mm_mul_epu32(x, y); }
  static void mix(Lanes& r, const Lanes& p, const Lanes& x, const Lanes& k) {
    r = _mm_srli_epi64(p, 32) ^ x ^ k;
  }
  static void store(std::uint32_t* r, const Lanes (&x)[4]) {
    const Lanes a = _mm_blend_epi16(x[0], _mm_slli_epi64(x[1], 32), 0xCC);
    const Lanes b = _mm_blend_epi16(x[2], _mm_slli_epi64(x[3], 32), 0xCC);
    _mm_storeu_si128(reinterpret_cast<Lanes*>(r), _mm_unpacklo_epi64(a, b));
    _mm_storeu_si128(reinterpret_cast<Lanes*>(r) + 1, _mm_unpackhi_epi64(a, b));
  }
};
struct Avx2 {
  using Lanes = __m256i;
  AVX2 static void set(Lanes& r, std::uint64_t x) { r = _mm256_set1_epi64x(x); }
  AVX2 static void count(Lanes& r, std::uint64_t c) { r = _mm256_set_epi64x(c + 3, c + 1, c + 2, c); }
  AVX2 static void multiply(Lanes& r, const Lanes& x, const Lanes& y) { r = _mm256_mul_epu32(x, y); }
  AVX2 static void mix(Lanes& r, const Lanes& p, const Lanes& x, const Lanes& k) {
    r = _mm256_srli_epi64(p, 32) ^ x ^ k;
  }
  AVX2 static void store(std::uint32_t* r, const Lanes (&x)[4]) {
    const Lanes a = _mm256_blend_epi32(x[0], _mm256_slli_epi64(x[1], 32), 0xAA);
    const Lanes b = _mm256_blend_epi32(x[2], _mm256_slli_epi64(x[3], 32), 0xAA);
    _mm256_storeu_si256(reinterpret_cast<Lanes*>(r), _mm256_unpacklo_epi64(a, b));
    _mm256_storeu_si256(reinterpret_cast<Lanes*>(r) + 1, _mm256_unpackhi_epi64(a, b));
  }
};
struct Avx512 {
  using Lanes = __m512i;
  AVX512 static void set(Lanes& r, std::uint64_t x) { r = _mm512_set1_epi64(x); }
  AVX512 static void count(Lanes& r, std::uint64_t c) {
    r = _mm512_set_epi64(c + 7, c + 3, c + 6, c + 2, c + 5, c + 1, c + 4, c);
  }
  AVX512 static void multiply(Lanes& r, const Lanes& x, const Lanes& y) { r = _mm512_mul_epu32(x, y); }
  AVX512 static void mix(Lanes& r, const Lanes& p, const Lanes& x, const Lanes& k) {
    r = _mm512_ternarylogic_epi64(_mm512_srli_epi64(p, 32), x, k, 0x96);
  }
  AVX512 static void store(std::uint32_t* r, const Lanes (&x)[4]) {
    const Lanes a = _mm512_mask_blend_epi32(0xAAAA, x[0], _mm512_slli_epi64(x[1], 32));
    const Lanes b = _mm512_mask_blend_epi32(0xAAAA, x[2], _mm512_slli_epi64(x[3], 32));
    _mm512_storeu_si512(r, _mm512_unpacklo_epi64(a, b));
    _mm512_storeu_si512(r + 16, _mm512_unpackhi_epi64(a, b));
  }
};

// Groups of lanes that are computed together, so that one hides the other's waiting.
constexpr int groups = 4;

template <class Width>
inline __attribute__((always_inline)) void encrypt(const std::uint32_t* key, Counter counter,
                                                   std::uint32_t* r, int count) {
  using Lanes = typename Width::Lanes;
  constexpr int blocksPerGroup = sizeof(Lanes) / 8;
  Lanes m0, m1, k0, k1;
  Width::set(m0, multiplier0);
  Width::set(m1, multiplier1);
  for (int done = 0; done < count; done += groups * blocksPerGroup) {
    Lanes x[groups][4];
    for (int g = 0; g < groups; ++g) {
      const Counter c = counter + done + g * blocksPerGroup;
      Width::count(x[g][0], c);
      Width::set(x[g][1], static_cast<std::uint64_t>(c) >> 32);
      Width::set(x[g][2], c >> 64);
      Width::set(x[g][3], c >> 96);
    }
#pragma GCC unroll 10
    for (std::uint32_t round = 0; round < 10; ++round) {
      Width::set(k0, key[0] + round * keyStep0);
      Width::set(k1, key[1] + round * keyStep1);
#pragma GCC unroll 4
      for (auto& [x0, x1, x2, x3] : x) {
        Lanes p, q;
        Width::multiply(p, x0, m0);
        Width::multiply(q, x2, m1);
        Width::mix(x0, q, x1, k0);
        Width::mix(x2, p, x3, k1);
        x1 = q;
        x3 = p;
      }
    }
    for (int g = 0; g < groups; ++g) Width::store(r + 4 * (done + g * blocksPerGroup), x[g]);
  }
}

using Encrypt = void(const std::uint32_t* key, Counter counter, std::uint32_t* r, int count);
__attribute__((flatten)) void encryptSse(const std::uint32_t* key, Counter counter, std::uint32_t* r,
                                         int count) {
  encrypt<Sse>(key, counter, r, count);
}
AVX2 __attribute__((flatten)) void encryptAvx2(const std::uint32_t* key, Counter counter, std::uint32_t* r,
                                               int count) {
  encrypt<Avx2>(key, counter, r, count);
}
AVX512 __attribute__((flatten)) void encryptAvx512(const std::uint32_t* key, Counter counter,
                                                   std::uint32_t* r, int count) {
  encrypt<Avx512>(key, counter, r, count);
}

struct Philox {
  static constexpr int keyWords = 2;
  static constexpr bool endsWithNext = false;

  static Block block(const std::uint32_t* key, Counter counter) {
    std::uint32_t x0 = counter, x1 = counter >> 32, x2 = counter >> 64, x3 = counter >> 96;
    for (std::uint32_t round = 0; round < 10; ++round) {
      const std::uint64_t p = std::uint64_t{multiplier0} * x0, q = std::uint64_t{multiplier1} * x2;
      x0 = static_cast<std::uint32_t>(q >> 32) ^ x1 ^ (key[0] + round * keyStep0);
      x2 = static_cast<std::uint32_t>(p >> 32) ^ x3 ^ (key[1] + round * keyStep1);
      x1 = static_cast<std::uint32_t>(q);
      x3 = static_cast<std::uint32_t>(p);
    }
    return {x0, x1, x2, x3};
  }

  static void blocks(const std::uint32_t* key, Counter counter, std::uint32_t* r, int count) {
    static Encrypt* const widest = __builtin_cpu_supports("avx512f") ? encryptAvx512
                                   : __builtin_cpu_supports("avx2")  ? encryptAvx2
                                                                     : encryptSse;
    widest(key, counter, r, count);
  }
};

}  // namespace
}  // namespace rng

using namespace rng;

GENERATOR(PHILOX4X32X10, BrngPhilox4x32x10, CounterGenerator<Philox>, FromSigned<double>, FromSigned<float>,
          .seedCount = 8, .hasRandomBits = true)
