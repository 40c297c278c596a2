// sqrt(x) = x y with y = 1/sqrt(x), from the processor's estimate y0 of y and its error e = 1 - x y0^2:
// no square root and no division on the way.
//
//   float    HA  0.75 ulp   a coupled step for x y0 and y0 / 2, and one correction of the product
//            LA  2.3 ulp    one correction
//            EP  2^-11.9    x y0
//   double   HA  0.53 ulp   (1 - e)^(-1/2) to the fourth power of e, x in two parts
//            LA  2.2 ulp    the same, x in one part
//            EP  2^-34.9    to the second power
#include <cmath>

#include "vecmath/arith/rsqrt_seed.hpp"
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/parts/exact.hpp"

namespace vecmath {

namespace {

template <class V>
struct Sqrt : Kernel {
  static constexpr bool dropsExceptions = true;
  using T = typename Lanes<V>::Element;
  static constexpr char name[] = "Sqrt";

  static int special(T x, T& y) {
    if (x == 0) {  // also a subnormal number that counts as zero
      y = x;
      return noError;
    }
    y = sqrt(V{x})[0];
    return std::isless(x, T{0}) ? outsideDomain : noError;
  }
};

struct SqrtFloat : Sqrt<F32> {
  // The square of an estimated root may fall short of x by 2^-10. Next to the smallest normal number it would
  // then be subnormal, which can count as zero, so that these few arguments are special.
  static constexpr float least = 0x1.004p-126f;
  static I32 outside(F32 x) { return outsidePositive(x, least, 0x1.ffe002p127f); }
};
struct SqrtFloatEP : SqrtFloat {
  static I32 eval(F32 x, F32& y) {
    const F32 y0 = rsqrtEstimate(x);
    y = x * y0;
    return outside(x);
  }
};
struct SqrtFloatLA : SqrtFloat {
  static I32 eval(F32 x, F32& y) {
    const F32 y0 = rsqrtEstimate(x);
    const F32 root = x * y0, half = y0 * 0.5f;
    y = root + half * (x - root * root);
    return outside(x);
  }
};
struct SqrtFloatHA : SqrtFloat {
  static I32 eval(F32 x, F32& y) {
    const F32 y0 = rsqrtEstimate(x);
    F32 root = x * y0, half = y0 * 0.5f;
    const F32 halfError = 0.5f - root * half;
    root += halfError * root;
    half += halfError * half;
    y = root + half * (x - root * root);
    return outside(x);
  }
};

struct SqrtDouble : Sqrt<F64> {
  static I64 outside(F64 x) { return outsidePositive(x, 0x1p-1022, 0x1p1022); }
};
struct SqrtDoubleEP : SqrtDouble {
  static constexpr int abreast = 2;
  static I64 eval(F64 x, F64& y) {
    const F64 y0 = rsqrtSeed(x), e = 1 - (y0 * y0) * x;
    y = y0 * (horner(e, 0.9999999999999803, 0.5000001256825531, 0.37500018328707924) * x);
    return outside(x);
  }
};
struct SqrtDoubleLA : SqrtDouble {
  static I64 eval(F64 x, F64& y) {
    const F64 y0 = rsqrtSeed(x), e = 1 - (y0 * y0) * x;
    y = y0 * ((e * rsqrtSeries(e) + 1) * x);
    return outside(x);
  }
};
struct SqrtDoubleHA : SqrtDouble {
  static I64 eval(F64 x, F64& y) {
    const F64 y0 = rsqrtSeed(x), high = head(x), low = x - high, square = y0 * y0;
    const F64 e = (1 - high * square) - square * low;
    y = (((e * rsqrtSeries(e)) * y0) * x + low * y0) + high * y0;
    return outside(x);
  }
};

}  // namespace

ARQ_EXPORT(s, Sqrt, SqrtFloatLA, SqrtFloatHA, SqrtFloatEP, 1.942f, 3.319f, 1.154f)
ARQ_EXPORT(d, Sqrt, SqrtDoubleLA, SqrtDoubleHA, SqrtDoubleEP, 10.389f, 13.113f, 8.721f)

}  // namespace vecmath
