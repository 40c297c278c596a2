#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

#define LIBMVEC(function)                           \
  extern "C" __m128 _ZGVbN4v_##function##f(__m128); \
  extern "C" __m128d _ZGVbN2v_##function(__m128d);
LIBMVEC(exp)
LIBMVEC(exp2)
LIBMVEC(exp10)
LIBMVEC(expm1)
LIBMVEC(log)
LIBMVEC(log10)
LIBMVEC(log2)
LIBMVEC(log1p)

// The kernels of a dispatch table, each once.
template <class T>
static void compareSlots(const std::string& type, void (**table)(int, const T*, T*), T low, T high,
                         const std::vector<std::type_identity_t<bench::VectorPeer<T>>>& peers) {
  if (table[0] != table[1]) bench::compareVectors(type + " LA", table[0], low, high, peers);
  bench::compareVectors(type + " HA", table[1], low, high, peers);
  if (table[2] != table[0]) bench::compareVectors(type + " EP", table[2], low, high, peers);
}

BENCH(Exp) {
  compareSlots<float>("float", zyn_arq_kernel_sExp_ttab, -20, 20,
                      {{"libmvec", _ZGVbN4v_expf}, {"SLEEF", SLEEF(expf4_u10sse4)}});
  compareSlots<double>("double", zyn_arq_kernel_dExp_ttab, -20, 20,
                       {{"libmvec", _ZGVbN2v_exp}, {"SLEEF", SLEEF(expd2_u10sse4)}});
}
BENCH(Exp2) {
  compareSlots<float>("float", zyn_arq_kernel_sExp2_ttab, -20, 20,
                      {{"libmvec", _ZGVbN4v_exp2f}, {"SLEEF", SLEEF(exp2f4_u35sse4)}});
  compareSlots<double>("double", zyn_arq_kernel_dExp2_ttab, -20, 20,
                       {{"libmvec", _ZGVbN2v_exp2}, {"SLEEF", SLEEF(exp2d2_u35sse4)}});
}
BENCH(Exp10) {
  compareSlots<float>("float", zyn_arq_kernel_sExp10_ttab, -20, 20,
                      {{"libmvec", _ZGVbN4v_exp10f}, {"SLEEF", SLEEF(exp10f4_u35sse4)}});
  compareSlots<double>("double", zyn_arq_kernel_dExp10_ttab, -20, 20,
                       {{"libmvec", _ZGVbN2v_exp10}, {"SLEEF", SLEEF(exp10d2_u35sse4)}});
}
