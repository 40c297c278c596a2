// The extended logarithm and the logarithm of the gamma function.
#include <algorithm>
#include <cfenv>
#include <random>

#include "tests/support/accuracy.hpp"
#include "vecmath/scalar/extended.hpp"

namespace {

// MPFR gives the logarithm of the absolute value and the sign of gamma apart; the sign is dropped.
Real exactLGamma(const Real& x) {
  Real r;
  int sign;
  mpfr_lgamma(r.get(), &sign, x.get(), MPFR_RNDN);
  return r;
}

// The largest error in units in the last of the 64 bits of the result, or of `least` if that is larger.
double extendedError(const std::vector<double>& arguments, const Real& least = 0) {
  double worst = 0;
  std::mt19937 random;
  for (const double a : arguments) {
    // A double fills 53 of the 64 bits. The factor exceeds 1 by at most 2047 * 2^-63, just under
    // 2^-52, and so brings the lower 11 bits into play.
    const long double x = a * (1 + (random() % 2048) * 0x1p-63L);
    const Real exact = log(Real(x)), size = abs(exact) < least ? least : abs(exact);
    const Real error = Real(extLn(x)) - exact;
    // An exact logarithm of 0 has no exponent to scale by, so a result without error is passed
    // over.
    if (!error.isZero()) worst = std::max(worst, std::fabs(error.times2(63 - size.exponent()).toDouble()));
  }
  return worst;
}

// Some digits are lost where two parts of the logarithm cancel, but none next to 1.
TEST(ExtLn, Accuracy) {
  EXPECT_LT(extendedError(spread(0x1p-1074, 0x1p1023, 50000), 0.5), 2);
  EXPECT_LT(extendedError(even(0.9, 1.1, 50000), 0.5), 2);
  // Without `least` the unit shrinks with the result, which makes this the strictest of the three.
  EXPECT_LT(extendedError(even(31 / 32.0, 17 / 16.0, 50000)), 0.7);
}

TEST(ExtLn, SpecialArguments) {
  const auto expect = [](long double x, long double result, int flag) {
    // The flags are sticky: what an earlier call raised would count for this one.
    std::feclearexcept(FE_ALL_EXCEPT);
    // Volatile, so that the compiler can't work with a known argument.
    volatile long double argument = x;
    const long double found = extLn(argument);
    EXPECT_EQ(std::fetestexcept(FE_DIVBYZERO | FE_INVALID), flag) << double(x);
    EXPECT_TRUE(found == result || (std::isnan(found) && std::isnan(result))) << double(x);
  };
  const long double inf = INFINITY;
  expect(0, -inf, FE_DIVBYZERO);
  expect(-0.0L, -inf, FE_DIVBYZERO);
  expect(-1, NAN, FE_INVALID);
  expect(-inf, NAN, FE_INVALID);
  expect(inf, inf, 0);
  expect(NAN, NAN, 0);
  expect(1, 0, 0);
  // The comparison above takes -0 for 0, hence the look at the sign.
  EXPECT_FALSE(std::signbit(extLn(1)));
}

TEST(LGamma, Accuracy) {
  const auto apply = [](int n, const double* x, double* y) {
    std::transform(x, x + n, y, [](double x) { return lnGamma(x); });
  };
  const auto expect = [&](double bound, double low, double high, int count) {
    EXPECT_TRUE(within(bound, worstError<double>(apply, even(low, high, count), exactLGamma)))
        << low << " to " << high;
  };
  expect(0.51, 0, 5, 20000);
  expect(0.51, 1 - 1e-9, 1 + 1e-9, 5000);
  expect(0.51, 5, 600, 10000);
  expect(0.51, -2, 0, 10000);
  expect(0.51, -15, -2, 40000);
  expect(0.51, -200, -15, 10000);
  expect(0.51, -15 - 2e-12, -15 - 2e-15, 1000);  // around a zero
  expect(0.51, -1e6, -500, 5000);
  EXPECT_TRUE(within(0.51, worstError<double>(apply, spread(1e-310, 2.5e305, 10000), exactLGamma)));
}

TEST(LGamma, SpecialArguments) {
  const double inf = INFINITY;
  // Poles and overflow both give +infinity: at 3e305 the logarithm is about 2.1e308, beyond the
  // largest double.
  for (const double x : {0.0, -0.0, -1.0, -20.0, -1e300, 3e305, inf, -inf}) EXPECT_EQ(lnGamma(x), inf) << x;
  EXPECT_TRUE(std::isnan(lnGamma(NAN)));
  // Compares bits, since only +0 will do here.
  EXPECT_EQ(bits(lnGamma(1.0)), 0u);
  EXPECT_EQ(lnGamma(2.0), 0);
}

}  // namespace
