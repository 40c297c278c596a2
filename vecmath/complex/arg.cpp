// The angle, which is Atan2 of the two parts and has its errors. Nothing is reported.
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/parts/atan2.hpp"

namespace vecmath {

namespace {

template <class V>
struct Arg : Kernel {
  using T = typename Lanes<V>::Element;
  static auto again(ComplexVector<V> z, V& r) { return atan2Again(z.im, z.re, r); }
  static int special(Complex<T> z, T& r) { return atan2Special(z.im, z.re, r); }
};
template <class V>
struct ArgLA : Arg<V> {
  static auto eval(ComplexVector<V> z, V& r) { return atan2LA(z.im, z.re, r); }
};
template <class V>
struct ArgHA : Arg<V> {
  static auto eval(ComplexVector<V> z, V& r) { return atan2HA(z.im, z.re, r); }
};
template <class V>
struct ArgEP : Arg<V> {
  static auto eval(ComplexVector<V> z, V& r) { return atan2EP(z.im, z.re, r); }
};

}  // namespace

ARQ_EXPORT(c, Arg, ArgLA<F32>, ArgHA<F32>, ArgEP<F32>, 8.765f, 23.098f, 7.864f)
ARQ_EXPORT(z, Arg, ArgLA<F64>, ArgHA<F64>, ArgEP<F64>, 28.81f, 60.417f, 26.243f)

}  // namespace vecmath
