// The inverse hyperbolic functions are logarithms of 1 + w, with w >= 0 a sum of two or three parts, the
// largest first. From 2^30 on acosh x and asinh x are ln(2 x) to the last digit, taken as ln(x / 2^30) + 31
// ln 2.
#pragma once
#include "vecmath/parts/exact.hpp"
#include "vecmath/parts/log1p.hpp"
#include "vecmath/parts/small_first.hpp"

namespace vecmath {

constexpr float lastSmall = 0x1p30f;

// A part of x, or 0 where x is large and the part's square could overflow
template <bool small, class V>
V unlessLarge(V x, V part) {
  return small ? part : masked(x < lastSmall, part);
}

// `small` promises x < lastSmall.
template <bool small, class V, class... Third>
V lnHA(V x, V a, V b, Third... c) {
  using T = typename Lanes<V>::Element;
  const V s = explog::shortened((a + b) + 1), rest = ((((1 - s) + a) + b) + ... + c);
  if constexpr (small) return explog::lnHA(s, rest, explog::exponentField(s));
  const Integers<V> ordinary = x < lastSmall;
  const V scaled = select(ordinary, s, x * 0x1p-30);
  return explog::lnHA(scaled, masked(ordinary, rest),
                      explog::exponentField(scaled) + masked(~ordinary, broadcast(T(31))));
}
struct LA {
  static auto ln(auto s, auto rest) { return explog::lnLA(s, rest); }
};
struct EP {
  static auto ln(auto s, auto rest) { return explog::lnEP(s, rest); }
};
template <bool small, class Accuracy, class V>
V ln(V x, V a, V b) {
  using T = typename Lanes<V>::Element;
  V s = (a + b) + 1;
  if constexpr (!isFloat<V>) s = explog::shortened(s);
  const V rest = ((1 - s) + a) + b;
  if constexpr (small) return Accuracy::ln(s, rest);
  const Integers<V> ordinary = x < lastSmall;
  return Accuracy::ln(select(ordinary, s, x * 0x1p-30), masked(ordinary, rest)) +
         masked(~ordinary, broadcast(T(31 * M_LN2)));
}

// asinh x and atanh x are x itself up to here, but for a third of a unit in the last place.
template <class V>
constexpr auto tiny = isFloat<V> ? 0x1p-12f : 0x1p-26;

}  // namespace vecmath
