// Powers of two, which all exponentials are made of: 2^(k/N) for an integer k.
#pragma once
#include <bit>
#include <limits>

#include "tables/explog.hpp"
#include "vecmath/frame/kernel.hpp"

namespace vecmath {

namespace explog {

// Adding one of these leaves the nearest integer in the lowest bits.
template <class T>
constexpr T shifter = T(1.5) / std::numeric_limits<T>::epsilon();

// In what follows k stands in the lowest bits of `shifted`. A table gives 2^(k/N) for 0 <= k < N, and the
// multiples of N are added to an exponent: each result must be a normal number.
template <class V, int N>
constexpr int exponentPlace = std::numeric_limits<typename Lanes<V>::Element>::digits - 1 -
                              std::countr_zero(unsigned{N});

// 2^(k/N), with an error of half a unit. Row j of this column is short of j in the place where k is added.
template <const auto& column, class V>
V power(V shifted) {
  constexpr int N = rowsOf<column>;
  const Unsigned<V> k = (Unsigned<V>)shifted;
  return (V)((Unsigned<V>)lookup<column>((Integers<V>)(k & (N - 1))) + (k << exponentPlace<V, N>));
}
// 2^(k/N) in two parts
template <const auto& rows, class V>
void power(V shifted, V& high, V& low) {
  constexpr int N = rowsOf<rows>;
  const Unsigned<V> k = (Unsigned<V>)shifted, exponent = (k & -N) << exponentPlace<V, N>;
  lookup<rows>((Integers<V>)(k & (N - 1)), high, low);
  high = (V)((Unsigned<V>)high + exponent);
  low *= (V)((Unsigned<V>)(V{} + 1) + exponent);
}
// 2^(k/N) (1 + p)
template <const auto& rows, class V>
V power(V shifted, V p) {
  constexpr int N = rowsOf<rows>;
  const Unsigned<V> k = (Unsigned<V>)shifted;
  V high, low;
  lookup<rows>((Integers<V>)(k & (N - 1)), high, low);
  return (V)((Unsigned<V>)(high + (high * p + low)) + ((k & -N) << exponentPlace<V, N>));
}

}  // namespace explog

}  // namespace vecmath
