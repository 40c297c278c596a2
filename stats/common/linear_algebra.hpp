// The core library's linear algebra by element type. Every argument goes by address; matrices lie by
// columns. All may be called from within threads.
#pragma once
#include "common/core_library.hpp"

namespace stats {

template <class T>
struct LinearAlgebra;
template <>
struct LinearAlgebra<double> {
  static constexpr auto& gemm = core::zyn_blas_xdgemm;
  static constexpr auto& syrk = core::zyn_blas_xdsyrk;
  static constexpr auto& syev = core::zyn_lapack_dsyev;
  static constexpr auto& potrf = core::zyn_lapack_dpotrf;
  static constexpr auto& potri = core::zyn_lapack_dpotri;
  static constexpr auto& spevd = core::zyn_lapack_dspevd;
  static constexpr auto& trtri = core::zyn_lapack_dtrtri;
  static constexpr auto& trmm = core::zyn_blas_dtrmm;
  static constexpr auto& gemv = core::zyn_blas_dgemv;
};
template <>
struct LinearAlgebra<float> {
  static constexpr auto& gemm = core::zyn_blas_xsgemm;
  static constexpr auto& syrk = core::zyn_blas_xssyrk;
  static constexpr auto& syev = core::zyn_lapack_ssyev;
  static constexpr auto& potrf = core::zyn_lapack_spotrf;
  static constexpr auto& potri = core::zyn_lapack_spotri;
  static constexpr auto& spevd = core::zyn_lapack_sspevd;
  static constexpr auto& trtri = core::zyn_lapack_strtri;
  static constexpr auto& trmm = core::zyn_blas_strmm;
  static constexpr auto& gemv = core::zyn_blas_sgemv;
};

}  // namespace stats
