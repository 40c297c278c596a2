// With q = y / |x| and c the middle of the half binade of q,
//
//   atan q = atan c + atan t,   t = (y - c |x|) / (|x| + c y),   |t| < 1/8,
//
// in sums of two doubles. For q < 1/8 c is 0.
#include "vecmath/parts/atan2.hpp"

#include <algorithm>

#include "tables/twoarg.hpp"
#include "vecmath/parts/binary.hpp"

namespace vecmath {

namespace {

constexpr Pair pi = {0x1.921fb54442d18p1, 0x1.1a62633145c07p-53};

// a + c b, with a head of 26 digits; c has three digits
Pair<double> addMultiple(double a, double c, double b) {
  const Pair parts = split(b), product = add(parts.high * c, parts.low * c), sum = add(a, product.high);
  const Pair result = split(sum.high);
  return {result.high, (sum.low + product.low) + result.low};
}
Pair<double> divide(Pair<double> a, Pair<double> b) {
  const double inverse = split(1 / b.high).high;
  const double error = (1 - b.high * inverse) - b.low * inverse, rest = ((error + 1) * error) * inverse;
  const double high = inverse * a.high, low = (a.high * rest + rest * a.low) + a.low * inverse;
  const double quotient = high + low;
  return {quotient, (high - quotient) + low};
}
// node + atan t
Pair<double> addArctangent(const double (&node)[2], Pair<double> t) {
  const double s = t.high * t.high;
  const double p =
      s * horner(s, -0x1.5555555555555p-2, 0x1.99999999991bbp-3, -0x1.2492492382a27p-3, 0x1.c71c6f9b157d3p-4,
                 -0x1.745be69cca475p-4, 0x1.3ab7c1048afd1p-4, -0x1.029bd34239994p-4);
  const Pair u = split(t.high), factor = split(p);
  const double tail = t.low + u.low;
  const Pair sum = add(u.high, factor.high * u.high), angle = add(node[0], sum.high);
  const double product = (factor.high * tail + factor.low * tail) + factor.low * u.high;
  return {angle.high, (((tail + sum.low) + product) + angle.low) + node[1]};
}

// The power of two that brings v > 0 close to 1
double scaleOf(double v) {
  return std::bit_cast<double>((2046ll - std::clamp(exponentField(v), 1, 2045)) << 52);
}

double byPi(Pair<double> v) {
  constexpr double high = 0x1.45f307p-2, low = -0x1.1b1bbead603d9p-29;  // 1/pi
  const Pair head = split(v.high);
  const double tail = v.low + head.low;
  return ((low * tail + low * head.high) + high * tail) + high * head.high;
}

}  // namespace

Pair<double> angleOf(double y, double x) {
  if (std::isinf(x) && std::isinf(y)) return angleOf(1, std::copysign(1, x));
  const bool left = std::signbit(x);
  const double width = std::fabs(x);
  const int gap = exponentField(y) - exponentField(width);
  if (y == 0 || std::isinf(x) || gap <= -54) {
    if (left) return pi;
    return {y == 0 ? 0 : y / width, 0};
  }
  if (x == 0 || std::isinf(y) || gap >= 54) return {pi.high / 2, pi.low / 2 - x / y};

  const double ratio = y / width;
  const std::int64_t upper = std::bit_cast<std::int64_t>(ratio) >> 32;
  const int row = ratio < 0.125 ? 0 : std::min(114, static_cast<int>((upper - 0x3FC00000) >> 19) + 1);
  const double c = row == 0 ? 0 : std::bit_cast<double>((0x40000 + (upper & ~0x7FFFFll)) << 32);
  const double scale = scaleOf(y), height = y * scale;
  const Pair t = divide(addMultiple(height, -c, width * scale), addMultiple(width * scale, c, height));
  const Pair angle = addArctangent(atanNodes[row], t);
  if (!left) return angle;
  const Pair rest = add(pi.high, -angle.high);
  return {rest.high, (pi.low + rest.low) - angle.low};
}

double halfTurnsOf(double y, double x) {
  // A tiny angle is a quotient, and its digits must not vanish before the last step.
  if (y != 0 && x > 0 && !std::isinf(x) && exponentField(y) - exponentField(x) <= -54)
    return byPi(divide(split(y * scaleOf(y)), split(x * scaleOf(x)))) * (scaleOf(x) / scaleOf(y));
  return byPi(angleOf(y, x));
}

}  // namespace vecmath
