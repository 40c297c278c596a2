#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

extern "C" __m128 _ZGVbN4v_tanf(__m128);
extern "C" __m128d _ZGVbN2v_tan(__m128d);

BENCH(Tan) {
  bench::compareVectors("float HA", _arqsTan, -100, 100, {{"SLEEF u10", SLEEF(tanf4_u10sse4)}});
  bench::compareVectors("float LA", _arqsTan_21, -100, 100,
                        {{"libmvec", _ZGVbN4v_tanf}, {"SLEEF u35", SLEEF(tanf4_u35sse4)}});
  bench::compareVectors("double HA", _arqdTan, -100, 100, {{"SLEEF u10", SLEEF(tand2_u10sse4)}});
  bench::compareVectors("double LA", _arqdTan_50, -100, 100,
                        {{"libmvec", _ZGVbN2v_tan}, {"SLEEF u35", SLEEF(tand2_u35sse4)}});
  bench::compareVectors("double EP", _arqdTan_26, -100, 100,
                        {{"libmvec", _ZGVbN2v_tan}, {"SLEEF u35", SLEEF(tand2_u35sse4)}});
}
