// sin x = (-1)^n sin(|x| - n pi), with n the integer nearest to |x| / pi
#include "vecmath/trig/periodic.hpp"
#include "vecmath/trig/quarter.hpp"

namespace {

struct SinFloat : Periodic {
  static constexpr char name[] = "vsSin";
  static constexpr float reach = 10000, inversePi = 0x1.45f306p-2f;
};

// The rest of the argument and its sine are computed in double.
struct SinFloatHA : SinFloat {
  static F64 sine(F64 x, F64 n) {
    const F64 r = withoutMultiple(x, n, 0x1.921fb5444p1, 0x1.68c234c4c6629p-38), z = r * r;
    return r + (z * horner(z, -0x1.55554bc836587p-3, 0x1.110ed3804ca96p-7, -0x1.9f6ffeea73463p-13,
                           0x1.5dbdf0e4c7deep-19)) *
                   r;
  }
  static I32 eval(F32 x, F32& y) {
    const F32 a = abs(x), shifted = a * inversePi + shifter<float>, n = shifted - shifter<float>;
    y = narrow(sine(widenLow(a), widenLow(n)), sine(widenHigh(a), widenHigh(n)));
    y = flipSign(alternate(y, shifted), x);
    return replaceLarge(x, reach, y, sineOfLarge<F32>);
  }
};

struct SinFloatLA : SinFloat {
  static I32 eval(F32 x, F32& y) {
    const F32 a = abs(x), shifted = a * inversePi + shifter<float>, n = shifted - shifter<float>;
    const F32 r = withoutMultiple(a, n, 0x1.92p1f, 0x1.fb4p-11f, 0x1.444p-23f, 0x1.68c234p-38f), z = r * r;
    const F32 p = horner(z, -0x1.55554cp-3f, 0x1.110eccp-7f, -0x1.9f6ffep-13f, 0x1.5dbdfp-19f);
    y = flipSign(alternate(r + (z * p) * r, shifted), x);
    return replaceLarge(x, reach, y, sineOfLarge<F32>);
  }
};

struct SinFloatEP : SinFloat {
  static I32 eval(F32 x, F32& y) {
    const F32 a = abs(x), shifted = a * inversePi + shifter<float>, n = shifted - shifter<float>;
    const F32 r = withoutMultiple(a, n, 0x1.92p1f, 0x1.fb4p-11f, 0x1.4442d2p-23f), z = r * r;
    const F32 p = z * horner(z, -0x1.53ce5ep-3f, 0x1.f08a48p-8f);
    y = flipSign(alternate(0x1.fff0f8p-1f * r + r * p, shifted), x);
    return replaceLarge(x, reach, y, sineOfLarge<F32>);
  }
};

struct SinDouble : Periodic {
  static constexpr char name[] = "vdSin";
  static constexpr double reach = 0x1p24, inversePi = 0x1.45f306dc9c883p-2;
};

// From a table of the circle
struct SinDoubleHA : SinDouble {
  static I64 eval(F64 x, F64& y) {
    const auto [point, rest, restLow] = reduceToCircle(abs(x));
    y = flipSign(sineNear<Sum::single>(point, rest, restLow), x);
    return replaceLarge(x, circleReach, y, sineOfLarge<F64>);
  }
};

struct SinDoubleLA : SinDouble {
  static I64 eval(F64 x, F64& y) {
    const F64 a = abs(x), shifted = a * inversePi + shifter<double>, n = shifted - shifter<double>;
    const F64 r = withoutMultiple(a, n, 0x1.921fb4p1, 0x1.4442dp-23, 0x1.846988p-47, 0x1.8cc51701b839ap-71);
    const F64 z = r * r;
    const F64 p =
        horner(z, -0x1.55555555554a8p-3, 0x1.111111110a573p-7, -0x1.a01a019a659ddp-13, 0x1.71de3806add1ap-19,
               -0x1.ae6355aaa4a53p-26, 0x1.60e6bee01d83ep-33, -0x1.9f1517e9f65fp-41);
    y = flipSign(alternate(r + (z * p) * r, shifted), x);
    return replaceLarge(x, reach, y, sineOfLarge<F64>);
  }
};

// Large arguments are computed one by one.
struct SinDoubleEP : SinDouble {
  static I64 eval(F64 x, F64& y) {
    const F64 a = abs(x), shifted = a * inversePi + shifter<double>, n = shifted - shifter<double>;
    const F64 r = withoutMultiple(a, n, 0x1.921fb4p1, 0x1.4442dp-23, 0x1.8469898cc517p-47), z = r * r;
    const F64 p =
        horner(z, -0x1.55554ad3eaf1fp-3, 0x1.110ea968a0185p-7, -0x1.9f67d9395d587p-13, 0x1.5d4567512bbd5p-19);
    y = flipSign(alternate(r + (z * p) * r, shifted), x);
    return ~(a <= reach);
  }
  static int special(double x, double& y) {
    if (!std::isfinite(x)) return SinDouble::special(x, y);
    y = sineBeyondReach(x);
    return noError;
  }
};

}  // namespace

ARQ_EXPORT(s, Sin, SinFloatLA, SinFloatHA, SinFloatEP, 5.311f, 9.965f, 4.474f)
ARQ_EXPORT(d, Sin, SinDoubleLA, SinDoubleHA, SinDoubleEP, 14.9f, 21.6f, 10.4f)
