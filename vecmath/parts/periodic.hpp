// What the kernels of sine, cosine and tangent share.
//
// Each has a quick path for ordinary arguments, which subtracts a multiple of pi in a few parts, and a
// path for arguments beyond its reach, on turn.hpp. Only infinities and NaNs are special.
#pragma once
#include <array>
#include <cmath>
#include <limits>

#include "vecmath/frame/dispatch.hpp"
#include "vecmath/parts/turn.hpp"

namespace vecmath {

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

template <class V>
struct SinCos {
  V sine, cosine;
};
using ::select;
template <class V>
SinCos<V> select(Integers<V> mask, const SinCos<V>& a, const SinCos<V>& b) {
  return {select(mask, a.sine, b.sine), select(mask, a.cosine, b.cosine)};
}

// A kernel K with two paths: `quick` serves arguments up to `reach` in magnitude, `large` all others. Its own
// `aside` may mark further lanes for `special`, whatever their path.
template <class K, class V, class Result = V>
struct TwoPaths : Periodic {
  using Argument = V;
  static Integers<V> aside(V) { return Integers<V>{}; }

  static Integers<V> eval(V x, V& y) requires std::is_same_v<Result, V> {
    Integers<V> special = K::aside(x);
    y = evaluate(x, special);
    return special;
  }
  static Integers<V> eval(V x, V& sine, V& cosine) requires std::is_same_v<Result, SinCos<V>> {
    Integers<V> special = K::aside(x);
    const SinCos<V> both = evaluate(x, special);
    sine = both.sine;
    cosine = both.cosine;
    return special;
  }

  // Large arguments mostly come together. Their path is one long chain of steps, so that those of several
  // vectors side by side take less time than one by one, but for a single vector with some among others.
  template <class Vector, int n>
  static unsigned evalAbreast(Vector (&v)[n]) {
    return [&]<int... j>(std::integer_sequence<int, j...>) {
      if (ordinary(v[j].x[0]...)) [[likely]] {
        (put(K::quick(v[j].x[0]), v[j].y), ...);
        return (signs(K::aside(v[j].x[0])) | ...);
      }
      if (n > 1 && (!ordinary(v[j].x[0]) + ...) == 1) {
        Integers<V> special[] = {K::aside(v[j].x[0])...};
        (put(evaluate(v[j].x[0], special[j]), v[j].y), ...);
        return (signs(special[j]) | ...);
      }
      const Results<n> r = beyondReach(Arguments<n>{v[j].x[0]...});
      (put(r[j], v[j].y), ...);
      return (signs(infinite(v[j].x[0]) | K::aside(v[j].x[0])) | ...);
    }
    (std::make_integer_sequence<int, n>{});
  }

 private:
  using T = typename Lanes<V>::Element;
  template <int n>
  using Arguments = std::array<V, n>;
  template <int n>
  using Results = std::array<Result, n>;

  // The comparison raises the invalid flag for every NaN.
  static Integers<V> within(V x) { return abs(x) <= constant<K::reach>; }
  // Whether all lanes of some vectors are. The bits of magnitudes are ordered like the numbers. Of doubles
  // the upper halves are compared, and those close to the limit count as beyond.
  static bool ordinary(V first, auto... more) {
    I32 largest = (I32)abs(first);
    ((largest = max(largest, (I32)abs(more))), ...);
    constexpr auto limit = bits(K::reach);
    if constexpr (isFloat<V>)
      return signs(largest > std::int32_t(limit)) == 0;
    else
      return signs((I64)(largest >= std::int32_t(limit >> 32))) == 0;
  }
  static Integers<V> far(V x) {
    using Integer = std::make_signed_t<Bits<T>>;
    constexpr Integer least = bits(K::reach), infinity = bits(std::numeric_limits<T>::infinity());
    const auto size = (Integers<V>)abs(x);
    return (size > least) & (size < infinity);
  }
  static Integers<V> infinite(V x) { return abs(x) == constant<std::numeric_limits<T>::infinity()>; }

  // Of NaNs, which come out quiet
  static Result quiet(V x) {
    if constexpr (std::is_same_v<Result, V>)
      return x + x;
    else
      return {x + x, x + x};
  }

  static void put(V r, V (&y)[1]) { y[0] = r; }
  static void put(const SinCos<V>& r, V (&y)[2]) {
    y[0] = r.sine;
    y[1] = r.cosine;
  }
  static void put(const SinCos<V>& r, ComplexVector<V> (&z)[1]) { z[0] = {r.cosine, r.sine}; }

