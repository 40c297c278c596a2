// Angles in half turns and in degrees. Other than radians they are reduced without an error: what is left of
// a multiple of half a turn is a number of the argument's own format.
#pragma once
#include "vecmath/parts/exact.hpp"
#include "vecmath/parts/periodic.hpp"

namespace vecmath {

// K::value(a) is the function of 0 <= a <= K::reach, K::beyond(a) that of larger arguments.
template <class K, class V>
struct OddFunction : TwoPaths<K, V> {
  static constexpr int abreast = 8;
  static V quick(V x) { return flipSign(K::value(abs(x)), x); }
  static V large(V x) { return flipSign(K::beyond(abs(x)), x); }
};
template <class K, class V>
struct EvenFunction : TwoPaths<K, V> {
  static constexpr int abreast = 8;
  static V quick(V x) { return K::value(abs(x)); }
  static V large(V x) { return K::beyond(abs(x)); }
};

// ---- Sines of up to a quarter of a turn ----

template <auto... coefficients, class V>
V oddSeries(V y) {
  const V z = y * y;
  return y + (z * horner<coefficients...>(z)) * y;
}
inline F32 sineEP(F32 y) { return oddSeries<-0.16596124f, 0.0075742775f>(y); }
inline F32 sineLA(F32 y) { return oddSeries<-0.1666666f, 0.008333066f, -0.00019809573f, 2.6057583e-06f>(y); }
inline F64 sineHA(F64 y) {  // for results in float
  return oddSeries<-0.16666666626149496, 0.008333331108596777, -0.0001984086820906706, 2.752538438200725e-06,
                   -2.3888908529596174e-08>(y);
}
inline F64 sineEP(F64 y) {
  return oddSeries<-0.16666658839437162, 0.008333046645248707, -0.0001980808536178708,
                   2.6022725384503947e-06>(y);
}
inline F64 sineLA(F64 y) {
  return oddSeries<-0.16666666666666186, 0.008333333333285542, -0.00019841269825056256,
                   2.7557316600552628e-06, -2.505188027386288e-08, 1.6048095404959637e-10,
                   -7.373344533110665e-13>(y);
}

// ---- Arguments whose low parts would be lost where subnormal numbers count as zeros ----

// (Zeros are everyday data, and need nothing special.)
template <int exponent>
I64 below2to(F64 x) {
  const auto size = (I64)abs(x);
  return (size > 0) & (size < (exponent + 1023LL) << 52);
}
// Their products with a unit's radians. (The x87 unit sees subnormal numbers also where they count as zeros;
// a product by 1 does not.)
inline int specialOrProduct(double x, long double unit, double& y) {
  if (!std::isfinite(x)) return Periodic::special(x, y);
  y = static_cast<double>((x * 1) * unit) * 1;
  return noError;
}

// ---- Points of a table, and radians in two parts ----

struct Steps {  // from one point to the next, and what is left
  I64 count;
  F64 rest;
};
// The points of the tables of circle and tangent are 1/256 of half a turn apart.
constexpr int pointsAQuarter = 128;

// r (high + low), where the product of `high` and a head of r is exact; `all` is their sum
template <double high, double low, double all>
Pair<F64> radians(F64 r) {
  const F64 upper = head<27>(r), lower = r - upper;
  const F64 product = constant<high> * upper, rest = upper * constant<low> + lower * constant<all>;
  const F64 angle = rest + product;
  return {angle, rest + (product - angle)};
}

// ---- Half turns ----

// x without a multiple of 512 (in doubles 256), so that at most half of that is left. Beyond the limit there
// are multiples of it only.
inline F32 withoutHalfTurns(F32 x) {
  const F32 shifter = masked(abs(x) < 0x1p31f, broadcast(0x1.8p32f));
  return x - ((x + shifter) - shifter);
}
inline F64 withoutHalfTurns(F64 x) {
  const F64 shifter = masked(abs(x) < 0x1p59, broadcast(0x1.8p60));
  return x - ((x + shifter) - shifter);
}

constexpr double halfTurnsReach = 0x1p43;
inline Steps halfTurnsToPoint(F64 x) {
  const F64 shifted = x + constant<0x1.8p44>;
  return {(I64)shifted, x - (shifted - constant<0x1.8p44>)};
}
inline Pair<F64> halfTurnsToRadians(F64 r) {
  return radians<3.1415926814079285, -2.7818135228334233e-08, M_PI>(r);
}

// ---- Degrees ----

constexpr double degree = 0.017453292519943295;
constexpr float degreesReach = 16777306;  // up to here 180 n is exact in float

// x without a multiple of 360. Less than 2^20 is left, in floats 2^19.
//
// From the exponent field `base` on numbers are multiples of 8. 2^12 is a multiple of 45 and 1: so 2^12 x is
// x and a multiple of 360, and the exponent of a large number may drop by any multiple of 12. After that the
// number of turns is short, and its product with 360 exact.
template <int base, auto foldedFrom, auto shifter, class V>
V withoutTurns(V x) {
  using T = typename Lanes<V>::Element;
  constexpr int digits = std::numeric_limits<T>::digits - 1;
  constexpr auto field = bits(std::numeric_limits<T>::infinity());
  const auto above = ((Unsigned<V>)abs(x) >> digits) - base, modulo3 = (above >> 2) * 43692 >> 15 & 3;
  const auto exponent = (modulo3 << 2 | (above & 3)) + base;
  const V folded = (V)(((Unsigned<V>)x & ~field) | exponent << digits);
  const V near = select(abs(x) > constant<foldedFrom>, folded, x);
  const V turns = (near * constant<T(1) / 360> + constant<shifter>)-constant<shifter>;
  return lessExact(near, turns, constant<T(360)>);
}
inline F32 withoutTurns(F32 x) { return withoutTurns<153, 0x1p38f, 0x1.8p34f>(x); }
inline F64 withoutTurns(F64 x) { return withoutTurns<1078, 0x1p67, 0x1.8p64>(x); }

inline Steps degreesToPoint(F64 x) {
  const auto whole = nearest(x * constant<512 / 360.0>);
  return {(I64)whole.bits, lessExact(x, whole.n, constant<0.703125>)};
}
inline Pair<F64> degreesToRadians(F64 r) {
  return radians<0.01745329238474369, 1.3519960527851425e-10, degree>(r);
}

// The sine of r degrees, |r| <= 90, by a polynomial in degrees. Next to 90, where `curved` is 0, it is 1:
// what the exponent alone of r in radians stands for.
inline F64 sineOfDegrees(F64 r, I64 curved) {
  const F64 line = constant<degree> * r;
  const auto others = [r](F64 z) {
    return r * (z * horner<-8.86096155701298e-07, 1.3496016231632278e-11, -9.78838486158418e-17,
                           4.1412674151785006e-22, -1.146820104881528e-27, 2.2393530017516324e-33,
                           -3.246532112681558e-39, 3.520145721942178e-45>(z));
  };
  constexpr std::int64_t exponent = -(1LL << 52);
  if constexpr (VECTOR_BYTES == 16)  // a selection takes longer there
    return (F64)((I64)line & (curved | exponent)) + others(masked(curved, r * r));
  else
    return select(curved, line + others(r * r), (F64)((I64)line & exponent));
}

}  // namespace vecmath
