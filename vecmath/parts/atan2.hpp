// The angle of a point (x, y), for Atan2 and Atan2pi and for the argument of complex numbers.
//
// LA and EP take the quotient t of the shorter by the longer side: the angle is atan t or pi/2 - atan t.
// HA measures from the nearest of five directions, whose slopes c are 0, 1/2, 1, 2 (in doubles 3/2) and
// infinity,
//
//   atan(y/x) = atan c + atan t,   t = (y - c x) / (x + c y),
//
// and carries t and atan c in two parts. For x < 0 the result is taken from half a turn.
#pragma once
#include <cmath>

#include "common/simd.hpp"
#include "vecmath/parts/exact.hpp"

namespace vecmath {

// ---- One point of any size ----

// From 0 to pi, for y >= 0 and any x, zeros and infinities included, but no NaN. Good to some 2^-60.
Pair<double> angleOf(double y, double x);
// The same in half turns, rounded.
double halfTurnsOf(double y, double x);

template <class T>
int atan2Special(T y, T x, T& r) {
  if (std::isunordered(y, x)) {
    r = std::isnan(y) ? y * 1 : x * 1;
  } else {
    const Pair angle = angleOf(std::fabs(y), x);
    r = std::copysign(static_cast<T>(sum(angle)), y);
  }
  return 0;
}

// ---- What the vector kernels share. Their unit of angles is given by the length of half a turn. ----

// The angle of the point from that of (|x|, |y|)
template <class V, class T>
V unfold(V angle, V y, V x, T halfTurn) {
  const Integers<V> left = x < 0;
  return flipSign(flipSign(angle, (V)left) + masked<V>(left, broadcast(halfTurn)), y);
}

// Marks the lanes whose longer side is outside [low, high), among them all with a NaN. Any shorter side will
// do for the quotient.
template <class V, class T>
auto outsideLongerSide(V y, V x, T low, T high) {
  return outsidePositive((V)max((I32)abs(y), (I32)abs(x)), low, high);  // of doubles the upper halves count
}

// The same for HA, whose rests must be normal numbers: they would be lost where subnormal ones count as
// zeros. The shorter side may be zero: points on the axes are common, and the vector steps are right for
// them.
template <class V>
Integers<V> outsideExactSides(V y, V x) {
  using T = typename Lanes<V>::Element;
  constexpr T low = isFloat<V> ? 0x1p-100 : 0x1p-960, high = isFloat<V> ? 0x1p123 : 0x1p960;
  const V longer = (V)max((I32)abs(y), (I32)abs(x)), shorter = min(abs(x), abs(y));
  return outsideBySign(longer, low, high) | (outsideBySign(shorter, low, high) & (shorter != 0));
}

// `steep` says where the angle is measured from the y axis, `arctangent` gives that of a quotient between
// 0 and 1.
template <class V, class T, class F>
V angleByQuotient(V y, V x, Integers<V> steep, T halfTurn, F arctangent) {
  const V height = abs(y), width = abs(x);
  const V angle = arctangent(min(width, height), max(height, width));
  const V axis = select(steep, broadcast(halfTurn / 2), masked(x < 0, broadcast(halfTurn)));
  return flipSign(axis + flipSign(angle, (V)((Integers<V>)x ^ steep)), y);
}

// The nearest direction, its angle in two parts, and the tangent t of the angle that is left.
struct NearDirectionFloat {
  F32 high, low;
  F64 t[2];  // of the two lower and the two upper lanes

  // With the angles of the slopes 1/2, 1, 2 and infinity. For the last one t is -x/y.
  NearDirectionFloat(F32 y, F32 x, F32 highs, F32 lows) {
    typedef signed char Bytes __attribute__((vector_size(VECTOR_BYTES)));
    const F32 height = abs(y), width = abs(x);
    const I32 vertical = height > 2.6875f * width;
    const Bytes minusRow = ((Bytes)(height >= 0.375f * width) + (Bytes)(height >= 0.72f * width)) +
                           ((Bytes)(height >= 1.75f * width) + (Bytes)vertical);
    // The byte shuffle reads rows 1 to 4 from a register and gives zeros for row 0.
    constexpr Bytes bytesOfRow0 = lanewise<Bytes>([](int byte) { return (signed char)(byte % 4 - 4); });
    const Bytes minusTwoRows = minusRow + minusRow, place = bytesOfRow0 - (minusTwoRows + minusTwoRows);
    const auto lookup = [&](F32 rows) { return lookupBytes(rows, (I32)place); };
    high = lookup(highs);
    low = lookup(lows);
    const F32 slope = lookup(fourRows({0.5f, 1, 2, 1}));
    const F32 dividend = masked(~vertical, height) - slope * width;
    const F32 divisor = masked(~vertical, width) + slope * height;
    t[0] = widenLow(dividend) / widenLow(divisor);
    t[1] = widenHigh(dividend) / widenHigh(divisor);
  }
};

inline constexpr double allBits = std::bit_cast<double>(~0ull);

struct NearDirectionDouble {
  F64 high, low;
  Pair<F64> t;

