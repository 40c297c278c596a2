// atanh x = ln(1 + 2a / (1 - a)) / 2, a = |x|, with the sign of x
//
//   float   HA  0.58 ulp   LA  2.2 ulp   EP  2^-12.8
//   double  HA  0.72 ulp   LA  2.27 ulp at 0.74095611007980478   EP  2^-35.0
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/hyper/inverse.hpp"

namespace vecmath {

namespace {

template <class V>
struct Atanh : Kernel {
  static constexpr bool dropsExceptions = true;
  using T = typename Lanes<V>::Element;
  static constexpr char name[] = "Atanh";
  static int special(T x, T& y) {
    if (std::isnan(x)) {
      y = x * x;
      return noError;
    }
    if (std::fabs(x) == 1) {
      y = std::copysign(std::numeric_limits<T>::infinity(), x);
      return singularity;
    }
    y = opaque(T(0)) / 0;
    return outsideDomain;
  }
  // Takes the whole logarithm and halves it here. The lanes it returns are those where |x| is not
  // below 1.
  static auto finish(V x, V ln, V& y) {
    y = withSignOf(x, ln * 0.5);
    return outside(x, T(0), T(1));
  }
};

template <class V>
struct AtanhHA : Atanh<V> {
  static auto eval(V x, V& y) {
    // upper + lower is 1 - a beyond the digits of divisor: the first bracket is what rounding took
    // from it, the second what head cut off.
    const V a = abs(x), divisor = 1 - a, upper = head(divisor),
            lower = ((1 - divisor) - a) + (divisor - upper);
    const V inverse = 1 / divisor, twice = a + a, quotient = head(twice * inverse);
    // The remainder of the division, divided once more, is what quotient lacks. At x = 0.5
    // quotient is 2 and rest 0, which gives ln(3) / 2 = 0.5493.
    const V rest = ((twice - quotient * upper) - quotient * lower) * inverse;
    // With `small` true lnHA does not look at its first argument, so x may keep its sign.
    const V ln = lnHA<true>(x, quotient, rest);
    // Twice a, because finish halves it.
    return Atanh<V>::finish(x, select(a < tiny<V>, twice, ln), y);
  }
};
template <class V, class Accuracy>
struct AtanhShorter : Atanh<V> {
  static constexpr int abreast = 8;
  static auto eval(V x, V& y) {
    const V a = abs(x), twice = a + a;
    // 2a + 2a² / (1 - a) is the same w. Its first part is exact, so that for small a the rounding
    // of the quotient hardly counts.
    return Atanh<V>::finish(x, ln<true, Accuracy>(x, twice, twice * a / (1 - a)), y);
  }
};
template <class V>
using AtanhLA = AtanhShorter<V, LA>;
template <class V>
using AtanhEP = AtanhShorter<V, EP>;

}  // namespace

ARQ_EXPORT(s, Atanh, AtanhLA<F32>, AtanhHA<F32>, AtanhEP<F32>, 15.726f, 17.75f, 13.017f)
ARQ_EXPORT(d, Atanh, AtanhLA<F64>, AtanhHA<F64>, AtanhEP<F64>, 37.359f, 40.376f, 33.829f)

}  // namespace vecmath
