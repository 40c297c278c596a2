// Error function, its complement, and the normal distribution function: known results, and errors over all
// arguments.
#include "tests/support/known.hpp"

namespace {

// Tests the error function, its complement and the normal distribution function in single and
// double precision. Tables first fix results at special arguments and at the edge of underflow.
// Sweeps over ranges of arguments then compare the la, ha and ep forms of each function with
// references computed through MPFR, each form against its own bound.
constexpr float inf = INFINITY, nan = NAN;
constexpr double infinity = INFINITY, notANumber = NAN;

class Erf : public KnownResults {};

TEST_F(Erf, Float) {
  // Neighbouring arguments bracket the point where a result vanishes: Erfc of 10.0541944504 is
  // still 2^-149, the smallest float, and at 10.0541954041 it is 0 with a 4 as the last entry. The
  // exact zeros at infinity carry no 4.
  for (const Known<float>& k : {
           FLOATS(Erf, 0, 0),
           FLOATS(Erf, -0.0f, -0.0f),
           FLOATS(Erf, inf, 1),
           FLOATS(Erf, -inf, -1),
           FLOATS(Erf, nan, nan),
           FLOATS(Erf, 3.9296875f, 1),
           FLOATS(Erf, -4, -1),
           FLOATS(Erf, 0x10000p-149f, 0x120DDp-149f),
           FLOATS(Erfc, 0, 1),
           FLOATS(Erfc, 1, 0.157299206f),
           FLOATS(Erfc, 3, 2.20904967e-05f),
           FLOATS(Erfc, -1, 1.84270084f),
           FLOATS(Erfc, -100, 2),
           FLOATS(Erfc, -inf, 2),
           FLOATS(Erfc, inf, 0),
           FLOATS(Erfc, nan, nan),
           FLOATS(Erfc, 9.5f, 3.76921261e-41f),
           FLOATS(Erfc, 10.0541944504f, 0x1p-149f),
           FLOATS(Erfc, 10.0541954041f, 0, 4),
           FLOATS(Erfc, 3.4e38f, 0, 4),
           FLOATS(CdfNorm, 0, 0.5f),
           FLOATS(CdfNorm, -0.0f, 0.5f),
           FLOATS(CdfNorm, -1, 0.158655256f),
           FLOATS(CdfNorm, 6, 1),
           FLOATS(CdfNorm, inf, 1),
           FLOATS(CdfNorm, -inf, 0),
           FLOATS(CdfNorm, nan, nan),
           FLOATS(CdfNorm, -13, 6.11716386e-39f),
           FLOATS(CdfNorm, -14.1701851f, 0x1p-149f),
           FLOATS(CdfNorm, -14.170186f, 0, 4),
       })
    check(k);
}

TEST_F(Erf, Double) {
  // The same edges in double, where the smallest number is 2^-1074: Erfc vanishes between
  // 27.226017111108362 and 27.226017111108366.
  for (const Known<double>& k : {
           DOUBLES(Erf, 0, 0),
           DOUBLES(Erf, -0.0, -0.0),
           DOUBLES(Erf, infinity, 1),
           DOUBLES(Erf, notANumber, notANumber),
           DOUBLES(Erf, -6, -1),
           DOUBLES(Erf, 0x1p-1074, 0x1p-1074),
           DOUBLES(Erfc, 0, 1),
           DOUBLES(Erfc, 1, 0.15729920705028513),
           DOUBLES(Erfc, -1, 1.8427007929497148),
           DOUBLES(Erfc, -27.3, 2),
           DOUBLES(Erfc, -infinity, 2),
           DOUBLES(Erfc, infinity, 0),
           DOUBLES(Erfc, notANumber, notANumber),
           DOUBLES(Erfc, 27.226017111108362, 0x1p-1074),
           DOUBLES(Erfc, 27.226017111108366, 0, 4),
           DOUBLES(CdfNorm, 0, 0.5),
           DOUBLES(CdfNorm, -1, 0.15865525393145705),
           DOUBLES(CdfNorm, 1, 0.8413447460685429),
           DOUBLES(CdfNorm, infinity, 1),
           DOUBLES(CdfNorm, -infinity, 0),
           DOUBLES(CdfNorm, -38.485408335567335, 0x1p-1074),
           DOUBLES(CdfNorm, -38.48540833556734, 0, 4),
       })
    check(k);
}

// ---- Errors ----

Real erf(const Real& x) { return Real::call(mpfr_erf, x); }
Real erfc(const Real& x) { return Real::call(mpfr_erfc, x); }
// Going through erfc keeps the lower tail accurate, where 1 + erf would cancel. For x = 0 it gives
// erfc(0) / 2 = 0.5.
Real cdfNorm(const Real& x) { return erfc(-x / sqrt(Real(2))) / 2; }

template <class T>
struct Case {
  // Only the name and the la, ha and ep functions are used here, so the argument and result given
  // to the macro, 0 and 0, do not matter.
  Known<T> function;
  Real (*exact)(const Real&);
  T low, high;
  double la, ha, ep;  // units in the last place, and a share
};
template <class T>
void check(const std::vector<Case<T>>& cases) {
  for (const Case<T>& c : cases) {
    // The extra points around zero go to each function, whatever its own range is.
    std::vector<T> x = even(c.low, c.high, 1000);
    for (const auto& more : {spread(T(-1), T(1), 500), even(T(-1), T(2), 500)})
      x.insert(x.end(), more.begin(), more.end());
    // The la and ha forms are measured with the default of worstError, ep with relativeError; the
    // bounds are not interchangeable.
    EXPECT_TRUE(within(c.la, worstError(c.function.la, x, c.exact))) << c.function.name << " LA";
    EXPECT_TRUE(within(c.ha, worstError(c.function.ha, x, c.exact))) << c.function.name << " HA";
    EXPECT_TRUE(within(c.ep, worstError(c.function.ep, x, c.exact, relativeError<T>)))
        << c.function.name << " EP";
  }
}

// The largest errors ever found, and a tenth
TEST(ErfAccuracy, Float) {
  // The ranges for Erfc and CdfNorm end at 10 and -14, just before the results underflow to zero
  // near 10.05 and -14.17.
  check<float>({{FLOATS(Erf, 0, 0), erf, -5, 5, 2.1, 0.8, 3.4e-5},
                {FLOATS(Erfc, 0, 0), erfc, -5, 10, 1.7, 0.9, 3.4e-5},
                {FLOATS(CdfNorm, 0, 0), cdfNorm, -14, 7, 1.7, 0.84, 1.7e-5}});
}
TEST(ErfAccuracy, Double) {
  // Here, too, the ranges stop short of underflow: 27 against about 27.23 for Erfc, -38 against
  // about -38.49 for CdfNorm.
  check<double>({{DOUBLES(Erf, 0, 0), erf, -7, 7, 2.6, 0.83, 6.4e-11},
                 {DOUBLES(Erfc, 0, 0), erfc, -7, 27, 0.84, 0.84, 1e-15},
                 {DOUBLES(CdfNorm, 0, 0), cdfNorm, -38, 9, 1.7, 0.84, 5.1e-10}});
}

}  // namespace
