// The gamma functions of positive numbers: ln Gamma up to 256, by polynomials around 32 points in every
// binade from 1/16 on. Two of them, 1 and 2, are its zeros.
#pragma once
#include "common/bits.hpp"
#include "tables/gamma.hpp"
#include "vecmath/parts/log_parts.hpp"

namespace vecmath {

constexpr double firstPoint = 0x1p-4, lastPoint = 0x1p8;

// The point next to x + shift. In the small x that need it, 1 is all that is ever added.
struct NearPoint {
  I64 row;
  F64 distance;
  explicit NearPoint(F64 x, F64 shift = F64{}, int toABinade = 32) {
    const int places = 52 - std::countr_zero(unsigned(toABinade));  // of the bits, behind those of the points
    const std::int64_t first = std::bit_cast<std::int64_t>(firstPoint) >> places;
    const I64 point = ((I64)(x + shift) + (std::int64_t{1} << (places - 1))) >> places;
    row = point - first;
    distance = x - ((F64)(point << places) - shift);
  }
};

// ln Gamma(x) from the polynomial around the point, for doubles to some 58 binary digits
template <class T>
Pair<F64> lnGamma(const NearPoint& p) {
  const F64 f = p.distance, z = f * f;
  if constexpr (sizeof(T) == 4) {
    F64 c[6];
    lookup(lnGammaFloat, p.row, c);
    return {c[0], f * ((c[1] + z * (c[3] + z * c[5])) + f * (c[2] + z * c[4]))};
  } else {
    F64 c[10];  // the third: the low parts of the first two, 32 bits each
    lookup(lnGammaDouble, p.row, c);
    const F64 rest = (F64)((I64)c[2] & -(std::int64_t{1} << 32)), restOfSlope = (F64)((U64)c[2] << 32);
    const F64 even = c[3] + z * (c[5] + z * (c[7] + z * c[9])), odd = c[4] + z * (c[6] + z * c[8]);
    const F64 bend = f * (even + f * odd), slope = c[1] + bend;
    const F64 upperF = head(f), upperSlope = head(slope);
    const Pair<F64> sum = addSmaller(c[0], upperF * upperSlope);
    const F64 lowerSlope = ((c[1] - upperSlope) + bend) + restOfSlope;
    return {sum.high, (sum.low + rest) + ((f - upperF) * slope + upperF * lowerSlope)};
  }
}

// ln Gamma(x) for 0 < x <= 256, with ln x given: below the points ln Gamma(x + 1) - ln x
template <class T>
Pair<F64> lnGamma(F64 x, Pair<F64> ln) {
  const I64 small = x < firstPoint;
  const F64 distant = max(x, constant<0x1p-70>);  // smaller numbers change nothing beside 1
  const Pair<F64> near = lnGamma<T>(NearPoint(distant, masked(small, constant<1.0>)));
  const Pair<F64> sum = addSmaller(masked(small, -ln.high), near.high);
  return {sum.high, (sum.low + near.low) - masked(small, ln.low)};
}

// How far the positive numbers among t lie from the nearest integer, at most 1/2; 0 for all others. The bits
// are compared, so that infinities and NaNs raise no flag.
inline F64 fromInteger(F64 t) {
  constexpr std::int64_t infinity = bits(std::numeric_limits<double>::infinity());
  const F64 a = masked(((I64)t > 0) & ((I64)t < infinity), t);
  return abs(a - rounded<_MM_FROUND_TO_NEAREST_INT | _MM_FROUND_NO_EXC>(a));
}
// The polynomial of every `step`th number of a table, from `first` on
template <const auto& row, int first, int step>
F64 polynomial(F64 x) {
  return [=]<int... k>(std::integer_sequence<int, k...>) { return horner<row[first + step * k]...>(x); }
  (std::make_integer_sequence<int, (std::size(row) - first + step - 1) / step>());
}
// sin(pi h) / pi with the digits of a float
inline F64 sineOfHalfTurns(F64 h) { return h * polynomial<sineFloat, 0, 1>(h * h); }
// ln |Gamma(-t)| from ln Gamma(1 + t), by reflection: less that, ln h and ln(sin(pi h) / (pi h)), with h the
// distance from t to the nearest integer
inline Pair<F64> reflected(Pair<F64> gamma, F64 distance) {
  const Pair<F64> ln = explog::lnInParts(distance);
  const F64 h = max(distance, constant<0x1p-128>);  // smaller ones have squares that change nothing
  const F64 upperH = head(h), upperSquare = upperH * upperH, restOfSquare = (h + upperH) * (h - upperH);
  const F64 z = upperSquare + restOfSquare, w = z * z;
  const F64 upper = head(upperSquare), lower = (upperSquare - upper) + restOfSquare;
  const F64 fourth = head(upper * upper);

  // The first two terms, whose products are exact, and what they lack
  const F64 first = constant<lnSine[0]> * upper, second = constant<lnSine[2]> * fourth, sum = first + second;
  const F64 firstRest = constant<lnSine[0]> * lower + constant<lnSine[1]> * z;
  const F64 secondRest =
      constant<lnSine[2]> * ((upper * upper - fourth) + (upper + z) * lower) + constant<lnSine[3]> * w;
  const F64 others = z * (w * (polynomial<lnSine, 4, 2>(w) + z * polynomial<lnSine, 5, 2>(w)));

  const Pair<F64> a = add(gamma.high, ln.high), b = add(a.high, sum);
  const F64 low = ((gamma.low + ln.low) + (a.low + b.low)) + ((first - sum) + second) +
                  (firstRest + (others + secondRest));
  const Pair<F64> all = add(b.high, low);
  return {-all.high, -all.low};
}

// What is left of negative numbers when K::ofNegative(-x, left) has computed them in doubles
template <class K, class V>
Integers<V> negatives(V x, V& y) {
  if constexpr (isFloat<V>) {
    I64 low, high;
    y = narrow(K::ofNegative(-widenLow(x), low), K::ofNegative(-widenHigh(x), high));
    return narrow(masked(low, constant<1.0>), masked(high, constant<1.0>)) > F32{};
  } else {
    I64 left;
    y = K::ofNegative(-x, left);
    return left;
  }
}

// A kernel from a `Function` of positive numbers with
//   limit                  the first one that is left to others
//   ofPositive<near>(x)    its value in doubles; `near` promises that there is a point next to x, which saves
//                          so many steps that single vectors ask for it too
template <class Function>
struct GammaKernel : Function {
  using V = typename Function::Vector;
  using T = typename Lanes<V>::Element;
  static constexpr T smallest = std::numeric_limits<T>::min(), limit = Function::limit;
  static constexpr int abreast = 2;

