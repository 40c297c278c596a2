// Inverse functions
#include "vecmath/complex/settled.hpp"

namespace vecmath {

namespace {

template <class V>
struct Asin : Settled<V, extCAsin> {};
template <class V>
struct Acos : Settled<V, extCAcos> {};
template <class V>
struct Atan : Settled<V, extCAtan> {};
template <class V>
struct Asinh : Settled<V, extCAsinh> {};
template <class V>
struct Acosh : Settled<V, extCAcosh> {};
template <class V>
struct Atanh : Settled<V, extCAtanh> {};

}  // namespace

ARQ_EXPORT(c, Asin, Asin<F32>, Asin<F32>, Asin<F32>, 1256.1f, 1256.1f, 1256.1f)
ARQ_EXPORT(z, Asin, Asin<F64>, Asin<F64>, Asin<F64>, 1218.25f, 1218.25f, 1218.25f)
ARQ_EXPORT(c, Acos, Acos<F32>, Acos<F32>, Acos<F32>, 1168.43f, 1168.43f, 1168.43f)
ARQ_EXPORT(z, Acos, Acos<F64>, Acos<F64>, Acos<F64>, 1139.59f, 1139.59f, 1139.59f)
ARQ_EXPORT(c, Atan, Atan<F32>, Atan<F32>, Atan<F32>, 551.37f, 551.37f, 551.37f)
ARQ_EXPORT(z, Atan, Atan<F64>, Atan<F64>, Atan<F64>, 518.96f, 518.96f, 518.96f)
ARQ_EXPORT(c, Asinh, Asinh<F32>, Asinh<F32>, Asinh<F32>, 1170.58f, 1170.58f, 1170.58f)
ARQ_EXPORT(z, Asinh, Asinh<F64>, Asinh<F64>, Asinh<F64>, 1141.91f, 1141.91f, 1141.91f)
ARQ_EXPORT(c, Acosh, Acosh<F32>, Acosh<F32>, Acosh<F32>, 1163.18f, 1163.18f, 1163.18f)
ARQ_EXPORT(z, Acosh, Acosh<F64>, Acosh<F64>, Acosh<F64>, 1135.8f, 1135.8f, 1135.8f)
ARQ_EXPORT(c, Atanh, Atanh<F32>, Atanh<F32>, Atanh<F32>, 489.36f, 489.36f, 489.36f)
ARQ_EXPORT(z, Atanh, Atanh<F64>, Atanh<F64>, Atanh<F64>, 451.96f, 451.96f, 451.96f)

}  // namespace vecmath
