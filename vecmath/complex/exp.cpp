// e^(x + iy) = e^x cos y + i e^x sin y
//
//   float   0.501 ulp in both parts
//   double  HA 0.505 ulp      LA 2.1 ulp
#include "vecmath/complex/any_size.hpp"

namespace vecmath {

namespace {

struct ExpOf : AnySize {
  static constexpr char name[] = "Exp";
  static constexpr auto single = extCExp;
  static constexpr bool realStaysReal = true;
  static constexpr Sse sseOfFloats = Sse::byMode;
  static constexpr Reach reach = {600, 65536, 0x1p-100};  // or parts are too small for two-part products
  template <class N>
  static C64 of(const C64& z) {
    const N size = exponential<N>(z.re);
    const auto [sine, cosine] = circular<N>(z.im);
    return {product(size, cosine), product(size, sine)};
  }
};
struct QuickExpOf : ExpOf {  // the factors rounded to doubles
  using ExpOf::of;
  template <class N>
  requires std::is_same_v<N, LongF64>
  static C64 of(const C64& z) {
    const PowerStep step(z.re);
    const F64 r = step.rest;
    const F64 size = explog::power<exp2By128>(
        step.shifted, r + (r * r * horner<nearHalf, 1 / 6.0, near24th, 1 / 120.0>(r) + step.restLow));
    const auto [sine, cosine] = circular<LongF64>(z.im);
    return {size * sum(cosine), size * sum(sine)};
  }
};

template <class V>
using Exp = Elementary<V, ExpOf, 2>;
struct FloatExp : Exp<F32> {  // for which subnormal parts that count as zeros excuse an overflow
  static int special(Complex<float> z, Complex<float>& r) { return Exp<F32>::special(asRead(z), r); }
};
// High accuracy computes floats with doubles, and an overflow counts as one where doubles overflow as well,
// or the angle is large.
struct HighExp : FloatExp {
  static int special(Complex<float> z, Complex<float>& r) {
    const int status = FloatExp::special(z, r);
    // Without an error nothing is compared: a NaN would raise a flag.
    return status == noError || (std::fabs(z.re) < 708.396f && std::fabs(z.im) <= 10000) ? noError : status;
  }
};
using QuickExp = ByMode<Elementary<F64, QuickExpOf, 2>>;
struct StridedExp : Exp<F64> {  // has a name of its own in reports
  static constexpr char name[] = "ExpI";
};

}  // namespace

ARQ_EXPORT(c, Exp, FloatExp, HighExp, FloatExp, 23.394, 29.4f, 23.394f)
ARQ_TABLE(z, Exp, Slots<QuickExp, Exp<F64>, QuickExp>::unit(49.955f, 62.51f, 49.955f))
ARQ_TABLE(z, ExpI,
          Slots<QuickExp, StridedExp, QuickExp>::strided<zyn_arq_kernel_zExp_ttab>(49.955f, 62.51f, 49.955f))

}  // namespace vecmath
