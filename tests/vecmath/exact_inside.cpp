// Arithmetic on pairs of numbers: exact where it promises that, otherwise good to the digits it promises.
#include <random>

#include "tests/support/accuracy.hpp"
#include "vecmath/parts/exact.hpp"

using namespace vecmath;

namespace {

// Looking at one lane is enough, since the numbers tested are broadcast to all of them. A double
// holds a float exactly, so the conversion adds no error.
template <class V>
Real real(V x) {
  return Real(static_cast<double>(x[0]));
}
template <class V>
Real real(Pair<V> x) {
  return real(x.high) + real(x.low);
}

template <class V>
class Exact : public testing::Test {
 protected:
  using T = typename Lanes<V>::Element;
  // Of either sign, with magnitudes between 2^-8 and 2^8
  V any() { return broadcast(std::ldexp(T(digits(engine)), int(engine() % 17) - 8)); }

 private:
  // Seeded by default, so every run draws the same numbers and a failure can be repeated.
  std::mt19937_64 engine;
  std::uniform_real_distribution<T> digits{-1, 1};
};
using Vectors = testing::Types<F32, F64>;
TYPED_TEST_SUITE(Exact, Vectors);

TYPED_TEST(Exact, SumsAndProductsLoseNothing) {
  for (int i = 0; i < 10000; ++i) {
    const auto a = this->any(), b = this->any();
    // The high half must be short enough for its square to fit one element without rounding, which
    // the second condition checks.
    const auto halves = split(a);
    EXPECT_TRUE(real(halves) == real(a) &&
                real(halves.high * halves.high) == real(halves.high) * real(halves.high));
    EXPECT_TRUE(real(add(a, b)) == real(a) + real(b));
    EXPECT_TRUE(real(multiply(a, b)) == real(a) * real(b));
  }
}

TYPED_TEST(Exact, LongNumbersKeepThreeHalvesOfTheDigits) {
  // Three halves of 24 and 53 digits are 36 and 79.5, so the bounds leave about three digits for
  // accumulated rounding.
  const double bound = std::exp2(isFloat<TypeParam> ? -33 : -76);
  const auto error = [](auto computed, const Real& exact) {
    return std::fabs(((real(computed) - exact) / exact).toDouble());
  };
  for (int i = 0; i < 10000; ++i) {
    const auto a = split(this->any()), b = split(this->any());
    EXPECT_LE(error(multiply(a, b), real(a) * real(b)), bound);
    EXPECT_LE(error(divide(a, b), real(a) / real(b)), bound);
    // The root is taken of a sum of three parts. The first two are made positive, while a.low
    // keeps its sign.
    EXPECT_LE(error(root(abs(a.high), abs(b.high), a.low),
                    sqrt(real(abs(a.high)) + real(abs(b.high)) + real(a.low))),
              bound);
  }
}

}  // namespace
