// x^(3/2).
//
//   float    HA 1.3 ulp, LA 2.93 ulp at 3.743617, EP 2^-11.9
//   double   HA 0.57 ulp, LA 2.6 ulp, EP 2^-34.4
//
// It is x sqrt(x), with the root from the processor's estimate y0 of its reciprocal. HA has a table for
// doubles.
#include <cmath>

#include "common/bits.hpp"
#include "vecmath/arith/intervals.hpp"
#include "vecmath/arith/rsqrt_seed.hpp"
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/parts/exact.hpp"

namespace vecmath {

namespace {

float normalPower(float x) {
  const F32 all = F32{} + x;
  return oneFromTable<1.5f, 0.375f, -0.0625f, 0.02343912f, -1.5001341f>(all, halves(all), pow3o2Float);
}
double normalPower(double x) {
  const F64 all = F64{} + x;
  return oneFromTable<1.5, 0.375, -0.06250000000000819, 0.02343750000002038, -0.011718749827519557,
                      0.006835937229531017, -0.004395630177111848, 0.003022413452684821>(all, halves(all),
                                                                                         pow3o2Double);
}

template <class T>
struct Pow3o2 : Kernel {
  static constexpr bool dropsExceptions = true;
  static constexpr bool single = sizeof(T) == 4;
  static constexpr char name[] = "Pow3o2";
  // From `nonzero` to `finite` the results are neither zero nor infinite; below `small` arguments are
  // enlarged.
  static constexpr T nonzero = single ? 0x1p-101 : 0x1.ffp-717, small = single ? 0x1p-83 : 0x1p-680,
                     finite = single ? 0x1.428a2ep85 : 0x1.965fea53d6e3cp682;

  static int special(T x, T& y) {
    const bool isZero = bits(x) << 1 == 0;  // a subnormal number is not, whatever the mode
    if (std::isnan(x) || x == std::numeric_limits<T>::infinity()) {
      y = x;
    } else if (std::signbit(x) && !isZero) {
      y = opaque(T{0}) / 0;
      return outsideDomain;
    } else if (x < nonzero || x > finite) {
      y = x * x;
    } else {
      y = x < small ? normalPower(x * T(0x1p60)) * T(0x1p-90) : normalPower(x);
    }
    return noError;
  }
};

struct Pow3o2Float : Pow3o2<float> {
  static I32 outsideRange(F32 x) { return outsidePositive(x, 0x1p-83f, 0x1.000002p84f); }
};
struct Pow3o2FloatEP : Pow3o2Float {
  static I32 eval(F32 x, F32& y) {
    y = (rsqrtEstimate(x) * x) * x;
    return outsideRange(x);
  }
};
struct Pow3o2FloatLA : Pow3o2Float {
  static I32 eval(F32 x, F32& y) {
    const F32 y0 = rsqrtEstimate(x), root = x * y0, error = 0.5f - (0.5f * y0) * root;
    y = (root + error * root) * x;
    return outsideRange(x);
  }
};
// The product of root and argument is summed from halves of both, with the root's remaining error.
struct Pow3o2FloatHA : Pow3o2Float {
  static I32 eval(F32 x, F32& y) {
    const F32 y0 = rsqrtEstimate(x), root0 = x * y0, half0 = 0.5f * y0, error = 0.5f - root0 * half0;
    const F32 root = root0 + error * root0, half = half0 + error * half0;
    const F32 high = head(root), low = root - high, xHigh = head(x), xLow = x - xHigh;
    const F32 residual = ((x - high * high) - high * low) - root * low;  // x - root^2
    y = ((residual * (half * x) + root * xLow) + low * xHigh) + high * xHigh;
    return outsideRange(x);
  }
};

struct Pow3o2DoubleHA : Pow3o2<double> {
  static I64 eval(F64 x, F64& y) {
    y = fromTable<pow3o2Double, true, 1.5, 0.375000000000011, -0.06250000000001715, 0.023437499774878603,
                  -0.011718749722604078, 0.006837412895505742, -0.004395916664249654>(x, halves(x));
    return outsidePositive(x, 0x1p-680, 0x1p682);
  }
};
template <bool twice>
struct Pow3o2Double : Pow3o2<double> {
  static I64 eval(F64 x, F64& y) {
    const F64 y0 = rsqrtSeed(x);
    F64 root = x * y0, half = y0 * 0.5, error = 0.5 - half * root;
    error *= 1.5 * error + 1.0;
    root += error * root;
    if constexpr (twice) {
      half += error * half;
      root += (0.5 - half * root) * root;
    }
    y = root * x;
    return outsidePositive(x, 0x1p-680, 0x1.00001p681);
  }
};

}  // namespace

ARQ_EXPORT(s, Pow3o2, Pow3o2FloatLA, Pow3o2FloatHA, Pow3o2FloatEP, 2.026f, 5.944f, 1.258f)
ARQ_EXPORT(d, Pow3o2, Pow3o2Double<true>, Pow3o2DoubleHA, Pow3o2Double<false>, 11.686f, 19.075f, 9.156f)

}  // namespace vecmath
