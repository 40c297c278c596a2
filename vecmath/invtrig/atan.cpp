// Arctangent in radians and in half turns
//
//   float LA, EP   atan x = x p(x²) up to 1, beyond it pi/2 - atan(1/x)
//   double LA      atan x = atan b + atan((x - b) / (1 + b x)), b the multiple of 1/4 next to x
//   HA             the same for b = 0, 1 and infinity, with the quotient t and the angles in two parts
//
// The largest errors found, and the arguments next to which they were:
//                    HA                     LA                     EP
//   float   Atan     0.73 ulp at 0.43648    2.82 ulp at 1.00607    2.3e-4 at 0.69878
//           Atanpi   0.80 ulp at 0.414135   2.97 ulp at 0.996979   2.3e-4 at 0.9279
//   double  Atan     0.74 ulp at 0.416795   2.64 ulp at 0.12513    4.1e-16 at 0.125751
//           Atanpi   0.92 ulp at 0.414148   2.47 ulp at 0.147871   4.2e-16 at 0.125292
// EP of doubles is LA.
#include "tables/arctangent.hpp"
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/parts/atan2.hpp"

namespace vecmath {

namespace {

// ---- Float ----

// p of 1, s, s², ... in Horner's way by s²
template <float c0, float c1, float c2, float c3, float c4, float c5, float c6, float c7, float c8>
F32 ofNine(F32 s) {
  const F32 s2 = s * s;
  return (horner<c2, c4, c6, c8>(s2) * s + horner<c1, c3, c5, c7>(s2)) * s + constant<c0>;
}
template <float c0, float c1, float c2, float c3>
F32 ofFour(F32 s) {
  const F32 s2 = s * s;
  return horner<c0, c2>(s2) + s * horner<c1, c3>(s2);
}

template <F32 (*p)(F32), auto right, int side = 4>  // the angle at infinity
struct AtanFloat : Kernel {
  static constexpr int abreast = side;
  static void eval(F32 x, F32& y) {
    const F32 a = abs(x), one = broadcast(1.0f), t = min(a, one) / max(one, a);
    // The same but for NaNs, whose sign callers see: in radians it is turned, in half turns kept.
    const I32 steep = right == 0.5f ? a > one : (I32)a > std::bit_cast<std::int32_t>(1.0f);
    const F32 limit = masked(steep, broadcast(-right));  // the sum is negative as well then
    y = flipSign(limit + t * p(t * t), (F32)((I32)x ^ (I32)limit));
  }
};
using AtanFloatLA = AtanFloat<ofNine<1.0f, -0x1.555492p-2f, 0x1.996f3ep-3f, -0x1.22c3fp-3f, 0x1.b2c8e8p-4f,
                                     -0x1.30ec52p-4f, 0x1.578708p-5f, -0x1.fe4c62p-7f, 0x1.64598p-9f>,
                              0x1.921fb6p0f, 7>;
using AtanFloatEP =
    AtanFloat<ofFour<0x1.ffe28ap-1f, -0x1.4d5146p-2f, 0x1.3c9036p-3f, -0x1.64904p-5f>, 0x1.921fb6p0f>;
using AtanpiFloatLA =
    AtanFloat<horner<0x1.45f306p-2f, -0x1.b29866p-4f, 0x1.04a774p-4f, -0x1.7236c8p-5f, 0x1.14cae8p-5f,
                     -0x1.843d7cp-6f, 0x1.b5648cp-7f, -0x1.44ddb4p-8f, 0x1.c5b7eap-11f>,
              0.5f, 8>;
using AtanpiFloatEP =
    AtanFloat<ofFour<0x1.45e046p-2f, -0x1.a8649ap-4f, 0x1.930f9ap-5f, -0x1.c5fdap-7f>, 0.5f>;

// ---- Double ----

template <const auto& angles, auto unit>
struct AtanDouble : Kernel {
  static void eval(F64 x, F64& y) {
    // Beyond 2^128 nothing changes any more, and squares would leave the range.
    const F64 a = min(constant<0x1p128>, abs(x)), shifted = a + 0x1.8p50, b = shifted - 0x1.8p50;
    const I64 steep = a >= 7.875;
    const F64 dividend = select(steep, F64{} - 1, a - b), divisor = select(steep, a, b * a + 1);
    const F64 t = dividend / divisor, t2 = t * t, t4 = t2 * t2;
    const F64 p =
        pairs(t2, t4, unit * -0.33333333333333287, unit * 0.19999999999791468, unit * -0.14285714129622457,
              unit * 0.111110683524283, unit * -0.09085606141121899, unit * 0.07387888193351909);
    const F64 angle = select(steep, broadcast(unit * M_PI_2), lookup<angles>((I64)shifted & 31));
    y = flipSign(angle + ((unit == 1 ? t : t * unit) + (t2 * t) * p), x);
  }
};
using AtanDoubleLA = AtanDouble<atanOfQuarters, 1.0>;
using AtanpiDoubleLA = AtanDouble<atanpiOfQuarters, M_1_PI>;

// ---- HA ----

inline F32 series(F32 s) {
  const F32 s2 = s * s;
  return s * (horner<-0x1.555554p-2f, -0x1.242014p-3f, -0x1.083c36p-4f>(s2) +
              s * horner<0x1.99973p-3f, 0x1.b80d6cp-4f>(s2));
}
inline F64 series(F64 s) {
  F64 even, odd;
  arctangentSeries(s * s, even, odd);
  return s * (even + s * odd);
}

template <class V, bool halfTurns>
struct AtanHA : Kernel {
  using T = typename Lanes<V>::Element;
  static constexpr T smallest = isFloat<V> ? 0x1p-100 : 0x1p-960, largest = 1 / smallest;

