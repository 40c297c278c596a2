// MT19937, the Mersenne Twister: words of 32 bits, 624 of them in the window.
//
//   x[k+624] = x[k+397] ^ y >> 1 ^ (y odd ? 0x9908B0DF : 0),  y = the top bit of x[k] and the rest of x[k+1]
#include "rng/brng/window.hpp"
#include "tables/twisters.hpp"

namespace rng {
namespace {

// Renews a window of 624 words in place, from the front, by one recurrence. finish() tempers a
// copy, so the recurrence goes on from untempered words. Short skips run the generator and drop
// the output; long ones jump by a polynomial, with step() applying the same recurrence to a ring,
// one word at a time.
struct Mt19937 : Window<624> {
  std::int32_t unused;

  static std::uint32_t next(std::uint32_t x0, std::uint32_t x1, std::uint32_t x397) {
    const std::uint32_t y = (x0 & 0x80000000) | (x1 & 0x7FFFFFFF);
    // The negated low bit is all ones for odd y and zero for even, which selects the constant
    // without a branch.
    return x397 ^ y >> 1 ^ (-(y & 1) & 0x9908B0DF);
  }
  void renew(int count) {
    for (int k = 0; k < std::min(count, 227); ++k) words[k] = next(words[k], words[k + 1], words[k + 397]);
    // From 227 = 624 - 397 on, the partner x[k+397] is a word this pass has already renewed, so k
    // must ascend.
    for (int k = 227; k < std::min(count, 623); ++k) words[k] = next(words[k], words[k + 1], words[k - 227]);
    if (count == 624) words[623] = next(words[623], words[0], words[396]);
  }
  static std::uint32_t finish(std::uint32_t y) {
    y ^= y >> 11;
    y ^= y << 7 & 0x9D2C5680;
    y ^= y << 15 & 0xEFC60000;
    return y ^ y >> 18;
  }
  template <class Out>
  void run(std::int64_t n, Out& out) {
    runWindow(*this, n, out);
  }
  void seed(Words key) { seedByArray(*this, key); }
  std::int32_t skipAhead(std::uint64_t count);
};

void step(StreamHeader* ring) {
  Mt19937& s = state<Mt19937>(ring);
  const int i = s.index % 624;
  // The oldest word gives way to the newest.
  s.words[i] = Mt19937::next(s.words[i], s.words[(i + 1) % 624], s.words[(i + 397) % 624]);
  // Leaves 1 to 624; the remainder above turns 624 into 0.
  s.index = i + 1;
}

std::int32_t prepare(StreamHeader* stream, std::uint64_t* count, std::uint32_t*) {
  std::int32_t& index = state<Mt19937>(stream).index;
  *count -= 624 - index;
  // The window's remaining words count as skipped: at index 600, a count of 2097152 becomes
  // 2097128. The count must be at least that remainder, which skipAhead's threshold ensures.
  index = 624;
  return 1;
}

void finishJump(StreamHeader* stream, const StreamHeader* ring, std::uint32_t) { unrollRing(stream, ring); }

std::int32_t Mt19937::skipAhead(std::uint64_t count) {
  if (count >= 1 << 21)
    return __ebo_SkipAheadSWin(streamOf(this), clearRing, addRing, copyRing, step, finishJump, prepare, count,
                               624, 19937, streamBytes<Mt19937>, std::size(mt19937Polynomial),
                               mt19937Polynomial);
  auto discard = [](auto...) {};
  for (std::uint64_t part; count > 0; count -= part) {
    part = std::min<std::uint64_t>(count, 2048);
    run(part, discard);
  }
  return 0;
}

}  // namespace
}  // namespace rng

using namespace rng;

GENERATOR(MT19937, BrngMT19937, Mt19937, FromUnsigned<double>, FromUnsigned<float>, .seedCount = 625,
          .hasRandomBits = true)
