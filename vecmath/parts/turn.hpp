// Arguments of any size, reduced by whole turns and points of the circle:
//
//   |x| = 2 pi (turns + point / points) + rest + restLow
//
// With x = m 2^k and an integer m, only those digits of 1/(2 pi) matter that meet m near the point of the
// product: the ones before them give whole turns, the ones after them nothing that a result could show.
// 96 digits serve a float and 192 a double, whatever its size.
//
// Every bit pattern is accepted; infinities and NaNs give numbers without meaning.
#pragma once
#include "common/bits.hpp"
#include "tables/trig.hpp"
#include "vecmath/parts/circle.hpp"

namespace vecmath {

template <class V>
struct Turn {
  Integers<V> point;  // a row of the circle tables
  V rest, restLow;
};

// 2 pi in two parts, the first short enough for exact products with the first part of a split number
template <class V>
struct TurnConstants;
template <>
struct TurnConstants<F32> {
  using Unsigned = U32;
  static constexpr int digits = 23;
  static constexpr std::uint32_t shortened = 0xFFFFF000;
  static constexpr float twoPi = 0x1.921fb6p2f, twoPiHigh = 0x1.922p2f, twoPiLow = -0x1.2aeef4p-16f;
};
template <>
struct TurnConstants<F64> {
  using Unsigned = U64;
  static constexpr int digits = 52;
  static constexpr std::uint64_t shortened = 0xFFFFFFFFF8000000;
  static constexpr double twoPi = 0x1.921fb54442d18p2, twoPiHigh = 0x1.921fb54p2,
                          twoPiLow = 0x1.10b4611a62633p-28;
};

// The fraction of |x| / (2 pi), as a number of two words
inline void turnFraction(F32 x, U32& high, U32& low) {
  const I32 exponent = (I32)x >> 23 & 0xFF, significand = ((I32)x & 0x7FFFFF) | 0x800000;
  const auto digits = [at = Rows32(exponent)](int lane) {
    return fromPieces<U64>(
        [&](int piece) { return _mm_load_ps((const float*)inverseTurnFloat[at[4 * piece + lane]]); });
  };
  // Two products of 24 and 96 digits in each 16 bytes, without whole turns
  const auto product = [](U64 first, U64 second, I32 m) {
    const U64 lower = shuffleWithin<0, 2>(first, second), upper = shuffleWithin<1, 3>(first, second);
    const U64 w0 = product32(lower, m), w1 = product32(lower >> 32, m), w2 = product32(upper, m);
    return (U32)((w0 >> 32) + w1 + (w2 << 32));
  };
  const U32 a = product(digits(0), digits(1), shuffleWithin<0, 0, 1, 1>(significand, significand));
  const U32 b = product(digits(2), digits(3), shuffleWithin<2, 2, 3, 3>(significand, significand));
  high = shuffleWithin<1, 3, 5, 7>(a, b);
  low = shuffleWithin<0, 2, 4, 6>(a, b);
}

// The digits of 1/(2 pi) are found by the byte; the bits that are missing to it, up to seven, shift the
// significand.
inline unsigned __int128 turnFraction(std::uint64_t bits) {
  using Wide = unsigned __int128;
  const std::uint64_t place = (bits >> 52 & 0x7FF) + 5;
  const std::uint64_t significand = ((bits & 0xFFFFFFFFFFFFF) | 0x10000000000000) << (place & 7);
  const auto digits = [&](int word) {
    std::uint64_t value;
    std::memcpy(&value, (const char*)inverseTurn + 263 - place / 8 + 8 * word, sizeof value);
    return value;
  };
  return Wide(digits(1)) * significand + (Wide(digits(2) * significand) << 64) +
         std::uint64_t(Wide(digits(0)) * significand >> 64);
}
inline void turnFraction(F64 x, U64& high, U64& low) {
  std::uint64_t upper[Lanes<F64>::count];
  low = lanewise<U64>([&](int lane) {
    const auto fraction = turnFraction(((U64)x)[lane]);
    upper[lane] = fraction >> 64;
    return std::uint64_t(fraction);
  });
  high = lanewise<U64>([&](int lane) { return upper[lane]; });
}

template <class V>
Turn<V> reduceTurn(V x) {
  using C = TurnConstants<V>;
  using T = typename Lanes<V>::Element;
  using U = typename C::Unsigned;
  using Word = Bits<T>;
  constexpr int points = Circle<V>::points, digits = C::digits, word = 8 * sizeof(T);
  constexpr Word field = (Word(1) << digits) - 1;
  constexpr T last = T(1) / (Word(1) << digits), shifter = T(1.5) / (last * points);
  // Digits under the bits of a power of two, which is then subtracted, become the number they stand for.
  const auto number = [](U bits, T power) { return (V)(bits | std::bit_cast<Word>(power)); };

  U high, low;
  turnFraction(x, high, low);
  const V first = number(high >> (word - digits), 1), nearest = first + constant<shifter>;
  const V a = first - (nearest - constant<shifter>);
  const V b =
      number(((high << (2 * digits - word)) & field) | low >> (2 * word - 2 * digits), last) - constant<last>;
  const V c = number((low << (3 * digits - 2 * word)) & field, last * last) - constant<last * last>;

  const V sum = a + b, rest = c + (b + (a - sum));
  const V head = (V)((U)sum & C::shortened), tail = sum - head;
  const V &twoPi = constant<C::twoPi>, &twoPiHigh = constant<C::twoPiHigh>, &twoPiLow = constant<C::twoPiLow>;
  const V product = twoPiHigh * head;
  const V error = (twoPiHigh * tail + head * twoPiLow) + (rest * twoPi + tail * twoPiLow);
  const V angle = error + product;
  return {(Integers<V>)nearest & (points - 1), angle, error + (product - angle)};
}

}  // namespace vecmath
