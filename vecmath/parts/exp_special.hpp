// The exponentials at the ends of their range, where results overflow, are subnormal, or vanish.
#pragma once
#include <bit>
#include <cmath>
#include <limits>

#include "common/bits.hpp"
#include "vecmath/parts/exp_parts.hpp"

namespace vecmath {

namespace explog {

// value 2^k. It is rounded once at most, since the first half of the factor leaves it a normal number.
inline double scaled(double value, int k) {
  const auto power = [](int n) { return std::bit_cast<double>(std::uint64_t(n + 1023) << 52); };
  return value * power(k / 2) * power(k - k / 2);
}
// (A product of floats that is subnormal takes far longer than to narrow one.)
inline float scaled(float value, int k) { return static_cast<float>(scaled(double(value), k)); }

// 2^exponent (high + rest), a power to more digits than a double has.
struct Power {
  double high, rest;
  int exponent;

  // A subnormal result has few digits. Lest they be rounded from a sum that was rounded before, the sum
  // is kept as 20 digits and what is left. (The last of these results have fewer digits than that.)
  double rounded(bool subnormal = false) const {
    const double sum = high + rest;
    if (!subnormal || exponent <= -1033) return scaled(sum, exponent);
    const double lost = (high - sum) + rest, split = sum * 0x1.8p32, head = (sum + split) - split;
    return scaled(head, exponent) + scaled(lost + (sum - head), exponent);
  }
};

// The last arguments, going outwards, whose results are finite, normal, and not zero.
template <class T>
struct Last {
  T finite, normal, nonzero;
};

template <class T>
constexpr Last<T> lastExp;
template <>
inline constexpr Last<float> lastExp<float> = {88.72283f, -87.33654f, -103.97208f};
template <>
inline constexpr Last<double> lastExp<double> = {709.782712893384, -708.3964185322641, -745.1332191019411};

// e^x to more digits than a double has, to its last digit, and to nearly the last of a float
inline Power expPower(double x) {
  const double shifted = x * 92.33248261689366 + shifter<double>, steps = shifted - shifter<double>;
  const int k = static_cast<int>(std::bit_cast<std::int64_t>(shifted));
  const double r = (x - steps * 0.010830424696223417) - steps * 2.572804622327669e-14;
  const double p =
      horner(r, 0.5, 0.1666666666665788, 0.04166666666677052, 0.008333341995140497, 0.0013888870459233254);
  const auto& [high, relativeRest] = exp2By64Relative[k & 63];
  return {high, (p * r * r + r + relativeRest) * high, k >> 6};
}
inline double expDouble(double x) { return expPower(x).rounded(x < lastExp<double>.normal); }
inline float expFloat(float x) {
  const float shifted = x * 1.442695f + shifter<float>, n = shifted - shifter<float>;
  const float r = (x - n * 0.69314575f) - n * 1.4286068e-6f;
  const float p = horner(r, 1.0000001f, 1.0000001f, 0.4999887f, 0.16666326f, 0.041917525f, 0.0083811125f);
  return scaled(p, static_cast<int>(n));
}

// The base of exponentials: infinite arguments and NaNs are seen to on the vectors. The masked elements of a
// softmax are such, and often fill the end of a row.
template <class V>
struct Exponential : Kernel {
  static constexpr bool dropsExceptions = true;
  static constexpr auto infinity = std::numeric_limits<typename Lanes<V>::Element>::infinity();
  static constexpr auto vanishesAt = -infinity;
  static Integers<V> again(V x, V& y) {
    const Integers<V> endless = (Integers<V>)abs(x) >= (Integers<V>)constant<infinity>;
    const Integers<V> vanishes = (Integers<V>)x == (Integers<V>)constant<vanishesAt>;
    const V root = masked(endless & ~vanishes, x);
    y = root * root;
    return ~endless;
  }
};

// The special routine of an exponential; evaluate(x) gives the results between the ends.
template <class T>
int atTheEnds(T x, T& y, Last<T> last, auto evaluate) {
  if (std::isnan(x) || std::isinf(x)) {
    y = x == -INFINITY ? 0 : x * x;  // a signalling NaN comes out quiet
    return noError;
  }
  if (x > last.finite) {
    y = opaque(std::numeric_limits<T>::max()) * std::numeric_limits<T>::max();
    return overflow;
  }
  if (x < last.nonzero) {
    y = static_cast<float>(opaque(0x1p-300));  // a product that vanishes takes far longer
    return underflow;
  }
  y = static_cast<T>(evaluate(x));
  return x < last.normal ? underflow : noError;
}

}  // namespace explog

}  // namespace vecmath
