// Functions of half turns and of degrees against those of radians, whose users multiply first
#include <cmath>

#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

// Only the functions of radians are declared, as OF builds the peers from them: it multiplies x by
// unit inside the timed call, so Sind at 90 meets sin(90 * M_PI / 180). The unit is cast to the
// type of x[0] * 1, which keeps a vector of floats in float arithmetic. SLEEF_OF has to be null
// itself where SLEEF is missing: a lambda around a null function would not be null, and
// installed() would list it as a peer.
LIBMVEC(sin)
LIBMVEC(cos)
LIBMVEC(tan)

#define OF(unit, function) [](auto x) { return decltype(x)(function(x * decltype(x[0] * 1)(unit))); }
#if __has_include(<sleef.h>)
#define SLEEF_OF(unit, type, name, accuracy) OF(unit, SLEEF_##type(name, accuracy))
#else
#define SLEEF_OF(unit, type, name, accuracy) nullptr
#endif

#define COMPARE(name, function, unit, high)                                                                \
  BENCH(name) {                                                                                            \
    bench::compareSlots<float>(                                                                            \
        "float", zyn_arq_kernel_s##name##_ttab, -high, high,                                               \
        {{"libmvec", OF(unit, MVEC_s(v_##function##f))}, {"SLEEF", SLEEF_OF(unit, s, function##f, _u35)}}, \
        {{"SLEEF, 1 ulp", SLEEF_OF(unit, s, function##f, _u10)}});                                         \
    bench::compareSlots<double>(                                                                           \
        "double", zyn_arq_kernel_d##name##_ttab, -high, high,                                              \
        {{"libmvec", OF(unit, MVEC_d(v_##function))}, {"SLEEF", SLEEF_OF(unit, d, function##d, _u35)}},    \
        {{"SLEEF, 1 ulp", SLEEF_OF(unit, d, function##d, _u10)}});                                         \
  }

COMPARE(Sinpi, sin, M_PI, 30)
COMPARE(Cospi, cos, M_PI, 30)
COMPARE(Tanpi, tan, M_PI, 30)
COMPARE(Sind, sin, M_PI / 180, 1000)
COMPARE(Cosd, cos, M_PI / 180, 1000)
COMPARE(Tand, tan, M_PI / 180, 1000)
