// Logarithms
#include "vecmath/complex/settled.hpp"

namespace vecmath {

namespace {

template <class V>
struct Ln : Settled<V, extCLog> {};
template <class V>
struct Log10 : Settled<V, extCLog10> {};

}  // namespace

ARQ_EXPORT(c, Ln, Ln<F32>, Ln<F32>, Ln<F32>, 29.17, 42.92f, 18.56f)
ARQ_EXPORT(z, Ln, Ln<F64>, Ln<F64>, Ln<F64>, 90.54, 90.54f, 48.38f)
ARQ_EXPORT(c, Log10, Log10<F32>, Log10<F32>, Log10<F32>, 518.54f, 518.54f, 518.54f)
ARQ_EXPORT(z, Log10, Log10<F64>, Log10<F64>, Log10<F64>, 485.86f, 485.86f, 485.86f)

}  // namespace vecmath
