// BLAS and LAPACK entries, passed on to the installed OpenBLAS or, without one, to the LAPACK that the system
// has chosen. It is loaded at the first call: whoever needs no linear algebra does without.
//
// It takes integers of 32 bits and, after the last argument, the length of each character argument.
// The names for calls from within threads are the same routines: the library we install starts none.
#include <dlfcn.h>
#include <immintrin.h>
#include <pthread.h>

#include <atomic>
#include <cstddef>
#include <mutex>
#include <new>
#include <shared_mutex>

#include "core/services.hpp"

#pragma GCC visibility push(default)

namespace {

// A process forked while a thread loads the library would find it half loaded: forks wait for that. Threads
// that load don't wait for each other, since one may hold a lock of the system's loader that another needs.
std::shared_mutex loading;
// Of calls. A forked process has none of the other threads, and so no call of theirs to wait for.
std::mutex turns;
[[maybe_unused]] const int registered = pthread_atfork([] { loading.lock(); }, [] { loading.unlock(); },
                                                       [] {
                                                         new (&loading) std::shared_mutex;
                                                         new (&turns) std::mutex;
                                                       });

// In OpenBLAS or, where that is missing, damaged or without the routine, in the LAPACK that the system has
// chosen, which brings its BLAS along.
void* lookUp(const char* name) {
  const std::shared_lock guard(loading);
  constexpr char best[] = "libopenblas.so.0";
  for (const char* const file : {best, "liblapack.so.3", best})  // the last try is for its reason to fail
    if (void* const library = dlopen(file, RTLD_NOW | RTLD_LOCAL))
      if (void* const found = dlsym(library, name)) return found;
  return nullptr;
}

void* find(const char* name) {
  if (void* const found = lookUp(name)) return found;
  zyn_serv_print(1, 775, 1, dlerror());
  zyn_serv_exit(3);
}

class Routine {
 public:
  constexpr explicit Routine(const char* name) : name_(name) {}
  void* address() {
    void* found = address_.load(std::memory_order_acquire);
    if (!found) address_.store(found = find(name_), std::memory_order_release);
    return found;
  }

