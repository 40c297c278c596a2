// a^b = e^(b ln a), with one exponent for each element or one for all
//
//   float   0.51 ulp
//   double  0.51 ulp; up to 4 in a part that is tiny beside the other one
#include "vecmath/complex/elementary.hpp"
#include "vecmath/complex/factors.hpp"

namespace vecmath {

namespace {

struct PowOf {
  // NaNs where b ln a is beyond the reach of the factors
  template <class N>
  static C64 of(const C64& a, const C64& b) {
    const Polar<N> polar(a);
    const N size = shortened(timesPower(polar.twiceLog, 0.5)), angle = shortened(flipSign(polar.angle, a.im));
    const N re = number<N>(b.re), im = number<N>(b.im);
    const F64 sign = b.re * leading(angle) + b.im * leading(size);  // for an angle of zero
    return exponentialOf(sumOf(re * size, timesPower(im * angle, -1)), sumOf(re * angle, im * size), sign);
  }

 private:
  static C64 exponentialOf(auto x, auto y, F64 sign) {
    const F64 re = sum(x), im = sum(y);
    const I64 beyond = (abs(re) > 600) | (abs(im) > 65536);
    const C64 r = factors(masked(~beyond, re), masked(~beyond, select(im == 0, sign, im)), x, y);
    const F64 nan = constant<std::numeric_limits<double>::quiet_NaN()>;
    return {select(beyond, nan, r.re), select(beyond, nan, r.im)};
  }
  static C64 factors(F64 re, F64 im, F64, F64) {
    const F64 size = exponential<F64>(re);
    const auto [sine, cosine] = circular<F64>(im);
    return {size * cosine, size * sine};
  }
  static C64 factors(F64 re, F64 im, LongF64 x, LongF64 y) {
    const LongF64 size = exponential<LongF64>(re, (x.high - re) + x.low);
    const auto [sine, cosine] = circular<LongF64>(im, (y.high - im) + y.low);
    return {product(size, cosine), product(size, sine)};
  }
};

template <class V>
struct Pow : ElementaryKernel<V> {
  using typename ElementaryKernel<V>::Numbers;
  using typename ElementaryKernel<V>::Number;
  static constexpr char name[] = "Pow";
  static constexpr int abreast = 2;

  static Integers<V> eval(Numbers a, Numbers b, Numbers& r) {
    Integers<V> left = aside(a) | aside(b) | ((a.re == 0) & (a.im == 0));
    a = harmless(a, left), b = harmless(b, left);
    if constexpr (isFloat<V>) {
      r = byHalves([](const C64& a, const C64& b) { return PowOf::of<F64>(a, b); }, a, b);
      return left | outside(r.re, 0, INFINITY) | outside(r.im, 0, INFINITY);
    } else {
      r = PowOf::of<LongF64>(a, b);
      const auto rough = [](F64 x) { return outside(x, 0x1p-960, INFINITY) & (x != 0); };
      return left | rough(r.re) | rough(r.im);
    }
  }
  static int special(Number a, Number b, Number& r) {
    r = rounded<typename Lanes<V>::Element>(extCPow({a.re, a.im}, {b.re, b.im}));
    return overflowStatus<Excuse::zeroToo>(r, a, b);
  }
};

template <class V>
struct Powx : Pow<V> {
  using typename Pow<V>::Numbers;
  using typename Pow<V>::Number;
  static constexpr char name[] = "Powx";
  Numbers exponents;
  Number exponent;
  auto eval(Numbers a, Numbers& r) const { return Pow<V>::eval(a, exponents, r); }
  int special(Number a, Number& r) const { return Pow<V>::special(a, exponent, r); }

  static void run(int n, Strided<const Number> a, Strided<Number> r, Number b) {
    const Numbers all{broadcast(b.re), broadcast(b.im)};
    Call<Powx>{{{}, all, b}, {a}, {r}}.run(n);
  }
};

}  // namespace

ARQ_EXPORT(c, Pow, Pow<F32>, Pow<F32>, Pow<F32>, 971.02f, 971.02f, 971.02f)
ARQ_EXPORT(z, Pow, Pow<F64>, Pow<F64>, Pow<F64>, 939.52f, 939.52f, 939.52f)
ARQ_EXPORT(c, Powx, Powx<F32>, Powx<F32>, Powx<F32>, 971.54f, 971.54f, 971.54f)
ARQ_EXPORT(z, Powx, Powx<F64>, Powx<F64>, Powx<F64>, 935.71f, 935.71f, 935.71f)

}  // namespace vecmath
