// Hyperbolic cosine
//
//   float   HA  0.57 ulp   LA  1.9 ulp          EP  2^-14.9
//   double  HA  0.76 ulp   LA and EP  1.5 ulp
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/hyper/cosh_sinh.hpp"

namespace vecmath {

namespace {

template <class T>
struct Cosh : Kernel {
  static constexpr bool dropsExceptions = true;
  static constexpr char name[] = "Cosh";
  // Also serves finite arguments above the bounds in eval, where e^a / 2 can still be in range.
  static int special(T x, T& y) { return farFromZero(std::isnan(x) ? x : std::fabs(x), y); }
};

template <F32 (*add)(F32, F32, F32)>
struct CoshFloat : Cosh<float> {
  static constexpr int abreast = 6;
  static I32 eval(F32 x, F32& y) {
    const F32 a = abs(x);
    const Reduced<F32> reduced(a, 1);
    const Halves at(reduced.shifted);
    y = add(at.cosh, at.sinh, reduced.r);
    // Without their sign, floats are ordered like their bits, and infinities and NaNs come above
    // the bound too.
    return above((I32)a, 0x42AEAC4D);
  }
};
struct CoshFloatHA : Cosh<float> {
  static I32 eval(F32 x, F32& y) {
    const F32 a = abs(x);
    const Cubic cubic(a, coshCubics);
    // cosh is its own second derivative, so twice the quadratic coefficient is nearly the constant
    // term, and c[0] adds the difference.
    y = cubic.value(2 * cubic.c[2]);
    return above((I32)a, 0x42B16700);
  }
};

struct CoshDouble : Cosh<double> {
  // Only the comparison of the upper halves, which hold the exponents, means anything. That of the
  // lower halves is noise.
  static I64 outside(F64 a) { return (I64)above((I32)a, 0x40861D99); }
};
struct CoshDoubleLA : CoshDouble {
  static I64 eval(F64 x, F64& y) {
    const F64 a = abs(x);
    // N n takes up to 18 bits here. This upper part of ln 2 has 35, one fewer than that of
    // ln2Double, so that their product still fits into 53.
    const auto [shifted, r] = Reduced<F64>(a, 256, {0x1.62e42fefcp-1, -0x1.c610ca86c3899p-37});
    // The lowest 8 bits of N n choose the row, and the others move to the exponent: 300 is row 44
    // and one doubling.
    const U64 exponent = ((U64)shifted & -256) << 44;
    F64 growing, shrinking;
    lookup(coshPowers, (I64)shifted & 255, growing, shrinking);
    growing = raised(growing, exponent);
    shrinking = lowered(shrinking, exponent);
    const F64 r2 = r * r, odd = r + (0x1.5555570813e14p-3 * r2) * r;
    const F64 even = r2 * (0x1.55555cf16d299p-5 * r2 + 0x1.ffffffffffdbdp-2);
    const F64 cosh = growing + shrinking, sinh = growing - shrinking;
    y = cosh + (sinh * odd + cosh * even);
    return outside(a);
  }
};
struct CoshDoubleHA : CoshDouble {
  static I64 eval(F64 x, F64& y) {
    const F64 a = abs(x);
    const auto [shifted, r] = Reduced<F64>(a, 128);
    const U64 exponent = ((U64)shifted & -128) << 45;
    F64 row[4];
    lookup(coshPowersInParts, (I64)shifted & 127, row);
    const F64 growing = raised(row[0], exponent), rest = raised(row[1], exponent);
    const F64 shrinking = lowered(row[2], exponent);
    const F64 r2 = r * r, odd = r + ((0x1.1111121a1cf67p-7 * r2 + 0x1.55555555555e6p-3) * r2) * r;
    const F64 even = r2 * (0x1.55555acca171dp-5 * r2 + 0x1.fffffffffff58p-2);
    // As n >= 0, growing is the largest term. It is added last, and its low part goes in among the
    // small ones.
    y = growing + (shrinking + (((shrinking + growing) * even + rest) + (growing - shrinking) * odd));
    return outside(a);
  }
};

}  // namespace

ARQ_EXPORT(s, Cosh, CoshFloat<addLA>, CoshFloatHA, CoshFloat<addEP>, 5.866f, 8.535f, 4.912f)
ARQ_EXPORT(d, Cosh, CoshDoubleLA, CoshDoubleHA, CoshDoubleLA, 13.133f, 15.171f, 13.127f)

}  // namespace vecmath
