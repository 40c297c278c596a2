// 1 - erf x, by the tail beyond |x|
//
// The largest errors found, and the arguments next to which they were:
//            HA                    LA                    EP
//   float    0.94 ulp at 9.19501   1.77 ulp at 8.92957   2.5e-5 at 8.42187
//   double   0.81 ulp at 26.5439   0.81 ulp at 26.5439   1.7e-16 at -3.3303e-06
#include "vecmath/erf/tail.hpp"

namespace vecmath {

namespace {

template <class V>
struct Erfc : Kernel {
  using T = typename Lanes<V>::Element;
  static constexpr char name[] = "Erfc";
  // From here on the result is 0. For floats the first of these is still half of the smallest number.
  static constexpr T end = isFloat<V> ? 10.0541944504 : 27.226017111108366;

  static Integers<V> outside(V x) { return ~(x < constant<end>); }
  static int special(T x, T& y) {
    if (std::isnan(x)) {
      y = x * x;
      return noError;
    }
    y = 0;
    if (x == INFINITY) return noError;
    if (isFloat<V> && x == end) {
      y = std::numeric_limits<T>::denorm_min() * opaque(T(1));
      return noError;
    }
    raise(opaque(std::numeric_limits<T>::min()) * std::numeric_limits<T>::min());
    return underflow;
  }
};

struct ErfcFloatHA : Erfc<F32> {
  static I32 eval(F32 x, F32& y) {
    const NearNode<OfErfc, 64, F32> near(x, 10.046875f, 0x1p-32f);
    y = onItsSide<OfErfc, 64>(tailHA(near, erfcFloatHA), x);
    return outside(x);
  }
};
struct ErfcFloatLA : Erfc<F32> {
  static I32 eval(F32 x, F32& y) {
    const NearNode<OfErfc, 64, F32> near(x, 10.0625f, 0x1p-48f);
    y = onItsSide<OfErfc, 48>(tailLA(near, erfcFloatLA), x);
    return outside(x);
  }
};
struct ErfcFloatEP : Erfc<F32> {
  static I32 eval(F32 x, F32& y) {
    const NearNode<OfErfc, 32, F32> near(x, 10.0625f, 0x1p-48f);
    y = onItsSide<OfErfc, 48>(tailEP(near, erfcFloatEP), x);
    return outside(x);
  }
};

struct ErfcDouble : Erfc<F64> {
  static I64 eval(F64 x, F64& y) {
    const NearNode<OfErfc, fine, F64> near(x, 27.2421875, 0x1p-128);
    y = onItsSide<OfErfc, 128>(tailHA(near, erfcDouble), x);
    return outside(x);
  }
};

}  // namespace

ARQ_EXPORT(s, Erfc, ErfcFloatLA, ErfcFloatHA, ErfcFloatEP, 7.738f, 11.922f, 6.353f)
ARQ_EXPORT(d, Erfc, ErfcDouble, ErfcDouble, ErfcDouble, 36.84f, 36.84f, 36.84f)

}  // namespace vecmath
