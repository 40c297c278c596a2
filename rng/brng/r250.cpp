// R250, a shift register over words: x[j] = x[j-250] ^ x[j-147].
#include "rng/brng/generator.hpp"

namespace rng {
namespace {

struct R250 {
  std::uint32_t words[250];  // a ring
  std::uint32_t oldest, partner;

  void seed(Words seeds) {
    if (seeds.size() >= 250) {
      std::copy_n(seeds.begin(), 250, words);
    } else {
      std::uint32_t y = seeds.empty() || seeds[0] == 0 ? 1 : seeds[0];
      for (std::uint32_t& word : words) word = y *= 69069;
      // Makes 32 words linearly independent: word k of them gets bit 31 - k, and none above it.
      for (int k = 0; k < 32; ++k) {
        std::uint32_t& word = words[7 * k + 3];
        word = (word & 0xFFFFFFFF >> k) | 0x80000000 >> k;
      }
    }
    start(0);
  }

  template <class Out>
  void run(std::int64_t n, Out& out) {
    const bool isLong = n >= 250;
    while (n > 0) {
      const std::uint32_t length = std::min<std::int64_t>(n, 250 - std::max(oldest, partner));
      std::uint32_t* const to = words + oldest;
      const std::uint32_t* const with = words + partner;
#pragma GCC ivdep  // a word meets its partner at least 103 steps away
      for (std::uint32_t i = 0; i < length; ++i) to[i] ^= with[i];
      out(to, length);
      n -= length;
      start((oldest + length) % 250);
    }
    // Saved streams depend on where the ring starts.
    if (isLong) {
      std::rotate(words, words + oldest, words + 250);
      start(0);
    }
  }

  bool isSound() const { return oldest < 250 && partner == (oldest + 103) % 250; }

 private:
  void start(std::uint32_t at) {
    oldest = at;
    partner = (at + 103) % 250;
  }
};

}  // namespace
}  // namespace rng

using namespace rng;

GENERATOR(R250, BrngR250, R250, FromUnsigned<double>, FromUnsigned<double>, .seedCount = 252)
