// cbrt(x), from a table and a polynomial.
//
//   float    HA 0.52 ulp, LA 2.9 ulp, EP 2^-15.1    degree 4, 2 and 1
//   double   HA 0.52 ulp, LA and EP 1.5 ulp         degree 8 and 7
#include <cmath>

#include "vecmath/arith/intervals.hpp"
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/parts/binary.hpp"

namespace vecmath {

namespace {

template <class T>
struct Cbrt : Kernel {
  static int special(T x, T& y);
};

template <bool rest, auto... coefficients>
struct CbrtFloat : Cbrt<float> {
  static auto eval(F32 x, F32& y) {
    y = fromTable<cbrtFloat, rest, coefficients...>(x, thirds<1>(x));
    return notNormal(x);
  }
};
using CbrtFloatHA = CbrtFloat<true, 1 / 3.0f, -1 / 9.0f, 5 / 81.0f, -10 / 243.0f>;
using CbrtFloatLA = CbrtFloat<false, 0.33334783f, -0.111162916f>;
using CbrtFloatEP = CbrtFloat<false, 1 / 3.0f>;

template <bool rest, auto... coefficients>
struct CbrtDouble : Cbrt<double> {
  static auto eval(F64 x, F64& y) {
    y = fromTable<cbrtDouble, rest, coefficients...>(x, thirds<1>(x));
    return notNormal(x);
  }
};
using CbrtDoubleHA = CbrtDouble<true, 1 / 3.0, -1 / 9.0, 5 / 81.0, -10 / 243.0, 22 / 729.0, -154 / 6561.0,
                                374 / 19683.0, -935 / 59049.0>;
using CbrtDoubleLA =
    CbrtDouble<false, 1 / 3.0, -1 / 9.0, 5 / 81.0, -10 / 243.0, 22 / 729.0, -154 / 6561.0, 374 / 19683.0>;

template <>
int Cbrt<float>::special(float x, float& y) {
  if (x == 0) {  // a subnormal number that counts as zero too
    y = x;
  } else if (std::isnan(x) || std::isinf(x)) {
    y = x + x;
  } else {
    F32 root;
    CbrtFloatHA::eval(F32{} + x * 0x1p126f, root);
    y = root[0] * 0x1p-42f;
  }
  return noError;
}

// The root of a normal number in pairs of doubles. With m its significand and s a short estimate of m^(-1/3),
// cbrt(m) = m s^2 (1 - d)^(-2/3) for d = 1 - m s^3.
double cubeRoot(double x) {
  const Binary b(std::fabs(x));
  const int third = (b.exponent + 1023) / 3 - 341, r = b.exponent - 3 * third;
  const double s = cbrtSeeds[b.interval()];

  const Pair m = split(b.significand, 0x1p43 + 1);
  const double p = m.high * (s * s), pLow = m.low * (s * s);
  Pair d = split(1 - s * p);
  d.low -= s * pLow;

  // f = ((1 - d)^(-2/3) - 1) / d
  const double both = d.high + d.low;
  const double e = horner(both, 5 / 9.0, 40 / 81.0, 110 / 243.0, 308 / 729.0, 2618 / 6561.0, 7480 / 19683.0,
                          21505 / 59049.0, 559130 / 1594323.0, 1621477 / 4782969.0, 4717024 / 14348907.0,
                          41273960 / 129140163.0) *
                   both;
  const Pair sum = add(2 / 3.0, e), f = split(sum.high);
  const double fLow = f.low + (sum.low + 0x1.5555555555555p-55);

  const Pair g = split(d.high * f.high);
  const double gLow = ((f.high * d.low + d.low * fLow) + d.high * fLow) + g.low;
  const Pair total = add(p, g.high * p), root = split(total.high);
  const double rest = total.low + ((root.low + (gLow * p + (gLow * pLow + g.high * pLow))) + pLow);

  const auto [high, low] = cbrtOfPowers[r];
  const double y = root.high * high + ((low * rest + low * root.high) + rest * high);
  return std::copysign(y * powerOfTwo<double>(third), x);
}

template <>
int Cbrt<double>::special(double x, double& y) {
  const bool ordinary = x != 0 && std::isfinite(x);
  y = ordinary ? cubeRoot(x * 0x1p300) * 0x1p-100 : x + x;
  return noError;
}

}  // namespace

ARQ_EXPORT(s, Cbrt, CbrtFloatLA, CbrtFloatHA, CbrtFloatEP, 9.562f, 10.827f, 9.419f)
ARQ_EXPORT(d, Cbrt, CbrtDoubleLA, CbrtDoubleHA, CbrtDoubleLA, 16.783f, 20.009f, 16.783f)

}  // namespace vecmath
