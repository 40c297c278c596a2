// Rounding to integral values, and the fraction that is left. The results are exact, so that one kernel
// serves all accuracies.
#include <cmath>
#include <limits>

#include "vecmath/frame/dispatch.hpp"

namespace vecmath {

namespace {

// Inside a call rounding is to nearest whatever the caller has set, so Rint and NearbyInt differ only in
// the inexact flag, which NearbyInt leaves alone.
template <class V, int direction>
struct Rounded : Kernel {
  static void eval(V x, V& y) { y = rounded<direction>(x); }
};
template <class V>
using Ceil = Rounded<V, _MM_FROUND_CEIL>;
template <class V>
using Floor = Rounded<V, _MM_FROUND_FLOOR>;
template <class V>
using Trunc = Rounded<V, _MM_FROUND_TRUNC>;
template <class V>
using Rint = Rounded<V, _MM_FROUND_RINT>;
template <class V>
using NearbyInt = Rounded<V, _MM_FROUND_NEARBYINT>;

// Ties go away from zero: where |x| was rounded down from a half to an even number, the next one is right.
template <class V>
struct Round : Kernel {
  static void eval(V x, V& y) {
    const V magnitude = abs(x), even = rounded<_MM_FROUND_NINT>(magnitude);
    const Integers<V> tie = magnitude - even == 0.5f;
    y = withSignOf(x, even + (V)(tie & (Integers<V>)(V{} + 1.0f)));
  }
};

template <class V>
struct Frac : Kernel {
  using T = typename Lanes<V>::Element;

  static auto eval(V x, V& y) {
    y = withSignOf(x, x - rounded<_MM_FROUND_TRUNC>(x));  // a zero takes it too
    return outsideBySign(abs(x), T{0}, std::numeric_limits<T>::infinity());
  }
  static int special(T x, T& y) {
    y = std::isnan(x) ? x + x : std::copysign(T{0}, x);
    return noError;
  }
};

}  // namespace

ARQ_EXPORT_ALL(Ceil, 0.578f, 0.993f)
ARQ_EXPORT_ALL(Floor, 0.575f, 0.993f)
ARQ_EXPORT_ALL(Trunc, 0.576f, 0.992f)
ARQ_EXPORT_ALL(Rint, 0.578f, 0.993f)
ARQ_EXPORT_ALL(NearbyInt, 0.576f, 0.993f)
ARQ_EXPORT_ALL(Round, 1.667f, 3.244f)
ARQ_EXPORT_ALL(Frac, 1.71f, 2.94f)

}  // namespace vecmath
