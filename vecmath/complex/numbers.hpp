// The two kinds of numbers that elementary functions are computed with: long ones for doubles, whose results
// are right to some 70 digits, and plain doubles for floats. One text serves both.
#pragma once
#include "vecmath/frame/kernel.hpp"
#include "vecmath/parts/exact.hpp"

namespace vecmath {

using LongF64 = Pair<F64>;

inline LongF64 operator+(LongF64 a, LongF64 b) { return join(a.high, b.high, a.low + b.low); }  // |a| >= |b|
inline LongF64 sumOf(LongF64 a, LongF64 b) {  // in any order
  const LongF64 high = add(a.high, b.high);
  return join(high.high, high.low, a.low + b.low);
}
inline F64 sumOf(F64 a, F64 b) { return a + b; }
inline F64 sumOfSquares(F64 a, F64 b) { return a * a + b * b; }
inline LongF64 sumOfSquares(LongF64 a, LongF64 b) {
  const LongF64 high = add(a.high * a.high, b.high * b.high);
  return join(high.high, high.low, squareRest(a) + squareRest(b));
}
inline LongF64 operator*(LongF64 a, LongF64 b) { return multiply(a, b); }
inline LongF64 operator/(LongF64 a, LongF64 b) { return divide(a, b); }
inline LongF64 timesPower(LongF64 a, double power) { return {a.high * power, a.low * power}; }  // of two
inline F64 timesPower(F64 a, double power) { return a * power; }
inline F64 leading(LongF64 a) { return a.high; }
inline F64 leading(F64 a) { return a; }
inline LongF64 abs(LongF64 a) { return {::abs(a.high), ::flipSign(a.low, a.high)}; }
using ::flipSign;
inline LongF64 flipSign(LongF64 a, F64 sign) { return {flipSign(a.high, sign), flipSign(a.low, sign)}; }
using ::select;
inline LongF64 select(I64 mask, LongF64 a, LongF64 b) {
  return {select(mask, a.high, b.high), select(mask, a.low, b.low)};
}
using ::abs;

template <class N>
N number(F64 x) {
  if constexpr (std::is_same_v<N, F64>)
    return x;
  else
    return split(x);
}
using ::sum;
inline F64 sum(F64 x) { return x; }

// The leading part of a long number must be short where it is multiplied or divided.
inline F64 shortened(F64 a) { return a; }
inline LongF64 shortened(LongF64 a) { return join(a.high, a.low); }

// a b, rounded once, for a short `a` and any `b`. Subtracting the small terms leaves zeros their sign.
struct Difference {
  F64 most, less;
};
inline Difference productParts(LongF64 a, LongF64 b) {
  const F64 high = head(b.high);
  return {a.high * high, a.high * ((high - b.high) - b.low) - a.low * sum(b)};
}
inline F64 product(F64 a, F64 b) { return a * b; }
inline F64 product(LongF64 a, LongF64 b) {
  const auto [most, less] = productParts(a, b);
  return most - less;
}
// a b / divisor, rounded once, for a short `a` and `b`. What has the same divisor shares the division.
inline F64 quotient(F64 a, F64 b, F64 divisor) { return a * b * (1 / divisor); }
inline Pair<F64> quotientParts(LongF64 a, LongF64 b, LongF64 divisor) {
  const F64 high = a.high * b.high, low = a.high * b.low + a.low * sum(b);
  const F64 inverse = 1 / sum(divisor), first = head((high + low) * inverse);
  return {first, ((high - first * divisor.high) + (low - first * divisor.low)) * inverse};
}
inline F64 quotient(LongF64 a, LongF64 b, LongF64 divisor) { return sum(quotientParts(a, b, divisor)); }

}  // namespace vecmath
