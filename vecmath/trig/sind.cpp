// The sine of x degrees, (-1)^n sin(|x| - 180 n) with n the integer nearest to |x| / 180
//
// The largest errors found, and the arguments next to which they were:
//            HA                    LA                    EP
//   float    0.501 ulp at 86.913   2.11 ulp at 97.0901   2.2e-4 at 46.1612
//   double   0.503 ulp at 0.1803   2.90 ulp at 95.6616   6.9e-9 at 542973
// Beyond 16777306, doubles beyond 2^26, all accuracies are as HA.
#include "vecmath/trig/scaled.hpp"

namespace vecmath {

namespace {

template <class K, class V>
struct Sind : OddFunction<K, V> {
  static constexpr char name[] = "Sind";
};

// What is left of |x|, negated for odd n
inline F32 fromNearest(F32 a) {
  const auto whole = nearest(a * constant<0.0055555557f>);
  return alternate(lessExact(a, whole.n, constant<180.0f>), whole);
}
struct SindFloatHA : Sind<SindFloatHA, F32> {
  static constexpr float reach = degreesReach;
  static F32 value(F32 a) {
    const F32 r = fromNearest(a);
    return narrow(sineHA(widenLow(r) * constant<degree>), sineHA(widenHigh(r) * constant<degree>));
  }
  static F32 beyond(F32 a) { return value(withoutTurns(a)); }
};
template <F32 (*sine)(F32)>
struct SindFloat : Sind<SindFloat<sine>, F32> {
  static constexpr float reach = degreesReach;
  static F32 value(F32 a) { return sine(fromNearest(a) * constant<float(degree)>); }
  static F32 beyond(F32 a) { return SindFloatHA::beyond(a); }
};

// From a table of the circle
struct SindDoubleHA : Sind<SindDoubleHA, F64> {
  static constexpr int abreast = 4;
  static constexpr double reach = 0x1p19;
  static F64 value(F64 a) {
    const auto [steps, rest] = degreesToPoint(a);
    const auto [angle, low] = degreesToRadians(rest);
    return sineNear<Sum::single>(steps & 511, angle, low);
  }
  static F64 beyond(F64 a) { return value(withoutTurns(a)); }
  static constexpr X87 x87 = X87::precision64;
  static I64 aside(F64 x) { return below2to<-964>(x); }
  static int special(double x, double& y) { return specialOrProduct(x, M_PIl / 180, y); }
};
template <F64 (*sine)(F64)>
struct SindDouble : Sind<SindDouble<sine>, F64> {
  static constexpr double reach = 0x1p26;
  static F64 value(F64 a) {
    const auto whole = nearest(a * constant<1 / 180.0>);
    return sine(alternate(lessExact(a, whole.n, constant<180.0>), whole));
  }
  static F64 beyond(F64 a) { return SindDoubleHA::beyond(a); }
};
inline F64 sineOfDegreesLA(F64 r) { return sineOfDegrees(r, abs(r) <= constant<89.99999914622634>); }
inline F64 sineOfDegreesEP(F64 r) { return sineEP(r * constant<degree>); }

}  // namespace

ARQ_EXPORT(s, Sind, SindFloat<sineLA>, SindFloatHA, SindFloat<sineEP>, 4.287f, 8.833f, 3.554f)
ARQ_EXPORT(d, Sind, SindDouble<sineOfDegreesLA>, SindDoubleHA, SindDouble<sineOfDegreesEP>, 15.104f, 26.488f,
           9.775f)

}  // namespace vecmath
