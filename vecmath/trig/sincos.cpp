// Sine and cosine of one argument, from one reduction:
//
//   |x| = n pi + r,   sin |x| = (-1)^n sin r,   cos |x| = (-1)^n sin q,   q = pi/2 - |r|
//
// with n the integer nearest to |x| / pi.
//
// The largest errors found, and the arguments next to which they were:
//            HA                     LA                     EP
//   float    0.61 ulp at 1.64326    2.86 ulp at 67.4707    1.6e-4 at 3526.59
//   double   0.504 ulp at 41693.6   3.72 ulp at 0.115231   6.9e-9 at 1.51585
// Beyond 10000 floats err by 0.60 ulp in all accuracies, doubles beyond 2^23 by 0.51 ulp, in EP by 1 ulp.
#include "vecmath/frame/few.hpp"
#include "vecmath/parts/periodic.hpp"
#include "vecmath/parts/quarter.hpp"

namespace vecmath {

namespace {

template <class V>
SinCos<V> fromTable(const Turn<V>& x) {
  return {sineNear<Sum::pair>(x.point, x.rest, x.restLow), cosineNear<Sum::pair>(x.point, x.rest, x.restLow)};
}

// Without a table: K::sine is the polynomial of both, and the parts are those of pi. q is not computed from
// r, which is rounded, but like r from |x|: as (1/2 + n) pi - |x| for positive r, else as (1/2 - n) pi + |x|.
// Both begin with the same difference, which is exact.
template <class K, auto first, auto second, auto... others, class V>
SinCos<V> fromSine(V x) {
  const V a = abs(x);
  const auto whole = nearest(timesInversePi(a));
  const V start = lessExact(a, whole.n, constant<first>), side = lessExact(start, whole.n, constant<second>);
  const V r = withoutMultiple<others...>(side, whole.n);
  using T = decltype(first);
  const V opposite = (V) ~(Integers<V>)side;
  const V q = withoutMultiple<second, others...>(constant<first / 2> + flipSign(start, opposite),
                                                 flipSign(whole.n, opposite) - constant<T(0.5)>);
  const V cosine = alternate(K::sine(q), whole);
  return {flipSign(alternate(K::sine(r), whole), x),
          select(a == 0, constant<T(1)>, cosine)};  // the polynomials don't quite reach 1
}

template <class K>
struct SinCosFloat : TwoPaths<K, F32, SinCos<F32>> {
  static constexpr char name[] = "SinCos";
  static constexpr float reach = 10000;
  static SinCos<F32> large(F32 x) {
    const auto [sine, cosine] = fromTable(reduceTurn(x));
    return {flipSign(sine, x), cosine};
  }
};

// The rest of the argument and both results are computed in double.
struct SinCosFloatHA : SinCosFloat<SinCosFloatHA> {
  static SinCos<F64> both(F64 a, F64 n) {
    const F64 r = withoutMultiple<0x1.921fb5444p1, 0x1.68c234c4c6629p-38>(a, n);
    return {sineForFloat(r), sineForFloat(constant<0x1.921fb54442d18p0> - abs(r))};
  }
  static SinCos<F32> quick(F32 x) {
    const F32 a = abs(x);
    const auto whole = nearest(timesInversePi(a));
    const SinCos<F64> low = both(widenLow(a), widenLow(whole.n)),
                      high = both(widenHigh(a), widenHigh(whole.n));
    return {flipSign(alternate(narrow(low.sine, high.sine), whole), x),
            alternate(narrow(low.cosine, high.cosine), whole)};
  }
};

struct SinCosFloatLA : SinCosFloat<SinCosFloatLA> {
  static F32 sine(F32 r) {
    const F32 z = r * r;
    const F32 p = horner<-0x1.55554ep-3f, 0x1.110ed4p-7f, -0x1.9f6ffep-13f, 0x1.5dbdfp-19f>(z);
    return r + (z * p) * r;
  }
  static SinCos<F32> quick(F32 x) {
    return fromSine<SinCosFloatLA, 0x1.92p1f, 0x1.fb4p-11f, 0x1.444p-23f, 0x1.68c234p-38f>(x);
  }
};

struct SinCosFloatEP : SinCosFloat<SinCosFloatEP> {
  static F32 sine(F32 r) {
    const F32 z = r * r;
    return constant<0x1.fff0f8p-1f> * r + r * (z * horner<-0x1.53ce5ep-3f, 0x1.f08a48p-8f>(z));
  }
  static SinCos<F32> quick(F32 x) {
    return fromSine<SinCosFloatEP, 0x1.92p1f, 0x1.fb4p-11f, 0x1.4442d2p-23f>(x);
  }
};

template <class K>
struct SinCosDouble : TwoPaths<K, F64, SinCos<F64>> {
  static constexpr char name[] = "SinCos";
  static constexpr double reach = 0x1p23;
  static SinCos<F64> large(F64 x) {
    const auto [sine, cosine] = fromTable(reduceTurn(x));
    return {flipSign(sine, x), cosine};
  }
};

struct SinCosDoubleHA : SinCosDouble<SinCosDoubleHA> {
  static constexpr double reach = circleReach;
  static SinCos<F64> quick(F64 x) {
    const auto [sine, cosine] = fromTable(reduceToCircle(abs(x)));
    return {flipSign(sine, x), cosine};
  }
};

struct SinCosDoubleLA : SinCosDouble<SinCosDoubleLA> {
  static constexpr int abreast = 8;
  static F64 sine(F64 r) {
    const F64 z = r * r;
    const F64 p =
        horner<-0x1.55555555554a7p-3, 0x1.111111110a4a6p-7, -0x1.a01a019a5b86dp-13, 0x1.71de38030fea0p-19,
               -0x1.ae63546002231p-26, 0x1.60e6857a2f220p-33, -0x1.9f0d60811aac8p-41>(z);
    return r + (z * p) * r;
  }
  static SinCos<F64> quick(F64 x) {
    return fromSine<SinCosDoubleLA, 0x1.921fb4p1, 0x1.4442dp-23, 0x1.846988p-47, 0x1.8cc51701b839ap-71>(x);
  }
};

struct SinCosDoubleEP : SinCosDouble<SinCosDoubleEP> {
  static F64 sine(F64 r) {
    const F64 z = r * r;
    const F64 p =
        horner<-0x1.55554ad3eaf1fp-3, 0x1.110ea968a0185p-7, -0x1.9f67d9395d587p-13, 0x1.5d4567512bbd5p-19>(z);
    return r + (z * p) * r;
  }
  static SinCos<F64> quick(F64 x) {
    return fromSine<SinCosDoubleEP, 0x1.921fb4p1, 0x1.4442dp-23, 0x1.8469898cc517p-47>(x);
  }
  static SinCos<F64> large(F64 x) {
    SinCos<F64> y;
    sineAndCosineByQuarters(x, y.sine, y.cosine);
    return y;
  }
};

// Both as one complex number, cos x + i sin x
template <class K, class V = typename K::Argument>
struct Cis : K {
  static Integers<V> eval(V x, ComplexVector<V>& z) {
    V sine, cosine;
    const Integers<V> special = K::eval(x, sine, cosine);
    z = {cosine, sine};
    return special;
  }
  template <class T>
  static int special(T x, Complex<T>& z) {
    K::special(x, z.im, z.re);
    return noError;
  }
};

}  // namespace

ARQ_EXPORT(s, SinCos, SinCosFloatLA, SinCosFloatHA, SinCosFloatEP, 8.3f, 16.2f, 6.9f)
ARQ_EXPORT(d, SinCos, SinCosDoubleLA, SinCosDoubleHA, SinCosDoubleEP, 26.767f, 32.735f, 19.446f)

ARQ_EXPORT(c, CIS, Cis<SinCosFloatLA>, Cis<SinCosFloatHA>, Cis<SinCosFloatEP>, 10.73f, 16.016f, 9.633f)
ARQ_EXPORT(z, CIS, Cis<SinCosDoubleLA>, Cis<SinCosDoubleHA>, Cis<SinCosDoubleEP>, 31.036f, 34.944f, 23.295f)
ARQ_FEW(s, SinCos, SinCosFloatLA, SinCosFloatHA, SinCosFloatEP)
ARQ_FEW(d, SinCos, SinCosDoubleLA, SinCosDoubleHA, SinCosDoubleEP)

}  // namespace vecmath
