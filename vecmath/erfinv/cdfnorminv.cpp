// The quantile of the normal distribution, (2x - 1) sqrt(2) S(w) with w = 2x up to 1 and 2 - 2x beyond
//
// The largest errors found, and the arguments next to which they were:
//            HA                         LA                      EP
//   float    0.502 ulp at 0.314026      2.90 ulp at 0.026331    6.8e-5 at 0.25
//   double   0.503 ulp at 3.06681e-50   2.70 ulp at 0.0285921   7.5e-9 at 0.25
//
// Without increments all but HA of doubles compute in the caller's rounding; the others have a name of their
// own in reports.
#include "vecmath/parts/erfinv_kernels.hpp"
#include "vecmath/parts/erfinv_tail.hpp"
#include "vecmath/scalar/erfinv.hpp"

namespace vecmath {

namespace {

enum Form { unit, strided };

template <class V, Form form>
struct CdfNormInv : Kernel {
  using T = typename Lanes<V>::Element;
  static constexpr bool dropsExceptions = true;
  static constexpr auto name = form == unit ? "CdfNormInv" : "CdfNormInvI";
  static constexpr Sse sse = form == unit ? Sse::asFound : Sse::byMode;
  static Integers<V> again(V x, V& y) { return farOut<quantileTail>(x, y, constant<1.0>); }
  static int special(T x, T& y) { return cdfNormInv(x, y); }
  static Integers<V> outside(V x) {
    constexpr double least = form == unit ? (isFloat<V> ? 0x1p-25 : 0x1p-54)
                             : isFloat<V> ? 0x1.000002p-24
                                          : 0x1.00001p-53;
    return outsideBySign(x, T(least), T(1));
  }
};
template <class V, const auto& rows, Form form>
struct CdfNormInvByRows : CdfNormInv<V, form> {
  using T = typename Lanes<V>::Element;
  static Integers<V> eval(V x, V& y) {
    const V twice = x + x;
    y = (twice - constant<T(1)>)*reduced<rows>(outerSides(twice));
    return CdfNormInv<V, form>::outside(x);
  }
};
template <Form form>
struct FloatHA : CdfNormInv<F32, form> {
  static constexpr int abreast = 2;
  static I32 eval(F32 x, F32& y) {
    y = CdfNormInvFloatHA::value(x);
    return CdfNormInv<F32, form>::outside(x);
  }
};
struct DoubleHA : CdfNormInv<F64, strided> {
  static constexpr char name[] = "CdfNormInv";
  static constexpr int abreast = 2;
  static I64 eval(F64 x, F64& y) {
    y = CdfNormInvDoubleHA::value(x);
    return outside(x);
  }
};

template <Form form>
using Floats = Slots<CdfNormInvByRows<F32, quantileFloatLA, form>, FloatHA<form>,
                     CdfNormInvByRows<F32, quantileFloatEP, form>>;
template <Form form>
using Doubles = Slots<CdfNormInvByRows<F64, quantileDoubleLA, form>, DoubleHA,
                      CdfNormInvByRows<F64, quantileDoubleEP, form>>;

}  // namespace

ARQ_TABLE(s, CdfNormInv, Floats<unit>::unit(7.53f, 14.69f, 6.36f))
ARQ_TABLE(s, CdfNormInvI, Floats<strided>::strided<zyn_arq_kernel_sCdfNormInv_ttab>(7.53f, 14.69f, 6.36f))
ARQ_TABLE(d, CdfNormInv, Doubles<unit>::unit(24.35f, 33.465f, 13.47f))
ARQ_TABLE(d, CdfNormInvI, Doubles<strided>::strided<zyn_arq_kernel_dCdfNormInv_ttab>(24.35f, 33.465f, 13.47f))

}  // namespace vecmath
