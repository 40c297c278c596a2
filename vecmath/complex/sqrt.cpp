// Square root
#include "vecmath/complex/settled.hpp"

namespace vecmath {

namespace {

template <class V>
struct Sqrt : Settled<V, extCSqrt> {};

}  // namespace

ARQ_EXPORT(c, Sqrt, Sqrt<F32>, Sqrt<F32>, Sqrt<F32>, 16.26, 36.04f, 16.26f)
ARQ_EXPORT(z, Sqrt, Sqrt<F64>, Sqrt<F64>, Sqrt<F64>, 196.22f, 196.22f, 196.22f)

}  // namespace vecmath
