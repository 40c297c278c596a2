// Hyperbolic tangent, which is the sum of x or 1 and a quotient made from e^2x, or a polynomial around the
// nearest of some points. That is small beside them, and its rounding hardly counts.
//
//   float   HA  0.56 ulp   32 points, degree 5
//           LA  1.54 ulp   at 0.54682052; by e^2x - 1. EP is the same
//   double  HA  0.55 ulp   217 points, degree 7
//           LA  0.84 ulp   without what the table knows beyond a double. EP is the same
#include <cmath>

#include "tables/hyper.hpp"
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/parts/exact.hpp"
#include "vecmath/parts/exp_parts.hpp"

namespace vecmath {

namespace {

template <class T>
struct Tanh : Kernel {
  static constexpr char name[] = "Tanh";
  static int special(T x, T& y) {  // NaNs and infinities
    y = std::isnan(x) ? x + x : std::copysign(T(1), x);
    return noError;
  }
  // The smaller number, by the upper halves of doubles. NaNs raise no flag.
  template <class V>
  static V atMost(V a, V limit) {
    return (V)((I32)a > (I32)limit ? (I32)limit : (I32)a);
  }
};

struct TanhFloatLA : Tanh<float> {
  static constexpr int abreast = VECTOR_BYTES == 64 ? 8 : 6;
  static I32 eval(F32 x, F32& y) {
    const F32 a = abs(x), t = (F32)min((I32)a, (I32)constant<10.0f>), one = constant<1.0f>, twice = t + t;
    const F32 shift = constant<explog::shifter<float>>, shifted = t * constant<2.88539008f> + shift;
    // This constant of 21 digits is right to 29, and its first multiples are exact.
    const F32 r = t - (shifted - shift) * constant<0x1.62e43p-2f>;
    const F32 power = (F32)(((U32)shifted << 23) + 0x3F800000);  // e^2x = 2^k (1 + 2r + curve)
    const F32 curve = (r * r) * horner<2.0f, 1.3333261f, 0.666664839f, 0.267625362f, 0.0891284868f>(r);
    const F32 line = plusExact(power - one, power, r + r), e = plusExact(line, power, curve);  // e^2x - 1
    // e / (e + 2), counted from x up to 3/4 and from 1 beyond that
    const I32 small = t < constant<0.75f>;
    const F32 quotient =
        select(small, plusExact(line - twice, power, curve) - t * e, constant<-2.0f>) / (e + constant<2.0f>);
    y = withSignOf(x, select(small, t, one) + quotient);
    return 0x7F800000 - (I32)a;
  }
};

struct TanhFloatHA : Tanh<float> {
  static I32 eval(F32 x, F32& y) {
    constexpr int places = 20, first = std::bit_cast<int>(0.75f) >> places, one = 6 + 4;
    const F32 a = abs(x), t = atMost(a, constant<10.0f>);
    const I32 row = (((I32)(t + constant<0.75f>)+(1 << (places - 1))) >> places) - first;
    F32 c[8];
    lookup<tanhFloat>(row, c);
    const F32 f = t - c[6], z = f * f, bend = z * ((c[2] + f * c[3]) + z * (c[4] + f * c[5]));
    const Pair<F32> most = addSmaller(select(row < one, a, constant<1.0f>), c[0]);
    y = withSignOf(x, most.high + (((most.low + c[7]) + bend) + f * c[1]));
    return 0x7F800000 - (I32)a;
  }
};

template <bool high>
struct TanhDouble : Tanh<double> {
  static I64 eval(F64 x, F64& y) {
    constexpr int places = 46;
    constexpr std::int64_t first = std::bit_cast<std::int64_t>(2.0) >> places;
    const F64 a = abs(x), t = atMost(a, constant<0x1.400007fffffffp+4>);
    const I64 point = ((I64)(t + constant<2.0>)+(1ll << (places - 1))) >> places, row = point - first;
    F64 c[8];
    lookup<tanhDouble>(row, c);
    const F64 f = t - ((F64)(point << places) - constant<2.0>), z = f * f;
    const F64 curve = f * ((c[1] + f * c[2]) + z * ((c[3] + f * c[4]) + z * (c[5] + f * (c[6] + f * c[7]))));
    const F64 most = select(row < 32, a, constant<1.0>);
    if constexpr (high) {
      const Pair<F64> sum = addSmaller(most, c[0]);
      const F64 rest = (F64)((U64)c[7] << 32);
      y = withSignOf(x, sum.high + ((sum.low + rest) + curve));
    } else {
      y = withSignOf(x, most + (c[0] + curve));
    }
    return (I64)(0x7FEFFFFF - (U32)a);  // the sign of the upper half counts
  }
};

}  // namespace

ARQ_EXPORT(s, Tanh, TanhFloatLA, TanhFloatHA, TanhFloatLA, 9.651f, 15.948f, 9.651f)
ARQ_EXPORT(d, Tanh, TanhDouble<false>, TanhDouble<true>, TanhDouble<false>, 24.336f, 31.164f, 24.336f)

}  // namespace vecmath
