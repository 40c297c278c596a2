// tan x = tan r for even n, -1 / tan r for odd n, with n the integer nearest to |x| / (pi/2) and
// r = |x| - n pi/2. The tangent of r is a quotient, which is turned over for odd n.
//
// The largest errors found, and the arguments next to which they were:
//            HA                     LA                    EP
//   float    0.94 ulp at 3.8771     3.95 ulp at 7566.78   2.8e-7 at 4941.98
//   double   0.513 ulp at 622.655   3.80 ulp at 410.773   2.3e-11 at 131.947
// EP of floats is LA, which errs by 1.5 ulp beyond 10000. Doubles err by 3.5 ulp in LA and EP beyond 128000.
#include "vecmath/frame/few.hpp"
#include "vecmath/parts/periodic.hpp"
#include "vecmath/parts/tangent.hpp"

namespace vecmath {

namespace {

template <class K>
struct TanFloat : TwoPaths<K, F32> {
  static constexpr char name[] = "Tan";
};

// The rest of the argument and its tangent are computed in double.
struct TanFloatHA : TanFloat<TanFloatHA> {
  static constexpr float reach = 10000;
  static F64 tangent(F64 x, F64 n, I64 odd) {
    const F64 r = withoutMultiple<0x1.921fb5444p0, 0x1.68c234c4c6629p-39>(x, n), z = r * r;
    const F64 p = r + (constant<-0x1.8867706ed6612p-4> * r) * z;
    return quotient(p, horner<1.0, -0x1.b76f5e7f08c11p-2, 0x1.3e66ea6aa37f2p-7>(z), odd);
  }
  static F32 large(F32 x) {
    const auto [point, rest, restLow] = reduceTurn(x);
    return flipSign(tangentNear<Refinement::sum>(point & 127, rest, restLow), x);
  }
  static F32 quick(F32 x) {
    const F32 a = abs(x);
    const auto whole = nearest(a * constant<0x1.45f306p-1f>);
    const I64 oddLow = widenLow(odd(whole));
    const I64 oddHigh = widenHigh(odd(whole));
    const F64 low = tangent(widenLow(a), widenLow(whole.n), oddLow);
    const F64 high = tangent(widenHigh(a), widenHigh(whole.n), oddHigh);
    return flipSign(alternate(narrow(low, high), whole), x);
  }
};

struct TanFloatLA : TanFloat<TanFloatLA> {
  static constexpr float reach = 8256;
  static F32 large(F32 x) {
    const auto turn = reduceTurn(x);
    return flipSign(tangentNear<Refinement::product>(turn.point & 127, turn.rest), x);
  }
  static F32 quick(F32 x) {
    const auto whole = nearest(abs(x) * constant<0x1.45f306p-1f>);
    const F32 r = withoutNearest<0x1.92p0f, 0x1.fb4p-12f, 0x1.444p-24f, 0x1.68c234p-39f>(abs(x), whole.n),
              z = r * r;
    const F32 p = r * horner<0x1.fffff8p-1f, -0x1.886768p-4f>(z);
    const F32 q = horner<0x1.fffff8p-1f, -0x1.b76f56p-2f, 0x1.3e66d6p-7f>(z);
    return flipSign(alternate(quotient(p, q, odd(whole)), whole), x);
  }
};

template <class K>
struct TanDouble : TwoPaths<K, F64> {
  static constexpr char name[] = "Tan";
};

// From the table of tangents, for all arguments
struct TanDoubleHA : TanDouble<TanDoubleHA> {
  static constexpr double reach = circleReach;
  static F64 large(F64 x) {
    const auto [point, rest, restLow] = reduceTurn(x);
    return flipSign(tangentNear<Refinement::product>(point & 255, rest, restLow), x);
  }
  static F64 quick(F64 x) {
    const auto [point, first, second] = reduceToCircle(abs(x));
    const F64 rest = first + second, restLow = second + (first - rest);
    return flipSign(tangentNear<Refinement::product>(point & 255, rest, restLow), x);
  }
};

template <class K>
struct TanDoubleQuotient : TanDouble<K> {
  static constexpr double reach = 128000;

  // As HA from the table, but without its low parts. The rows for an angle and for its negative differ in
  // last digits: the row is that of x, not of |x|.
  static F64 large(F64 x) {
    const auto turn = reduceTurn(x);
    const I64 negative = x < 0;
    const TangentRow<F64> row(((turn.point ^ negative) - negative) & 255);
    const F64 r = flipSign(turn.rest, x), toPole = row.distance() - r;

    const F64 estimate = TangentTable<F64>::reciprocalEstimate(toPole);
    const F64 upper = head(toPole), lower = toPole - upper;
    const F64 e = (constant<1.0> - upper * estimate) - lower * estimate, z = e * e;
    const F64 refined = estimate + (e + z) * (estimate + z * estimate);
    return ((row.value() + row.slope() * r) + row.pole() * refined) + r * row.rest(r);
  }
};

struct TanDoubleLA : TanDoubleQuotient<TanDoubleLA> {
  static constexpr int abreast = 8;
  static F64 quick(F64 x) {
    const auto whole = nearest(abs(x) * constant<0x1.45f306dc9c883p-1>);
    const F64 r = withoutMultiple<0x1.921fb5444p0, 0x1.68c234c4cp-39, 0x1.98a2e03707345p-77>(abs(x), whole.n),
              z = r * r;
    const F64 p = r + (z * horner<-0x1.06b97be36d389p-3, 0x1.6fc6fdce5d301p-9, -0x1.f637dce2a38p-18>(z)) * r;
    const F64 q = horner<1.0, -0x1.d8b213470beeep-2, 0x1.7e7b68ac28a56p-6, -0x1.b525b03bc92a6p-13>(z);
    return flipSign(alternate(quotient(p, q, odd(whole)), whole), x);
  }
};

struct TanDoubleEP : TanDoubleQuotient<TanDoubleEP> {
  static F64 quick(F64 x) {
    const auto whole = nearest(abs(x) * constant<0x1.45f306dc9c883p-1>);
    const F64 r = withoutNearest<0x1.921fb4p0, 0x1.4442dp-24, 0x1.8469898cc517p-48>(abs(x), whole.n),
              z = r * r;
    const F64 p = horner<0x1.27e949512aa02p0, -0x1.079ff5bf6a4dfp-3, 0x1.45c936ed9193ap-10>(z) * r;
    const F64 q = horner<0x1.27e949510e8dep0, -0x1.072e2e400ec37p-1, 0x1.2e825cc67d22p-6>(z);
    return flipSign(alternate(quotient(p, q, odd(whole)), whole), x);
  }
};

}  // namespace

ARQ_EXPORT(s, Tan, TanFloatLA, TanFloatHA, TanFloatLA, 7.261f, 11.992f, 7.261f)
ARQ_EXPORT(d, Tan, TanDoubleLA, TanDoubleHA, TanDoubleEP, 19.7f, 33.1f, 16.4f)
ARQ_FEW(s, Tan, TanFloatLA, TanFloatHA, TanFloatLA)
ARQ_FEW(d, Tan, TanDoubleLA, TanDoubleHA, TanDoubleEP)

}  // namespace vecmath
