// e^x = 2^k 2^(j/N) e^r, with k + j/N the nearest multiple of 1/N to x / ln 2.
//
//   float   HA  0.57 ulp   N = 128, r of degree 2
//           LA  2.9 ulp    N = 1, degree 5
//           EP  2^-12.4    N = 1, degree 3 in r / ln 2
#include <cmath>

#include "tables/explog.hpp"
#include "vecmath/dispatch.hpp"

namespace {

constexpr float shifter = 0x1.8p23f;  // adding it leaves the nearest integer in the lowest bits

struct ExpFloat : Kernel {
  static constexpr char name[] = "vsExp";
  static constexpr float overflowBound = 88.72283172607422f, underflowBound = -103.97207641601562f,
                         subnormalBound = -87.33654022216797f;
  static I32 outside(F32 x) { return ((I32)x & 0x7FFFFFFF) > 0x42AEAC4F; }

  static int special(float x, float& y) {
    if (std::isnan(x) || std::isinf(x)) {
      y = x < 0 ? 0.0f : x * x;
      return noError;
    }
    if (x > overflowBound) {
      const bool quiet = (_arqGetMode() & 0xFF00) == 0x2000;
      y = quiet ? INFINITY : opaque(3.4028234663852886e+38f) * 3.4028234663852886e+38f;
      return overflow;
    }
    y = static_cast<float>(std::exp(static_cast<double>(x)));
    return x < subnormalBound ? underflow : noError;
  }
};

struct ExpFloatHA : ExpFloat {
  static constexpr float scale = 184.6649627685547f;  // 128 / ln 2
  static constexpr float stepHigh = 0.0054168701171875f, stepLow = -1.6577690757912933e-06f;

  static I32 eval(F32 x, F32& y) {
    const F32 t = x * scale + shifter, m = t - shifter;
    const F32 r = (x - m * stepHigh) - m * stepLow;
    const F32 p = r + 0.5f * (r * r);
    const F32 power = (F32)((((I32)t + 0x3F80) << 16) & 0x7F800000);
    F32 high, low;
    lookup(exp2By128, (I32)t & 0x7F, high, low);
    y = power * (high + (p * high + low));
    return outside(x);
  }
};

struct ExpFloatLA : ExpFloat {
  static I32 eval(F32 x, F32& y) {
    const F32 t = x * 1.4426950216293335f + shifter, n = t - shifter;
    const F32 r = (x - n * 0.693145751953125f) - n * 1.428606765330187e-06f;
    const F32 p =
        1.0f + r * (0.9999998807907104f +
                    r * (0.4999939203262329f + r * (0.16667431592941284f + r * (0.041873522102832794f +
                                                                                r * 0.008291719481348991f))));
    y = (F32)((I32)p + ((I32)t << 23));
    return outside(x);
  }
};

struct ExpFloatEP : ExpFloat {
  static I32 eval(F32 x, F32& y) {
    const F32 turns = x * 1.4426950216293335f, t = turns + shifter, f = turns - (t - shifter);
    const F32 p = 1.0f + f * (0.6931782960891724f + f * (0.2420288622379303f + f * 0.055504005402326584f));
    y = (F32)((I32)p + ((I32)t << 23));
    return outside(x);
  }
};

}  // namespace

ARQ_EXPORT(s, Exp, ExpFloatLA, ExpFloatHA, ExpFloatEP, 4.222f, 5.825f, 2.715f)
