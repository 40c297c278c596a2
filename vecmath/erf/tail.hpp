// The tail of the normal distribution beyond u, for Erfc and CdfNorm:
//
//   tail(a + r) = tail(a) - density(a) r (1 - t + 2/3 t² - ... + r² (-1/3 + t/2 - ...)),   t = a r
//
// with a the point of a table nearest to u. The tables are scaled by a power of two, so that all numbers on
// the way are normal where the result is subnormal. For CdfNorm, whose density is e^(-x²/2), t and r² are
// halved.
#pragma once
#include "vecmath/erf/node.hpp"

namespace vecmath {

// Where the formulas of the two functions differ
struct OfErfc {
  static constexpr double half = 1, whole = 2;  // the factor of t and r², and the tail from -infinity on
  static constexpr double turn = 5;
  static constexpr int below = 0;  // by how many powers of two the density may lie below the tail
};
struct OfNormal {
  static constexpr double half = 0.5, whole = 1;
  static constexpr double turn = 12;
  static constexpr int below = 1;
};

// The points of doubles in HA: 128 make 1 up to the turn, and 512 from there on. So t stays below 0.027, and
// its polynomials short.
constexpr int fine = 0;
template <class F>
Node<F64> nearestFineNode(F64 u) {
  const F64 shifter =
      select((I64)u < std::int64_t(bits(F::turn)), constant<0x1p45>, constant<0x1p43 - F::turn * 3 / 4>);
  const F64 shifted = u + shifter;
  return {(I64)shifted, shifted - shifter};  // look-ups read the lower half of a row number alone
}

template <class F, int steps, class V>
struct NearNode {
  using T = typename Lanes<V>::Element;
  Integers<V> row;
  V r, t, square;

  // Magnitudes below `least` are taken for it. Results stay the same, and no square raises an underflow flag.
  NearNode(V x, T last, T least) {
    const V u = min(abs(x), broadcast(last));
    const Node<V> node = [u] {
      if constexpr (steps == fine)
        return nearestFineNode<F>(u);
      else
        return nearestNode<steps>(u);
    }();
    row = node.row;
    r = max(u, broadcast(least)) - node.at;
    t = node.at * r;
    square = r * r;
    if constexpr (F::half != 1) t *= constant<T(F::half)>, square *= constant<T(F::half)>;
  }
};

// The scaled tail and density at a point, and by how much the tail was rounded, in units of the density. A
// row holds the tail and a word: its lower bits tell how far the density's bits are from the tail's, its
// upper bits what the tail lacks.
template <class F, class V>
struct Packed {
  V tail, density, missing;
  template <class Word>
  Packed(const Word (*rows)[2], Integers<V> at) {
    using T = typename Lanes<V>::Element;
    constexpr int digits = std::numeric_limits<T>::digits;
    V words;
    lookup((const T(*)[2])rows, at, tail, words);
    density = (V)((Unsigned<V>)tail + ((Unsigned<V>)words & ((Word(1) << (digits + 2)) - 1)) -
                  (Word(F::below) << (digits - 1)));
    constexpr T base = isFloat<V> ? 0x1p-6 : 0x1p-9;  // the last digit of a number next to it is the unit
    missing = (V)(((Unsigned<V>)words >> (digits + 2)) | bits(base)) - constant<base>;
  }
};

template <class F>
F32 tailHA(const NearNode<F, 64, F32>& near, const std::uint32_t (*rows)[2]) {
  const F32 &r = near.r, &t = near.t;
  const Packed<F, F32> row(rows, near.row);
  const F32 first = horner<0.666666508f, -0.333333224f, 0.133432686f, -0.0444792174f>(t) * (t * t) - t;
  const F32 second = horner<-0.33333239f, 0.501043618f, -0.400745422f>(t) * constant<float(F::half)>;
  const F32 more = (((second * r) * r) * r - row.missing) + first * r;
  // The product with the leading digits of the density is exact.
  const F32 head = (F32)((I32)row.density & -0x8000), product = head * r, high = row.tail - product;
  const F32 lost = product - (row.tail - high);
  return high - (lost + (r * (row.density - head) + row.density * more));
}
template <class F>
F64 tailHA(const NearNode<F, fine, F64>& near, const std::uint64_t (*rows)[2]) {
  const F64 &r = near.r, &t = near.t, &square = near.square;
  const Packed<F, F64> row(rows, near.row);
  const F64 first = horner<0.66666666666667462, -0.33333333333334292, 0.13333333313165288,
                           -0.044444444359272327, 0.012699167103603687, -0.0031748043689054052>(t);
  const F64 second = horner<-0.33333333333341331, 0.49999999733017375, -0.39999999794398355,
                            0.22224331684138007, -0.095246844708685885>(t);
  const F64 third = horner<0.099999817412071521, -0.16669293373268876, 0.14287660022975882>(t);
  const F64 series = ((t * t) * first - t) + square * (second + square * third);
  return row.tail - row.density * (r + (series * r - row.missing));
}

inline F32 tailLA(const auto& near, const float (*rows)[2]) {
  F32 tail, density;
  lookup(rows, near.row, tail, density);
  const F32 first = near.t * horner<-0.999999762f, 0.666666389f, -0.333611548f, 0.133452564f>(near.t);
  const F32 second = horner<-0.334585994f, 0.501391768f>(near.t) * near.square;
  return tail - near.r * ((second + first) * density + density);
}
inline F32 tailEP(const auto& near, const float (*rows)[2]) {
  F32 tail, density;
  lookup(rows, near.row, tail, density);
  const F32 first = near.t * horner<-0.999993026f, 0.669174373f, -0.334726542f>(near.t);
  return tail - near.r * (first * density + density);
}

// The tail without its scale 2^exponent, or where `across` is negative what the whole has beyond it
template <class F, int exponent, class V>
V onItsSide(V tail, V across) {
  using T = typename Lanes<V>::Element;
  constexpr T scale = exponent == 48 ? 0x1p48 : exponent == 64 ? 0x1p64 : T(0x1p100) * T(0x1p27) * 2;
  const V whole = masked((Integers<V>)across < 0, broadcast(scale * T(F::whole)));
  return abs(tail - whole) * constant<1 / scale>;
}

}  // namespace vecmath
