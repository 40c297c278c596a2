// What the logarithms share. They write x as 2^k m. Some find log m from a polynomial in m - 1 alone. The
// others multiply m by an integer R next to 2^n / m: what is then left is close to 1 and needs few terms, and
// log(2^n / R) stands in a table.
#pragma once
#include <cmath>
#include <limits>

#include "tables/explog.hpp"
#include "vecmath/kernel.hpp"

// Only positive normal numbers stay on the vector paths.
inline I32 notPositive(F32 x) { return outsidePositive(x, std::numeric_limits<float>::min(), INFINITY); }
inline I64 notPositive(F64 x) { return outsidePositive(x, std::numeric_limits<double>::min(), INFINITY); }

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

// The significand of x, moved to lie from `lowest` to twice that, and the exponent field as a number.
inline F32 significand(F32 x, float lowest) {
  return (F32)(((I32)x & 0x7FFFFF) | std::bit_cast<std::int32_t>(lowest));
}
inline F64 significand(F64 x, double lowest) {
  return (F64)(((I64)x & 0xFFFFFFFFFFFFF) | std::bit_cast<std::int64_t>(lowest));
}
inline F32 exponentField(F32 x) { return toFloat((I32)((U32)x >> 23)); }
inline F64 exponentField(F64 x) { return toDouble((I64)((U64)x >> 52)); }

// The integer R next to centre / m, and the number of its row in a table that begins with `first`.
template <class V>
struct Reciprocal {
  using T = typename Lanes<V>::Element;
  V r;
  Integers<V> row;
  Reciprocal(V m, T centre, int first) {
    const T shifter = T(1.5) / std::numeric_limits<T>::epsilon() - first;
    const V shifted = centre / m + shifter;
    r = shifted - shifter;
    row = (Integers<V>)shifted & 0x3FF;
  }
  // m R - centre. The digits of m are taken in two parts, so that the difference of large numbers is exact.
  V rest(V m, T centre) const {
    const V upper = upperDigits(m);
    return (m - upper) * r + (upper * r - centre);
  }
  static F32 upperDigits(F32 x) { return (F32)((I32)x & 0xFFFFFF00); }
  static F64 upperDigits(F64 x) { return (F64)((I64)x & 0xFFFFFFFFFC000000); }
};

