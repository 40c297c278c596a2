#include "vecmath/parts/hypot.hpp"

#include "vecmath/parts/pair.hpp"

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
  const Pair a = halves(larger), b = close ? halves(smaller) : Pair{0, smaller};
  const double high = a.head * a.head + b.head * b.head;
  const double low = (a.tail * (larger + a.head) + smaller * b.tail) + b.head * b.tail;
  const double root = sqrt(F64{high + low})[0];
  const Pair s = halves(root);
  const double error = (((high - s.head * s.head) - 2 * s.head * s.tail) - s.tail * s.tail) + low;
  r = (root + error * (0.5 / root)) / scale;
  return 0;
}

}  // namespace vecmath
