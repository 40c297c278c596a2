// sin(pi x) = (-1)^n sin(pi (|x| - n)), with n the integer nearest to |x|
//
// The largest errors found, and the arguments next to which they were:
//            HA                         LA                       EP
//   float    0.501 ulp at 0.436493      2.14 ulp at 0.00248682   2.2e-4 at 0.25716
//   double   0.503 ulp at 0.000617109   3.41 ulp at 0.490515     6.9e-9 at 0.48251
#include "vecmath/trig/scaled.hpp"

namespace vecmath {

namespace {

template <class K, class V>
struct Sinpi : OddFunction<K, V> {
  static constexpr char name[] = "Sinpi";
  static V beyond(V a) { return K::value(withoutHalfTurns(a)); }
};

template <F32 (*sine)(F32)>
struct SinpiFloat : Sinpi<SinpiFloat<sine>, F32> {
  static constexpr float reach = 0x1p22f;
  static F32 value(F32 a) {
    const auto whole = nearest(a);
    return sine(alternate((a - whole.n) * constant<3.1415927f>, whole));
  }
};
struct SinpiFloatHA : Sinpi<SinpiFloatHA, F32> {
  static constexpr float reach = 0x1p22f;
  static F32 value(F32 a) {
    const auto whole = nearest(a);
    const F32 r = alternate(a - whole.n, whole);
    return narrow(sineHA(widenLow(r) * constant<M_PI>), sineHA(widenHigh(r) * constant<M_PI>));
  }
};

template <F64 (*sine)(F64)>
struct SinpiDouble : Sinpi<SinpiDouble<sine>, F64> {
  static constexpr double reach = 0x1p51;
  static F64 value(F64 a) {
    const auto whole = nearest(a);
    return sine(alternate((a - whole.n) * constant<M_PI>, whole));
  }
};
// From a table of the circle
struct SinpiDoubleHA : Sinpi<SinpiDoubleHA, F64> {
  static constexpr int abreast = 4;
  static constexpr double reach = halfTurnsReach;
  static F64 value(F64 a) {
    const auto [steps, rest] = halfTurnsToPoint(a);
    const auto [angle, low] = halfTurnsToRadians(rest);
    return sineNear<Sum::single>(steps & 511, angle, low);
  }
  static constexpr X87 x87 = X87::precision64;
  static I64 aside(F64 x) { return below2to<-970>(x); }
  static int special(double x, double& y) { return specialOrProduct(x, M_PIl, y); }
};

}  // namespace

ARQ_EXPORT(s, Sinpi, SinpiFloat<sineLA>, SinpiFloatHA, SinpiFloat<sineEP>, 4.094f, 8.785f, 3.29f)
ARQ_EXPORT(d, Sinpi, SinpiDouble<sineLA>, SinpiDoubleHA, SinpiDouble<sineEP>, 11.752f, 22.434f, 9.022f)

}  // namespace vecmath
