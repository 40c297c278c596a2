// The frame of elementary functions. A function F is computed from two vectors of doubles, by
//
//   F::of<N>(z)    with numbers N: long ones for doubles, plain ones for floats
//   F::single      for the lanes that vectors leave aside, in extended precision
//
// It may bring
//
//   reach           the magnitudes that its parts must stay below, or be left aside
//   pole(x, y)      marks further lanes to leave aside
//   serves(x, y)    marks lanes among those left aside that vectors can compute all the same, by
//   anySize(z)      or else by F::of with scaled numbers
//   sseOfFloats     the control state for floats
//   name            with which it reports an infinite part, where all parts given were finite and not zero
#pragma once
#include "vecmath/complex/polar.hpp"
#include "vecmath/complex/products.hpp"
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/scalar/complex.hpp"

namespace vecmath {

struct Reach {
  double re, im, least = 0x1p-400;
};
// Marks the lanes that vectors leave aside at first: infinities, NaNs, and doubles that are so small or large
// that squares of their lower digits would leave the range. Zeros are common, and stay.
inline I32 aside(const C32& z, Reach reach = {INFINITY, INFINITY}) {
  return outside(z.re, 0, reach.re) | outside(z.im, 0, reach.im);
}
inline I64 aside(const C64& z, Reach reach = {0x1p200, 0x1p200}) {
  const auto marked = [=](F64 x, double most) { return outside(x, reach.least, most) & (x != 0); };
  return marked(z.re, reach.re) | marked(z.im, reach.im);
}

template <class V>
Integers<V> isInfinite(V x) {
  return abs(x) == constant<std::numeric_limits<typename Lanes<V>::Element>::infinity()>;
}
template <class V>
Integers<V> areFinite(V x, V y) {
  return ~(isInfinite(x) | isInfinite(y) | unordered(x, y));
}

// Marks finite numbers. Zeros stand for lanes that are served already.
template <class V>
Integers<V> isToServe(V x, V y) {
  return areFinite(x, y) & ((x != 0) | (y != 0));
}

// f of both halves of a vector of floats, in doubles
inline C32 byHalves(auto f, const auto&... z) {
  const C64 low = f(C64{widenLow(z.re), widenLow(z.im)}...),
            high = f(C64{widenHigh(z.re), widenHigh(z.im)}...);
  return {narrow(low.re, high.re), narrow(low.im, high.im)};
}

// What their kernels have in common
template <class V>
struct ElementaryKernel : Kernel {
  using Numbers = ComplexVector<V>;
  using Number = typename Lanes<Numbers>::Element;
  static constexpr X87 x87 = X87::precision64;
  // Floats are rounded as the caller wants, but only once.
  static constexpr Sse sse = isFloat<V> ? Sse::asFound : Sse::noFlush;
  static constexpr bool roundsInSteps = true;
};

// The divisions and roots of doubles wait for each other; functions without them need fewer vectors abreast.
template <class V, class F, int doublesAbreast = 4>
struct Elementary : F, ElementaryKernel<V> {
  using typename ElementaryKernel<V>::Numbers;
  using typename ElementaryKernel<V>::Number;
  static constexpr Sse sse = [] {
    if constexpr (isFloat<V> && requires { F::sseOfFloats; })
      return F::sseOfFloats;
    else
      return ElementaryKernel<V>::sse;
  }();
  static constexpr int abreast = isFloat<V> ? 2 : doublesAbreast;

