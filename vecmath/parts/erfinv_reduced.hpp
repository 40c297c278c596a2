// The function that all inverse error functions are made of: S(w) = erfc^-1(w) / (1 - w), from 0.89 at w = 1
// up to 3.8 at 2^-24 and 5.9 at 2^-53. Each binade of w is cut into 4 to 16 pieces with a polynomial of their
// own.
#pragma once
#include <limits>

#include "common/bits.hpp"
#include "tables/erfinv.hpp"
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/parts/exact.hpp"

namespace vecmath {

// The smallest w of the tables
template <class V>
constexpr auto leastW = std::numeric_limits<typename Lanes<V>::Element>::epsilon() / 2;

// The piece of w, and how far the significand is from its middle
template <const auto& rows, class V>
struct Piece {
  Integers<V> row;
  V t;

  explicit Piece(V w) {
    using T = typename Lanes<V>::Element;
    constexpr int digits = std::numeric_limits<T>::digits, toABinade = (rowsOf<rows> - 1) / digits;
    constexpr int shift = digits - 1 - std::countr_zero(unsigned(toABinade));
    constexpr Bits<T> one = bits(T(1)), below = (Bits<T>(1) << shift) - 1;
    row = (Integers<V>)((one >> shift) - ((Unsigned<V>)w >> shift));
    t = (V)(((Unsigned<V>)w & below) | one) - constant<1 + T(0.5) / toABinade>;
  }
};

template <const auto& rows, class V>
V reduced(V w) {
  const Piece<rows, V> piece(w);
  constexpr int columns = std::extent_v<std::remove_reference_t<decltype(rows)>, 1>;
  V c[columns];
  if constexpr (columns == 2)
    lookup(rows, piece.row, c[0], c[1]);
  else
    lookup(rows, piece.row, c);
  V y = c[columns - 1];
#pragma GCC unroll 16
  for (int k = columns - 2; k >= 0; --k) y = c[k] + y * piece.t;
  return y;
}

// factor S(w), rounded nearly once. `rest` is what the factor has beyond its head, `missing` what w lacks, in
// units of its binade.
template <const auto& rows, class V, class... Missing>
V exactProduct(V factor, V rest, V w, Missing... missing) {
  const Piece<rows, V> piece(w);
  constexpr int columns = std::extent_v<std::remove_reference_t<decltype(rows)>, 1>;
  constexpr int last = isFloat<V> ? 7 : 11;
  V c[columns];
  lookup(rows, piece.row, c);
  const V t = (piece.t + ... + missing), tHead = head(piece.t);
  V low = c[last];
#pragma GCC unroll 16
  for (int k = last - 1; k >= 2; --k) low = c[k] + low * t;

  // S = high + low. Products of heads are exact.
  const V large = tHead * c[1], small = (t - tHead) * c[1];
  V high;
  if constexpr (isFloat<V>) {
    low += small;
    high = head((low + large) + c[0]);
    low += large + (c[0] - high);
  } else {
    high = head(c[0] + large);
    low += small + (large + (c[0] - high));
  }
  return head(factor) * high + (high * rest + low * factor);
}

}  // namespace vecmath
