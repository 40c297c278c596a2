// The one machine that runs every vector function.
//
// A kernel says what happens to one vector of lanes (`eval`) and to one element that needs special
// treatment (`special`). The frame does the rest: control registers, strides, the odd elements at
// the end, the special lanes in ascending order, their reports, and the caller's word on the result.
#pragma once
#include <algorithm>
#include <array>
#include <bit>
#include <type_traits>
#include <utility>

#include "common/fp_state.hpp"
#include "common/simd.hpp"
#include "frame/report.hpp"

enum KernelStatus { noError, outsideDomain, singularity, overflow, underflow };

// The base of every kernel: the control state that nearly all of them run in.
struct Kernel {
  static constexpr X87 x87 = X87::masks;
  static constexpr Sse sse = Sse::byMode;
  // Vectors computed side by side: most steps wait for the one before, and the other vectors' fill the gaps.
  // Kernels that need the registers are faster with fewer, some with long chains of steps with more; they say
  // so. (What more than four leave over goes by fours.) One whose `eval` branches may bring an `evalAbreast`,
  // which branches once for all of them and returns whether `special` is needed.
  static constexpr int abreast = 4;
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

  // A short call spends much of its time here. So nearly all hold no state, and `contiguous` is settled
  // first: where it is known, nobody wants this object's address and what it holds stays in registers.
  [[gnu::always_inline]] void run(int n) const {
    if (n <= 0) return;
    const auto unit = [](const auto& v) { return v.increment == 1; };
    const bool contiguous = std::all_of(a, a + A, unit) && std::all_of(r, r + R, unit);
    const ControlRegisters found;
    if (FpState::given(found, K::x87, K::sse)) [[likely]] {
      computeAll(contiguous, n);
    } else {
      const FpState state(found, K::x87, K::sse);
      computeAll(contiguous, n);
    }
  }

 private:
  // Numbers of elements are `long` from here on: the step beyond the last of 2^31 - 1 elements counts too.
  using Sources = std::array<const In*, A>;  // arrays that a call passes in registers
  using Targets = std::array<Out*, R>;

  // One vector of each argument and result. The last one of a call may hold fewer elements than lanes.
  struct Vector {
    typename S::Argument x[A];
    typename S::Result y[R];

    void take(const Sources& from, long i) {
      for (int k = 0; k < A; ++k) load(from[k] + i, x[k]);
    }
    void put(const Targets& to, long i) const {
      for (int k = 0; k < R; ++k) store(to[k] + i, y[k]);
    }
    void take(const Sources& from, long i, long count) {
      if (count - i >= lanes) return take(from, i);
      for (int k = 0; k < A; ++k) fetch({from[k]}, i, count, x[k]);
    }
    void put(const Targets& to, long i, long count) const {
      if (count - i >= lanes) return put(to, i);
      for (int k = 0; k < R; ++k) {
        Out rest[lanes];
        store(rest, y[k]);
#pragma GCC unroll 4
        for (int lane = 0; lane < lanes - 1; ++lane)
          if (i + lane < count) to[k][i + lane] = rest[lane];
      }
    }
  };

  [[gnu::always_inline]] void computeAll(bool contiguous, long n) const {
    if (!contiguous) return throughBuffers(n);
    Sources from;
    Targets to;
    for (int k = 0; k < A; ++k) from[k] = a[k].base;
    for (int k = 0; k < R; ++k) to[k] = r[k].base;
    compute(from, to, 0, n);
  }

  // Contiguous elements, the first of which is number `first` of the call.
  [[gnu::always_inline]] void compute(Sources from, Targets to, long first, long count) const {
    const long done = evaluate(kernel, from, to, 0, count);
    if constexpr (!std::is_same_v<decltype(eval(kernel, std::declval<Vector&>())), NoLanes>)
      if (done < count) [[unlikely]]
        Call(*this).evaluateWithCare(from, to, first, done, count);
  }

  // Computes the elements from i on and returns `count`, or stops at the vectors that hold the next lane for
  // `special` and returns where they begin. Without such lanes in sight, all that is alive in the loop stays
  // in registers and a short call has little to set up.
  //
  // This function is never inlined, or arithmetic would move across the change of the control registers; what
  // `eval` calls is always inlined, or every vector would pass through memory.
  [[gnu::noinline, gnu::flatten]] static long evaluate(K kernel, Sources from, Targets to, long i,
                                                       long count) {
    if constexpr (K::abreast > 4)
      if (!sideBySide<K::abreast>(kernel, from, to, i, count)) return i;
    if constexpr (K::abreast > 1)
      if (!sideBySide<std::min(K::abreast, 4)>(kernel, from, to, i, count)) return i;
    for (; i <= count - lanes; i += lanes) {
      Vector v{};
      v.take(from, i);
      if (signs(eval(kernel, v)) != 0) [[unlikely]]
        return i;
      v.put(to, i);
    }
    return i < count ? evaluateRest(kernel, from, to, i, count) : count;
  }
  // Fewer elements than lanes. Being a function of its own this leaves the other one with nothing to save.
  [[gnu::noinline, gnu::flatten]] static long evaluateRest(K kernel, Sources from, Targets to, long i,
                                                           long count) {
    Vector v{};
    v.take(from, i, count);
    if (signs(eval(kernel, v)) != 0) return i;
    v.put(to, i, count);
    return count;
  }

