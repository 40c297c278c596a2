// The tangent of half turns and of degrees, as a quotient or from the table of tangents
#pragma once
#include "vecmath/parts/tangent.hpp"
#include "vecmath/trig/scaled.hpp"

namespace vecmath {

// tan x = tan r for an even number n of quarter turns, -1 / tan r for an odd one, with n the one nearest to
// |x| and r = |x| less n quarter turns. K has the length of a `quarter` and `quotientOf(r, r^2, odd)`: tan r,
// or 1 / tan r in the lanes where the sign bit of `odd` is set.
template <class K, class V>
struct TangentByQuotient : OddFunction<K, V> {
  static constexpr int abreast = 4;
  static V value(V a) {
    using T = typename Lanes<V>::Element;
    const auto quarters = nearest(a * constant<T(1 / K::quarter)>);
    const V r = lessExact(a, quarters.n, constant<T(K::quarter)>);
    // Zeros and infinities change their sign with every half turn, other results with every quarter.
    const auto sign = (Unsigned<V>)quarters.bits << (8 * sizeof(r[0]) - 2);
    return flipSign(K::quotientOf(r, r * r, odd(quarters)), (V)(sign + (sign & (Unsigned<V>)(r != 0))));
  }
};

// tan(unit r) or its inverse, computed in double
template <double unit>
F32 tangentInDouble(F32 r, I32 odd) {
  constexpr double square = unit * unit;
  const auto half = [](F64 r, I64 odd) {
    const F64 z = r * r;
    const F64 p = horner<0x1.27e949512aa02p0 * unit, -0x1.079ff5bf6a4dfp-3 * square * unit,
                         0x1.45c936ed9193ap-10 * square * square * unit>(z);
    const F64 q =
        horner<0x1.27e949510e8dep0, -0x1.072e2e400ec37p-1 * square, 0x1.2e825cc67d22p-6 * square * square>(z);
    return quotient(p * r, q, odd);
  };
  return narrow(half(widenLow(r), widenLow(odd)), half(widenHigh(r), widenHigh(odd)));
}

// The tangent from its table. K has `toPoint(x)`, the steps to the nearest point, `reduced(x)`, what is left
// of a larger x without whole turns, and `near(point, rest)`, the tangent where there is one.
//
// The rows for an angle and for its negative differ in last digits: the row is that of x, not of |x|.
template <class K>
struct TangentByTable : TwoPaths<K, F64> {
  static constexpr X87 x87 = X87::precision64;
  static F64 quick(F64 x) { return tangent(K::toPoint(x), x); }
  static F64 large(F64 x) { return tangent(K::toPoint(K::reduced(x)), x); }
  static F64 tangent(const Steps& a, F64 x) {
    // Where nothing is left of a multiple of a quarter turn, `near` knows neither the infinity nor the sign
    // of the zero. Those of zeros are the argument's, those of infinities are not; both change with every
    // half turn. At a pole it gets a small rest, or it would raise the invalid flag.
    const I64 exact = (a.rest == 0) & ((a.count & (pointsAQuarter - 1)) == 0);
    const I64 pole = (a.count & pointsAQuarter) != 0;
    const F64 rest = (F64)((I64)a.rest | (I64)masked(exact & pole, constant<0x1p-20>));
    const F64 near = K::near(a.count & (2 * pointsAQuarter - 1), rest);
    const F64 size = masked(pole, constant<std::numeric_limits<double>::infinity()>);
    const F64 turned = flipSign(size, (F64)((U64)a.count << (63 - std::countr_zero(2u * pointsAQuarter))));
    return select(exact, flipSign(turned, masked(~pole, x)), near);
  }
};

}  // namespace vecmath
