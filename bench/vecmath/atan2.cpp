/*
 * Times the two-argument arctangent, and its variant in units of pi, for float and double at three
 * levels of accuracy each. The peers are grouped by accuracy in four constants, which both
 * benchmarks share. Both arguments run from -9 to 8, so that all four quadrants occur.
 */
#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

LIBMVEC2(atan2)

// The C library's function and SLEEF's u35 stand beside LA and EP, SLEEF's u10 beside HA.
namespace {
// A function accurate to about 1 ULP, against 3.5 ULP for u35. It stands alone beside HA, because
// a less accurate peer would win by doing less.
const bench::VectorPeer2<float> accurateFloat = {"SLEEF u10", SLEEF(s, atan2f, _u10)};
const bench::VectorPeer2<double> accurateDouble = {"SLEEF u10", SLEEF(d, atan2d, _u10)};
const std::vector<bench::VectorPeer2<float>> fastFloat = {{"libmvec", MVEC_s(vv_atan2f)},
                                                          {"SLEEF u35", SLEEF(s, atan2f, _u35)}};
const std::vector<bench::VectorPeer2<double>> fastDouble = {{"libmvec", MVEC_d(vv_atan2)},
                                                            {"SLEEF u35", SLEEF(d, atan2d, _u35)}};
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
  // The peers' results are larger by a factor of pi, so only the times can be compared, not the
  // values. A user of these peers would have to add a division.
  bench::compareVectors("float HA", _arqsAtan2pi, {-9, 8}, {-9, 8}, {accurateFloat});
  bench::compareVectors("float LA", _arqsAtan2pi_21, {-9, 8}, {-9, 8}, fastFloat);
  bench::compareVectors("float EP", _arqsAtan2pi_11, {-9, 8}, {-9, 8}, fastFloat);
  bench::compareVectors("double HA", _arqdAtan2pi, {-9, 8}, {-9, 8}, {accurateDouble});
  bench::compareVectors("double LA", _arqdAtan2pi_50, {-9, 8}, {-9, 8}, fastDouble);
  bench::compareVectors("double EP", _arqdAtan2pi_26, {-9, 8}, {-9, 8}, fastDouble);
}
