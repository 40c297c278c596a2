// Errors of sine, cosine and tangent over all their arguments. Doubles are held against MPFR, floats
// against the doubles.
#include <algorithm>

#include "tests/support/accuracy.hpp"
#include "zyn_vecmath.h"

namespace {

// One result of a function with two
template <auto function, int result, class T>
void one(int n, const T* x, T* y) {
  // The function writes both results, so the one not asked for goes to this buffer of the same
  // length and is dropped.
  std::vector<T> other(n);
  function(n, x, result == 0 ? y : other.data(), result == 0 ? other.data() : y);
}

// What a function is held to: units in the last place, or for those that promise less a distance or a share
enum class Measure { units, distance, share };

struct FloatCase {
  const char* name;
  void (*function)(int, const float*, float*);
  void (*exact)(int, const double*, double*);
  Measure measure;
  // Both bounds are in the unit of the measure: 0.67 for "Sin HA" is in units in the last place,
  // 1.6e-4 for "Sin EP" is an absolute distance.
  double reach, within, beyond;  // the bounds up to `reach` and beyond
};

// A share of all floats, in steps that meet every exponent and every digit.
void check(const FloatCase& c) {
  // 0x7F800000 is the bit pattern of infinity, so each i * step below it is a finite float of
  // positive sign. With a divisor of 1 that makes 2120014 arguments, some 8300 for each exponent.
  constexpr std::uint32_t step = 1009 * sweepDivisor, count = 0x7F800000 / step;
  std::vector<float> x(count), y(count);
  std::vector<double> wide(count), exact(count);
  for (std::uint32_t i = 0; i < count; ++i) wide[i] = x[i] = std::bit_cast<float>(i * step);
  c.function(count, x.data(), y.data());
  c.exact(count, wide.data(), exact.data());
  Worst<float> worst[2];
  for (std::uint32_t i = 0; i < count; ++i) {
    // The exponent of one unit in the last place of a float near the exact result. For 0.75, ilogb
    // gives -1 and the unit is 2^-24, so a difference of 2^-25 counts as 0.5. The floor of -126
    // gives subnormal results their fixed spacing of 2^-149. With a unit of 0 the difference stays
    // as it is.
    const int unit = c.measure == Measure::units ? std::max(std::ilogb(exact[i]), -126) - 23 : 0;
    const double error = exact[i] == 0 ? std::fabs(y[i]) : std::ldexp(std::fabs(y[i] - exact[i]), -unit);
    // The comparison serves as the index, so `reach` itself still falls under `within`.
    Worst<float>& w = worst[x[i] > c.reach];
    if (!(error <= w.error)) w = {error, x[i], y[i]};
  }
  worst[0].function = worst[1].function = nameOf<float>(c.function);
  EXPECT_TRUE(within(c.within, worst[0])) << c.name;
  EXPECT_TRUE(within(c.beyond, worst[1])) << c.name << " of large arguments";
}

struct DoubleCase {
  const char* name;
  void (*function)(int, const double*, double*);
  Real (*exact)(const Real&);
  Measure measure;
  double reach, within, beyond;
};

// Subtracts in Real and rounds just the difference, so that rounding the exact result to a double
// adds no error of its own.
double distanceTo(double computed, const Real& exact) {
  return std::fabs((Real(computed) - exact).toDouble());
}

// Ordinary arguments, every exponent, and the neighbours of multiples of pi/2, where the results are
// smallest and largest.
void check(const DoubleCase& c) {
  std::vector<double> x = even(0.0, 100.0, 20000), more = even(0.0, c.reach, 10000);
  x.insert(x.end(), more.begin(), more.end());
  more = spread(0.0, c.reach, 10000);
  x.insert(x.end(), more.begin(), more.end());
  // Steps grow by about an eighth: 1, 2, 3 up to 8, then 10, 12, 14. Below 8 the integer k * 9 / 8
  // is k again, so without the + 1 the loop would not end.
  for (int k = 1; k < 10000; k = k * 9 / 8 + 1) {
    // The largest multiple stays under 15708, below the smallest `reach` in the table, 65536. A
    // case with a shorter reach would have some of these points held to `within` wrongly.
    const double multiple = k * M_PI_2;
    for (const double y : {std::nextafter(multiple, 0), multiple, std::nextafter(multiple, INFINITY)})
      x.push_back(y);
  }
  const auto error = c.measure == Measure::units      ? ulpError<double>
                     : c.measure == Measure::distance ? distanceTo
                                                      : relativeError<double>;
  EXPECT_TRUE(within(c.within, worstError(c.function, x, c.exact, error))) << c.name;
  // Starts at the first double past `reach`, so the two ranges do not overlap.
  const auto large = spread(std::nextafter(c.reach, INFINITY), std::numeric_limits<double>::max(), 10000);
  EXPECT_TRUE(within(c.beyond, worstError(c.function, large, c.exact, error)))
      << c.name << " of large arguments";
}

}  // namespace