 private:
  const char* name_;
  std::atomic<void*> address_ = nullptr;
};

#define ROUTINE(name) constinit Routine name(#name)
// clang-format off
ROUTINE(dgemv_); ROUTINE(sgemv_); ROUTINE(dgemm_); ROUTINE(sgemm_); ROUTINE(dsymm_); ROUTINE(ssymm_);
ROUTINE(dsyr_); ROUTINE(ssyr_); ROUTINE(dsyrk_); ROUTINE(ssyrk_); ROUTINE(dtrmm_); ROUTINE(strmm_);
ROUTINE(dtpmv_); ROUTINE(stpmv_); ROUTINE(dtpttr_); ROUTINE(stpttr_); ROUTINE(dpotrf_); ROUTINE(spotrf_);
ROUTINE(dpotri_); ROUTINE(spotri_); ROUTINE(dtrtri_); ROUTINE(strtri_); ROUTINE(dsyev_); ROUTINE(ssyev_);
ROUTINE(dsyevd_); ROUTINE(ssyevd_); ROUTINE(dspevd_); ROUTINE(sspevd_);
// clang-format on
#undef ROUTINE

// What the routine gets in the place of an argument: the same address, or that of a short integer.
template <class T>
struct Passed {
  T* address;
  T* get() { return address; }
};
template <>
struct Passed<const std::int64_t> {
  std::int32_t value;
  explicit Passed(Size size) : value(static_cast<std::int32_t>(*size)) {
    if (value == *size) return;
    zyn_serv_print(1, 774, 0);
    zyn_serv_exit(3);
  }
  std::int32_t* get() { return &value; }
};
template <>
struct Passed<std::int64_t> {  // a status that comes back
  std::int64_t* result;
  std::int32_t value = 0;
  explicit Passed(std::int64_t* status) : result(status) {}
  ~Passed() { *result = value; }
  std::int32_t* get() { return &value; }
};

// OpenBLAS for a single thread hands out its work buffers without a lock, and two calls at a time may get
// the same one. Its other builds look after that themselves, and so do other libraries.
bool takesTurns() {
  static std::atomic<int> known = -1;
  if (const int answer = known; answer >= 0) return answer;
  void* const parallel = lookUp("openblas_get_parallel");
  known = parallel && reinterpret_cast<int (*)()>(parallel)() == 0;
  return known;
}
std::unique_lock<std::mutex> turn() {
  return takesTurns() ? std::unique_lock(turns) : std::unique_lock<std::mutex>();
}

template <class... T>
void callPassed(Routine& routine, Passed<T>... arguments) {
  constexpr std::size_t length = 1;  // of each of the up to four characters
  using Signature = void(decltype(arguments.get())..., std::size_t, std::size_t, std::size_t, std::size_t);
  const auto compute = reinterpret_cast<Signature*>(routine.address());
  const auto lock = turn();
  compute(arguments.get()..., length, length, length, length);
}
template <class... T>
void call(Routine& routine, T*... arguments) {
  callPassed<T...>(routine, Passed<T>{arguments}...);
}

// Unpacking costs as much as the product with a few columns and makes all others several times faster.
template <class T>
void multiplyPacked(Routine& unpack, Routine& trmm, Routine& tpmv, Letter side, Letter uplo, Letter transa,
                    Letter diag, ShortSize m, ShortSize n, const T* alpha, const T* ap, T* b, ShortSize ldb) {
  const std::int64_t order = *m;
  if (order <= 0) return;
  if (*n >= 4) {
    if (T* a = static_cast<T*>(zyn_serv_allocate(order * order * sizeof(T), 128))) {
      std::int32_t info;
      call(unpack, uplo, m, ap, a, m, &info);
      call(trmm, side, uplo, transa, diag, m, n, alpha, a, m, b, ldb);
      zyn_serv_deallocate(a);
      return;
    }
  }
  const std::int32_t increment = 1;
  for (std::int64_t column = 0; column < *n; ++column) {
    T* const x = b + column * *ldb;
    call(tpmv, uplo, transa, diag, m, ap, x, &increment);
    for (std::int64_t i = 0; i < order; ++i) x[i] *= *alpha;
  }
}

// What is next to nothing may vanish on the way to eigenvalues. That is no error, and the caller may have set
// a trap for it.
class QuietUnderflow {
 public:
  QuietUnderflow() { _mm_setcsr(before_ | _MM_MASK_UNDERFLOW); }
  ~QuietUnderflow() { _mm_setcsr((_mm_getcsr() & ~bits) | (before_ & bits)); }

 private:
  static constexpr unsigned bits = _MM_MASK_UNDERFLOW | _MM_EXCEPT_UNDERFLOW;
  const unsigned before_ = _mm_getcsr();
};

// Divide and conquer finds the vectors of large matrices several times as fast, with more memory than callers
// bring along.
template <class T>
void findEigenvalues(Routine& syevd, Routine& syev, Letter jobz, Letter uplo, Size n, T* a, Size lda, T* w,
                     T* work, Size lwork, std::int64_t* info) {
  const QuietUnderflow quiet;
  const std::int64_t order = *n, size = 1 + 6 * order + 2 * order * order, integerSize = 3 + 5 * order;
  constexpr std::int64_t few = 50, many = 30000;  // beyond, sizes are no short integers
  if (*jobz == 'V' && order > few && order < many) {
    T* const room = static_cast<T*>(zyn_serv_allocate(size * sizeof(T) + integerSize * sizeof(int), 128));
    if (room) {
      std::int32_t* const integers = reinterpret_cast<std::int32_t*>(room + size);
      call(syevd, jobz, uplo, n, a, lda, w, room, &size, integers, &integerSize, info);
      zyn_serv_deallocate(room);
      return;
    }
  }
  call(syev, jobz, uplo, n, a, lda, w, work, lwork, info);
}

}  // namespace

