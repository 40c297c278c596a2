// a b and a conj(b)
//
//   LA, HA  0.5 ulp in both parts: floats by way of doubles, doubles by exact products
//   EP      the plain formula, and the same as HA where it has lost 10 (float) or 20 binary digits
//
// Doubles are the nearest ones to the exact results, however close these come to halfway between two.
#include "vecmath/complex/scaled.hpp"
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/scalar/complex.hpp"

namespace vecmath {

namespace {

// The product with an infinite or a NaN part. An infinity counts as such even beside a NaN.
template <class T>
Complex<T> openProduct(Complex<T> a, Complex<T> b) {
  const bool zero = isZero(a) || isZero(b);
  if (!zero && ((isInfinite(a) && (isInfinite(b) || !hasNaN(b))) || (isInfinite(b) && !hasNaN(a)))) {
    if (isInfinite(a)) a = direction(a);
    if (isInfinite(b)) b = direction(b);
    constexpr T infinity = std::numeric_limits<T>::infinity();
    return {(a.re * b.re - a.im * b.im) * infinity, (a.im * b.re + a.re * b.im) * infinity};
  }
  const auto firstNaN = [](auto... parts) {
    for (const T part : {parts...})
      if (std::isnan(part)) return part * 1;
    return opaque(T{0}) * std::numeric_limits<T>::infinity();
  };
  return {firstNaN(b.re, a.re, a.im, b.im), firstNaN(a.im, b.re, a.re, b.im)};
}

// ---- Floats

C64 product(C64 a, C64 b) { return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re}; }

struct MulFloat : Kernel {
  using Numbers = C32;
  static constexpr char name[] = "Mul";
  static I32 eval(C32 a, C32 b, C32& r) {
    const auto low = [](C32 z) { return C64{widenLow(z.re), widenLow(z.im)}; };
    const auto high = [](C32 z) { return C64{widenHigh(z.re), widenHigh(z.im)}; };
    const C64 first = product(low(a), low(b)), second = product(high(a), high(b));
    r = {narrow(first.re, second.re), narrow(first.im, second.im)};
    return notFinite(r);
  }
  static int special(Complex<float> a, Complex<float> b, Complex<float>& r) {
    if (isFinite(a) && isFinite(b)) return overflow;
    r = openProduct(a, b);
    return noError;
  }
};

// ---- Doubles

// Marks the sums halfway between two doubles but for what `exact` has lost, which decides how to round. Their
// low part is a power of two.
I64 isMidway(const TwoProducts<F64>& p) {
  const I64 marks = ((I64)p.exact.low << 12 == 0) & (p.exact.low != 0);
  return signs(marks) == 0 ? marks : marks & (p.lost != 0);
}

struct MulDouble : Kernel {
  using Numbers = C64;
  static constexpr char name[] = "Mul";
  static constexpr X87 x87 = X87::precision64;

  static I64 eval(C64 a, C64 b, C64& r) {
    const I64 left =
        outsideAndNotZero(a, 0x1p-459, 0x1.6a09ep510) | outsideAndNotZero(b, 0x1p-459, 0x1.6a09ep510);
    if (signs(left) != 0) [[unlikely]] {
      if (signs(~left) == 0) return left;
      a = harmless(a, left), b = harmless(b, left);
    }
    const TwoProducts re(a.re, b.re, -a.im, b.im), im(a.im, b.re, a.re, b.im);
    r = {settled(sum(re.exact), re.plain), settled(sum(im.exact), im.plain)};
    return left | isMidway(re) | isMidway(im);
  }
  static I64 again(C64 a, C64 b, C64& r) {  // doubles of any size
    const I64 served = isServed(a, b);
    if (signs(served) == 0) return ~served;
    a = masked(served, a), b = masked(served, b);  // or infinities would raise flags
    const auto part = [](const ScaledProducts& p) {
      const auto& [exact, lost, plain] = p.sum;
      return rounded({settled(exact.high, plain), exact.low}, p.power, lost);
    };
    r = {part(scaledProducts(a.re, b.re, -a.im, b.im)), part(scaledProducts(a.im, b.re, a.re, b.im))};
    return ~served | notFinite(r);
  }
  static int special(Complex<double> a, Complex<double> b, Complex<double>& r) {
    a = asRead(a), b = asRead(b);
    if (!isFinite(a) || !isFinite(b)) {
      r = openProduct(a, b);
      return noError;
    }
    if (isInfinite(r)) return overflow;  // which `again` has found
    const auto part = [](const TwoProducts<long double>& p) { return settled(toOdd(p.exact), p.plain); };
    r = rounded<double>({part({a.re, b.re, -a.im, b.im}), part({a.im, b.re, a.re, b.im})});
    return isInfinite(r) ? overflow : noError;
  }
};

// ---- Both

// The plain formula, as long as neither part of the result has lost more digits than `share` says: the second
// product may have cancelled most of the first, or be infinite.
template <class Exact, auto share>
struct MulEP : Exact {
  using Numbers = typename Exact::Numbers;
  using Number = typename Lanes<Numbers>::Element;
  static auto eval(Numbers a, Numbers b, Numbers& r) {
    const Products of(a, b);
    r = of.sums();
    return ~(of.keepsRe(r) & of.keepsIm(r));
  }
  // A part of zero is right all the same where both products are zero, as those of real numbers are, or where
  // they are one and the same, as in a number times its conjugate.
  static auto again(Numbers a, Numbers b, Numbers& r) {
    const Products of(a, b);
    r = of.sums();
    const auto same = (r.im == 0) & (a.re == b.re) & (abs(a.im) == abs(b.im));
    auto left = ~((of.keepsRe(r) | ((of.p == 0) & (of.q == 0))) &
                  (of.keepsIm(r) | ((of.s == 0) & (of.t == 0)) | same));
    if (signs(left) == 0) return left;
    a = masked(left, a), b = masked(left, b);  // or the others would raise flags
    Numbers exact{};
    auto still = Exact::eval(a, b, exact);
    if constexpr (requires { &Exact::again; })
      if (signs(still) != 0) [[unlikely]] {
        Numbers other{};
        const auto last = Exact::again(a, b, other);
        exact = select(still, other, exact);
        still &= last;
      }
    r = select(left, exact, r);
    return left & still;
  }
  static int special(Number a, Number b, Number& r) {
    Exact::special(a, b, r);
    return noError;
  }

