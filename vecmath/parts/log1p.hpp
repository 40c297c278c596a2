// ln(s + rest), for Log1p and the inverse hyperbolic functions: s is a sum, and the rest is what it lacks.
//
//   float   HA  ln s = k ln 2 + ln(256/R) + ln(m R / 256), with s = 2^k m; the last of degree 3
//           LA  ln s = k ln 2 + ln m, the last of degree 9 in m - 1; EP degree 5
//   double  HA  ln s = k ln 2 + ln(1024/R) + ln(m R / 1024), the last of degree 5
//           LA  the same with a table of one number a row; EP degree 3
#pragma once
#include "vecmath/parts/log_parts.hpp"

namespace vecmath {

namespace explog {

// 1 + w - s for an s next to 1 + w. For a w that is not large 1 - s is exact.
template <bool small, class V>
V missing(V w, V s) {
  const V one = V{} + 1;
  return small ? w + (one - s) : min(w, one) + (max(w, one) - s);
}

// The sum without its last digits, so that m R is exact; next to 1 it is so anyway.
inline F32 shortened(F32 sum) { return (F32)((I32)sum & 0xFFFFFF00); }
inline F64 shortened(F64 sum) { return (F64)((I64)sum & -1024); }
inline F32 shortened(F32 sum, F32 w) { return (F32)((I32)sum & (0xFFFFFF00 | (abs(w) < 0x1p-12f))); }
#if VECTOR_BYTES == 64
inline F64 shortened(F64 sum, F64 w) {
  const __mmask8 far = _mm512_cmp_pd_mask((__m512d)abs(w), _mm512_set1_pd(0x1p-31), _CMP_NLT_US);
  return (F64)_mm512_mask_and_epi64((__m512i)sum, far, (__m512i)sum, _mm512_set1_epi64(-1024));
}
#else
inline F64 shortened(F64 sum, F64 w) { return (F64)((I64)sum & (-1024 | (abs(w) < 0x1p-31))); }
#endif

// (s + rest) R / 2^k = 1 + v + w, with R next to 256 or 1024 by the significand of s
template <class V>
struct Reduced {
  static constexpr bool single = isFloat<V>;
  V m;
  Reciprocal<V> near;
  V scale, v, w;
  Reduced(V s, V rest)
      : m(significand(s, single ? 0x1p-8 : 0x1p-10)),
        near(m, 1, single ? 128 : 512),
        scale(near.r * power(s)),
        v(m * near.r - 1),
        w(rest * scale) {}
  static F32 power(F32 s) { return (F32)(0x7B000000 - ((I32)s & 0x7F800000)); }
  static F64 power(F64 s) { return (F64)(0x7F40000000000000 - ((I64)s & 0x7FF0000000000000)); }
};

// By the exponent field of s, to which more may have been added
inline F32 lnHA(F32 s, F32 rest, F32 exponent) {
  const Reduced<F32> r(s, rest);
  F32 high, low;
  lookup<log1pRowsFloat>(r.near.row, high, low);
  high += exponent * 0.69314575f;
  low += exponent * 1.4285906e-6f;
  const F32 u = r.v + r.w, sum = u + high, lost = u - (sum - high);
  const F32 tail = (-0.5000032f + 0.33333758f * u) * (u * u);
  return (((r.w - (u - r.v)) + tail) + (low + lost)) + sum;
}
inline F64 lnHA(F64 s, F64 rest, F64 exponent) {
  const Reduced<F64> r(s, rest);
  F64 high, low;
  lookup(lnRows, r.near.row, high, low);
  high += exponent * 0.6931471805582987;
  low += exponent * 1.6465949582866463e-12;
  const F64 u = r.v + r.w, sum = high + u, lost = u - (sum - high);
  return (lost + ((low + (r.w - (u - r.v))) + lnTail(u))) + sum;
}

template <auto... coefficients>
F32 lnByPolynomial(F32 s, F32 rest) {
  const Centred m(s);
  const F32 scale = (F32)(0x3F800000 - ((U32)m.k << 23)), f = scale * rest + m.t;
  return (f + horner<-0.5f, coefficients...>(f) * f * f) + toFloat(m.k) * 0.6931472f;
}
inline F32 lnLA(F32 s, F32 rest) {
  return lnByPolynomial<0.33333266f, -0.25004238f, 0.2000792f, -0.16472326f, 0.14042309f, -0.1512218f,
                        0.13820238f>(s, rest);
}
inline F32 lnEP(F32 s, F32 rest) { return lnByPolynomial<0.33289623f, -0.2674026f, 0.21988373f>(s, rest); }

inline F64 lnLA(F64 s, F64 rest) {
  const Reduced<F64> r(s, rest);
  const F64 u = r.v + r.w;
  return exponentAround1(s, 1024 / 724.5) * 0.6931471805599453 +
         (lookup(lnColumn, r.near.row) + (u + lnTail(u)));
}
inline F64 lnEP(F64 s, F64 rest) {
  const Reduced<F64> r(s, rest);
  const F64 u = r.v + r.w;
  return (exponentAround1(s, 1024 / 724.5) * 0.6931471805599453 + (lookup(lnColumn, r.near.row) + u)) +
         lnShortTail(u);
}

}  // namespace explog

}  // namespace vecmath
