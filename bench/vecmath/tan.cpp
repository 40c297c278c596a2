/*
 * Times the tangent from -100 to 100, some 64 periods. SLEEF's u10 stands beside HA, libmvec and
 * SLEEF's u35 beside the lower accuracies, of which float has only LA here.
 */
#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

LIBMVEC(tan)

BENCH(Tan) {
  bench::compareVectors("float HA", _arqsTan, -100, 100, {{"SLEEF u10", SLEEF(s, tanf, _u10)}});
  bench::compareVectors("float LA", _arqsTan_21, -100, 100,
                        {{"libmvec", MVEC_s(v_tanf)}, {"SLEEF u35", SLEEF(s, tanf, _u35)}});
  bench::compareVectors("double HA", _arqdTan, -100, 100, {{"SLEEF u10", SLEEF(d, tand, _u10)}});
  bench::compareVectors("double LA", _arqdTan_50, -100, 100,
                        {{"libmvec", MVEC_d(v_tan)}, {"SLEEF u35", SLEEF(d, tand, _u35)}});
  bench::compareVectors("double EP", _arqdTan_26, -100, 100,
                        {{"libmvec", MVEC_d(v_tan)}, {"SLEEF u35", SLEEF(d, tand, _u35)}});
}
