#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

extern "C" __m128 _ZGVbN4v_cosf(__m128);
extern "C" __m128d _ZGVbN2v_cos(__m128d);

BENCH(Cos) {
  bench::compareVectors("float HA", _arqsCos, -100, 100, {{"SLEEF u10", SLEEF(cosf4_u10sse4)}});
  bench::compareVectors("float LA", _arqsCos_21, -100, 100,
                        {{"libmvec", _ZGVbN4v_cosf}, {"SLEEF u35", SLEEF(cosf4_u35sse4)}});
  bench::compareVectors("float EP", _arqsCos_11, -30, 30, {{"SLEEF fast", SLEEF(fastcosf4_u3500sse4)}});
  bench::compareVectors("double HA", _arqdCos, -100, 100, {{"SLEEF u10", SLEEF(cosd2_u10sse4)}});
  bench::compareVectors("double LA", _arqdCos_50, -100, 100,
                        {{"libmvec", _ZGVbN2v_cos}, {"SLEEF u35", SLEEF(cosd2_u35sse4)}});
  bench::compareVectors("double EP", _arqdCos_26, -100, 100,
                        {{"libmvec", _ZGVbN2v_cos}, {"SLEEF u35", SLEEF(cosd2_u35sse4)}});
}
