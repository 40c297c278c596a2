// sqrt(x + iy) has a part s with s^2 = (|x| + |z|) / 2, never smaller than the other one, y / 2s. For x < 0
// they change places.
//
//   float   HA 0.501 ulp      LA 2.5 ulp, in floats
//   double  0.505 ulp
#include "vecmath/complex/elementary.hpp"

namespace vecmath {

namespace {

// sqrt(a); and what is never zero, for quotients of zeros
inline F64 rootOf(F64 a) { return sqrt(a); }
inline LongF64 rootOf(LongF64 a) { return root(a.high, F64{}, a.low); }
inline F64 positive(F64 a) { return max(a, constant<0x1p-1022>); }
inline LongF64 positive(LongF64 a) { return {positive(a.high), a.low}; }

// The parts of a root from their magnitudes
template <class V>
ComplexVector<V> placed(V larger, V smaller, const ComplexVector<V>& z) {
  const auto left = z.re < 0;
  return {select(left, smaller, larger), flipSign(select(left, larger, smaller), z.im)};
}

struct SqrtOf {
  static constexpr auto single = extCSqrt;
  template <class N>
  static C64 of(const C64& z) {
    const N x = number<N>(abs(z.re)), y = number<N>(abs(z.im));
    const N larger = rootOf(timesPower(rootOfSquares(x, y) + x, 0.5));
    return placed(sum(larger), sum(timesPower(y / positive(larger), 0.5)), z);
  }
};

template <class V>
using Sqrt = Elementary<V, SqrtOf>;

}  // namespace

ARQ_EXPORT(c, Sqrt, Sqrt<F32>, Sqrt<F32>, Sqrt<F32>, 16.26, 36.04f, 16.26f)
ARQ_EXPORT(z, Sqrt, Sqrt<F64>, Sqrt<F64>, Sqrt<F64>, 196.22f, 196.22f, 196.22f)

}  // namespace vecmath
