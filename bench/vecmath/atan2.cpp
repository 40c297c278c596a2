#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

extern "C" __m128 _ZGVbN4vv_atan2f(__m128, __m128);
extern "C" __m128d _ZGVbN2vv_atan2(__m128d, __m128d);

// The C library's function and SLEEF's u35 stand beside LA and EP, SLEEF's u10 beside HA.
namespace {
const bench::VectorPeer2<float> accurateFloat = {"SLEEF u10", SLEEF(atan2f4_u10sse4)};
const bench::VectorPeer2<double> accurateDouble = {"SLEEF u10", SLEEF(atan2d2_u10sse4)};
const std::vector<bench::VectorPeer2<float>> fastFloat = {{"libmvec", _ZGVbN4vv_atan2f},
                                                          {"SLEEF u35", SLEEF(atan2f4_u35sse4)}};
const std::vector<bench::VectorPeer2<double>> fastDouble = {{"libmvec", _ZGVbN2vv_atan2},
                                                            {"SLEEF u35", SLEEF(atan2d2_u35sse4)}};
}  // namespace

BENCH(Atan2) {
  bench::compareVectors("float HA", _arqsAtan2, {-9, 8}, {-9, 8}, {accurateFloat});
  bench::compareVectors("float LA", _arqsAtan2_21, {-9, 8}, {-9, 8}, fastFloat);
  bench::compareVectors("float EP", _arqsAtan2_11, {-9, 8}, {-9, 8}, fastFloat);
  bench::compareVectors("double HA", _arqdAtan2, {-9, 8}, {-9, 8}, {accurateDouble});
  bench::compareVectors("double LA", _arqdAtan2_50, {-9, 8}, {-9, 8}, fastDouble);
  bench::compareVectors("double EP", _arqdAtan2_26, {-9, 8}, {-9, 8}, fastDouble);
}
// The peers have no function of this unit: theirs gives radians.
BENCH(Atan2pi) {
  bench::compareVectors("float HA", _arqsAtan2pi, {-9, 8}, {-9, 8}, {accurateFloat});
  bench::compareVectors("float LA", _arqsAtan2pi_21, {-9, 8}, {-9, 8}, fastFloat);
  bench::compareVectors("float EP", _arqsAtan2pi_11, {-9, 8}, {-9, 8}, fastFloat);
  bench::compareVectors("double HA", _arqdAtan2pi, {-9, 8}, {-9, 8}, {accurateDouble});
  bench::compareVectors("double LA", _arqdAtan2pi_50, {-9, 8}, {-9, 8}, fastDouble);
  bench::compareVectors("double EP", _arqdAtan2pi_26, {-9, 8}, {-9, 8}, fastDouble);
}