  // Takes whole groups of so many vectors from i on, and stops before one with lanes for `special`: then the
  // answer is no.
  template <int width>
  static bool sideBySide(const K& kernel, Sources from, Targets to, long& i, long count) {
    const auto each = []<int... j>(std::integer_sequence<int, j...>, auto f) { (f(j), ...); };
    constexpr std::make_integer_sequence<int, width> all;
    for (; i <= count - width * lanes; i += width * lanes) {
      Vector v[width]{};
      unsigned flagged = 0;
      each(all, [&](int j) { v[j].take(from, i + j * lanes); });
      if constexpr (requires { K::evalAbreast(v); })
        flagged = K::evalAbreast(v);
      else
        each(all, [&](int j) { flagged |= signs(eval(kernel, v[j])); });
      if (flagged != 0) [[unlikely]]
        return false;
      each(all, [&](int j) { v[j].put(to, i + j * lanes); });
    }
    return true;
  }

  // The same vector by vector, lanes for `special` included, until there have been none for a while.
  [[gnu::noinline, gnu::flatten]] void evaluateWithCare(Sources from, Targets to, long first, long i,
                                                        long count) const {
    for (int plain = 0; i < count; i += lanes) {
      if (plain == 8) {
        i = evaluate(kernel, from, to, i, count);
        if (i == count) return;
      }
      Vector v{};
      v.take(from, i, count);
      const unsigned flagged = signs(eval(kernel, v));
      ++plain;
      if (flagged != 0) {
        In x[A][lanes];
        Out y[R][lanes];
        for (int k = 0; k < A; ++k) store(x[k], v.x[k]);
        for (int k = 0; k < R; ++k) store(y[k], v.y[k]);
        finish(flagged, first + i, first + count, x, y);
        for (int k = 0; k < R; ++k) load(y[k], v.y[k]);
        plain = 0;
      }
      v.put(to, i, count);
    }
  }

  // The flagged lanes one by one, as far as they belong to elements before number n. A reported element is
  // stored first and read back after, so that an error callback can see and replace it. Kernels without a
  // name never report.
  [[gnu::noinline]] void finish(unsigned flagged, long first, long n, const In (&x)[A][lanes],
                                Out (&y)[R][lanes]) const {
    for (; flagged != 0; flagged &= flagged - 1) {
      const int lane = std::countr_zero(flagged);
      const long i = first + lane;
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

  [[gnu::noinline]] void throughBuffers(long n) const {
    constexpr int size = 64;
    alignas(16) In arguments[A][size];
    alignas(16) Out results[R][size];
    Sources from;
    Targets to;
    for (int k = 0; k < A; ++k) from[k] = arguments[k];
    for (int k = 0; k < R; ++k) to[k] = results[k];
    for (long first = 0; first < n; first += size) {
      const long count = std::min<long>(n - first, size);
      for (int k = 0; k < A; ++k)
        for (int i = 0; i < count; i += lanes) {
          typename S::Argument x;
          fetch(a[k], first + i, n, x);
          store(&arguments[k][i], x);
        }
      compute(from, to, first, count);
      for (int k = 0; k < R; ++k)
        for (int i = 0; i < count; ++i) r[k][first + i] = results[k][i];
    }
  }

  // One vector of elements, wherever they lie. Beyond the end come copies of the last element: they
  // raise no exception flag that the caller's own elements would not.
  static void fetch(Strided<const In> from, long i, long n, typename S::Argument& x) {
    const In* const first = &from[i];
    const unsigned last = n - 1 - i;
    if (last >= lanes - 1)
      gather([&](unsigned lane) { return first[lane * from.increment]; }, x);
    else
      gather([&](unsigned lane) { return first[std::min(lane, last) * from.increment]; }, x);
  }

  static auto eval(const K& kernel, Vector& v) {
    const auto call = [&] { return S::call([&kernel](auto&... p) { return kernel.eval(p...); }, v.x, v.y); };
    if constexpr (std::is_void_v<decltype(call())>) {
      call();
      return NoLanes{};
    } else {
      return call();
    }
  }
};
