// The inverse trigonometric and hyperbolic functions. With t + iL = acos(x + iy), x and y >= 0:
//
//   q = x^2 + y^2 - 1,  m = (|q| + |z^2 - 1|) / 2,  and m is (sinh L)^2 where q >= 0, else (sin t)^2
//
// The other one is y^2 / m. From there tan t = c / x and 2L = ln(1 + w) come without a difference that could
// cancel. Errors of both parts, however small: 0.506 ulp in double, 0.501 in float.
#include "vecmath/complex/elementary.hpp"
#include "vecmath/complex/scaled.hpp"

namespace vecmath {

namespace {

template <class N>
struct ArcCosine {
  N c, w;
  ArcCosine(N x, N y) {
    const N q = squares(x, y, constant<1.0>), root = rootOfSquares(q, timesPower(y, 2));
    const N m = timesPower(root + abs(q), 0.5), k = y / notZero(m);
    const I64 outer = leading(q) >= 0;  // there `leading` can be zero and the rest not
    const N e = select(outer, m, y), g = rootWithSquare(m, e), both = g + e;
    const N p = select(outer, g, both) * k;
    c = select(outer, p, g);
    w = timesPower(select(outer, both, p), 2);
  }
  F64 size() const { return 0.5 * sum(logarithm(w, constant<1.0>)); }

 private:
  // m and y are both 0 at the branch points. The smallest normal number changes no other divisor.
  static F64 notZero(F64 m) { return max(m, constant<0x1p-1022>); }
  static LongF64 notZero(LongF64 m) { return {notZero(m.high), m.low}; }
};
template <class N>
N size(F64 x) {
  return number<N>(abs(x));
}

// Doubles of other sizes are served on vectors too. Tiny parts are the steps of complex-step derivatives: one
// part of the result is proportional to them, or at a branch point to their root, and the other one doesn't
// notice them. So larger ones stand in, and what is tiny of the result is made as much smaller. From 2^60 on
// the functions are what F::far says.
template <class F>
struct Everywhere : F {
  static I32 serves(F32, F32) { return I32{}; }
  static I64 serves(F64 x, F64 y) {
    return F::hasRoots ? isToServe(x, y) : isToServe(x, y) & ~F::isBranch(x, y);
  }
  static C64 anySize(const C64& z) {
    const I64 far = max(abs(z.re), abs(z.im)) >= 0x1p60, branch = F::isBranch(z.re, z.im);
    const StandIn x(masked(~far, z.re), branch), y(masked(~far, z.im), branch);
    const C64 r = F::template of<LongF64>({x.part, y.part});
    // Next to zero each part follows its own, else both follow the tiny one.
    const auto part = [](F64 r, F64 own, const StandIn& x, const StandIn& y) {
      const F64 back = select(abs(own) < 0x1p-40, x.back, y.back);
      return select(abs(r) < 0x1p-80, roundedOnce(r, back), r);
    };
    const C64 near = {part(r.re, z.re, x, y), part(r.im, z.im, y, x)};
    return signs(far) == 0 ? near
                           : select(far, F::far(select(far, z, {constant<0x1p60>, constant<0x1p60>})), near);
  }

 private:
  struct StandIn {  // in [2^-330, 2^-202) for what is smaller, by a power of 2^128
    F64 part, back;
    StandIn(F64 x, I64 branch) {
      const I64 missing = (821ll << 52) - 1 - (I64)min(abs(x), constant<0x1p-203>), one = (I64)constant<1.0>;
      const I64 power = missing & 7ll << 59;
      part = x * (F64)(one + power), back = (F64)(one - power + (branch & power >> 1));
    }
  };
};
// ln |2z|
inline F64 farSize(const Polar<Far>& z) {
  return 0.5 * sum(sumOf(z.twiceLog.number, {constant<0x1.62e42fefa38p0>, constant<0x1.ef35793c7673p-44>}));
}

struct AcosOf {
  static constexpr auto single = extCAcos;
  static constexpr bool hasRoots = true;
  static I64 isBranch(F64 x, F64) { return abs(x) == 1; }
  template <class N>
  static C64 of(const C64& z) {
    const ArcCosine<N> r(size<N>(z.re), size<N>(z.im));
    return {sum(angle(r.c, number<N>(z.re))), flipSign(r.size(), -z.im)};
  }
  static C64 far(const C64& z) {
    const Polar<Far> r(z);
    return {sum(r.angle), flipSign(farSize(r), -z.im)};
  }
};
struct AcoshOf : Everywhere<AcosOf> {
  static constexpr auto single = extCAcosh;
  template <class N>
  static C64 of(const C64& z) {
    return turned(AcosOf::of<N>(z), z);
  }
  static C64 anySize(const C64& z) { return turned(Everywhere<AcosOf>::anySize(z), z); }

