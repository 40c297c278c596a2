// Sine, cosine and tangent, and the hyperbolic ones
#include "vecmath/complex/settled.hpp"

namespace vecmath {

namespace {

template <class V>
struct Sin : Settled<V, extCSin, true> {
  static constexpr char name[] = "Sin";
};
template <class V>
struct Cos : Settled<V, extCCos, true> {
  static constexpr char name[] = "Cos";
};
template <class V>
struct Tan : Settled<V, extCTan> {};
template <class V>
struct Sinh : Settled<V, extCSinh, true> {
  static constexpr char name[] = "Sinh";
};
template <class V>
struct Cosh : Settled<V, extCCosh, true> {
  static constexpr char name[] = "Cosh";
};
template <class V>
struct Tanh : Settled<V, extCTanh> {};

}  // namespace

ARQ_EXPORT(c, Sin, Sin<F32>, Sin<F32>, Sin<F32>, 522.13f, 522.13f, 522.13f)
ARQ_EXPORT(z, Sin, Sin<F64>, Sin<F64>, Sin<F64>, 484.94f, 484.94f, 484.94f)
ARQ_EXPORT(c, Cos, Cos<F32>, Cos<F32>, Cos<F32>, 504.79f, 504.79f, 504.79f)
ARQ_EXPORT(z, Cos, Cos<F64>, Cos<F64>, Cos<F64>, 464.42f, 464.42f, 464.42f)
ARQ_EXPORT(c, Tan, Tan<F32>, Tan<F32>, Tan<F32>, 560.96f, 560.96f, 560.96f)
ARQ_EXPORT(z, Tan, Tan<F64>, Tan<F64>, Tan<F64>, 521.87f, 521.87f, 521.87f)
ARQ_EXPORT(c, Sinh, Sinh<F32>, Sinh<F32>, Sinh<F32>, 461.11f, 461.11f, 461.11f)
ARQ_EXPORT(z, Sinh, Sinh<F64>, Sinh<F64>, Sinh<F64>, 428.0f, 428.0f, 428.0f)
ARQ_EXPORT(c, Cosh, Cosh<F32>, Cosh<F32>, Cosh<F32>, 458.42f, 458.42f, 458.42f)
ARQ_EXPORT(z, Cosh, Cosh<F64>, Cosh<F64>, Cosh<F64>, 429.66f, 429.66f, 429.66f)
ARQ_EXPORT(c, Tanh, Tanh<F32>, Tanh<F32>, Tanh<F32>, 502.33f, 502.33f, 502.33f)
ARQ_EXPORT(z, Tanh, Tanh<F64>, Tanh<F64>, Tanh<F64>, 442.64f, 442.64f, 442.64f)

}  // namespace vecmath
