// Sum, difference, product and quotient: one IEEE operation each, whatever the accuracy. Only the
// float quotient has an EP form, a · (1/b) with the processor's estimate of 1/b, within 1.5 · 2^-12.
#include "vecmath/frame/dispatch.hpp"

namespace vecmath {

namespace {

template <class V>
struct Add : Kernel {
  static constexpr bool singleStep = true;
  static void eval(V a, V b, V& r) { r = sum(b, a); }
};
template <class V>
struct Sub : Kernel {
  static constexpr bool singleStep = true;
  static void eval(V a, V b, V& r) { r = a - b; }
};
template <class V>
struct Mul : Kernel {
  static constexpr bool singleStep = true;
  static void eval(V a, V b, V& r) { r = product(b, a); }
};

template <class V>
struct Div : Kernel {
  using T = typename Lanes<V>::Element;
  static constexpr char name[] = "Div";

  static auto eval(V a, V b, V& r) {
    r = a / b;
    return b == 0;
  }
  static int special(T a, T b, T& r) {
    r = a / b;
    return b == 0 ? singularity : noError;
  }
};

struct DivFloatEP : Div<F32> {
  static I32 eval(F32 a, F32 b, F32& r) {
    r = reciprocalEstimate(b) * a;
    return outside(b, 0x1p-126f, 0x1p126f);  // 1/b may be subnormal, which the estimate leaves out
  }
};

}  // namespace

ARQ_EXPORT_ALL(Add, 0.59f, 0.98f)
ARQ_EXPORT_ALL(Sub, 0.59f, 0.96f)
ARQ_EXPORT_ALL(Mul, 0.59f, 0.94f)
ARQ_EXPORT(s, Div, Div<F32>, Div<F32>, DivFloatEP, 1.185f, 1.185f, 1.157f)
ARQ_EXPORT(d, Div, Div<F64>, Div<F64>, Div<F64>, 3.065f, 3.065f, 3.065f)

}  // namespace vecmath
