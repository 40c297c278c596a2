// x^y = e^(y ln x) for vectors of positive normal bases: five ways, from fast to exact. Each returns a mask
// of the lanes it does not serve, which are all other bases and exponents and results near the limits.
//
//                                          in          ln x                       relative error
//   powShort        float                  float       degree 7 or 8              2^-13 and y ln x / 2^24
//   powPair         float                  float pairs 65 rows, degree 4          3 ulp
//   powxPair        the same for Powx, with other roundings
//   powByTables     float HA, double EP    double      513 rows, degree 3 or 4    2^-27
//   powExtended     double HA, LA          pairs       1025 rows, degree 6        0.52 or 3 ulp
#pragma once
#include <limits>

#include "common/simd.hpp"
#include "tables/pow.hpp"
#include "vecmath/parts/exact.hpp"

namespace vecmath {

namespace power {

// ---- which lanes ------------------------------------------------------------------------------------

inline I32 beyond(F32 x, std::int32_t bound) { return (I32)abs(x) > bound; }  // by the bits, so NaNs are

// Bases that no vector path serves; the largest float is one of them. Exponents need no test of their own: an
// infinite or NaN one leaves no product y ln x within the limits.
inline I32 outside(F32 x) {
  using Limits = std::numeric_limits<float>;
  return outsidePositive(x, Limits::min(), Limits::max());
}
inline I64 outside(F64 x) {
  using Limits = std::numeric_limits<double>;
  return outsidePositive(x, Limits::min(), Limits::infinity());
}

// ---- float ------------------------------------------------------------------------------------------

inline constexpr auto& one32 = constant<1.0f>;
inline constexpr auto& shifter32 = constant<0x1.8p23f>;  // leaves the nearest integer in the lowest bits
inline constexpr auto& log2e = constant<1.44269502f>;
inline constexpr auto& ln2Upper = constant<0.693145752f>;  // products with exponents are exact
inline constexpr auto& ln2Lower = constant<1.42860677e-06f>;

// ln x by a polynomial on [2/3, 4/3), whose coefficients are given from the highest degree down.
template <int degree>
I32 powShort(F32 x, F32 y, const float (&coefficients)[degree], F32& r) {
  constexpr std::int32_t twoThirds = 0x3F2AAAAB;
  const I32 offset = (I32)((U32)x - twoThirds);
  const F32 exponent = toFloat(offset >> 23);
  const F32 f = (F32)((offset & 0x007FFFFF) + twoThirds) - one32;
  F32 q = coefficients[0] * f;
#pragma GCC unroll 8
  for (int i = 1; i < degree; ++i) q = (q + coefficients[i]) * f;
  const F32 ln = ((f + q * f) + exponent * ln2Lower) + exponent * ln2Upper;

  const F32 t = ln * y, shifted = t * log2e + shifter32;
  const F32 w = t - (shifted - shifter32) * constant<0.693147182f>;
  const F32 p = horner<1.0f, 1.00011802f, 0.503705382f, 0.165419281f>(w);
  r = (F32)((U32)p + ((U32)shifted << 23));
  return outside(x) | beyond(t, 0x42AE9A00);
}
inline constexpr float powCoefficients[] = {-0.151772052f, 0.169648811f, -0.164624572f, 0.198225036f,
                                            -0.250046641f, 0.333365649f, -0.5f};
inline constexpr float powxCoefficients[] = {0.167194545f,  -0.18974027f, 0.198618889f,
                                             -0.249080881f, 0.333351225f, -0.5f};

struct LnRow {  // ln of a reciprocal in two parts, and the reciprocal
  F32 high, low, reciprocal;
};
inline LnRow lnRow(F32 x) {
  const I32 nearest = (((I32)x & 0x007F0000) + 0x00010000) >> 17;  // 1/64 of the significand
  F32 row[4];
  lookup<lnPairs>(nearest, row);
  return {row[0], row[1], row[2]};
}
inline F32 lnTail(F32 u) { return horner<-0.5f, 0.333333343f, -0.25f>(u) * (u * u); }  // ln(1 + u) - u
// The product of a long number and a short one; the upper part is exact.
inline Pair<F32> multiply(Pair<F32> a, F32 b) {
  constexpr auto& splitter = constant<4097.0f>;
  const F32 sum = a.high + a.low, scaled = splitter * sum, high = (sum + scaled) - scaled;
  const F32 middle = (a.high - high) + a.low;
  const auto [bHigh, bLow] = split(b, splitter);
  return {high * bHigh, (middle * bLow + high * bLow) + middle * bHigh};
}
inline F32 exp(Pair<F32> t) {
  const F32 shifted = t.high * log2e + shifter32, whole = shifted - shifter32;
  const F32 u = ((t.high - whole * ln2Upper) - whole * ln2Lower) + t.low;
  const F32 p = horner<1.0f, 0.999999881f, 0.49999392f, 0.166674316f, 0.0418735221f, 0.00829171948f>(u);
  return (F32)((U32)p + ((U32)shifted << 23));
}
inline constexpr auto& ln2High = constant<0.693115234f>;  // in steps of 2^-14, like the table's
inline constexpr auto& ln2Low = constant<3.19461833e-05f>;
constexpr std::int32_t pairLimit = 0x42819F00;  // 64.8; the results stay within 2^-93.5 and 2^93.5

inline I32 powPair(F32 x, F32 y, F32& r) {
  const F32 m = (F32)(((I32)x & 0x007FFFFF) | 0x3F800000), mHigh = head<16>(m);
  const F32 exponent = toFloat(((I32)x >> 23) - 127);
  const LnRow row = lnRow(x);
  const F32 uHigh = mHigh * row.reciprocal - one32, uLow = row.reciprocal * (m - mHigh);
  const F32 table = row.high + exponent * ln2High, sum = uHigh + table, high = sum + uLow;
  const F32 low = ((uHigh - (sum - table)) + (lnTail(uHigh + uLow) + (row.low + exponent * ln2Low))) +
                  (uLow - (high - sum));
  const Pair product = multiply(Pair{high, low}, y);
  const F32 t = product.low + product.high;
  r = exp({t, (product.high - t) + product.low});
  return outside(x) | beyond(t, pairLimit);
}

inline I32 powxPair(F32 x, F32 y, F32& r) {
  const F32 m = (F32)(((I32)x & 0x007FFFFF) | 0x3F800000), mHigh = head<10>(m);
  const F32 exponent = toFloat(((I32)x >> 23) - 127);
  const LnRow row = lnRow(x);
  const F32 uHigh = mHigh * row.reciprocal - one32, uLow = (m - mHigh) * row.reciprocal;
  // Near 1 the table's parts cancel, and the low part of u is large enough to join the high sum.
  const I32 near1 = (I32)((U32)x + 0x407E0000) > 0x7FFC0000;
  const F32 joins = masked(near1, uLow), stays = masked(~near1, uLow);
  const F32 high = ((row.high + uHigh) + exponent * ln2High) + joins;
  const F32 low = (lnTail(uHigh + uLow) + (row.low + exponent * ln2Low)) + stays;
  const Pair product = multiply(Pair{high, low}, y);
  r = exp(product);
  return outside(x) | beyond(product.high, pairLimit);
}

// ---- by two large tables, in double -----------------------------------------------------------------

// The reduction of ln: x = 2^exponent * m * 1024 or, for the upper significands, half of that; m times the
// integer r is close to 1.
struct Reduced {
  F32 r;           // 512 to 1024
  I32 row, above;  // r - 512; whether r > `middle`, where the significand counts as 2m
};
inline constexpr auto& one = constant<1.0>;
inline constexpr auto& middle = constant<724.0f>;
inline Reduced reduce(F32 m) {
  const F32 shifted = reciprocal(m) + shifter32, r = shifted - shifter32;
  return {r, (I32)((U32)shifted - (0x4B400000 + 512)), r > middle};
}
template <int degree>
F64 lnByTable(F64 u, F64 exponent, F64 table) {
  constexpr double c2 = -0x1.ffffffffff81fp-2, c3 = 0x1.55555555543c5p-2, c4 = -0x1.0000148058ee1p-2;
  const F64 q = degree == 4 ? horner<c2, c3, c4>(u) : horner<c2, c3>(u);
  return exponent * constant<0x1.62e42fefa39efp-1> + (table + (u + q * (u * u)));
}
// e^w, linear between the rows
inline F64 expByTable(F64 w, const double (&powers)[2048]) {
  constexpr auto &shifter = constant<0x1.8p52>, &half = constant<0.5>;
  const F64 steps = w * constant<0x1.71547652b82fep+11>, shifted = (steps - half) + shifter;
  const F64 rest = steps - (shifted - shifter);
  const F64 power = lookup(powers, (I64)shifted & 2047),
            value = power + power * (rest * constant<0x1.62f3904051fa1p-12>);
  return (F64)((U64)value + (((U64)shifted >> 11) << 52));
}

inline I32 powByTables(F32 x, F32 y, F32& r) {
  const F32 m = (F32)(((I32)x & 0x007FFFFF) | 0x3A800000);  // the significand / 1024
  const Reduced reduced = reduce(m);
  const I32 exponent = ((I32)x >> 23) - 126 + reduced.above;
  F64 product[2];
  const auto half = [&](F64 m, F64 integer, F64 y, F64 exponent, I64 row, F64& w) {
    w = y * lnByTable<3>(m * integer - one, exponent, lookup(lnOfReciprocal, row));
    return expByTable(w, exp2ScaledFloat);
  };
  const F64 low = half(widenLow(m), widenLow(reduced.r), widenLow(y), toDoubleLow(exponent),
                       widenLow(reduced.row), product[0]);
  const F64 high = half(widenHigh(m), widenHigh(reduced.r), widenHigh(y), toDoubleHigh(exponent),
                        widenHigh(reduced.row), product[1]);
  r = narrow(low, high);
  return outside(x) | beyond(oddLanes((F32)product[0], (F32)product[1]), 0x4059FE36);  // above 150 ln 2
}

template <int degree>
I64 powByTables(F64 x, F64 y, F64& r) {
  const F64 m = (F64)(((I64)x & 0x000FFFFFFFFFFFFF) | 0x3F50000000000000);
  const Reduced reduced = reduce(narrow(m, m));
  const I32 fields = (I32)x >> 20, exponent = oddLanes(fields, fields) - 1022 + reduced.above;
  const F64 table = lookup(lnOfReciprocal, widenLow(reduced.row));
  const F64 w = lnByTable<degree>(m * widenLow(reduced.r) - one, toDoubleLow(exponent), table) * y;
  r = expByTable(w, exp2Scaled);
  return outside(x) | (I64)beyond((F32)w, 0x4086232B - 1);  // from 1022 ln 2 on
}

// ---- in pairs of doubles ----------------------------------------------------------------------------

enum class Ending { exact, fast };
constexpr std::int32_t powLimit = 0x408F3FFF, powxLimit = 0x408FEFFF;  // |y log2 x| below 1000 and 1022

template <Ending ending, std::int32_t limit>
I64 powExtended(F64 x, F64 y, F64& r) {
  constexpr auto& target = constant<0x1.715474p0>;  // 1 / ln 2 cut to 23 bits: exact products with 26
  // log2 x = exponent + log2(target / g) + log2(m g / target)
  const I64 row = (I64)((U64)((((I32)x & 0x000FFE00) + 0x200) >> 10) >> 32);
  const I32 exponents = (I32)((U32)x - 0x3FE7FE00) >> 20;
  const F64 exponent = toDoubleLow(oddLanes(exponents, exponents));

  const F64 m = (F64)(((I64)x & 0x000FFFFFFFFFFFFF) | 0x3FF0000000000000), mHigh = head(m);
  const F64 g = lookup(reciprocal1024, row);
  F64 tableHigh, tableLow;
  lookup(log2Of1024, row, tableHigh, tableLow);

  const F64 product = m * g, u = product - target;
  const F64 uLow = (mHigh * g - product) + g * (m - mHigh);
  const F64 a = exponent + tableHigh, sum = u + a, size = uLow + sum;
  const F64 lows = (((a - sum) + u) + ((sum - size) + uLow)) + tableLow;
  const F64 w = u + uLow;
  const F64 q = w * horner<0x1.9c3a6966457eep-24, -0x1.62e4346694107p-2, 0x1.47fd462b3b816p-3,
                           -0x1.550472a8bb463p-4, 0x1.7a334ddfc9f86p-5, -0x1.b4ea0e9419f52p-6>(w);
  const F64 low = lows + q, log = size + low, logLow = low - (log - size);

  // y log2 x, the upper part exact
  const F64 logHigh = head(log), logMiddle = log - logHigh, yHigh = head(y), yMiddle = y - yHigh;
  const F64 t = logHigh * yHigh;
  const F64 tLow = ((logMiddle * yMiddle + yHigh * logMiddle) + logHigh * yMiddle) + logLow * y;

  // 2^t = 2^whole 2^(j/128) 2^z
  constexpr auto& shifter = constant<0x1.8p45>;
  const F64 shifted = t + shifter, z = (t - (shifted - shifter)) + tLow;
  const U64 whole = ((U64)shifted >> 7) << 52;  // to be added to an exponent field
  F64 upper, lower;
  lookup(exp2Double, (I64)shifted & 127, upper, lower);
  constexpr double e1 = 0x1.62e42fefa39efp-1, e2 = 0x1.ebfbdff82c58ep-3, e3 = 0x1.c6b08d704a0bfp-5,
                   e4 = 0x1.3b2ab6fba4e77p-7, e5 = 0x1.5d87fe78a6731p-10;
  if constexpr (ending == Ending::exact) {
    const F64 z2 = z * z;
    F64 v = ((z2 * z2) * (e5 * z + e4)) * upper + lower;
    v = v + (z2 * (e3 * z + e2)) * upper;
    v = v + (z * e1) * upper;
    r = (F64)((U64)(v + upper) + whole);
  } else {
    // Scaled last, or small results would lose the second term where subnormal numbers count as zeros.
    r = (F64)((U64)(upper + (z * upper) * horner<e1, e2, e3, e4, e5>(z)) + whole);
  }
  return outside(x) | (I64)beyond((F32)t, limit - 1);
}

}  // namespace power

}  // namespace vecmath
