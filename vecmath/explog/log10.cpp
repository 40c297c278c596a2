// log10 x = k log10 2 + log10 m, with x = 2^k m.
//
//   float   HA     0.64 ulp   log10 m = log10(c/R) + log10(m R / c), the last of degree 4
//           LA     2.6 ulp    log10 m of degree 9 in m - 1
//           EP     2^-14.0    degree 5
//   double  HA     0.51 ulp   log10 m = log10(c/R) + log10(m R / c), the last of degree 7
//           LA, EP 2.1 ulp    the same with c = 1024 and a table of one number a row, degree 5
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/parts/log_parts.hpp"
#include "vecmath/parts/log_special.hpp"

namespace vecmath {

namespace {

using namespace explog;

struct Log10Float : TwoPartBase {
  static constexpr char name[] = "Log10";
  // The two add up to log10 2. The first is 39457 / 2^17, only 16 bits long, so that its product
  // with an exponent field of 8 bits fits a float and is exact.
  static constexpr float log2High = 0.30103302f, log2Low = -3.0243536e-6f;
  static int special(float x, float& y) {
    return logSpecial(x, y, [](float x) {
      // 111.17969 ln 10 is about 256, which makes the slope of log10(1 + v / centre) 1/256. As v
      // is also added whole, the first coefficient is 1/256 - 1 = -0.99609375.
      return logByShortReciprocal(x, 10, log10ShortFloat, 111.17969f, 0.30078125f, 0.00024874567f,
                                  -0.99609375f, -1.7567236e-5f, 1.053384e-7f, -7.1059564e-10f, 5.1131326e-12f,
                                  -3.832485e-14f, 2.9552633e-16f, -2.3224415e-18f);
    });
  }
};

struct Log10FloatHA : Log10Float {
  static constexpr int abreast = 5;
  using Vector = F32;
  // The centre is 111/256, close to log10 e = 0.4343, so that u alone is nearly the logarithm of 1
  // + u / centre. With m from 2^-9 to 2^-8, centre / m goes from 222 down to 111; hence `first`,
  // and row R - 111. The three values and the table must change together.
  static constexpr float lowest = 0x1p-9f, centre = 0.43359375f;
  static constexpr int first = 111;
  static constexpr auto& rows = log10RowsFloat;
  // The slope 1 / (centre ln 10) is 1.0016161. TwoPartLog adds u itself, which leaves 0.0016161 u
  // and the higher powers.
  static F32 tail(F32 u) { return u * horner(u, 0.0016161024f, -1.155026f, 1.7759098f); }
  static F32 small(F32 tail, F32 low, F32 lost) { return lost + (low + tail); }
};

struct Log10FloatLA : Log10Float {
  static auto eval(F32 x, F32& y) {
    const Centred m(x);
    const F32 k = toFloat(m.k), t = m.t;
    const F32 q = pairs(t, t * t, -0.21714695f, 0.14476354f, -0.108608484f, 0.08693616f, -0.07127982f,
                        0.060381975f, -0.06689539f, 0.06269017f);
    // The large exact product comes last. For x = 10, k is 3 and t is 0.25: 0.096901 + 0.903099 =
    // 1.
    y = (k * log2Low + t * (q * t + 0.4342945f)) + k * log2High;
    return notPositive(x);
  }
};

struct Log10FloatEP : Log10Float {
  static auto eval(F32 x, F32& y) {
    const Centred m(x);
    const F32 q = horner(m.t, 0.43430084f, -0.21683171f, 0.14403436f, -0.11959351f, 0.100466065f);
    y = toFloat(m.k) * 0.30103f + m.t * q;
    return notPositive(x);
  }
};

struct Log10Double : TwoPartBase {
  static constexpr char name[] = "Log10";
  static int special(double x, double& y) {
    return logSpecial(x, y, [](double x) {
      return logByShortReciprocal(x, 29, log10Short, 0.43359375, 0.3010299956640665, -8.532344317057107e-14,
                                  0.0016161024074997103, -1.1550167667401798, 1.7758816353485936,
                                  -3.0717952611199135, 5.667600559012126, -10.89268808217976,
                                  21.537397485614264, -43.39945393331915);
    });
  }
};

struct Log10DoubleHA : Log10Double {
  using Vector = F64;
  static constexpr double lowest = 0x1p-10, centre = 0.43359375;
  // Here m starts at 2^-10, so centre / m goes from 444 down to 222.
  static constexpr int first = 222;
  static constexpr auto& rows = log10Rows;
  static constexpr double log2High = 0.30102999566224753, log2Low = 1.7336659603714182e-12;
  static F64 tail(F64 u) {
    return u * pairs(u, u * u, 0.0016161024074997114, -1.1550167667401798, 1.77588163533491,
                     -3.07179526108605, 5.667634541250403, -10.892777143968315);
  }
};

struct Log10DoubleLA : Log10Double {
  static constexpr auto& column = log10Column;
  static constexpr double log2 = 0.3010299956639812;
  // Despite the name this is the decimal logarithm of 1 + u, since OnePartLog adds it unscaled to
  // the table's number; hence the factor log10 e in front.
  static F64 log1p(F64 u) {
    const F64 u2 = u * u;
    return 0.4342944819032518 * u + u2 * pairs(u, u2, -0.21714724095157728, 0.14476482730097556,
                                               -0.10857375315018218, 0.08685905559081095);
  }
};

}  // namespace

ARQ_EXPORT(s, Log10, Log10FloatLA, TwoPartLog<Log10FloatHA>, Log10FloatEP, 5.65f, 7.574f, 3.758f)
ARQ_EXPORT(d, Log10, OnePartLog<Log10DoubleLA>, TwoPartLog<Log10DoubleHA>, OnePartLog<Log10DoubleLA>, 14.322f,
           17.593f, 14.322f)

}  // namespace vecmath