// The bounds are the largest errors of all floats and a tenth.
TEST(TrigAccuracy, Float) {
  using enum Measure;
  for (const FloatCase& c : {
           // The first entry names its type because the list's type is deduced from it; the bare
           // braces after it could not supply one.
           FloatCase{"Sin HA", _arqsSin, _arqdSin, units, 10000, 0.67, 0.66},
           {"Sin LA", _arqsSin_21, _arqdSin, units, 10000, 2.9, 0.66},
           {"Sin EP", _arqsSin_11, _arqdSin, distance, 10000, 1.6e-4, 4e-8},
           {"Cos HA", _arqsCos, _arqdCos, units, 10000, 0.67, 0.66},
           {"Cos LA", _arqsCos_21, _arqdCos, units, 10000, 2.8, 0.66},
           {"Cos EP", _arqsCos_11, _arqdCos, distance, 10000, 1.7e-4, 4e-8},
           {"Tan HA", _arqsTan, _arqdTan, units, 10000, 0.99, 0.57},
           {"Tan LA", _arqsTan_21, _arqdTan, units, 8256, 4.4, 1.7},
           {"SinCos HA, sine", one<_arqsSinCos, 0>, _arqdSin, units, 10000, 0.67, 0.66},
           {"SinCos HA, cosine", one<_arqsSinCos, 1>, _arqdCos, units, 10000, 0.67, 0.66},
           {"SinCos LA, sine", one<_arqsSinCos_21, 0>, _arqdSin, units, 10000, 3.2, 0.66},
           {"SinCos LA, cosine", one<_arqsSinCos_21, 1>, _arqdCos, units, 10000, 3.2, 0.66},
           {"SinCos EP, sine", one<_arqsSinCos_11, 0>, _arqdSin, distance, 10000, 1.7e-4, 4e-8},
           {"SinCos EP, cosine", one<_arqsSinCos_11, 1>, _arqdCos, distance, 10000, 1.7e-4, 4e-8},
       })
    check(c);
}

TEST(TrigAccuracy, Double) {
  using enum Measure;
  for (const DoubleCase& c : {
           // `sin` is overloaded, and the type of the member `exact` picks the version for Real.
           // The odd reach of "Cos LA" and "Cos EP" is 2^23 + pi/2, about 8388609.5708. "Tan EP"
           // is held to a share because its results grow without limit: near pi/2 they reach
           // 1.6e16, where even a good result is off by a large distance.
           DoubleCase{"Sin HA", _arqdSin, sin, units, 65536, 0.55, 0.55},
           {"Sin LA", _arqdSin_50, sin, units, 0x1p24, 3.7, 0.55},
           {"Sin EP", _arqdSin_26, sin, distance, 0x1p24, 1e-8, 3e-16},
           {"Cos HA", _arqdCos, cos, units, 65536, 0.55, 0.55},
           {"Cos LA", _arqdCos_50, cos, units, 0x1.000003243f6a9p23, 3.7, 0.55},
           {"Cos EP", _arqdCos_26, cos, distance, 0x1.000003243f6a9p23, 1e-8, 3e-16},
           {"Tan HA", _arqdTan, tan, units, 65536, 0.55, 0.55},
           {"Tan LA", _arqdTan_50, tan, units, 128000, 3.6, 3.4},
           {"Tan EP", _arqdTan_26, tan, share, 128000, 2.6e-11, 5e-16},
           {"SinCos HA, sine", one<_arqdSinCos, 0>, sin, units, 65536, 0.55, 0.55},
           {"SinCos HA, cosine", one<_arqdSinCos, 1>, cos, units, 65536, 0.55, 0.55},
           {"SinCos LA, sine", one<_arqdSinCos_50, 0>, sin, units, 0x1p23, 4.1, 0.55},
           {"SinCos LA, cosine", one<_arqdSinCos_50, 1>, cos, units, 0x1p23, 4.1, 0.55},
           {"SinCos EP, sine", one<_arqdSinCos_26, 0>, sin, distance, 0x1p23, 1e-8, 1e-16},
           {"SinCos EP, cosine", one<_arqdSinCos_26, 1>, cos, distance, 0x1p23, 1e-8, 1e-16},
       })
    check(c);
}
