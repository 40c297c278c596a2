// erf^-1(x) = x S(1 - |x|)
//
// The largest errors found, and the arguments next to which they were:
//            HA                      LA                     EP
//   float    0.502 ulp at 0.496549   3.30 ulp at 0.499993   6.8e-5 at 0.499999
//   double   0.501 ulp at 0.495433   2.02 ulp at 0.780859   7.5e-9 at 0.5
#include "vecmath/scalar/erfinv.hpp"

#include "vecmath/frame/few.hpp"
#include "vecmath/parts/erfinv_kernels.hpp"

namespace vecmath {

namespace {

template <class V>
struct ErfInv : Kernel {
  static constexpr X87 x87 = X87::precision64;
  using T = typename Lanes<V>::Element;
  static constexpr bool dropsExceptions = true;
  static constexpr char name[] = "ErfInv";
  static int special(T x, T& y) { return erfInv(x, y); }
  // Numbers from 1 on, and those that 1 - |x| would lose. 0 is common, and right without care.
  static Integers<V> outside(V x) {
    constexpr T least = isFloat<V> ? 0x1.000002p-24 : 0x1.00001p-53;
    return ::outside(x, least, T(1)) & (x != 0);
  }
};
template <class V, const auto& rows>
struct ErfInvByRows : ErfInv<V> {
  using T = typename Lanes<V>::Element;
  static Integers<V> eval(V x, V& y) {
    const V a = min(abs(x), constant<T(1) - leastW<V>>);
    y = reduced<rows>(constant<T(1)> - a) * x;
    return ErfInv<V>::outside(x);
  }
};
template <class V, class K>
struct ErfInvExactly : ErfInv<V> {
  static constexpr int abreast = 2;
  static Integers<V> eval(V x, V& y) {
    y = K::value(x);
    return ErfInv<V>::outside(x);
  }
};

using FloatLA = ErfInvByRows<F32, inverseErfFloatLA>;
using FloatHA = ErfInvExactly<F32, ErfInvFloatHA>;
using FloatEP = ErfInvByRows<F32, inverseErfFloatEP>;
using DoubleLA = ErfInvByRows<F64, inverseErfDoubleLA>;
using DoubleHA = ErfInvExactly<F64, ErfInvDoubleHA>;
using DoubleEP = ErfInvByRows<F64, inverseErfDoubleEP>;

}  // namespace

ARQ_EXPORT(s, ErfInv, FloatLA, FloatHA, FloatEP, 6.503f, 15.376f, 4.424f)
ARQ_EXPORT(d, ErfInv, DoubleLA, DoubleHA, DoubleEP, 20.702f, 33.488f, 9.505f)
ARQ_FEW(s, ErfInv, FloatLA, FloatHA, FloatEP)
ARQ_FEW(d, ErfInv, DoubleLA, DoubleHA, DoubleEP)

}  // namespace vecmath
