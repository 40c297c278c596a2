// a^b = e^(b ln a), with one exponent for each element or one for all
//
//   float   0.51 ulp
//   double  0.51 ulp
//
// Large exponents leave less of a part that is tiny beside the other one: with those near 17,000 one element
// in a hundred is worse in double, at most by 250 ulp among 20,000.
#include "vecmath/complex/any_size.hpp"

namespace vecmath {

namespace {

// Marks the lanes where a^b needs no more of ln a than doubles can hold. Its real part is a tiny square where
// one part of `a` is 1, and matters then only beside an imaginary exponent.
I64 isWithinReach(const C64& a, const C64& b) {
  const F64 most = max(abs(a.re), abs(a.im)),
            lift = select(most < 0x1p-500, constant<0x1p512>, constant<1.0>);
  const F64 larger = most * lift, smaller = min(abs(a.re), abs(a.im)) * lift;
  const auto normal = [](F64 x) { return (x >= 0x1p-1022) & (x < INFINITY); };
  const I64 apart = (I64)larger - (I64)smaller;  // the exponent of their quotient, and 52 digits more
  const I64 near = (apart < 480ll << 52) | ((apart < 1000ll << 52) & ((larger != 1) | (b.re != 0)));
  return normal(larger) & ((smaller == 0) | (normal(smaller) & near)) &
         ~aside(b, {0x1p200, 0x1p200, 0x1p-900}) & ((b.re == 0) | (abs(b.re) > 0x1p-60));
}
inline F64 unscaled(F64 x) { return x; }
inline LongF64 unscaled(LongF64 x) { return x; }
inline LongF64 unscaled(ScaledF64 x) {  // what no double holds becomes zero
  const U64 power = (U64)(max(x.power, constant<-3.0>) + constant<0x1.8p52>);
  const F64 factor = masked(x.power >= -3, (F64)((U64)constant<1.0> + (power << 60)));
  return {x.number.high * factor, x.number.low * factor};
}

// With numbers of type N, and factors of e^(b ln a) of type F
template <class N, class F, class Point = N>
C64 powerOf(const C64& a, const C64& b) {
  const Polar<Point> polar(a);
  const N size = shortened(timesPower(unscaled(polar.twiceLog), 0.5));
  const N angle = shortened(flipSign(unscaled(polar.angle), a.im));
  const N re = number<N>(b.re), im = number<N>(b.im);
  const F64 sign = b.re * leading(angle) + b.im * leading(size);  // for an angle of zero
  const N x = sumOf(re * size, timesPower(im * angle, -1)), y = sumOf(re * angle, im * size);
  const F64 wholeX = sum(x), wholeY = sum(y), phase = select(wholeY == 0, sign, wholeY);
  const auto factors = [](F64 x, F64 phase, auto... low) {
    const F size = exponential<F>(x, low.re...);
    const auto [sine, cosine] = circular<F>(phase, low.im...);
    return C64{product(size, cosine), product(size, sine)};
  };
  // What the rounding of x and y has lost continues them, as long as it is small.
  const auto lost = [](auto a, F64 whole) {
    return masked(abs(whole) < constant<0x1p40>, (a.high - whole) + a.low);
  };
  const auto of = [=](F64 re, F64 phase) {
    if constexpr (std::is_same_v<N, F64>)
      return factors(re, phase);
    else
      return factors(re, phase, C64{lost(x, wholeX), lost(y, wholeY)});
  };
  if constexpr (std::is_same_v<F, ScaledF64>) return of(wholeX, phase);
  // The reach of the factors. Plain numbers leave too little of larger phases.
  constexpr double mostTurned = std::is_same_v<N, F64> ? 1024 : 65536;
  const I64 beyond = (abs(wholeX) > 600) | (abs(wholeY) > mostTurned);
  const C64 r = of(masked(~beyond, wholeX), masked(~beyond, phase));
  const F64 nan = constant<std::numeric_limits<double>::quiet_NaN()>;
  return {select(beyond, nan, r.re), select(beyond, nan, r.im)};
}

template <class V>
struct Pow : ElementaryKernel<V> {
  using typename ElementaryKernel<V>::Numbers;
  using typename ElementaryKernel<V>::Number;
  static constexpr char name[] = "Pow";
  static constexpr int abreast = VECTOR_BYTES == 32 ? 4 : 2;

