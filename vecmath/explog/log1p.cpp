// ln(1 + x) = ln s + ln(1 + z/s), with s the rounded sum 1 + x and z what it lacks. The results have the sign
// of x; only zeros need to be told.
//
//   float   HA  0.61 ulp   ln s = k ln 2 + ln(256/R) + ln(m R / 256), with s = 2^k m; the last of degree 3
//           LA  2.2 ulp    ln s = k ln 2 + ln m, the last of degree 9 in m - 1
//           EP  2^-12.7    degree 5
//   double  HA  0.73 ulp   ln s = k ln 2 + ln(1024/R) + ln(m R / 1024), the last of degree 5
//           LA  1.6 ulp    the same with a table of one number a row
//           EP  2^-32.0    degree 3
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/parts/log_parts.hpp"
#include "vecmath/parts/log_special.hpp"
#include "vecmath/parts/small_first.hpp"

namespace vecmath {

namespace {

using namespace explog;

// 1 + x - s for an s next to 1 + x. For an x that is not large 1 - s is exact.
template <bool small, class V>
V missing(V x, V s) {
  const V one = V{} + 1;
  return small ? x + (one - s) : min(x, one) + (max(x, one) - s);
}

struct Log1pFloat : Kernel {
  using Vector = F32;
  static constexpr char name[] = "Log1p";
  static int special(float x, float& y) { return logSpecial(x + 1, y, ln); }
  static constexpr float smallest = std::numeric_limits<float>::min();
  static I32 large(F32 x) { return outsidePositive(x + 1.0f, smallest, 0x1p23f); }
  static float ln(float x) {
    const Decomposed<float> d(x);
    const auto& [reciprocal, rowHigh, rowLow] = log1pShortFloat[d.row()];
    const float upper = d.upper(10), v = upper * reciprocal - 1, w = (d.m - upper) * reciprocal, u = v + w;
    const float tail =
        horner(u, -0.5f, 0.33333334f, -0.25f, 0.2f, -0.16666667f, 0.14287569f, -0.12502146f) * u * u;
    // The sum of all terms, and with the small ones what each addition loses.
    const float k = d.exponent * 0.69314575f, high = k + rowHigh;
    const float low = (rowHigh - (high - k)) + (d.exponent * 1.4286068e-6f + rowLow);
    const float small = w + low, large = v + high, sum = large + small;
    return sum + ((small - (sum - large)) + ((w - (small - low)) + tail));
  }
};

struct Log1pFloatHA : Log1pFloat {
  static I32 outside(F32 x) { return outsidePositive(x + 1.0f, smallest, 0x1.000002p118f); }
  template <bool small>
  static F32 evaluate(F32 x) {
    // Next to 0, m R is exact, elsewhere for want of the last digits.
    const F32 sum1 = x + 1.0f, s = (F32)((I32)sum1 & (0xFFFFFF00 | (abs(x) < 0x1p-12f)));
    const F32 m = significand(s, 0x1p-8f), e = exponentField(s);
    const Reciprocal<F32> near(m, 1, 128);
    const F32 scale = near.r * (F32)(0x7B000000 - ((I32)s & 0x7F800000));  // m R / s
    const F32 v = m * near.r - 1.0f, w = missing<small>(x, s) * scale, u = v + w;
    F32 high, low;
    lookup<log1pRowsFloat>(near.row, high, low);
    high += e * 0.69314575f;
    low += e * 1.4285906e-6f;
    const F32 sum = u + high, lost = u - (sum - high), tail = (-0.5000032f + 0.33333758f * u) * (u * u);
    return withSignOf(x, (((w - (u - v)) + tail) + (low + lost)) + sum);
  }
};

struct Log1pFloatLA : Log1pFloat {
  static I32 eval(F32 x, F32& y) {
    return evaluate<0.33333266f, -0.25004238f, 0.2000792f, -0.16472326f, 0.14042309f, -0.1512218f,
                    0.13820238f>(x, y);
  }
  template <auto... coefficients>
  static I32 evaluate(F32 x, F32& y) {
    const F32 s = x + 1.0f;
    const Centred m(s);
    const F32 scale = (F32)(0x3F800000 - ((U32)m.k << 23)), f = scale * missing<false>(x, s) + m.t;
    y = withSignOf(x, (f + horner<-0.5f, coefficients...>(f) * f * f) + toFloat(m.k) * 0.6931472f);
    return outsidePositive(s, smallest, 0x1p127f);
  }
};

struct Log1pFloatEP : Log1pFloatLA {
  static I32 eval(F32 x, F32& y) { return evaluate<0.33289623f, -0.2674026f, 0.21988373f>(x, y); }
};

struct Log1pDouble : Kernel {
  using Vector = F64;
  static constexpr char name[] = "Log1p";
  static int special(double x, double& y) { return logSpecial(x + 1, y, lnDouble); }
  static I64 large(F64 x) { return outsidePositive(x + 1.0, std::numeric_limits<double>::min(), 0x1p52); }
  // Where 1 + x is not in (0, 2^1013); the last doubles below that are left out too.
  static I64 outside(F64 x) {
    constexpr std::uint64_t last = std::bit_cast<std::uint64_t>(8.77779851006591e304),
                            wrap = std::uint64_t{1} << 63;
    return (I64)((U64)(x + 1.0) - (1 + wrap)) > static_cast<std::int64_t>(last - 1 - wrap);
  }
  // The sum without its last digits, so that m R is exact; next to 0 it is so anyway.
  static F64 shortened(F64 sum, F64 x) { return (F64)((I64)sum & (-1024 | (abs(x) < 0x1p-31))); }

