// cosh and sinh of a = |x| = n ln 2 + r, n a multiple of 1/N. With C and S those of n ln 2,
//
//   cosh a = C cosh r + S sinh r      sinh a = S cosh r + C sinh r
//
// and both halves e^(n ln 2) / 2 and e^(-n ln 2) / 2 come from one row of a table, or from n alone where it
// is whole. float HA has cubics in r in its table.
#pragma once
#include <cmath>

#include "tables/hyper.hpp"
#include "vecmath/parts/exp_special.hpp"

namespace vecmath {

// ln 2 in two parts
struct Ln2 {
  double high, low;
};
constexpr Ln2 ln2Float = {0x1.62ep-1, 0x1.0bfbe8p-15}, ln2Double = {0x1.62e42fefap-1, 0x1.cf79abc9e3b3ap-40};

// The first argument from which on the result is too large
template <class T>
constexpr T tooLarge = sizeof(T) == 4 ? 0x1.65a9fap6 : 0x1.633ce8fb9f87ep9;

template <class V>
struct Reduced {
  V shifted, r;  // with N n in the lowest bits of `shifted`
  Reduced(V a, typename Lanes<V>::Element N, Ln2 ln2 = isFloat<V> ? ln2Float : ln2Double) {
    using T = typename Lanes<V>::Element;
    const T shifter = explog::shifter<T> / N;
    shifted = a * T(M_LOG2E) + shifter;
    const V n = shifted - shifter;
    r = (a - n * T(ln2.high)) - n * T(ln2.low);
  }
};

struct Halves {  // C and S for whole n
  F32 cosh, sinh;
  explicit Halves(F32 shifted) {
    const U32 exponent = (U32)shifted << 23;
    const F32 growing = (F32)(0x3F000000 + exponent), shrinking = (F32)(0x3F000000 - exponent);
    cosh = growing + shrinking;
    sinh = growing - shrinking;
  }
};

// From C and S for cosh, from S and C for sinh
inline F32 addLA(F32 same, F32 other, F32 r) {
  const F32 r2 = r * r;
  const F32 odd = r + (horner<0x1.5554aep-3f, 0x1.1228c2p-7f>(r2) * r2) * r;
  const F32 even = r2 * horner<0.5f, 0x1.5554e4p-5f, 0x1.6d5146p-10f>(r2);
  return same + (same * even + other * odd);
}
inline F32 addEP(F32 same, F32 other, F32 r) {
  const F32 r2 = r * r;
  return same + r * (other * horner<0x1.fff792p-1f, 0x1.599a5cp-3f>(r2) +
                     (same * horner<0x1.fff65ep-2f, 0x1.59472ap-5f>(r2)) * r);
}

// The row and the scale of the cubics. From the 240th row on they are the same but for a power of two.
struct Cubic {
  I32 row;
  U32 exponent;
  F32 r, c[4];
  Cubic(F32 a, const float (&rows)[256][4]) {
    const Reduced<F32> reduced(a, 16);
    r = reduced.r;
    const I32 n = (I32)reduced.shifted ^ 0x49400000, last = 240 + (n & 15);
    row = n <= 255 ? n : last;
    exponent = (U32)(n - row) << 19;
    lookup(rows, row, c);
  }
  F32 value(F32 lead) const {
    return (F32)((U32)(lead + (c[0] + r * (c[1] + r * (c[2] + r * c[3])))) + exponent);
  }
};

// x 2^k for numbers and results that are normal, or 0 beside much larger ones; the place of k is that of the
// exponent.
inline F64 raised(F64 x, U64 exponent) { return (F64)((U64)x + exponent); }
inline F64 lowered(F64 x, U64 exponent) { return (F64)((U64)x - exponent); }

// ---- Far from 0, where both are e^a / 2 ----

template <class T>
int farFromZero(T a, T& y) {
  if (std::isnan(a) || std::isinf(a)) {
    y = a * a;
    return noError;
  }
  if (a >= tooLarge<T>) {
    y = opaque(std::numeric_limits<T>::max()) * std::numeric_limits<T>::max();
    return overflow;
  }
  explog::Power power = explog::expPower(a);
  --power.exponent;
  y = static_cast<T>(power.rounded());
  return noError;
}

}  // namespace vecmath
