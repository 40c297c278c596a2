// ln(1 + x), as parts/log1p.hpp tells. The results have the sign of x; only zeros need to be told.
//
//   float   HA  0.61 ulp   LA  2.2 ulp   EP  2^-12.7
//   double  HA  0.73 ulp   LA  1.6 ulp   EP  2^-32.0
#include "vecmath/parts/log1p.hpp"

#include "vecmath/frame/dispatch.hpp"
#include "vecmath/parts/log_special.hpp"
#include "vecmath/parts/small_first.hpp"

namespace vecmath {

namespace {

using namespace explog;

struct Log1pFloat : Kernel {
  static constexpr bool dropsExceptions = true;
  using Vector = F32;
  static constexpr char name[] = "Log1p";
  // x = -1 becomes 0 and gives the singularity, anything less a negative number outside the
  // domain. For the huge arguments that also come here, the 1 is too small to matter.
  static int special(float x, float& y) { return logSpecial(x + 1, y, ln); }
  // The float next above -1 gives 1 + x = 2^-24, far above this bound, which therefore shuts out
  // only zero and what is below it.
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
    // Recovers what rounding took from k + rowHigh. This needs k to be the larger one, as it is
    // for the large arguments that get here: 2^120 has k = 83.17749.
    const float low = (rowHigh - (high - k)) + (d.exponent * 1.4286068e-6f + rowLow);
    const float small = w + low, large = v + high, sum = large + small;
    return sum + ((small - (sum - large)) + ((w - (small - low)) + tail));
  }
};

struct Log1pFloatHA : Log1pFloat {
  // The upper bound itself is excluded. It is the float next above 2^118, so 2^118 still stays on
  // the vector path.
  static I32 outside(F32 x) { return outsidePositive(x + 1.0f, smallest, 0x1.000002p118f); }
  template <bool small>
  static F32 evaluate(F32 x) {
    const F32 s = shortened(x + 1.0f, x);
    return withSignOf(x, lnHA(s, missing<small>(x, s), exponentField(s)));
  }
};

template <F32 (*logarithm)(F32, F32)>
struct Log1pFloatShorter : Log1pFloat {
  static I32 eval(F32 x, F32& y) {
    const F32 s = x + 1.0f;
    // For x = 1e-9 the sum s is exactly 1, and only the second argument can still carry x.
    y = withSignOf(x, logarithm(s, missing<false>(x, s)));
    return outsidePositive(s, smallest, 0x1p127f);
  }
};

struct Log1pDouble : Kernel {
  static constexpr bool dropsExceptions = true;
  using Vector = F64;
  static constexpr char name[] = "Log1p";
  static int special(double x, double& y) { return logSpecial(x + 1, y, lnDouble); }
  static I64 large(F64 x) { return outsidePositive(x + 1.0, std::numeric_limits<double>::min(), 0x1p52); }
  // Where 1 + x is not in (0, 2^1013); the last doubles below that are left out too.
  static I64 outside(F64 x) {
    // Taking 1 from the bits of 1 + x sends +0 to the top of the unsigned range, and taking `wrap`
    // makes a signed comparison order them as unsigned. Zeros, negative numbers, NaNs and too
    // large sums thus all fail one test.
    constexpr std::uint64_t last = std::bit_cast<std::uint64_t>(8.77779851006591e304),
                            wrap = std::uint64_t{1} << 63;
    return above((I64)((U64)(x + 1.0) - (1 + wrap)), static_cast<std::int64_t>(last - 1 - wrap));
  }
};

struct Log1pDoubleHA : Log1pDouble {
  template <bool small>
  static F64 evaluate(F64 x) {
    // `missing` must get this same s, after shortening, as it makes up for the digits that s
    // lacks.
    const F64 s = shortened(x + 1.0, x);
    return withSignOf(x, lnHA(s, missing<small>(x, s), exponentField(s)));
  }
};
struct Log1pDoubleLA : Log1pDouble {
  static I64 eval(F64 x, F64& y) {
    const F64 s = shortened(x + 1.0, x);
    y = withSignOf(x, lnLA(s, missing<false>(x, s)));
    // Forms 1 + x anew from x, so the shortening of s has no part in the range test.
    return outside(x);
  }
};
struct Log1pDoubleEP : Log1pDouble {
  static I64 eval(F64 x, F64& y) {
    const F64 s = x + 1.0;
    y = withSignOf(x, lnEP(s, missing<false>(x, s)));
    return outside(x);
  }
};

}  // namespace

ARQ_EXPORT(s, Log1p, Log1pFloatShorter<lnLA>, SmallFirst<Log1pFloatHA>, Log1pFloatShorter<lnEP>, 7.677f,
           9.991f, 5.385f)
ARQ_EXPORT(d, Log1p, Log1pDoubleLA, SmallFirst<Log1pDoubleHA>, Log1pDoubleEP, 26.303f, 29.559f, 22.23f)

}  // namespace vecmath
