// erfc^-1(x) = (1 - x) S(w), with w = x up to 1 and 2 - x beyond
//
// The largest errors found, and the arguments next to which they were:
//            HA                         LA                     EP
//   float    0.502 ulp at 0.251292      3.14 ulp at 0.500005   6.8e-5 at 1.5
//   double   0.504 ulp at 1.19798e-22   2.57 ulp at 0.219921   7.5e-9 at 0.5
#include "vecmath/parts/erfinv_kernels.hpp"
#include "vecmath/parts/erfinv_tail.hpp"
#include "vecmath/scalar/erfinv.hpp"

namespace vecmath {

namespace {

template <class V>
struct ErfcInv : Kernel {
  using T = typename Lanes<V>::Element;
  static constexpr bool dropsExceptions = true;
  static constexpr char name[] = "ErfcInv";
  static Integers<V> again(V x, V& y) { return farOut<inverseErfcTail>(x, y, F64{}); }
  static int special(T x, T& y) { return erfcInv(x, y); }
  static Integers<V> outside(V x) {
    constexpr T least = isFloat<V> ? 0x1.000002p-24 : 0x1.00001p-53;
    return outsideBySign(x, least, T(2));
  }
};
template <class V, const auto& rows>
struct ErfcInvByRows : ErfcInv<V> {
  using T = typename Lanes<V>::Element;
  static Integers<V> eval(V x, V& y) {
    y = (constant<T(1)> - x) * reduced<rows>(outerSides(x));
    return ErfcInv<V>::outside(x);
  }
};
template <class V, class K>
struct ErfcInvExactly : ErfcInv<V> {
  static constexpr int abreast = 2;
  static Integers<V> eval(V x, V& y) {
    y = K::value(x);
    return ErfcInv<V>::outside(x);
  }
};

// Without increments these two compute in the caller's rounding, and give -0 for 1.
template <const auto& rows>
struct ErfcInvUnit : ErfcInv<F64> {
  static constexpr Sse sse = Sse::asFound;
  static I64 eval(F64 x, F64& y) {
    y = -((x - constant<1.0>)*reduced<rows>(outerSides(x)));
    return outsideBySign(x, 0x1p-53, 2.0);
  }
};
template <const auto& rows>
struct ErfcInvStrided : ErfcInvByRows<F64, rows> {
  static constexpr char name[] = "ErfcInvI";
};

using FloatLA = ErfcInvByRows<F32, inverseErfFloatLA>;
using FloatHA = ErfcInvExactly<F32, ErfcInvFloatHA>;
using FloatEP = ErfcInvByRows<F32, inverseErfFloatEP>;
using DoubleHA = ErfcInvExactly<F64, ErfcInvDoubleHA>;

}  // namespace

ARQ_EXPORT(s, ErfcInv, FloatLA, FloatHA, FloatEP, 7.157f, 15.253f, 5.206f)
using Unit = Slots<ErfcInvUnit<inverseErfDoubleLA>, DoubleHA, ErfcInvUnit<inverseErfDoubleEP>>;
using Strides = Slots<ErfcInvStrided<inverseErfDoubleLA>, DoubleHA, ErfcInvStrided<inverseErfDoubleEP>>;
ARQ_TABLE(d, ErfcInv, Unit::unit(24.6f, 33.341f, 13.84f))
ARQ_TABLE(d, ErfcInvI, Strides::strided<zyn_arq_kernel_dErfcInv_ttab>(24.6f, 33.341f, 13.84f))

}  // namespace vecmath
