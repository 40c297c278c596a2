// What the logarithms share. They write x as 2^k m. Some find log m from a polynomial in m - 1 alone. The
// others multiply m by an integer R next to 2^n / m: what is then left is close to 1 and needs few terms, and
// log(2^n / R) stands in a table.
#pragma once
#include <bit>
#include <cmath>
#include <limits>

#include "tables/explog.hpp"
#include "vecmath/frame/kernel.hpp"
#include "vecmath/parts/exact.hpp"

namespace vecmath {

namespace explog {

// ---- Without a table

// x = 2^k (1 + t) with 1 + t from 2/3 to 4/3, found in the bits of x.
struct Centred {
  I32 k;
  F32 t;
  explicit Centred(F32 x) {
    constexpr int twoThirds = 0x3F2AAAAB;
    const I32 distance = (I32)((U32)x - twoThirds);
    k = distance >> 23;
    t = (F32)((distance & 0x7FFFFF) + twoThirds) - 1.0f;
  }
};

// ---- With a table

// The significand of x, moved to lie from `lowest` to twice that. (Without the empty statement g++ merges
// these masks with those of upperDigits(), and takes more steps.)
inline F32 significand(F32 x, float lowest) {
  F32 m = (F32)(((I32)x & 0x7FFFFF) | std::bit_cast<std::int32_t>(lowest));
  asm("" : "+v"(m));
  return m;
}
inline F64 significand(F64 x, double lowest) {
  F64 m = (F64)(((I64)x & 0xFFFFFFFFFFFFF) | std::bit_cast<std::int64_t>(lowest));
  asm("" : "+v"(m));
  return m;
}
// The exponent field of a positive x as a number.
inline F32 exponentField(F32 x) { return toFloat((I32)((U32)x >> 23)); }
inline F64 exponentField(F64 x) { return toDouble((I64)((U64)x >> 52)); }

// The integer R next to centre / m, and its row in a table that begins with the row of R = first.
template <class V>
struct Reciprocal {
  using T = typename Lanes<V>::Element;
  V r;
  Integers<V> row;
  Reciprocal(V m, T centre, int first) {
    const T shifter = T(1.5) / std::numeric_limits<T>::epsilon() - first;
    const V shifted = centre / m + shifter;
    r = shifted - shifter;
    row = (Integers<V>)shifted;
    if constexpr (sizeof(T) == 4)
      row &= 0xFF;  // look-ups of doubles do without, as they read lower halves alone
  }
  // m R - centre, rounded once: R multiplies the two halves of m without an error.
  V rest(V m, T centre) const {
#if VECTOR_BYTES > 16
    return plusExact(-broadcast(centre), m, r);  // which rounds once as well
#else
    const V upper = upperDigits(m);
    return (m - upper) * r + (upper * r - centre);
#endif
  }
  static F32 upperDigits(F32 x) { return (F32)((I32)x & 0xFFFFFF00); }
  static F64 upperDigits(F64 x) { return (F64)((I64)x & 0xFFFFFFFFFC000000); }
};

// The exponent k in x = 2^k m, with m from middle/2 to `middle`.
inline F64 exponentAround1(F64 x, double middle) {
  constexpr auto bits = [](double x) { return std::bit_cast<std::uint64_t>(x); };
#if VECTOR_BYTES == 64
  return __builtin_convertvector((I64)((U64)x - bits(middle / 2)) >> 52, F64);
#else
  const U64 field = ((U64)x + (bits(2.0) - bits(middle))) >> 52;
  return (F64)(field | bits(0x1p52)) - (0x1p52 + 1023);
#endif
}

// y + c x
template <auto c, class V>
V plusMultiple(V y, V x) {
  if constexpr (c == 0)
    return y;
  else if constexpr (c == 1)
    return y + x;
  else
    return y + x * c;
}

// High accuracy, by a table in two parts: log x = u + tail(u) + (e log 2 - log R) + constant, with e the
// exponent field of x and u = m R - centre. The constant is part of the table. The base gives
//   lowest, centre, first, rows   for the reduction
//   log2High, log2Low             the logarithm of 2; exponents times the first are exact
//   tail(u)                       the logarithm of 1 + u / centre, less u
//   small(tail, low, lost)        the sum of the small terms, where another order than this one is wanted
struct TwoPartBase : Kernel {
  template <class V>
  static V small(V tail, V low, V lost) {
    return tail + (low + lost);
  }
};
template <class Base>
struct TwoPartLog : Base {
  using V = typename Base::Vector;
  static auto eval(V x, V& y) {
    const V m = significand(x, Base::lowest), e = exponentField(x);
    const Reciprocal<V> near(m, Base::centre, Base::first);
    const V u = near.rest(m, Base::centre);
    V high, low;
    lookup<Base::rows>(near.row, high, low);
    high = plusMultiple<Base::log2High>(high, e);
    low = plusMultiple<Base::log2Low>(low, e);
    const V sum = u + high, lost = u - (sum - high);  // what is lost in the sum
    y = sum + Base::small(Base::tail(u), low, lost);
    return notPositive(x);
  }
};

// Lower accuracy, by a table of one number a row, for R next to 1024 / m and u = m R / 1024 - 1. Lest results
// around 0 lose their digits in a difference, m is counted around 1: half of it from where R is 724 on.
//   log2, column   the logarithm of 2, and the table
//   log1p(u)       the logarithm of 1 + u
// EP does without the exact product m R.
template <class Base, bool exact = true>
struct OnePartLog : Base {
  static constexpr int abreast = exact ? 8 : 4;
  static auto eval(F64 x, F64& y) {
    const F64 m = significand(x, 0x1p-10);
    const Reciprocal<F64> near(m, 1, 512);
    const F64 u = exact ? near.rest(m, 1) : m * near.r - 1;
    const F64 log = lookup<Base::column>(near.row) + Base::log1p(u);
    y = plusMultiple<Base::log2>(log, exponentAround1(x, 1024 / 724.5));
    return notPositive(x);
  }
};

// ln(1 + u) - u for Ln and Log1p, and a shorter form of it
inline F64 lnTail(F64 u) {
  const F64 u2 = u * u;
  return u2 *
         pairs(u, u2, -0.49999999999988803, 0.33333333333308374, -0.2500003054940248, 0.2000003665949424);
}
inline F64 lnShortTail(F64 u) { return u * u * (-0.49999999999988803 + 0.33333333333308374 * u); }

// ln x of positive normal numbers, within 1.6 units in the last place
inline F64 lnLA(F64 x) {
  const F64 m = significand(x, 0x1p-10);
  const Reciprocal<F64> near(m, 1, 512);
  const F64 u = near.rest(m, 1);
  return (lookup(lnColumn, near.row) + (u + lnTail(u))) +
         exponentAround1(x, 1024 / 724.5) * 0.6931471805599453;
}

// The same right to 62 places behind the point, also for another exponent field than that of x
inline Pair<F64> lnInParts(F64 x, F64 e) {
  const F64 m = significand(x, 0x1p-10);
  const Reciprocal<F64> near(m, 1, 512);
  const F64 u = near.rest(m, 1);
  F64 high, low;
  lookup<lnRows>(near.row, high, low);
  const Pair<F64> sum = addSmaller(high + e * constant<0.6931471805582987>, u);
  return {sum.high, sum.low + (low + e * constant<1.6465949582866463e-12>)+lnTail(u)};
}
inline Pair<F64> lnInParts(F64 x) { return lnInParts(x, exponentField(x)); }

}  // namespace explog

}  // namespace vecmath
