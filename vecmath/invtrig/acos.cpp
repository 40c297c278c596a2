// Arccosine in radians and in half turns
//
// The largest errors found, and the arguments next to which they were:
//                    HA                      LA                      EP
//   float   Acos     0.80 ulp at -0.530063   1.24 ulp at -0.500881   3.2e-5 at 0.999973
//           Acospi   0.79 ulp at 0.481618    2.46 ulp at 0.926441    3.2e-5 at 0.999998
//   double  Acos     0.87 ulp at 0.604029    1.33 ulp at 0.605945    5.3e-10 at 0.974513
//           Acospi   0.86 ulp at 0.499993    2.42 ulp at 0.999707    5.3e-10 at 0.974512
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/invtrig/half_angle.hpp"

namespace vecmath {

namespace {

template <class Unit>
struct Acos : Kernel {
  using V = typename Unit::V;
  using T = typename Unit::T;
  static constexpr bool dropsExceptions = true;
  static constexpr const char* name = Unit::radians ? "Acos" : "Acospi";
  static int special(T x, T& y) { return halfAngleSpecial(x, y); }
  // The angle at -1, 0 or 1 that the rest is added to
  static V base(V x, const HalfAngle<V>& half, T halfTurn) {
    return select(half.steep, masked(x < 0, broadcast(halfTurn)), broadcast(halfTurn / 2));
  }
};

template <class Unit, bool ep = false>
struct AcosLA : Acos<Unit> {
  using V = typename Unit::V;
  static auto eval(V x, V& y) {
    const HalfAngle<V> half(x);
    const V root = sqrt(half.z), v = flipSign(select(half.steep, root + root, -half.a), x);
    y = Acos<Unit>::base(x, half, Unit::halfTurn) +
        (ep ? Unit::multipleEP(v, half.s) : Unit::multiple(v, half.s));
    return half.outside();
  }
};
template <class Unit>
using AcosEP = AcosLA<Unit, true>;

template <class Unit>
struct AcosHA : Acos<Unit> {
  using V = typename Unit::V;
  static auto eval(V x, V& y) {
    const HalfAngle<V> half(x);
    const Pair<V> side = half.side();
    const Pair<V> v = {flipSign(select(half.steep, side.high, -half.a), x),
                       flipSign(masked(half.steep, side.low), x)};
    const Pair<V> angle = Unit::multipleHA(v, half.s);
    const V low = Unit::radians ? angle.low + Acos<Unit>::base(x, half, Unit::missing) : angle.low;
    y = Acos<Unit>::base(x, half, Unit::halfTurn) + (angle.high + low);
    return half.outside();
  }
};

}  // namespace

ARQ_EXPORT(s, Acos, AcosLA<Radians<F32>>, AcosHA<Radians<F32>>, AcosEP<Radians<F32>>, 5.449f, 10.677f, 4.458f)
ARQ_EXPORT(d, Acos, AcosLA<Radians<F64>>, AcosHA<Radians<F64>>, AcosEP<Radians<F64>>, 18.247f, 29.011f,
           16.255f)
ARQ_EXPORT(s, Acospi, AcosLA<HalfTurns<F32>>, AcosHA<HalfTurns<F32>>, AcosEP<HalfTurns<F32>>, 7.23f, 10.462f,
           5.358f)
ARQ_EXPORT(d, Acospi, AcosLA<HalfTurns<F64>>, AcosHA<HalfTurns<F64>>, AcosEP<HalfTurns<F64>>, 24.27f, 29.627f,
           16.743f)

}  // namespace vecmath
