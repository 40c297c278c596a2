/*
 * Times the sine, with SLEEF's form chosen to suit each accuracy and libmvec beside float LA and
 * double LA and EP.
 */
#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

LIBMVEC(sin)

BENCH(Sin) {
  bench::compareVectors("float HA", _arqsSin, -100, 100, {{"SLEEF u10", SLEEF(s, sinf, _u10)}});
  bench::compareVectors("float LA", _arqsSin_21, -100, 100,
                        {{"libmvec", MVEC_s(v_sinf)}, {"SLEEF u35", SLEEF(s, sinf, _u35)}});
  // SLEEF bounds the error of its fast sine only within -30 to 30, so both sides get that range.
  bench::compareVectors("float EP", _arqsSin_11, -30, 30, {{"SLEEF fast", SLEEF(s, fastsinf, _u3500)}});
  bench::compareVectors("double HA", _arqdSin, -100, 100, {{"SLEEF u10", SLEEF(d, sind, _u10)}});
  bench::compareVectors("double LA", _arqdSin_50, -100, 100,
                        {{"libmvec", MVEC_d(v_sin)}, {"SLEEF u35", SLEEF(d, sind, _u35)}});
  bench::compareVectors("double EP", _arqdSin_26, -100, 100,
                        {{"libmvec", MVEC_d(v_sin)}, {"SLEEF u35", SLEEF(d, sind, _u35)}});
}
