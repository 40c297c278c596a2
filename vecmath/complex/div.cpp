// a / b = a conj(b) / |b|²
//
//   LA, HA  0.5 ulp in both parts: floats by way of doubles, doubles with each factor in two parts
//   EP      the plain formula, with the processor's estimate of 1 / |b|² for floats; no number is special
//
// Doubles are the nearest ones to the exact quotients: what is too close to halfway between two for the
// digits at hand takes a way with more of them.
#include "vecmath/complex/scaled.hpp"
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/scalar/complex.hpp"

namespace vecmath {

namespace {

template <class C>
C timesConjugate(C a, C b) {
  return {a.re * b.re + a.im * b.im, a.im * b.re - a.re * b.im};
}
template <class C, class V>
C plainQuotient(C a, C b, V factor) {
  const C dividend = timesConjugate(a, b);
  return {dividend.re * factor, dividend.im * factor};
}
template <class C>
auto square(C b) {
  return b.re * b.re + b.im * b.im;
}

// The quotient by zero, and those with an infinite or a NaN part
template <class T>
Complex<T> openQuotient(Complex<T> a, Complex<T> b) {
  constexpr T infinity = std::numeric_limits<T>::infinity(), nan = std::numeric_limits<T>::quiet_NaN();
  if (isInfinite(b) && isFinite(a)) {
    using Wide = std::conditional_t<sizeof(T) == 4, double, long double>;  // for the sum of two large parts
    const Complex<T> along = direction(b);
    const auto [re, im] = plainQuotient(Complex<Wide>{a.re, a.im}, {along.re, along.im}, Wide{0});
    return {static_cast<T>(re), static_cast<T>(im)};
  }
  if (isZero(b) && (isInfinite(a) || !hasNaN(a))) {
    const T pole = std::copysign(infinity, b.re);
    return {a.re * pole, a.im * pole};
  }
  if (isInfinite(a) && isFinite(b)) return plainQuotient(direction(a), b, infinity);
  return {nan, nan};
}

// ---- Floats

struct DivFloat : Kernel {
  static constexpr char name[] = "Div";
  static I32 eval(C32 a, C32 b, C32& r) {
    const auto quotient = [](C64 a, C64 b) { return plainQuotient(a, b, 1 / square(b)); };
    const C64 low = quotient({widenLow(a.re), widenLow(a.im)}, {widenLow(b.re), widenLow(b.im)});
    const C64 high = quotient({widenHigh(a.re), widenHigh(a.im)}, {widenHigh(b.re), widenHigh(b.im)});
    r = {narrow(low.re, high.re), narrow(low.im, high.im)};
    return notFinite(r);
  }
  static int special(Complex<float> a, Complex<float> b, Complex<float>& r) {
    if (!isFinite(a) || !isFinite(b) || isZero(b)) {
      r = openQuotient(a, b);
      return noError;
    }
    const Complex<double> divisor = {b.re, b.im}, dividend = timesConjugate({a.re, a.im}, divisor);
    const double by = square(divisor);
    r = {static_cast<float>(dividend.re / by), static_cast<float>(dividend.im / by)};
    return isInfinite(r) ? overflow : noError;
  }
};

// ---- Doubles

// |b|² with a short head, whose products with others are exact, and 1 / |b|²
struct Divisor {
  Pair<F64> square;
  F64 inverse;
  explicit Divisor(Pair<F64> square) : square(square), inverse(1 / sum(square)) {}
  explicit Divisor(C64 b) : Divisor(squareOf(b)) {}
  Pair<F64> operator()(Pair<F64> dividend) const {
    const auto [high, low] = dividend;
    const F64 first = head(high * inverse);
    return {first, ((high - first * square.high) + (low - first * square.low)) * inverse};
  }

 private:
  static Pair<F64> squareOf(C64 b) {
    const Pair<F64> re = split(b.re), im = split(b.im);
    const Pair<F64> heads = add(re.high * re.high, im.high * im.high);
    return join(heads.high, heads.low, squareRest(re) + squareRest(im));
  }
};

struct DivDouble : Kernel {
  static constexpr char name[] = "Div";
  static constexpr X87 x87 = X87::precision64;

