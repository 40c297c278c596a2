// ln z = ln |z| + i arg z, the former from x^2 + y^2 or, next to the unit circle, from what this has beyond 1
//
//   double  0.504 ulp in both parts, however small      float  0.501 ulp
#include "vecmath/complex/elementary.hpp"

namespace vecmath {

namespace {

struct LnOf {
  static constexpr auto single = extCLog;
  static constexpr bool zerosAreOrdinary = true;
  static constexpr Sse sseOfFloats = Sse::byMode;
  template <class V>
  static Integers<V> pole(V x, V y) {
    return (x == 0) & (y == 0);
  }
  template <class V>
  static Integers<V> isLimit(V x, V y) {
    return pole(x, y) | isInfinite(x) | isInfinite(y);
  }
  template <class N>
  static C64 of(const C64& z) {
    const Polar<N> r(z);
    return {sum(timesPower(r.twiceLog, 0.5)), flipSign(sum(r.angle), z.im)};
  }
};

inline F64 timesLog10e(F64 x) { return x * constant<0x1.bcb7b1526e50ep-2>; }
inline LongF64 timesLog10e(LongF64 x) {
  return shortened(x) * LongF64{constant<0x1.bcb7b10000000p-2>, constant<0x1.49b9438ca9aaep-28>};
}
inline ScaledF64 timesLog10e(ScaledF64 x) { return {timesLog10e(x.number), x.power}; }

struct Log10Of : LnOf {
  static constexpr auto single = extCLog10;
  static constexpr Sse sseOfFloats = Sse::asFound;
  template <class N>
  static C64 of(const C64& z) {
    const Polar<N> r(z);
    return {sum(timesPower(timesLog10e(r.twiceLog), 0.5)), flipSign(sum(timesLog10e(r.angle)), z.im)};
  }
};

// Zeros, infinities and doubles of any size are served on vectors too.
template <class F>
struct Everywhere : F {
  static I32 serves(F32 x, F32 y) { return F::isLimit(x, y); }
  static I64 serves(F64, F64) { return ~I64{}; }
  static C64 anySize(const C64& z) {
    const I64 limit = F::isLimit(z.re, z.im);
    const C64 r = F::template of<Limit>(masked(limit, z));
    return signs(~limit) == 0 ? r : select(limit, r, F::template of<Far>(harmless(z, limit)));
  }
};

template <class V>
using Ln = Elementary<V, Everywhere<LnOf>>;
template <class V>
using Log10 = Elementary<V, Everywhere<Log10Of>>;

}  // namespace

ARQ_EXPORT(c, Ln, Ln<F32>, Ln<F32>, Ln<F32>, 29.17, 42.92f, 18.56f)
ARQ_TABLE(z, Ln, Slots<Ln<F64>, Ln<F64>, Ln<F64>>::unit(90.54f, 90.54f, 48.38f))
ARQ_TABLE(z, LnI,
          SlotsByMode<Ln<F64>, Ln<F64>, Ln<F64>>::strided<zyn_arq_kernel_zLn_ttab>(90.54f, 90.54f, 48.38f))
ARQ_EXPORT(c, Log10, Log10<F32>, Log10<F32>, Log10<F32>, 518.54f, 518.54f, 518.54f)
ARQ_EXPORT(z, Log10, Log10<F64>, Log10<F64>, Log10<F64>, 485.86f, 485.86f, 485.86f)

}  // namespace vecmath
