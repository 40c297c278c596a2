// Arccosine in radians and in half turns
//
//                     HA          LA         EP
//   float   Acos      0.79 ulp    1.3 ulp    2^-14.9
//           Acospi    0.79 ulp    2.5 ulp    2^-14.9
//   double  Acos      0.84 ulp    1.3 ulp    2^-30.8
//           Acospi    0.85 ulp    2.4 ulp    2^-30.8
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/invtrig/half_angle.hpp"

namespace vecmath {

namespace {

template <class Unit>
struct Acos : Kernel {
  using V = typename Unit::V;
  using T = typename Unit::T;
  static constexpr const char* name = Unit::radians ? "Acos" : "Acospi";
  static int special(T x, T& y) { return halfAngleSpecial(x, y); }
  static auto outside(const HalfAngle<V>& half) { return ~(half.a <= 1); }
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
    return Acos<Unit>::outside(half);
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
    return Acos<Unit>::outside(half);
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
