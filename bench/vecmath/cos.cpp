/*
 * Times the cosine for float and double at three levels of accuracy, each beside peers of similar
 * accuracy. Most ranges reach from -100 to 100, about 16 turns to each side.
 */
#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

LIBMVEC(cos)

BENCH(Cos) {
  bench::compareVectors("float HA", _arqsCos, -100, 100, {{"SLEEF u10", SLEEF(s, cosf, _u10)}});
  bench::compareVectors("float LA", _arqsCos_21, -100, 100,
                        {{"libmvec", MVEC_s(v_cosf)}, {"SLEEF u35", SLEEF(s, cosf, _u35)}});
  // The bound of SLEEF's fast function holds only up to 30 in size, so both sides get this
  // narrower range.
  bench::compareVectors("float EP", _arqsCos_11, -30, 30, {{"SLEEF fast", SLEEF(s, fastcosf, _u3500)}});
  bench::compareVectors("double HA", _arqdCos, -100, 100, {{"SLEEF u10", SLEEF(d, cosd, _u10)}});
  bench::compareVectors("double LA", _arqdCos_50, -100, 100,
                        {{"libmvec", MVEC_d(v_cos)}, {"SLEEF u35", SLEEF(d, cosd, _u35)}});
  bench::compareVectors("double EP", _arqdCos_26, -100, 100,
                        {{"libmvec", MVEC_d(v_cos)}, {"SLEEF u35", SLEEF(d, cosd, _u35)}});
}
