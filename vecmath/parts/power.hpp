// x^y = 2^(y log2 x) in pairs of numbers, for positive bases and results that the kernels leave over.
//
// The logarithm multiplies the significand by three short reciprocals from small tables, so that the product
// lies close to 1 / ln 2 and a polynomial of degree 4 finishes it. 40 bits in float, 100 in double.
#pragma once
#include <limits>

#include "tables/pow.hpp"
#include "vecmath/parts/binary.hpp"

namespace vecmath {

using ::select;

// pow and powx take every base; powr is e^(y ln x), which a negative base does not have, and whose limits
// 0^0, inf^0 and 1^inf are undefined. powx reports domain errors only, pow also overflow, powr both ends.
enum class PowKind { pow, powr, powx };

template <class V>  // as they stand in the numbers
Integers<V> exponentFields(V x) {
  return (Integers<V>)((Unsigned<V>)x << 1 >> (isFloat<V> ? 24 : 53));
}
template <class V>  // from 1 up to 2
V significands(V x) {
  using T = typename Lanes<V>::Element;
  constexpr auto fraction = (Bits<T>{1} << fractionDigits<T>)-1;
  return (V)(((Unsigned<V>)x & fraction) | (Unsigned<V>)constant<T{1}>);
}
template <class V>
constexpr auto& splitter =
    constant<static_cast<typename Lanes<V>::Element>(isFloat<V> ? 0x1.001p12 : 0x1.0000002p27)>;

template <class V>
struct Logarithm {
  V size, high, low;  // a first estimate; then in two parts
};
// log2 x = exponent + three table values + log2(1 + rest / target), x > 0
inline Logarithm<F32> binaryLogarithm(F32 x) {
  const I32 subnormal = (I32)x < 0x00800000;
  x = select(subnormal, masked(subnormal, x) * 0x1p64f, x);
  const F32 m = significands(x);
  const F32 exponent = toFloat(((I32)((U32)x - 0x3F380000) >> 23) - (subnormal & 64));
  F32 log1, log1Low, log2, log2Low, log3, log3Low;
  const Rows32 i1 = (((I32)m & 0x780000) + 0x80000) >> 20;
  const F32 reciprocal1 = lookup<reciprocal1Float>(i1), m1 = m * reciprocal1;
  lookup<log1Float>(i1, log1, log1Low);
  const Rows32 i2 = (((I32)m1 & 0x1E0000) + 0x20000) >> 18;
  const F32 reciprocal2 = lookup<reciprocal2Float>(i2), m2 = m1 * reciprocal2;
  lookup<log2Float>(i2, log2, log2Low);
  const Rows32 i3 = (((I32)m2 & 0x7C000) + 0x4000) >> 15;
  const F32 reciprocal3 = lookup<reciprocal3Float>(i3), m3 = m2 * reciprocal3;
  lookup<log3Float>(i3, log3, log3Low);

  const F32 sum1 = log1 + exponent, error1 = (exponent - sum1) + log1;
  const F32 sum2 = log2 + sum1, error2 = (sum1 - sum2) + log2;
  const F32 sum3 = log3 + sum2, error3 = (sum2 - sum3) + log3;
  const F32 reciprocals = (reciprocal1 * reciprocal2) * reciprocal3;
  const F32 rest = m3 - constant<1.44140625f>;
  const F32 restLow = lostInProduct(split(reciprocals, splitter<F32>), split(m, splitter<F32>), m3);
  const F32 size = rest + sum3, sizeLow = (sum3 - size) + rest;

  const F32 w = rest + restLow;
  const F32 correction = w * horner<0.000894120487f, -0.347193629f, 0.160581246f, -0.0835545138f>(w);
  const F32 lows = (log3Low + (log2Low + (log1Low + (error3 + (error1 + error2))))) + (restLow + sizeLow);
  const F32 corrected = size + correction, correctedLow = (size - corrected) + correction;
  const F32 high = lows + corrected;
  return {size, high, ((corrected - high) + lows) + correctedLow};
}
inline Logarithm<F64> binaryLogarithm(F64 x) {
  const I64 subnormal = (I64)x < 0x0010000000000000;
  x = select(subnormal, masked(subnormal, x) * 0x1p200, x);
  const F64 m = significands(x);
  const I32 exponents = ((I32)((U32)x - 0x3FE7C000) >> 20) - ((I32)subnormal & 200);
  const F64 exponent = toDoubleLow(oddLanes(exponents, exponents));
  const auto upperHalf = [](F64 x) { return (I64)((U64)x >> 32); };
  F64 log1, log1Low, log2, log2Low, log3, log3Low;
  const Rows64 i1 = (I64)((U64)((upperHalf(m) & 0xFC000) + 0x4000) >> 15);
  const F64 reciprocal1 = lookup<reciprocal1Double>(i1), m1 = reciprocal1 * m;
  lookup<log1Double>(i1, log1, log1Low);
  const Rows64 i2 = (I64)((U64)((upperHalf(m1) & 0xFC00) + 0x400) >> 11);
  const F64 reciprocal2 = lookup<reciprocal2Double>(i2), m2 = m1 * reciprocal2;
  lookup<log2Double>(i2, log2, log2Low);
  const Rows64 i3 = (I64)((U64)((upperHalf(m2) & 0xFF0) + 0x10) >> 5);
  const F64 reciprocal3 = lookup(reciprocal3Double, i3), m3 = m2 * reciprocal3;
  lookup(log3Double, i3, log3, log3Low);

  const F64 reciprocals = (reciprocal1 * reciprocal2) * reciprocal3;
  const F64 rest = m3 - constant<0x1.715474p0>;
  const F64 restLow = lostInProduct(split(reciprocals, splitter<F64>), split(m, splitter<F64>), m3);
  const F64 sum = ((exponent + log1) + log2) + log3;  // exact
  const F64 size = sum + rest, sizeLow = (sum - size) + rest;

  const F64 w = rest + restLow;
  const F64 correction =
      w *
      horner<0x1.9c3a6966457e8p-24, -0x1.62e4346694107p-2, 0x1.47fd462b6dee1p-3, -0x1.550472a9012d8p-4>(w);
  const F64 lows = (log1Low + (log2Low + log3Low)) + (restLow + sizeLow);
  const F64 corrected = size + correction, correctedLow = (size - corrected) + correction;
  const F64 high = lows + corrected;
  return {size, high, ((corrected - high) + lows) + correctedLow};
}

inline F32 exp2Minus1(F32 x) { return x * horner<0.693147182f, 0.240226507f, 0.0555041097f>(x); }
inline F64 exp2Minus1(F64 x) {
  return x * horner<0x1.62e42fefa39efp-1, 0x1.ebfbdff82c58fp-3, 0x1.c6b08d704a0c0p-5, 0x1.3b2ab6fba4e77p-7,
                    0x1.5d87fe78a6731p-10>(x);
}

// x^y = 2^whole (upper + tail) for positive finite x and finite y
template <PowKind kind, class V>
struct Power {
  V size, product;      // log2 x, y log2 x
  Integers<V> reach;    // the sum of the exponent fields of log2 x and y
  V shifted, multiple;  // `multiple` of 1/128 next to y log2 x, which the last bits of `shifted` count
  V upper, tail, value;
  // From here on the power is out of every range, and below it is 1. Both are computed as x^0.
  static constexpr int beyond = isFloat<V> ? 265 : 2057, least = isFloat<V> ? 193 : 1985;

