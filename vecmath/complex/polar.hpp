// Logarithm and angle of points in the plane, each with a row of a table for what is near. Doubles are
// computed with long numbers, whose results are right to some 70 digits; floats with plain doubles, by the
// same steps. What both have in common is written once, for a type N of numbers.
#pragma once
#include <cmath>

#include "tables/complex.hpp"
#include "vecmath/complex/numbers.hpp"
#include "vecmath/complex/scaled.hpp"

namespace vecmath {

// x^2 + y^2 - one, where one is 0 or 1. The digits that are left next to the unit circle need |x| >= |y|.
inline F64 squares(F64 x, F64 y, F64 one) { return (x * x - one) + y * y; }
inline LongF64 squares(LongF64 x, LongF64 y, F64 one) {
  const F64 xx = x.high * x.high, xMiddle = 2 * x.high * x.low, xLast = x.low * x.low;
  const F64 yy = y.high * y.high, yMiddle = 2 * y.high * y.low, yLast = y.low * y.low;
  const LongF64 a = add(xx, -one), b = add(a.high, yy), c = add(b.high, xMiddle), d = add(c.high, yMiddle);
  const LongF64 last = add(xLast, yLast);
  return join(d.high, last.high, ((a.low + b.low) + (c.low + d.low)) + last.low);
}
// sqrt(a^2 + b^2) and sqrt(a + b^2), a >= 0
inline F64 rootOfSquares(F64 a, F64 b) { return sqrt(a * a + b * b); }
inline F64 rootWithSquare(F64 a, F64 b) { return sqrt(a + b * b); }
inline LongF64 rootOfSquares(LongF64 a, LongF64 b) {
  return root(a.high * a.high, b.high * b.high, squareRest(a) + squareRest(b));
}
inline LongF64 rootWithSquare(LongF64 a, LongF64 b) {
  return root(a.high, b.high * b.high, a.low + squareRest(b));
}

// ln(one + w) = ln(c (one + w)) - ln c, with c from the table close to the reciprocal
struct NearLogarithm {
  F64 c, high, low;
  NearLogarithm(F64 x) {
    const U64 near = (U64)x + (1ull << 44), exponent = near & 0xFFF0000000000000;
    F64 row[4];
    lookup(complexLogarithms, (I64)(near >> 45 & 127), row);
    const F64 k = (F64)(near >> 52 | 0x4330000000000000) - constant<0x1p52 + 1023>;
    c = (F64)((U64)row[0] - (exponent - 0x3FF0000000000000));
    high = row[2] + k * constant<0x1.62e42fefa38p-1>;
    low = row[3] + k * constant<0x1.ef35793c7673p-45>;
  }
};
inline F64 logarithm(F64 w, F64 one) {
  const NearLogarithm near(one + w);
  const F64 r = near.c * w + (near.c * one - 1);
  return near.high + (r + r * r * horner<-0.5, 0x1.555647076d951p-2, -0x1.0000c969c75d0p-2>(r));
}
inline LongF64 logarithm(LongF64 w, F64 one) {
  const NearLogarithm near(one + sum(w));
  const F64 cOne = near.c * one, less = cOne - 1;
  const F64 a = near.c * w.high + less, b = near.c * w.low, r = a + b, s = near.high + r;
  const F64 low = near.low + (((a - r) + b) + (cOne - (less + 1)));
  const F64 rest = horner<-0.5, 0x1.5555555555556p-2, -0x1.fffffffe9b739p-3, 0x1.999999985caafp-3,
                          -0x1.5557b193ec517p-3, 0x1.2494623fd472cp-3>(r);
  return {s, (((near.high - s) + r) + low) + r * r * rest};
}

// The angle of the point (x, y), y >= 0, from that of a direction (cosine, sine) next to it, which have small
// integers for their parts: the tangent of what is left is the quotient of two short sums.
struct NearDirection {
  F64 cosine, sine, high, low;
  NearDirection(F64 y, F64 x) {
    const F64 width = abs(x), longer = max(y, width), shorter = min(y, width);
    const I64 steep = y > width, place = (I64)(shorter / longer * 63 + constant<0x1.8p52>)^steep;
    F64 row[4];
    lookup(complexDirections, (place & 127) | ((x < 0) & 128), row);
    cosine = row[0], sine = row[1], high = row[2], low = row[3];
  }
};
inline F64 angle(F64 y, F64 x) {
  const NearDirection near(y, x);
  const F64 t = (near.cosine * y - near.sine * x) / (near.cosine * x + near.sine * y), z = t * t;
  return near.high + (t + t * z * horner<-0x1.5555555555546p-2, 0x1.9999999105bbdp-3>(z));
}
inline LongF64 angle(LongF64 y, LongF64 x) {
  const NearDirection near(y.high, x.high);
  const LongF64 t =
      LongF64{near.cosine * y.high - near.sine * x.high, near.cosine * y.low - near.sine * x.low} /
      join(near.cosine * x.high + near.sine * y.high, near.cosine * x.low + near.sine * y.low);
  const F64 u = sum(t), z = u * u, s = near.high + t.high;
  const F64 rest = horner<-0x1.5555555555546p-2, 0x1.9999999105bbdp-3, -0x1.248cc368bb603p-3>(z);
  return {s, ((near.high - s) + t.high) + ((near.low + t.low) + u * z * rest)};
}

// ln(x^2 + y^2) for x >= y >= 0, next to the unit circle from what the sum has beyond 1
template <class N>
N logarithmOfSquares(F64 x, F64 y) {
  const F64 xx = x * x, yy = y * y, square = xx + yy;
  if constexpr (std::is_same_v<N, F64>) {
    const NearLogarithm near(square);
    const F64 r = (near.c * square - 1) + near.c * ((xx - square) + yy);
    const F64 rest = horner<-0.5, 0x1.5555555555556p-2, -0x1.fffffffe9b739p-3, 0x1.999999985caafp-3>(r);
    return near.high + (r + (near.low + r * r * rest));
  } else {
    const F64 one = masked(abs(square - 1) < 0.25, constant<1.0>);
    return logarithm(squares(split(x), split(y), one), one);
  }
}

// 2 ln |z| and the angle of z without its sign
template <class N>
struct Polar {
  N twiceLog, angle;
  explicit Polar(const C64& z) {
    const F64 width = abs(z.re), height = abs(z.im);
    twiceLog = logarithmOfSquares<N>(max(width, height), min(width, height));
    angle = vecmath::angle(number<N>(height), number<N>(z.re));
  }
};
// The same where z is zero or infinite: infinite parts are as good as 1, all others as 0.
struct Limit;
template <>
struct Polar<Limit> {
  F64 twiceLog;
  LongF64 angle;
  explicit Polar(const C64& z) {
    const F64 infinity = constant<std::numeric_limits<double>::infinity()>;
    const I64 zero = (z.re == 0) & (z.im == 0);
    const F64 width = masked(zero | (abs(z.re) == infinity), constant<1.0>);
    twiceLog = flipSign(infinity, (F64)zero);
    angle = vecmath::angle(split(masked(abs(z.im) == infinity, constant<1.0>)), split(flipSign(width, z.re)));
  }
};
// The same for all other doubles. An angle next to zero is as small as the parts are apart, and the logarithm
// next to 1 as the square of a tiny one: both are scaled.
struct Far;
template <>
struct Polar<Far> {
  ScaledF64 twiceLog, angle;
  explicit Polar(const C64& z) {
    const F64 width = abs(z.re), height = abs(z.im), one = constant<1.0>;
    const I64 low = max(width, height) < 0x1p-500;
    const F64 lift = select(low, constant<0x1p512>, one);
    const F64 larger = max(width, height) * lift, rest = min(width, height) * lift;
    const I64 subnormal = rest < 0x1p-1022;  // which is far from the larger one
    const F64 smaller = rest * select(subnormal, constant<0x1p256>, one);
    // Steps of 2^128 bring the smaller part nearer where its distance doesn't matter. Then the larger one is
    // divided by its power of two, unless it is so close to 1 that the logarithm would lose digits.
    const I64 excess = (I64)larger - (I64)smaller - (80ll << 52);
    const I64 steps = (excess > 0) & (smaller != 0) & (15ll << 59) & excess;
    const I64 scaled = outside(larger, 0x1p-20, 0x1p20) < 0;
    const I64 exponent = scaled & (-1ll << 52) & ((I64)larger - (I64)one);
    const F64 a = (F64)((I64)larger - exponent);
    const F64 b = masked(smaller != 0, (F64)((I64)smaller - exponent + steps));
    const U64 taken = ((U64)steps >> 59) + (U64)(subnormal & 2);

    const F64 k =
        2 * (masked(scaled, toDouble((I64)((U64)larger >> 52)) - 1023) - masked(low, constant<512.0>));
    twiceLog = {sumOf({k * constant<0x1.62e42fefa38p-1>, k * constant<0x1.ef35793c7673p-45>},
                      logarithmOfSquares<LongF64>(a, b)),
                -masked((larger == 1) & ~low, toDouble((I64)taken))};
    const I64 flat = width >= height;
    const LongF64 r = vecmath::angle(split(select(flat, b, a)), split(flipSign(select(flat, a, b), z.re)));
    const U64 back = taken & (U64)(flat & (z.re > 0));
    const F64 odd = (F64)((U64)one - ((back & 1) << 59));
    angle = {{r.high * odd, r.low * odd}, -toDouble((I64)(back >> 1))};
  }
};

}  // namespace vecmath