  static I64 eval(C64 a, C64 b, C64& r) {
    const auto beyond = [&](double low, double high) {
      return outsideAndNotZero(a, low, high) | outside(b.re, low, high) | outside(b.im, low, high);
    };
    I64 left = beyond(0x1p-200, 0x1p200);
    const bool anySize = signs(left) != 0;
    if (anySize) [[unlikely]] {
      left = beyond(0x1p-459, 0x1.306fep471);
      if (signs(~left) == 0) return left;
      a = harmless(a, left), b = harmless(b, left);
    }
    const Divisor by(b);
    const auto part = [&](const TwoProducts<F64>& dividend) {
      const auto [high, low] = by(dividend.exact);
      const F64 doubt = high * constant<0x1p-74>, r = high + (low - doubt);
      left |= r != high + (low + doubt);
      return settled(r, dividend.plain * by.inverse);
    };
    r = {part({a.re, b.re, a.im, b.im}), part({a.im, b.re, -a.re, b.im})};
    if (anySize) [[unlikely]] {  // tiny quotients have lost lower digits
      const auto tiny = [](F64 x) { return (x != 0) & (abs(x) < constant<0x1p-940>); };
      left |= tiny(r.re) | tiny(r.im);
    }
    return left;
  }
  // Doubles of any size. Real and imaginary divisors need a single division for each part, which rounds
  // right.
  static I64 again(C64 a, C64 b, C64& r) {
    const I64 served = isServed(a, b);
    if (signs(served) == 0) return ~served;
    a = masked(served, a), b = masked(served, b);  // or infinities would raise flags
    const I64 real = b.im == 0, zero = real & (b.re == 0), both = ~real & (b.re != 0);
    // a / iy is a / i by y.
    r = byReal(select(real, a, {a.im, -a.re}), select(real, b, {b.im, -b.re}), zero | both);
    if (signs(both) != 0)
      r = select(both, byAny(masked(both, a), select(both, b, {constant<1.0>, constant<1.0>})), r);
    return zero | notFinite(r);
  }
  static int special(Complex<double> a, Complex<double> b, Complex<double>& r) {
    a = asRead(a), b = asRead(b);
    if (!isFinite(a) || !isFinite(b) || isZero(b)) {
      r = openQuotient(a, b);
      return noError;
    }
    if (isInfinite(r) && !hasNaN(r)) return overflow;  // which `again` has found
    using Long = TwoProducts<long double>;
    const Pair<long double> square = Long(b.re, b.re, b.im, b.im).exact;
    const auto quotient = [=](const Long& dividend) {
      const auto [high, low] = dividend.exact;
      const long double first = high / square.high;
      const Pair<long double> taken = multiply(first, square.high);
      const long double rest = ((high - taken.high) - taken.low) + (low - first * square.low);
      return settled(toOdd({first, rest / square.high}), dividend.plain);
    };
    r = rounded<double>({quotient({a.re, b.re, a.im, b.im}), quotient({a.im, b.re, -a.re, b.im})});
    return isInfinite(r) ? overflow : noError;
  }

 private:
  // b.im is zero, which has a say in the signs of other zeros.
  static C64 byReal(C64 a, C64 b, I64 others) {
    const F64 by = select(others, constant<1.0>, b.re), zero = masked(~others, b.im);
    const auto part = [=](F64 x, F64 y) { return select(x == 0, x / by + y * zero, x / by); };
    return {part(a.re, a.im), part(a.im, -a.re)};
  }
  // Leaves a NaN where the digits don't decide how to round.
  static C64 byAny(C64 a, C64 b) {
    const auto [square, squarePower] = scaledProducts(b.re, b.re, b.im, b.im);
    const Divisor by(join(square.exact.high, square.exact.low));
    const auto part = [&](const ScaledProducts& dividend) {
      const auto& [exact, lost, plain] = dividend.sum;
      const Pair<F64> quotient = by({settled(exact.high, plain), exact.low});
      // Its short head may be a normal number where the quotient is a subnormal one.
      const F64 high = settled(sum(quotient), quotient.high), low = (quotient.high - high) + quotient.low;
      const F64 power = dividend.power - squarePower, doubt = high * constant<0x1p-74>;
      const F64 r = rounded({high, low - doubt}, power, F64{});
      const I64 decided = r == rounded({high, low + doubt}, power, F64{});
      return select(decided, r, constant<std::numeric_limits<double>::quiet_NaN()>);
    };
    return {part(scaledProducts(a.re, b.re, a.im, b.im)), part(scaledProducts(a.im, b.re, -a.re, b.im))};
  }
};

// ---- Both

// Where two NaNs meet, the compiler may choose whose sign the result has, but not in `sum` and `product`.
template <class V>
struct DivEP : Kernel {
  using Numbers = ComplexVector<V>;
  static void eval(Numbers a, Numbers b, Numbers& r) {
    const V factor = inverse(sum(product(b.re, b.re), product(b.im, b.im)));
    const V re = sum(product(a.re, b.re), product(a.im, b.im));
    const V im = product(a.im, b.re) - product(a.re, b.im);
    r = {product(re, factor), product(im, factor)};
  }

 private:
  static F32 inverse(F32 x) { return reciprocalEstimate(x); }
  static F64 inverse(F64 x) { return 1 / x; }
};

}  // namespace

ARQ_EXPORT(c, Div, DivFloat, DivFloat, DivEP<F32>, 12.124f, 12.124f, 3.83f)
ARQ_EXPORT(z, Div, DivDouble, DivDouble, DivEP<F64>, 88.719f, 88.719f, 12.22f)

}  // namespace vecmath