  Power(V x, V y) {
    const Logarithm<V> log = binaryLogarithm(x);
    size = log.size;
    reach = (size != 0) & (exponentFields(size) + exponentFields(y));
    y = masked<V>((reach >= least) & (reach < beyond), y);

    const auto [yHigh, yLow] = split(y, splitter<V>);
    const auto [logHigh, logMiddle] = split(log.high, splitter<V>);
    product = yHigh * logHigh;
    V low;
    if constexpr (isFloat<V> && kind != PowKind::powr) {
      const V middle = yHigh * logMiddle + logHigh * yLow, sum = product + middle;
      low = (logMiddle * yLow + (middle + (product - sum))) + log.low * y;
      product = sum;
    } else {
      low = ((yHigh * logMiddle + logMiddle * yLow) + logHigh * yLow) + log.low * y;
    }
    if constexpr (isFloat<V>)
      finish(low, constant<0x1.8p16f>, exp2Float);
    else
      finish(low, constant<0x1.8p45>, exp2Double);
  }
  void finish(V low, V shifter, const auto& powers) {
    shifted = shifter + product;
    multiple = shifted - shifter;
    const V small = (product - multiple) + low;
    V lower;
    lookup(powers, (Integers<V>)shifted & 127, upper, lower);
    tail = exp2Minus1(small) * upper + lower;
    value = tail + upper;
  }

  // The powers, where they are normal numbers
  V normal() const { return (V)((Unsigned<V>)value + ((Unsigned<V>)shifted >> 7 << (isFloat<V> ? 23 : 52))); }
  Integers<V> isNormal() const { return (reach < beyond) & (abs(product) < (isFloat<V> ? 125 : 1021)); }
};

}  // namespace vecmath
