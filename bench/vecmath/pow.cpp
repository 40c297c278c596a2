#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

extern "C" {
__m128 _ZGVbN4vv_powf(__m128, __m128);
__m128d _ZGVbN2vv_pow(__m128d, __m128d);
}

static const std::vector<bench::VectorPeer2<float>> floatPeers = {{"libmvec", _ZGVbN4vv_powf},
                                                                  {"SLEEF", SLEEF(powf4_u10sse4)}};
static const std::vector<bench::VectorPeer2<double>> doublePeers = {{"libmvec", _ZGVbN2vv_pow},
                                                                    {"SLEEF", SLEEF(powd2_u10sse4)}};

BENCH(Pow) {
  bench::compareVectors("float HA", _arqsPow, {0.1f, 10}, {-20, 20}, floatPeers);
  bench::compareVectors("float LA", _arqsPow_21, {0.1f, 10}, {-20, 20}, floatPeers);
  bench::compareVectors("float EP", _arqsPow_11, {0.1f, 10}, {-20, 20}, floatPeers);
  bench::compareVectors("double HA", _arqdPow, {0.1, 10}, {-20, 20}, doublePeers);
  bench::compareVectors("double LA", _arqdPow_50, {0.1, 10}, {-20, 20}, doublePeers);
  bench::compareVectors("double EP", _arqdPow_26, {0.1, 10}, {-20, 20}, doublePeers);
}

// One exponent for a whole vector; the peers have no such form and get it in every lane.
template <class T, class V>
static void comparePowx(const char* what, void (*ours)(int, const T*, T, T*), const V& peers) {
  static constexpr T exponent = T(2.3);
  static void (*function)(int, const T*, T, T*);
  function = ours;
  bench::compareVectors<T>(
      what, [](int n, const T* a, const T*, T* r) { function(n, a, exponent, r); }, {T(0.1), 10},
      {exponent, exponent}, peers);
}
BENCH(Powx) {
  comparePowx("float HA", _arqsPowx, floatPeers);
  comparePowx("float LA", _arqsPowx_21, floatPeers);
  comparePowx("float EP", _arqsPowx_11, floatPeers);
  comparePowx("double HA", _arqdPowx, doublePeers);
  comparePowx("double LA", _arqdPowx_50, doublePeers);
  comparePowx("double EP", _arqdPowx_26, doublePeers);
}
