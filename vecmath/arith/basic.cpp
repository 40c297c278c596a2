// Magnitude, square, reciprocal and exponent.
#include <cmath>
#include <limits>

#include "common/bits.hpp"
#include "vecmath/frame/dispatch.hpp"

namespace vecmath {

namespace {

// x times a 1 that has the sign of x: NaNs keep theirs. It runs in the caller's own control state and reads
// no mode.
template <class V>
struct Abs : Kernel {
  static constexpr Sse sse = Sse::asFound;
  static void eval(V x, V& y) {
    const V one = V{} + 1;
    y = x * (V)(((Integers<V>)x & (Integers<V>)-V{}) | (Integers<V>)one);
  }
};
// With increments the sign is cleared, of NaNs too, and adding zero flushes what the mode wants flushed.
template <class V>
struct AbsStrided : Kernel {
  static constexpr bool singleStep = true;
  static void eval(V x, V& y) { y = abs(x) + 0; }
};

template <class V>
struct Sqr : Kernel {
  static constexpr bool singleStep = true;
  static void eval(V x, V& y) { y = x * x; }
};

template <class V>
struct Inv : Kernel {
  using T = typename Lanes<V>::Element;
  static constexpr char name[] = "Inv";

  static auto eval(V x, V& y) {
    y = 1 / x;
    return x == 0;
  }
  static int special(T x, T& y) {
    y = 1 / x;
    return x == 0 ? singularity : noError;
  }
};
// The processor's estimate, within 2^-11.4, where neither x nor 1/x is subnormal.
struct InvEP : Inv<F32> {
  static I32 eval(F32 x, F32& y) {
    y = reciprocalEstimate(x);
    return outside(x, 0x1p-126f, 0x1.ffd002p125f);
  }
};

// The exponent of the leading bit.
template <class V>
struct Logb : Kernel {
  using T = typename Lanes<V>::Element;
  static constexpr char name[] = "Logb";

  static auto eval(V x, V& y) {
    using Limits = std::numeric_limits<T>;
    const Integers<V> exponent = ((Integers<V>)abs(x) >> (Limits::digits - 1)) - (Limits::max_exponent - 1);
    if constexpr (isFloat<V>)
      y = toFloat(exponent);
    else
      y = toDouble(exponent);
    return notNormal(x);
  }
  static int special(T x, T& y) {
    if (x == 0) {
      y = -1 / std::fabs(x);
      return outsideDomain;
    }
    constexpr int lowest = std::numeric_limits<T>::min_exponent - std::numeric_limits<T>::digits;
    y = std::fabs(x * 1);
    if (std::isfinite(x)) y = static_cast<int>(std::bit_width(bits(y))) - 1 + lowest;
    return noError;
  }
};

template <class K>
using AllSlots = Slots<K, K, K>;

}  // namespace

ARQ_TABLE(s, Abs, AllSlots<Abs<F32>>::unit(0.81f, 0.81f, 0.81f))
ARQ_TABLE(s, AbsI, AllSlots<AbsStrided<F32>>::strided<zyn_arq_kernel_sAbs_ttab>(0.81f, 0.81f, 0.81f))
ARQ_TABLE(d, Abs, AllSlots<Abs<F64>>::unit(1.41f, 1.41f, 1.41f))
ARQ_TABLE(d, AbsI, AllSlots<AbsStrided<F64>>::strided<zyn_arq_kernel_dAbs_ttab>(1.41f, 1.41f, 1.41f))
ARQ_EXPORT_ALL(Sqr, 0.49f, 0.71f)
ARQ_EXPORT(s, Inv, Inv<F32>, Inv<F32>, InvEP, 1.153f, 1.153f, 0.964f)
ARQ_EXPORT(d, Inv, Inv<F64>, Inv<F64>, Inv<F64>, 3.036f, 3.036f, 3.036f)
ARQ_EXPORT_ALL(Logb, 1.469f, 2.811f)

}  // namespace vecmath