// The exponent k in x = 2^k m, with m from middle/2 to `middle`.
inline F64 exponentAround1(F64 x, double middle) {
  constexpr auto bits = [](double x) { return std::bit_cast<std::uint64_t>(x); };
  const U64 field = ((U64)x + (bits(2.0) - bits(middle))) >> 52;
  return (F64)(field | bits(0x1p52)) - (0x1p52 + 1023);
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

struct Log : Kernel {
  template <class V>
  static V small(V tail, V low, V lost) {
    return tail + (low + lost);
  }
  static constexpr bool exact = true;
};

// High accuracy, by a table in two parts. The base gives
//   lowest, centre, first, rows   for the reduction: R next to centre / m, and u = m R - centre
//   log2High, log2Low           the logarithm of 2; exponents times the first are exact
//   tail(u)                     the logarithm of 1 + u / centre, less u
//   small(tail, low, lost)      the sum of the small parts, `lost` being what the large ones lose in theirs
template <class Base>
struct TwoPartLog : Base {
  using V = typename Base::Vector;
  static auto eval(V x, V& y) {
    const V m = significand(x, Base::lowest), e = exponentField(x);
    const Reciprocal<V> near(m, Base::centre, Base::first);
    const V u = near.rest(m, Base::centre);
    V high, low;
    lookup(Base::rows, near.row, high, low);
    high = plusMultiple<Base::log2High>(high, e);
    low = plusMultiple<Base::log2Low>(low, e);
    const V sum = u + high, lost = u - (sum - high);
    y = sum + Base::small(Base::tail(u), low, lost);
    return notPositive(x);
  }
};

// Lower accuracy, by a table of one number a row, for R next to 1024 / m. Lest results around 0 lose their
// digits in a difference, m lies around 1: from where R is 724 on, half of it counts.
//   log2, column                the logarithm of 2, and the table
//   log1p(u)                    the logarithm of 1 + u
//   exact                       whether u = m R - 1 is computed without an error
template <class Base>
struct OnePartLog : Base {
  static I64 eval(F64 x, F64& y) {
    const F64 m = significand(x, 0x1p-10);
    const Reciprocal<F64> near(m, 1, 512);
    const F64 u = Base::exact ? near.rest(m, 1) : m * near.r - 1;
    const F64 log = lookup(Base::column, near.row) + Base::log1p(u);
    y = plusMultiple<Base::log2>(log, exponentAround1(x, 1024 / 724.5));
    return notPositive(x);
  }
};

// ---- For the special routines

// Arguments that are not positive normal numbers. log(x) serves the subnormal ones.
template <class T>
int logSpecial(T x, T& y, auto log) {
  if (x < 0) {  // raises a flag for NaNs
    y = opaque(T(0)) / 0;
    return outsideDomain;
  }
  if (x == 0) {
    y = -1 / opaque(T(0));
    return singularity;
  }
  y = std::isnan(x) || std::isinf(x) ? x * x : static_cast<T>(log(x));
  return noError;
}

// A positive number as 2^exponent m.
template <class T>
struct Decomposed {
  using Bits = std::conditional_t<sizeof(T) == 4, std::uint32_t, std::uint64_t>;
  static constexpr int fraction = std::numeric_limits<T>::digits - 1;
  T exponent, m;

  explicit Decomposed(T x) {
    constexpr int bias = std::numeric_limits<T>::max_exponent - 1, scaling = 64;
    const bool subnormal = x < std::numeric_limits<T>::min();
    const Bits bits = std::bit_cast<Bits>(subnormal ? x * T(0x1p64) : x);
    exponent = static_cast<int>(bits >> fraction) - bias - (subnormal ? scaling : 0);
    m = std::bit_cast<T>((bits & ((Bits{1} << fraction) - 1)) | std::bit_cast<Bits>(T(1)));
  }
  // The j that has 1 + j/64 next to m
  int row() const {
    constexpr T shifter = Bits{1} << (fraction - 6);
    return static_cast<int>(std::bit_cast<Bits>(m + shifter) - std::bit_cast<Bits>(shifter + 1));
  }
  // m to that many binary places
  T upper(int places) const {
    const T shifter = Bits{1} << (fraction - places);
    return (m + shifter) - shifter;
  }
};

// The logarithm of a subnormal number, or of any. The rows hold `centre` times a short reciprocal of 1 + j/64
// and the logarithm of what it leaves of `centre`; the logarithm of 1 + v / centre is v + v horner(v, ...).
template <class T>
T logByShortReciprocal(T x, int places, const T (&rows)[65][3], T centre, T log2High, T log2Low,
                       auto... coefficients) {
  const Decomposed<T> d(x);
  const auto& [reciprocal, high, low] = rows[d.row()];
  const T upper = d.upper(places), v = upper * reciprocal - centre, w = (d.m - upper) * reciprocal;
  const T q = horner(v + w, coefficients...);
  return ((d.exponent * log2High + high) + v) + (v * q + (((d.exponent * log2Low + low) + q * w) + w));
}

// ---- For Ln and Log1p

inline F64 lnTail(F64 u) {  // ln(1 + u) - u
  const F64 u2 = u * u;
  return u2 *
         pairs(u, u2, -0.49999999999988803, 0.33333333333308374, -0.2500003054940248, 0.2000003665949424);
}
inline F64 lnShortTail(F64 u) { return u * u * (-0.49999999999988803 + 0.33333333333308374 * u); }

inline double lnDouble(double x) {
  const Decomposed<double> d(x);
  const auto& [reciprocal, high, low] = lnShort[d.row()];
  const double upper = d.upper(31), v = upper * reciprocal - 1, w = (d.m - upper) * reciprocal, u = v + w;
  const double tail = horner(u, -0.5, 0.33333333333334386, -0.25000000000003386, 0.19999999911565072,
                             -0.1666666651884978, 0.1428756883852146, -0.1250214602960357) *
                      u * u;
  return ((d.exponent * 0.6931471805598903 + high) + v) +
         (tail + ((d.exponent * 5.497923018708371e-14 + low) + w));
}
