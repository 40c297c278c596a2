// Exponential
#include "vecmath/complex/settled.hpp"

namespace vecmath {

namespace {

template <class V>
struct Exp : Settled<V, extCExp, true> {
  static constexpr char name[] = "Exp";
};

}  // namespace

ARQ_EXPORT(c, Exp, Exp<F32>, Exp<F32>, Exp<F32>, 23.394, 29.4f, 23.394f)
ARQ_EXPORT(z, Exp, Exp<F64>, Exp<F64>, Exp<F64>, 49.955, 62.51f, 49.955f)

}  // namespace vecmath