void zyn_blas_dgemv(Letter trans, Size m, Size n, const double* alpha, const double* a, Size lda,
                    const double* x, Size incx, const double* beta, double* y, Size incy) {
  call(dgemv_, trans, m, n, alpha, a, lda, x, incx, beta, y, incy);
}
void zyn_blas_sgemv(Letter trans, Size m, Size n, const float* alpha, const float* a, Size lda,
                    const float* x, Size incx, const float* beta, float* y, Size incy) {
  call(sgemv_, trans, m, n, alpha, a, lda, x, incx, beta, y, incy);
}
void zyn_blas_dgemm(Letter transa, Letter transb, Size m, Size n, Size k, const double* alpha,
                    const double* a, Size lda, const double* b, Size ldb, const double* beta, double* c,
                    Size ldc) {
  call(dgemm_, transa, transb, m, n, k, alpha, a, lda, b, ldb, beta, c, ldc);
}
[[gnu::alias("zyn_blas_dgemm")]] Gemm<double> zyn_blas_xdgemm;
void zyn_blas_sgemm(Letter transa, Letter transb, Size m, Size n, Size k, const float* alpha, const float* a,
                    Size lda, const float* b, Size ldb, const float* beta, float* c, Size ldc) {
  call(sgemm_, transa, transb, m, n, k, alpha, a, lda, b, ldb, beta, c, ldc);
}
[[gnu::alias("zyn_blas_sgemm")]] Gemm<float> zyn_blas_xsgemm;
void zyn_blas_xdsymm(Letter side, Letter uplo, Size m, Size n, const double* alpha, const double* a, Size lda,
                     const double* b, Size ldb, const double* beta, double* c, Size ldc) {
  call(dsymm_, side, uplo, m, n, alpha, a, lda, b, ldb, beta, c, ldc);
}
void zyn_blas_xssymm(Letter side, Letter uplo, Size m, Size n, const float* alpha, const float* a, Size lda,
                     const float* b, Size ldb, const float* beta, float* c, Size ldc) {
  call(ssymm_, side, uplo, m, n, alpha, a, lda, b, ldb, beta, c, ldc);
}
void zyn_blas_dsyr(Letter uplo, Size n, const double* alpha, const double* x, Size incx, double* a,
                   Size lda) {
  call(dsyr_, uplo, n, alpha, x, incx, a, lda);
}
[[gnu::alias("zyn_blas_dsyr")]] Syr<double> zyn_blas_xdsyr;
void zyn_blas_ssyr(Letter uplo, Size n, const float* alpha, const float* x, Size incx, float* a, Size lda) {
  call(ssyr_, uplo, n, alpha, x, incx, a, lda);
}
[[gnu::alias("zyn_blas_ssyr")]] Syr<float> zyn_blas_xssyr;
void zyn_blas_dsyrk(Letter uplo, Letter trans, Size n, Size k, const double* alpha, const double* a, Size lda,
                    const double* beta, double* c, Size ldc) {
  call(dsyrk_, uplo, trans, n, k, alpha, a, lda, beta, c, ldc);
}
[[gnu::alias("zyn_blas_dsyrk")]] Syrk<double> zyn_blas_xdsyrk;
void zyn_blas_ssyrk(Letter uplo, Letter trans, Size n, Size k, const float* alpha, const float* a, Size lda,
                    const float* beta, float* c, Size ldc) {
  call(ssyrk_, uplo, trans, n, k, alpha, a, lda, beta, c, ldc);
}
[[gnu::alias("zyn_blas_ssyrk")]] Syrk<float> zyn_blas_xssyrk;
void zyn_blas_dtrmm(Letter side, Letter uplo, Letter transa, Letter diag, Size m, Size n, const double* alpha,
                    const double* a, Size lda, double* b, Size ldb) {
  call(dtrmm_, side, uplo, transa, diag, m, n, alpha, a, lda, b, ldb);
}
void zyn_blas_strmm(Letter side, Letter uplo, Letter transa, Letter diag, Size m, Size n, const float* alpha,
                    const float* a, Size lda, float* b, Size ldb) {
  call(strmm_, side, uplo, transa, diag, m, n, alpha, a, lda, b, ldb);
}
void zyn_blas4arq_dtrmm(Letter side, Letter uplo, Letter transa, Letter diag, ShortSize m, ShortSize n,
                        const double* alpha, const double* a, ShortSize lda, double* b, ShortSize ldb) {
  call(dtrmm_, side, uplo, transa, diag, m, n, alpha, a, lda, b, ldb);
}
[[gnu::alias("zyn_blas4arq_dtrmm")]] Trmm<double, ShortSize> zyn_blas_xdtrmm_4arq;
void zyn_blas4arq_strmm(Letter side, Letter uplo, Letter transa, Letter diag, ShortSize m, ShortSize n,
                        const float* alpha, const float* a, ShortSize lda, float* b, ShortSize ldb) {
  call(strmm_, side, uplo, transa, diag, m, n, alpha, a, lda, b, ldb);
}
[[gnu::alias("zyn_blas4arq_strmm")]] Trmm<float, ShortSize> zyn_blas_xstrmm_4arq;

