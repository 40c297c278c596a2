// erf(r + d) = erf r + 2/sqrt(pi) e^-r² d (1 - r d + ...), with r the nearest multiple of 1/128 (in float HA
// 1/256)
//
// The largest errors found, and the arguments next to which they were:
//            HA                       LA                       EP
//   float    0.80 ulp at 0.0138371    1.93 ulp at 0.00344431   2.6e-5 at 0.00390625
//   double   0.78 ulp at 0.00173011   2.55 ulp at 0.00390636   5e-11 at 0.00390625
//
// Beyond the last point the result is 1. No argument needs special treatment: the smaller of d and |x| is a
// NaN where x is one.
#include "vecmath/erf/node.hpp"

namespace vecmath {

namespace {

template <class V, int steps = 128>
struct Around {
  using T = typename Lanes<V>::Element;
  static constexpr T last = isFloat<V> ? 503.0 / 128 : 767.0 / 128;

  V z;
  Node<V> node;
  explicit Around(V x) : z(min(abs(x), constant<last>)), node(nearestNode<steps>(z)) {}
  // Squares of tiny numbers would raise an underflow flag.
  template <int exponent>
  V square(V d) const {
    constexpr T least = std::bit_cast<T>(Bits<T>(exponent + std::numeric_limits<T>::max_exponent - 1)
                                         << (std::numeric_limits<T>::digits - 1));
    const V e = masked(z > constant<least>, d);
    return e * e;
  }
};

struct ErfFloatEP : Kernel {
  static void eval(F32 x, F32& y) {
    const Around<F32> a(x);
    F32 value, slope;
    lookup(erfFloat, a.node.row, value, slope);
    y = withSignOf(x, value + slope * min(a.z - a.node.at, abs(x)));
  }
};
struct ErfFloatLA : Kernel {
  static void eval(F32 x, F32& y) {
    const Around<F32> a(x);
    F32 value, slope;
    lookup(erfFloat, a.node.row, value, slope);
    const F32 d = a.z - a.node.at, least = min(d, abs(x));
    const F32 series = least + (a.square<-32>(d) * constant<-0.333334863f> - a.node.at * d) * least;
    y = withSignOf(x, series * slope + value);
  }
};

// Around points close to 0 the difference of erf would lose digits: 0 itself serves there.
template <class V>
V pointOrZero(const Around<V, isFloat<V> ? 256 : 128>& a) {
  constexpr typename Lanes<V>::Element bound = isFloat<V> ? 3.5 / 256 : 3.5 / 128;
  return masked(a.z >= constant<bound>, a.node.at);
}
// In high accuracy the tables hold e^-r² alone, and `series` is 2/sqrt(pi) (1 - r d + ...) - 1.
struct ErfFloatHA : Kernel {
  static void eval(F32 x, F32& y) {
    const Around<F32, 256> a(x);
    const F32 r = pointOrZero(a), d = a.z - r, p = r * d, d2 = a.square<-48>(d);
    const F32 series = horner<0.128379166f, -0.376126826f>(d2) + p * horner<-1.12837934f, 0.752252936f>(p);
    F32 row[4];
    lookup(erfFloatInParts, a.node.row, row);
    const F32 slope = min(d, abs(x)) * row[2];
    y = flipSign(row[0] + (slope + (row[1] + series * slope)) * constant<1 / 64.0f>, x);
  }
};

struct ErfDoubleEP : Kernel {
  static void eval(F64 x, F64& y) {
    const Around<F64> a(x);
    F64 value, slope;
    lookup(erfDouble, a.node.row, value, slope);
    const F64 d = a.z - a.node.at, p = a.node.at * d, d2 = a.square<-256>(d);
    const F64 series = p * horner<-1.0000014305126206, 0.66666781107678186>(p) +
                       d2 * (constant<0.5000019073510884> * p + constant<-0.33333504994947405>);
    const F64 first = min(d, abs(x)) * slope;
    y = withSignOf(x, value + (first + series * first));
  }
};
struct ErfDoubleLA : Kernel {
  static void eval(F64 x, F64& y) {
    const Around<F64> a(x);
    F64 value, slope;
    lookup(erfDouble, a.node.row, value, slope);
    const F64 d = a.z - a.node.at, p = a.node.at * d, d2 = a.square<-256>(d);
    const F64 u =
        horner<0.66666666666637431, -0.3333333333331433, 0.13333346957258876, -0.044444492128545655>(p);
    const F64 v = horner<0.4999999999993861, -0.40000061307679369, 0.2222225798503483>(p) * p;
    const F64 w = horner<0.10000027247855717, -0.16666698455829951>(p) * d2 + constant<-1 / 3.0> + v;
    const F64 series = ((p * p) * u - p) + d2 * w, first = min(d, abs(x)) * slope;
    y = withSignOf(x, value + (first + series * first));
  }
};
struct ErfDoubleHA : Kernel {
  static void eval(F64 x, F64& y) {
    const Around<F64> a(x);
    const F64 r = pointOrZero(a), d = a.z - r, p = r * d, d2 = a.square<-256>(d);
    const F64 ofP = horner<-1.1283791670955126, 0.75225277806334523, -0.3761263890316231, 0.15045070934227256,
                           -0.05015023900999141>(p);
    const F64 ofBoth =
        horner<-0.37612638903183754, 0.56418958354706361, -0.45135235862128686, 0.25075132956135204>(p) +
        d2 * (horner<0.11283791670955126, -0.18806359805613845, 0.16119738257320032>(p) +
              d2 * horner<-0.026866170645131252, 0.0052239776254421879>(d2));
    const F64 series = (p * ofP + constant<0.12837916709551259>)+d2 * ofBoth;
    F64 row[4];
    lookup(erfDoubleInParts, a.node.row, row);
    const F64 slope = min(d, abs(x)) * row[2];
    y = flipSign(row[0] + (slope + (row[1] + series * slope)) * constant<0x1p-32>, x);
  }
};

}  // namespace

ARQ_EXPORT(s, Erf, ErfFloatLA, ErfFloatHA, ErfFloatEP, 5.122f, 7.256f, 4.09f)
ARQ_EXPORT(d, Erf, ErfDoubleLA, ErfDoubleHA, ErfDoubleEP, 15.347f, 22.215f, 10.896f)

}  // namespace vecmath
