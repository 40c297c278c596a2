// The angle of the point (x, y) in half turns, from -1 to 1: atan2(y, x) / pi. The steps are those of Atan2
// (see parts/atan2.hpp), with the factor 1/pi in the coefficients or, in HA, in two parts.
//
//            HA          LA         EP
//   float    0.84 ulp    3.1 ulp    2^-12.1
//   double   0.75 ulp    3.6 ulp    2^-28.6
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/parts/atan2.hpp"

namespace vecmath {

namespace {

// Each eval computes the angle of whole vectors in half turns: a polynomial in the quotient of the
// sides, with HA first turning the point close to a direction of known angle and adding that angle
// in two parts. It also returns a mask of the lanes whose sides its steps do not cover. The scalar
// special inherited from this base handles NaNs and zeros, works from |y| and puts the sign of y
// on last, so that y = -0 keeps its sign.
template <class V>
struct Atan2pi : Kernel {
  using T = typename Lanes<V>::Element;
  static constexpr char name[] = "Atan2pi";

  static int special(T y, T x, T& r) {
    if (std::isunordered(y, x)) {
      // A NaN in y goes before one in x; the product with 1 makes a signalling one quiet.
      r = std::isnan(y) ? y * 1 : x * 1;
      return noError;
    }
    if constexpr (isFloat<V>) {
      const Pair angle = angleOf(std::fabs(y), x);
      // M_1_PI makes this a product in double, so the cast is the step that rounds to float.
      r = std::copysign(static_cast<T>(sum(angle) * M_1_PI), y);
    } else {
      r = std::copysign(halfTurnsOf(std::fabs(y), x), y);
    }
    // Two zeros are reported only after r has been set: the caller gets an angle as well as the
    // outcome.
    return y == 0 && x == 0 ? outsideDomain : noError;
  }
};

struct Atan2piFloatLA : Atan2pi<F32> {
  static constexpr int abreast = 2;
  static I32 eval(F32 y, F32 x, F32& r) {
    r = angleByQuotient(y, x, abs(y) > abs(x), 1.0f, [](F32 dividend, F32 divisor) {
      const F32 t = dividend / divisor;
      // The coefficients contain 1/pi: at t = 1 they add up to 0.25, the angle of the diagonal.
      return t * horner<0x1.45f306p-2f, -0x1.b29866p-4f, 0x1.04a774p-4f, -0x1.7236c8p-5f, 0x1.14cae8p-5f,
                        -0x1.843d7cp-6f, 0x1.b5648cp-7f, -0x1.44ddb4p-8f, 0x1.c5b7eap-11f>(t * t);
    });
    return outsideLongerSide(y, x, 0x1p-125f, 0x1p123f);
  }
};
struct Atan2piFloatEP : Atan2pi<F32> {
  static constexpr int abreast = 2;
  static I32 eval(F32 y, F32 x, F32& r) {
    r = angleByQuotient(y, x, abs(y) > abs(x), 1.0f, [](F32 dividend, F32 divisor) {
      // Even and odd powers of s go in separate chains, which can run side by side. The leading
      // coefficient is not quite 1/pi, so even tiny t err by about 2.2e-4, or 2^-12.1.
      const F32 t = dividend / divisor, s = t * t, s2 = s * s;
      return t *
             (horner<0x1.45e046p-2f, 0x1.930f9ap-5f>(s2) + s * horner<-0x1.a8649ap-4f, -0x1.c5fdap-7f>(s2));
    });
    return outsideLongerSide(y, x, 0x1p-125f, 0x1p123f);
  }
};
struct Atan2piFloatHA : Atan2pi<F32> {
  static I32 eval(F32 y, F32 x, F32& r) {
    // arctan(1/2), arctan(1), arctan(2) and a right angle, each over pi; the second row holds what
    // rounding to float took from them.
    const NearDirectionFloat near(y, x, fourRows({0x1.2e4052p-3f, 0.25f, 0x1.68dfd8p-2f, 0.5f}),
                                  fourRows({-0x1.31067cp-30f, 0, -0x1.d9df3p-27f, 0}));
    const F64 turns0 = near.t[0] * M_1_PI, turns1 = near.t[1] * M_1_PI;
    const F32 turns = narrow(turns0, turns1);
    // What narrowing took from the products, found in double while they are still at hand.
    const F32 rest = narrow(turns0 - widenLow(turns), turns1 - widenHigh(turns));
    const F32 t = narrow(near.t[0], near.t[1]), s = t * t, s2 = s * s;
    const F32 series =
        s * horner<-0x1.5554d8p-2f, -0x1.1e9c9cp-3f>(s2) + s2 * horner<0x1.995476p-3f, 0x1.5c2652p-4f>(s2);
    const F32 high = near.high + turns;
    // The last bracket recovers what rounding took from high. This holds while near.high is 0 or
    // at least as large as turns in magnitude.
    const F32 low = ((rest + near.low) + series * turns) + (turns - (high - near.high));
    r = unfold(high + low, y, x, 1.0f);
    return outsideExactSides(y, x);
  }
};

struct Atan2piDoubleLA : Atan2pi<F64> {
  static I64 eval(F64 y, F64 x, F64& r) {
    r = angleByQuotient(y, x, abs(y) > abs(x), 1.0, [](F64 dividend, F64 divisor) {
      // The number next to 1/pi makes up for some of the polynomial's error.
      const F64 t = dividend / divisor, u = t * constant<0x1.45f306dc9c882p-2>;
      // The factor 1/pi is in u alone; the polynomial takes t itself. Adding the large term last
      // keeps the polynomial's rounding errors small in the result.
      return u + u * arctangentRest(t);
    });
    return outsideLongerSide(y, x, 0x1p-1020, 0x1p993);
  }
};
struct Atan2piDoubleEP : Atan2pi<F64> {
  static I64 eval(F64 y, F64 x, F64& r) {
    r = angleByQuotient(y, x, abs(y) > abs(x), 1.0, [](F64 dividend, F64 divisor) {
      const F64 t = dividend / divisor, s = t * t, s2 = s * s;
      const F64 even = horner(s2, 0x1.45f306cf77b05p-2, 0x1.04bc92a8107f5p-4, 0x1.1d4b346c946cdp-5,
                              0x1.2bcdb8589ee51p-6, 0x1.bde7db93e8b55p-9);
      return t * (even + s * horner(s2, -0x1.b299337e33714p-4, -0x1.73e3559d3a6f6p-5, -0x1.b4b49880fa760p-6,
                                    -0x1.4094eca14a044p-7, -0x1.2329940f01541p-11));
    });
    return outsideLongerSide(y, x, 0x1p-1020, 0x1p993);
  }
};
struct Atan2piDoubleHA : Atan2pi<F64> {
  // The last two columns are the angle in half turns, high and low: 1.5 has arctan(1.5) / pi =
  // 0.3128. Angles of 0, 0.25 and 0.5 are exact and need no low part.
  static constexpr double directions[5][4] = {
      {1, 0, 0.5, 0},        {1.5, allBits, 0x1.40574872217afp-2, -0x1.03ac36994c04ep-56},
      {1, allBits, 0.25, 0}, {0.5, allBits, 0x1.2e4051d9df308p-3, 0x1.995a23db6b8d4p-57},
      {0, allBits, 0, 0},
  };
  static I64 eval(F64 y, F64 x, F64& r) {
    // inverseHigh has 25 significant bits, so its product with tHead is exact if tHead has no more
    // than 28.
    constexpr double inverseHigh = 0x1.45f307p-2, inverseLow = -0x1.1b1bbead603d9p-29;  // 1/pi
    const NearDirectionDouble near(y, x, directions);
    const F64 t = sum(near.t), tail = near.t.low - (t - near.t.high);
    // tTail gathers all that tHead leaves out: the low digits of t and what was lost in forming t.
    const F64 tHead = head(t), tTail = tail + (t - tHead);
    const F64 high = inverseHigh * tHead, low = tHead * inverseLow + tTail * M_1_PI;
    const F64 turns = low + high, rest = low - (turns - high);
    const F64 s = t * t, s2 = s * s;
    F64 even, odd;
    arctangentSeries(s2, even, odd);
    const F64 series = s2 * odd + s * even;
    // Small terms are added first and near.high last, so that their rounding errors hardly count.
    r = unfold(near.high + (turns + (series * turns + (near.low + rest))), y, x, 1.0);
    return outsideExactSides(y, x) | near.vanishing();
  }
};

}  // namespace

ARQ_EXPORT(s, Atan2pi, Atan2piFloatLA, Atan2piFloatHA, Atan2piFloatEP, 10.086f, 26.869f, 8.28f)
ARQ_EXPORT(d, Atan2pi, Atan2piDoubleLA, Atan2piDoubleHA, Atan2piDoubleEP, 40.519f, 59.165f, 27.291f)

}  // namespace vecmath
