// E1(x), the integral of e^-t / t from x on
//
// The largest errors found, and the arguments next to which they were:
//            HA                     LA                     EP
//   float    0.502 ulp at 65.9707   0.502 ulp at 65.9707   1.1e-5 at 0.223747
//   double   0.63 ulp at 528.84     0.63 ulp at 528.84     4e-10 at 9.98407
//
// From 1/16 on it is e to its logarithm, which polynomials give, below a series less ln x. EP has one
// quotient for E1(x) + ln x up to 10.
#include <bit>
#include <cmath>

#include "vecmath/frame/dispatch.hpp"
#include "vecmath/gamma/positive.hpp"
#include "vecmath/parts/exp_parts.hpp"
#include "vecmath/scalar/extended.hpp"

namespace vecmath {

namespace {

// ln E1(x) for 1/16 <= x <= 741
template <class T>
Pair<F64> logarithm(F64 x) {
  const NearPoint p(x, F64{}, 16);
  const F64 f = p.distance, z = f * f;
  F64 c[10];
  lookup(expInt1Rows, p.row, c);
  if constexpr (sizeof(T) == 4) {
    return {c[0] - x, f * ((c[2] + z * (c[4] + z * c[6])) + f * (c[3] + z * c[5]))};
  } else {
    const F64 even = c[2] + z * (c[4] + z * (c[6] + z * c[8])),
              odd = c[3] + z * (c[5] + z * (c[7] + z * c[9]));
    const Pair<F64> most = addSmaller(c[0], f * (even + f * odd)), all = add(most.high, -x);
    return {all.high, all.low + (most.low + c[1])};
  }
}
// x - x^2/4 + ... - gamma - ln x for 0 < x < 1/16
F64 bySeries(F64 x) {
  const Pair<F64> ln = explog::lnInParts(x), most = addSmaller(-ln.high, constant<-0.5772156649015329>);
  // Smaller numbers change nothing beside gamma, and the powers of larger ones would overflow in vain.
  const F64 seen = min(max(x, constant<0x1p-70>), constant<firstPoint>);
  const F64 series = seen * horner<1.0, -1 / 4.0, 1 / 18.0, -1 / 96.0, 1 / 600.0, -1 / 4320.0, 1 / 35280.0,
                                   -1 / 322560.0, 1 / 3265920.0>(seen);
  return most.high + (series + (most.low - ln.low));
}

template <class V>
struct ExpInt1 : Kernel {
  using Vector = V;
  using T = typename Lanes<V>::Element;
  static constexpr char name[] = "ExpInt1";
  static constexpr X87 x87 = X87::precision64;
  static constexpr T limit = INFINITY;
  static constexpr double last = 741;  // also for floats, which underflow when doubles are narrowed to them

  template <bool near>
  static F64 ofPositive(F64 x) {
    if constexpr (near) {
      return explog::exponential<T>(logarithm<T>(x));
    } else {
      // The exponential gives normal numbers only. Far out the result is 0.
      const F64 inside = min(max(x, constant<firstPoint>), constant<last>);
      const F64 back = masked(x < last, constant<0x1p-128>);
      const F64 large = explog::exponential<T, 128>(logarithm<T>(inside)) * back;
      return select(x < firstPoint, bySeries(x), large);
    }
  }

  static int special(T x, T& y) {
    if (std::isnan(x)) {
      y = x + x;
    } else if (x == INFINITY) {
      y = 0;
    } else if (x > 0 || (sizeof(T) == 8 && std::bit_cast<std::int64_t>(double(x)) > 0)) {
      y = static_cast<T>(-0.577215664901532860562L - extLn(x));  // subnormal doubles always count
    } else if (x == 0) {
      y = 1 / std::fabs(opaque(x) * 0);
      return singularity;
    } else {
      y = opaque(T(0)) / 0;
      return outsideDomain;
    }
    return noError;
  }
};
template <class V>
using Exact = GammaKernel<ExpInt1<V>>;

// E1(x) + ln x for 0 < x <= 10, by powers of 5 - x
inline F64 withLogarithm(F64 x) {
  const F64 z = constant<5.0> - x;
  return horner<0.48787649436689384, -0.26854031997025474, 0.06161709275808631, -0.008533512763956095,
                0.000788907505401618, -5.193143385335539e-05, 2.4376112175956565e-06, -8.13239662780977e-08,
                1.7791344095889756e-09, -2.2499706548718836e-11, 8.21960678164862e-14>(z) /
         horner<0.302918584510322, -0.12937203355115354, 0.025910113961658016, -0.0032051382657989408,
                0.00027103076981687833, -1.6334288200354284e-05, 7.066899022425606e-07,
                -2.140265760979241e-08, 4.2112228974879683e-10, -4.434681883702537e-12,
                1.1408376231086983e-14>(z);
}
inline F64 withLogarithmForFloat(F64 x) {
  const F64 z = constant<5.0> - x;
  return horner<0.6179566233248298, -0.30415138090704885, 0.057657302916482495, -0.006052959384694312,
                0.0003576236261953008, -1.1349075399332437e-05, 9.994523810837951e-08>(z) /
         horner<0.3836842885190617, -0.14152087665196872, 0.022915442760991896, -0.002062058123831663,
                0.00010569058610303819, -2.671804582404062e-06, 1.56164972390749e-08>(z);
}
struct ExpInt1FloatEP : ExpInt1<F32> {
  static auto again(F32 x, F32& y) { return Exact<F32>::eval(x, y); }
  static I32 eval(F32 x, F32& y) {
    const auto half = [](F64 x) { return withLogarithmForFloat(x) - explog::lnLA(x); };
    y = narrow(half(widenLow(x)), half(widenHigh(x)));
    return outsidePositive(x, 0x1p-126f, 0x1.400002p3f);
  }
};
struct ExpInt1DoubleEP : ExpInt1<F64> {
  static constexpr bool dropsExceptions = true;
  static auto again(F64 x, F64& y) { return Exact<F64>::eval(x, y); }
  static I64 eval(F64 x, F64& y) {
    y = withLogarithm(x) - explog::lnLA(x);
    return outsidePositive(x, 0x1p-1022, 10.0);
  }
};

}  // namespace

ARQ_EXPORT(s, ExpInt1, Exact<F32>, Exact<F32>, ExpInt1FloatEP, 102.213f, 102.213f, 24.469f)
ARQ_EXPORT(d, ExpInt1, Exact<F64>, Exact<F64>, ExpInt1DoubleEP, 262.92f, 262.92f, 37.847f)

}  // namespace vecmath
