// cos x = (-1)^n sin(|x| - (n - 1/2) pi), with n the integer nearest to (|x| + pi/2) / pi
#include "vecmath/trig/periodic.hpp"
#include "vecmath/trig/quarter.hpp"

namespace {

struct CosFloat : Periodic {
  static constexpr char name[] = "vsCos";
  static constexpr float reach = 10000, inversePi = 0x1.45f306p-2f, halfPi = 0x1.921fb6p0f;
};

// The rest of the argument and its sine are computed in double.
struct CosFloatHA : CosFloat {
  static F64 sine(F64 x, F64 n) {
    const F64 r = withoutMultiple(x, n, 0x1.921fb5444p1, 0x1.68c234c4c6629p-38), z = r * r;
    return r + (z * horner(z, -0x1.55554bc836587p-3, 0x1.110ed3804ca96p-7, -0x1.9f6ffeea73463p-13,
                           0x1.5dbdf0e4c7deep-19)) *
                   r;
  }
  static I32 eval(F32 x, F32& y) {
    const F32 a = abs(x), shifted = (a + halfPi) * inversePi + shifter<float>;
    const F32 n = (shifted - shifter<float>)-0.5f;
    y = alternate(narrow(sine(widenLow(a), widenLow(n)), sine(widenHigh(a), widenHigh(n))), shifted);
    return replaceLarge(x, reach, y, cosineOfLarge<F32>);
  }
};

// The polynomials don't quite reach 1: arguments too small to change pi/2 get it directly.
struct CosFloatLA : CosFloat {
  static I32 eval(F32 x, F32& y) {
    const F32 a = abs(x), turned = halfPi + a, shifted = turned * inversePi + shifter<float>;
    const F32 n = (shifted - shifter<float>)-0.5f;
    const F32 r = withoutMultiple(a, n, 0x1.92p1f, 0x1.fb4p-11f, 0x1.444p-23f, 0x1.68c234p-38f), z = r * r;
    const F32 p = horner(z, -0x1.55554cp-3f, 0x1.110eccp-7f, -0x1.9f6ffep-13f, 0x1.5dbdfp-19f);
    y = select(turned == halfPi, F32{} + 1, alternate(r + p * (z * r), shifted));
    return replaceLarge(x, reach, y, cosineOfLarge<F32>);
  }
};

struct CosFloatEP : CosFloat {
  static I32 eval(F32 x, F32& y) {
    const F32 a = abs(x), turned = halfPi + a, shifted = turned * inversePi + shifter<float>;
    const F32 n = (shifted - shifter<float>)-0.5f;
    const F32 r = withoutMultiple(a, n, 0x1.92p1f, 0x1.fb4p-11f, 0x1.4442d2p-23f), z = r * r;
    const F32 p = horner(z, -0x1.53ce7ep-3f, 0x1.f08a48p-8f);
    y = select(turned == halfPi, F32{} + 1, alternate(0x1.fff0f8p-1f * r + p * (r * z), shifted));
    return replaceLarge(x, reach, y, cosineOfLarge<F32>);
  }
};

struct CosDouble : Periodic {
  static constexpr char name[] = "vdCos";
  static constexpr double inversePi = 0x1.45f306dc9c883p-2, halfPi = 0x1.921fb54442d18p0;
  static constexpr double reach = 0x1.000003243f6a9p23;  // from there on abs(pi/2 - abs(x)) exceeds 2^23
};

// From a table of the circle
struct CosDoubleHA : CosDouble {
  static I64 eval(F64 x, F64& y) {
    const auto [point, rest, restLow] = reduceToCircle(x);
    y = cosineNear<Sum::single>(point, rest, restLow);
    return replaceLarge(x, circleReach, y, cosineOfLarge<F64>);
  }
};

// Here n is the integer nearest to (pi/2 - |x|) / pi, and the sine that of (1/2 - n) pi - |x|.
struct CosDoubleLA : CosDouble {
  static I64 eval(F64 x, F64& y) {
    const F64 a = abs(x), turned = halfPi - a, shifted = turned * inversePi + shifter<double>;
    const F64 n = (shifted - shifter<double>)-0.5;
    const F64 r = withoutMultiple(-a, n, 0x1.921fb4p1, 0x1.4442dp-23, 0x1.846988p-47, 0x1.8cc51701b839ap-71);
    const F64 z = r * r;
    const F64 p =
        horner(z, -0x1.55555555554a7p-3, 0x1.111111110a4a8p-7, -0x1.a01a019a5b87bp-13, 0x1.71de38030fea0p-19,
               -0x1.ae63546002231p-26, 0x1.60e6857a2f220p-33, -0x1.9f0d60811aac8p-41);
    y = select(turned == halfPi, F64{} + 1, alternate(r + p * (z * r), shifted));
    return replaceLarge(x, reach, y, cosineOfLarge<F64>);
  }
};

// Large arguments are computed one by one.
struct CosDoubleEP : CosDouble {
  static I64 eval(F64 x, F64& y) {
    const F64 a = abs(x), turned = halfPi - a, shifted = turned * inversePi + shifter<double>;
    const F64 n = (shifted - shifter<double>)-0.5;
    const F64 r = withoutMultiple(-a, n, 0x1.921fb4p1, 0x1.4442dp-23, 0x1.8469898cc517p-47), z = r * r;
    const F64 p =
        horner(z, -0x1.55554ad3eaf1fp-3, 0x1.110ea968a0185p-7, -0x1.9f67d9395d587p-13, 0x1.5d4567512bbd5p-19);
    y = select(turned == halfPi, F64{} + 1, alternate(r + p * (z * r), shifted));
    return ~(a <= reach);
  }
  static int special(double x, double& y) {
    if (!std::isfinite(x)) return CosDouble::special(x, y);
    y = cosineBeyondReach(x);
    return noError;
  }
};

}  // namespace

ARQ_EXPORT(s, Cos, CosFloatLA, CosFloatHA, CosFloatEP, 5.874f, 9.741f, 5.182f)
ARQ_EXPORT(d, Cos, CosDoubleLA, CosDoubleHA, CosDoubleEP, 15.8f, 21.9f, 11.3f)
