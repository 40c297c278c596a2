#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

LIBMVEC(exp)
LIBMVEC(exp2)
LIBMVEC(exp10)
LIBMVEC(expm1)
LIBMVEC(log)
LIBMVEC(log10)
LIBMVEC(log2)
LIBMVEC(log1p)

BENCH(Exp) {
  bench::compareSlots<float>("float", zyn_arq_kernel_sExp_ttab, -20, 20,
                             {{"libmvec", _ZGVbN4v_expf}, {"SLEEF", SLEEF(expf4_u10sse4)}});
  bench::compareSlots<double>("double", zyn_arq_kernel_dExp_ttab, -20, 20,
                              {{"libmvec", _ZGVbN2v_exp}, {"SLEEF", SLEEF(expd2_u10sse4)}});
}
BENCH(Exp2) {
  bench::compareSlots<float>("float", zyn_arq_kernel_sExp2_ttab, -20, 20,
                             {{"libmvec", _ZGVbN4v_exp2f}, {"SLEEF", SLEEF(exp2f4_u35sse4)}});
  bench::compareSlots<double>("double", zyn_arq_kernel_dExp2_ttab, -20, 20,
                              {{"libmvec", _ZGVbN2v_exp2}, {"SLEEF", SLEEF(exp2d2_u35sse4)}});
}
BENCH(Exp10) {
  bench::compareSlots<float>("float", zyn_arq_kernel_sExp10_ttab, -20, 20,
                             {{"libmvec", _ZGVbN4v_exp10f}, {"SLEEF", SLEEF(exp10f4_u35sse4)}});
  bench::compareSlots<double>("double", zyn_arq_kernel_dExp10_ttab, -20, 20,
                              {{"libmvec", _ZGVbN2v_exp10}, {"SLEEF", SLEEF(exp10d2_u35sse4)}});
}
BENCH(Expm1) {
  bench::compareSlots<float>("float", zyn_arq_kernel_sExpm1_ttab, -2, 2,
                             {{"libmvec", _ZGVbN4v_expm1f}, {"SLEEF", SLEEF(expm1f4_u10sse4)}});
  bench::compareSlots<double>("double", zyn_arq_kernel_dExpm1_ttab, -2, 2,
                              {{"libmvec", _ZGVbN2v_expm1}, {"SLEEF", SLEEF(expm1d2_u10sse4)}});
}
BENCH(Ln) {
  bench::compareSlots<float>("float", zyn_arq_kernel_sLn_ttab, 0.1f, 100,
                             {{"libmvec", _ZGVbN4v_logf}, {"SLEEF", SLEEF(logf4_u35sse4)}});
  bench::compareSlots<double>("double", zyn_arq_kernel_dLn_ttab, 0.1, 100,
                              {{"libmvec", _ZGVbN2v_log}, {"SLEEF", SLEEF(logd2_u35sse4)}});
}
BENCH(Log10) {
  bench::compareSlots<float>("float", zyn_arq_kernel_sLog10_ttab, 0.1f, 100,
                             {{"libmvec", _ZGVbN4v_log10f}, {"SLEEF", SLEEF(log10f4_u10sse4)}});
  bench::compareSlots<double>("double", zyn_arq_kernel_dLog10_ttab, 0.1, 100,
                              {{"libmvec", _ZGVbN2v_log10}, {"SLEEF", SLEEF(log10d2_u10sse4)}});
}
BENCH(Log2) {
  bench::compareSlots<float>("float", zyn_arq_kernel_sLog2_ttab, 0.1f, 100,
                             {{"libmvec", _ZGVbN4v_log2f}, {"SLEEF", SLEEF(log2f4_u35sse4)}});
  bench::compareSlots<double>("double", zyn_arq_kernel_dLog2_ttab, 0.1, 100,
                              {{"libmvec", _ZGVbN2v_log2}, {"SLEEF", SLEEF(log2d2_u35sse4)}});
}
BENCH(Log1p) {
  bench::compareSlots<float>("float", zyn_arq_kernel_sLog1p_ttab, -0.9f, 10,
                             {{"libmvec", _ZGVbN4v_log1pf}, {"SLEEF", SLEEF(log1pf4_u10sse4)}});
  bench::compareSlots<double>("double", zyn_arq_kernel_dLog1p_ttab, -0.9, 10,
                              {{"libmvec", _ZGVbN2v_log1p}, {"SLEEF", SLEEF(log1pd2_u10sse4)}});
}
