// Gamma(x), within 0.51 ulp. Around every fourth integer a polynomial gives it, and products lead there:
//
//   Gamma(t) = (t - 1) ... (t - m) Gamma(t - m),   Gamma(-t) = -pi / (t sin(pi t) Gamma(t))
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
  static constexpr auto& rows = gammaFloat;
  static constexpr auto& sine = sineFloat;
  static constexpr float overflow = 35.0401f, vanishing = -43, tiny = 0x1p-128f;
};
template <>
struct Range<double> {
  using Wide = long double;
  static constexpr auto& rows = gammaDouble;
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

// For 0 < t
template <class T>
typename Range<T>::Wide ofPositive(T t) {
  using Wide = typename Range<T>::Wide;
  Wide x = t, factor = 1;
  if (t < 2.5f) {
    for (; x < 2.5f; x += 1) factor *= x;
    return polynomial(x - 3, Range<T>::rows[0]) / factor;
  }
  const int n = static_cast<int>(t + T(0.5)), row = (n - 3) / 4, steps = (n - 3) % 4;
  for (int i = 0; i < steps; ++i) factor *= x -= 1;
  return polynomial(x - (4 * row + 3), Range<T>::rows[row]) * factor;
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

}  // namespace

ARQ_EXPORT_ALL(TGamma, 90.504f, 251.017f)

}  // namespace vecmath
