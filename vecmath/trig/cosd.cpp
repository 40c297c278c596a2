// The cosine of x degrees, (-1)^n sin(|x| - 180 (n - 1/2)) with n the integer nearest to (|x| + 90) / 180
//
// The largest errors found, and the arguments next to which they were:
//            HA                     LA                    EP
//   float    0.501 ulp at 3.01587   2.25 ulp at 7.09013   2.2e-4 at 43.8388
//   double   0.503 ulp at 89.8884   3.00 ulp at 4.62422   6.9e-9 at 3.14815
// Beyond 16777306, doubles beyond 2^52, all accuracies are as HA.
#include "vecmath/trig/scaled.hpp"

namespace vecmath {

namespace {

template <class K, class V>
struct Cosd : EvenFunction<K, V> {
  static constexpr char name[] = "Cosd";
};

// x goes in with its sign, other than in LA and EP: results of x and -x may differ in the last digit.
struct CosdFloatHA : Cosd<CosdFloatHA, F32> {
  static constexpr float reach = degreesReach;
  static F32 quick(F32 x) { return value(x); }
  static F32 value(F32 x) {
    const auto whole = nearest((x + constant<90.0f>)*constant<0.0055555557f>);
    const F32 a = alternate(x, whole), middle = alternate(whole.n - constant<0.5f>, whole);
    const auto sine = [](F64 a, F64 middle) {
      return sineHA(lessExact(a, middle, constant<180.0>) * constant<degree>);
    };
    return narrow(sine(widenLow(a), widenLow(middle)), sine(widenHigh(a), widenHigh(middle)));
  }
  static F32 beyond(F32 a) { return value(withoutTurns(a)); }
};
template <F32 (*sine)(F32), auto inverse>
struct CosdFloat : Cosd<CosdFloat<sine, inverse>, F32> {
  static constexpr float reach = degreesReach;
  static F32 value(F32 a) {
    const auto whole = nearest((a + constant<90.0f>)*constant<inverse>);
    const F32 r = lessExact(a, whole.n - constant<0.5f>, constant<180.0f>);
    return sine(alternate(r * constant<float(degree)>, whole));
  }
  static F32 beyond(F32 a) { return CosdFloatHA::beyond(a); }
};

// From a table of the circle
struct CosdDoubleHA : Cosd<CosdDoubleHA, F64> {
  static constexpr int abreast = 4;
  static constexpr double reach = 0x1p19;
  static F64 value(F64 a) {
    const auto [steps, rest] = degreesToPoint(a);
    const auto [angle, low] = degreesToRadians(rest);
    return cosineNear<Sum::single>(steps & 511, angle, low);
  }
  static F64 beyond(F64 a) { return value(withoutTurns(a)); }
};
template <class K>
struct CosdDouble : Cosd<K, F64> {
  static constexpr double reach = 0x1p52;
  static F64 beyond(F64 a) { return CosdDoubleHA::beyond(a); }
};
// The sine of 90 degrees less the distance to the nearest multiple of 180
struct CosdDoubleLA : CosdDouble<CosdDoubleLA> {
  static F64 value(F64 a) {
    const auto whole = nearest(a * constant<1 / 180.0>);
    const F64 distance = abs(lessExact(a, whole.n, constant<180.0>));
    return sineOfDegrees(alternate(constant<90.0> - distance, whole),
                         distance > constant<8.537736462515938e-07>);
  }
};
struct CosdDoubleEP : CosdDouble<CosdDoubleEP> {
  static F64 value(F64 a) {
    const auto whole = nearest((constant<90.0> + a) * constant<1 / 180.0>);
    const F64 r = lessExact(a, whole.n - constant<0.5>, constant<180.0>);
    return sineEP(alternate(r * constant<degree>, whole));
  }
};

}  // namespace

using CosdFloatLA = CosdFloat<sineLA, 0.0055555557f>;
using CosdFloatEP = CosdFloat<sineEP, 0.005555555f>;
ARQ_EXPORT(s, Cosd, CosdFloatLA, CosdFloatHA, CosdFloatEP, 4.351f, 11.216f, 3.559f)
ARQ_EXPORT(d, Cosd, CosdDoubleLA, CosdDoubleHA, CosdDoubleEP, 14.462f, 25.342f, 9.551f)

}  // namespace vecmath
