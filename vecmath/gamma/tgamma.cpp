// Gamma(x), within 0.51 ulp. Around integers a polynomial gives it, for doubles around every fourth, and
// products lead there:
//
//   Gamma(t) = (t - 1) ... (t - m) Gamma(t - m),   Gamma(-t) = -pi / (t sin(pi t) Gamma(t))
//
// Positive floats are computed in vectors of doubles, all others one by one.
#include <cmath>

#include "tables/gamma.hpp"
#include "vecmath/frame/dispatch.hpp"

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

// For 0 < t < 43.5, from the polynomial around the integer next to t, or to t + 1, t + 2 or t + 3
F64 ofPositive(F64 t) {
  const I64 one = t < 2.5, two = t < 1.5, three = t < 0.5;
  const F64 factor = select(one, t, constant<1.0>) * select(two, t + constant<1.0>, constant<1.0>) *
                     select(three, t + constant<2.0>, constant<1.0>);
  const F64 x = t + (masked(one, constant<1.0>) + masked(two, constant<1.0>) + masked(three, constant<1.0>));
  const F64 shifted = x + constant<0x1.8p52 - 3>, f = x - (shifted - constant<0x1.8p52 - 3>);
  F64 c[14];
  lookup(gammaFloat, (I64)shifted & 63, c);
  const F64 z = f * f;
  const F64 even = c[0] + z * (c[2] + z * (c[4] + z * (c[6] + z * (c[8] + z * (c[10] + z * c[12])))));
  const F64 odd = c[1] + z * (c[3] + z * (c[5] + z * (c[7] + z * (c[9] + z * (c[11] + z * c[13])))));
  return (even + f * odd) / factor;
}
double ofPositive(float t) { return ofPositive(broadcast(double(t)))[0]; }

long double ofPositive(double t) {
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
struct TGamma : OneByOne<V> {
  using T = typename Lanes<V>::Element;
  static constexpr char name[] = "TGamma";
  static constexpr X87 x87 = X87::precision64;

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
    if (size <= Range<T>::tiny || x >= Range<T>::overflow) {
      y = std::copysign(opaque(Limits::max()) * 2, x);
      return overflow;
    }
    const bool negative = x < 0 && std::fmod(whole, T(2)) == 0;
    if (x < Range<T>::vanishing) {
      y = opaque(Limits::min()) * (negative ? -Limits::min() : Limits::min());
      return isFloat<V> ? underflow : noError;
    }
    Wide result = ofPositive(size);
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

struct TGammaFloat : TGamma<F32> {
  static I32 eval(F32 x, F32& y) {
    const F32 t = min(max(x, constant<0x1p-126f>), constant<Range<float>::overflow - 0x1p-18f>);
    y = narrow(ofPositive(widenLow(t)), ofPositive(widenHigh(t)));
    return outsidePositive(x, 0x1p-126f, Range<float>::overflow);
  }
};

}  // namespace

ARQ_EXPORT(s, TGamma, TGammaFloat, TGammaFloat, TGammaFloat, 90.504f, 90.504f, 90.504f)
ARQ_EXPORT(d, TGamma, TGamma<F64>, TGamma<F64>, TGamma<F64>, 251.017f, 251.017f, 251.017f)

}  // namespace vecmath
