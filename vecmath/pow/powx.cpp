// Powx: a vector raised to one exponent. Exponents that need no logarithm are taken out first: small
// integers are products, and roots and reciprocals have kernels of their own, which get the whole call.
//
// With all others the errors are those of Pow, but for LA in float with 5.9 ulp, and EP in double with
// 2^-22.5 where the base is next to 1 and the result next to the limits.
#include <algorithm>

#include "common/bits.hpp"
#include "vecmath/frame/few.hpp"
#include "vecmath/pow/cores.hpp"
#include "vecmath/pow/finite.hpp"
#include "vecmath/scalar/pow.hpp"

namespace vecmath {

// The two tables of a function that serves an exponent.
template <class T>
struct Root {
  const DispatchRecord<void(int, const T*, T*)>& unit;
  const DispatchRecord<void(int, const T*, int, T*, int)>& strided;
};
#define ROOT_FOR(T, root, table)                                          \
  extern "C" {                                                            \
  extern DispatchRecord<void(int, const T*, T*)> table##_ttab;            \
  extern DispatchRecord<void(int, const T*, int, T*, int)> table##I_ttab; \
  }                                                                       \
  template <>                                                             \
  constexpr Root<T> root<T>{table##_ttab, table##I_ttab};
#define ROOT(root, function)                        \
  template <class T>                                \
  constexpr Root<T> root = nullptr;                 \
  ROOT_FOR(float, root, zyn_arq_kernel_s##function) \
  ROOT_FOR(double, root, zyn_arq_kernel_d##function)
ROOT(inverse, Inv)
ROOT(squareRoot, Sqrt)
ROOT(inverseSquareRoot, InvSqrt)
ROOT(power3o2, Pow3o2)
ROOT(cubeRoot, Cbrt)
ROOT(inverseCubeRoot, InvCbrt)
ROOT(power2o3, Pow2o3)
#undef ROOT
#undef ROOT_FOR

namespace {

enum Slot { LA, HA, EP };

// x^k as a chain of products, never reported
template <class T, int k>
struct Product : Kernel {
  static void eval(Vector<T> x, Vector<T>& r) {
    r = x;
#pragma GCC unroll 8
    for (int i = 1; i < k; ++i) r = r * x;
  }
};

template <class T, Slot slot>
struct General : Kernel {
  static constexpr char name[] = "Powx";
  Vector<T> exponent;
  auto again(Vector<T> x, Vector<T>& r) const { return powxAgain(x, exponent, r); }
  int special(T x, T& r) const { return powSpecial<PowKind::powx>(x, exponent[0], r); }
  auto eval(Vector<T> x, Vector<T>& r) const {
    constexpr auto ending = slot == HA ? power::Ending::exact : power::Ending::fast;
    if constexpr (sizeof(T) == 4)
      return slot == HA   ? power::powByTables(x, exponent, r)
             : slot == LA ? power::powxPair(x, exponent, r)
                          : power::powShort(x, exponent, power::powxCoefficients, r);
    else if constexpr (slot == EP)
      return power::powByTables<3>(x, exponent, r);
    else
      return power::powExtended<ending, power::powxLimit>(x, exponent, r);
  }
};

// One call. The vectors come by value, in registers: a short call would wait for its own stores otherwise.
template <class T, Slot slot>
struct Powx {
  // Exponents are told apart by their bits, since a comparison of numbers can raise exceptions, and the
  // caller may not have masked them.
  static constexpr auto key(T exponent) { return bits(exponent); }

  static void run(int n, Strided<const T> a, Strided<T> r, T b) {
    switch (key(b)) {
      case key(0):
      case key(-T(0)):
        for (int i = 0; i < n; ++i) r[i] = 1;
        return;
      case key(1):
        return product<1>(n, a, r);
      case key(2):
        return product<2>(n, a, r);
      case key(-1):
        return handOver(inverse<T>, n, a, r);
      case key(0.5):
        return handOver(squareRoot<T>, n, a, r);
      case key(-0.5):
        return handOver(inverseSquareRoot<T>, n, a, r);
      case key(1.5):
        return handOver(power3o2<T>, n, a, r);
    }
    if constexpr (slot != HA) switch (key(b)) {
        case key(3):
          return product<3>(n, a, r);
        case key(4):
          return product<4>(n, a, r);
        case key(5):
          return product<5>(n, a, r);
        case key(6):
          return product<6>(n, a, r);
        case key(7):
          return product<7>(n, a, r);
        case key(8):
          return product<8>(n, a, r);
        case key(9):
          return product<9>(n, a, r);
        case key(-2):
          return inverseProduct<2>(n, a, r);
        case key(-3):
          return inverseProduct<3>(n, a, r);
        case key(-4):
          return inverseProduct<4>(n, a, r);
      }
    if constexpr (slot == EP) switch (key(b)) {
        case key(T(1) / 3):
          return handOver(cubeRoot<T>, n, a, r);
        case key(T(-1) / 3):
          return handOver(inverseCubeRoot<T>, n, a, r);
        case key(T(2) / 3):
          return handOver(power2o3<T>, n, a, r);
      }
    Call<General<T, slot>>{{{}, broadcast(b)}, {a}, {r}}.run(n);
    releaseUpperHalves();
  }

  template <int k>
  static void product(int n, Strided<const T> a, Strided<T> r) {
    Call<Product<T, k>>{{}, {a}, {r}}.run(n);
  }
  template <int k>
  static void inverseProduct(int n, Strided<const T> a, Strided<T> r) {
    product<k>(n, a, r);
    // With a result increment of 0 there is one power to invert, not n.
    handOver(inverse<T>, r.increment == 0 ? std::min(n, 1) : n, {r.base, r.increment}, r);
  }
  static void handOver(const Root<T>& root, int n, Strided<const T> a, Strided<T> r) {
    if (a.increment == 1 && r.increment == 1)
      root.unit.slot[slot](n, a.base, r.base);
    else
      root.strided.slot[slot](n, a.base, a.increment, r.base, r.increment);
  }
};

}  // namespace

using FloatLA = Powx<float, LA>;
using FloatHA = Powx<float, HA>;
using FloatEP = Powx<float, EP>;
using DoubleLA = Powx<double, LA>;
using DoubleHA = Powx<double, HA>;
using DoubleEP = Powx<double, EP>;
ARQ_EXPORT(s, Powx, FloatLA, FloatHA, FloatEP, 19.241f, 20.418f, 8.336f)
ARQ_EXPORT(d, Powx, DoubleLA, DoubleHA, DoubleEP, 37.563f, 40.588f, 19.067f)
ARQ_FEW(s, Powx, FloatLA, FloatHA, FloatEP)
ARQ_FEW(d, Powx, DoubleLA, DoubleHA, DoubleEP)

}  // namespace vecmath
