// Functions with one kernel for all accuracies.
#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

// Peers arrive as whole expressions, because not all share our name: NearbyInt meets rint, and
// Frac meets x - trunc(x), which turns -2.75 into -0.75.
#define COMPARE(function, sleefFloat, sleefDouble)                                       \
  BENCH(function) {                                                                      \
    bench::compareVectors("float", _arqs##function, -50, 50, {{"SLEEF", sleefFloat}});   \
    bench::compareVectors("double", _arqd##function, -50, 50, {{"SLEEF", sleefDouble}}); \
  }
// An empty list: our time stands alone. Arguments from 1 on keep Logb away from zero.
#define ALONE(function)                                            \
  BENCH(function) {                                                \
    bench::compareVectors("float", _arqs##function, 1, 1000, {});  \
    bench::compareVectors("double", _arqd##function, 1, 1000, {}); \
  }

// Both signs matter here: -2.5 goes to -2 by ceil, trunc and rint, but to -3 by floor and round.
COMPARE(Ceil, SLEEF(s, ceilf, _), SLEEF(d, ceild, _))
COMPARE(Floor, SLEEF(s, floorf, _), SLEEF(d, floord, _))
COMPARE(Trunc, SLEEF(s, truncf, _), SLEEF(d, truncd, _))
COMPARE(Rint, SLEEF(s, rintf, _), SLEEF(d, rintd, _))
COMPARE(NearbyInt, SLEEF(s, rintf, _), SLEEF(d, rintd, _))
COMPARE(Round, SLEEF(s, roundf, _), SLEEF(d, roundd, _))
COMPARE(Frac, SLEEF_THEN(s, truncf, _, x - y), SLEEF_THEN(d, truncd, _, x - y))
COMPARE(Abs, SLEEF(s, fabsf, _), SLEEF(d, fabsd, _))
ALONE(Sqr)
ALONE(Logb)
