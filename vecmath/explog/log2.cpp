// log2 x = k + log2 m, with x = 2^k m.
//
//   float   HA  0.68 ulp   log2 m = log2(c/R) + log2(m R / c), the last of degree 4
//           LA  2.6 ulp    log2 m of degree 9 in m - 1
//           EP  2^-14.0    degree 5
//   double  HA  0.50 ulp   log2 m = log2(c/R) + log2(m R / c), the last of degree 7
//           LA  2.1 ulp    the same with c = 1024 and a table of one number a row, degree 5
//           EP  2^-32.0    degree 3
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/parts/log_parts.hpp"
#include "vecmath/parts/log_special.hpp"

namespace vecmath {

namespace {

using namespace explog;

struct Log2Float : TwoPartBase {
  static constexpr char name[] = "Log2";
  static int special(float x, float& y) {
    return logSpecial(x, y, [](float x) {
      return logByShortReciprocal(x, 10, log2ShortFloat, 369.33008f, 1.0f, 0.0f, -0.99609375f, -5.2882892e-6f,
                                  9.545732e-9f, -1.9384555e-11f, 4.1988575e-14f, -9.47404e-17f,
                                  2.1989513e-19f, -5.212061e-22f);
    });
  }
};

struct Log2FloatHA : Log2Float {
  static constexpr int abreast = 5;
  using Vector = F32;
  static constexpr float lowest = 0x1p-7f, centre = 1.4375f;
  static constexpr int first = 92;
  static constexpr auto& rows = log2RowsFloat;
  static constexpr float log2High = 1, log2Low = 0;
  static F32 tail(F32 u) { return u * horner(u, 0.0036139414f, -0.34908712f, 0.16189733f); }
};

struct Log2FloatLA : Log2Float {
  static auto eval(F32 x, F32& y) {
    const Centred m(x);
    const F32 t = m.t;
    const F32 q = pairs(t, t * t, -0.72134656f, 0.4808941f, -0.36078957f, 0.28879568f, -0.23678643f,
                        0.20058458f, -0.22222167f, 0.20825222f);
    y = toFloat(m.k) + t * (1.442695f + t * q);
    return notPositive(x);
  }
};

struct Log2FloatEP : Log2Float {
  static auto eval(F32 x, F32& y) {
    const Centred m(x);
    y = toFloat(m.k) + m.t * horner(m.t, 1.4427162f, -0.72029936f, 0.4784718f, -0.39728105f, 0.33374104f);
    return notPositive(x);
  }
};

struct Log2Double : TwoPartBase {
  static constexpr char name[] = "Log2";
  static int special(double x, double& y) { return logSpecial(x, y, subnormal); }
  static double subnormal(double x) {
    const Decomposed<double> d(x);
    const std::uint64_t bits = std::bit_cast<std::uint64_t>(d.m);
    const double upper = std::bit_cast<double>(bits & 0xFFFFFFFF00000000);
    const auto& [reciprocal, high, low] = log2By256[bits >> 44 & 0xFF];
    const double v = upper * reciprocal - 1, w = (d.m - upper) * reciprocal, u = v + w, u2 = u * u;
    const double even = horner(u2, -0.7213475204444817, -0.36067376021722414, -0.24045091916380087) * u2;
    const double odd = horner(u2, 3.7688749856434016e-7, 0.48089834696027206, 0.2885405044652136) * u;
    // The largest term is v / ln 2, and its first digits are added last.
    const double main = v * 1.4426946640014648, head = (main + 0x1p32) - 0x1p32;
    return ((w * 1.4426946640014648 + (even + odd)) + ((main - head) + low)) + (head + (d.exponent + high));
  }
};

struct Log2DoubleHA : Log2Double {
  using Vector = F64;
  static constexpr double lowest = 0x1p-9, centre = 1.44140625;
  static constexpr int first = 369;
  static constexpr auto& rows = log2Rows;
  static constexpr double log2High = 1, log2Low = 0;
  static F64 tail(F64 u) {
    return u * pairs(u, u * u, 0.0008941205083323369, -0.3471936244581749, 0.16058097174555816,
                     -0.08355432676174268, 0.04637390417325059, -0.0268105958065367);
  }
};

struct Log2DoubleLA : Log2Double {
  static constexpr auto& column = log2Column;
  static constexpr double log2 = 1;
  static F64 log1p(F64 u) {
    const F64 u2 = u * u;
    return 1.4426950408889634 * u + u2 * pairs(u, u2, -0.7213475204443105, 0.48089834696260636,
                                               -0.3606742138453655, 0.2885395525286444);
  }
};

struct Log2DoubleShort : Log2DoubleLA {
  static F64 log1p(F64 u) {
    return 1.4426950408889634 * u + (-0.7213475204443105 + 0.48089834696260636 * u) * (u * u);
  }
};

using Log2DoubleEP = OnePartLog<Log2DoubleShort, false>;

}  // namespace

ARQ_EXPORT(s, Log2, Log2FloatLA, TwoPartLog<Log2FloatHA>, Log2FloatEP, 5.087f, 7.352f, 3.632f)
ARQ_EXPORT(d, Log2, OnePartLog<Log2DoubleLA>, TwoPartLog<Log2DoubleHA>, Log2DoubleEP, 15.099f, 17.382f,
           12.71f)

}  // namespace vecmath
