// The normal distribution function, by the tail beyond |x|
//
// The largest errors found, and the arguments next to which they were:
//            HA                     LA                     EP
//   float    0.84 ulp at -12.9529   1.60 ulp at -9.38237   1.2e-5 at -12.9219
//   double   0.78 ulp at -37.5322   0.78 ulp at -37.5322   3.4e-10 at -37.5078
#include "vecmath/scalar/cdfnorm.hpp"

#include "vecmath/erf/tail.hpp"

namespace vecmath {

namespace {

// What the accuracies share: which arguments are out of range, and one scalar routine that answers
// for them whatever the accuracy.
template <class V>
struct CdfNorm : Kernel {
  using T = typename Lanes<V>::Element;
  static constexpr char name[] = "CdfNorm";
  static constexpr X87 x87 = X87::precision64;
  // The negated comparison marks NaN too, which `x <= ...` would let through. Large x needs no
  // bound: NearNode holds |x| at its last point, where the result is 1.
  static Integers<V> outside(V x) {
    return ~(x > constant<T(isFloat<V> ? -14.1701850891 : -38.485408335567335)>);
  }
  static int special(T x, T& y) { return cdfNorm(x, y); }
};

struct CdfNormFloatHA : CdfNorm<F32> {
  static I32 eval(F32 x, F32& y) {
    // The last point, 907/64, lies just beyond the bound in `outside`. tailHA cubes r, so `least`
    // is 2^-32 here: the cube of 2^-48 would fall below the normal floats.
    const NearNode<OfNormal, 64, F32> near(x, 14.171875f, 0x1p-32f);
    // The sign is turned because the tail itself is the answer for negative x. At 0 both sides
    // give 1/2.
    y = onItsSide<OfNormal, 64>(tailHA(near, normalFloatHA), -x);
    return outside(x);
  }
};
struct CdfNormFloatLA : CdfNorm<F32> {
  static I32 eval(F32 x, F32& y) {
    const NearNode<OfNormal, 64, F32> near(x, 14.171875f, 0x1p-48f);
    y = onItsSide<OfNormal, 48>(tailLA(near, normalFloatLA), -x);
    return outside(x);
  }
};
struct CdfNormFloatEP : CdfNorm<F32> {
  static I32 eval(F32 x, F32& y) {
    const NearNode<OfNormal, 32, F32> near(x, 14.1875f, 0x1p-48f);
    // 48 has to match the scale of the table's rows, which onItsSide divides out again.
    y = onItsSide<OfNormal, 48>(tailEP(near, normalFloatEP), -x);
    return outside(x);
  }
};

struct CdfNormDouble : CdfNorm<F64> {
  static I64 eval(F64 x, F64& y) {
    const NearNode<OfNormal, fine, F64> near(x, 38.4921875, 0x1p-128);
    y = onItsSide<OfNormal, 128>(tailHA(near, normalDouble), -x);
    return outside(x);
  }
};
// Here t = a r and r² are counted whole.
struct CdfNormDoubleEP : CdfNorm<F64> {
  static I64 eval(F64 x, F64& y) {
    // OfErfc only keeps t and r² from being halved. The coefficients below carry the halves
    // instead: 2/3 t² becomes 2/3 / 4 = 1/6. onItsSide still needs OfNormal, whose whole is 1.
    const NearNode<OfErfc, 64, F64> near(x, 38.5, 0x1p-128);
    const F64 &r = near.r, &t = near.t;
    F64 tail, density;
    lookup(normalDoubleEP, near.row, tail, density);
    const F64 first = horner<0.166666668468198, -0.04166666731012225, 0.008333253861751773,
                             -0.0013888741291414501, 0.00019928882331276897, -2.4914234950031343e-05>(t);
    const F64 second =
        horner<-0.16665437033398192, 0.12499139258046472, -0.05054190707199492, 0.014031116148495016>(t);
    const F64 series = (near.square * second + constant<-0.49999999999533284> * t) + (t * t) * first,
              line = r * density;
    y = onItsSide<OfNormal, 128>(tail - (line + line * series), -x);
    return outside(x);
  }
};

}  // namespace

ARQ_EXPORT(s, CdfNorm, CdfNormFloatLA, CdfNormFloatHA, CdfNormFloatEP, 7.846f, 12.509f, 6.549f)
ARQ_EXPORT(d, CdfNorm, CdfNormDouble, CdfNormDouble, CdfNormDoubleEP, 25.552f, 37.395f, 18.327f)

}  // namespace vecmath
