// sqrt(x² + y²) without overflow or underflow on the way; parts/hypot.hpp tells how.
//
//            HA          LA         EP
//   float    0.63 ulp    1.4 ulp    2^-11.9
//   double   0.54 ulp    2.0 ulp    2^-34.4     HA 0.86 ulp outside of 2^-33 .. 2^33
#include "vecmath/parts/hypot.hpp"

#include "vecmath/frame/dispatch.hpp"

namespace vecmath {

namespace {

template <class V>
struct Hypot : Kernel {
  static auto again(V x, V y, V& r) { return hypotAgain(x, y, r); }
};
template <class V>
struct HypotHA : Hypot<V> {
  static auto eval(V x, V y, V& r) { return hypotHA(x, y, r); }
};
template <class V>
struct HypotLA : Hypot<V> {
  static auto eval(V x, V y, V& r) { return hypotLA(x, y, r); }
};
template <class V>
struct HypotEP : Hypot<V> {
  static auto eval(V x, V y, V& r) { return hypotEP(x, y, r); }
};

}  // namespace

ARQ_EXPORT(s, Hypot, HypotLA<F32>, HypotHA<F32>, HypotEP<F32>, 3.872f, 8.976f, 1.963f)
ARQ_EXPORT(d, Hypot, HypotLA<F64>, HypotHA<F64>, HypotEP<F64>, 11.108f, 22.723f, 9.026f)

}  // namespace vecmath
