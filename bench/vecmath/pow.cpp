/*
 * Times powers with an exponent for each element (Pow) and with one for the whole array (Powx).
 * Both go through the two-array compareVectors and share the peer lists below.
 */
#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

LIBMVEC2(pow)

static const std::vector<bench::VectorPeer2<float>> floatPeers = {{"libmvec", MVEC_s(vv_powf)},
                                                                  {"SLEEF", SLEEF(s, powf, _u10)}};
static const std::vector<bench::VectorPeer2<double>> doublePeers = {{"libmvec", MVEC_d(vv_pow)},
                                                                    {"SLEEF", SLEEF(d, powd, _u10)}};

BENCH(Pow) {
  // Bases stay positive, as a negative one has no real power for most exponents. The extremes,
  // 10^20 and 0.1^-20, still fit a float.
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
  // compareVectors takes a plain function pointer, to which only a lambda without captures
  // converts. So ours reaches it through a static, which the three accuracies of a type share and
  // each call sets anew.
  static constexpr T exponent = T(2.3);
  static void (*function)(int, const T*, T, T*);
  function = ours;
  // A range with equal ends fills the peers' second array with 2.3; our side ignores that array.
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
