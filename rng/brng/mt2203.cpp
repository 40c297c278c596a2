// The MT2203 family: small Mersenne Twisters with 69 words in the window, each member with a recurrence
// and a tempering of its own, so that streams of different members are independent.
//
//   x[k+69] = x[k+34] ^ y >> 1 ^ (y odd ? matrix : 0),  y = the top 27 bits of x[k], the low 5 of x[k+1]
#include "rng/brng/window.hpp"

namespace rng {
namespace {

struct Member {
  std::uint32_t matrix, mask1, mask2;
};

constexpr Member members[] = {
#include "rng/brng/mt2203_members.inc"
};
static_assert(std::size(members) == 6024);

struct Mt2203 : Window<69> {
  Member own;
  std::int32_t unused;

  std::uint32_t next(std::uint32_t x0, std::uint32_t x1, std::uint32_t x34) const {
    const std::uint32_t y = (x0 & 0xFFFFFFE0) | (x1 & 0x1F);
    return x34 ^ y >> 1 ^ (-(y & 1) & own.matrix);
  }
  void renew(int count) {
    for (int k = 0; k < std::min(count, 35); ++k) words[k] = next(words[k], words[k + 1], words[k + 34]);
    for (int k = 35; k < std::min(count, 68); ++k) words[k] = next(words[k], words[k + 1], words[k - 35]);
    if (count == 69) words[68] = next(words[68], words[0], words[33]);
  }
  std::uint32_t finish(std::uint32_t y) const {
    y ^= y >> 12;
    y ^= y << 7 & own.mask1;
    y ^= y << 15 & own.mask2;
    return y ^ y >> 18;
  }
  template <class Out>
  void run(std::int64_t n, Out& out) {
    runWindow(*this, n, out);
  }
  void seed(Words key) {
    own = members[Generator(streamOf(this)->id).member];
    seedByArray(*this, key);
  }
};

// Read as a signed distance from the middle of the interval, so that 0 gives a.
struct FromCentred : FromSigned<double> {
  using FromSigned::FromSigned;
  double operator()(std::uint32_t x) const { return FromSigned::operator()(x ^ 0x80000000); }
};

}  // namespace
}  // namespace rng

using namespace rng;

GENERATOR(MT2203, BrngMT2203, Mt2203, FromCentred, FromCentred, .seedCount = 70, .hasRandomBits = true,
          .members = std::size(members))