  // Rows of slope, mask, angle and its rest. The mask is zero for the vertical direction, whose t is -x/y.
  NearDirectionDouble(F64 y, F64 x, const double (&rows)[5][4]) {
    const F64 height = abs(y), width = abs(x);
    const auto above = [&](double slope) { return (I32)height > (I32)(slope * width); };  // upper halves
    const I32 row = ((above(0.4375) + above(0.6875)) + (above(1.1875) + above(2.4375))) + 4;
    F64 column[4];
    lookup(rows, (I64)((U64)row >> 32), column);
    const F64 slope = column[0];
    const I64 mask = (I64)column[1];
    high = column[2];
    low = column[3];

    // Products of heads with the slopes are exact.
    const F64 heightHead = head(height), heightTail = height - heightHead;
    const F64 widthHead = head(width), widthTail = width - widthHead;
    const Pair dividend =
        shortSum(masked(mask, heightHead) - slope * widthHead, masked(mask, heightTail) - slope * widthTail);
    const Pair divisor =
        shortSum(masked(mask, widthHead) + slope * heightHead, masked(mask, widthTail) + slope * heightTail);

    const F64 inverse = head(1 / divisor.high), error = (divisor.high * inverse - 1) + divisor.low * inverse;
    const F64 rest = inverse * (error * error - error);
    t.high = dividend.high * inverse;
    t.low = (dividend.high * rest + rest * dividend.low) + dividend.low * inverse;
  }

  // where the parts of a small t would get lost
  I64 vanishing() const {
    return ((I64)abs(t.high) - std::bit_cast<std::int64_t>(0x1p-970)) & (t.high != 0);  // the sign counts
  }

