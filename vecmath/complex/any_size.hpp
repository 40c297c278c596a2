// The factors of exponentials, sines and tangents for all finite arguments: those whose exponentials leave
// the range of doubles, phases of many turns, and parts so tiny that the lower digits of products would be
// lost.
#pragma once
#include "vecmath/complex/elementary.hpp"
#include "vecmath/complex/factors.hpp"
#include "vecmath/complex/scaled.hpp"

namespace vecmath {

struct AnySize {  // for functions that are computed with them where other numbers don't serve
  template <class V>
  static Integers<V> serves(V x, V y) {
    return isToServe(x, y);
  }
};
inline ScaledF64 flipSign(ScaledF64 a, F64 sign) { return {flipSign(a.number, sign), a.power}; }
inline ScaledF64 shortened(ScaledF64 a) { return {shortened(a.number), a.power}; }
inline ScaledF64 select(I64 mask, ScaledF64 a, ScaledF64 b) {
  return {select(mask, a.number, b.number), select(mask, a.power, b.power)};
}

inline F64 product(ScaledF64 a, ScaledF64 b) {
  const auto [most, less] = productParts(a.number, b.number);
  return rounded({most, -less}, a.power + b.power);
}
inline F64 quotient(ScaledF64 a, LongF64 b, LongF64 divisor) {
  return rounded(quotientParts(a.number, b, divisor), a.power);
}

// What tiny numbers are multiplied by to leave room for lower digits; their sines and tangents follow.
inline F64 lift(F64 x) { return select(abs(x) < constant<0x1p-400>, constant<0x1p256>, constant<1.0>); }
inline F64 powerAfter(F64 lift) { return masked(lift != 1, constant<-1.0>); }

template <class N>
requires std::is_same_v<N, ScaledF64> SinCos<ScaledF64> circular(F64 x, auto... low) {
  const F64 lifted = lift(x), size = abs(x) * lifted;
  const I64 far = size >= 65536;
  Turn<F64> angle = pointNear(masked(~far, size));
  if (signs(far) != 0) {
    const Turn<F64> turned = reduceTurn(size);
    angle = {(turned.point & far) | (angle.point & ~far), select(far, turned.rest, angle.rest),
             select(far, turned.restLow, angle.restLow)};
  }
  ((angle = continued(angle, flipSign(low * lifted, x))), ...);
  const SinCos<LongF64> r = onCircle(angle);
  return {flipSign(ScaledF64{r.sine, powerAfter(lifted)}, x), {r.cosine, F64{}}};
}

template <class N>
requires std::is_same_v<N, ScaledF64> ScaledF64 exponential(F64 x, auto... low) {
  const F64 most = min(max(x, constant<-1500.0>), constant<1500.0>);  // beyond, phases change nothing
  const F64 power = nearest(most * constant<0.005635527503472513>).n;
  const F64 more = most - power * constant<177.44567822334602>;
  const F64 little = power * constant<2.248494958695748e-14>;
  const F64 rest = more + little;
  return {exponential<LongF64>(rest, (more - rest) + little, low...), power};
}

template <class N>
requires std::is_same_v<N, ScaledF64> SinCos<ScaledF64> hyperbolic(F64 x) {
  const F64 size = abs(x);
  const I64 far = size > 40;  // sinh and cosh are the same
  ScaledF64 half = exponential<ScaledF64>(size);
  half.number = timesPower(half.number, 0.5);
  const F64 nearby = masked(~far, size), lifted = lift(nearby);
  const SinCos<LongF64> near = hyperbolic<LongF64>(nearby * lifted);
  return {flipSign(select(far, half, {near.sine, powerAfter(lifted)}), x),
          select(far, half, {near.cosine, F64{}})};
}

}  // namespace vecmath
