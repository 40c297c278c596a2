// Sine, cosine and tangent, and the hyperbolic ones of an argument turned by a quarter:
//
//   sinh (x + iy) = sinh x cos y + i cosh x sin y        sin z = sinh(iz) / i
//   cosh (x + iy) = cosh x cos y + i sinh x sin y        cos z = cosh(iz)
//   tanh (x + iy) = (sinh x cosh x + i sin y cos y) / (sinh² x + cos² y)
//
// Errors of both parts: 0.505 ulp in double, 0.501 in float
#include "vecmath/complex/any_size.hpp"

namespace vecmath {

namespace {

struct SinhOf : AnySize {
  static constexpr char name[] = "Sinh";
  static constexpr auto single = extCSinh;
  static constexpr bool realStaysReal = true;
  static constexpr Reach reach = {700, 65536};
  template <class N>
  static C64 of(const C64& z) {
    const auto [sinh, cosh] = hyperbolic<N>(z.re);
    const auto [sine, cosine] = circular<N>(z.im);
    return {product(sinh, cosine), product(cosh, sine)};
  }
};
struct CoshOf : SinhOf {
  static constexpr char name[] = "Cosh";
  static constexpr auto single = extCCosh;
  template <class N>
  static C64 of(const C64& z) {
    const auto [sinh, cosh] = hyperbolic<N>(z.re);
    const auto [sine, cosine] = circular<N>(z.im);
    return {product(cosh, cosine), product(sinh, sine)};
  }
};
struct TanhOf : AnySize {
  static constexpr auto single = extCTanh;
  static constexpr bool realStaysReal = true;
  static constexpr Reach reach = {300, 65536, 0x1p-100};  // room for squares and their reciprocals
  template <class N>
  static C64 of(const C64& z) {
    const auto [sinh, cosh] = hyperbolic<N>(z.re);
    const auto [sine, cosine] = circular<N>(z.im);
    const N c = shortened(cosine), square = sumOfSquares(sinh, c);
    return {withSignOf(z.re, abs(quotient(sinh, cosh, square))),
            withSignOf(leading(sine) * leading(cosine), abs(quotient(shortened(sine), c, square)))};
  }
  // Where |x| > 40 the real part is 1 and the imaginary one 4 sin y cos y e^-2|x|.
  template <class N>
  requires std::is_same_v<N, ScaledF64>
  static C64 of(const C64& z) {
    const F64 size = min(abs(z.re), constant<0x1p20>);  // so that twice as much is no infinity
    const I64 far = size > 40;
    const auto [sinh, cosh] = hyperbolic<N>(masked(~far, size));
    const auto [sine, cosine] = circular<N>(z.im);
    const LongF64 c = shortened(cosine.number), square = sumOfSquares(sinh.number, c);
    const N s = shortened(sine), power = exponential<N>(-2 * size);
    const F64 re = quotient(sinh, cosh.number, square), im = quotient(s, c, square);
    const F64 imFar = product({timesPower(s.number * c, 4), s.power}, power);
    return {withSignOf(z.re, select(far, constant<1.0>, abs(re))),
            withSignOf(leading(s.number) * leading(c), abs(select(far, imFar, im)))};
  }
};

// cosh(iz)
struct CosOf : CoshOf {
  static constexpr char name[] = "Cos";
  static constexpr auto single = extCCos;
  static constexpr Reach reach = {65536, 700};
  template <class N>
  static C64 of(const C64& z) {
    return CoshOf::of<N>({-z.im, z.re});
  }
};
struct SinOf : Exchanged<SinhOf, extCSin>, AnySize {
  static constexpr Reach reach = CosOf::reach;
  static constexpr char name[] = "Sin";
};

struct TanOf : Exchanged<TanhOf, extCTan>, AnySize {
  static constexpr bool realStaysReal = false;
  static constexpr Reach reach = {65536, 300, 0x1p-100};
};

template <class V>
using Sin = Elementary<V, SinOf, 2>;
template <class V>
using Cos = Elementary<V, CosOf, 2>;
template <class V>
using Tan = Elementary<V, TanOf, 2>;
template <class V>
using Sinh = Elementary<V, SinhOf, 2>;
template <class V>
using Cosh = Elementary<V, CoshOf, 2>;
template <class V>
using Tanh = Elementary<V, TanhOf, 2>;

}  // namespace

ARQ_EXPORT(c, Sin, Sin<F32>, Sin<F32>, Sin<F32>, 522.13f, 522.13f, 522.13f)
ARQ_EXPORT(z, Sin, Sin<F64>, Sin<F64>, Sin<F64>, 484.94f, 484.94f, 484.94f)
ARQ_EXPORT(c, Cos, Cos<F32>, Cos<F32>, Cos<F32>, 504.79f, 504.79f, 504.79f)
ARQ_EXPORT(z, Cos, Cos<F64>, Cos<F64>, Cos<F64>, 464.42f, 464.42f, 464.42f)
ARQ_EXPORT(c, Tan, Tan<F32>, Tan<F32>, Tan<F32>, 560.96f, 560.96f, 560.96f)
ARQ_EXPORT(z, Tan, Tan<F64>, Tan<F64>, Tan<F64>, 521.87f, 521.87f, 521.87f)
ARQ_EXPORT(c, Sinh, Sinh<F32>, Sinh<F32>, Sinh<F32>, 461.11f, 461.11f, 461.11f)
ARQ_EXPORT(z, Sinh, Sinh<F64>, Sinh<F64>, Sinh<F64>, 428.0f, 428.0f, 428.0f)
ARQ_EXPORT(c, Cosh, Cosh<F32>, Cosh<F32>, Cosh<F32>, 458.42f, 458.42f, 458.42f)
ARQ_EXPORT(z, Cosh, Cosh<F64>, Cosh<F64>, Cosh<F64>, 429.66f, 429.66f, 429.66f)
ARQ_EXPORT(c, Tanh, Tanh<F32>, Tanh<F32>, Tanh<F32>, 502.33f, 502.33f, 502.33f)
ARQ_EXPORT(z, Tanh, Tanh<F64>, Tanh<F64>, Tanh<F64>, 442.64f, 442.64f, 442.64f)

}  // namespace vecmath
