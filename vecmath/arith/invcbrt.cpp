// x^(-1/3), from a table and a polynomial.
//
//   float    HA 0.52 ulp, LA 1.7 ulp, EP 2^-14.2    degree 4, 3 and 1
//   double   HA 0.55 ulp, LA and EP 3.5 ulp         degree 8 and 7; subnormal arguments 1.0 ulp
#include <cmath>

#include "vecmath/arith/intervals.hpp"
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/parts/binary.hpp"

namespace vecmath {

namespace {

// For normal x. With w in [1, 8) left of x when powers of 8 are taken out, and y0 a short estimate of
// w^(-1/3) whose cube is exact, w^(-1/3) = y0 (1 - d)^(-1/3) for d = 1 - w y0^3.
double inverseCubeRoot(double x) {
  constexpr double thirdHigh = 0x1.5556p-2, thirdLow = -0x1.555555556eeb1p-19;  // 1/3; exact products
  const Binary b(x);
  const int third = (b.exponent + 1023) / 3 - 341, r = b.exponent - 3 * third;
  const double y0 = invCbrtSeeds[32 * r + b.nearest32nd()], cube = y0 * y0 * y0;

  const Pair w = split(b.significand * powerOfTwo<double>(r), 0x1p37);
  const double error = 1 - w.high * cube, missing = w.low * cube, d = error - missing;
  const Pair e = split(error, 0x1p37);
  const double series =
      horner(d, 0.22222222222222693, 0.17283950617560911, 0.14403292171950535, 0.1248285050618767,
             0.11095911313417617, 0.10047703844314275, 0.09152383574483905) *
      d * d;
  const Pair sum = add(y0, thirdHigh * e.high * y0);
  const double rest = ((e.low - missing) * thirdHigh + (thirdLow * d + series)) * y0;
  return ((sum.high + sum.low) + rest) * powerOfTwo<double>(-third);
}

template <class T>
struct InvCbrt : Kernel {
  static constexpr char name[] = "InvCbrt";
  static int special(T x, T& y) {
    if (x == 0) {
      y = 1 / x;
      return singularity;
    }
    if (std::isnan(x) || std::isinf(x)) {
      y = std::isnan(x) ? x / x : 0 / x;
      return noError;
    }
    // A subnormal float is a normal double; a subnormal double is enlarged by 2^90.
    const double lift = sizeof(T) == 4 ? 1 : 0x1p30, magnitude = std::fabs(x * (lift * lift * lift));
    y = std::copysign(static_cast<T>(inverseCubeRoot(magnitude) * lift), x);
    return noError;
  }
};

template <bool rest, auto... coefficients>
struct InvCbrtFloat : InvCbrt<float> {
  static auto eval(F32 x, F32& y) {
    y = fromTable<invCbrtFloat, rest, coefficients...>(x, thirds<-1>(x));
    return notNormal(x);
  }
};
using InvCbrtFloatHA = InvCbrtFloat<true, -1 / 3.0f, 2 / 9.0f, -14 / 81.0f, 35 / 243.0f>;
using InvCbrtFloatLA = InvCbrtFloat<false, -1 / 3.0f, 2 / 9.0f, -14 / 81.0f>;
using InvCbrtFloatEP = InvCbrtFloat<false, -1 / 3.0f>;

template <bool rest, auto... more>
struct InvCbrtDouble : InvCbrt<double> {
  static auto eval(F64 x, F64& y) {
    y = fromTable<invCbrtDouble, rest, -1 / 3.0, 2 / 9.0, -0.17283950617283947, 0.14403292181124233,
                  -0.1248285322371294, 0.11095868731815177, -0.10039118855487097, more...>(x, thirds<-1>(x));
    return notNormal(x);
  }
};
using InvCbrtDoubleHA = InvCbrtDouble<true, 0.0920689676517955>;
using InvCbrtDoubleLA = InvCbrtDouble<false>;

}  // namespace

ARQ_EXPORT(s, InvCbrt, InvCbrtFloatLA, InvCbrtFloatHA, InvCbrtFloatEP, 9.68f, 10.766f, 9.353f)
ARQ_EXPORT(d, InvCbrt, InvCbrtDoubleLA, InvCbrtDoubleHA, InvCbrtDoubleLA, 16.783f, 20.012f, 16.783f)

}  // namespace vecmath
