/*
 * Times the three float exponentials against four-lane peer functions, on arrays of 16, 1024 and a
 * million arguments between -20 and 20.
 */
#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

extern "C" __m128 _ZGVbN4v_expf(__m128);

BENCH(Exp) {
  const std::vector<bench::VectorPeer<float>> peers = {{"libmvec", _ZGVbN4v_expf},
                                                       {"SLEEF", SLEEF(expf4_u10sse4)}};
  bench::compareVectors("float HA", _arqsExp, -20, 20, peers);
  bench::compareVectors("float LA", _arqsExp_21, -20, 20, peers);
  bench::compareVectors("float EP", _arqsExp_11, -20, 20, peers);
}
