#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

extern "C" __m128 _ZGVbN4v_sinf(__m128);
extern "C" __m128d _ZGVbN2v_sin(__m128d);

BENCH(Sin) {
  bench::compareVectors("float HA", _arqsSin, -100, 100, {{"SLEEF u10", SLEEF(sinf4_u10sse4)}});
  bench::compareVectors("float LA", _arqsSin_21, -100, 100,
                        {{"libmvec", _ZGVbN4v_sinf}, {"SLEEF u35", SLEEF(sinf4_u35sse4)}});
  bench::compareVectors("float EP", _arqsSin_11, -30, 30, {{"SLEEF fast", SLEEF(fastsinf4_u3500sse4)}});
  bench::compareVectors("double HA", _arqdSin, -100, 100, {{"SLEEF u10", SLEEF(sind2_u10sse4)}});
  bench::compareVectors("double LA", _arqdSin_50, -100, 100,
                        {{"libmvec", _ZGVbN2v_sin}, {"SLEEF u35", SLEEF(sind2_u35sse4)}});
  bench::compareVectors("double EP", _arqdSin_26, -100, 100,
                        {{"libmvec", _ZGVbN2v_sin}, {"SLEEF u35", SLEEF(sind2_u35sse4)}});
}
