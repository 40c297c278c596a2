// asinh x = ln(1 + a + (sqrt(1 + a²) - 1)), a = |x|, with the sign of x
//
//   float   HA  0.58 ulp   LA  2.2 ulp          EP  2^-12.8
//   double  HA  0.72 ulp   LA and EP  2.1 ulp
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/hyper/inverse.hpp"

namespace vecmath {

namespace {

template <class V>
struct Asinh : Kernel {
  static constexpr bool dropsExceptions = true;
  using Vector = V;
  static constexpr int abreast = 8;
  using T = typename Lanes<V>::Element;
  static constexpr char name[] = "Asinh";
  static auto large(V x) { return ::outside(x, T(0), T(0x1p30)); }
  static auto outside(V x) { return ::outside(x, T(0), std::numeric_limits<T>::infinity()); }
  static int special(T x, T& y) {
    y = x + x;
    return noError;
  }
};

template <class V>
struct AsinhHA : Asinh<V> {
  using T = typename Lanes<V>::Element;
  template <bool small>
  static V evaluate(V x) {
    const V size = abs(x), a = unlessLarge<small>(size, size), upper = head(a);
    const Pair<V> side = root(V{} + 1, upper * upper, (a - upper) * (a + upper));
    const V ln = lnHA<small>(size, a, side.high - 1, side.low),
            itself = size * constant<T(1)>;  // or 0, if subnormal numbers count so
    return withSignOf(x, select(size < tiny<V>, itself, ln));
  }
};
template <class V, class Accuracy>
struct AsinhShorter : Asinh<V> {
  template <bool small>
  static V evaluate(V x) {
    const V size = abs(x), a = unlessLarge<small>(size, size), square = a * a;
    return withSignOf(x, ln<small, Accuracy>(size, a, square / (sqrt(square + 1) + 1)));
  }
};
template <class V>
using AsinhLA = explog::SmallFirst<AsinhShorter<V, LA>>;
using AsinhFloatEP = explog::SmallFirst<AsinhShorter<F32, EP>>;

}  // namespace

ARQ_EXPORT(s, Asinh, AsinhLA<F32>, explog::SmallFirst<AsinhHA<F32>>, AsinhFloatEP, 19.954f, 21.558f, 17.133f)
ARQ_EXPORT(d, Asinh, AsinhLA<F64>, explog::SmallFirst<AsinhHA<F64>>, AsinhLA<F64>, 43.854f, 48.642f, 43.854f)

}  // namespace vecmath
