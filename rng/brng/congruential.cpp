// Multiplicative congruential generators: x becomes a x mod m, and the element before the step is the
// output.
//
//   MCG31M1   m = 2^31 - 1, a = 1132489760
//   MCG59     m = 2^59,     a = 13^13
//
// A run keeps a block of neighbouring elements and moves it on as a whole, by a power of a.
#include "rng/brng/generator.hpp"

namespace rng {
namespace {

struct Modulo2P31M1 {
  using Element = std::uint32_t;
  static constexpr Element modulus = 0x7FFFFFFF, largest = modulus - 1, firstMultiplier = 1132489760;
  // Since 2^31 = 1, the upper half of the product is added to the lower.
  static Element multiply(Element x, Element y) {
    const std::uint64_t product = std::uint64_t{x} * y;
    const Element sum = static_cast<Element>(product & modulus) + static_cast<Element>(product >> 31);
    return std::min(sum, sum - modulus);
  }
  static Element seed(Words seeds) { return seeds.empty() ? 0 : seeds[0] % modulus; }
};

struct Modulo2P59 {
  using Element = std::uint64_t;
  static constexpr Element largest = 0x7FFFFFFFFFFFFFF, firstMultiplier = 302875106592253;
  static Element multiply(Element x, Element y) { return x * y & largest; }
  static Element seed(Words seeds) {
    if (seeds.empty()) return 0;
    return (seeds[0] | (seeds.size() > 1 ? Element{seeds[1]} << 32 : 0)) & largest;
  }
};

template <class Ring>
typename Ring::Element power(typename Ring::Element base, std::uint64_t exponent) {
  typename Ring::Element result = 1;
  for (; exponent != 0; exponent >>= 1) {
    if (exponent & 1) result = Ring::multiply(result, base);
    base = Ring::multiply(base, base);
  }
  return result;
}

template <class Ring>
struct Congruential {
  using Element = typename Ring::Element;
  Element x, a;

  void seed(Words seeds) {
    x = std::max<Element>(Ring::seed(seeds), 1);
    a = Ring::firstMultiplier;
  }
  void leapfrog(std::uint32_t k, std::int32_t streams) {
    skipAhead(k);
    a = power<Ring>(a, streams);
  }
  std::int32_t skipAhead(std::uint64_t count) {
    x = Ring::multiply(x, power<Ring>(a, count));
    return 0;
  }
  bool isSound() const { return x >= 1 && x <= Ring::largest && a <= Ring::largest; }

  template <class Out>
  void run(std::int64_t n, Out& out) {
    constexpr int longest = 64;
    Element block[longest] = {x}, step = a;  // step = a^length
    int length = 1;
    for (; length <= n && length < longest; length *= 2) {
      for (int i = 0; i < length; ++i) block[length + i] = Ring::multiply(block[i], step);
      step = Ring::multiply(step, step);
    }
    for (; n >= length; n -= length) {
      out(block, length);
      for (Element& element : block) element = Ring::multiply(element, step);
    }
    out(block, n);
    x = block[n];
  }
};

using Mcg31m1 = Congruential<Modulo2P31M1>;
using Mcg59 = Congruential<Modulo2P59>;

constexpr double unitMcg31m1 = 0x1.00000002p-31;  // the double nearest to 1/(2^31 - 1)

}  // namespace
}  // namespace rng

using namespace rng;

GENERATOR(MCG31M1, BrngMCG31M1, Mcg31m1, InUnits<unitMcg31m1>, InUnits<unitMcg31m1>, .seedCount = 1,
          .includesZero = false, .bits = 31)

GENERATOR(MCG59, BrngMCG59, Mcg59, InUnits<0x1p-59>, InUnits<0x1p-59>, .seedCount = 1, .includesZero = false,
          .wordSize = 8, .bits = 59, .hasRandomBits = true)

std::uint32_t __eboiPowMod2P31M1(std::uint32_t a, std::uint64_t e) { return power<Modulo2P31M1>(a, e); }
std::uint64_t __eboiPowMod2P59(std::uint64_t a, std::uint64_t e) { return power<Modulo2P59>(a, e); }
std::uint32_t __eboiPowMod(std::uint32_t a, std::uint64_t e, std::uint32_t m) {
  std::uint64_t result = 1, base = a;
  for (; e != 0; e >>= 1) {
    if (e & 1) result = result * base % m;
    base = base * base % m;
  }
  return static_cast<std::uint32_t>(result);
}
