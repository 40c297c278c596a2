#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

extern "C" __m128 _ZGVbN4vv_hypotf(__m128, __m128);
extern "C" __m128d _ZGVbN2vv_hypot(__m128d, __m128d);

// The C library's functions err by 1.3 (float) and 1.9 units in the last place: they stand beside LA and EP.
BENCH(Hypot) {
  const bench::VectorPeer2<float> mvecFloat = {"libmvec", _ZGVbN4vv_hypotf};
  const bench::VectorPeer2<double> mvecDouble = {"libmvec", _ZGVbN2vv_hypot};
  bench::compareVectors("float HA", _arqsHypot, {-9, 8}, {-9, 8}, {{"SLEEF u05", SLEEF(hypotf4_u05sse4)}});
  bench::compareVectors("float LA", _arqsHypot_21, {-9, 8}, {-9, 8},
                        {mvecFloat, {"SLEEF u35", SLEEF(hypotf4_u35sse4)}});
  bench::compareVectors("float EP", _arqsHypot_11, {-9, 8}, {-9, 8},
                        {mvecFloat, {"SLEEF u35", SLEEF(hypotf4_u35sse4)}});
  bench::compareVectors("double HA", _arqdHypot, {-9, 8}, {-9, 8}, {{"SLEEF u05", SLEEF(hypotd2_u05sse4)}});
  bench::compareVectors("double LA", _arqdHypot_50, {-9, 8}, {-9, 8},
                        {mvecDouble, {"SLEEF u35", SLEEF(hypotd2_u35sse4)}});
  bench::compareVectors("double EP", _arqdHypot_26, {-9, 8}, {-9, 8},
                        {mvecDouble, {"SLEEF u35", SLEEF(hypotd2_u35sse4)}});
}