 private:
  static Pair<F64> shortSum(F64 a, F64 b) {  // with a head as `high`
    const F64 sum = a + b, high = head(sum);
    return {high, (b + (a - sum)) + (sum - high)};
  }
};

// The even and the odd half of p, atan t = t + t s p(s), for s = t² and s2 = s², |t| < 0.44.
inline void arctangentSeries(F64 s2, F64& even, F64& odd) {
  even = horner<-0x1.5555555555552p-2, -0x1.2492492441a21p-3, -0x1.745d119677a4fp-4, -0x1.1108d326c68edp-4,
                -0x1.a9e755ca13d23p-5, -0x1.04cd71f92185ep-5>(s2);
  odd = horner<0x1.9999999998f43p-3, 0x1.c71c719f99f96p-4, 0x1.3b132b731e73ap-4, 0x1.e12f1edf7c393p-5,
               0x1.6ad5558fe19c9p-5, 0x1.be4fbe6733718p-7>(s2);
}

// ---- Atan2 on vectors. The lanes that come back marked are for atan2Special. ----

template <class F>
I32 atan2ByQuotient(F32 y, F32 x, F32& r, F arctangent) {
  r = angleByQuotient(y, x, abs(y) >= abs(x), static_cast<float>(M_PI), arctangent);
  return outsideLongerSide(y, x, 0x1p-125f, 0x1p123f);
}
template <class F>
I64 atan2ByQuotient(F64 y, F64 x, F64& r, F arctangent) {
  r = angleByQuotient(y, x, abs(y) >= abs(x), M_PI, arctangent);
  return outsideLongerSide(y, x, 0x1p-1020, 0x1p993);
}

inline I32 atan2LA(F32 y, F32 x, F32& r) {
  return atan2ByQuotient(y, x, r, [](F32 dividend, F32 divisor) {
    const F32 t = dividend / divisor, s = t * t, s2 = s * s;
    const F32 even = horner<1.0f, 0x1.996f3ep-3f, 0x1.b2c8e8p-4f, 0x1.578708p-5f, 0x1.64598p-9f>(s2);
    return t * (even + s * horner<-0x1.555492p-2f, -0x1.22c3fp-3f, -0x1.30ec52p-4f, -0x1.fe4c62p-7f>(s2));
  });
}
inline I32 atan2EP(F32 y, F32 x, F32& r) {
  return atan2ByQuotient(y, x, r, [](F32 dividend, F32 divisor) {
    const F32 t = dividend / divisor, s = t * t, s2 = s * s;
    return t * (horner<0x1.ffe28ap-1f, 0x1.3c9036p-3f>(s2) + s * horner<-0x1.4d5146p-2f, -0x1.64904p-5f>(s2));
  });
}
inline I32 atan2HA(F32 y, F32 x, F32& r) {
  const NearDirectionFloat near(y, x, fourRows({0x1.dac67p-2f, 0x1.921fbp-1f, 0x1.1b6e2p+0f, 0x1.921fbp+0f}),
                                fourRows({0x1.586edp-28f, 0x1.5110bp-23f, -0x1.b451p-22f, 0x1.5110bp-22f}));
  const F32 t = narrow(near.t[0], near.t[1]);
  const F32 rest = narrow(near.t[0] - widenLow(t), near.t[1] - widenHigh(t));
  const F32 s = t * t, s2 = s * s;
  const F32 series =  // atan t - t for |t| <= 3/8
      t *
      (s * (horner<-0x1.5554d8p-2f, -0x1.1e9c9cp-3f>(s2) + s * horner<0x1.995476p-3f, 0x1.5c2652p-4f>(s2)));
  // pi = 0x1.921fcp1 - 0x1.5777a6p-20
  const F32 low = (masked(x < 0, broadcast(0x1.5777a6p-20f)) + (near.low + rest)) + series;
  r = unfold(near.high + (t + low), y, x, 0x1.921fcp1f);
  return outsideExactSides(y, x);
}

// p, atan t = t + t p, for 0 <= t <= 1
inline F64 arctangentRest(F64 t) {
  const F64 s = t * t, s2 = s * s, s4 = s2 * s2;
  const F64 p1 = horner<-0x1.55555555553c5p-2, -0x1.745d009bada94p-4, -0x1.ad261eaa09954p-5,
                        -0x1.a5e83b081f69cp-6, -0x1.2e67c93954c23p-10>(s4);
  const F64 p2 = horner<0x1.999999997ee34p-3, 0x1.3b12a49295651p-4, 0x1.7ec0fbc50683bp-5,
                        0x1.14f4c661116a5p-6, 0x1.ced0a36665209p-13>(s4);
  const F64 p3 = horner<-0x1.2492491ee55c7p-3, -0x1.11084009435e0p-4, -0x1.4efa2e563c1bcp-5,
                        -0x1.2b2ec618e4badp-7, -0x1.4fdb537abc7a3p-16>(s4);
  const F64 p4 =
      horner<0x1.c71c707f7d5b5p-4, 0x1.e1749bd612dcfp-5, 0x1.169980cb6ad4fp-5, 0x1.f5a1dae82afb3p-9>(s4);
  return (s4 * p4 + s * p1) + s2 * (p2 + s * p3);
}
inline I64 atan2LA(F64 y, F64 x, F64& r) {
  return atan2ByQuotient(y, x, r, [](F64 dividend, F64 divisor) {
    const F64 t = dividend / divisor;
    return t + t * arctangentRest(t);
  });
}
inline I64 atan2EP(F64 y, F64 x, F64& r) {
  return atan2ByQuotient(y, x, r, [](F64 dividend, F64 divisor) {
    const F64 t = dividend / divisor, s = t * t, s2 = s * s;
    const F64 even = horner(s2, 0x1.ffffffeb5a845p-1, 0x1.999069c08617cp-3, 0x1.c0236e7018ba7p-4,
                            0x1.d6ee2dace07afp-5, 0x1.5e36a8ced7474p-7);
    return t * (even + s * horner(s2, -0x1.55553391ce4c9p-2, -0x1.2414862594647p-3, -0x1.56fcd7489159ap-4,
                                  -0x1.f791909cb44c4p-6, -0x1.c95b5ab286a02p-10));
  });
}
inline I64 atan2HA(F64 y, F64 x, F64& r) {
  static constexpr double directions[5][4] = {
      {1, 0, M_PI_2, 0x1.1a62633145c07p-54},
      {1.5, allBits, 0x1.f730bd281f69bp-1, 0x1.007887af0cbbdp-56},
      {1, allBits, M_PI_4, 0x1.1a62633145c07p-55},
      {0.5, allBits, 0x1.dac670561bb4fp-2, 0x1.a2b7f222f65e2p-56},
      {0, allBits, 0, 0},
  };
  const NearDirectionDouble near(y, x, directions);
  const F64 t = sum(near.t), s = t * t;
  F64 even, odd;
  arctangentSeries(s * s, even, odd);
  const F64 low =
      ((masked(x < 0, broadcast(-0x1.1a64p-53)) + (near.low + near.t.low)) + t * (s * (even + s * odd))) +
      near.t.high;
  r = unfold(near.high + low, y, x, M_PI);
  return outsideExactSides(y, x) | near.vanishing();
}

// The second way for points that are left aside but common. One at the origin has the direction of its signs.
// Small ones, as they come where a wave fades away, keep their angles when a power of two brings them nearer
// to 1.
template <class V>
Integers<V> atan2Again(V y, V x, V& r) {
  using T = typename Lanes<V>::Element;
  constexpr T most = isFloat<V> ? 0x1p-60 : 0x1p-200, lift = isFloat<V> ? 0x1p60 : 0x1p600;
  r = flipSign(masked<V>((Integers<V>)x < 0, constant<T(M_PI)>), y);
  const Integers<V> others = ~((x == 0) & (y == 0));
  if (signs(others) == 0) return others;
  const Integers<V> small = others & ((outside(y, 0, most) | outside(x, 0, most)) >= 0);
  if (signs(small) == 0) return others;
  V angle{};
  const Integers<V> left = atan2HA(masked(small, y) * lift, select(small, x, constant<T(1)>) * lift, angle);
  r = select(small, angle, r);
  return others & (~small | left);
}

}  // namespace vecmath
