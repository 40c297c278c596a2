// 1/sqrt(x) from the processor's estimate y0 and its error.
//
//   float    HA  0.98 ulp   y0 cut to 9 digits, so that its square is exact; a series to the third power
//            LA, EP  2.6 ulp   one Newton step
//   double   HA  0.53 ulp   a series to the fourth power, x in two parts
//            LA, EP  1.8 ulp   x in one part
//
// The smallest and the largest arguments take y0 from a table.
#include <cmath>

#include "tables/arith.hpp"
#include "vecmath/arith/rsqrt_seed.hpp"
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/parts/binary.hpp"

namespace vecmath {

namespace {

// For normal x = 4^k w with w in [1, 4). The estimate y0 of 1/sqrt(w) is so short that its square is exact.
double inverseRoot(double x) {
  const Binary b(x);
  const int odd = b.exponent & 1;
  const double y0 = rsqrtSeeds[32 * odd + b.nearest32nd()], square = y0 * y0;

  const Pair w = split(odd ? b.significand + b.significand : b.significand, 0x1p27);
  const double error = 1 - w.high * square, missing = w.low * square, e = error - missing;
  const double series =
      horner(e, 0.37500000000000006, 0.3125000000002777, 0.273437499993323, 0.24609374072343038,
             0.2255860271293048, 0.20955021595391707, 0.19612130511003417) *
      e * e;
  // y0 (1 + e/2 + series): the digits of e beyond `half` join the series.
  const Pair half = split(error, 0x1p27);
  const Pair sum = add(y0, 0.5 * y0 * half.high);
  return (y0 * (series - 0.5 * (missing - half.low)) + sum.low + sum.high) *
         powerOfTwo<double>((odd - b.exponent) / 2);
}

template <class V>
struct InvSqrt : Kernel {
  static constexpr bool dropsExceptions = true;
  using T = typename Lanes<V>::Element;
  static constexpr char name[] = "InvSqrt";

  static int special(T x, T& y) {
    if (x == 0) {
      y = 1 / x;
      return singularity;
    }
    if (!(std::isgreater(x, T{0}) && std::isless(x, std::numeric_limits<T>::infinity()))) {
      y = 0 / sqrt(V{x})[0];
      return std::isless(x, T{0}) ? outsideDomain : noError;
    }
    const double wide = x;
    y = static_cast<T>(wide < 0x1p-1022 ? inverseRoot(wide * 0x1p60) * 0x1p30 : inverseRoot(wide));
    return noError;
  }
};

// Where x is larger, y0 * y0 may be subnormal and lost, so that these arguments count as special.
constexpr float largestFloat = 0x1p125f;
constexpr double largestDouble = 0x1p1021;

struct InvSqrtFloatLA : InvSqrt<F32> {
  static I32 eval(F32 x, F32& y) {
    const F32 y0 = rsqrtEstimate(x);
    y = ((x * y0) * y0 - 3.0f) * (-0.5f * y0);
    return outsidePositive(x, 0x1p-126f, INFINITY);
  }
};
// A kernel of its own, so that strided calls whose increments are 1 go on to EP's entry of the other table.
struct InvSqrtFloatEP : InvSqrtFloatLA {};
struct InvSqrtFloatHA : InvSqrt<F32> {
  static I32 eval(F32 x, F32& y) {
    const F32 y0 = (F32)((I32)rsqrtEstimate(x) & ~0x7FFF), d = (y0 * y0) * x - 1.0f;
    y = y0 + (d * horner(d, -0.5f, 0.375f, -0.3125f)) * y0;
    return outsidePositive(x, 0x1p-126f, largestFloat);
  }
};

struct InvSqrtDouble : InvSqrt<F64> {
  static I64 eval(F64 x, F64& y) {
    const F64 y0 = rsqrtSeed(x), e = 1 - (y0 * y0) * x;
    y = y0 * (e * rsqrtSeries(e) + 1);
    return outsidePositive(x, 0x1p-1020, largestDouble);
  }
};
struct InvSqrtDoubleHA : InvSqrt<F64> {
  static I64 eval(F64 x, F64& y) {
    const F64 y0 = rsqrtSeed(x), high = head(x), low = x - high, square = y0 * y0;
    const F64 e = (1 - high * square) - square * low;
    y = y0 + (e * rsqrtSeries(e)) * y0;
    return outsidePositive(x, 0x1p-970, largestDouble);
  }
};

}  // namespace

ARQ_EXPORT(s, InvSqrt, InvSqrtFloatLA, InvSqrtFloatHA, InvSqrtFloatEP, 1.51f, 2.792f, 1.497f)
ARQ_EXPORT(d, InvSqrt, InvSqrtDouble, InvSqrtDoubleHA, InvSqrtDouble, 11.261f, 12.762f, 11.261f)

}  // namespace vecmath
