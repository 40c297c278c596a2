// Filling an array with uniform numbers: every generator against the standard library's engines with
// their distribution, and against Random123 where that has the generator.
#pragma GCC optimize("O3")  // the best for the peers, which live in headers
#if __has_include(<Random123/philox.h>)
#define R123_USE_AES_NI 1
#include <Random123/ars.h>
#include <Random123/philox.h>
#define HAS_RANDOM123
#endif

#include <algorithm>
#include <random>
#include <type_traits>
#include <vector>

#include "bench/bench.hpp"
#include "zyn_rng.h"

namespace {

// The generators to time. An entry whose stream cannot be opened is skipped at run time, so the
// table may name generators that are not available on every machine.
constexpr struct {
  const char* name;
  int id;
  // The one number a stream is opened with. For Sobol and Niederreiter it is the dimension, as
  // their names show: 10 there asks for points of ten dimensions, not for another sequence.
  unsigned seed;
} generators[] = {
    {"MCG31M1", BrngMCG31M1, 1},
    {"MCG59", BrngMCG59, 1},
    {"R250", BrngR250, 1},
    {"MRG32K3A", BrngMRG32K3A, 1},
    {"Wichmann-Hill", BrngWichmannHill, 1},
    {"MT19937", BrngMT19937, 1},
    {"MT2203", BrngMT2203, 1},
    {"SFMT19937", BrngSFMT19937, 1},
    {"ARS-5", BrngARS5, 1},
    {"Philox4x32-10", BrngPhilox4x32x10, 1},
    {"Sobol, 1 dimension", BrngSobol, 1},
    {"Sobol, 10 dimensions", BrngSobol, 10},
    {"Niederreiter, 100 dim.", BrngNiederreiter, 100},
    {"hardware", BrngHardware, 1},
};

// The lambda owns the engine and is mutable, so each run goes on where the last one stopped. It
// holds r by reference, so the vector must outlive the peer.
template <class T, class Engine>
bench::Peer standard(const char* name, std::vector<T>& r) {
  return {name, [&r, engine = Engine()]() mutable {
            Engine local = engine;  // which the compiler knows better than a captured one
            if constexpr (std::is_floating_point_v<T>) {
              // A double needs 53 random bits, so mt19937 and minstd_rand are called twice for
              // each number and mt19937_64 once; a float takes one call of any of them.
              std::uniform_real_distribution<T> distribution(0, 1);
              for (T& x : r) x = distribution(local);
            } else {
              // One call for each number, of which the cast keeps the low 32 bits if the engine
              // gives 64.
              for (T& x : r) x = static_cast<T>(local());
            }
            // Without this every run would repeat the same numbers.
            engine = local;
            bench::keep(r.data());
          }};
}

// As its documentation has it: a block for every counter, four numbers from each.
template <class T, class Cipher>
bench::Peer random123(std::vector<T>& r) {
  return {"Random123", [&r, counter = typename Cipher::ctr_type()]() mutable {
            // Only whole blocks are written, so the size should be a multiple of four: 10000
            // numbers take 2500 blocks. The counter is kept between runs.
            for (std::size_t i = 0; i + 4 <= r.size(); i += 4, counter.incr()) {
              const auto block = Cipher()(counter, {{1}});
              // A floating-point number is the 32-bit word times 2^-32: a word of 2^31 becomes
              // 0.5.
              for (int j = 0; j < 4; ++j)
                r[i + j] = std::is_floating_point_v<T> ? static_cast<T>(block[j]) * T(0x1p-32) : block[j];
            }
            bench::keep(r.data());
          }};
}

template <class T>
void compareAll(const char* type, std::size_t size) {
  std::vector<T> r(size);
  for (const auto& generator : generators) {
    StreamHeader* stream;
    if (__eboNewStreamEx(&stream, generator.id, 1, &generator.seed) != 0) continue;
    // For integers the generator's own function is called from this row. It counts in words of the
    // generator, so 10000 numbers of 4 bytes are 10000 words if wordSize is 4, and 5000 if it is
    // 8.
    BrngProperties row;
    __eboGetBrngProperties(generator.id, &row);
    const auto draw = [&] {
      const int n = static_cast<int>(size);
      if constexpr (std::is_same_v<T, double>)
        _ebodRngUniform(0, stream, n, r.data(), 0, 1);
      else if constexpr (std::is_same_v<T, float>)
        _ebosRngUniform(0, stream, n, r.data(), 0, 1);
      else
        row.integers(stream, n * sizeof(T) / row.wordSize, r.data());
      bench::keep(r.data());
    };
    std::vector<bench::Peer> peers = {standard<T, std::mt19937>("mt19937", r),
                                      standard<T, std::mt19937_64>("mt19937_64", r),
                                      standard<T, std::minstd_rand>("minstd_rand", r)};
#ifdef HAS_RANDOM123
    if (generator.id == BrngPhilox4x32x10) peers.push_back(random123<T, r123::Philox4x32>(r));
    if (generator.id == BrngARS5) peers.push_back(random123<T, r123::ARS4x32_R<5>>(r));
#endif
    bench::compare(std::string(generator.name) + type, size, draw, peers);
    __eboDeleteStream(&stream);
  }
  // No generator can be faster than storing its results, so this shows how much of the times above
  // is memory alone.
  bench::compare(std::string("writing memory") + type, size,
                 [&] {
                   std::fill(r.begin(), r.end(), T(1));
                   bench::keep(r.data());
                 },
                 {});
}

}  // namespace

BENCH(RandomDoubles) { compareAll<double>(", double", 10000); }
BENCH(RandomFloats) { compareAll<float>(", float", 10000); }
BENCH(RandomIntegers) { compareAll<unsigned>(", 32 bits", 10000); }
// 64 MB of results, against 80 kB for the 10000 doubles above: here the speed of memory counts
// too.
BENCH(RandomDoublesIntoMemory) { compareAll<double>(", double", 8'000'000); }
