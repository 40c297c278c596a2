// (scaleA a + shiftA) / (scaleB b + shiftB). Without increments a vector whose scale is 0 is not read: it
// may hold anything.
#include "common/bits.hpp"
#include "vecmath/frame/dispatch.hpp"

namespace vecmath {

namespace {

template <class V>
struct Fraction : Kernel {
  static constexpr Sse sse = isFloat<V> ? Sse::byMode : Sse::noFlush;
  V scaleA, shiftA, scaleB, shiftB;

  void eval(V a, V b, V& r) const { r = divide(linear(a, scaleA, shiftA), linear(b, scaleB, shiftB)); }

  static V linear(V x, V scale, V shift) { return sum(product(x, scale), shift); }
  // In floats a denominator of zero gives NaN, never an infinity.
  static V divide(V numerator, V denominator) {
    const V quotient = numerator / denominator;
    return isFloat<V> ? (V)((Integers<V>)computed(quotient) | (denominator == 0)) : quotient;
  }
};
template <class V>
struct ConstantNumerator : Fraction<V> {
  void eval(V b, V& r) const { r = this->divide(this->shiftA, this->linear(b, this->scaleB, this->shiftB)); }
};
template <class V>
struct ConstantDenominator : Fraction<V> {
  void eval(V a, V& r) const { r = product(this->linear(a, this->scaleA, this->shiftA), 1 / this->shiftB); }
};

template <class V>
struct LinearFrac {
  using T = typename Lanes<V>::Element;

  static void run(int n, Strided<const T> a, Strided<const T> b, Strided<T> r, T scaleA, T shiftA, T scaleB,
                  T shiftB) {
    const Fraction<V> fraction{
        {}, broadcast(scaleA), broadcast(shiftA), broadcast(scaleB), broadcast(shiftB)};
    const bool contiguous = a.increment == 1 && b.increment == 1 && r.increment == 1;
    if (contiguous && isZero(scaleB))
      Call<ConstantDenominator<V>>{{fraction}, {a}, {r}}.run(n);
    else if (contiguous && isZero(scaleA))
      Call<ConstantNumerator<V>>{{fraction}, {b}, {r}}.run(n);
    else
      Call<Fraction<V>>{fraction, {a, b}, {r}}.run(n);
  }
  static bool isZero(T x) { return bits(x) << 1 == 0; }  // whatever counts as zero in the caller's state
};

}  // namespace

ARQ_EXPORT_ALL(LinearFrac, 2.055f, 6.05f)

}  // namespace vecmath
