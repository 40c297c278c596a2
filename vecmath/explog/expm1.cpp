// e^x - 1 = (S - 1) + S p, with S = 2^(k/N) for the integer k next to N x / ln 2, and p = e^r - 1 for what
// is left of x. Where k is 0 this is p itself, so that small arguments keep all their digits. The results
// have the sign of x; only zeros need to be told.
//
//   float   HA  0.56 ulp   N = 64, p of degree 3     double  HA  0.61 ulp   N = 128, degree 5
//           LA  2.6 ulp    the same                          LA  2.9 ulp    the same
//           EP  2^-15.3    N = 32, degree 2                  EP  2^-30.2    N = 128, degree 3
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/parts/exact.hpp"
#include "vecmath/parts/exp_special.hpp"
#include "vecmath/parts/small_first.hpp"

namespace vecmath {

namespace {

using namespace explog;

// Beyond the vector path the 1 no longer counts beside e^x, or e^x beside the 1.
template <class T>
int beyond(T x, T& y, auto exp) {
  if (x < 0) {
    y = -1;
    return noError;
  }
  return atTheEnds(x, y, lastExp<T>, exp);
}

struct Float : Kernel {
  static constexpr bool dropsExceptions = true;
  using Vector = F32;
  static constexpr char name[] = "Expm1";
  static I32 outside(F32 x) { return above((I32)x & 0x7FFFFFFF, 0x42AD496B); }
  static int special(float x, float& y) { return beyond(x, y, expFloat); }
  // Where e^x is below 2^-13 or above 2^24, high - 1 loses digits of `high`, which has 12 of them.
  static I32 large(F32 x) { return above((I32)x & INT32_MAX, std::bit_cast<std::int32_t>(9.0f)); }

  static constexpr float shifter = explog::shifter<float>;
  static constexpr auto& rows = exp2By64Short;
  static constexpr float scale = 92.33248f, stepHigh = 0.01083374f, stepLow = -3.3155382e-6f;
  static constexpr int upperDigits = 0xFFFFF000;
  static F32 tail(F32 r) { return r * r * (0.5000009f + 0.16666697f * r); }  // e^r - 1 - r

  static constexpr auto& columnEP = exp2By32Nearest;
  static constexpr float scaleEP = 46.16624f, stepEP = 0.02166085f;
  static F32 tailEP(F32 r) { return r * r * 0.5000009f; }
};

struct Double : Kernel {
  static constexpr bool dropsExceptions = true;
  using Vector = F64;
  static constexpr char name[] = "Expm1";
  static I64 outside(F64 x) { return above((I64)x & INT64_MAX, 0x40861DA04CBAFE43); }
  static int special(double x, double& y) { return beyond(x, y, expDouble); }
  // The same for 2^-28, 2^53, and 26 digits
  static I64 large(F64 x) {
    return (I64)above((I32)x & INT32_MAX, std::int32_t(std::bit_cast<std::int64_t>(19.0) >> 32));
  }

  static constexpr double shifter = explog::shifter<double>;
  static constexpr auto& rows = exp2By128Short;
  static constexpr double scale = 184.6649652337873, stepHigh = 0.005415212347998022,
                          stepLow = 1.2655086083325438e-13;
  static constexpr long upperDigits = 0xFFFFFFFFF8000000;
  static F64 tail(F64 r) {
    const F64 r2 = r * r;
    return r2 * ((0.4999999999999767 + 0.166666666666658 * r) +
                 (0.04166667939432669 + 0.008333335878830547 * r) * r2);
  }

  static constexpr auto& columnEP = exp2By128Nearest;
  static constexpr double scaleEP = scale, stepEP = 0.0054152123481245725;
  static F64 tailEP(F64 r) { return (0.4999999999999767 + 0.166666666666658 * r) * (r * r); }
};

template <class C>
struct LA : C {
  using V = typename C::Vector;
  static auto eval(V x, V& y) {
    const V t = x * C::scale + C::shifter, steps = t - C::shifter;
    const V r = (x - steps * C::stepHigh) - steps * C::stepLow;
    V high, low;
    power<C::rows>(t, high, low);
    const V lessOne = (high - 1) + low;
    y = withSignOf(x, lessOne + (C::tail(r) + r) * (lessOne + 1));
    return C::outside(x);
  }
};

template <class C>
struct HA : C {
  using V = typename C::Vector;
  template <class T>
  static int special(T x, T& y) {
    return beyond(x, y, expDouble);
  }
  template <bool small>
  static V evaluate(V x) {
    const V t = x * C::scale + C::shifter, steps = t - C::shifter;
    const V most = x - steps * C::stepHigh, little = steps * C::stepLow;
    // Half of the digits, so that their product with `high` is exact; all of them where k is 0.
    const V head = (V)((Integers<V>)most & (C::upperDigits | (x == most)));
    const V rest = ((most - head) - little) + C::tail(most - little);
    V high, low;
    power<C::rows>(t, high, low);
    // The largest terms are high head and high - 1. Rounding adds `over` to their sum. `lowest` gathers the
    // low part of the power and, unless k is 0, what rounding takes from 1 - high, found from the larger of
    // the two. 1 - high is subtracted, and not high - 1 added, or -0 would become 0.
    const V one = V{} + 1, less = one - high;
    V lowest = low;
    if constexpr (!small) {
      const auto negative = (Integers<V>)x;
      lowest += select(negative, high, -one) + (select(negative, -one, high) + less);
    }
    const V product = high * head, sum = product - less, over = (less + sum) - product;
    return sum - ((over - high * rest) - (lowest + low * (head + rest)));
  }
};

template <class C>
struct EP : C {
  using V = typename C::Vector;
  static auto eval(V x, V& y) {
    const V t = x * C::scaleEP + C::shifter, steps = t - C::shifter;
    const V r = x - steps * C::stepEP;
    const V s = power<C::columnEP>(t);
    y = withSignOf(x, (s - 1) + s * (C::tailEP(r) + r));
    return C::outside(x);
  }
};

}  // namespace

ARQ_EXPORT(s, Expm1, LA<Float>, SmallFirst<HA<Float>>, EP<Float>, 6.771f, 11.035f, 5.337f)
ARQ_EXPORT(d, Expm1, LA<Double>, SmallFirst<HA<Double>>, EP<Double>, 13.407f, 22.386f, 13.186f)

}  // namespace vecmath
