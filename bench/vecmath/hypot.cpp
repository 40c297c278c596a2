/*
 * Times the hypotenuse in both precisions and three accuracies. Both arguments have the same
 * range, but compareVectors orders them by different primes, so y does not simply repeat x: with n
 * = 16, element 1 is 6.9375 in x and 0.5625 in y.
 */
#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

LIBMVEC2(hypot)

// The C library's functions err by 1.3 (float) and 1.9 units in the last place: they stand beside LA and EP.
BENCH(Hypot) {
  // Named objects, since LA and EP share them; HA meets SLEEF's u05 alone.
  const bench::VectorPeer2<float> mvecFloat = {"libmvec", MVEC_s(vv_hypotf)};
  const bench::VectorPeer2<double> mvecDouble = {"libmvec", MVEC_d(vv_hypot)};
  bench::compareVectors("float HA", _arqsHypot, {-9, 8}, {-9, 8}, {{"SLEEF u05", SLEEF(s, hypotf, _u05)}});
  bench::compareVectors("float LA", _arqsHypot_21, {-9, 8}, {-9, 8},
                        {mvecFloat, {"SLEEF u35", SLEEF(s, hypotf, _u35)}});
  bench::compareVectors("float EP", _arqsHypot_11, {-9, 8}, {-9, 8},
                        {mvecFloat, {"SLEEF u35", SLEEF(s, hypotf, _u35)}});
  bench::compareVectors("double HA", _arqdHypot, {-9, 8}, {-9, 8}, {{"SLEEF u05", SLEEF(d, hypotd, _u05)}});
  bench::compareVectors("double LA", _arqdHypot_50, {-9, 8}, {-9, 8},
                        {mvecDouble, {"SLEEF u35", SLEEF(d, hypotd, _u35)}});
  bench::compareVectors("double EP", _arqdHypot_26, {-9, 8}, {-9, 8},
                        {mvecDouble, {"SLEEF u35", SLEEF(d, hypotd, _u35)}});
}
