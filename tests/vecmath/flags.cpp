// No flag of an exception that didn't happen.
#include <gtest/gtest.h>

#include <cfenv>
#include <cmath>

#include "zyn_vecmath.h"

namespace {

template <class T>
int flags(void (*function)(int, const T*, T*), T x) {
  T r;
  std::feclearexcept(FE_ALL_EXCEPT);
  function(1, &x, &r);
  return std::fetestexcept(FE_ALL_EXCEPT & ~FE_INEXACT);
}

TEST(Flags, OfDoublesOutsideTheRange) {
  const struct {
    void (*functions[3])(int, const double*, double*);
    double argument;
    int flags;
  } cases[] = {
      {{_arqdExp, _arqdExp_50, _arqdExp_26}, 709.9, FE_OVERFLOW},
      {{_arqdExp, _arqdExp_50, _arqdExp_26}, -709.9, FE_UNDERFLOW},
      {{_arqdSqrt, _arqdSqrt_50, _arqdSqrt_26}, -3, FE_INVALID},
      {{_arqdInvSqrt, _arqdInvSqrt_50, _arqdInvSqrt_26}, -3, FE_INVALID},
      {{_arqdPow3o2, _arqdPow3o2_50, _arqdPow3o2_26}, -3, FE_INVALID},
      {{_arqdAtan_50, _arqdAtan_50, _arqdAtan_26}, 1e200, 0},
      {{_arqdAtanpi_50, _arqdAtanpi_50, _arqdAtanpi_26}, -1e200, 0},
      {{_arqdTanpi, _arqdTanpi, _arqdTanpi}, 0.5, 0},
      {{_arqdTand, _arqdTand, _arqdTand}, 90, 0},
  };
  for (const auto& c : cases)
    for (const auto function : c.functions)
      EXPECT_EQ(flags(function, c.argument), c.flags) << "case " << &c - cases << ", " << c.argument;
}

TEST(Flags, OfComplexInfinities) {
  constexpr double infinity = INFINITY;
#define BOTH(function) _arqc##function, _arqz##function
  const struct {
    void (*ofFloats)(int, const zyn_complex8*, zyn_complex8*);
    void (*ofDoubles)(int, const zyn_complex16*, zyn_complex16*);
    zyn_complex16 argument;
  } cases[] = {
      {BOTH(Exp), {infinity, 2}},  {BOTH(Exp), {-infinity, 2}},        {BOTH(Cosh), {-infinity, 0}},
      {BOTH(Cos), {0, infinity}},  {BOTH(Tan), {infinity, -infinity}}, {BOTH(Tanh), {-infinity, infinity}},
      {BOTH(Ln), {infinity, NAN}}, {BOTH(Sqrt), {-infinity, NAN}},     {BOTH(Asin), {NAN, infinity}},
  };
#undef BOTH
  for (const auto& c : cases) {
    const auto [x, y] = c.argument;
    EXPECT_EQ(flags(c.ofFloats, {static_cast<float>(x), static_cast<float>(y)}), 0) << "case " << &c - cases;
    EXPECT_EQ(flags(c.ofDoubles, c.argument), 0) << "case " << &c - cases;
  }
}

}  // namespace
