// Sine and cosine close to a point of the circle, from the tables of both at that point:
//
//   sin(a + r) = sin a + r cos a + (cos r - 1) sin a + (sin r - r) cos a
//
// cos a is a power of two and a rest, so that the largest product is exact; the errors of the two largest
// sums are carried along. A quarter turn further the same rows give the cosine.
#pragma once
#include <iterator>
#include <type_traits>

#include "common/simd.hpp"
#include "tables/trig.hpp"
#include "vecmath/parts/exact.hpp"

namespace vecmath {

template <class V>
struct Circle;  // points at equal angles, the first at 0; |r| is at most pi / points
template <>
struct Circle<F32> {
  static constexpr auto& rows = circleFloat;
  static constexpr int points = std::size(rows);
  static F32 sineRest(F32 z) { return horner<-0x1.555556p-3f, 0x1.1110b8p-7f>(z); }  // (sin r - r) / r^3
  static F32 cosineRest(F32 z) { return horner<-0.5f, 0x1.5554f8p-5f>(z); }          // (cos r - 1) / r^2
};
template <>
struct Circle<F64> {
  static constexpr auto& rows = circleDouble;
  static constexpr int points = std::size(rows);
  static F64 sineRest(F64 z) { return horner<-0x1.5555555554448p-3, 0x1.1110fabb3551cp-7>(z); }
  static F64 cosineRest(F64 z) { return horner<-0.5, 0x1.5555555554ccfp-5, -0x1.6c16ab163b2d7p-10>(z); }
};

// The order in which the small terms are added: functions with one result and with two each have their
// own, and a last digit can depend on it.
enum class Sum { single, pair };

// The sine and the cosine of point * 2 pi / points + rest + restLow, in two parts and as their sum.
template <Sum order, class V>
Pair<V> sineParts(Integers<V> point, V rest, V restLow) {
  V row[4];
  lookup(Circle<V>::rows, point, row);
  const auto [slopeHigh, slopeLow, high, low] = row;
  const V slope = slopeLow + slopeHigh;
  const V a = slopeHigh * rest, b = slopeLow * rest, first = high + a, sum = first + b;
  const V errorA = a + (high - first), errorB = b + (first - sum);

  const V z = rest * rest;
  const V sineRest = (Circle<V>::sineRest(z) * z) * rest, cosineRest = Circle<V>::cosineRest(z) * z;
  const V turned = slope - rest * high;  // the slope at the argument itself
  if constexpr (order == Sum::single && std::is_same_v<V, F32>)
    return {sum, ((low + restLow * turned) + high * cosineRest) + ((errorA + errorB) + sineRest * turned)};
  else if constexpr (order == Sum::single)
    return {sum, (((errorA + errorB) + sineRest * slope) + cosineRest * high) + (low + restLow * turned)};
  else if constexpr (std::is_same_v<V, F32>)
    return {sum, (errorA + errorB) + (((low + restLow * turned) + high * cosineRest) + turned * sineRest)};
  else
    return {sum, errorA + ((((low + turned * restLow) + slope * sineRest) + errorB) + high * cosineRest)};
}
template <Sum order, class V>
V sineNear(Integers<V> point, V rest, V restLow) {
  return sum(sineParts<order>(point, rest, restLow));
}
template <Sum order, class V>
V cosineNear(Integers<V> point, V rest, V restLow) {
  constexpr int points = Circle<V>::points;
  return sineNear<order>((point + points / 4) & (points - 1), rest, restLow);
}

}  // namespace vecmath
