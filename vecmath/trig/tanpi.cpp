// tan(pi x) = tan(pi r) for even n, -1 / tan(pi r) for odd n, with n / 2 the multiple of 1/2 nearest to |x|
// and r = |x| - n / 2. The tangent of r is a quotient, which is turned over for odd n.
//
// The largest errors found, and the arguments next to which they were:
//            HA                         LA                     EP
//   float    0.501 ulp at 5.91277e-10   3.48 ulp at 0.247274   3.9e-5 at 0.16213
//   double   0.508 ulp at 639.803       3.70 ulp at 113.247    1.6e-10 at 228.253
#include "vecmath/trig/scaled_tangent.hpp"

namespace vecmath {

namespace {

template <class K, class V>
struct Tanpi : TangentByQuotient<K, V> {
  static constexpr char name[] = "Tanpi";
  static constexpr typename Lanes<V>::Element reach = isFloat<V> ? 0x1p20 : 0x1p49, quarter = 0.5;
  static V beyond(V a) { return K::value(withoutHalfTurns(a)); }
};

struct TanpiFloatHA : Tanpi<TanpiFloatHA, F32> {
  static F32 quotientOf(F32 r, F32, I32 odd) { return tangentInDouble<M_PI>(r, odd); }
};
struct TanpiFloatLA : Tanpi<TanpiFloatLA, F32> {
  static F32 quotientOf(F32 r, F32 z, I32 odd) {
    return quotient(horner<3.1415918f, -2.9704552f>(z) * r, horner<0.99999976f, -4.2353992f, 0.9465094f>(z),
                    odd);
  }
};
struct TanpiFloatEP : Tanpi<TanpiFloatEP, F32> {
  static F32 quotientOf(F32 r, F32 z, I32 odd) {
    return quotient(horner<3.1415915f, -2.1509767f>(z) * r, horner<1.0f, -3.9713206f>(z), odd);
  }
};
struct TanpiDoubleLA : Tanpi<TanpiDoubleLA, F64> {
  static F64 quotientOf(F64 r, F64 z, I64 odd) {
    return quotient(
        horner<M_PI, -4.13641768244687, 1.0489121066453733, -0.05408489221685898>(z) * r,
        horner<1.0, -4.606530775404735, 2.500879093645549, -0.3002109331991897, 0.004747861737469035>(z),
        odd);
  }
};
struct TanpiDoubleEP : Tanpi<TanpiDoubleEP, F64> {
  static F64 quotientOf(F64 r, F64 z, I64 odd) {
    return quotient(horner<3.1415926540626216, -3.456367686944523, 0.33138764124750075>(z) * r,
                    horner<1.0, -4.390064063733811, 1.5603310701145856>(z), odd);
  }
};

struct TanpiDoubleHA : TangentByTable<TanpiDoubleHA> {
  static constexpr char name[] = "Tanpi";
  static constexpr double reach = halfTurnsReach;
  static Steps toPoint(F64 x) { return halfTurnsToPoint(x); }
  static F64 reduced(F64 x) { return withoutHalfTurns(x); }
  static F64 near(I64 point, F64 rest) {
    const auto [angle, low] = halfTurnsToRadians(rest);
    return tangentNear<Refinement::product>(point, angle, low);
  }
  static I64 aside(F64 x) { return below2to<-970>(x); }
  static int special(double x, double& y) { return specialOrProduct(x, M_PIl, y); }
};

}  // namespace

ARQ_EXPORT(s, Tanpi, TanpiFloatLA, TanpiFloatHA, TanpiFloatEP, 6.5f, 28.468f, 6.175f)
ARQ_EXPORT(d, Tanpi, TanpiDoubleLA, TanpiDoubleHA, TanpiDoubleEP, 17.495f, 52.745f, 14.838f)

}  // namespace vecmath
