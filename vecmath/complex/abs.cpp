// The magnitude, which is Hypot of the two parts and has its errors. Nothing is reported.
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/parts/hypot.hpp"

namespace vecmath {

namespace {

template <class V>
struct Abs : Kernel {
  static auto again(ComplexVector<V> z, V& r) { return hypotAgain(z.re, z.im, r); }
};
template <class V>
struct AbsLA : Abs<V> {
  static auto eval(ComplexVector<V> z, V& r) { return hypotLA(z.re, z.im, r); }
};
template <class V>
struct AbsHA : Abs<V> {
  static auto eval(ComplexVector<V> z, V& r) { return hypotHA(z.re, z.im, r); }
};
template <class V>
struct AbsEP : Abs<V> {
  static auto eval(ComplexVector<V> z, V& r) { return hypotEP(z.re, z.im, r); }
};

}  // namespace

ARQ_EXPORT(c, Abs, AbsLA<F32>, AbsHA<F32>, AbsEP<F32>, 4.077f, 9.072f, 2.318f)
ARQ_EXPORT(z, Abs, AbsLA<F64>, AbsHA<F64>, AbsEP<F64>, 12.091f, 23.263f, 9.317f)

}  // namespace vecmath