 private:
  static C64 turned(const C64& acos, const C64& z) { return {abs(acos.im), flipSign(acos.re, z.im)}; }
};
struct AsinOf : AcosOf {
  static constexpr auto single = extCAsin;
  template <class N>
  static C64 of(const C64& z) {
    const ArcCosine<N> r(size<N>(z.re), size<N>(z.im));
    return {flipSign(sum(angle(size<N>(z.re), r.c)), z.re), flipSign(r.size(), z.im)};
  }
  static C64 far(const C64& z) {
    const Polar<Far> r({abs(z.im), z.re});
    return {flipSign(sum(r.angle), z.re), flipSign(farSize(r), z.im)};
  }
};

// With d = 1 - x and D = d^2 + y^2, ln(1 + 4x / D) / 4 and half the angle of the point (2d - D, 2y)
struct AtanhOf {
  static constexpr auto single = extCAtanh;
  static constexpr bool hasRoots = false;
  static I64 isBranch(F64 x, F64) { return abs(x) == 1; }
  template <class V>
  static Integers<V> pole(V x, V y) {
    return (abs(x) == 1) & (y == 0);
  }
  template <class N>
  static C64 of(const C64& z) {
    const N x = size<N>(z.re), y = size<N>(z.im), d = lessThanOne<N>(abs(z.re)), D = sumOfSquares(d, y);
    return {flipSign(0.25 * sum(logarithm(timesPower(x, 4) / D, constant<1.0>)), z.re),
            flipSign(0.5 * sum(angle(timesPower(y, 2), sumOf(timesPower(d, 2), timesPower(D, -1)))), z.im)};
  }
  static C64 far(const C64& z) {  // 1 / z + i pi / 2
    const auto joined = [](const ScaledProducts& a) { return join(a.sum.exact.high, a.sum.exact.low); };
    const ScaledProducts x = scaledProducts(abs(z.re), constant<1.0>, F64{}, F64{});
    const ScaledProducts square = scaledProducts(z.re, z.re, z.im, z.im);
    return {flipSign(rounded(joined(x) / joined(square), x.power - square.power), z.re),
            flipSign(constant<M_PI_2>, z.im)};
  }

 private:
  template <class N>
  static N lessThanOne(F64 x) {
    if constexpr (std::is_same_v<N, F64>)
      return 1 - x;
    else
      return shortened(add(constant<1.0>, -x));
  }
};

template <class V>
using Acos = Elementary<V, Everywhere<AcosOf>>;
template <class V>
using Asin = Elementary<V, Everywhere<AsinOf>>;
template <class V>
using Atan = Elementary<V, Everywhere<Exchanged<AtanhOf, extCAtan>>>;
template <class V>
using Acosh = Elementary<V, AcoshOf>;
template <class V>
using Asinh = Elementary<V, Everywhere<Exchanged<AsinOf, extCAsinh>>>;
template <class V>
using Atanh = Elementary<V, Everywhere<AtanhOf>>;

}  // namespace

ARQ_EXPORT(c, Asin, Asin<F32>, Asin<F32>, Asin<F32>, 1256.1f, 1256.1f, 1256.1f)
ARQ_EXPORT(z, Asin, Asin<F64>, Asin<F64>, Asin<F64>, 1218.25f, 1218.25f, 1218.25f)
ARQ_EXPORT(c, Acos, Acos<F32>, Acos<F32>, Acos<F32>, 1168.43f, 1168.43f, 1168.43f)
ARQ_EXPORT(z, Acos, Acos<F64>, Acos<F64>, Acos<F64>, 1139.59f, 1139.59f, 1139.59f)
ARQ_EXPORT(c, Atan, Atan<F32>, Atan<F32>, Atan<F32>, 551.37f, 551.37f, 551.37f)
ARQ_EXPORT(z, Atan, Atan<F64>, Atan<F64>, Atan<F64>, 518.96f, 518.96f, 518.96f)
ARQ_EXPORT(c, Asinh, Asinh<F32>, Asinh<F32>, Asinh<F32>, 1170.58f, 1170.58f, 1170.58f)
ARQ_EXPORT(z, Asinh, Asinh<F64>, Asinh<F64>, Asinh<F64>, 1141.91f, 1141.91f, 1141.91f)
ARQ_EXPORT(c, Acosh, Acosh<F32>, Acosh<F32>, Acosh<F32>, 1163.18f, 1163.18f, 1163.18f)
ARQ_EXPORT(z, Acosh, Acosh<F64>, Acosh<F64>, Acosh<F64>, 1135.8f, 1135.8f, 1135.8f)
ARQ_EXPORT(c, Atanh, Atanh<F32>, Atanh<F32>, Atanh<F32>, 489.36f, 489.36f, 489.36f)
ARQ_EXPORT(z, Atanh, Atanh<F64>, Atanh<F64>, Atanh<F64>, 451.96f, 451.96f, 451.96f)

}  // namespace vecmath