void zyn_blas4arq_dptrmm(Letter side, Letter uplo, Letter transa, Letter diag, ShortSize m, ShortSize n,
                         const double* alpha, const double* ap, double* b, ShortSize ldb) {
  multiplyPacked(dtpttr_, dtrmm_, dtpmv_, side, uplo, transa, diag, m, n, alpha, ap, b, ldb);
}
void zyn_blas4arq_sptrmm(Letter side, Letter uplo, Letter transa, Letter diag, ShortSize m, ShortSize n,
                         const float* alpha, const float* ap, float* b, ShortSize ldb) {
  multiplyPacked(stpttr_, strmm_, stpmv_, side, uplo, transa, diag, m, n, alpha, ap, b, ldb);
}

void zyn_lapack_dpotrf(Letter uplo, Size n, double* a, Size lda, std::int64_t* info) {
  call(dpotrf_, uplo, n, a, lda, info);
}
void zyn_lapack_spotrf(Letter uplo, Size n, float* a, Size lda, std::int64_t* info) {
  call(spotrf_, uplo, n, a, lda, info);
}
void zyn_lapack_dpotri(Letter uplo, Size n, double* a, Size lda, std::int64_t* info) {
  call(dpotri_, uplo, n, a, lda, info);
}
void zyn_lapack_spotri(Letter uplo, Size n, float* a, Size lda, std::int64_t* info) {
  call(spotri_, uplo, n, a, lda, info);
}
void zyn_lapack_dtrtri(Letter uplo, Letter diag, Size n, double* a, Size lda, std::int64_t* info) {
  call(dtrtri_, uplo, diag, n, a, lda, info);
}
void zyn_lapack_strtri(Letter uplo, Letter diag, Size n, float* a, Size lda, std::int64_t* info) {
  call(strtri_, uplo, diag, n, a, lda, info);
}
void zyn_lapack_dsyev(Letter jobz, Letter uplo, Size n, double* a, Size lda, double* w, double* work,
                      Size lwork, std::int64_t* info) {
  findEigenvalues(dsyevd_, dsyev_, jobz, uplo, n, a, lda, w, work, lwork, info);
}
void zyn_lapack_ssyev(Letter jobz, Letter uplo, Size n, float* a, Size lda, float* w, float* work, Size lwork,
                      std::int64_t* info) {
  findEigenvalues(ssyevd_, ssyev_, jobz, uplo, n, a, lda, w, work, lwork, info);
}
void zyn_lapack_dspevd(Letter jobz, Letter uplo, Size n, double* ap, double* w, double* z, Size ldz,
                       double* work, Size lwork, std::int64_t* iwork, Size liwork, std::int64_t* info) {
  call(dspevd_, jobz, uplo, n, ap, w, z, ldz, work, lwork, reinterpret_cast<std::int32_t*>(iwork), liwork,
       info);
}
void zyn_lapack_sspevd(Letter jobz, Letter uplo, Size n, float* ap, float* w, float* z, Size ldz, float* work,
                       Size lwork, std::int64_t* iwork, Size liwork, std::int64_t* info) {
  call(sspevd_, jobz, uplo, n, ap, w, z, ldz, work, lwork, reinterpret_cast<std::int32_t*>(iwork), liwork,
       info);
}