 private:
  struct Products {
    decltype(Numbers::re) p, q, s, t;
    Products(const Numbers& a, const Numbers& b)
        : p(a.re * b.re), q(a.im * b.im), s(a.im * b.re), t(a.re * b.im) {}
    Numbers sums() const { return {p - q, s + t}; }
    auto keepsRe(const Numbers& r) const { return abs(q) * share < abs(r.re); }
    auto keepsIm(const Numbers& r) const { return abs(t) * share < abs(r.im); }
  };
};
using MulFloatEP = MulEP<MulFloat, 0x1p-10f>;
using MulDoubleEP = MulEP<MulDouble, 0x1p-20>;

template <class K>
struct ByConjugate : K {
  static constexpr char name[] = "MulByConj";
  using Numbers = typename K::Numbers;
  using Number = typename Lanes<Numbers>::Element;
  static auto eval(Numbers a, Numbers b, Numbers& r) { return K::eval(a, conjugate(b), r); }
  static int special(Number a, Number b, Number& r) { return K::special(a, conjugate(b), r); }
};
template <class K>  // of kernels with a second way
struct ByConjugateAgain : ByConjugate<K> {
  using typename ByConjugate<K>::Numbers;
  using typename ByConjugate<K>::Number;
  static auto again(Numbers a, Numbers b, Numbers& r) { return K::again(a, conjugate(b), r); }
};

// A vector times its own conjugate, as for |z|^2: nothing cancels, and the imaginary part is zero.
template <class K>
struct OwnConjugate : Kernel {
  using Numbers = typename K::Numbers;
  using Number = typename K::Number;
  static auto eval(Numbers z, Numbers& r) {
    r = Numbers{z.re * z.re + z.im * z.im, {}};
    return outside(r.re, 0, INFINITY);
  }
  static int special(Number z, Number& r) { return K::special(z, z, r); }
};
template <class K>
struct ByConjugateEP : ByConjugateAgain<K> {
  using typename ByConjugate<K>::Number;
  static void run(int n, Strided<const Number> a, Strided<const Number> b, Strided<Number> r) {
    if (a.base == b.base && a.increment == b.increment) return withItself(n, a, r);
    Call<ByConjugateAgain<K>>{{}, {a, b}, {r}}.run(n);
  }

 private:
  // Beside the other way it would cost short calls 5 ns.
  [[gnu::noinline]] static void withItself(int n, Strided<const Number> a, Strided<Number> r) {
    Call<OwnConjugate<ByConjugate<K>>>{{}, {a}, {r}}.run(n);
  }
};

}  // namespace

ARQ_EXPORT(c, Mul, MulFloat, MulFloat, MulFloatEP, 9.29f, 9.29f, 3.977f)
ARQ_EXPORT(z, Mul, MulDouble, MulDouble, MulDoubleEP, 62.608f, 62.608f, 8.608f)
ARQ_EXPORT(c, MulByConj, ByConjugate<MulFloat>, ByConjugate<MulFloat>, ByConjugateEP<MulFloatEP>, 9.29f,
           9.29f, 3.979f)
ARQ_EXPORT(z, MulByConj, ByConjugateAgain<MulDouble>, ByConjugateAgain<MulDouble>, ByConjugateEP<MulDoubleEP>,
           62.525f, 62.525f, 8.611f)

}  // namespace vecmath
