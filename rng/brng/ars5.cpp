// ARS-5: five rounds of AES over the counter. The round keys are the key plus multiples of a constant.
#include <immintrin.h>

#include "rng/brng/counter.hpp"

// No function that is compiled for wide vectors can take these in. `noipa`: where g++ 12 knows which
// registers they need, it leaves the upper halves of all others in use, and the caller's program waits for
// them.
#define WITH_AES __attribute__((target("aes"), noipa))

namespace rng {
namespace {

struct Ars5 {
  static constexpr int keyWords = 4;
  static constexpr bool endsWithNext = true;

  WITH_AES static Block block(const std::uint32_t* key, Counter counter) {
    Block r;
    encrypt<1>(key, counter, r.words, 1);
    return r;
  }
  WITH_AES static void blocks(const std::uint32_t* key, Counter counter, std::uint32_t* r, int count) {
    encrypt<8>(key, counter, r, count);
  }

 private:
  template <int atOnce>
  WITH_AES static void encrypt(const std::uint32_t* key, Counter counter, std::uint32_t* r, int count) {
    const __m128i step = _mm_set_epi64x(0xBB67AE8584CAA73B, 0x9E3779B97F4A7C15);
    __m128i keys[6] = {_mm_loadu_si128(reinterpret_cast<const __m128i*>(key))};
    for (int round = 1; round <= 5; ++round) keys[round] = _mm_add_epi64(keys[round - 1], step);
    __m128i next = _mm_set_epi64x(counter >> 64, counter);
    for (int done = 0; done < count; done += atOnce) {
      __m128i v[atOnce];
      for (int i = 0; i < atOnce; ++i) v[i] = _mm_add_epi64(next, _mm_set_epi64x(0, i)) ^ keys[0];
      next = _mm_add_epi64(next, _mm_set_epi64x(0, atOnce));
      for (int round = 1; round < 5; ++round)
        for (__m128i& x : v) x = _mm_aesenc_si128(x, keys[round]);
      for (int i = 0; i < atOnce; ++i)
        _mm_storeu_si128(reinterpret_cast<__m128i*>(r) + done + i, _mm_aesenclast_si128(v[i], keys[5]));
    }
  }
};

}  // namespace
}  // namespace rng

using namespace rng;

std::int32_t __eboBRngARS5InitStream(std::int32_t method, StreamHeader* stream, std::int32_t n,
                                     const std::uint32_t* params) {
  if ((method == InitStreamSkipAhead || method == InitStreamSkipAheadEx) && !__eboCPUisAES())
    return RngStatusNoAes;
  return initStream(state<CounterGenerator<Ars5>>(stream), method, n, params);
}
std::int32_t __ebodBRngARS5(StreamHeader* stream, std::int32_t n, double* r, double a, double b) {
  if (!__eboCPUisAES()) return RngStatusNoAes;
  return fill(state<CounterGenerator<Ars5>>(stream), n, r, FromSigned<double>(a, b));
}
std::int32_t __ebosBRngARS5(StreamHeader* stream, std::int32_t n, float* r, float a, float b) {
  if (!__eboCPUisAES()) return RngStatusNoAes;
  return fill(state<CounterGenerator<Ars5>>(stream), n, r, FromSigned<float>(a, b));
}
std::int32_t __eboiBRngARS5(StreamHeader* stream, std::int32_t n, void* r) {
  if (!__eboCPUisAES()) return RngStatusNoAes;
  return fill(state<CounterGenerator<Ars5>>(stream), n, static_cast<std::uint32_t*>(r), AsTheyAre());
}
const Registration<CounterGenerator<Ars5>> registration(BrngARS5, ROUTINES(ARS5),
                                                        {.seedCount = 8, .hasRandomBits = true});
