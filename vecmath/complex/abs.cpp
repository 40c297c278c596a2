// The magnitude, which is Hypot of the two parts and has its errors. Nothing is reported.
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/parts/hypot.hpp"

namespace vecmath {

namespace {

struct Abs : Kernel {
  template <class T>
  static int special(Complex<T> z, T& r) {
    return hypotSpecial(z.re, z.im, r);
  }
};
template <class V>
struct AbsLA : Abs {
  static auto eval(ComplexVector<V> z, V& r) { return hypotLA(z.re, z.im, r); }
};
template <class V>
struct AbsHA : Abs {
  static auto eval(ComplexVector<V> z, V& r) { return hypotHA(z.re, z.im, r); }
};
template <class V>
struct AbsEP : Abs {
  static auto eval(ComplexVector<V> z, V& r) { return hypotEP(z.re, z.im, r); }
};

}  // namespace

ARQ_EXPORT(c, Abs, AbsLA<F32>, AbsHA<F32>, AbsEP<F32>, 4.077f, 9.072f, 2.318f)
ARQ_EXPORT(z, Abs, AbsLA<F64>, AbsHA<F64>, AbsEP<F64>, 12.091f, 23.263f, 9.317f)

}  // namespace vecmath
