// Powers of two, which all exponentials are made of: 2^(k/N) for an integer k.
#pragma once
#include <bit>
#include <limits>

#include "tables/explog.hpp"
#include "vecmath/frame/kernel.hpp"
#include "vecmath/parts/exact.hpp"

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

// 2^(k/N), with an error of half a unit. Here all of k is added, its row j included, which reaches into the
// fraction: the numbers in this column have their j subtracted there beforehand.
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

// 2^scale e^x, right to the digits of T: for doubles from two parts, the lower one small
template <class T, int scale = 0>
F64 exponential(Pair<F64> x) {
  const F64 shift = constant<shifter<double>>;
  const auto scaled = [](F64 shifted, int N) {
    if constexpr (scale != 0) shifted += double(scale * N);
    return shifted;
  };
  if constexpr (sizeof(T) == 4) {
    const F64 all = sum(x), shifted = all * constant<184.6649652337873> + shift;
    const F64 r = all - (shifted - shift) * constant<0.005415212348124571>;
    return power<exp2By128Nearest>(scaled(shifted, 128)) * horner<1.0, 1.0, 1 / 2.0, 1 / 6.0>(r);
  } else {
    const F64 shifted = x.high * constant<92.33248261689366> + shift, steps = shifted - shift;
    const F64 most = x.high - steps * constant<0.010830424696223417>;
    const F64 r = (most - steps * constant<2.572804622327669e-14>)+x.low;
    return power<exp2By64>(scaled(shifted, 64),
                           r + r * r * horner<1 / 2.0, 1 / 6.0, 1 / 24.0, 1 / 120.0, 1 / 720.0>(r));
  }
}

}  // namespace explog

}  // namespace vecmath
