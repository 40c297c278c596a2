// Hyperbolic tangent, from polynomials for intervals that the first digits of the argument tell apart. From
// 10 or 20 on it is 1.
//
//   float   HA  0.52 ulp   LA and EP  1.1 ulp   in doubles, of degree 6 and 3 in |x|
//   double  HA  0.75 ulp   LA and EP  1.3 ulp   of degree 10 in the distance from the middle of the interval
#include <cmath>

#include "tables/hyper.hpp"
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/parts/exact.hpp"

namespace vecmath {

namespace {

template <class T>
struct Tanh : Kernel {
  static constexpr char name[] = "Tanh";
  static int special(T x, T& y) {
    y = std::isnan(x) ? x + x : std::fabs(x) > 1 ? std::copysign(T(1), x) : x * opaque(T(1));
    return noError;
  }
  // The number of the interval, with more below `place`. It is read off the upper halves of doubles.
  static I32 interval(I32 bits, int base, int place, int rows) {
    const I32 distance = max((I32)((U32)bits - base), I32{}), last = I32{} + ((rows - 1) << place);
    return distance > last ? last : distance;
  }
};

template <const auto& rows, int degree, int base, int place>
struct TanhFloat : Tanh<float> {
  static constexpr int columns = (degree + 2) / 2 * 2;
  static I32 eval(F32 x, F32& y) {
    const F32 a = abs(x);
    const I32 row = interval((I32)a, base, place, rowsOf<rows>) >> place;
    const F32 value =
        narrow(polynomial(widenLow(a), widenLow(row)), polynomial(widenHigh(a), widenHigh(row)));
    y = withSignOf(x, value);
    return (I32)a >= 0x7F000000;
  }
  static F64 polynomial(F64 a, I64 row) {
    F64 c[columns];
    lookup(rows, row, c);
    F64 sum = c[degree];
#pragma GCC unroll 8
    for (int k = degree - 1; k >= 0; --k) sum = c[k] + sum * a;
    return sum;
  }
};
using TanhFloatLA = TanhFloat<tanhFloat, 3, 0x3CF80000, 19>;
using TanhFloatHA = TanhFloat<tanhFloatHA, 6, 0x3DE00000, 21>;

struct TanhDouble : Tanh<double> {
  // The row has the rest of tanh at the middle, the coefficients, and minus the middle.
  struct Interval {
    F64 c[14], y;
    explicit Interval(F64 a) {
      lookup(tanhDouble, (I64)((U64)interval((I32)a, 0x3FBE0000, 17, 60) >> 49), c);
      y = a + c[12];
    }
    F64 from(int first) const {
      F64 sum = c[11];
#pragma GCC unroll 16
      for (int k = 10; k >= first; --k) sum = c[k] + sum * y;
      return sum;
    }
  };
};
struct TanhDoubleLA : TanhDouble {
  static I64 eval(F64 x, F64& y) {
    const F64 a = abs(x);
    y = withSignOf(x, Interval(a).from(1));
    return (I64)((I32)a >= 0x7FE00000);
  }
};
struct TanhDoubleHA : TanhDouble {
  static I64 eval(F64 x, F64& y) {
    const F64 a = abs(x);
    const Interval near(a);
    const Pair<F64> slope = halves(near.c[2]), distance = halves(near.y);
    const F64 curved = near.from(3) * near.y * near.y;
    const Pair<F64> sum = addSmaller(near.c[1], slope.high * distance.high);
    const F64 low = (slope.low * distance.low + slope.high * distance.low) + distance.high * slope.low;
    y = withSignOf(x, sum.high + (((near.c[0] + curved) + low) + sum.low));
    return outside(a, 0x1p-512, 0x1p1023) & (a != 0);
  }
  static Pair<F64> halves(F64 x) {
    const F64 high = head(x);
    return {high, x - high};
  }
};

}  // namespace

ARQ_EXPORT(s, Tanh, TanhFloatLA, TanhFloatHA, TanhFloatLA, 9.651f, 15.948f, 9.651f)
ARQ_EXPORT(d, Tanh, TanhDoubleLA, TanhDoubleHA, TanhDoubleLA, 24.336f, 31.164f, 24.336f)

}  // namespace vecmath
