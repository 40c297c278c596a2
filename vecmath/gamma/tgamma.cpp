// Gamma(x), alike in all accuracies
//
// The largest errors found, and the arguments next to which they were:
//   float    0.501 ulp at -0.500078
//   double   0.55 ulp at 129.968; of negative numbers 0.54 ulp at -4.49809, and 0.66 ulp at -169.502
//
// That of positive numbers is e to its logarithm, in vectors. Negative ones follow by
//
//   Gamma(-t) = -pi / (t sin(pi t) Gamma(t))
//
// in vectors as far as results are far from subnormal, and else one by one. For doubles that is done in
// extended precision, where polynomials give Gamma around every fourth integer, and products lead there:
// Gamma(t) = (t - 1) ... (t - m) Gamma(t - m).
#include <cmath>

#include "vecmath/frame/dispatch.hpp"
#include "vecmath/gamma/positive.hpp"
#include "vecmath/parts/exp_parts.hpp"

namespace vecmath {

namespace {

// In which numbers it is computed, and where results leave the range
template <class T>
struct Range;
template <>
struct Range<float> {
  using Wide = double;
  static constexpr auto& sine = sineFloat;
  static constexpr float overflow = 35.0401f, vanishing = -43, tiny = 0x1p-128f;
};
template <>
struct Range<double> {
  using Wide = long double;
  static constexpr auto& sine = sineDouble;
  static constexpr double overflow = 171.62437695630274, vanishing = -185, tiny = 0x1p-1024;
};

// The even and the odd powers apart, which the processor computes side by side
template <class Wide, std::size_t count>
Wide polynomial(Wide x, const Wide (&c)[count]) {
  const Wide z = x * x;
  Wide even = 0, odd = 0;
  for (std::size_t k = count; k > 0; k -= 2) {
    odd = c[k - 1] + z * odd;
    even = c[k - 2] + z * even;
  }
  return even + x * odd;
}

double scalar(float t) {
  const F64 x = broadcast(double(t));
  return explog::exponential<float>(lnGamma<float>(x, explog::lnInParts(x)))[0];
}
long double scalar(double t) {
  long double x = t, factor = 1;
  if (t < 2.5) {
    for (; x < 2.5; x += 1) factor *= x;
    return polynomial(x - 3, gammaDouble[0]) / factor;
  }
  const int n = static_cast<int>(t + 0.5), row = (n - 3) / 4, steps = (n - 3) % 4;
  for (int i = 0; i < steps; ++i) factor *= x -= 1;
  return polynomial(x - (4 * row + 3), gammaDouble[row]) * factor;
}

template <class V>
struct TGamma : Kernel {
  using Vector = V;
  using T = typename Lanes<V>::Element;
  static constexpr char name[] = "TGamma";
  static constexpr X87 x87 = X87::precision64;
  static constexpr T limit = Range<T>::overflow;

  template <bool near>
  static F64 ofPositive(F64 x) {
    if constexpr (near)
      return explog::exponential<T>(lnGamma<T>(NearPoint(x)));
    else
      return explog::exponential<T>(lnGamma<T>(x, explog::lnInParts(x)));
  }

  // Gamma(-t) where it is a normal number
  static F64 ofNegative(F64 t, I64& left) {
    const F64 h = fromInteger(t);
    constexpr double end = isFloat<V> ? 43 : 160, least = isFloat<V> ? 0x1.00001p-128 : 0x1p-1022;
    const I64 inside = (h > constant<least>)&((I64)t < I64(F64{} + end));
    left = ~inside;
    if (signs(inside) == 0) return F64{};
    const F64 d = select(inside, h, constant<0.5>);
    const F64 s = max(select(inside, t, constant<0.5>), constant<0x1p-128>);  // less is lost beside 1
    F64 y;
    if constexpr (isFloat<V>) {
      y = constant<1.0> /
          (sineOfHalfTurns(d) * explog::exponential<T>(lnGamma<T>(NearPoint(s, F64{} + 1.0))));
    } else {
      y = explog::exponential<T>(reflected(lnGamma<T>(NearPoint(s, F64{} + 1.0)), d));
    }
    const F64 half = s * constant<0.5>, whole = rounded<_MM_FROUND_TO_NEG_INF | _MM_FROUND_NO_EXC>(half);
    return select((half - whole) < constant<0.5>, -y, y);
  }
  static Integers<V> again(V x, V& y) { return negatives<TGamma>(x, y); }

  static int special(T x, T& y) {
    using Wide = typename Range<T>::Wide;
    using Limits = std::numeric_limits<T>;
    const T size = std::fabs(x), whole = std::floor(size);
    if (std::isnan(x) || x == Limits::infinity()) {
      y = x + x;
      return noError;
    }
    if (x == 0) {
      y = 1 / opaque(x);
      return singularity;
    }
    if (x < 0 && whole == size) {
      y = opaque(T(0)) / 0;
      return outsideDomain;
    }
    if (size <= Range<T>::tiny || x >= limit) {
      y = std::copysign(opaque(Limits::max()) * 2, x);
      return overflow;
    }
    const bool negative = x < 0 && std::fmod(whole, T(2)) == 0;
    if (x < Range<T>::vanishing) {
      y = opaque(Limits::min()) * (negative ? -Limits::min() : Limits::min());
      return isFloat<V> ? underflow : noError;
    }
    Wide result = scalar(size);
    if (x < 0) {
      const Wide h = size - whole > T(0.5) ? whole + 1 - size : size - whole;
      const Wide square = h * h, sine = h * polynomial(square, Range<T>::sine);
      result = 1 / (size * sine * result);
      if (negative) result = -result;
    }
    y = static_cast<T>(result) * 1;
    return noError;
  }
};

template <class V>
using TGammaKernel = GammaKernel<TGamma<V>>;

}  // namespace

ARQ_EXPORT(s, TGamma, TGammaKernel<F32>, TGammaKernel<F32>, TGammaKernel<F32>, 90.504f, 90.504f, 90.504f)
ARQ_EXPORT(d, TGamma, TGammaKernel<F64>, TGammaKernel<F64>, TGammaKernel<F64>, 251.017f, 251.017f, 251.017f)

}  // namespace vecmath
