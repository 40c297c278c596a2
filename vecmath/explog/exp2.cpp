// 2^x = 2^k 2^(j/N) 2^r, with k + j/N the nearest multiple of 1/N to x, and
// 10^x = 2^k 2^(j/N) 10^r, with k + j/N the nearest multiple of 1/N to x log2(10).
// One kernel serves all accuracies.
//
//   2^x    float 0.62 ulp, N = 64, 2^r of degree 2      double 0.53 ulp, N = 64, degree 5
//   10^x   float 0.56 ulp, N = 128, 10^r of degree 2    double 0.51 ulp, N = 128, degree 5
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/parts/exp_special.hpp"

namespace vecmath {

namespace {

using namespace explog;

// 2^r - 1 for small r
F64 exp2m1(F64 r) {
  // The 1 is left out, since beside it the last digits of a small r would be lost. Callers add the
  // table's value later.
  return r * horner<0.6931471805599453, 0.24022650695884967, 0.05550410866607508, 0.009618142269653759,
                    0.0013333417185814622>(r);
}
constexpr double by64 = 0x1.8p46;  // adding it leaves 64 x, rounded, in the lowest bits

double exp2Double(double x) {
  const double shifted = x + by64, r = x - (shifted - by64);
  const int k = static_cast<int>(std::bit_cast<std::int64_t>(shifted));
  // The mask and the shift both round down, so negative k works as well. For x = -1.5, k is -96,
  // which gives row 32 and exponent -2: 2^(1/2) / 4 = 0.3536.
  const auto& [high, relativeRest] = exp2By64Relative[k & 63];
  return Power{high, (exp2m1(F64{} + r)[0] + relativeRest) * high, k >> 6}.rounded();
}

double exp10Double(double x) {
  const double shifted = x * 212.60339807279118 + shifter<double>, steps = shifted - shifter<double>;
  const int k = static_cast<int>(std::bit_cast<std::int64_t>(shifted));
  // A step is log10(2) / 64, taken off in two parts so that r keeps digits that a single rounded
  // constant would lose.
  const double r = (x - steps * 0.004703593682222618) - steps * 2.7088530630863833e-14;
  const double p = r * horner(r, 2.3025850929940455, 2.6509490552364285, 2.0346785924261965,
                              1.1712567517670747, 0.5393660213379269);
  const auto& [high, relativeRest] = exp2By64Relative[k & 63];
  // The flag is set where the result lies below 2^-1022, the smallest normal double. It is the
  // same bound as in Exp10Double::last.
  return Power{high, (p + relativeRest) * high, k >> 6}.rounded(x < -307.6526555685887);
}

struct Exp2Float : Exponential<F32> {
  static constexpr int abreast = 2;
  static constexpr char name[] = "Exp2";
  static I32 eval(F32 x, F32& y) {
    constexpr float by64 = 0x1.8p17f;
    // Near 1.5 * 2^17 floats are 1/64 apart, so the sum rounds x to a multiple of 1/64. That step
    // is exact in binary, and r needs no correction as it does in base 10.
    const F32 t = x + by64, r = x - (t - by64);
    y = power<exp2By64Float>(t, r * (0.69314975f + 0.24022669f * r));
    // The bound is 126 itself, which still passes, as 2^-126 is the smallest normal float. Finite
    // results from arguments beyond 126 are left to `special`.
    return ((I32)x & 0x7FFFFFFF) > 0x42FC0000;
  }
  static int special(float x, float& y) {
    // The outer limits are the floats next to 128 and -150 on the inner side: 2^128 overflows, and
    // 2^-150, half the smallest subnormal, rounds to 0.
    return atTheEnds(x, y, Last<float>{0x1.fffffep6f, -126, -0x1.2bfffep7f}, exp2Double);
  }
};

struct Exp2Double : Exponential<F64> {
  static constexpr char name[] = "Exp2";
  static I64 eval(F64 x, F64& y) {
    const F64 t = x + by64, r = x - (t - by64);
    y = power<exp2By64>(t, exp2m1(r));
    // Upper halves above 0x408FEFFF start at 0x408FF000, so |x| = 1022 is already marked, unlike
    // 126 for floats.
    return (I64)(((I32)x & 0x7FFFFFFF) > 0x408FEFFF);
  }
  static int special(double x, double& y) {
    return atTheEnds(x, y, Last<double>{0x1.fffffffffffffp9, -1022, -0x1.0cbffffffffffp10}, exp2Double);
  }
};

struct Exp10Float : Exponential<F32> {
  static constexpr int abreast = 2;
  static constexpr char name[] = "Exp10";
  static constexpr Last<float> last = {38.531837f, -37.92978f, -45.1545f};
  static I32 eval(F32 x, F32& y) {
    const F32 shift = constant<shifter<float>>, t = x * constant<425.2068f> + shift, steps = t - shift;
    const F32 most = x - steps * constant<0.0023536682f>, r = most - steps * constant<-1.8713718e-6f>;
    y = power<exp2By128Float>(t, r * (2.3025873f + 2.6509497f * r));
    return above((I32)x & 0x7FFFFFFF, 0x4217B818);
  }
  static int special(float x, float& y) {
    // The second comparison keeps -infinity out, so that only finite arguments report underflow
    // here. NaN fails the first.
    if (x < last.nonzero && x >= -std::numeric_limits<float>::max()) {  // a zero without flags
      y = 0;
      return underflow;
    }
    return atTheEnds(x, y, last, exp10Double);
  }
};

struct Exp10Double : Exponential<F64> {
  static constexpr char name[] = "Exp10";
  static constexpr Last<double> last = {308.2547155599167, -307.6526555685887, -323.60724533877976};
  static I64 eval(F64 x, F64& y) {
    // This number is 2^52 + 2^51 + 2^47. Doubles there are 1 apart and its lower 32 bits are zero,
    // so the low bits of t are those of `steps`, also when negative.
    const F64 shift = constant<6896136929411072.0>, t = x * constant<425.20679614558236> + shift;
    const F64 steps = t - shift, most = x - steps * constant<0.0023517968411397305>;
    const F64 r = most - steps * constant<-1.487744411497209e-14>;
    const F64 p = r * horner<2.302585092994046, 2.650949055239026, 2.0346785917911965, 1.1712555494866221,
                             0.5396424512945068>(r);
    y = power<exp2By128>(t, p);
    return (I64)above((I32)x & 0x7FFFFFFF, 0x40733A70);
  }
  static int special(double x, double& y) { return atTheEnds(x, y, last, exp10Double); }
};

}  // namespace

ARQ_EXPORT(s, Exp2, Exp2Float, Exp2Float, Exp2Float, 4.859f, 4.859f, 4.859f)
ARQ_EXPORT(s, Exp10, Exp10Float, Exp10Float, Exp10Float, 5.603f, 5.603f, 5.603f)
ARQ_EXPORT(d, Exp2, Exp2Double, Exp2Double, Exp2Double, 10.322f, 10.322f, 10.322f)
ARQ_EXPORT(d, Exp10, Exp10Double, Exp10Double, Exp10Double, 12.651f, 12.651f, 12.651f)

}  // namespace vecmath
