// The factors of exponentials, sines and tangents for all finite arguments: those whose exponentials leave
// the range of doubles, phases of many turns, and parts so tiny that the lower digits of products would be
// lost.
#pragma once
#include "vecmath/complex/elementary.hpp"
#include "vecmath/complex/factors.hpp"

namespace vecmath {

// number * 2^(256 power)
struct ScaledF64 {
  LongF64 number;
  F64 power;
};
struct AnySize {  // for functions that are computed with them where other numbers don't serve
  using Again = ScaledF64;
  template <class V>
  static Integers<V> serves(V x, V y) {  // zeros stand for lanes that are served already
    return areFinite(x, y) & ((x != 0) | (y != 0));
  }
};
inline ScaledF64 flipSign(ScaledF64 a, F64 sign) { return {flipSign(a.number, sign), a.power}; }
inline ScaledF64 shortened(ScaledF64 a) { return {shortened(a.number), a.power}; }
inline ScaledF64 select(I64 mask, ScaledF64 a, ScaledF64 b) {
  return {select(mask, a.number, b.number), select(mask, a.power, b.power)};
}

// (a - less) 2^(256 power), rounded once, also where the result is subnormal: there a large number, whose
// last digit is worth as much as the result's, comes and goes.
inline F64 rounded(F64 a, F64 less, F64 power) {
  const F64 most = min(max(power, constant<-7.0>), constant<7.0>), size = abs(a);
  const U64 p = (U64)(most + constant<0x1.8p52>);
  const F64 least = (F64)((1ull << 52) - (p << 60));  // where normal results begin
  const I64 subnormal = (most < 0) & (size < least);
  const F64 large = masked(subnormal, least), sum = large + size;
  const F64 r = (sum + (((large - sum) + size) - flipSign(less, a))) - large;
  // The scaling itself is exact and raises no flag.
  raise(select(subnormal & (a != 0), constant<0x1p-1022>, constant<1.0>) * constant<0x1p-1022>);
  const F64 half = (F64)((U64)constant<1.0> + (p << 59));
  return flipSign(r * half * half, a);
}
inline F64 product(ScaledF64 a, ScaledF64 b) {
  const auto [most, less] = productParts(a.number, b.number);
  return rounded(most, less, a.power + b.power);
}
inline F64 quotient(ScaledF64 a, LongF64 b, LongF64 divisor) {
  const Pair<F64> r = quotientParts(a.number, b, divisor);
  return rounded(r.high, -r.low, a.power);
}

// What tiny numbers are multiplied by to leave room for lower digits; their sines and tangents follow.
inline F64 lift(F64 x) { return select(abs(x) < constant<0x1p-400>, constant<0x1p256>, constant<1.0>); }
inline F64 powerAfter(F64 lift) { return masked(lift != 1, constant<-1.0>); }

template <class N>
requires std::is_same_v<N, ScaledF64> Both<ScaledF64> circular(F64 x, auto... low) {
  const F64 lifted = lift(x), size = abs(x) * lifted;
  const I64 far = size >= 65536;
  Turn<F64> angle = pointNear(masked(~far, size));
  if (signs(far) != 0) {
    const Turn<F64> turned = reduceTurn(size);
    angle = {(turned.point & far) | (angle.point & ~far), select(far, turned.rest, angle.rest),
             select(far, turned.restLow, angle.restLow)};
  }
  ((angle = continued(angle, flipSign(low * lifted, x))), ...);
  const Both<LongF64> r = onCircle(angle);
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
requires std::is_same_v<N, ScaledF64> Both<ScaledF64> hyperbolic(F64 x) {
  const F64 size = abs(x);
  const I64 far = size > 40;  // sinh and cosh are the same
  ScaledF64 half = exponential<ScaledF64>(size);
  half.number = timesPower(half.number, 0.5);
  const F64 nearby = masked(~far, size), lifted = lift(nearby);
  const Both<LongF64> near = hyperbolic<LongF64>(nearby * lifted);
  return {flipSign(select(far, half, {near.sine, powerAfter(lifted)}), x),
          select(far, half, {near.cosine, F64{}})};
}

}  // namespace vecmath
