// Single numbers taken apart, for the routines that see to special arguments.
#pragma once
#include <bit>
#include <cstdint>

namespace vecmath {

inline double powerOf2(int k) { return std::bit_cast<double>(static_cast<std::uint64_t>(1023 + k) << 52); }

// A normal positive number, 2^exponent significand with the significand in [1, 2)
struct Binary {
  double significand;
  int exponent;
  explicit Binary(double x) {
    const std::uint64_t bits = std::bit_cast<std::uint64_t>(x);
    exponent = static_cast<int>(bits >> 52) - 1023;
    significand = std::bit_cast<double>((bits << 12 >> 12) | 0x3FF0000000000000);
  }
  // The 32nd of [1, 2) where the significand lies
  int interval() const { return std::bit_cast<std::uint64_t>(significand) >> 47 & 31; }
  // The number of 32nds nearest to significand - 1, with which the sum ends
  int nearest32nd() const { return std::bit_cast<std::uint64_t>(significand + (0x1p47 + 1)) & 63; }
};

struct Parts {
  double high, low;
};
// The leading digits of x and the others; a splitter near 2^k takes k digits off.
inline Parts split(double x, double splitter) {
  const double scaled = x * splitter, high = scaled - (scaled - x);
  return {high, x - high};
}
// a + b and what its rounding lost
inline Parts add(double a, double b) {
  const double sum = a + b, other = a - sum;
  return {sum, (other + b) + (a - (sum + other))};
}

}  // namespace vecmath
