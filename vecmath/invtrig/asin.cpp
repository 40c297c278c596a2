// Arcsine in radians and in half turns
//
// The largest errors found, and the arguments next to which they were:
//                    HA                     LA                     EP
//   float   Asin     0.79 ulp at 0.537164   2.28 ulp at 0.501525   6.1e-5 at 0.500001
//           Asinpi   0.79 ulp at 3.7e-38    3.39 ulp at 0.500651   6.1e-5 at 0.5
//   double  Asin     0.93 ulp at 0.50001    2.20 ulp at 0.506869   1e-9 at 0.5
//           Asinpi   1.01 ulp at 0.500008   3.37 ulp at 0.507625   1e-9 at 0.5
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/invtrig/half_angle.hpp"

namespace vecmath {

namespace {

template <class Unit>
struct Asin : Kernel {
  using V = typename Unit::V;
  using T = typename Unit::T;
  static constexpr bool dropsExceptions = true;
  static constexpr const char* name = Unit::radians ? "Asin" : "Asinpi";
  static int special(T x, T& y) { return halfAngleSpecial(x, y); }
  static V base(const HalfAngle<V>& half, T halfTurn) { return masked(half.steep, broadcast(halfTurn / 2)); }
};

template <class Unit, bool ep = false>
struct AsinLA : Asin<Unit> {
  using V = typename Unit::V;
  static auto eval(V x, V& y) {
    const HalfAngle<V> half(x);
    const Integers<V> marked = half.outside();
    const V root = sqrt(half.z), v = select(half.steep, -(root + root), half.a);
    y = flipSign(Asin<Unit>::base(half, Unit::halfTurn) +
                     (ep ? Unit::multipleEP(v, half.s) : Unit::multiple(v, half.s)),
                 x);
    return marked;
  }
};
template <class Unit>
using AsinEP = AsinLA<Unit, true>;

template <class Unit>
struct AsinHA : Asin<Unit> {
  using V = typename Unit::V;
  static auto eval(V x, V& y) {
    // In half turns a tiny angle is a product of parts. They must be normal numbers.
    constexpr typename Lanes<V>::Element scale = 0x1p64;
    const HalfAngle<V> half(x);
    const Integers<V> marked = half.outside();
    const Pair<V> side = half.side();
    const Pair<V> v = {select(half.steep, -side.high, Unit::radians ? half.a : half.a * scale),
                       masked(half.steep, -side.low)};
    const Pair<V> angle = Unit::multipleHA(v, half.s);
    const Pair<V> sum = addSmaller(Asin<Unit>::base(half, Unit::halfTurn), angle.high);
    const V low = angle.low + Asin<Unit>::base(half, Unit::missing);
    const V result = sum.high + (sum.low + low);
    y = flipSign(Unit::radians ? result : result * select(half.steep, V{} + 1, V{} + 1 / scale), x);
    return marked;
  }
};

}  // namespace

ARQ_EXPORT(s, Asin, AsinLA<Radians<F32>>, AsinHA<Radians<F32>>, AsinEP<Radians<F32>>, 5.106f, 10.36f, 4.129f)
ARQ_EXPORT(d, Asin, AsinLA<Radians<F64>>, AsinHA<Radians<F64>>, AsinEP<Radians<F64>>, 17.276f, 28.559f,
           15.749f)
ARQ_EXPORT(s, Asinpi, AsinLA<HalfTurns<F32>>, AsinHA<HalfTurns<F32>>, AsinEP<HalfTurns<F32>>, 7.1f, 10.9f,
           5.3f)
ARQ_EXPORT(d, Asinpi, AsinLA<HalfTurns<F64>>, AsinHA<HalfTurns<F64>>, AsinEP<HalfTurns<F64>>, 24.0f, 30.1f,
           16.9f)

}  // namespace vecmath
