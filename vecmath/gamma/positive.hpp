// The gamma functions of positive numbers: ln Gamma up to 256, by polynomials around 32 points in every
// binade from 1/16 on. Two of them, 1 and 2, are its zeros.
#pragma once
#include "tables/gamma.hpp"
#include "vecmath/parts/log_parts.hpp"
#include "vecmath/parts/small_first.hpp"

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

// ln Gamma there, right to some 58 digits for doubles
template <class T>
Pair<F64> lnGamma(const NearPoint& p) {
  const F64 f = p.distance, z = f * f;
  if constexpr (sizeof(T) == 4) {
    F64 c[6];
    lookup(lnGammaFloat, p.row, c);
    return {c[0], f * ((c[1] + z * (c[3] + z * c[5])) + f * (c[2] + z * c[4]))};
  } else {
    F64 c[10];  // the third holds what the first two lack, in halves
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
  const F64 distant = max(x, constant<0x1p-70>);  // no less counts beside 1
  const Pair<F64> near = lnGamma<T>(NearPoint(distant, masked(small, constant<1.0>)));
  const Pair<F64> sum = addSmaller(masked(small, -ln.high), near.high);
  return {sum.high, (sum.low + near.low) - masked(small, ln.low)};
}

// A kernel from a `Function` of positive numbers with
//   limit                  the first one that is left to `special`
//   ofPositive<near>(x)    its value in doubles; `near` promises that there is a point next to x
template <class Function>
struct PositiveFirst : Function {
  using Vector = typename Function::Vector;
  using T = typename Lanes<Vector>::Element;
  static constexpr T smallest = std::numeric_limits<T>::min(), limit = Function::limit;
  static constexpr int abreast = 2;

  static auto outside(Vector x) { return outsidePositive(x, smallest, limit); }
  static auto large(Vector x) { return outsidePositive(x, T(firstPoint), std::min(T(lastPoint), limit)); }
  template <bool near>
  static Vector evaluate(Vector x) {
    if constexpr (!near) x = max(min(x, constant<limit>), constant<smallest>);
    const auto of = [](F64 x) { return Function::template ofPositive<near>(x); };
    if constexpr (isFloat<Vector>)
      return narrow(of(widenLow(x)), of(widenHigh(x)));
    else
      return of(x);
  }
};
template <class Function>  // The shorter way saves so much that single vectors take it too.
struct GammaKernel : explog::SmallFirst<PositiveFirst<Function>> {
  using V = typename Function::Vector;
  static Integers<V> eval(V x, V& y) {
    if (signs(GammaKernel::large(x)) == 0) [[likely]] {
      y = GammaKernel::template evaluate<true>(x);
      return Integers<V>{};
    }
    y = GammaKernel::template evaluate<false>(x);
    return GammaKernel::outside(x);
  }
};

}  // namespace vecmath
