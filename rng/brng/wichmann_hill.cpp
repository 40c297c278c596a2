// The 273 Wichmann-Hill generators. Each combines four multiplicative congruential ones, x becomes a x
// mod m with a prime m below 2^24, into the fraction of x1/m1 + x2/m2 + x3/m3 + x4/m4.
//
// The multipliers are primitive roots of their moduli, the moduli all differ, and within a member the
// numbers (m - 1)/2 have no common factor, so that its period is as long as it can be.
#include <array>

#include "rng/brng/generator.hpp"

namespace rng {
namespace {

struct Member {
  std::uint8_t multipliers[4];
  std::uint32_t moduli[4];
};
constexpr Member members[] = {
#include "rng/brng/wichmann_hill_members.inc"
};
static_assert(std::size(members) == 273);

struct Elements {
  std::uint32_t x[4], a[4];
};

// Numbers below 2^24 modulo m, held as doubles: every product is exact, and so is the quotient's whole part.
struct Ring {
  double m, reciprocal;
  double multiply(double x, double y) const {
    const double product = x * y;
    return product - static_cast<std::int32_t>(product * reciprocal) * m;
  }
};

// Made by the compiler, because the caller's rounding mode must not enter.
constexpr auto ringsOfMembers = [] {
  std::array<std::array<Ring, 4>, std::size(members)> r = {};
  for (std::size_t k = 0; k < r.size(); ++k)
    for (int j = 0; j < 4; ++j) r[k][j] = {double(members[k].moduli[j]), 1.0 / members[k].moduli[j]};
  return r;
}();

struct WichmannHill {
  const int number;
  const Member& member = members[number];
  Elements& state;

  explicit WichmannHill(StreamHeader* stream)
      : number(Generator(stream->id).member), state(rng::state<Elements>(stream)) {}

  void seed(Words seeds) {
    for (std::size_t j = 0; j < 4; ++j) {
      state.x[j] = std::max(j < seeds.size() ? seeds[j] % member.moduli[j] : 0, 1u);
      state.a[j] = member.multipliers[j];
    }
  }
  void leapfrog(std::uint32_t k, std::int32_t streams) {
    skipAhead(k);
    for (int j = 0; j < 4; ++j) state.a[j] = __eboiPowMod(state.a[j], streams, member.moduli[j]);
  }
  std::int32_t skipAhead(std::uint64_t count) {
    for (int j = 0; j < 4; ++j)
      state.x[j] =
          std::uint64_t{state.x[j]} * __eboiPowMod(state.a[j], count, member.moduli[j]) % member.moduli[j];
    return 0;
  }

  // Calls use(elements of the four components, count) for n elements.
  template <class Use>
  void forBlocks(std::int64_t n, Use use) {
    constexpr int longest = 64;
    double block[4][longest], step[4];  // step = a^length
    const std::array<Ring, 4> rings = ringsOfMembers[number];
    int length = 1;
    for (int j = 0; j < 4; ++j) {
      block[j][0] = state.x[j];
      step[j] = state.a[j];
    }
    for (; length <= n && length < longest; length *= 2)
      for (int j = 0; j < 4; ++j) {
        for (int i = 0; i < length; ++i) block[j][length + i] = rings[j].multiply(block[j][i], step[j]);
        step[j] = rings[j].multiply(step[j], step[j]);
      }
    for (; n >= length; n -= length) {
      use(block, rings, length);
      for (int j = 0; j < 4; ++j)
        for (int i = 0; i < longest; ++i) block[j][i] = rings[j].multiply(block[j][i], step[j]);
    }
    use(block, rings, static_cast<int>(n));
    for (int j = 0; j < 4; ++j) state.x[j] = static_cast<std::uint32_t>(block[j][n]);
  }
};

struct Fractions : WichmannHill {
  using WichmannHill::WichmannHill;
  template <class Out>
  void run(std::int64_t n, Out& out) {
    // The sum's last bit depends on the order, and the order on the length of the call: both are what callers
    // have always got.
    const int second = n < 8 ? 2 : 1, third = 3 - second;
    forBlocks(n, [&](const auto& x, const auto& rings, int count) {
      double fractions[std::size(x[0])];
      for (int i = 0; i < count; ++i) {
        const auto part = [&](int j) { return x[j][i] * rings[j].reciprocal; };
        const double sum = (part(0) + part(second)) + (part(third) + part(3));
        fractions[i] = sum - static_cast<std::int32_t>(sum);
      }
      out(fractions, count);
    });
  }
};

struct Integers : WichmannHill {
  using WichmannHill::WichmannHill;
  template <class Out>
  void run(std::int64_t n, Out& out) {
    forBlocks(n, [&](const auto& x, const auto&, int count) {
      std::uint32_t words[4 * std::size(x[0])];
      for (int i = 0; i < count; ++i)
        for (int j = 0; j < 4; ++j) words[4 * i + j] = static_cast<std::uint32_t>(x[j][i]);
      out(words, 4 * count);
    });
  }
};

bool isSound(const StreamHeader* stream) {
  const Member& member = members[Generator(stream->id).member];
  const Elements& s = state<Elements>(stream);
  for (int j = 0; j < 4; ++j)
    if (s.x[j] < 1 || s.x[j] >= member.moduli[j] || s.a[j] < 1 || s.a[j] >= member.moduli[j]) return false;
  return true;
}

}  // namespace
}  // namespace rng

using namespace rng;

std::int32_t __eboBRngWHInitStream(std::int32_t method, StreamHeader* stream, std::int32_t n,
                                   const std::uint32_t* params) {
  WichmannHill generator(stream);
  return initStream(generator, method, n, params);
}
std::int32_t __ebodBRngWH(StreamHeader* stream, std::int32_t n, double* r, double a, double b) {
  Fractions fractions(stream);
  return fill(fractions, n, r, FromUnsigned<double>(a, b, 1));
}
std::int32_t __ebosBRngWH(StreamHeader* stream, std::int32_t n, float* r, float a, float b) {
  Fractions fractions(stream);
  FromUnsigned<double> form(a, b, 1);
  form.scale = b - a;  // a difference of floats
  return fill(fractions, n, r, form);
}
std::int32_t __eboiBRngWH(StreamHeader* stream, std::int32_t n, void* r) {
  Integers integers(stream);
  return fill(integers, n, static_cast<std::uint32_t*>(r), AsTheyAre());
}
const Registration<Elements> registration(
    BrngWichmannHill, ROUTINES(WH),
    {.seedCount = 4, .wordSize = 16, .bits = 24, .members = std::size(members), .isSound = isSound});