  static Result evaluate(V x, Integers<V>& special) {
    if (ordinary(x)) [[likely]]
      return K::quick(x);
    special |= infinite(x);
    return beyondReach(Arguments<1>{x})[0];
  }
  // A function of its own: the quick path needs the registers.
  template <std::size_t n>
  [[gnu::noinline, gnu::flatten]] static std::array<Result, n> beyondReach(std::array<V, n> x) {
    return [&]<int... j>(std::integer_sequence<int, j...>) {
      // Lanes that don't need a path are 0 there: it would overflow on them, or raise flags that depend on
      // their neighbours.
      const auto quick = [](V x) { return K::quick(masked(within(x), x)); };
      const auto orNaN = [](V x, const Result& y) { return select(x != x, quiet(masked(x != x, x)), y); };
      if ((signs(far(x[j])) | ...) == 0) return std::array<Result, n>{orNaN(x[j], quick(x[j]))...};
      std::array<Result, n> y{K::large(masked(far(x[j]), x[j]))...};
      if ((signs(within(x[j]) | (x[j] != x[j])) | ...) != 0)
        ((y[j] = orNaN(x[j], select(within(x[j]), quick(x[j]), y[j]))), ...);
      return y;
    }
    (std::make_integer_sequence<int, n>{});
  }
};

// An integer n, as a number and in the lowest bits of another one
template <class V>
struct Whole {
  V n, bits;
};
template <class V>
constexpr std::int64_t wholeShifter = 3LL << (allDigits<V> - 2);  // its last digit is worth 1
template <class V>
Whole<V> nearest(V x) {
  using T = typename Lanes<V>::Element;
  const V bits = x + constant<T(wholeShifter<V>)>;
  return {bits - constant<T(wholeShifter<V>)>, bits};
}
// n - 1/2. Wide vectors subtract shifter + 1/2 from `bits` in one step: no number holds that sum, but it is
// the product of two.
template <class V>
V lessHalf(const Whole<V>& n) {
  using T = typename Lanes<V>::Element;
#if VECTOR_BYTES == 16
  return n.n - constant<T(0.5)>;
#else
  constexpr int factor = isFloat<V> ? 5 : 7;
  static_assert((2 * wholeShifter<V> + 1) % factor == 0);
  return lessExact(n.bits, constant<T((2 * wholeShifter<V> + 1) / factor)>, constant<T(factor / 2.0)>);
#endif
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
template <auto part, auto... more, class V>
V withoutMultiple(V x, V n) {
  if constexpr (sizeof...(more) == 0)
    return x - n * constant<part>;
  else
    return withoutMultiple<more...>(lessExact(x, n, constant<part>), n);
}

// The same where n is the integer nearest to x / (part + ...). Then the second difference is exact as well,
// and wide vectors subtract the first two parts in one step: no digit of their sum is lost.
template <auto first, auto second, auto... more, class V>
V withoutNearest(V x, V n) {
#if VECTOR_BYTES == 16
  return withoutMultiple<first, second, more...>(x, n);
#else
  return withoutMultiple<first + second, more...>(x, n);
#endif
}

// The point of the circle nearest to an argument up to circleReach in magnitude. The multiple of the first
// part of pi/256 is just exact up to there. That of the second is not: no width may fuse it.
constexpr double circleReach = 0x1.000000e4db24cp16;
inline Turn<F64> reduceToCircle(F64 x) {
  const auto [n, bits] = nearest(x * constant<0x1.45f306dc9c883p6>);
  const F64 a = lessExact(x, n, constant<0x1.921fb544p-7>), second = n * constant<0x1.0b4611a6p-41>;
  const F64 rest = a - second;
  return {(I64)bits & 511, rest, ((a - rest) - second) - n * constant<0x1.3198a2e037073p-76>};
}

// sin r for |r| <= pi/2, good for a float
inline F64 sineForFloat(F64 r) {
  const F64 z = r * r;
  const F64 p =
      horner<-0x1.55554bc836587p-3, 0x1.110ed3804ca96p-7, -0x1.9f6ffeea73463p-13, 0x1.5dbdf0e4c7deep-19>(z);
  return r + (z * p) * r;
}

}  // namespace vecmath
