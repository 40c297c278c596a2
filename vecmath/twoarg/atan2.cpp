// The angle of the point (x, y) from -pi to pi; parts/atan2.hpp tells how.
//
//            HA          LA         EP
//   float    0.87 ulp    3.6 ulp    2^-12.1
//   double   0.75 ulp    3.1 ulp    2^-28.6
#include "vecmath/parts/atan2.hpp"

#include "vecmath/frame/dispatch.hpp"

namespace vecmath {

namespace {

template <class V>
struct Atan2 : Kernel {
  using T = typename Lanes<V>::Element;
  static constexpr char name[] = "Atan2";
  static auto again(V y, V x, V& r) { return atan2Again(y, x, r); }
  static int special(T y, T x, T& r) { return atan2Special(y, x, r); }
};
template <class V>
struct Atan2HA : Atan2<V> {
  static auto eval(V y, V x, V& r) { return atan2HA(y, x, r); }
};
template <class V>
struct Atan2LA : Atan2<V> {
  static constexpr int abreast = isFloat<V> ? 2 : 4;
  static auto eval(V y, V x, V& r) { return atan2LA(y, x, r); }
};
template <class V>
struct Atan2EP : Atan2<V> {
  static constexpr int abreast = isFloat<V> ? 2 : 4;
  static auto eval(V y, V x, V& r) { return atan2EP(y, x, r); }
};

}  // namespace

ARQ_EXPORT(s, Atan2, Atan2LA<F32>, Atan2HA<F32>, Atan2EP<F32>, 8.231f, 25.345f, 7.214f)
ARQ_EXPORT(d, Atan2, Atan2LA<F64>, Atan2HA<F64>, Atan2EP<F64>, 25.986f, 57.343f, 23.604f)

}  // namespace vecmath
