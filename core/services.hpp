// The services of the core library, zyn_core.1.so.
#pragma once
#include <cstdint>

extern "C" {

// --- Memory ---
// Null when there is none. No bytes still give a block.
void* zyn_serv_allocate(std::int64_t bytes, std::int32_t alignment);
void zyn_serv_deallocate(void* block);
// 0, or an errno value when nothing was copied because `count` bytes do not fit.
std::int32_t zyn_serv_memcpy_s(void* to, std::uint64_t size, const void* from, std::uint64_t count);

// --- Process ---
// The lock named by a word that is 0 at first.
void zyn_serv_lock(std::int32_t* word);
void zyn_serv_unlock(std::int32_t* word);
// The value's length; 0 when the variable is absent, or too long for the buffer.
std::int32_t zyn_serv_getenv(const char* name, char* buffer, std::int32_t size);
// Prints the numbered message with its `count` arguments.
std::int32_t zyn_serv_print(std::int32_t kind, std::int32_t number, std::int32_t count, ...);
[[noreturn]] void zyn_serv_exit(std::int32_t code);
// Whether random numbers may use 512-bit AES instructions.
std::int32_t zyn_serv_cpuispfw();

// --- Threads ---
// The threading service of that name, or null:
//   "zyn_ebo_serv_threader_for"                    a ThreaderFor
//   "zyn_ebo_serv_threader_get_num_threads_limit"  a ThreaderLimit
void* zyn_serv_load_thread_fun(const char* name);
}

using ThreaderBody = void(std::int32_t task, std::int32_t thread, std::int32_t threads, void* context);
// Runs the body once for every task 0 .. tasks-1 and returns when all have ended.
using ThreaderFor = std::int32_t(std::int32_t tasks, std::int32_t, void* context, ThreaderBody* body);
using ThreaderLimit = std::int32_t();

// --- Linear algebra ---
// Matrices lie by columns, and every argument goes by address. The routines compute what BLAS and
// LAPACK define under the names without prefix. The names with an x are for calls from within threads.
using Letter = const char*;
using Size = const std::int64_t*;
using ShortSize = const std::int32_t*;

template <class T>
using Gemv = void(Letter trans, Size m, Size n, const T* alpha, const T* a, Size lda, const T* x, Size incx,
                  const T* beta, T* y, Size incy);
template <class T>
using Gemm = void(Letter transa, Letter transb, Size m, Size n, Size k, const T* alpha, const T* a, Size lda,
                  const T* b, Size ldb, const T* beta, T* c, Size ldc);
template <class T>
using Symm = void(Letter side, Letter uplo, Size m, Size n, const T* alpha, const T* a, Size lda, const T* b,
                  Size ldb, const T* beta, T* c, Size ldc);
template <class T>
using Syr = void(Letter uplo, Size n, const T* alpha, const T* x, Size incx, T* a, Size lda);
template <class T>
using Syrk = void(Letter uplo, Letter trans, Size n, Size k, const T* alpha, const T* a, Size lda,
                  const T* beta, T* c, Size ldc);
template <class T, class Size = ::Size>
using Trmm = void(Letter side, Letter uplo, Letter transa, Letter diag, Size m, Size n, const T* alpha,
                  const T* a, Size lda, T* b, Size ldb);
// b = alpha * op(a) * b with the triangle `a` packed by columns; the side is "L".
template <class T>
using PackedTrmm = void(Letter side, Letter uplo, Letter transa, Letter diag, ShortSize m, ShortSize n,
                        const T* alpha, const T* ap, T* b, ShortSize ldb);

template <class T>
using Potrf = void(Letter uplo, Size n, T* a, Size lda, std::int64_t* info);
template <class T>
using Potri = void(Letter uplo, Size n, T* a, Size lda, std::int64_t* info);
template <class T>
using Trtri = void(Letter uplo, Letter diag, Size n, T* a, Size lda, std::int64_t* info);
template <class T>
using Syev = void(Letter jobz, Letter uplo, Size n, T* a, Size lda, T* w, T* work, Size lwork,
                  std::int64_t* info);
template <class T>
using Spevd = void(Letter jobz, Letter uplo, Size n, T* ap, T* w, T* z, Size ldz, T* work, Size lwork,
                   std::int64_t* iwork, Size liwork, std::int64_t* info);

// Tridiagonal systems without pivoting: n-1 elements below the diagonal, n on it, n-1 above it, and
// `sides` right-hand sides of ldb elements each, which become the solutions. A factorization takes
// the place of the matrix; solving only reads it. `info` is 0 unless a pivot was zero.
template <class T>
using TridiagonalFactor = void(Size n, T* dl, T* d, T* du, std::int64_t* info);
template <class T>
using TridiagonalSolve = void(Letter trans, Size n, Size sides, const T* dl, const T* d, const T* du, T* b,
                              Size ldb, std::int64_t* info);
template <class T>
using TridiagonalFactorSolve = void(Size n, Size sides, T* dl, T* d, T* du, T* b, Size ldb,
                                    std::int64_t* info);

extern "C" {
Gemv<double> zyn_blas_dgemv;
Gemv<float> zyn_blas_sgemv;
Gemm<double> zyn_blas_dgemm, zyn_blas_xdgemm;
Gemm<float> zyn_blas_sgemm, zyn_blas_xsgemm;
Symm<double> zyn_blas_xdsymm;
Symm<float> zyn_blas_xssymm;
Syr<double> zyn_blas_dsyr, zyn_blas_xdsyr;
Syr<float> zyn_blas_ssyr, zyn_blas_xssyr;
Syrk<double> zyn_blas_dsyrk, zyn_blas_xdsyrk;
Syrk<float> zyn_blas_ssyrk, zyn_blas_xssyrk;
Trmm<double> zyn_blas_dtrmm;
Trmm<float> zyn_blas_strmm;
Trmm<double, ShortSize> zyn_blas4arq_dtrmm, zyn_blas_xdtrmm_4arq;
Trmm<float, ShortSize> zyn_blas4arq_strmm, zyn_blas_xstrmm_4arq;
PackedTrmm<double> zyn_blas4arq_dptrmm;
PackedTrmm<float> zyn_blas4arq_sptrmm;

Potrf<double> zyn_lapack_dpotrf;
Potrf<float> zyn_lapack_spotrf;
Potri<double> zyn_lapack_dpotri;
Potri<float> zyn_lapack_spotri;
Trtri<double> zyn_lapack_dtrtri;
Trtri<float> zyn_lapack_strtri;
Syev<double> zyn_lapack_dsyev;
Syev<float> zyn_lapack_ssyev;
Spevd<double> zyn_lapack_dspevd;
Spevd<float> zyn_lapack_sspevd;

TridiagonalFactor<double> ddttrfb_4dfl;
TridiagonalFactor<float> sdttrfb_4dfl;
TridiagonalSolve<double> ddttrsb_4dfl;
TridiagonalSolve<float> sdttrsb_4dfl;
TridiagonalFactorSolve<double> ddtsvb_4dfl;
TridiagonalFactorSolve<float> sdtsvb_4dfl;
}
