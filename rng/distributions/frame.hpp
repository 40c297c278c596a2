// What the distributions share. They draw uniform numbers in blocks, transform whole blocks by vector math,
// and shape the results in plain loops.
#pragma once
#include <algorithm>
#include <cmath>
#include <memory>

#include "common/simd.hpp"
#include "common/widest.hpp"
#include "rng/stream/buffers.hpp"
#include "vecmath/call.hpp"
#include "zyn_stats.h"

namespace rng {

// Uniform numbers of [a, b), one at least, straight from the stream's generator
inline std::int32_t draw(StreamHeader* stream, std::int32_t n, double* r, double a = 0, double b = 1) {
  return Generator(stream->id).row().doubles(stream, n, r, a, b);
}
inline std::int32_t draw(StreamHeader* stream, std::int32_t n, float* r, float a = 0, float b = 1) {
  return Generator(stream->id).row().floats(stream, n, r, a, b);
}

// Calls body(n). One number is what many programs ask for: what makes it is compiled for itself, so that
// loops and blocks come to nothing and the number stays in registers.
template <class Body>
[[gnu::noinline, gnu::flatten]] std::int32_t makeOne(const Body& body) {
  return body(1);
}
template <class Body>
[[gnu::noinline]] std::int32_t makeMany(std::int32_t n, const Body& body) {
  return body(n);
}
template <class Body>
std::int32_t make(std::int32_t n, const Body& body) {
  return n == 1 ? makeOne(body) : makeMany(n, body);
}

// Calls part(start, count) for at most `size` results at a time until one fails, and answers as the last.
template <class Part>
std::int32_t inParts(std::int64_t n, std::int32_t size, const Part& part) {
  std::int32_t status = 0;
  for (std::int64_t start = 0; start < n && status >= 0; start += size)
    status = part(start, static_cast<std::int32_t>(std::min<std::int64_t>(size, n - start)));
  return status;
}

// As many results as are wanted, `limit` at most. Arrays of `most` elements have room for them.
template <std::int32_t limit>
struct UpTo {
  static constexpr std::int32_t most = limit;
  std::int32_t n;
  explicit UpTo(std::int64_t wanted) : n(static_cast<std::int32_t>(std::min<std::int64_t>(wanted, most))) {}
  operator std::int32_t() const { return n; }
};
using Few = UpTo<32>;

// Calls body(Few(n)), or body(UpTo<size>(n)) for more results. Threads may have small stacks: a few results
// must not take the room of many, which is why that isn't inlined.
template <std::int32_t size, class Body>
[[gnu::noinline]] std::int32_t inLargeRoom(std::int64_t n, Body&& body) {
  return body(UpTo<size>(n));
}
template <std::int32_t size, class Body>
std::int32_t inRoom(std::int64_t n, Body&& body) {
  return n <= Few::most ? body(Few(n)) : inLargeRoom<size>(n, body);
}
// As above, with room for each part: part(start, UpTo<size>(count))
template <std::int32_t size, class Part>
std::int32_t inParts(std::int64_t n, const Part& part) {
  return inRoom<size>(n, [&](auto room) {
    return inParts(n, room.most,
                   [&](std::int64_t start, std::int32_t m) { return part(start, decltype(room)(m)); });
  });
}

// Calls f(k) for k from 0 to n - 1, in the widest vectors. Very few numbers are done before those are under
// way.
template <class F>
WIDEST void eachWidely(std::int32_t n, const F& shared) {
  const F f = shared;  // what it holds stays in registers
  for (std::int32_t k = 0; k < n; ++k) f(k);
}
template <class F>
void each(std::int32_t n, const F& f) {
  if (n >= 4) return eachWidely(n, f);
  for (std::int32_t k = 0; k < n; ++k) f(k);
}

template <class T>
T atLeast(T a, T x) {  // a NaN stays
  return a > x ? a : x;
}
// Numbers from 0 on become those of a distribution that begins at a, with the scale beta.
template <class T>
void stretch(std::int32_t n, T* r, T a, T beta) {
  each(n, [=](std::int32_t k) { r[k] = atLeast(a, r[k] * beta + a); });
}

// ---- Vector math ----

template <class T>
struct Kernels;
#define FEW(letter, function)                                                                            \
  extern "C" FewNumbers<std::remove_reference_t<decltype(*zyn_arq_kernel_##letter##function##_ttab[0])>> \
      few_##letter##function;
#define KERNEL(name, letter, function) \
  static constexpr VectorFunction name{zyn_arq_kernel_##letter##function##_ttab, few_##letter##function};
#define KERNELS(T, letter, accuracy)       \
  FEW(letter, Ln)                          \
  FEW(letter, Exp)                         \
  FEW(letter, Tan)                         \
  FEW(letter, Sin)                         \
  FEW(letter, SinCos)                      \
  FEW(letter, Powx)                        \
  FEW(letter, ErfInv)                      \
  template <>                              \
  struct Kernels<T> {                      \
    static constexpr Slot fast = accuracy; \
    KERNEL(ln, letter, Ln)                 \
    KERNEL(exp, letter, Exp)               \
    KERNEL(tan, letter, Tan)               \
    KERNEL(sin, letter, Sin)               \
    KERNEL(sinCos, letter, SinCos)         \
    KERNEL(powx, letter, Powx)             \
    KERNEL(erfInv, letter, ErfInv)         \
  };
KERNELS(double, d, slotEP)
KERNELS(float, s, slotLA)
#undef KERNELS
#undef KERNEL
#undef FEW

// A function over n numbers, in the lowest accuracy that leaves a distribution its 7 digits
template <class T>
[[gnu::always_inline]] inline void apply(const VectorFunction<void(int, const T*, T*)>& function,
                                         std::int32_t n, const T* x, T* r) {
  callKernel(function, Kernels<T>::fast, n, x, r);
}
// One number for a set-up, in high accuracy
template <class T>
T accurate(const VectorFunction<void(int, const T*, T*)>& function, T x) {
  callKernel(function, slotHA, 1, &x, &x);
  return x;
}
// A set-up that takes longer than a number: SetUp(parameters...). Each thread remembers the last one of each
// type, since calls for single numbers mostly have the parameters of the one before; but none that a caller's
// own rounding has touched.
template <class SetUp, class... P>
const SetUp& remembered(P... parameters) {
  struct Last {
    std::common_type_t<P...> of[sizeof...(P)];
    SetUp setUp;
    bool isKept;
  };
  [[gnu::tls_model("initial-exec")]] static constinit thread_local Last last = {};
  const std::common_type_t<P...> of[] = {parameters...};
  if (!last.isKept || !PlainRegisters::areGiven || !std::equal(of, std::end(of), last.of)) {
    last.setUp = SetUp(parameters...);
    std::copy(of, std::end(of), last.of);
    last.isKept = PlainRegisters::areGiven;
  }
  return last.setUp;
}

// Whether a call pays for a set-up that a stream would keep: for a single number only where the last such
// call had the same parameters. Simulations may change them each time.
template <class SetUp, class... P>
bool pays(std::int32_t n, P... parameters) {
  [[gnu::tls_model("initial-exec")]] static constinit thread_local double last[sizeof...(P)] = {};
  const double now[] = {static_cast<double>(parameters)...};
  if (n != 1 || std::equal(now, std::end(now), last)) return true;
  std::copy(now, std::end(now), last);
  return false;
}

// As `remembered`, for a SetUp(parameters) that is too large for the storage that each thread has of the
// library. While use(setUp) draws, the thread remembers none: the callback of a stream may draw such numbers
// too, and would replace it.
template <class SetUp, class P, class Use>
std::int32_t withRemembered(const P& parameters, const Use& use) {
  struct Last {
    P of;
    SetUp setUp;
    bool isKept;
  };
  // Without a destructor: numbers may still be drawn after those of their thread.
  [[gnu::tls_model("initial-exec")]] static constinit thread_local struct {
    Last* last;
    bool hasEnded;
  } thread = {};
  struct ThreadEnd {
    ~ThreadEnd() {
      delete thread.last;
      thread = {nullptr, true};
    }
  };
  std::unique_ptr<Last> own(std::exchange(thread.last, nullptr));
  if (!own || !own->isKept || !PlainRegisters::areGiven || !(own->of == parameters))
    own.reset(new (std::nothrow) Last{parameters, SetUp(parameters), PlainRegisters::areGiven});
  if (!own) return RngStatusNoMemory;
  const std::int32_t status = use(own->setUp);
  if (!thread.hasEnded) {
    static thread_local ThreadEnd end;
    own.reset(std::exchange(thread.last, own.release()));
  }
  return status;
}

// Powers x^exponent
template <class T>
void power(std::int32_t n, T* x, T exponent) {
  apply(Kernels<T>::ln, n, x, x);
  for (std::int32_t k = 0; k < n; ++k) x[k] *= exponent;
  apply(Kernels<T>::exp, n, x, x);
}

// Exact roots, by the processor's own instruction. Those of the vector functions start from an estimate that
// differs between makers of processors, and a seed has to give the same numbers on all of them.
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

// Whether each member of a loaded set-up, all of them Reals, lies between those of two others, but for
// rounding. With others, as a damaged image may have them, a candidate might never be accepted.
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

// Floating-point exceptions neither trap nor leave flags. (Flags of the x87 unit stay as they are: only a few
// set-ups use it, and to look at them takes as long as to compute a number.) Nothing is flushed to zero,
// which vector functions would have to see to one by one.
class QuietExceptions {
 public:
  QuietExceptions() = default;
  ~QuietExceptions() {
    if (!werePlain_ && trapsX87()) [[unlikely]]
      setControl(found_.control);
    _mm_setcsr(found_.mxcsr);
  }
  QuietExceptions(const QuietExceptions&) = delete;
  QuietExceptions& operator=(const QuietExceptions&) = delete;

 private:
  // Answers whether nothing is left that vector functions would have to see to.
  bool quieten() const {
    constexpr unsigned masks = 0x1F80, flushing = 0x8040;
    vecmath::ControlRegisters quiet = found_;
    quiet.mxcsr = (quiet.mxcsr | masks) & ~flushing;
    quiet.control |= 0x3F;
    _mm_setcsr(quiet.mxcsr);
    if (trapsX87()) setControl(quiet.control);
    return PlainRegisters::are(quiet);
  }
  bool trapsX87() const { return (found_.control & 0x3F) != 0x3F; }
  static void setControl(unsigned short control) {
    asm volatile("fnclex");  // a flag that is up would trap once it is unmasked
    asm volatile("fldcw %0" : : "m"(control));
  }

  const vecmath::ControlRegisters found_;
  const bool werePlain_ = PlainRegisters::are(found_);
  const PlainRegisters plain_{werePlain_ || quieten()};
};

// Special values go to `answer` alone.
class Answering {
 public:
  explicit Answering(VectorMathErrorCallback answer) {
    thread_.mode = (mode_ & ~vecmath::errorField) | ARQ_ERRMODE_CALLBACK;
    thread_.callback = answer;
  }
  ~Answering() {
    // Where flushing had no value before, it keeps the one that kernel calls have left.
    const unsigned flushing = (mode_ & vecmath::flushField) != 0 ? 0 : thread_.mode & vecmath::flushField;
    thread_.mode = mode_ | flushing;
    thread_.callback = callback_;
  }
  Answering(const Answering&) = delete;
  Answering& operator=(const Answering&) = delete;

 private:
  vecmath::VectorMathThreadState& thread_ = vecmath::threadState;
  const unsigned mode_ = vecmath::vectorMathMode();
  const VectorMathErrorCallback callback_ = thread_.callback;
};

// Calls body(n) so that its exceptions show in the caller's flags. Beyond a few numbers it doesn't pay to
// look at the control registers.
template <class Body>
std::int32_t openly(std::int32_t n, const Body& body) {
  const PlainRegisters plain(n <= 8 && PlainRegisters::are({}));
  return make(n, body);
}

// Calls body(n) without exceptions. Were it not for a call, the compiler would move arithmetic across the
// changes of the control registers.
template <class Body>
std::int32_t quietly(std::int32_t n, const Body& body) {
  const QuietExceptions quiet;
  return make(n, body);
}
template <class Body>
std::int32_t quietly(VectorMathErrorCallback answer, std::int32_t n, const Body& body) {
  const QuietExceptions quiet;
  const Answering answering(answer);
  return make(n, body);
}

}  // namespace rng
