// acosh x = ln(1 + m + sqrt(m² + 2m)), m = x - 1
//
//   float   HA  0.55 ulp   LA  2.6 ulp          EP  2^-12.7
//   double  HA  0.71 ulp   LA and EP  2.5 ulp
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/hyper/inverse.hpp"

namespace vecmath {

namespace {

// What the kernels below share: the range tests and the scalar answers for arguments that the
// vectors leave out.
template <class V>
struct Acosh : Kernel {
  static constexpr bool dropsExceptions = true;
  using Vector = V;
  static constexpr int abreast = 8;
  using T = typename Lanes<V>::Element;
  static constexpr char name[] = "Acosh";
  static auto large(V x) { return outsidePositive(x, T(1), T(0x1p30)); }
  static auto outside(V x) { return outsidePositive(x, T(1), std::numeric_limits<T>::infinity()); }
  static int special(T x, T& y) {
    // Infinity squared stays infinity and a NaN stays a NaN. What is left lies below 1, -infinity
    // included.
    if (std::isnan(x) || x > 1) {
      y = x * x;
      return noError;
    }
    y = opaque(T(0)) / 0;
    return outsideDomain;
  }
};

template <class V>
struct AcoshHA : Acosh<V> {
  template <bool small>
  static V evaluate(V x) {
    // Next to 1, m loses nothing to cancellation, as x² - 1 would. Its square is split so that
    // root also gets what a rounded m * m lacks. For x = 1.25, m = 0.25, the root of 0.5 + 0.0625
    // is 0.75, and the result ln(1 + 0.75 + 0.25) = ln 2.
    const V m = unlessLarge<small>(x, x - 1), upper = head(m);
    const Pair<V> side = root(m + m, upper * upper, (m - upper) * (m + upper));
    // The root goes first, being never less than m.
    return lnHA<small>(x, side.high, m, side.low);
  }
};
template <class V, class Accuracy>
struct AcoshShorter : Acosh<V> {
  template <bool small>
  static V evaluate(V x) {
    // From 2^30 on m is 0, so that m * m stays finite, and ln uses x instead.
    const V m = unlessLarge<small>(x, x - 1);
    return ln<small, Accuracy>(x, sqrt(m * m + (m + m)), m);
  }
};
template <class V>
using AcoshLA = explog::SmallFirst<AcoshShorter<V, LA>>;
using AcoshFloatEP = explog::SmallFirst<AcoshShorter<F32, EP>>;

}  // namespace

ARQ_EXPORT(s, Acosh, AcoshLA<F32>, explog::SmallFirst<AcoshHA<F32>>, AcoshFloatEP, 13.627f, 20.649f, 10.888f)
ARQ_EXPORT(d, Acosh, AcoshLA<F64>, explog::SmallFirst<AcoshHA<F64>>, AcoshLA<F64>, 29.756f, 49.474f, 29.756f)

}  // namespace vecmath
