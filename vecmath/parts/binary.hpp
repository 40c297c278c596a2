// Single numbers taken apart, for the routines that see to special arguments.
#pragma once
#include <limits>

#include "common/bits.hpp"
#include "vecmath/parts/exact.hpp"

namespace vecmath {

// As it stands in a number: the exponent of a normal one is so much larger, and 0 is for subnormal ones.
template <class T>
constexpr int exponentBias = std::numeric_limits<T>::max_exponent - 1;
template <class T>
constexpr int fractionDigits = std::numeric_limits<T>::digits - 1;

template <class T>
int exponentField(T x) {
  return bits(x) >> fractionDigits<T> & (2 * exponentBias<T> + 1);
}
template <class T>
T withExponentField(T x, int field) {
  constexpr Bits<T> mask = Bits<T>{2 * exponentBias<T> + 1} << fractionDigits<T>;
  return std::bit_cast<T>((bits(x) & ~mask) | Bits<T>(field) << fractionDigits<T>);
}
template <class T>
T powerOfTwo(int exponent) {
  return withExponentField(T{0}, exponent + exponentBias<T>);
}

// A normal positive number, 2^exponent significand with the significand in [1, 2)
struct Binary {
  double significand;
  int exponent;
  explicit Binary(double x)
      : significand(withExponentField(x, exponentBias<double>)),
        exponent(exponentField(x) - exponentBias<double>) {}
  // The 32nd of [1, 2) where the significand lies
  int interval() const { return bits(significand) >> 47 & 31; }
  // The number of 32nds nearest to significand - 1, with which the sum ends
  int nearest32nd() const { return bits(significand + (0x1p47 + 1)) & 63; }
};

}  // namespace vecmath
