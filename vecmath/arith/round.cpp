// Rounding to integral values, and the fraction that is left. The results are exact, so that one kernel
// serves all accuracies.
#include <cmath>

#include "vecmath/dispatch.hpp"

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
    return outside(x, T{0}, std::numeric_limits<T>::infinity());
  }
  static int special(T x, T& y) {
    y = std::isnan(x) ? x + x : std::copysign(T{0}, x);
    return noError;
  }
};

}  // namespace

ARQ_EXPORT(s, Ceil, Ceil<F32>, Ceil<F32>, Ceil<F32>, 0.578f, 0.578f, 0.578f)
ARQ_EXPORT(d, Ceil, Ceil<F64>, Ceil<F64>, Ceil<F64>, 0.993f, 0.993f, 0.993f)
ARQ_EXPORT(s, Floor, Floor<F32>, Floor<F32>, Floor<F32>, 0.575f, 0.575f, 0.575f)
ARQ_EXPORT(d, Floor, Floor<F64>, Floor<F64>, Floor<F64>, 0.993f, 0.993f, 0.993f)
ARQ_EXPORT(s, Trunc, Trunc<F32>, Trunc<F32>, Trunc<F32>, 0.576f, 0.576f, 0.576f)
ARQ_EXPORT(d, Trunc, Trunc<F64>, Trunc<F64>, Trunc<F64>, 0.992f, 0.992f, 0.992f)
ARQ_EXPORT(s, Rint, Rint<F32>, Rint<F32>, Rint<F32>, 0.578f, 0.578f, 0.578f)
ARQ_EXPORT(d, Rint, Rint<F64>, Rint<F64>, Rint<F64>, 0.993f, 0.993f, 0.993f)
ARQ_EXPORT(s, NearbyInt, NearbyInt<F32>, NearbyInt<F32>, NearbyInt<F32>, 0.576f, 0.576f, 0.576f)
ARQ_EXPORT(d, NearbyInt, NearbyInt<F64>, NearbyInt<F64>, NearbyInt<F64>, 0.993f, 0.993f, 0.993f)
ARQ_EXPORT(s, Round, Round<F32>, Round<F32>, Round<F32>, 1.667f, 1.667f, 1.667f)
ARQ_EXPORT(d, Round, Round<F64>, Round<F64>, Round<F64>, 3.244f, 3.244f, 3.244f)
ARQ_EXPORT(s, Frac, Frac<F32>, Frac<F32>, Frac<F32>, 1.71f, 1.71f, 1.71f)
ARQ_EXPORT(d, Frac, Frac<F64>, Frac<F64>, Frac<F64>, 2.94f, 2.94f, 2.94f)
