#include "vecmath/parts/hypot.hpp"

#include "vecmath/parts/binary.hpp"

namespace vecmath {

int hypotSpecial(double x, double y, double& r) {
  if (std::isinf(x) || std::isinf(y)) {
    r = INFINITY;
    return 0;
  }
  x = std::fabs(x), y = std::fabs(y);
  if (!(x + y > 0)) {  // zeros and NaNs
    r = x + y;
    return 0;
  }
  // Squares from scaled numbers, their sum in two parts as on the vectors, and one correction of the root.
  // Numbers that need no scaling are large enough for the low part to be a normal number, or it would be lost
  // where subnormal numbers count as zeros.
  const double largest = x > y ? x : y, least = x > y ? y : x;
  const double scale = largest > 0x1p500 ? 0x1p-600 : largest < 0x1p-400 ? 0x1p700 : 1;
  const double larger = largest * scale, smaller = least * scale;
  const bool close = exponentField(larger) - exponentField(smaller) <= 6;
  const Pair a = split(larger), b = close ? split(smaller) : Pair<double>{0, smaller};
  const double high = a.high * a.high + b.high * b.high;
  const double low = (a.low * (larger + a.high) + smaller * b.low) + b.high * b.low;
  const double root = sqrt(F64{high + low})[0];
  const Pair s = split(root);
  const double error = (((high - s.high * s.high) - 2 * s.high * s.low) - s.low * s.low) + low;
  r = (root + error * (0.5 / root)) / scale;
  return 0;
}

}  // namespace vecmath
