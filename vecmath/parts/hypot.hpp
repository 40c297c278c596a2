// sqrt(x² + y²) for Hypot and for the magnitude of complex numbers.
//
// The processor's estimate y0 of 1/sqrt(S), S = x² + y², is corrected by multiplications and additions
// alone: in floats by Newton's method for S y0, in doubles by the series of (1 + e)^(-1/2) with
// e = S y0² - 1. Lanes whose squares might overflow or vanish are left to `hypotAgain`.
#pragma once
#include <cmath>
#include <limits>

#include "vecmath/parts/exact.hpp"

namespace vecmath {

// x² + y² = high + low. The leading digits of both numbers are so few that the sum of their squares is
// exact; a much smaller number has none. (Of a double only the upper half is compared: the head has no more.)
template <class V>
void sumOfSquares(V x, V y, V& high, V& low) {
  constexpr int digits = isFloat<V> ? 5 : 7;
  constexpr int muchSmaller = isFloat<V> ? 4 << 23 : 6 << 20;  // 2^-4, 2^-6
  const V larger = max(abs(x), abs(y)), smaller = min(abs(y), abs(x));
  const I32 gap = (I32)((U32)larger - (U32)smaller);
  const V largeHead = head<digits>(larger);
  const V smallHead = masked(~(Integers<V>)(gap > muchSmaller), head<digits>(smaller));
  const V smallTail = smaller - smallHead;
  high = largeHead * largeHead + smallHead * smallHead;
  low = ((larger - largeHead) * (larger + largeHead) + smaller * smallTail) + smallHead * smallTail;
}

// sqrt(square) and half its reciprocal, both improved by one step
inline void roots(F32 square, F32& root, F32& half) {
  const F32 y0 = rsqrtEstimate(square);
  root = square * y0;
  half = 0.5f * y0;
  const F32 error = 0.5f - root * half;
  root += error * root;
  half += error * half;
}
inline I32 outsideHypot(F32 square) { return outsidePositive(square, 0x1.6p-67f, 0x1.400002p66f); }

inline I32 hypotHA(F32 x, F32 y, F32& r) {
  F32 high, low, root, half;
  sumOfSquares(x, y, high, low);
  roots(high + low, root, half);
  const F32 upper = head<11>(root), lower = root - upper;
  r = root - half * ((((upper * upper - high) + upper * lower) + lower * root) - low);
  return outsideHypot(high + low);
}
inline I32 hypotLA(F32 x, F32 y, F32& r) {
  const F32 square = x * x + y * y;
  F32 root, half;
  roots(square, root, half);
  r = root - half * (root * root - square);
  return outsideHypot(square);
}
inline I32 hypotEP(F32 x, F32 y, F32& r) {
  const F32 square = x * x + y * y;
  // The smaller square may be lost where subnormal numbers count as zeros: then it must not matter.
  const I32 outside = outsidePositive(square, 0x1p-110f, INFINITY);
  r = square * (F32)((I32)rsqrtEstimate(square) & ~outside);  // zero times infinity would raise a flag
  return outside;
}

using ::rsqrtEstimate;
using ::select;
inline F64 rsqrtEstimate(F64 x) { return widenLow(rsqrtEstimate(narrow(x, x))); }
inline I64 outsideHypot(F64 square) { return outsidePositive(square, 0x1p-67, 0x1.00001p66); }

inline I64 hypotHA(F64 x, F64 y, F64& r) {
  F64 high, low;
  sumOfSquares(x, y, high, low);
  const F64 square = high + low, y0 = rsqrtEstimate(square), y2 = y0 * y0;
  const F64 e = (high * y2 - 1) + low * y2;
  r = (square * ((e * horner(e, -0.5, 0.375, -0.3125, 0.2734375, -0.24609375)) * y0) + low * y0) + high * y0;
  return outsideHypot(square);
}
inline I64 hypotLA(F64 x, F64 y, F64& r) {
  const F64 square = x * x + y * y, y0 = rsqrtEstimate(square), e = (y0 * y0) * square - 1;
  r = ((e * horner(e, -0.5, 0.375, -0.3125, 0.2734375)) * y0) * square + y0 * square;
  return outsideHypot(square);
}
inline I64 hypotEP(F64 x, F64 y, F64& r) {
  const F64 square = x * x + y * y, y0 = rsqrtEstimate(square), e = (y0 * y0) * square - 1;
  r = ((e * horner(e, -0.5, 0.375)) * y0) * square + y0 * square;
  return outsideHypot(square);
}

// Numbers of any size, infinities and NaNs; an infinity outweighs a NaN.
template <class V>
V unlessInfinite(V x, V y, V r) {
  constexpr auto& infinity = constant<std::numeric_limits<typename Lanes<V>::Element>::infinity()>;
  return select((Integers<V>)((abs(x) == infinity) | (abs(y) == infinity)), infinity, r);
}
inline void hypotAgain(F32 x, F32 y, F32& r) {
  const auto inDouble = [](F64 a, F64 b) { return sqrt(sum(a * a, b * b)); };
  r = unlessInfinite(x, y, narrow(inDouble(widenLow(x), widenLow(y)), inDouble(widenHigh(x), widenHigh(y))));
}
// Squares from scaled numbers, their sum in two parts as for HA, and one correction of the root. Numbers that
// need no scaling are large enough for the low part to be a normal number, or it would be lost where
// subnormal numbers count as zeros. Magnitudes are compared by their bits, since NaNs would raise a flag.
inline void hypotAgain(F64 x, F64 y, F64& r) {
  constexpr auto &one = constant<1.0>, &infinity = constant<std::numeric_limits<double>::infinity()>;
  const I64 swap = (I64)abs(x) < (I64)abs(y);
  const F64 largest = select(swap, abs(y), abs(x)), least = select(swap, abs(x), abs(y));
  const I64 ordinary = ((I64)largest < (I64)infinity) & (largest != 0);
  const I64 huge = (I64)largest > (I64)constant<0x1p500>, tiny = (I64)largest < (I64)constant<0x1p-400>;
  const F64 scale = select(huge, constant<0x1p-600>, select(tiny, constant<0x1p700>, one));
  const F64 back = select(huge, constant<0x1p600>, select(tiny, constant<0x1p-700>, one));

  const F64 larger = select(ordinary, largest * scale, one), smaller = masked(ordinary, least * scale);
  const I64 close = ((I64)larger >> 52) - ((I64)smaller >> 52) <= 6;
  const Pair a = split(larger);
  const F64 b = masked(close, split(smaller).high), bLow = smaller - b;
  const F64 high = a.high * a.high + b * b, low = (a.low * (larger + a.high) + smaller * bLow) + b * bLow;
  const F64 root = sqrt(high + low);
  const Pair s = split(root);
  const F64 error = (((high - s.high * s.high) - 2 * s.high * s.low) - s.low * s.low) + low;
  const F64 zeroOrNaN = sum(masked(~ordinary, abs(x)), masked(~ordinary, abs(y)));
  r = unlessInfinite(x, y, select(ordinary, (root + error * (0.5 / root)) * back, zeroOrNaN));
}

}  // namespace vecmath