  static Integers<V> eval(Numbers a, Numbers b, Numbers& r) {
    const Integers<V> left = leftAside(a, b);
    a = harmless(a, left), b = harmless(b, left);
    if constexpr (isFloat<V>) {
      r = byHalves([](const C64& a, const C64& b) { return powerOf<F64, F64>(a, b); }, a, b);
      return left | outside(r.re, 0, INFINITY) | outside(r.im, 0, INFINITY);
    } else {
      r = powerOf<LongF64, LongF64>(a, b);
      const auto rough = [](F64 x) { return outside(x, 0x1p-960, INFINITY) & (x != 0); };
      return left | rough(r.re) | rough(r.im);
    }
  }
  // Results and phases of any size, powers of zero, and missing data
  static Integers<V> again(Numbers a, Numbers b, Numbers& r) {
    Integers<V> left = leftAside(a, b);
    const Integers<V> origin = isZero(a);
    const Integers<V> nan = unordered(a.re, a.im) | unordered(b.re, b.im);
    const Integers<V> infinite = isInfinite(a.re) | isInfinite(a.im) | isInfinite(b.re) | isInfinite(b.im);
    const Integers<V> missing = nan & ~infinite;
    const Integers<V> vanishing = origin & ~nan & ~infinite & (b.re != 0) & ((Integers<V>)b.re > 0);
    r = Numbers{};
    if (signs(~left) != 0) {
      const auto of = [](const C64& a, const C64& b) { return powerOf<LongF64, ScaledF64>(a, b); };
      const Numbers x = harmless(a, left), y = harmless(b, left);
      if constexpr (isFloat<V>)
        r = byHalves(of, x, y);
      else
        r = of(x, y);
    }
    if constexpr (!isFloat<V>) {  // bases of any size, and exponents with a tiny imaginary part
      const C64 base = masked(~nan, a), exponent = masked(~nan, b);
      const I64 far = left & ~nan & isWithinReach(base, exponent);
      if (signs(far) != 0) {
        r = select(far, powerOf<LongF64, ScaledF64, Far>(harmless(a, ~far), harmless(b, ~far)), r);
        left &= ~far;
      }
    }
    r = select(vanishing, {V{}, flipSign(V{}, masked(b.im != 0, -b.im))}, r);
    const V sums = sum(sum(masked(missing, a.re), masked(missing, a.im)),
                       sum(masked(missing, b.re), masked(missing, b.im)));
    r = select(missing, {sums, sums}, r);
    return (left & ~vanishing & ~missing) | isInfinite(r.re) | isInfinite(r.im);
  }
  static int special(Number a, Number b, Number& r) {
    const bool found = isFinite(a) && isFinite(b) && isInfinite(r);  // only to be reported
    if (!found) r = rounded<typename Lanes<V>::Element>(extCPow({a.re, a.im}, {b.re, b.im}));
    return overflowStatus<Excuse::zeroToo>(r, a, b);
  }

 private:
  static Integers<V> isZero(const Numbers& a) { return (a.re == 0) & (a.im == 0); }
  static Integers<V> leftAside(const Numbers& a, const Numbers& b) { return aside(a) | aside(b) | isZero(a); }
};

template <class V>
struct Powx : Pow<V> {
  using typename Pow<V>::Numbers;
  using typename Pow<V>::Number;
  static constexpr char name[] = "Powx";
  Numbers exponents;
  Number exponent;
  auto eval(Numbers a, Numbers& r) const { return Pow<V>::eval(a, exponents, r); }
  auto again(Numbers a, Numbers& r) const { return Pow<V>::again(a, exponents, r); }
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
