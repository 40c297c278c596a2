// Gamma functions and the exponential integral: known results, and errors over all arguments.
#include <algorithm>

#include "tests/support/known.hpp"

namespace {

constexpr float inf = INFINITY, nan = NAN;
constexpr double infinity = INFINITY, notANumber = NAN;

class Gamma : public KnownResults {};

// At 0 and the negative integers log|Gamma| rises to +infinity from both sides, so LGamma gives
// inf. Gamma itself has different signs on the two sides of a negative integer, hence the NaNs of
// TGamma; at 0 the sign of the zero picks the side, so -0.0f gives -inf.
TEST_F(Gamma, Float) {
  // Some rows stand on both sides of an edge: TGamma is finite at 35.0400963f and infinite at
  // 35.0401f. It overflows at the smallest float too, since Gamma(x) is about 1/x near 0 and 2^149
  // is beyond the largest float.
  for (const Known<float>& k : {
           FLOATS(LGamma, 1, 0),
           FLOATS(LGamma, 2, 0),
           FLOATS(LGamma, 511.9375f, 2679.43231658584944f),
           FLOATS(LGamma, 0, inf, 2),
           FLOATS(LGamma, -3, inf, 2),
           FLOATS(LGamma, -0x1p30f, inf, 2),
           FLOATS(LGamma, -inf, inf),
           FLOATS(LGamma, nan, nan),
           FLOATS(LGamma, 0x1.895f1cp121f, inf, 3),
           FLOATS(TGamma, 1, 1),
           FLOATS(TGamma, 4, 6),
           FLOATS(TGamma, -0.5f, -3.5449077f),
           FLOATS(TGamma, -1.5f, 2.3632718f),
           FLOATS(TGamma, 0, inf, 2),
           FLOATS(TGamma, -0.0f, -inf, 2),
           FLOATS(TGamma, 0x1p-149f, inf, 3),
           FLOATS(TGamma, -1, -nan, 1),
           FLOATS(TGamma, -0x1p23f, -nan, 1),
           FLOATS(TGamma, -inf, -nan, 1),
           FLOATS(TGamma, inf, inf),
           FLOATS(TGamma, 35.0400963f, 3.40279791e+38f),
           FLOATS(TGamma, 35.0401f, inf, 3),
           FLOATS(TGamma, -43.5f, 0, 4),
           FLOATS(TGamma, -44.5f, -0.0f, 4),
           FLOATS(ExpInt1, 0, inf, 2),
           FLOATS(ExpInt1, -1, -nan, 1),
           FLOATS(ExpInt1, inf, 0),
           FLOATS(ExpInt1, 5e20f, 0),
           FLOATS(ExpInt1, nan, nan),
           ONE(_arqsExpInt1, 1, 0.21938394f),
       })
    check(k);
}

// Near 0 the exponential integral is about -ln x - 0.5772: for 2^-1074 that is 744.4401 - 0.5772 =
// 743.8629.
TEST_F(Gamma, Double) {
  for (const Known<double>& k : {
           DOUBLES(LGamma, 1, 0),
           DOUBLES(LGamma, 2, 0),
           DOUBLES(LGamma, -1, infinity, 2),
           DOUBLES(LGamma, 2.5599833278516386e305, infinity, 3),
           DOUBLES(TGamma, 3, 2),
           DOUBLES(TGamma, 171, 7.25741561530799896739e306),
           DOUBLES(TGamma, 171.62437695630274, infinity, 3),
           DOUBLES(TGamma, -0.5, -3.544907701811032),
           DOUBLES(TGamma, -1.4, 2.6592718728800309),
           DOUBLES(TGamma, -0x1p52, -notANumber, 1),
           DOUBLES(TGamma, -185.5, 0),
           DOUBLES(TGamma, -186.5, -0.0),
           DOUBLES(ExpInt1, 0, infinity, 2),
           DOUBLES(ExpInt1, -infinity, -notANumber, 1),
           DOUBLES(ExpInt1, infinity, 0),
           DOUBLES(ExpInt1, 800, 0),
           DOUBLES(ExpInt1, 3.4684499601508151e167, 0),
           DOUBLES(ExpInt1, 0x1p-1074, 743.8628562564797),
           ONE(_arqdExpInt1, 0.5, 0.5597735947761608),
           ONE(_arqdExpInt1, 10, 4.156968929685325e-06),
           ONE(_arqdExpInt1, 1e-300, 690.1983122333122),
       })
    check(k);
}

// ---- Errors ----

Real lgamma(const Real& x) {
  Real r;
  int sign;
  // MPFR gives log|Gamma| and hands back the sign of Gamma separately. The sign is dropped, since
  // LGamma is compared as the logarithm of the absolute value.
  mpfr_lgamma(r.get(), &sign, x.get(), MPFR_RNDN);
  return r;
}
Real tgamma(const Real& x) { return Real::call(mpfr_gamma, x); }
// E1(x) = -Ei(-x) for x > 0, so argument and result both change sign.
Real expInt1(const Real& x) { return -Real::call(mpfr_eint, -x); }

template <class T>
struct Case {
  // Supplies the name and the three functions; its argument and result, given as 0, 0, are not
  // read by check.
  Known<T> function;
  Real (*exact)(const Real&);
  T low, high;
  double ha, ep;  // units in the last place, and a share
};
template <class T>
void check(const std::vector<Case<T>>& cases) {
  for (const Case<T>& c : cases) {
    std::vector<T> x = even(c.low, c.high, 3000);
    for (const auto& more : {even(std::max(c.low, T(-3)), T(4), 3000), spread(T(1e-30), c.high, 1000)})
      x.insert(x.end(), more.begin(), more.end());
    // Takes the powers of 2 from 2^-8 up to the upper limit, each with its two neighbours: for a
    // limit of 80 the last triple is around 64.
    for (T power = T(0x1p-8); power < c.high; power *= 2)  // where ways to compute meet
      x.insert(x.end(), {std::nextafter(power, T(0)), power, std::nextafter(power, c.high)});
    // Where |Gamma| = 1 the logarithm crosses 0, and a small absolute error becomes many units in
    // the last place. ExpInt1, with a lower limit of 0, gets none of these.
    for (T zero : {T(-2.457024738220801), T(-3.9552942848585979), T(-5.0082181683225944)})  // of LGamma
      for (int k = 0; k < 9; ++k, zero = std::nextafter(zero, T(0)))
        if (zero > c.low) x.push_back(zero);
    // Where the largest errors were found
    for (const T worst : {T(-169.5017147353028), T(-161.50033967577028), T(2.0332375474710673),
                          T(129.96762520122951), T(528.8398691363493)})
      if (worst > c.low && worst < c.high) x.push_back(worst);
    // Removes 0 and the negative integers, where the functions have poles; lower limits such as
    // -50 and 0 are among them. An error against an infinite result measures nothing.
    std::erase_if(x, [](T x) { return x <= 0 && x == std::floor(x); });
    EXPECT_TRUE(within(c.ha, worstError(c.function.la, x, c.exact))) << c.function.name << " LA";
    EXPECT_TRUE(within(c.ha, worstError(c.function.ha, x, c.exact))) << c.function.name << " HA";
    EXPECT_TRUE(within(c.ep, worstError(c.function.ep, x, c.exact, relativeError<T>)))
        << c.function.name << " EP";
  }
}

// The largest errors ever found, and a tenth
TEST(GammaAccuracy, Float) {
  check<float>({{FLOATS(LGamma, 0, 0), lgamma, -50, 1e5f, 1, 1e-6},
                {FLOATS(TGamma, 0, 0), tgamma, -40, 35.04f, 0.56, 1e-6},
                {FLOATS(ExpInt1, 0, 0), expInt1, 0, 80, 0.56, 1.7e-5}});
}
TEST(GammaAccuracy, Double) {
  // The upper limits stay inside the finite results: 171.6 is below the overflow at 171.624, and
  // E1(700), about 1.4e-307, is still a normal number.
  check<double>({{DOUBLES(LGamma, 0, 0), lgamma, -50, 1e5, 0.62, 1e-15},
                 {DOUBLES(TGamma, 0, 0), tgamma, -170, 171.6, 0.72, 1e-15},
                 {DOUBLES(ExpInt1, 0, 0), expInt1, 0, 700, 0.69, 5.1e-10}});
}

}  // namespace