  static Integers<V> eval(V x, V& y) {
    if (signs(far(x)) == 0) [[likely]] {
      y = evaluate<true>(x);
      return Integers<V>{};
    }
    const Integers<V> others = outside(x);
    if (signs(~others) == 0) return others;
    const V inside = select(others, V{} + 2, x);  // whose results raise no flag
    y = signs(far(inside)) == 0 ? evaluate<true>(inside) : evaluate<false>(inside);
    return others;
  }
  template <class Vectors, int n>
  static unsigned evalAbreast(Vectors (&v)[n]) {
    return [&]<int... j>(std::integer_sequence<int, j...>) {
      if ((signs(far(v[j].x[0])) | ...) == 0) [[likely]] {
        ((v[j].y[0] = evaluate<true>(v[j].x[0])), ...);
        return 0u;
      }
      const unsigned others = (signs(outside(v[j].x[0])) | ...);
      if (others == 0) ((v[j].y[0] = evaluate<false>(v[j].x[0])), ...);
      return others;
    }
    (std::make_integer_sequence<int, n>{});
  }

 private:
  static Integers<V> outside(V x) { return outsidePositive(x, smallest, limit); }
  static Integers<V> far(V x) { return outsidePositive(x, T(firstPoint), std::min(T(lastPoint), limit)); }
  template <bool near>
  static V evaluate(V x) {
    const auto of = [](F64 x) { return Function::template ofPositive<near>(x); };
    if constexpr (isFloat<V>)
      return narrow(of(widenLow(x)), of(widenHigh(x)));
    else
      return of(x);
  }
};

}  // namespace vecmath
