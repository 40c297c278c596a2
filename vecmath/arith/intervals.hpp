// Roots and their powers from tables. The significand of a normal x is c (1 + t), with c the middle of that
// 32nd of [1, 2) where it lies; its exponent field is 3q + r or 2q + r. A table has the function's values, in
// two parts, at 2^r c for one q. A polynomial corrects them for t, and q goes into the exponent.
#pragma once
#include <limits>

#include "common/simd.hpp"
#include "tables/arith.hpp"

namespace vecmath {

template <class V>
inline constexpr auto& reciprocalsOf = reciprocalsFloat;
template <>
inline constexpr auto& reciprocalsOf<F64> = reciprocalsDouble;

// t is the distance from the middle c times 1/c. Both count in units of the last digit.
inline F32 offset(F32 x, F32 reciprocal) {
  const F32 digits = (F32)(((U32)x & 0x3FFFF) | 0x4B000000);  // those after the interval's, and 2^23
  return (digits - 0x1.04p23f) * reciprocal;
}
inline F64 offset(F64 x, F64 reciprocal) {
  const F64 digits = (F64)(((U64)x & 0x7FFFFFFFFFFF) | 0x4330000000000000);
  return (digits - 0x1.04p52) * reciprocal;
}

// Where x stands: the row of the table, 32 r and the number of the interval, and what its value's bits lack.
struct Place32 {
  I32 row;
  U32 exponent;
  F32 complete(F32 y) const { return (F32)((U32)y + exponent); }
};
struct Place64 {
  Rows64 row;
  U64 exponent;
  F64 complete(F64 y) const { return (F64)((U64)y + exponent); }
};

// For |x|^(power/3), with the sign of x if the power is odd. The tables have the smallest values, those for q
// = 0 or, if the function falls, for the largest q.
template <int power, class T>
auto thirdsExponent(auto q, auto bits) {
  constexpr unsigned largest = (2 * std::numeric_limits<T>::max_exponent - 1) / 3;
  constexpr int sign = 8 * sizeof(T) - 1;
  const auto exponent = (power > 0 ? q * power : largest - q) << (std::numeric_limits<T>::digits - 1);
  return power % 2 == 0 ? exponent : exponent | (bits >> sign << sign);
}
template <int power>
Place32 thirds(F32 x) {
  const U32 steps = (U32)x >> 18 & 0x1FFF;  // through intervals, and rows are steps modulo 96
  const U32 q = highProduct16(steps, U32{} + 43691) >> 6, row = steps - lowProduct16(q, U32{} + 96);
  return {(I32)row, thirdsExponent<power, float>(q, (U32)x)};
}
template <int power>
Place64 thirds(F64 x) {
  const U64 steps = (U64)x >> 47 & 0xFFFF;
  const U64 q = (U64)highProduct16((U32)steps, (U32)(U64{} + 43691)) >> 6;
  const U64 row = steps - (U64)lowProduct16((U32)q, (U32)(U64{} + 96));
  return {(I64)row, thirdsExponent<power, double>(q, (U64)x)};
}

// For x^(3/2). The tables have the values around 1.
inline Place32 halves(F32 x) {
  const U32 steps = (U32)x >> 18;
  return {(I32)(steps & 63), ((steps >> 6) - 63) * 3 << 23};
}
inline Place64 halves(F64 x) {
  const U64 steps = (U64)x >> 47, q = (steps >> 6) - 511;
  return {(I64)(steps & 63), (q + q + q) << 52};
}

// The table's value times (1 + t)^a; the coefficients are those of ((1 + t)^a - 1) / t. With `rest` the lower
// part of the value counts.
template <const auto& rows, bool rest, auto... coefficients, class V>
V fromTable(V x, auto place) {
  const Rows<V> row = place.row;
  // On 64 bytes tables are read in registers: by five bits of the row alone, and by whole columns.
  constexpr bool registers = VECTOR_BYTES == 64;
  const V t = offset(x, lookup<reciprocalsOf<V>>(registers ? row : row & 31));
  V high, low;
  if constexpr (registers && !rest)
    high = choose<rowsOf<rows>>(columnOf<rows, 0>.data(), row.rows);
  else
    lookup<rows>(row, high, low);
  V y = horner(t, coefficients...) * (t * high);
  if constexpr (rest) y += low;
  return place.complete(y + high);
}
// The same for one number that needs special treatment; its last digits come from another order of the
// products. (After vectors by value g++ 12 would leave their registers in use for the caller's program.)
template <auto... coefficients, class V, class T>
T oneFromTable(const V& x, const auto& place, const T (*rows)[2], const T* reciprocals = reciprocalsOf<V>) {
  const Rows<V> row = place.row;
  const V t = offset(x, lookup(reciprocals, row & 31));
  V high, low;
  lookup(rows, row, high, low);
  return place.complete(high + (horner(t, coefficients...) * t * high + low))[0];
}

}  // namespace vecmath
