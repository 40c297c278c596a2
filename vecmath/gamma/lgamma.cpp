// ln |Gamma(x)|, alike in all accuracies
//
// The largest errors found, and the arguments next to which they were:
//   float    0.512 ulp at -2.45791
//   double   0.56 ulp at 2.03324
//
// Positive numbers are computed in vectors of doubles, from 256 on by Stirling's series, negative ones from
// them by reflection. What lies next to zeros of the result is computed one by one.
#include <cmath>

#include "vecmath/frame/dispatch.hpp"
#include "vecmath/gamma/positive.hpp"
#include "vecmath/scalar/extended.hpp"

namespace vecmath {

namespace {

// ln Gamma(x + 1/2 + half) = x (ln x - 1) + half ln x + ..., for x >= 255
template <int twiceHalf>
Pair<F64> stirlingInParts(F64 x, Pair<F64> ln) {
  const F64 factor = ln.high - constant<1.0>, upperX = head(x), upper = head(factor);
  const F64 lower = ((ln.high - upper) - constant<1.0>)+ln.low, r = constant<1.0> / x;
  const F64 series = constant<0.9189385332046728> + r * (constant<1 / 12.0> - constant<1 / 360.0> * (r * r));
  return {upperX * upper, (upperX * lower + (x - upperX) * (factor + ln.low)) +
                              (series + constant<twiceHalf / 2.0> * sum(ln))};
}
F64 stirling(F64 x, Pair<F64> ln) { return sum(stirlingInParts<-1>(x, ln)); }

template <class V>
struct LGamma : Kernel {
  using Vector = V;
  using T = typename Lanes<V>::Element;
  static constexpr char name[] = "LGamma";
  static constexpr X87 x87 = isFloat<V> ? X87::asFound : X87::precision64;
  static constexpr T limit = isFloat<V> ? 4.08500308e36 : 2.5599833278516383e305;

  template <bool near>
  static F64 ofPositive(F64 x) {
    if constexpr (near) {
      return sum(lnGamma<T>(NearPoint(x)));
    } else {
      const Pair<F64> ln = explog::lnInParts(x);
      const F64 y = sum(lnGamma<T>(min(x, constant<lastPoint>), ln));
      return select(x >= lastPoint, stirling(max(x, constant<lastPoint>), ln), y);
    }
  }

  // ln |Gamma(-t)|. Integers are left to `special`, and so are the neighbours of the result's zeros, where
  // the difference of two logarithms would lose digits.
  static F64 ofNegative(F64 t, I64& left) {
    const F64 h = fromInteger(t);
    const I64 inside = h > constant<0x1p-1022>;
    left = ~inside;
    if (signs(inside) == 0) return F64{};
    const F64 d = select(inside, h, constant<0.5>);
    const F64 s = max(select(inside, t, constant<0.5>), constant<0x1p-128>);  // less is lost beside 1
    Pair<F64> gamma = lnGamma<T>(NearPoint(min(s, constant<255.0>), F64{} + 1.0));
    const I64 far = s >= constant<255.0>;
    if (signs(far) != 0) {
      const F64 large = max(s, constant<255.0>);
      const Pair<F64> more = stirlingInParts<1>(large, explog::lnInParts(large));
      gamma = {select(far, more.high, gamma.high), select(far, more.low, gamma.low)};
    }
    F64 y;
    if constexpr (isFloat<V>) {
      y = -(sum(gamma) + explog::lnLA(sineOfHalfTurns(d)));
      left |= ~(abs(y) > constant<0x1p-10>);
    } else {
      y = sum(reflected(gamma, d));
      left |= ~(abs(y) > constant<0x1p-3> + s * constant<0x1p-4>);
    }
    return y;
  }
  static Integers<V> again(V x, V& y) { return negatives<LGamma>(x, y); }

  static int special(T x, T& y) {
    if (x > limit && x <= std::numeric_limits<T>::max()) {
      y = opaque(std::numeric_limits<T>::max()) * 2;
      return overflow;
    }
    y = ::lnGamma(x);
    return std::isinf(y) && std::isfinite(x) ? singularity : noError;
  }
};
template <class V>
using LGammaKernel = GammaKernel<LGamma<V>>;

}  // namespace

ARQ_EXPORT(s, LGamma, LGammaKernel<F32>, LGammaKernel<F32>, LGammaKernel<F32>, 65.75f, 65.75f, 65.75f)
ARQ_EXPORT(d, LGamma, LGammaKernel<F64>, LGammaKernel<F64>, LGammaKernel<F64>, 146.418f, 146.418f, 146.418f)

}  // namespace vecmath
