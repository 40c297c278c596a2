// sqrt(x + iy) has a part s with s^2 = (|x| + |z|) / 2, never smaller than the other one, y / 2s. For x < 0
// they change places.
//
//   float   HA 0.501 ulp      LA 2.5 ulp, in floats
//   double  0.505 ulp
#include "vecmath/complex/elementary.hpp"
#include "vecmath/complex/scaled.hpp"

namespace vecmath {

namespace {

// s = sqrt(a) and y / 2s, both from one division
template <class N>
struct Root {
  N s;
  F64 inverse;  // 1 / 2s
  explicit Root(N a) {
    const F64 r = sqrt(sum(a));
    inverse = 0.5 / max(r, constant<0x1p-1022>);
    if constexpr (std::is_same_v<N, F64>) {
      s = r;
    } else {
      const F64 h = head(r), t = r - h;
      s = {h, t + (((a.high - h * h) + (a.low - 2 * h * t)) - t * t) * inverse};
    }
  }
  F64 other(N y) const {
    if constexpr (std::is_same_v<N, F64>) {
      return y * inverse;
    } else {
      const F64 q = head(sum(y) * inverse), twice = 2 * q;
      return q + ((y.high - twice * s.high) + (y.low - twice * s.low)) * inverse;
    }
  }
};

// The parts of a root from their magnitudes
template <class V>
ComplexVector<V> placed(V larger, V smaller, const ComplexVector<V>& z) {
  const auto left = z.re < 0;
  return {select(left, smaller, larger), flipSign(select(left, larger, smaller), z.im)};
}

struct SqrtOf {
  static constexpr auto single = extCSqrt;
  static constexpr bool zerosAreOrdinary = true;
  template <class N>
  static C64 of(const C64& z) {
    const C64 r = magnitudes<N>(abs(z.re), abs(z.im));
    return placed(r.re, r.im, z);
  }

  static I32 serves(F32, F32) { return I32{}; }
  static I64 serves(F64 x, F64 y) { return isToServe(x, y) & (max(abs(x), abs(y)) < 0x1p1023); }
  // An even power of two brings the larger part next to 1. An imaginary part that is tiny beside the real one
  // has a power of its own, since a part of the root is proportional to it; a tiny real part changes nothing.
  static C64 anySize(const C64& z) {
    constexpr std::int64_t exponent = 1ll << 52;
    const auto isTiny = [](F64 x, F64 other) { return (I64)other - (I64)x > 200 * exponent; };
    const auto evenPower = [](F64 x) { return (I64)x & 2046 * exponent; };
    const auto nextToOne = [](F64 x, I64 power) { return x * (F64)(2045 * exponent - power); };
    const F64 x = abs(z.re), y = abs(z.im), larger = max(x, y);
    const I64 tiny = isTiny(y, x), power = evenPower(larger), own = evenPower(select(tiny, y, larger));
    const C64 r = magnitudes<LongF64>(nextToOne(masked(~isTiny(x, y), x), power),
                                      nextToOne(y, own) * select(tiny, constant<0x1p-300>, constant<1.0>));
    const I64 half = (I64)((U64)power >> 1), back = half + 512 * exponent;
    const F64 ownBack = max((F64)(own - half + 812 * exponent), constant<0x1p-1022>);
    return placed(r.re * (F64)back, roundedOnce(r.im, select(tiny, ownBack, (F64)back)), z);
  }

 private:
  template <class N>
  static C64 magnitudes(F64 re, F64 im) {
    const N x = number<N>(re), y = number<N>(im);
    const Root<N> root(timesPower(rootOfSquares(x, y) + x, 0.5));
    return {sum(root.s), root.other(y)};
  }
};

template <class V>
using Sqrt = Elementary<V, SqrtOf>;

struct QuickSqrt : ElementaryKernel<F32> {
  static constexpr auto special = Sqrt<F32>::special;
  static I32 eval(C32 z, C32& r) {
    constexpr int exponent = 1 << 23;
    const I32 left = outside(z.re, 0, 0x1p127f) | outside(z.im, 0, 0x1p127f);
    z = harmless(z, left);
    const F32 x = abs(z.re), y = abs(z.im);
    // Squares neither overflow nor underflow of numbers that an even power of two brings next to 1, the
    // smaller one, if it is too small to matter, replaced by one that is not.
    const I32 larger = max((I32)x, (I32)y), smaller = max((I32)min(x, y), larger - 30 * exponent);
    const I32 power = larger & 254 * exponent;
    const F32 scale = (F32)(253 * exponent - power), a = (F32)larger * scale, b = (F32)smaller * scale;
    const F32 sum = sqrt(a * a + b * b) + select(x < y, b, a);
    const F32 root = sqrt(0.5f * sum) * (F32)((power >> 1) + 64 * exponent);
    r = placed(root, y / max(root + root, constant<0x1p-126f>), z);
    return left;
  }
};

}  // namespace

ARQ_TABLE(c, Sqrt, Slots<QuickSqrt, Sqrt<F32>, QuickSqrt>::unit(16.26f, 36.04f, 16.26f))
ARQ_TABLE(c, SqrtI,
          SlotsByMode<QuickSqrt, Sqrt<F32>, QuickSqrt>::strided<zyn_arq_kernel_cSqrt_ttab>(16.26f, 36.04f,
                                                                                           16.26f))
ARQ_TABLE(z, Sqrt, Slots<Sqrt<F64>, Sqrt<F64>, Sqrt<F64>>::unit(196.22f, 196.22f, 196.22f))
ARQ_TABLE(z, SqrtI,
          SlotsByMode<Sqrt<F64>, Sqrt<F64>, Sqrt<F64>>::strided<zyn_arq_kernel_zSqrt_ttab>(196.22f, 196.22f,
                                                                                           196.22f))

}  // namespace vecmath
