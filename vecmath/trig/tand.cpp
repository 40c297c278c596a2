// The tangent of x degrees, tan(a + r) with a the point of the table nearest to x modulo 360 degrees.
//
//   float   HA  0.56 ulp   LA  1.7 ulp   EP  5e-7
//   double  HA  0.56 ulp   LA  3.6 ulp   EP  5e-9
#include "vecmath/trig/scaled_tangent.hpp"

namespace vecmath {

namespace {

template <class K, class V>
struct Tand : TwoPaths<K, V> {
  static constexpr char name[] = "Tand";
  static constexpr int abreast = isFloat<V> ? 2 : 4;
  using T = typename Lanes<V>::Element;
  static constexpr T reach = isFloat<V> ? 0x1p18 : 0x1p19;
  static V quick(V x) { return tangent(degreesToPoint(x), x); }
  static V large(V x) { return tangent(degreesToPoint(withoutTurns(x)), x); }
  static V tangent(const Steps<V>& a, V x) { return withExactValues(K::near(a), a, x); }

  static constexpr X87 x87 = X87::precision64;
  static Integers<V> aside(V x) { return below2to < isFloat<V> ? -97 : -964 > (x); }
  static int special(T x, T& y) { return specialOrProduct(x, M_PIl / 180, y); }
};

struct TandFloatHA : Tand<TandFloatHA, F32> {
  static F32 near(const Steps<F32>& a) {
    const auto [angle, low] = degreesToRadians(a.rest);
    return tangentNear<Refinement::sum>(rowOf(a), angle, low);
  }
};
struct TandFloatLA : Tand<TandFloatLA, F32> {
  static F32 near(const Steps<F32>& a) {
    return tangentNear<Refinement::sum>(rowOf(a), a.rest * constant<float(degree)>);
  }
};
struct TandFloatEP : Tand<TandFloatEP, F32> {
  static F32 near(const Steps<F32>& a) {
    const TangentRow<F32> row(rowOf(a));
    const F32 r = a.rest * constant<float(degree)>, toPole = row.distance() - r,
              estimate = reciprocal(toPole);
    const F32 peak = row.pole() * estimate, refined = peak + (constant<1.0f> - toPole * estimate) * peak;
    return refined + ((row.value() + row.slope() * r) + r * row.rest(r));
  }
};

struct TandDoubleHA : Tand<TandDoubleHA, F64> {
  static F64 near(const Steps<F64>& a) {
    const auto [angle, low] = degreesToRadians(a.rest);
    return tangentNear<Refinement::product>(rowOf(a), angle, low);
  }
};
struct TandDoubleLA : Tand<TandDoubleLA, F64> {
  static F64 near(const Steps<F64>& a) {
    const TangentRow<F64> row(rowOf(a));
    const F64 r = a.rest * constant<degree>, inverse = 1 / (row.distance() - r);
    return ((row.value() + row.slope() * r) + row.pole() * inverse) + r * row.rest(r);
  }
};
struct TandDoubleEP : Tand<TandDoubleEP, F64> {
  static F64 near(const Steps<F64>& a) {
    const TangentRow<F64> row(rowOf(a));
    const F64 r = a.rest * constant<degree>, inverse = 1 / (row.distance() - r);
    const F64 line = row.value() + (row.slope() + row.slopeLow()) * r;
    return (line + row.pole() * inverse) + (r * r) * row.shortRest(r);
  }
};

}  // namespace

ARQ_EXPORT(s, Tand, TandFloatLA, TandFloatHA, TandFloatEP, 26.891f, 29.259f, 19.812f)
ARQ_EXPORT(d, Tand, TandDoubleLA, TandDoubleHA, TandDoubleEP, 34.262f, 52.374f, 25.681f)

}  // namespace vecmath