  static auto eval(V x, V& y) {
    const V a = abs(x);
    const Integers<V> upper = a >= 0x1.a8p-2, steep = a >= 0x1.35p1;
    const Integers<V> marked = outside(x, smallest, largest) & (a != 0);
    // (a - 1) / (1 + a), with what the sums lack; on either side without one of their terms
    const V one = V{} + 1, a1 = masked(~steep, a), b1 = masked(upper, one), a2 = masked(upper, a),
            b2 = masked(~steep, one);
    const V dividend = a1 - b1, missing = a1 - (dividend + b1), divisor = a2 + b2, high = head(divisor);
    const V low = (divisor - high) + (a2 - (divisor - b2)), inverse = 1 / divisor;
    const V t = head(dividend * inverse);
    const V rest = (((dividend - t * high) - t * low) + missing) * inverse, sum = t + rest;
    const V p = series(sum * sum);
    const auto multiple = [&](T c) { return masked(upper, select(steep, broadcast(2 * c), broadcast(c))); };
    Pair<V> angle;  // that is added
    if constexpr (halfTurns) {
      constexpr T inverseHigh = isFloat<V> ? 0x1.46p-2 : 0x1.45f307p-2;
      constexpr T inverseLow = isFloat<V> ? -0x1.9f2784p-15 : -0x1.1b1bbead603d9p-29;
      angle = {t * inverseHigh, rest * inverseHigh + sum * (p * T(M_1_PI) + inverseLow)};
    } else {
      angle = {t, (rest + multiple(isFloat<V> ? -0x1.777a5cp-26 : 0x1.1a62633145c07p-55)) + sum * p};
    }
    const Pair<V> whole = addSmaller(multiple(halfTurns ? 0.25 : M_PI_4), angle.high);
    y = flipSign(whole.high + (whole.low + angle.low), x);
    return marked;
  }

  // Tiny arguments, whose parts would get lost, huge ones and NaNs
  static constexpr X87 x87 = halfTurns ? X87::precision64 : X87::asFound;
  static int special(T x, T& y) {
    using Wide = std::conditional_t<isFloat<V>, double, long double>;
    if (std::isnan(x))
      y = x + x;
    else if (std::fabs(x) > 1)
      y = std::copysign(T(halfTurns ? 0.5 : M_PI_2), x);
    else
      y = (halfTurns ? T(x * Wide(M_1_PIl)) : x) * opaque(T(1));
    return noError;
  }
};
using AtanFloatHA = AtanHA<F32, false>;
using AtanDoubleHA = AtanHA<F64, false>;
using AtanpiFloatHA = AtanHA<F32, true>;
using AtanpiDoubleHA = AtanHA<F64, true>;

}  // namespace

ARQ_EXPORT(s, Atan, AtanFloatLA, AtanFloatHA, AtanFloatEP, 5.936f, 20.672f, 4.426f)
ARQ_EXPORT(d, Atan, AtanDoubleLA, AtanDoubleHA, AtanDoubleLA, 16.786f, 45.482f, 16.786f)
ARQ_EXPORT(s, Atanpi, AtanpiFloatLA, AtanpiFloatHA, AtanpiFloatEP, 8.421f, 21.422f, 6.362f)
ARQ_EXPORT(d, Atanpi, AtanpiDoubleLA, AtanpiDoubleHA, AtanpiDoubleLA, 35.769f, 50.695f, 21.309f)

}  // namespace vecmath
