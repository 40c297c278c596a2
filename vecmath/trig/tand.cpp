// tan x = tan r for even n, -1 / tan r for odd n, with 90 n the multiple nearest to |x| and r = |x| - 90 n.
// The tangent of r is a quotient, which is turned over for odd n. Double HA takes it from a table.
//
// The largest errors found, and the arguments next to which they were:
//            HA                      LA                    EP
//   float    0.501 ulp at 0.222827   1.60 ulp at 1216.2    2.5e-7 at 45.2764
//   double   0.512 ulp at 144.509    2.53 ulp at 44.8206   1.6e-10 at 15.3304
#include "vecmath/trig/scaled_tangent.hpp"

namespace vecmath {

namespace {

template <class K, class V>
struct Tand : TangentByQuotient<K, V> {
  static constexpr char name[] = "Tand";
  static constexpr typename Lanes<V>::Element reach = isFloat<V> ? 0x1p20 : 0x1p49, quarter = 90;
  static V beyond(V a) { return K::value(withoutTurns(a)); }
};

struct TandFloatHA : Tand<TandFloatHA, F32> {
  static F32 quotientOf(F32 r, F32, I32 odd) { return tangentInDouble<degree>(r, odd); }
};
// tan r = r / d, where d is a short polynomial. The quotient is corrected by what rounding took from d.
struct TandFloatLA : Tand<TandFloatLA, F32> {
  static constexpr int abreast = 6;
  static F32 quotientOf(F32 r, F32 z, I32 odd) {
    constexpr float first = 57.2957764f;
    const F32 bend = z * horner<-0.00581775904f, -1.18169453e-07f, -3.39462133e-12f, -1.22544126e-16f>(z);
    const F32 d = constant<first> + bend;
    const F32 lost = (bend + constant<float(1 / degree - first)>)-(d - constant<first>);
    const F32 q = quotient(r, d, odd);
    return q + q * flipSign(lost * constant<-0.0195f>, (F32)odd);  // about -1 / d
  }
};
struct TandFloatEP : Tand<TandFloatEP, F32> {
  static F32 quotientOf(F32 r, F32 z, I32 odd) {
    return quotient(r * horner<0.0174532924f, -5.09342044e-07f>(z),
                    horner<1.0f, -0.000130722503f, 9.01680619e-10f>(z), odd);
  }
};

// The numerator is r, which has no error, and a term so small that its errors hardly count.
struct TandDoubleLA : Tand<TandDoubleLA, F64> {
  static F64 quotientOf(F64 r, F64 z, I64 odd) {
    const F64 p = r + (z * constant<-3.0859605369257798e-05>)*r;
    const F64 q = horner<1 / degree, -0.0075858893184121996, 6.1387752426639412e-08, 2.1838401262792438e-13,
                         1.3637015912360165e-18, 9.4135801502250765e-24, 5.9832332089871575e-29>(z);
    return quotient(p, q, odd);
  }
};

struct TandDoubleHA : TangentByTable<TandDoubleHA> {
  static constexpr char name[] = "Tand";
  static constexpr double reach = 0x1p19;
  static Steps toPoint(F64 x) { return degreesToPoint(x); }
  static F64 reduced(F64 x) { return withoutTurns(x); }
  static I64 aside(F64 x) { return below2to<-964>(x); }
  static int special(double x, double& y) { return specialOrProduct(x, M_PIl / 180, y); }
  static F64 near(I64 point, F64 rest) {
    const auto [angle, low] = degreesToRadians(rest);
    return tangentNear<Refinement::product>(point, angle, low);
  }
};
struct TandDoubleEP : Tand<TandDoubleEP, F64> {
  static F64 quotientOf(F64 r, F64 z, I64 odd) {
    return quotient(horner<degree, -5.3253812895749622e-07>(z) * r,
                    horner<1.0, -0.00013205132558428295, 1.0361366095208129e-09, 3.1013664301455046e-15>(z),
                    odd);
  }
};

}  // namespace

ARQ_EXPORT(s, Tand, TandFloatLA, TandFloatHA, TandFloatEP, 26.891f, 29.259f, 19.812f)
ARQ_EXPORT(d, Tand, TandDoubleLA, TandDoubleHA, TandDoubleEP, 34.262f, 52.374f, 25.681f)

}  // namespace vecmath
