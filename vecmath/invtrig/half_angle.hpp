// Arcsine and arccosine. With a = |x| and the half angle's sine √z, z = (1 - a) / 2,
//
//   asin a = a + a p(a²)              acos a = pi/2 - asin a      up to 1/2
//   asin a = pi/2 - acos a            acos a = w + w p(z)         beyond, w = 2 √z
//
// and p(s) = asin(√s) / √s - 1. In half turns p and 1/pi are one polynomial.
#pragma once
#include <cmath>

#include "vecmath/frame/kernel.hpp"
#include "vecmath/parts/exact.hpp"

namespace vecmath {

template <class V>
struct HalfAngle {
  V a, z, s;
  Integers<V> steep;  // beyond 1/2
  explicit HalfAngle(V x) : a(abs(x)), z(0.5 - 0.5 * a), s(min(a * a, z)), steep(a >= 0.5) {}
  // Marks what is beyond 1, and NaNs.
  Integers<V> outside() const {
    return above((Integers<V>)a, std::bit_cast<typename Lanes<Integers<V>>::Element>(Element(1)));
  }
  // w in two parts
  Pair<V> side() const {
    const V square = 4 * z, root = sqrt(square), high = head(root);
    return {high, (square - high * high) / max(root + high, V{} + std::numeric_limits<Element>::min())};
  }

 private:
  using Element = typename Lanes<V>::Element;
};

// ---- p(s), and the same by pi ----

inline F32 ofFive(F32 s, float c1, float c2, float c3, float c4, float c5) {
  return s * (c1 + s * pairs(s, s * s, c2, c3, c4, c5));
}
inline F64 ofTwelve(F64 s, double c1, double c2, double c3, double c4, double c5, double c6, double c7,
                    double c8, double c9, double c10, double c11, double c12) {
  const F64 s2 = s * s, upper = pairs(s, s2, c5, c6, c7, c8) + s2 * s2 * pairs(s, s2, c9, c10, c11, c12);
  return s * ((c1 + s * c2) + s2 * ((c3 + s * c4) + s2 * upper));
}

// A unit gives half a turn and, for any v,
//   multiple     v (1 + p(s)), the angle whose sine is v = √s
//   multipleEP   the same to fewer digits
//   multipleHA   the same in two parts, the first of them exact
template <class Vector>
struct Radians {
  using V = Vector;
  using T = typename Lanes<V>::Element;
  static constexpr bool radians = true;
  static constexpr T halfTurn = M_PI, missing = isFloat<V> ? -0x1.777a5cp-24 : 0x1.1a62633145c07p-53;

  static F32 series(F32 s) {
    return ofFive(s, 0x1.5555fep-3f, 0x1.32f824p-4f, 0x1.753568p-5f, 0x1.8654d6p-6f, 0x1.5db80ep-5f);
  }
  static F64 series(F64 s) {
    return ofTwelve(s, 0x1.555555555529cp-3, 0x1.333333337e0dep-4, 0x1.6db6db3b445f8p-5, 0x1.f1c72e13ad8bep-6,
                    0x1.6e89cebdefaddp-6, 0x1.1c6dcf538ad2ep-6, 0x1.c6dbbcb88bd57p-7, 0x1.8f8dc2afccad6p-7,
                    0x1.a583395d45ed5p-8, 0x1.43f44bfbc3baep-6, -0x1.0fb17f7dbb0edp-6, 0x1.07520c70eb909p-5);
  }
  static F32 shortSeries(F32 s) { return horner<0x1.0ac346p-15f, 0x1.50ed64p-3f, 0x1.898d5cp-4f>(s); }
  static F64 shortSeries(F64 s) {
    return s * pairs(s, s * s, 0x1.5555480c83a45p-3, 0x1.33399ebf85b6ap-4, 0x1.6c8ed2a4cce54p-5,
                     0x1.056b4151fa155p-5, 0x1.ce147ea9e9282p-7, 0x1.36c5af645a11ep-5);
  }
  static V multiple(V v, V s) { return v + series(s) * v; }
  static V multipleEP(V v, V s) { return v + shortSeries(s) * v; }
  static Pair<V> multipleHA(Pair<V> v, V s) { return {v.high, v.low + series(s) * sum(v)}; }
};

template <class Vector>
struct HalfTurns {
  using V = Vector;
  using T = typename Lanes<V>::Element;
  static constexpr bool radians = false;
  static constexpr T halfTurn = 1, missing = 0;

  static F32 series(F32 s) {
    return ofFive(s, 0x1.b29a36p-5f, 0x1.86d86ep-6f, 0x1.db2f18p-7f, 0x1.f0fc4p-8f, 0x1.bd46aap-7f);
  }
  static F64 series(F64 s) {
    return ofTwelve(s, 0x1.b2995e7b7b28bp-5, 0x1.8723a1d5e7f21p-6, 0x1.d1a452b1c8f4ep-7, 0x1.3ce53573ad4f4p-7,
                    0x1.d2b0ea1978f74p-8, 0x1.6a256c108aaedp-8, 0x1.219262adc70a8p-8, 0x1.fcba466ea069bp-9,
                    0x1.0c57df579794ap-9, 0x1.9c78ae09a5457p-8, -0x1.59ee439eee799p-8, 0x1.4f4523bc020d8p-7);
  }
  static V multiple(V v, V s) { return v * (series(s) + T(M_1_PI)); }
  static F32 multipleEP(F32 v, F32 s) {
    return v * horner<0x1.45f5aep-2f, 0x1.acfd3ap-5f, 0x1.f51612p-6f>(s);
  }
  static F64 multipleEP(F64 v, F64 s) {
    return v * (M_1_PI + s * pairs(s, s * s, 0x1.b2994d916cb05p-5, 0x1.872bce76efa44p-6, 0x1.d02b66c2ad236p-7,
                                   0x1.4cd955bdded9fp-7, 0x1.262b57524fb3bp-8, 0x1.8baffda4549fp-7));
  }
  static Pair<V> multipleHA(Pair<V> v, V s) {  // with 1/pi as a short number and a rest
    constexpr T upper = isFloat<V> ? 0x1.46p-2 : 0x1.45f307p-2;
    constexpr T lower = isFloat<V> ? -0x1.9f2784p-15 : -0x1.1b1bbead603d9p-29;
    const V high = head(v.high), low = (v.high - high) + v.low;
    return {high * upper, low * upper + (series(s) + lower) * sum(v)};
  }
};

// ---- Outside [-1, 1] ----

template <class T>
int halfAngleSpecial(T x, T& y) {
  if (std::isnan(x)) {
    y = x * x;
    return noError;
  }
  y = opaque(T(0)) / 0;
  return outsideDomain;
}

}  // namespace vecmath
