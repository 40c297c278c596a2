// What the distributions share. They draw uniform numbers in blocks, transform whole blocks by vector math,
// and shape the results in plain loops.
#pragma once
#include <algorithm>
#include <cmath>

#include "common/simd.hpp"
#include "common/vector_math.hpp"
#include "common/widest.hpp"
#include "rng/stream/buffers.hpp"
#include "zyn_stats.h"

namespace rng {

inline std::int32_t draw(StreamHeader* stream, std::int32_t n, double* r, double a = 0, double b = 1) {
  return _ebodRngUniform(0, stream, n, r, a, b);
}
inline std::int32_t draw(StreamHeader* stream, std::int32_t n, float* r, float a = 0, float b = 1) {
  return _ebosRngUniform(0, stream, n, r, a, b);
}

// Calls part(start, count) for at most `size` results at a time until one fails, and answers as the last.
template <class Part>
std::int32_t inParts(std::int64_t n, std::int32_t size, Part part) {
  std::int32_t status = 0;
  for (std::int64_t start = 0; start < n && status >= 0; start += size)
    status = part(start, static_cast<std::int32_t>(std::min<std::int64_t>(size, n - start)));
  return status;
}

// ---- Vector math ----

template <class T>
struct Kernels;
#define KERNELS(T, letter, accuracy)                                      \
  template <>                                                             \
  struct Kernels<T> {                                                     \
    static constexpr Slot fast = accuracy;                                \
    static constexpr auto& ln = zyn_arq_kernel_##letter##Ln_ttab;         \
    static constexpr auto& exp = zyn_arq_kernel_##letter##Exp_ttab;       \
    static constexpr auto& tan = zyn_arq_kernel_##letter##Tan_ttab;       \
    static constexpr auto& sin = zyn_arq_kernel_##letter##Sin_ttab;       \
    static constexpr auto& sinCos = zyn_arq_kernel_##letter##SinCos_ttab; \
    static constexpr auto& powx = zyn_arq_kernel_##letter##Powx_ttab;     \
    static constexpr auto& erfInv = zyn_arq_kernel_##letter##ErfInv_ttab; \
  };
KERNELS(double, d, slotEP)
KERNELS(float, s, slotLA)
#undef KERNELS

// A function over n numbers, as fast as it comes
template <class T>
void apply(void (*const (&table)[3])(int, const T*, T*), std::int32_t n, const T* x, T* r) {
  callKernel(table, Kernels<T>::fast, n, x, r);
}
// One number for a set-up, in high accuracy
template <class T>
T accurate(void (*const (&table)[3])(int, const T*, T*), T x) {
  callKernel(table, slotHA, 1, &x, &x);
  return x;
}

// Powers x^exponent
template <class T>
void power(std::int32_t n, T* x, T exponent) {
  apply(Kernels<T>::ln, n, x, x);
  for (std::int32_t k = 0; k < n; ++k) x[k] *= exponent;
  apply(Kernels<T>::exp, n, x, x);
}

// Roots by the processor's exact instruction: a seed gives the same numbers on every make.
template <class T>
void roots(std::int32_t n, T* x) {
  constexpr std::int32_t width = Lanes<Vector<T>>::count;
  std::int32_t k = 0;
  for (Vector<T> v; k + width <= n; k += width) {
    load(x + k, v);
    store(x + k, sqrt(v));
  }
  for (; k < n; ++k) x[k] = std::sqrt(x[k]);
}

// ---- Kept set-ups ----

// Whether a loaded set-up, all of whose members are Reals, is one of parameters from `low` to `high`.
// Whatever else a damaged image says, candidates might never be accepted.
template <class Real, class SetUp>
bool isBetween(const SetUp& loaded, const SetUp& low, const SetUp& high) {
  constexpr std::size_t n = sizeof(SetUp) / sizeof(Real);
  Real x[n], a[n], b[n];
  std::memcpy(x, &loaded, sizeof x);
  std::memcpy(a, &low, sizeof a);
  std::memcpy(b, &high, sizeof b);
  for (std::size_t k = 0; k < n; ++k) {
    const Real slack = Real(1e-4) * std::max(std::abs(a[k]), std::abs(b[k])) + Real(1e-6);
    if (!(x[k] >= std::min(a[k], b[k]) - slack && x[k] <= std::max(a[k], b[k]) + slack)) return false;
  }
  return true;
}

// ---- Special values ----

// A uniform number can be 0. Its logarithm counts as that of the smallest positive number.
template <class T>
inline constexpr double lnOfZero = sizeof(T) == sizeof(double) ? -744.4400719213812 : -103.2789306640625;

template <class T>
int answerSingularity(VectorMathErrorContext* context) {
  if (context->status == ARQ_SINGULARITY) context->result1 = context->result2 = lnOfZero<T>;
  return 0;
}
template <class T>
int answerAll(VectorMathErrorContext* context) {
  context->result1 = context->result2 = lnOfZero<T>;
  return 0;
}

// Floating-point exceptions neither trap nor leave flags.
class QuietExceptions {
 public:
  QuietExceptions() {
    asm volatile("stmxcsr %0" : "=m"(mxcsr_));
    asm volatile("fnstcw %0" : "=m"(control_));
    if ((mxcsr_ & sseMasks) != sseMasks) _mm_setcsr(mxcsr_ | sseMasks);
    clear();
    if ((control_ & x87Masks) != x87Masks) setControl(control_ | x87Masks);
  }
  ~QuietExceptions() {
    clear();
    if ((control_ & x87Masks) != x87Masks) setControl(control_);
    _mm_setcsr(mxcsr_);
  }
  QuietExceptions(const QuietExceptions&) = delete;
  QuietExceptions& operator=(const QuietExceptions&) = delete;

 private:
  static constexpr unsigned sseMasks = 0x1F80, x87Masks = 0x3F;
  static void clear() {
    unsigned short status;
    asm volatile("fnstsw %0" : "=m"(status));
    if ((status & 0x80FF) != 0) asm volatile("fnclex");  // which is slow
  }
  static void setControl(unsigned short control) { asm volatile("fldcw %0" : : "m"(control)); }

  unsigned mxcsr_;
  unsigned short control_;
};

// Special values go to `answer` alone.
class Answering {
 public:
  explicit Answering(VectorMathErrorCallback answer)
      : mode_(_arqSetMode(ARQ_ERRMODE_CALLBACK)), callback_(_arqSetErrorCallBack(answer)) {}
  ~Answering() {
    _arqSetErrorCallBack(callback_);
    _arqSetMode(mode_);  // last, since setting a callback changes the mode too
  }
  Answering(const Answering&) = delete;
  Answering& operator=(const Answering&) = delete;

 private:
  unsigned mode_;
  VectorMathErrorCallback callback_;
};

// The compiler would move arithmetic across changes of the control registers.
template <class Body>
[[gnu::noinline]] std::int32_t apart(Body& body) {
  return body();
}
template <class Body>
std::int32_t quietly(Body body) {
  const QuietExceptions quiet;
  return apart(body);
}
template <class Body>
std::int32_t quietly(VectorMathErrorCallback answer, Body body) {
  const QuietExceptions quiet;
  const Answering answering(answer);
  return apart(body);
}

}  // namespace rng
