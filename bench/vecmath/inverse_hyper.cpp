/*
 * Times the inverse trigonometric, hyperbolic and inverse hyperbolic kernels. One COMPARE line
 * declares libmvec's two functions and defines a benchmark that runs the float table, then the
 * double one.
 */
#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

// HA against SLEEF's most accurate form, the others against the quickest
#define COMPARE(name, function, quick, low, high)                                           \
  LIBMVEC(function)                                                                         \
  BENCH(name) {                                                                             \
    bench::compareSlots<float>(                                                             \
        "float", zyn_arq_kernel_s##name##_ttab, low, high,                                  \
        {{"libmvec", MVEC_s(v_##function##f)}, {"SLEEF", SLEEF(s, function##f, _##quick)}}, \
        {{"SLEEF, 1 ulp", SLEEF(s, function##f, _u10)}});                                   \
    bench::compareSlots<double>(                                                            \
        "double", zyn_arq_kernel_d##name##_ttab, low, high,                                 \
        {{"libmvec", MVEC_d(v_##function)}, {"SLEEF", SLEEF(d, function##d, _##quick)}},    \
        {{"SLEEF, 1 ulp", SLEEF(d, function##d, _u10)}});                                   \
  }

// The ranges stay within each domain: acosh starts at 1, and atanh stops short of its poles at -1
// and 1. The third argument picks SLEEF's form for LA and EP; where it is u10, HA meets that same
// function.
COMPARE(Acos, acos, u35, -1, 1)
COMPARE(Asin, asin, u35, -1, 1)
COMPARE(Atan, atan, u35, -10, 10)
COMPARE(Cosh, cosh, u35, -20, 20)
COMPARE(Sinh, sinh, u35, -20, 20)
COMPARE(Tanh, tanh, u35, -5, 5)
COMPARE(Acosh, acosh, u10, 1, 100)
COMPARE(Asinh, asinh, u10, -20, 20)
COMPARE(Atanh, atanh, u10, -0.99f, 0.99f)
