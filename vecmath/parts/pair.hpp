// Numbers as sums of two doubles, for scalar code that needs more than 53 digits.
#pragma once
#include <bit>
#include <cstdint>

namespace vecmath {

struct Pair {
  double head, tail;
};
// a + b, exact
inline Pair add(double a, double b) {
  const double sum = a + b, share = sum - a;
  return {sum, (a - (sum - share)) + (b - share)};
}
// v in parts of 26 digits, so that products of parts are exact
inline Pair halves(double v) {
  const double shifted = v * 0x1.0000002p27, head = shifted - (shifted - v);
  return {head, v - head};
}

// The exponent field of v >= 0
inline int exponentField(double v) { return static_cast<int>(std::bit_cast<std::int64_t>(v) >> 52); }

}  // namespace vecmath