  static Integers<V> eval(Numbers z, Numbers& r) {
    const Integers<V> left = leftAside(z);
    if (signs(~left) != 0) return left | compute(harmless(z, left), r);
    raise(opaque(constant<1.0>) + constant<0x1p-60>);  // inexact, as what is harmless would be beside others
    return left;
  }
  // Vectors without such lanes, nearly all, need nothing made harmless.
  template <class Vector, int n>
  static unsigned evalAbreast(Vector (&v)[n]) {
    return [&]<int... j>(std::integer_sequence<int, j...>) {
      if (signs((leftAside(v[j].x[0]) | ...)) != 0) [[unlikely]]
        return 1u;
      return signs((compute(v[j].x[0], v[j].y[0]) | ...));
    }
    (std::make_integer_sequence<int, n>{});
  }
  static Integers<V> again(Numbers z, Numbers& r) {
    const Integers<V> missing = areMissing(z.re, z.im);
    const V nan = sum(masked(missing, z.re), masked(missing, z.im));
    r = {nan, nan};
    if constexpr (requires { requires F::realStaysReal; }) r.im = select(z.im == 0, z.im, nan);
    Integers<V> left = ~missing;
    if constexpr (servesMore) {
      const Integers<V> nan = unordered(z.re, z.im);  // comparisons would raise flags for them
      z = masked(~nan, z);
      const Integers<V> served = ~nan & F::serves(z.re, z.im);
      if (signs(served) == 0) return left;
      const auto of = [](const C64& z) {
        if constexpr (requires { F::anySize(z); })
          return F::anySize(z);
        else
          return F::template of<ScaledF64>(z);
      };
      z = masked(served, z);
      if constexpr (isFloat<V>)
        r = select(served, byHalves(of, z), r);
      else
        r = select(served, of(z), r);
      left &= ~served;
      left |= served & areFinite(z.re, z.im) & ~areFinite(r.re, r.im);
    }
    return left;
  }
  static int special(Number given, Number& r) {
    const Number z = asRead(given);
    using T = typename Lanes<V>::Element;
    // An infinite result of finite parts comes from `again`. It is only to be reported, or to raise the flag
    // of a division by zero, which there would also come from lanes beside the elements.
    if (!(isFinite(z) && isInfinite(r))) r = rounded<T>(F::single({z.re, z.im}));
    if constexpr (requires { F::name; }) return overflowStatus<Excuse::zeroToo>(r, given);
    if (isFinite(z) && isInfinite(r)) raise(1 / opaque(T{0}));
    return noError;
  }

 private:
  static constexpr bool servesMore = requires(V x) { F::serves(x, x); };
  // Marks NaNs that decide the whole result: both parts are NaNs, or only the real one where F says that real
  // numbers stay real. Beside an infinite part, and beside a real part of zero unless F says otherwise, some
  // of the result is known in spite of the NaN, and F::single finds out what.
  static Integers<V> areMissing(V x, V y) {
    const Integers<V> nan = unordered(x, y) & ~(isInfinite(x) | isInfinite(y));
    if constexpr (requires { F::zerosAreOrdinary; })
      return nan;
    else
      return nan & (x != 0);
  }
  static Integers<V> leftAside(const Numbers& z) {
    Integers<V> left;
    if constexpr (requires { F::reach; })
      left = aside(z, F::reach);
    else
      left = aside(z);
    if constexpr (requires { F::pole(z.re, z.im); }) left |= F::pole(z.re, z.im);
    return left;
  }
  // Marks overflows that are to be reported.
  static Integers<V> compute(const Numbers& z, Numbers& r) {
    if constexpr (isFloat<V>)
      r = byHalves([](const C64& z) { return F::template of<F64>(z); }, z);
    else
      r = F::template of<LongF64>(z);
    if constexpr (isFloat<V> && requires { F::name; })
      return outside(r.re, 0, INFINITY) | outside(r.im, 0, INFINITY);
    return Integers<V>{};
  }
};

// The same kernel where the mode alone decides: it always rounds to nearest, and subnormal numbers may count
// as zeros. With increments that holds for logarithms and roots whose other form leaves the mode aside.
template <class K>
struct ByMode : K {
  static constexpr Sse sse = Sse::byMode;
};
template <class LA, class HA, class EP>
using SlotsByMode = Slots<ByMode<LA>, ByMode<HA>, ByMode<EP>>;

// F(iz) / i, which exchanges the parts before and after where F is odd
template <class F, auto function>
struct Exchanged {
  static constexpr auto single = function;
  static constexpr bool realStaysReal = true;
  static constexpr bool hasRoots = requires { requires F::hasRoots; };
  template <class V>
  static Integers<V> pole(V x, V y) requires requires {
    F::pole(y, x);
  }
  { return F::pole(y, x); }
  template <class N>
  static C64 of(const C64& z) {
    const C64 r = F::template of<N>({z.im, z.re});
    return {r.im, r.re};
  }
  static C64 far(const C64& z) {
    const C64 r = F::far({z.im, z.re});
    return {r.im, r.re};
  }
  static I64 isBranch(F64 x, F64 y) { return F::isBranch(y, x); }
};

}  // namespace vecmath
