// What the kernels of sine, cosine and tangent share.
//
// Each has a quick path for ordinary arguments, which subtracts a multiple of pi in a few parts, and a
// path for arguments beyond its reach, on turn.hpp. Only infinities and NaNs are special.
#pragma once
#include <cmath>
#include <limits>

#include "vecmath/dispatch.hpp"
#include "vecmath/trig/turn.hpp"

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

// The results of functions with two
template <class V>
struct Both {
  V sine, cosine;
};
template <class V>
Both<V> select(Integers<V> mask, const Both<V>& a, const Both<V>& b) {
  return {select(mask, a.sine, b.sine), select(mask, a.cosine, b.cosine)};
}

// A kernel K with two paths: `quick` serves arguments up to `reach` in magnitude, `large` all others.
template <class K, class V, class Result = V>
struct TwoPaths : Periodic {
  static Integers<V> eval(V x, V& y) requires std::is_same_v<Result, V> {
    Integers<V> open{};
    y = evaluate(x, open);
    return open;
  }
  static Integers<V> eval(V x, V& sine, V& cosine) requires std::is_same_v<Result, Both<V>> {
    Integers<V> open{};
    const Both<V> both = evaluate(x, open);
    sine = both.sine;
    cosine = both.cosine;
    return open;
  }

 private:
  using T = typename Lanes<V>::Element;
  // Only infinities and NaNs are left open. The first comparison raises the invalid flag for every NaN.
  static Result evaluate(V x, Integers<V>& open) {
    const Integers<V> within = abs(x) <= constant<K::reach>;
    if (__builtin_expect(signs(within) == (1u << Lanes<V>::count) - 1, 1)) return K::quick(x);
    open = ~(abs(x) <= constant<std::numeric_limits<T>::max()>);
    return beyondReach(x, within);
  }
  // Never inlined: the registers belong to the quick path.
  [[gnu::noinline, gnu::flatten]] static Result beyondReach(V x, Integers<V> within) {
    const Result y = K::large(x);
    return signs(within) == 0 ? y : select(within, K::quick(x), y);
  }
};

// An integer n, as a number and in the lowest bits of another one
template <class V>
struct Whole {
  V n, bits;
};
template <class V>
Whole<V> nearest(V x) {
  using T = typename Lanes<V>::Element;
  constexpr T shifter = 3ull << (std::numeric_limits<T>::digits - 2);  // its last digit is worth 1
  const V bits = x + constant<shifter>;
  return {bits - constant<shifter>, bits};
}
// The sign bit is set where n is odd.
inline I32 odd(const Whole<F32>& n) { return (I32)n.bits << 31; }
inline I64 odd(const Whole<F64>& n) { return (I64)n.bits << 63; }
// (-1)^n x
template <class V>
V alternate(V x, const Whole<V>& n) {
  return (V)((Integers<V>)x ^ odd(n));
}

template <class V>
V timesInversePi(V x) {
  return x * constant<typename Lanes<V>::Element(0x1.45f306dc9c883p-2)>;
}

// x - n (part + part + ...). All products but the last are exact, and so is the first difference.
template <auto... part, class V>
V withoutMultiple(V x, V n) {
  ((x = x - n * constant<part>), ...);
  return x;
}

// The point of the circle nearest to an argument up to circleReach in magnitude. The multiple of the first
// part of pi/256 is just exact up to there.
constexpr double circleReach = 0x1.000000e4db24cp16;
inline Turn<F64> reduceToCircle(F64 x) {
  const auto [n, bits] = nearest(x * constant<0x1.45f306dc9c883p6>);
  const F64 a = x - n * constant<0x1.921fb544p-7>, product = n * constant<0x1.0b4611a6p-41>;
  const F64 rest = a - product;
  return {(I64)bits & 511, rest, ((a - rest) - product) - n * constant<0x1.3198a2e037073p-76>};
}

// sin r for |r| <= pi/2, good for a float
inline F64 sineForFloat(F64 r) {
  const F64 z = r * r;
  const F64 p =
      horner<-0x1.55554bc836587p-3, 0x1.110ed3804ca96p-7, -0x1.9f6ffeea73463p-13, 0x1.5dbdf0e4c7deep-19>(z);
  return r + (z * p) * r;
}
