// ln x = k ln 2 + ln m, with x = 2^k m.
//
//   float   HA  0.97 ulp   ln m of degree 10 in m - 1
//           LA  4.0 ulp    degree 8
//           EP  2^-12.8    degree 5
//   double  HA  0.74 ulp   ln m = ln(1024/R) + ln(m R / 1024), the last of degree 5
//           LA  1.6 ulp    the same with a table of one number a row
//           EP  2^-21.6    ln m = -ln r + ln(m r), the last of degree 2
//           EP  2^-31.4    with increments: as LA, degree 3
#include "vecmath/frame/few.hpp"
#include "vecmath/parts/log_parts.hpp"
#include "vecmath/parts/log_special.hpp"

namespace vecmath {

namespace {

using namespace explog;

struct LnFloat : Kernel {
  static constexpr char name[] = "Ln";
  static int special(float x, float& y) {
    if (!std::isnan(x)) return logSpecial(x, y, lnDouble);
    y = x * x;  // without a flag, unlike the other logarithms
    return noError;
  }
  template <auto... coefficients>
  static F32 ln1p(F32 t) {
    return t + horner<-0.5f, coefficients...>(t) * t * t;
  }
};

struct LnFloatHA : LnFloat {
  static constexpr int abreast = 8;
  static auto eval(F32 x, F32& y) {
    const Centred m(x);
    const F32 k = toFloat(m.k);
    const F32 ln = ln1p<0.33333215f, -0.24999797f, 0.20010406f, -0.16680488f, 0.1400587f, -0.12184261f,
                        0.13984437f, -0.12891686f>(m.t);
    y = (ln + k * 1.4286068e-6f) + k * 0.69314575f;
    return notPositive(x);
  }
};

struct LnFloatLA : LnFloat {
  static auto eval(F32 x, F32& y) {
    const Centred m(x);
    y = ln1p<0.33336565f, -0.25004664f, 0.19822504f, -0.16462457f, 0.16964881f, -0.15177205f>(m.t) +
        toFloat(m.k) * 0.6931472f;
    return notPositive(x);
  }
};

struct LnFloatEP : LnFloat {
  static auto eval(F32 x, F32& y) {
    const Centred m(x);
    y = ln1p<0.33289623f, -0.2674026f, 0.21988373f>(m.t) + toFloat(m.k) * 0.6931472f;
    return notPositive(x);
  }
};

struct LnDouble : TwoPartBase {
  static constexpr char name[] = "Ln";
  static int special(double x, double& y) { return logSpecial(x, y, lnDouble); }
};

struct LnDoubleHA : LnDouble {
  using Vector = F64;
  static constexpr double lowest = 0x1p-10, centre = 1;
  static constexpr int first = 512;
  static constexpr auto& rows = lnRows;
  static constexpr double log2High = 0.6931471805582987, log2Low = 1.6465949582866463e-12;
  static F64 tail(F64 u) { return lnTail(u); }
};

struct LnDoubleLA : LnDouble {
  static constexpr auto& column = lnColumn;
  static constexpr double log2 = 0.6931471805599453;
  static F64 log1p(F64 u) { return u + lnTail(u); }
};

struct LnDoubleStridedEP : LnDoubleLA {
  static constexpr char name[] = "LnI";
  static F64 log1p(F64 u) { return u + lnShortTail(u); }
};

// Less work, and in the caller's own rounding: ln x = (e ln 2 - ln r) + (u - u^2 / 2) with u = m r - 1, for
// the r next to 1/m in a table. From its middle on, half of m counts.
struct LnDoubleEP : Kernel {
  static constexpr char name[] = "Ln";
  static constexpr Sse sse = Sse::asFound;

  struct Terms {
    F64 large, small;
    explicit Terms(F64 x) {
      constexpr std::uint64_t upperTen = 0xFFC00L << 32, half = 0x400L << 32;
      F64 r, minusLn;
      lookup(lnReciprocals, (I64)((((U64)x & upperTen) + half) >> 43), r, minusLn);
      const F64 u = significand(x, 1.0) * r - 1.0;
      large = minusLn + exponentAround1(x, 0x1.7fcp0) * 0.6931471805598903;
      small = u - 0.5 * (u * u);
    }
  };
  static auto eval(F64 x, F64& y) {
    const Terms ln(x);
    y = ln.large + ln.small;
    return outsidePositive(x, 0x1.00001p-1022, INFINITY);
  }
  // Reads the bits, since the caller may have subnormal numbers count as zeros, and raises no flag.
  static int special(double x, double& y) {
    const std::uint64_t bits = std::bit_cast<std::uint64_t>(x);
    if (std::isnan(x) || x == INFINITY) {
      y = x * opaque(1.0);
      return noError;
    }
    if (bits << 1 == 0) {
      y = -INFINITY;
      return singularity;
    }
    if (bits >> 63 != 0) {
      y = -std::numeric_limits<double>::quiet_NaN();
      return outsideDomain;
    }
    const bool subnormal = bits < std::bit_cast<std::uint64_t>(std::numeric_limits<double>::min());
    const Terms ln(F64{} + (subnormal ? x * 0x1p52 : x));
    y = ln.large[0] + (ln.small[0] - (subnormal ? 36.04365338911715 : 0.0));
    return noError;
  }
};

}  // namespace

ARQ_EXPORT(s, Ln, LnFloatLA, LnFloatHA, LnFloatEP, 4.861f, 6.135f, 3.527f)
using UnitSlots = Slots<OnePartLog<LnDoubleLA>, TwoPartLog<LnDoubleHA>, LnDoubleEP>;
using StridedSlots =
    Slots<OnePartLog<LnDoubleLA>, TwoPartLog<LnDoubleHA>, OnePartLog<LnDoubleStridedEP, false>>;
ARQ_TABLE(d, Ln, UnitSlots::unit(14.248f, 16.707f, 10.68f))
ARQ_TABLE(d, LnI, StridedSlots::strided<zyn_arq_kernel_dLn_ttab>(14.248f, 16.707f, 10.68f))
ARQ_FEW(s, Ln, LnFloatLA, LnFloatHA, LnFloatEP)
ARQ_FEW(d, Ln, OnePartLog<LnDoubleLA>, TwoPartLog<LnDoubleHA>, LnDoubleEP)

}  // namespace vecmath
