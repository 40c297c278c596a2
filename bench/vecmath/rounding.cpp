// Functions with one kernel for all accuracies.
#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

#define COMPARE(function, sleefFloat, sleefDouble)                                       \
  BENCH(function) {                                                                      \
    bench::compareVectors("float", _arqs##function, -50, 50, {{"SLEEF", sleefFloat}});   \
    bench::compareVectors("double", _arqd##function, -50, 50, {{"SLEEF", sleefDouble}}); \
  }
#define ALONE(function)                                            \
  BENCH(function) {                                                \
    bench::compareVectors("float", _arqs##function, 1, 1000, {});  \
    bench::compareVectors("double", _arqd##function, 1, 1000, {}); \
  }

COMPARE(Ceil, SLEEF(ceilf4_sse4), SLEEF(ceild2_sse4))
COMPARE(Floor, SLEEF(floorf4_sse4), SLEEF(floord2_sse4))
COMPARE(Trunc, SLEEF(truncf4_sse4), SLEEF(truncd2_sse4))
COMPARE(Rint, SLEEF(rintf4_sse4), SLEEF(rintd2_sse4))
COMPARE(NearbyInt, SLEEF(rintf4_sse4), SLEEF(rintd2_sse4))
COMPARE(Round, SLEEF(roundf4_sse4), SLEEF(roundd2_sse4))
COMPARE(Frac, SLEEF_THEN(truncf4_sse4, x - y), SLEEF_THEN(truncd2_sse4, x - y))
COMPARE(Abs, SLEEF(fabsf4_sse4), SLEEF(fabsd2_sse4))
ALONE(Sqr)
ALONE(Logb)
