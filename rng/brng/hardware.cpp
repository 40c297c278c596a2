// Numbers from the processor's own source of randomness, and which instructions the processor has.
//
// A draw can fail when many threads ask at once; the state holds how often a value is tried.
#include <cpuid.h>
#include <immintrin.h>

#include "common/core_library.hpp"
#include "rng/brng/generator.hpp"

namespace rng {
namespace {

struct Hardware {
  std::int32_t unused;
  std::uint32_t attempts;

  void seed(Words seeds) { attempts = seeds.size() > 1 && seeds[1] != 0 ? seeds[1] : 10; }
};

__attribute__((target("rdrnd"))) bool draw(std::uint64_t& word, std::uint32_t attempts) {
  unsigned long long drawn;
  for (; attempts != 0; --attempts)
    if (_rdrand64_step(&drawn)) return word = drawn, true;
  return false;
}
__attribute__((target("rdrnd"))) bool draw(std::uint32_t& word, std::uint32_t attempts) {
  for (; attempts != 0; --attempts)
    if (_rdrand32_step(&word)) return true;
  return false;
}

// Two numbers from each 64-bit word, the lower half first; the last of an odd count from a 32-bit one.
template <class T>
std::int32_t fromHalves(const StreamHeader* stream, std::int32_t n, T* r, auto form) {
  if (!__eboCPUisRDRAND()) return RngStatusNoRdrand;
  const std::uint32_t attempts = state<Hardware>(stream).attempts;
  std::int32_t i = 0;
  for (std::uint64_t word; i + 1 < n; i += 2) {
    if (!draw(word, attempts)) return RngStatusRdrandFailed;
    r[i] = form(static_cast<std::uint32_t>(word));
    r[i + 1] = form(static_cast<std::uint32_t>(word >> 32));
  }
  if (i < n) {
    std::uint32_t word;
    if (!draw(word, attempts)) return RngStatusRdrandFailed;
    r[i] = form(word);
  }
  return 0;
}

// CPUID leaf 1 tells in ECX. Asking takes long where the processor is a virtual one.
bool hasFeature(unsigned bit) {
  static const unsigned features = [] {
    unsigned a, b, c = 0, d;
    __get_cpuid(1, &a, &b, &c, &d);
    return c;
  }();
  return features & bit;
}

}  // namespace
}  // namespace rng

using namespace rng;

std::int64_t __eboCPUisRDRAND() { return hasFeature(bit_RDRND); }
std::int64_t __eboCPUisAES() { return hasFeature(bit_AES); }
std::int32_t __eboCPUisVAES() { return core::zyn_serv_cpuispfw(); }

std::int32_t __eboBRngTRNGInitStream(std::int32_t method, StreamHeader* stream, std::int32_t n,
                                     const std::uint32_t* params) {
  return initStream(state<Hardware>(stream), method, n, params);
}
std::int32_t __ebodBRngTRNG(StreamHeader* stream, std::int32_t n, double* r, double a, double b) {
  if (!__eboCPUisRDRAND()) return RngStatusNoRdrand;
  const FromUnsigned<double> form(a, b, 0x1p-64);
  for (std::int32_t i = 0; i < n; ++i) {
    std::uint64_t word;
    if (!draw(word, state<Hardware>(stream).attempts)) return RngStatusRdrandFailed;
    r[i] = form(word);
  }
  return 0;
}
std::int32_t __ebosBRngTRNG(StreamHeader* stream, std::int32_t n, float* r, float a, float b) {
  return fromHalves(stream, n, r, FromUnsigned<float>(a, b));
}
std::int32_t __eboiBRngTRNG(StreamHeader* stream, std::int32_t n, void* r) {
  return fromHalves(stream, n, static_cast<std::uint32_t*>(r), AsTheyAre());
}
const Registration<Hardware> registration(BrngHardware, ROUTINES(TRNG),
                                          {.seedCount = 1, .hasRandomBits = true});
