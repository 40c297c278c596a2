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

// What stands for the mask of a kernel that flags no lanes.
struct NoLanes {
  friend NoLanes operator|(NoLanes, NoLanes) { return {}; }
  friend unsigned signs(NoLanes) { return 0; }
};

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

  [[gnu::always_inline]] void run(int n) const {
    if (n <= 0) return;
    const auto unit = [](const auto& v) { return v.increment == 1; };
    const bool contiguous = std::all_of(a, a + A, unit) && std::all_of(r, r + R, unit);
    const FpState state(K::x87, K::sse);
    evaluate(n, contiguous ? n - n % lanes : 0);
  }

 private:
  struct Vector {
    typename S::Argument x[A];
    typename S::Result y[R];
  };
  struct Piece {  // contiguous elements, the first of which is number `first` of the call
    const In* from[A];
    Out* to[R];
    int first, count;

    Vector take(int i) const {
      Vector v{};
      for (int k = 0; k < A; ++k) load(from[k] + i, v.x[k]);
      return v;
    }
    void put(const Vector& v, int i) const {
      for (int k = 0; k < R; ++k) store(to[k] + i, v.y[k]);
    }
  };

  // The first `whole` elements are computed where they lie, in whole vectors. Strided ones and the odd
  // ones at the end pass through buffers, a piece at a time.
  //
  // This function and the next are never inlined, or arithmetic would move across the change of the
  // control registers; what `eval` calls is always inlined, or every vector would pass through memory.
  [[gnu::noinline, gnu::flatten]] void evaluate(int n, int whole) const {
    constexpr int size = 64, many = 32;
    alignas(16) In arguments[A][size];
    alignas(16) Out results[R][size];
    Piece p;
    for (int k = 0; k < A; ++k) p.from[k] = a[k].base;
    for (int k = 0; k < R; ++k) p.to[k] = r[k].base;
    for (p.first = 0, p.count = whole;;) {
      for (int i = p.count > many ? evaluatePairs(n, p) : 0; i < p.count; i += lanes) {
        Vector v = p.take(i);
        const auto flagged = eval(v);
        if (__builtin_expect(signs(flagged) != 0, 0)) finish(flagged, p.first + i, n, v);
        p.put(v, i);
      }
      if (p.first >= whole) {
        for (int k = 0; k < R; ++k)
          for (int i = 0; i < p.count; ++i) r[k][p.first + i] = results[k][i];
      }
      p.first += p.count;
      if (p.first >= n) return;
      p.count = std::min(n - p.first, size);
      for (int k = 0; k < A; ++k) {
        for (int i = 0; i < p.count; i += lanes) fetch(a[k], p.first + i, n, &arguments[k][i]);
        p.from[k] = arguments[k];
      }
      for (int k = 0; k < R; ++k) p.to[k] = results[k];
    }
  }

  // Two vectors abreast, because most steps wait for the one before and the other vector's fill the gaps.
  // The registers do not hold all constants then, for which short calls would pay more than they gain.
  // Returns how many elements are done; one vector may be left.
  [[gnu::noinline, gnu::flatten]] int evaluatePairs(int n, const Piece& piece) const {
    const Piece p = piece;  // its own, so that it stays in registers
    int i = 0;
    for (; i + lanes < p.count; i += 2 * lanes) {
      Vector v = p.take(i), w = p.take(i + lanes);
      const auto flagged = eval(v), others = eval(w);
      if (__builtin_expect(signs(flagged | others) != 0, 0)) {
        finish(flagged, p.first + i, n, v);
        finish(others, p.first + i + lanes, n, w);
      }
      p.put(v, i);
      p.put(w, i + lanes);
    }
    return i;
  }

  auto eval(Vector& v) const {
    const auto call = [&] { return S::call([this](auto&... p) { return kernel.eval(p...); }, v.x, v.y); };
    if constexpr (std::is_void_v<decltype(call())>) {
      call();
      return NoLanes{};
    } else {
      return call();
    }
  }

  // One vector of elements, wherever they lie. Beyond the end come copies of the last element: they
  // raise no exception flag that the caller's own elements would not.
  static void fetch(Strided<const In> from, int i, int n, In* to) {
    const In* const first = &from[i];
    const int last = n - 1 - i;
    typename S::Argument x;
    if (last >= lanes - 1)
      gather([&](int lane) { return first[lane * from.increment]; }, x);
    else
      gather([&](int lane) { return first[std::min(lane, last) * from.increment]; }, x);
    store(to, x);
  }

  // The flagged lanes one by one, as far as they belong to elements. They are copied for it, so that the
  // vector itself stays in registers.
  [[gnu::always_inline]] void finish(auto mask, int first, int n, Vector& v) const {
    if constexpr (!std::is_same_v<decltype(mask), NoLanes>) {
      In x[A][lanes];
      Out y[R][lanes];
      for (int k = 0; k < A; ++k) store(x[k], v.x[k]);
      for (int k = 0; k < R; ++k) store(y[k], v.y[k]);
      finishLanes(signs(mask), first, n, x, y);
      for (int k = 0; k < R; ++k) load(y[k], v.y[k]);
    }
  }

  // A reported element is stored first and read back after, so that an error callback can see and replace
  // it. Kernels without a name never report.
  [[gnu::noinline, gnu::cold]] void finishLanes(unsigned flagged, int first, int n, const In (&x)[A][lanes],
                                                Out (&y)[R][lanes]) const {
    for (; flagged != 0; flagged &= flagged - 1) {
      const int lane = std::countr_zero(flagged), i = first + lane;
      if (i >= n) break;
      const Strided<const In> argument{&x[0][lane], lanes};
      const Strided<Out> result{&y[0][lane], lanes};
      const int status = S::call([this](auto&... p) { return kernel.special(p...); }, argument, result);
      if constexpr (requires { K::name; }) {
        if (status == noError) continue;
        for (int k = 0; k < R; ++k) r[k][i] = result[k];
        reportError(status, i, K::name, a[0], a[A - 1], r[0], r[R - 1]);
        for (int k = 0; k < R; ++k) result[k] = r[k][i];
      }
    }
  }
};
