// cos(pi x) = (-1)^n sin(pi (|x| - (n - 1/2))), with n the integer nearest to |x| + 1/2
//
// The largest errors found, and the arguments next to which they were:
//            HA                       LA                      EP
//   float    0.501 ulp at 0.0155962   2.13 ulp at 0.0325953   2.2e-4 at 0.24284
//   double   0.503 ulp at 283.499     3.01 ulp at 0.97622     6.9e-9 at 0.0174897
#include "vecmath/trig/scaled.hpp"

namespace vecmath {

namespace {

template <class K, class V>
struct Cospi : EvenFunction<K, V> {
  static constexpr char name[] = "Cospi";
  static V beyond(V a) { return K::value(withoutHalfTurns(a)); }
};

template <F32 (*sine)(F32)>
struct CospiFloat : Cospi<CospiFloat<sine>, F32> {
  static constexpr float reach = 0x1p22f;
  static F32 value(F32 a) {
    const auto whole = nearest(a + constant<0.5f>);
    return sine(alternate((a - (whole.n - constant<0.5f>)) * constant<3.1415927f>, whole));
  }
};
// The difference of a small argument and 1/2 has more digits than a float: it is taken in double.
struct CospiFloatHA : Cospi<CospiFloatHA, F32> {
  static constexpr float reach = 0x1p22f;
  static F32 value(F32 a) {
    const auto whole = nearest(a + constant<0.5f>);
    const F32 x = alternate(a, whole), middle = alternate(whole.n - constant<0.5f>, whole);
    return narrow(sineHA((widenLow(x) - widenLow(middle)) * constant<M_PI>),
                  sineHA((widenHigh(x) - widenHigh(middle)) * constant<M_PI>));
  }
};

template <class K>
struct CospiDouble : Cospi<K, F64> {
  static constexpr double reach = 0x1p43;
  static F64 value(F64 a) {
    const auto whole = nearest(a + constant<0.5>);
    return K::sine(alternate(a - (whole.n - constant<0.5>), whole));
  }
};
struct CospiDoubleLA : CospiDouble<CospiDoubleLA> {
  static F64 sine(F64 r) {  // of pi r
    const F64 z = r * r;
    return constant<M_PI> * r +
           r * (z * horner<-5.167712780049969, 2.5501640398773007, -0.5992645293189474, 0.0821458865731442,
                           -0.007370430506269416, 0.00046629981785601993, -2.1903501175879917e-05,
                           7.697867779764488e-07>(z));
  }
};
struct CospiDoubleEP : CospiDouble<CospiDoubleEP> {
  static F64 sine(F64 r) { return sineEP(r * constant<M_PI>); }
};
// From a table of the circle
struct CospiDoubleHA : Cospi<CospiDoubleHA, F64> {
  static constexpr int abreast = 4;
  static constexpr double reach = halfTurnsReach;
  static F64 value(F64 a) {
    const auto [steps, rest] = halfTurnsToPoint(a);
    const auto [angle, low] = halfTurnsToRadians(rest);
    return cosineNear<Sum::single>(steps & 511, angle, low);
  }
};

}  // namespace

ARQ_EXPORT(s, Cospi, CospiFloat<sineLA>, CospiFloatHA, CospiFloat<sineEP>, 4.065f, 10.816f, 3.243f)
ARQ_EXPORT(d, Cospi, CospiDoubleLA, CospiDoubleHA, CospiDoubleEP, 12.864f, 21.057f, 8.824f)

}  // namespace vecmath
