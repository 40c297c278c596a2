/*
 * Times the exponential and logarithm kernels in both precisions against libmvec and SLEEF. Each
 * benchmark hands a dispatch table to compareSlots, which reads slot 0 as LA, slot 1 as HA and
 * slot 2 as EP; it skips LA where that is the HA kernel, and EP where that is the LA kernel. No
 * separate list of accurate peers is passed, so the same two peers stand beside every accuracy.
 */
#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

// The names are pasted together for the vector width: at 16 bytes, exp declares _ZGVbN4v_expf and
// _ZGVbN2v_exp. The declarations must come before the benchmarks that take these addresses.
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
                             {{"libmvec", MVEC_s(v_expf)}, {"SLEEF", SLEEF(s, expf, _u10)}});
  bench::compareSlots<double>("double", zyn_arq_kernel_dExp_ttab, -20, 20,
                              {{"libmvec", MVEC_d(v_exp)}, {"SLEEF", SLEEF(d, expd, _u10)}});
}
BENCH(Exp2) {
  bench::compareSlots<float>("float", zyn_arq_kernel_sExp2_ttab, -20, 20,
                             {{"libmvec", MVEC_s(v_exp2f)}, {"SLEEF", SLEEF(s, exp2f, _u35)}});
  bench::compareSlots<double>("double", zyn_arq_kernel_dExp2_ttab, -20, 20,
                              {{"libmvec", MVEC_d(v_exp2)}, {"SLEEF", SLEEF(d, exp2d, _u35)}});
}
BENCH(Exp10) {
  bench::compareSlots<float>("float", zyn_arq_kernel_sExp10_ttab, -20, 20,
                             {{"libmvec", MVEC_s(v_exp10f)}, {"SLEEF", SLEEF(s, exp10f, _u35)}});
  bench::compareSlots<double>("double", zyn_arq_kernel_dExp10_ttab, -20, 20,
                              {{"libmvec", MVEC_d(v_exp10)}, {"SLEEF", SLEEF(d, exp10d, _u35)}});
}
// Close to zero exp(x) - 1 would lose its digits to cancellation; the narrow range keeps the
// arguments around that region.
BENCH(Expm1) {
  bench::compareSlots<float>("float", zyn_arq_kernel_sExpm1_ttab, -2, 2,
                             {{"libmvec", MVEC_s(v_expm1f)}, {"SLEEF", SLEEF(s, expm1f, _u10)}});
  bench::compareSlots<double>("double", zyn_arq_kernel_dExpm1_ttab, -2, 2,
                              {{"libmvec", MVEC_d(v_expm1)}, {"SLEEF", SLEEF(d, expm1d, _u10)}});
}
// Logarithms have a pole at 0 and no real value below it, so the range starts at 0.1.
BENCH(Ln) {
  bench::compareSlots<float>("float", zyn_arq_kernel_sLn_ttab, 0.1f, 100,
                             {{"libmvec", MVEC_s(v_logf)}, {"SLEEF", SLEEF(s, logf, _u35)}});
  bench::compareSlots<double>("double", zyn_arq_kernel_dLn_ttab, 0.1, 100,
                              {{"libmvec", MVEC_d(v_log)}, {"SLEEF", SLEEF(d, logd, _u35)}});
}
BENCH(Log10) {
  bench::compareSlots<float>("float", zyn_arq_kernel_sLog10_ttab, 0.1f, 100,
                             {{"libmvec", MVEC_s(v_log10f)}, {"SLEEF", SLEEF(s, log10f, _u10)}});
  bench::compareSlots<double>("double", zyn_arq_kernel_dLog10_ttab, 0.1, 100,
                              {{"libmvec", MVEC_d(v_log10)}, {"SLEEF", SLEEF(d, log10d, _u10)}});
}
BENCH(Log2) {
  bench::compareSlots<float>("float", zyn_arq_kernel_sLog2_ttab, 0.1f, 100,
                             {{"libmvec", MVEC_s(v_log2f)}, {"SLEEF", SLEEF(s, log2f, _u35)}});
  bench::compareSlots<double>("double", zyn_arq_kernel_dLog2_ttab, 0.1, 100,
                              {{"libmvec", MVEC_d(v_log2)}, {"SLEEF", SLEEF(d, log2d, _u35)}});
}
// Here the pole lies at -1, hence a start at -0.9.
BENCH(Log1p) {
  bench::compareSlots<float>("float", zyn_arq_kernel_sLog1p_ttab, -0.9f, 10,
                             {{"libmvec", MVEC_s(v_log1pf)}, {"SLEEF", SLEEF(s, log1pf, _u10)}});
  bench::compareSlots<double>("double", zyn_arq_kernel_dLog1p_ttab, -0.9, 10,
                              {{"libmvec", MVEC_d(v_log1p)}, {"SLEEF", SLEEF(d, log1pd, _u10)}});
}
