// The core library's services as callable names: `core::zyn_serv_allocate(bytes, 128)`.
//
// The core library is not linked but loaded from the folder that holds this library, by
// platform/core_loader.cpp. A service is looked up at its first call; then a call costs one indirect jump.
#pragma once
#include <atomic>

#include "core/services.hpp"

namespace core {

// The address of a service. Ends the process when the core library or the service is missing.
void* find(const char* name);

template <class F>
class Service {
 public:
  constexpr explicit Service(const char* name) : name_(name) {}
  auto operator()(auto... arguments) {
    F* f = address_.load(std::memory_order_acquire);
    if (!f) address_.store(f = reinterpret_cast<F*>(find(name_)), std::memory_order_release);
    return f(arguments...);
  }

 private:
  const char* name_;
  std::atomic<F*> address_ = nullptr;
};

#define ZYN_SERVICE(name) inline constinit Service<decltype(::name)> name(#name);
// clang-format off
ZYN_SERVICE(zyn_serv_allocate) ZYN_SERVICE(zyn_serv_deallocate) ZYN_SERVICE(zyn_serv_memcpy_s)
ZYN_SERVICE(zyn_serv_lock) ZYN_SERVICE(zyn_serv_unlock) ZYN_SERVICE(zyn_serv_getenv)
ZYN_SERVICE(zyn_serv_print) ZYN_SERVICE(zyn_serv_exit) ZYN_SERVICE(zyn_serv_cpuispfw)
ZYN_SERVICE(zyn_serv_load_thread_fun)
ZYN_SERVICE(zyn_blas_dgemv) ZYN_SERVICE(zyn_blas_sgemv) ZYN_SERVICE(zyn_blas_dgemm)
ZYN_SERVICE(zyn_blas_xdgemm) ZYN_SERVICE(zyn_blas_sgemm) ZYN_SERVICE(zyn_blas_xsgemm)
ZYN_SERVICE(zyn_blas_xdsymm) ZYN_SERVICE(zyn_blas_xssymm) ZYN_SERVICE(zyn_blas_dsyr)
ZYN_SERVICE(zyn_blas_xdsyr) ZYN_SERVICE(zyn_blas_ssyr) ZYN_SERVICE(zyn_blas_xssyr) ZYN_SERVICE(zyn_blas_dsyrk)
ZYN_SERVICE(zyn_blas_xdsyrk) ZYN_SERVICE(zyn_blas_ssyrk) ZYN_SERVICE(zyn_blas_xssyrk)
ZYN_SERVICE(zyn_blas_dtrmm) ZYN_SERVICE(zyn_blas_strmm) ZYN_SERVICE(zyn_blas4arq_dtrmm)
ZYN_SERVICE(zyn_blas_xdtrmm_4arq) ZYN_SERVICE(zyn_blas4arq_strmm) ZYN_SERVICE(zyn_blas_xstrmm_4arq)
ZYN_SERVICE(zyn_blas4arq_dptrmm) ZYN_SERVICE(zyn_blas4arq_sptrmm)
ZYN_SERVICE(zyn_lapack_dpotrf) ZYN_SERVICE(zyn_lapack_spotrf) ZYN_SERVICE(zyn_lapack_dpotri)
ZYN_SERVICE(zyn_lapack_spotri) ZYN_SERVICE(zyn_lapack_dtrtri) ZYN_SERVICE(zyn_lapack_strtri)
ZYN_SERVICE(zyn_lapack_dsyev) ZYN_SERVICE(zyn_lapack_ssyev) ZYN_SERVICE(zyn_lapack_dspevd)
ZYN_SERVICE(zyn_lapack_sspevd)
ZYN_SERVICE(ddttrfb_4dfl) ZYN_SERVICE(ddttrsb_4dfl) ZYN_SERVICE(ddtsvb_4dfl)
ZYN_SERVICE(sdttrfb_4dfl) ZYN_SERVICE(sdttrsb_4dfl) ZYN_SERVICE(sdtsvb_4dfl)
// clang-format on
#undef ZYN_SERVICE

}  // namespace core
