// (scaleA a + shiftA) / (scaleB b + shiftB). Without increments a vector whose scale is 0 is not read: it
// may hold anything.
#include "common/bits.hpp"
#include "vecmath/dispatch.hpp"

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

  static void unit(int n, const T* a, const T* b, T scaleA, T shiftA, T scaleB, T shiftB, T* r) {
    const auto fraction = withScalars(scaleA, shiftA, scaleB, shiftB);
    const auto isZero = [](T x) {
      return bits(x) << 1 == 0;
    };  // whatever counts as zero in the caller's state
    if (isZero(scaleB))
      Call<ConstantDenominator<V>>{{fraction}, {{a}}, {{r}}}.run(n);
    else if (isZero(scaleA))
      Call<ConstantNumerator<V>>{{fraction}, {{b}}, {{r}}}.run(n);
    else
      Call<Fraction<V>>{fraction, {{a}, {b}}, {{r}}}.run(n);
  }
  template <auto& table, int slot>
  static void strided(int n, const T* a, int inca, const T* b, int incb, T scaleA, T shiftA, T scaleB,
                      T shiftB, T* r, int incr) {
    if (inca == 1 && incb == 1 && incr == 1)
      return table.slot[slot](n, a, b, scaleA, shiftA, scaleB, shiftB, r);
    Call<Fraction<V>>{withScalars(scaleA, shiftA, scaleB, shiftB), {{a, inca}, {b, incb}}, {{r, incr}}}.run(
        n);
  }

 private:
  static Fraction<V> withScalars(T scaleA, T shiftA, T scaleB, T shiftB) {
    return {{}, broadcast(scaleA), broadcast(shiftA), broadcast(scaleB), broadcast(shiftB)};
  }
};

}  // namespace

ARQ_EXPORT_ALL(LinearFrac, 2.055f, 6.05f)
