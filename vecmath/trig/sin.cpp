// sin x = (-1)^n sin(|x| - n pi), with n the integer nearest to |x| / pi
//
// The largest errors found, and the arguments next to which they were:
//            HA                     LA                    EP
//   float    0.61 ulp at 7428.3     2.59 ulp at 290.52    1.7e-4 at 505.796
//   double   0.503 ulp at 23232.1   3.47 ulp at 1.59566   6.9e-9 at 284.369
// Beyond 10000 floats err by 0.60 ulp in all accuracies, doubles beyond 2^24 by 0.51 ulp, in EP by 3 ulp.
#include "vecmath/frame/few.hpp"
#include "vecmath/parts/periodic.hpp"
#include "vecmath/parts/quarter.hpp"

namespace vecmath {

namespace {

template <class K, class V>
struct Sin : TwoPaths<K, V> {
  static V large(V x) {
    const auto [point, rest, restLow] = reduceTurn(x);
    return flipSign(sineNear<Sum::single>(point, rest, restLow), x);
  }
};

template <class K>
struct SinFloat : Sin<K, F32> {
  static constexpr char name[] = "Sin";
  static constexpr float reach = 10000;
};

// The rest of the argument and its sine are computed in double.
struct SinFloatHA : SinFloat<SinFloatHA> {
  static F64 sine(F64 x, F64 n) {
    return sineForFloat(withoutMultiple<0x1.921fb5444p1, 0x1.68c234c4c6629p-38>(x, n));
  }
  static F32 quick(F32 x) {
    const F32 a = abs(x);
    const auto whole = nearest(timesInversePi(a));
    const F64 low = sine(widenLow(a), widenLow(whole.n)), high = sine(widenHigh(a), widenHigh(whole.n));
    return flipSign(alternate(narrow(low, high), whole), x);
  }
};

// The others go by the sign of x itself: 0 - r² and all coefficients are such that -0 comes out as -0. The
// sign of (-1)^n mostly goes to r, so that only r and r² have to be kept for the end of the polynomial.
struct SinFloatLA : SinFloat<SinFloatLA> {
  static F32 quick(F32 x) {
    const auto whole = nearest(timesInversePi(x));
    const F32 r = withoutNearest<0x1.92p1f, 0x1.fb4p-11f, 0x1.444p-23f, 0x1.68c234p-38f>(x, whole.n);
    const F32 z = lessExact(F32{}, r, r), s = alternate(r, whole);
    const F32 p = horner<0x1.55554cp-3f, 0x1.110eccp-7f, 0x1.9f6ffep-13f, 0x1.5dbdfp-19f>(z);
    return s + (z * p) * s;
  }
};

// Where the first term underflows to -0, the second must not be +0. So p is 0 - 0 there, not a negative
// product that has underflowed itself.
struct SinFloatEP : SinFloat<SinFloatEP> {
  static F32 quick(F32 x) {
    const auto whole = nearest(timesInversePi(x));
    const F32 r = withoutNearest<0x1.92p1f, 0x1.fb4p-11f, 0x1.4442d2p-23f>(x, whole.n), square = r * r;
    const F32 p = lessExact(F32{}, square, horner<0x1.53ce5ep-3f, -0x1.f08a48p-8f>(square));
    return alternate(constant<0x1.fff0f8p-1f> * r + r * p, whole);
  }
};

template <class K>
struct SinDouble : Sin<K, F64> {
  static constexpr char name[] = "Sin";
  static constexpr double reach = 0x1p24;
};

// From a table of the circle
struct SinDoubleHA : SinDouble<SinDoubleHA> {
  static constexpr double reach = circleReach;
  static F64 quick(F64 x) {
    const auto [point, rest, restLow] = reduceToCircle(abs(x));
    return flipSign(sineNear<Sum::single>(point, rest, restLow), x);
  }
};

struct SinDoubleLA : SinDouble<SinDoubleLA> {
  static constexpr int abreast = 8;
  static F64 quick(F64 x) {
    const auto whole = nearest(timesInversePi(x));
    const F64 r =
        withoutNearest<0x1.921fb4p1, 0x1.4442dp-23, 0x1.846988p-47, 0x1.8cc51701b839ap-71>(x, whole.n);
    const F64 z = lessExact(F64{}, r, r), s = alternate(r, whole);
    const F64 p =
        horner<0x1.55555555554a8p-3, 0x1.111111110a573p-7, 0x1.a01a019a659ddp-13, 0x1.71de3806add1ap-19,
               0x1.ae6355aaa4a53p-26, 0x1.60e6bee01d83ep-33, 0x1.9f1517e9f65fp-41>(z);
    return s + (z * p) * s;
  }
};

struct SinDoubleEP : SinDouble<SinDoubleEP> {
  static F64 quick(F64 x) {
    const auto whole = nearest(timesInversePi(x));
    const F64 r = withoutNearest<0x1.921fb4p1, 0x1.4442dp-23, 0x1.8469898cc517p-47>(x, whole.n);
    const F64 z = lessExact(F64{}, r, r), s = alternate(r, whole);
    const F64 p =
        horner<0x1.55554ad3eaf1fp-3, 0x1.110ea968a0185p-7, 0x1.9f67d9395d587p-13, 0x1.5d4567512bbd5p-19>(z);
    return s + (z * p) * s;
  }
  static F64 large(F64 x) { return sineByQuarters(x); }
};

}  // namespace

ARQ_EXPORT(s, Sin, SinFloatLA, SinFloatHA, SinFloatEP, 5.311f, 9.965f, 4.474f)
ARQ_EXPORT(d, Sin, SinDoubleLA, SinDoubleHA, SinDoubleEP, 14.9f, 21.6f, 10.4f)
ARQ_FEW(s, Sin, SinFloatLA, SinFloatHA, SinFloatEP)
ARQ_FEW(d, Sin, SinDoubleLA, SinDoubleHA, SinDoubleEP)

}  // namespace vecmath
