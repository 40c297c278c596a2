// ln |Gamma(x)|, within 0.55 ulp (negative floats 0.9 ulp). Positive numbers are computed in vectors of
// doubles, where Gamma(x + 1) / x leads from the smallest ones to a point nearby and Stirling's series serves
// the largest; all others one by one.
#include <cmath>

#include "common/extended.hpp"
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/gamma/near_point.hpp"
#include "vecmath/parts/log_parts.hpp"
#include "vecmath/parts/small_first.hpp"

namespace vecmath {

namespace {

// x (ln x - 1) - ln x / 2 + ..., for x >= 256
F64 stirling(F64 x, Pair<F64> ln) {
  const F64 factor = ln.high - constant<1.0>, upperX = head(x), upper = head(factor);
  const F64 lower = ((ln.high - upper) - constant<1.0>)+ln.low, r = constant<1.0> / x;
  const F64 series = constant<0.9189385332046728> + r * (constant<1 / 12.0> - constant<1 / 360.0> * (r * r));
  return upperX * upper +
         ((upperX * lower + (x - upperX) * (factor + ln.low)) + (series - constant<0.5> * sum(ln)));
}

template <class V>
struct Base : Kernel {
  using Vector = V;
  using T = typename Lanes<V>::Element;
  static constexpr char name[] = "LGamma";
  static constexpr X87 x87 = isFloat<V> ? X87::masks : X87::precision64;
  static constexpr int abreast = 2;
  static constexpr T smallest = std::numeric_limits<T>::min();
  static constexpr T last = isFloat<V> ? 4.08500308e36 : 2.5599833278516383e305;

  static Integers<V> outside(V x) { return outsidePositive(x, smallest, last); }
  static Integers<V> large(V x) { return outsidePositive(x, T(firstPoint), T(lastPoint)); }

  template <bool ordinary>
  static V evaluate(V x) {
    if constexpr (isFloat<V>)
      return narrow(ofPositive<ordinary>(widenLow(x)), ofPositive<ordinary>(widenHigh(x)));
    else
      return ofPositive<ordinary>(x);
  }
  template <bool ordinary>
  static F64 ofPositive(F64 x) {
    if constexpr (ordinary) return sum(lnGamma<T>(NearPoint(x)));
    const F64 t = max(min(x, constant<double{last}>), constant<double{smallest}>);
    const I64 small = t < firstPoint, far = t >= lastPoint;
    const Pair<F64> ln = explog::lnInParts(t);
    const F64 inside = max(min(t, constant<lastPoint>), constant<0x1p-70>);  // no less counts beside 1
    const Pair<F64> near = lnGamma<T>(NearPoint(inside, masked(small, constant<1.0>)));
    const Pair<F64> sum = addSmaller(masked(small, -ln.high), near.high);
    const F64 result = sum.high + ((sum.low + near.low) - masked(small, ln.low));
    return select(far, stirling(max(t, constant<lastPoint>), ln), result);
  }

  static int special(T x, T& y) {
    if (x > last && x <= std::numeric_limits<T>::max()) {
      y = opaque(std::numeric_limits<T>::max()) * 2;
      return overflow;
    }
    y = ::lnGamma(x);
    return std::isinf(y) && std::isfinite(x) ? singularity : noError;
  }
};
template <class V>
using LGamma = explog::SmallFirst<Base<V>>;

}  // namespace

ARQ_EXPORT_ALL(LGamma, 65.75f, 146.418f)

}  // namespace vecmath