  template <bool small>
  struct Reduced {  // s = 2^k m, and v + w = (1 + x) R / (1024 * 2^k) - 1
    F64 m;
    Reciprocal<F64> near;
    F64 scale, v, w;
    Reduced(F64 x, F64 s)
        : m(significand(s, 0x1p-10)),
          near(m, 1, 512),
          scale(near.r * (F64)(0x7F40000000000000 - ((I64)s & 0x7FF0000000000000))),
          v(m * near.r - 1.0),
          w(missing<small>(x, s) * scale) {}
  };
};

struct Log1pDoubleHA : Log1pDouble {
  template <bool small>
  static F64 evaluate(F64 x) {
    const F64 s = shortened(x + 1.0, x), e = exponentField(s);
    const Reduced<small> r(x, s);
    F64 high, low;
    lookup(lnRows, r.near.row, high, low);
    high += e * 0.6931471805582987;
    low += e * 1.6465949582866463e-12;
    const F64 u = r.v + r.w, sum = high + u, lost = u - (sum - high);
    return withSignOf(x, (lost + ((low + (r.w - (u - r.v))) + lnTail(u))) + sum);
  }
};

struct Log1pDoubleLA : Log1pDouble {
  static I64 eval(F64 x, F64& y) {
    const F64 s = shortened(x + 1.0, x);
    const Reduced<false> r(x, s);
    const F64 u = r.v + r.w;
    y = withSignOf(x, exponentAround1(s, 1024 / 724.5) * 0.6931471805599453 +
                          (lookup(lnColumn, r.near.row) + (u + lnTail(u))));
    return outside(x);
  }
};

struct Log1pDoubleEP : Log1pDouble {
  static I64 eval(F64 x, F64& y) {
    const F64 s = x + 1.0;
    const Reduced<false> r(x, s);
    const F64 u = r.v + r.w;
    y = withSignOf(
        x, (exponentAround1(s, 1024 / 724.5) * 0.6931471805599453 + (lookup(lnColumn, r.near.row) + u)) +
               lnShortTail(u));
    return outside(x);
  }
};

}  // namespace

ARQ_EXPORT(s, Log1p, Log1pFloatLA, SmallFirst<Log1pFloatHA>, Log1pFloatEP, 7.677f, 9.991f, 5.385f)
ARQ_EXPORT(d, Log1p, Log1pDoubleLA, SmallFirst<Log1pDoubleHA>, Log1pDoubleEP, 26.303f, 29.559f, 22.23f)

}  // namespace vecmath
