// e^x = 2^k 2^(j/N) e^r, with k + j/N the nearest multiple of 1/N to x / ln 2.
//
//   float   HA  0.57 ulp   N = 128, e^r of degree 2
//           LA  2.9 ulp    N = 1, degree 5
//           EP  2^-12.4    N = 1, degree 3 in r / ln 2
//   double  HA  0.53 ulp   N = 64, degree 5
//           LA  3.1 ulp    N = 1024, degree 3
//           EP  2^-28.2    N = 128, degree 2
#include "vecmath/frame/few.hpp"
#include "vecmath/parts/exp_special.hpp"

namespace vecmath {

namespace {

using namespace explog;

// Beyond the range a caller who asked for no reports gets no exception flags either.
template <class T>
int expSpecial(T x, T& y, auto evaluate) {
  constexpr Last<T> last = lastExp<T>;
  // A NaN fails both comparisons and goes on to atTheEnds, as do arguments with subnormal results.
  if ((vectorMathMode() & errorField) == ARQ_ERRMODE_NOERR && (x > last.finite || x < last.nonzero)) {
    y = x > 0 ? INFINITY : 0;
    return noError;
  }
  return atTheEnds(x, y, last, evaluate);
}

struct ExpFloat : Exponential<F32> {
  static constexpr char name[] = "Exp";
  // Without the sign, the bits of floats are ordered as their magnitudes, with infinity and NaN on
  // top, so one integer comparison finds them all. The bound is about 87.3365 = 126 ln 2: within
  // it results stay in the normal range, as building the exponent by integer addition needs.
  static I32 outside(F32 x) { return above((I32)x & 0x7FFFFFFF, 0x42AEAC4F); }
  static int special(float x, float& y) { return expSpecial(x, y, expFloat); }
};

struct ExpFloatHA : ExpFloat {
  static constexpr int abreast = 2;
  static I32 eval(F32 x, F32& y) {
    const F32 t = x * 184.66496f + shifter<float>, steps = t - shifter<float>;
    // ln 2 / 128 comes in two parts. The first is 355/65536, of 9 bits, and steps stays within
    // 16128, of 14 bits, so their product is exact and only the small second part brings an error.
    const F32 r = (x - steps * 0.00541687f) - steps * -1.6577691e-6f;
    y = power<exp2By128Float>(t, r + 0.5f * (r * r));
    return outside(x);
  }
  static int special(float x, float& y) { return expSpecial(x, y, expDouble); }
};

struct ExpFloatLA : ExpFloat {
  static I32 eval(F32 x, F32& y) {
    const F32 t = x * 1.442695f + shifter<float>, n = t - shifter<float>;
    const F32 r = (x - n * 0.69314575f) - n * 1.4286068e-6f;
    const F32 p = horner<1.0f, 0.9999999f, 0.49999392f, 0.16667432f, 0.041873522f, 0.0082917195f>(r);
    // The lowest bits of t hold n, and the shift moves them into the exponent field, which
    // multiplies p by 2^n. For x = 1, n is 1, r is 0.307 and p is 1.359, which doubles to 2.718.
    y = (F32)((U32)p + ((U32)t << 23));
    return outside(x);
  }
};

struct ExpFloatEP : ExpFloat {
  static I32 eval(F32 x, F32& y) {
    // f is counted in units of ln 2, so no second reduction is needed. The rounding of `turns`, at
    // most 2^-18 below 128, goes into f, which this accuracy can bear.
    const F32 turns = x * 1.442695f, t = turns + shifter<float>, f = turns - (t - shifter<float>);
    const F32 p = horner(f, 1.0f, 0.6931783f, 0.24202886f, 0.055504005f);
    y = (F32)((U32)p + ((U32)t << 23));
    return outside(x);
  }
};

struct ExpDouble : Exponential<F64> {
  static constexpr char name[] = "Exp";
  // The comparison runs on 32-bit halves, so only the upper half of a lane in the result means
  // anything. The bound is about 708.396, or 1022 ln 2.
  static I64 outside(F64 x) { return (I64)above((I32)x & 0x7FFFFFFF, 0x4086232A); }
  static int special(double x, double& y) { return expSpecial(x, y, expDouble); }
};

struct ExpDoubleHA : ExpDouble {
  static I64 eval(F64 x, F64& y) {
    const F64 shift = constant<shifter<double>>, t = x * constant<92.33248261689366> + shift;
    const F64 steps = t - shift, most = x - steps * constant<0.010830424696223417>;
    const F64 r = most - steps * constant<2.572804622327669e-14>;
    const F64 p = horner<0.4999999999994775, 0.1666666666667797, 0.04166672368662385, 0.00833333416441411>(r);
    y = power<exp2By64>(t, r + r * r * p);
    return outside(x);
  }
};

struct ExpDoubleLA : ExpDouble {
  static I64 eval(F64 x, F64& y) {
    const F64 shift = constant<shifter<double>>, t = x * constant<1477.3197218702985> + shift;
    const F64 steps = t - shift, most = x - steps * constant<0.0006769015431018488>;
    const F64 r = most - steps * constant<4.137227896298129e-13>;
    const F64 p = horner<1.0, 1.0, 0.5000000035796539, 0.16666666666666669>(r);
    y = power<exp2By1024>(t) * p;
    return outside(x);
  }
};

struct ExpDoubleEP : ExpDouble {
  static I64 eval(F64 x, F64& y) {
    const F64 shift = constant<shifter<double>>, t = x * constant<184.6649652337873> + shift;
    // One constant for ln 2 / 128 is enough: its product with steps stays below 709 and so is
    // rounded by at most 2^-44.
    const F64 steps = t - shift, r = x - steps * constant<0.0054152123481245725>;
    y = power<exp2By128Nearest>(t) * horner(r, 1.0, 1.0, 0.49999908361121337);
    return outside(x);
  }
};

}  // namespace

ARQ_EXPORT(s, Exp, ExpFloatLA, ExpFloatHA, ExpFloatEP, 4.222f, 5.825f, 2.715f)
ARQ_EXPORT(d, Exp, ExpDoubleLA, ExpDoubleHA, ExpDoubleEP, 8.727f, 12.378f, 6.902f)
ARQ_FEW(s, Exp, ExpFloatLA, ExpFloatHA, ExpFloatEP)
ARQ_FEW(d, Exp, ExpDoubleLA, ExpDoubleHA, ExpDoubleEP)

}  // namespace vecmath
