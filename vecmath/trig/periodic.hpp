// What the kernels of sine, cosine and tangent share.
//
// Each has a quick path for ordinary arguments, which subtracts a multiple of pi in a few parts, and a
// path for arguments beyond its reach, on turn.hpp. Only infinities and NaNs are special.
#pragma once
#include <cmath>
#include <limits>

#include "vecmath/dispatch.hpp"
#include "vecmath/trig/circle.hpp"

struct Periodic : Kernel {
  template <class T>
  static int special(T x, T& y) {
    const bool infinite = std::isinf(x);
    y = infinite ? x * 0 : x * x;
    return infinite ? outsideDomain : noError;
  }
  template <class T>
  static int special(T x, T& y, T& z) {
    const int status = special(x, y);
    z = y;
    return status;
  }
};

// Adding it to a number of moderate size leaves the nearest integer in the lowest bits.
template <class T>
constexpr T shifter = T(3ull << (std::numeric_limits<T>::digits - 2));

// (-1)^n y, where `shifted` is n + shifter
inline F32 alternate(F32 y, F32 shifted) { return (F32)((I32)y ^ (I32)shifted << 31); }
inline F64 alternate(F64 y, F64 shifted) { return (F64)((I64)y ^ (I64)shifted << 63); }

// x - n (part + part + ...). All products but the last are exact, and so is the first difference.
template <class V, class... T>
V withoutMultiple(V x, V n, T... part) {
  ((x = x - n * part), ...);
  return x;
}

// The point of the circle nearest to an argument up to circleReach in magnitude. The multiple of its first
// part of pi/256 is just exact up to there.
constexpr double circleReach = 0x1.000000e4db24cp16;
inline Turn<F64> reduceToCircle(F64 x) {
  const F64 shifted = x * 0x1.45f306dc9c883p6 + shifter<double>, n = shifted - shifter<double>;
  const F64 a = x - n * 0x1.921fb544p-7, product = n * 0x1.0b4611a6p-41, rest = a - product;
  return {(I64)shifted & 511, rest, ((a - rest) - product) - n * 0x1.3198a2e037073p-76};
}

// Sine and cosine of arguments of any size. Never inlined: the registers belong to the quick path.
template <class V>
[[gnu::noinline]] V sineOfLarge(V x) {
  const auto [point, rest, restLow] = reduceTurn(x);
  return flipSign(sineNear<Sum::single>(point, rest, restLow), x);
}
template <class V>
[[gnu::noinline]] V cosineOfLarge(V x) {
  const auto [point, rest, restLow] = reduceTurn(x);
  return cosineNear<Sum::single>(point, rest, restLow);
}

// Replaces the results of arguments beyond `reach`, and returns the lanes that are still open: infinities
// and NaNs. The comparison raises the invalid flag for every NaN.
template <class V, class F>
Integers<V> replaceLarge(V x, typename Lanes<V>::Element reach, V& y, F large) {
  const Integers<V> within = abs(x) <= reach;
  if (__builtin_expect(signs(within) == (1u << Lanes<V>::count) - 1, 1)) return Integers<V>{};
  y = select(within, y, large(x));
  return ~(abs(x) <= std::numeric_limits<typename Lanes<V>::Element>::max());
}
