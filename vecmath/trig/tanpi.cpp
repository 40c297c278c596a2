// tan(pi x) = tan(pi r) for even n, -1 / tan(pi r) for odd n, with n / 2 the multiple of 1/2 nearest to |x|
// and r = |x| - n / 2. The tangent of r is a quotient, which is turned over for odd n.
//
//   float   HA  0.56 ulp   LA  3.6 ulp   EP  4.2e-5
//   double  HA  0.56 ulp   LA  3.7 ulp   EP  1.7e-10
#include "vecmath/trig/scaled_tangent.hpp"

namespace vecmath {

namespace {

template <class K, class V>
struct Tanpi : OddFunction<K, V> {
  static constexpr char name[] = "Tanpi";
  static constexpr typename Lanes<V>::Element reach = isFloat<V> ? 0x1p20 : 0x1p49;
  static V value(V a) {
    const auto halves = nearest(a + a);
    const V r = a - halves.n * constant<typename Lanes<V>::Element(0.5)>;
    const V q = K::quotientOf(r, r * r, odd(halves));
    // Zeros and infinities change their sign with every half turn, other results with every half of one.
    const auto sign = (Integers<V>)halves.bits << (8 * sizeof(r[0]) - 2);
    return flipSign(q, (V)(sign << ((r != 0) & 1)));
  }
  static V beyond(V a) { return K::value(withoutHalfTurns(a)); }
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

// From the table of tangents. Its rows and their mirror images differ a little, and so the sign of x goes in.
template <class V>
struct TanpiHA : TwoPaths<TanpiHA<V>, V> {
  static constexpr int abreast = isFloat<V> ? 2 : 4;
  using T = typename Lanes<V>::Element;
  static constexpr char name[] = "Tanpi";
  static constexpr T reach = isFloat<V> ? T(halfTurnsReachFloat) : T(halfTurnsReach);
  static V quick(V x) { return tangent(halfTurnsToPoint(x), x); }
  static V large(V x) { return tangent(halfTurnsToPoint(withoutHalfTurns(x)), x); }
  static V tangent(const Steps<V>& a, V x) {
    const auto [angle, low] = halfTurnsToRadians(a.rest);
    return withExactValues(tangentNear<Refinement::product>(rowOf(a), angle, low), a, x);
  }
  static constexpr X87 x87 = X87::precision64;
  static Integers<V> aside(V x) { return below2to < isFloat<V> ? -103 : -970 > (x); }
  static int special(T x, T& y) { return specialOrProduct(x, M_PIl, y); }
};

}  // namespace

ARQ_EXPORT(s, Tanpi, TanpiFloatLA, TanpiHA<F32>, TanpiFloatEP, 6.5f, 28.468f, 6.175f)
ARQ_EXPORT(d, Tanpi, TanpiDoubleLA, TanpiHA<F64>, TanpiDoubleEP, 17.495f, 52.745f, 14.838f)

}  // namespace vecmath
