// The one machine that runs every vector function.
//
// A kernel says what happens to one vector of lanes (`eval`) and to one element that needs special
// treatment (`special`). The frame does the rest: control registers, strides, the odd elements at
// the end, the special lanes in ascending order, their reports, and the caller's word on the result.
#pragma once
#include <algorithm>
#include <bit>
#include <type_traits>

#include "common/fp_state.hpp"
#include "common/simd.hpp"
#include "frame/report.hpp"

enum KernelStatus { noError, outsideDomain, singularity, overflow, underflow };

// The base of every kernel: the control state that nearly all of them run in.
struct Kernel {
  static constexpr X87 x87 = X87::masks;
  static constexpr Sse sse = Sse::byMode;
};

// What a kernel takes and gives, read off the signature of its `eval`: arguments come by value,
// results by reference.
template <class X, class Y, int a, int r>
struct Shape {
  using Argument = X;
  using In = typename Lanes<X>::Element;
  using Result = Y;
  using Out = typename Lanes<Y>::Element;
  static constexpr int arguments = a, results = r, lanes = Lanes<X>::count;
  static auto call(auto f, auto& x, auto& y) {
    if constexpr (arguments == 2)
      return f(x[0], x[1], y[0]);
    else if constexpr (results == 2)
      return f(x[0], y[0], y[1]);
    else
      return f(x[0], y[0]);
  }
};
template <class M, class X, class Y>
Shape<X, Y, 1, 1> shape(M (*)(X, Y&));
template <class M, class X, class Y>
Shape<X, Y, 2, 1> shape(M (*)(X, X, Y&));
template <class M, class X, class Y>
Shape<X, Y, 1, 2> shape(M (*)(X, Y&, Y&));
template <class K, class M, class X, class Y>  // kernels that hold scalars
Shape<X, Y, 1, 1> shape(M (K::*)(X, Y&) const);
template <class K, class M, class X, class Y>
Shape<X, Y, 2, 1> shape(M (K::*)(X, X, Y&) const);

// One call of a kernel on the caller's vectors.
template <class K, class S = decltype(shape(&K::eval))>
class Call {
  using In = typename S::In;
  using Out = typename S::Out;
  static constexpr int A = S::arguments, R = S::results, lanes = S::lanes;

 public:
  K kernel;
  Strided<const In> a[A];
  Strided<Out> r[R];

  void run(int n) const {
    if (n <= 0) return;
    const FpState state(K::x87, K::sse);
    const auto unit = [](const auto& v) { return v.increment == 1; };
    const int whole = std::all_of(a, a + A, unit) && std::all_of(r, r + R, unit) ? n - n % lanes : 0;
    if (whole != 0) evaluate(0, whole, a, r);
    if (whole != n) gather(whole, n);
  }

 private:
  // Strided vectors and odd ends go through buffers, a piece at a time.
  [[gnu::noinline]] void gather(int begin, int n) const {
    constexpr int size = 128;
    alignas(16) In x[A][size];
    alignas(16) Out y[R][size];
    Strided<const In> from[A];
    Strided<Out> to[R];
    for (int k = 0; k < A; ++k) from[k] = {x[k]};
    for (int k = 0; k < R; ++k) to[k] = {y[k]};
    for (int i = begin; i < n; i += size) {
      const int count = std::min(n - i, size);
      for (int k = 0; k < A; ++k) {
        for (int j = 0; j < count; ++j) x[k][j] = a[k][i + j];
        // Copies of the last element raise no exception flag that the caller's own would not.
        for (int j = count; j % lanes != 0; ++j) x[k][j] = x[k][count - 1];
      }
      evaluate(i, count, from, to);
      for (int j = 0; j < count; ++j)
        for (int k = 0; k < R; ++k) r[k][i + j] = y[k][j];
    }
  }

  // `from` and `to` are contiguous; `first` is the place of their first element in the caller's
  // vectors. Never inlined, or arithmetic would move across the change of the control registers; what
  // `eval` calls is always inlined, or every vector would pass through memory.
  [[gnu::noinline, gnu::flatten]] void evaluate(int first, int count, const Strided<const In>* from,
                                  const Strided<Out>* to) const {
    const In* in[A];
    Out* out[R];
    for (int k = 0; k < A; ++k) in[k] = from[k].base;
    for (int k = 0; k < R; ++k) out[k] = to[k].base;
    for (int i = 0; i < count; i += lanes) {
      typename S::Argument x[A];
      typename S::Result y[R];
      for (int k = 0; k < A; ++k) load(in[k] + i, x[k]);
      const auto eval = [&] { return S::call([this](auto&... p) { return kernel.eval(p...); }, x, y); };
      if constexpr (std::is_void_v<decltype(eval())>) {
        eval();
      } else if (const unsigned flagged = signs(eval()); __builtin_expect(flagged != 0, 0)) {
        In xs[A][lanes];
        Out ys[R][lanes];
        for (int k = 0; k < A; ++k) store(xs[k], x[k]);
        for (int k = 0; k < R; ++k) store(ys[k], y[k]);
        const unsigned present = (1u << std::min(count - i, lanes)) - 1;
        finish(flagged & present, first + i, xs, ys);
        for (int k = 0; k < R; ++k) load(ys[k], y[k]);
      }
      for (int k = 0; k < R; ++k) store(out[k] + i, y[k]);
    }
  }

  // The flagged lanes one by one. A reported element is stored first and read back after, so that
  // an error callback can see and replace it.
  [[gnu::noinline, gnu::cold]] void finish(unsigned flagged, int first, const In (&x)[A][lanes],
                                           Out (&y)[R][lanes]) const {
    for (; flagged != 0; flagged &= flagged - 1) {
      const int lane = std::countr_zero(flagged), i = first + lane;
      const Strided<const In> argument{&x[0][lane], lanes};
      const Strided<Out> result{&y[0][lane], lanes};
      const int status = S::call([this](auto&... p) { return kernel.special(p...); }, argument, result);
      if constexpr (std::is_same_v<In, Out>) {
        if (status == noError) continue;
        for (int k = 0; k < R; ++k) r[k][i] = result[k];
        reportError(status, i, K::name, a[0], a[A - 1], r[0], r[R - 1]);
        for (int k = 0; k < R; ++k) result[k] = r[k][i];
      }
    }
  }
};
