// |x|^(2/3).
//
//   float    HA 0.53 ulp, LA 2.2 ulp, EP 2^-14.2
//   double   HA 0.53 ulp, LA 1.6 ulp, EP 2^-29.1
//
// From a table and a polynomial; the lower accuracies for floats have a polynomial of the whole significand.
#include <cmath>

#include "vecmath/arith/intervals.hpp"
#include "vecmath/frame/dispatch.hpp"

namespace vecmath {

namespace {

float normalPower(float x) {
  const F32 all = F32{} + x;
  return oneFromTable<2 / 3.0f, -1 / 9.0f, 4 / 81.0f, -7 / 243.0f>(all, thirds<2>(all), pow2o3Float,
                                                                   reciprocalsCut);
}
double normalPower(double x) {
  const F64 all = F64{} + x;
  return oneFromTable<2 / 3.0, -1 / 9.0, 4 / 81.0, -7 / 243.0, 14 / 729.0, -91 / 6561.0, 208 / 19683.0,
                      -494 / 59049.0>(all, thirds<2>(all), pow2o3Double);
}

template <class T>
struct Pow2o3 : Kernel {
  static int special(T x, T& y) {
    const bool subnormal = x != 0 && std::isfinite(x);
    y = subnormal ? normalPower(x * T(0x1p99)) * T(0x1p-66) : x * x;
    return noError;
  }
};

struct Pow2o3FloatHA : Pow2o3<float> {
  static auto eval(F32 x, F32& y) {
    y = fromTable<pow2o3Float, true, 2 / 3.0f, -0.11111695f, 0.049392115f>(x, thirds<2>(x));
    return notNormal(x);
  }
};

// With an exponent field of 3q + r and the significand m, the power is that of 8^q, of 2^r and of m. This
// gives the first two.
F32 completed(F32 x, F32 powerOfSignificand) {
  const Place32 place = thirds<2>(x);
  const F32 powers[] = {F32{} + 0x1.428a3p-85f, F32{} + 0x1p-84f, F32{} + 0x1.965feap-84f};  // of 2^r
  const F32 power = select(place.row < 32, powers[0], select(place.row < 64, powers[1], powers[2]));
  return place.complete(power * powerOfSignificand);
}
F32 significand(F32 x) { return (F32)(((U32)x & 0x7FFFFF) | 0x3F800000); }

struct Pow2o3FloatLA : Pow2o3<float> {
  static auto eval(F32 x, F32& y) {
    const F32 f = significand(x) - 1;
    y = completed(x, horner<1.0f, 0.6666647f, -0.11106498f, 0.048960138f, -0.026859054f, 0.014051021f,
                            -0.0053575546f, 0.001006745f>(f));
    return notNormal(x);
  }
};
struct Pow2o3FloatEP : Pow2o3<float> {
  static auto eval(F32 x, F32& y) {
    y = completed(x, horner<0.21638376f, 0.9237273f, -0.16102907f, 0.02096958f>(significand(x)));
    return notNormal(x);
  }
};

template <bool rest, auto... coefficients>
struct Pow2o3Double : Pow2o3<double> {
  static auto eval(F64 x, F64& y) {
    y = fromTable<pow2o3Double, rest, 2 / 3.0, coefficients...>(x, thirds<2>(x));
    return notNormal(x);
  }
};
using Pow2o3DoubleHA = Pow2o3Double<true, -0.11111111111113359, 0.049382716049477096, -0.028806583804519968,
                                    0.01920438846475599, -0.013873768944592883, 0.010572274330113525>;
using Pow2o3DoubleLA = Pow2o3Double<false, -0.11111111111116091, 0.049382715723719196, -0.028806583394654414,
                                    0.019208238753083626, -0.01387505158019738>;
using Pow2o3DoubleEP = Pow2o3Double<false, -1 / 9.0, 4 / 81.0>;

}  // namespace

ARQ_EXPORT(s, Pow2o3, Pow2o3FloatLA, Pow2o3FloatHA, Pow2o3FloatEP, 7.329f, 9.934f, 6.287f)
ARQ_EXPORT(d, Pow2o3, Pow2o3DoubleLA, Pow2o3DoubleHA, Pow2o3DoubleEP, 15.432f, 18.425f, 12.816f)

}  // namespace vecmath
