// Hyperbolic sine
//
//   float   HA  0.73 ulp   LA  2.1 ulp          EP  2^-13.5
//   double  HA  0.84 ulp   LA and EP  2.1 ulp
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/hyper/cosh_sinh.hpp"

namespace vecmath {

namespace {

template <class T>
struct Sinh : Kernel {
  static constexpr bool dropsExceptions = true;
  static constexpr char name[] = "Sinh";
  // Works on |x| and puts the sign back at the end, on infinities from overflow as well.
  static int special(T x, T& y) {
    const int status = farFromZero(std::fabs(x), y);
    y = std::copysign(y, x);
    return status;
  }
};

template <F32 (*add)(F32, F32, F32)>
struct SinhFloat : Sinh<float> {
  static constexpr int abreast = 6;
  static I32 eval(F32 x, F32& y) {
    const F32 a = abs(x);
    const Reduced<F32> reduced(a, 1);
    const Halves at(reduced.shifted);
    // S and C change places against cosh. Next to 0, n = 0 makes S exactly 0 and C 1, so that the
    // result is r and its small odd terms, with nothing cancelled.
    y = withSignOf(x, add(at.sinh, at.cosh, reduced.r));
    return above((I32)a, 0x42AEAC4E);
  }
};
struct SinhFloatHA : Sinh<float> {
  static I32 eval(F32 x, F32& y) {
    const F32 a = abs(x);
    const Cubic cubic(a, sinhCubics);
    // In the first 32 rows the sum starts from a itself, which is close to sinh a there. This
    // needs no scaling, since the exponent of rows below 240 is 0.
    y = withSignOf(x, cubic.value(select(cubic.row < 32, a, 2 * cubic.c[2])));
    return above((I32)a, 0x42B16700);
  }
};

struct SinhDoubleLA : Sinh<double> {
  static I64 eval(F64 x, F64& y) {
    const F64 a = abs(x);
    const auto [shifted, r] = Reduced<F64>(a, 128);
    const U64 exponent = ((U64)shifted & -128) << 45;
    F64 difference, power;
    // power is e^(-j ln 2 / 128) / 2 for row j, and difference is what must be added to get the
    // half with +j.
    lookup(sinhPowers, (I64)shifted & 127, difference, power);
    difference = raised(difference, exponent);
    const F64 growing = raised(power, exponent), shrinking = lowered(power, exponent);
    // Where the whole part of n is 0, growing and shrinking are equal and cancel exactly, which
    // leaves sinh as the table has it instead of a difference of rounded numbers.
    const F64 sinh = (growing - shrinking) + difference, cosh = difference + (shrinking + growing);
    const F64 r2 = r * r, odd = r + ((0x1.111115712f425p-7 * r2 + 0x1.55555555554adp-3) * r2) * r,
              even = (0x1.55555cf16d299p-5 * r2 + 0x1.ffffffffffdbdp-2) * r2;
    y = withSignOf(x, sinh + (even * sinh + odd * cosh));
    return (I64)above((I32)a, 0x40861D99);
  }
};
struct SinhDoubleHA : Sinh<double> {
  static I64 eval(F64 x, F64& y) {
    const F64 a = abs(x);
    // Next to 0 r = a serves farther than elsewhere.
    constexpr double first = 0x1.8p48 + 0x1p-4;
    // The steps of sum are 1/16. The first one is taken back to 0: a = 0.05 gives 1.15 sixteenths,
    // rounded to 1, yet keeps n = 0 and r = a. So r reaches about 0.065 here, three times as far
    // as elsewhere, and the polynomials must hold that far.
    const F64 sum = a * M_LOG2E + 0x1.8p48, shifted = select(sum == first, F64{} + 0x1.8p48, sum);
    const F64 n = shifted - 0x1.8p48, r = (a - n * ln2Double.high) - n * ln2Double.low;
    const U64 exponent = ((U64)shifted & -16) << 48;
    F64 row[4];
    lookup<sinhPowersInParts>((I64)shifted & 15, row);
    // Factors, not additions to the exponents of the row, because a low part that is 0 must stay
    // 0.
    const F64 up = raised(F64{} + 1, exponent), down = lowered(F64{} + 1, exponent);
    const F64 growing = row[0] * up, shrinking = row[2] * down;
    const F64 sum0 = growing + shrinking, sinh = growing - shrinking, product = r * sum0;
    const F64 r2 = r * r;
    const F64 even = r2 * horner<0.5, 0x1.5555555554b4cp-5, 0x1.6c16c1902580bp-10, 0x1.a01ac1b806259p-16>(r2);
    const F64 odd = horner<0x1.5555555555ca6p-3, 0x1.111110edc6edap-7, 0x1.a026d06015ec6p-13>(r2) * r2;
    // The inner bracket is the rounding error of sinh, exact because growing >= shrinking. With it
    // go the low parts of both powers and C (sinh r - r).
    const F64 low = ((row[1] * up - (shrinking + (sinh - growing))) - row[3] * down) + odd * product;
    // From the smallest to the largest: at n = 0 sinh is 0 and product is r, so that only small
    // terms are rounded before r is added.
    y = withSignOf(x, sinh + (product + (low + even * sinh)));
    return (I64)above((I32)a, 0x4084EE33);
  }
};

}  // namespace

ARQ_EXPORT(s, Sinh, SinhFloat<addLA>, SinhFloatHA, SinhFloat<addEP>, 5.863f, 9.799f, 5.185f)
ARQ_EXPORT(d, Sinh, SinhDoubleLA, SinhDoubleHA, SinhDoubleLA, 14.62f, 26.816f, 14.62f)

}  // namespace vecmath
