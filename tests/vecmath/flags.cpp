// No flag of an exception that didn't happen.
#include <gtest/gtest.h>

#include <cfenv>
#include <cmath>
#include <vector>

#include "zyn_vecmath.h"

namespace {

template <class T>
int flags(void (*function)(int, const T*, T*), T x) {
  T r;
  std::feclearexcept(FE_ALL_EXCEPT);
  function(1, &x, &r);
  // Inexact is left out because nearly every rounded result raises it.
  return std::fetestexcept(FE_ALL_EXCEPT & ~FE_INEXACT);
}

// Fills the array of three functions in a row. Where a function lacks one of these names, its row
// lists others and repeats one.
#define ALL(function) \
  { _arqd##function, _arqd##function##_50, _arqd##function##_26 }
TEST(Flags, OfDoublesOutsideTheRange) {
  // Exp overflows from 709.78 on, but Cosh of 710 is half of e^710, about 1.1e308, and still fits,
  // so no flag may remain from the larger e^710. Sinh of -711 is truly too large. Likewise the
  // square of 1e200 would overflow, though Asinh and Acosh of it are small.
  const struct {
    void (*functions[3])(int, const double*, double*);
    double argument;
    int flags;
  } cases[] = {
      {ALL(Exp), 709.9, FE_OVERFLOW},
      {ALL(Exp), -709.9, FE_UNDERFLOW},
      {ALL(Expm1), 709.9, FE_OVERFLOW},
      {ALL(Expm1), -709.9, 0},
      {ALL(Cosh), 710, 0},
      {ALL(Sinh), -711, FE_OVERFLOW},
      {ALL(Sqrt), -3, FE_INVALID},
      {ALL(Sqrt), -1e308, FE_INVALID},
      {ALL(InvSqrt), -3, FE_INVALID},
      {ALL(Pow3o2), -1e300, FE_INVALID},
      {ALL(Asinh), -1e200, 0},
      {ALL(Acosh), 1e200, 0},
      {ALL(Atanh), 1e200, FE_INVALID},
      {ALL(Log1p), 1e307, 0},
      {{_arqdAtan_50, _arqdAtan_50, _arqdAtan_26}, 1e200, 0},
      {{_arqdAtanpi_50, _arqdAtanpi_50, _arqdAtanpi_26}, -1e200, 0},
      {{_arqdTanpi, _arqdTanpi, _arqdTanpi}, 0.5, 0},
      {{_arqdTand, _arqdTand, _arqdTand}, 90, 0},
      {{_arqdExpInt1, _arqdExpInt1_50, _arqdExpInt1_50}, 1e100, 0},
  };
  for (const auto& c : cases)
    for (const auto function : c.functions)
      EXPECT_EQ(flags(function, c.argument), c.flags) << "case " << &c - cases << ", " << c.argument;
}
#undef ALL

// An exception that counts stays among others that don't, wherever in a long call, and so does the caller's.
TEST(Flags, OfOneElementAmongMany) {
  for (const int increment : {1, 2})
    for (const int overflowing : {0, 150, 299}) {
      // Large enough for 300 elements at an increment of 2.
      std::vector<double> x(600, 1.0), r(600);
      // The places 7, 47 and so on to 287 never coincide with 0, 150 or 299, so the overflowing
      // element is not overwritten and stands at the start, in the middle or at the end.
      for (int i = 7; i < 300; i += 40) x[i * increment] = -INFINITY;  // needs care, and raises nothing
      x[overflowing * increment] = 800;
      std::feclearexcept(FE_ALL_EXCEPT);
      // Stands for a flag the caller had before. Exp doesn't raise this one itself, so it can only
      // be there afterwards if it was kept.
      std::feraiseexcept(FE_DIVBYZERO);
      _arqdExpI_50(300, x.data(), increment, r.data(), increment);
      EXPECT_EQ(std::fetestexcept(FE_ALL_EXCEPT & ~FE_INEXACT), FE_DIVBYZERO | FE_OVERFLOW)
          << "element " << overflowing << ", increment " << increment;
    }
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
      {BOTH(Tanh), {1.7e308, 0}},  {BOTH(Tan), {0, -1.7e308}},
  };
#undef BOTH
  for (const auto& c : cases) {
    const auto [x, y] = c.argument;
    // 1.7e308 is too large for a float and becomes infinity. This conversion comes before flags()
    // clears the exceptions, so its own overflow isn't counted.
    EXPECT_EQ(flags(c.ofFloats, {static_cast<float>(x), static_cast<float>(y)}), 0) << "case " << &c - cases;
    EXPECT_EQ(flags(c.ofDoubles, c.argument), 0) << "case " << &c - cases;
  }
}

}  // namespace
