// The functions of single numbers in extended precision that stand behind the complex vector functions
#include "tests/support/complex.hpp"
#include "vecmath/scalar/complex.hpp"

using namespace vecmath;

namespace {

// In units of the last of 64 digits
double unitsOff(long double computed, const Real& exact) {
  // Zero has no exponent to take a unit from, so only an exact zero will do, and anything else
  // counts as infinitely wrong.
  if (exact.isZero()) return computed == 0 ? 0 : INFINITY;
  // The difference is taken in high precision before it is scaled. With an exponent of 0 the unit
  // is 2^-63, so a difference of 2^-64 counts as 0.5.
  return std::fabs((Real(computed) - exact).times2(63 - exact.exponent()).toDouble());
}
void expectWithin(double bound, long double (*function)(long double),
                  int (*exact)(mpfr_t, mpfr_srcptr, mpfr_rnd_t), double low, double high) {
  double worst = 0, at = 0;
  // One list covers the magnitudes and the other takes even steps, which over a wide range hardly
  // meets small numbers. The arguments are doubles, so they reach both functions without rounding.
  for (const auto& list : {spread(low, high, 20000), even(low, high, 20000)})
    for (const double x : list)
      if (const double error = unitsOff(function(x), Real::call(exact, Real(x))); !(error <= worst))
        worst = error, at = x;
  EXPECT_LE(worst, bound) << at << ", from " << low << " to " << high;
}

TEST(Extended, RealFunctions) {
  const auto sin = [](long double x) { return extSinCos(x).sine; };
  const auto cos = [](long double x) { return extSinCos(x).cosine; };
  // The hyperbolic pair comes back in the same members as the circular one.
  const auto sinh = [](long double x) { return extSinhCosh(x).sine; };
  const auto cosh = [](long double x) { return extSinhCosh(x).cosine; };
  // Huge arguments test the reduction by multiples of pi, and the narrow range that follows tests
  // the functions themselves.
  expectWithin(0.66, sin, mpfr_sin, -1e300, 1e300);
  expectWithin(0.66, sin, mpfr_sin, -10, 10);
  expectWithin(0.66, cos, mpfr_cos, -1e300, 1e300);
  expectWithin(0.66, cos, mpfr_cos, -10, 10);
  expectWithin(2.5, extTan, mpfr_tan, -1e300, 1e300);
  expectWithin(2.5, extTan, mpfr_tan, -10, 10);
  // Close to the end of the range: a long double of 64 digits overflows a little above 11356.
  expectWithin(1, sinh, mpfr_sinh, -11000, 11000);
  expectWithin(1, sinh, mpfr_sinh, -2, 2);
  expectWithin(1, cosh, mpfr_cosh, -11000, 11000);
  expectWithin(1, cosh, mpfr_cosh, -2, 2);
  expectWithin(1.2, extAsin, mpfr_asin, -1, 1);
  expectWithin(1.2, extAcos, mpfr_acos, -1, 1);
  expectWithin(4, extAsinh, mpfr_asinh, -1e300, 1e300);
  expectWithin(4, extAsinh, mpfr_asinh, -2, 2);
  expectWithin(4, extAcosh, mpfr_acosh, 1, 1e300);
  expectWithin(4, extAcosh, mpfr_acosh, 1, 3);
  expectWithin(4, extAtanh, mpfr_atanh, -0.999999, 0.999999);
  // Near -1 the bound is looser than between 0 and 0.5, where it is 4.
  expectWithin(20, extLog1p, mpfr_log1p, -0.999999, 1e300);
  expectWithin(4, extLog1p, mpfr_log1p, 0, 0.5);
  // With 1 as the second argument, atan2 is the arctangent of the first.
  expectWithin(
      1.5, [](long double x) { return extAtan2(x, 1); }, mpfr_atan, -1e300, 1e300);
  expectWithin(
      1.5, [](long double x) { return extAtan2(x, 1); }, mpfr_atan, -3, 3);
}

}  // namespace
