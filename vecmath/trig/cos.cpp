// cos x = (-1)^n sin(|x| - (n - 1/2) pi), with n the integer nearest to (|x| + pi/2) / pi
//
// The largest errors found, and the arguments next to which they were:
//            HA                     LA                    EP
//   float    0.61 ulp at 8840.44    2.52 ulp at 116.32    1.7e-4 at 252.898
//   double   0.504 ulp at 42309.4   3.53 ulp at 96869.7   6.9e-9 at 0.0549448
// Beyond 10000 floats err by 0.60 ulp in all accuracies, doubles beyond 2^23 by 0.51 ulp, in EP by 3 ulp.
#include "vecmath/parts/periodic.hpp"
#include "vecmath/parts/quarter.hpp"

namespace vecmath {

namespace {

template <class K, class V>
struct Cos : TwoPaths<K, V> {
  static V large(V x) {
    const auto [point, rest, restLow] = reduceTurn(x);
    return cosineNear<Sum::single>(point, rest, restLow);
  }
  // The polynomials don't quite reach 1: arguments too small to change pi/2 get it directly.
  static V orOne(V turned, V y) {
    return select(turned == constant<K::halfPi>, constant<decltype(K::halfPi)(1)>, y);
  }
};

template <class K>
struct CosFloat : Cos<K, F32> {
  static constexpr char name[] = "Cos";
  static constexpr int abreast = 6;
  static constexpr float reach = 10000, halfPi = 0x1.921fb6p0f;
};

// The rest of the argument and its sine are computed in double.
struct CosFloatHA : CosFloat<CosFloatHA> {
  static F64 sine(F64 x, F64 n) {
    return sineForFloat(withoutMultiple<0x1.921fb5444p1, 0x1.68c234c4c6629p-38>(x, n));
  }
  static F32 quick(F32 x) {
    const F32 a = abs(x);
    const auto whole = nearest(timesInversePi(a + constant<halfPi>));
    const F32 n = lessHalf(whole);
    return alternate(narrow(sine(widenLow(a), widenLow(n)), sine(widenHigh(a), widenHigh(n))), whole);
  }
};

struct CosFloatLA : CosFloat<CosFloatLA> {
  static F32 quick(F32 x) {
    const F32 turned = constant<halfPi> + abs(x);
    const auto whole = nearest(timesInversePi(turned));
    const F32 r =
        withoutMultiple<0x1.92p1f, 0x1.fb4p-11f, 0x1.444p-23f, 0x1.68c234p-38f>(abs(x), lessHalf(whole));
    const F32 z = r * r, s = alternate(r, whole);
    const F32 p = horner<-0x1.55554cp-3f, 0x1.110eccp-7f, -0x1.9f6ffep-13f, 0x1.5dbdfp-19f>(z);
    return orOne(turned, s + p * (z * s));
  }
};

struct CosFloatEP : CosFloat<CosFloatEP> {
  static F32 quick(F32 x) {
    const F32 turned = constant<halfPi> + abs(x);
    const auto whole = nearest(timesInversePi(turned));
    const F32 r = withoutMultiple<0x1.92p1f, 0x1.fb4p-11f, 0x1.4442d2p-23f>(abs(x), lessHalf(whole));
    const F32 z = r * r, p = horner<-0x1.53ce7ep-3f, 0x1.f08a48p-8f>(z), s = alternate(r, whole);
    return orOne(turned, constant<0x1.fff0f8p-1f> * s + p * (s * z));
  }
};

template <class K>
struct CosDouble : Cos<K, F64> {
  static constexpr char name[] = "Cos";
  static constexpr double halfPi = 0x1.921fb54442d18p0, reach = 0x1.000003243f6a9p23;  // 2^23 + pi/2
};

// From a table of the circle
struct CosDoubleHA : CosDouble<CosDoubleHA> {
  static constexpr double reach = circleReach;
  static F64 quick(F64 x) {
    const auto [point, rest, restLow] = reduceToCircle(x);
    return cosineNear<Sum::single>(point, rest, restLow);
  }
};

// Here n is the integer nearest to (pi/2 - |x|) / pi, and the sine that of (1/2 - n) pi - |x|.
struct CosDoubleLA : CosDouble<CosDoubleLA> {
  static constexpr int abreast = 8;
  static F64 quick(F64 x) {
    const F64 turned = constant<halfPi> - abs(x);
    const auto whole = nearest(timesInversePi(turned));
    const F64 r = withoutMultiple<0x1.921fb4p1, 0x1.4442dp-23, 0x1.846988p-47, 0x1.8cc51701b839ap-71>(
        -abs(x), lessHalf(whole));
    const F64 z = r * r, s = alternate(r, whole);
    const F64 p =
        horner<-0x1.55555555554a7p-3, 0x1.111111110a4a8p-7, -0x1.a01a019a5b87bp-13, 0x1.71de38030fea0p-19,
               -0x1.ae63546002231p-26, 0x1.60e6857a2f220p-33, -0x1.9f0d60811aac8p-41>(z);
    return orOne(turned, s + p * (z * s));
  }
};

struct CosDoubleEP : CosDouble<CosDoubleEP> {
  static F64 quick(F64 x) {
    const F64 turned = constant<halfPi> - abs(x);
    const auto whole = nearest(timesInversePi(turned));
    const F64 r =
        withoutMultiple<0x1.921fb4p1, 0x1.4442dp-23, 0x1.8469898cc517p-47>(-abs(x), lessHalf(whole));
    const F64 z = r * r, s = alternate(r, whole);
    const F64 p =
        horner<-0x1.55554ad3eaf1fp-3, 0x1.110ea968a0185p-7, -0x1.9f67d9395d587p-13, 0x1.5d4567512bbd5p-19>(z);
    return orOne(turned, s + p * (z * s));
  }
  static F64 large(F64 x) { return cosineByQuarters(x); }
};

}  // namespace

ARQ_EXPORT(s, Cos, CosFloatLA, CosFloatHA, CosFloatEP, 5.874f, 9.741f, 5.182f)
ARQ_EXPORT(d, Cos, CosDoubleLA, CosDoubleHA, CosDoubleEP, 15.8f, 21.9f, 11.3f)

}  // namespace vecmath
