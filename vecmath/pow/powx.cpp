// Powx: a vector raised to one exponent. Exponents that need no logarithm are taken out first: small
// integers are products, and roots and reciprocals have kernels of their own, which get the whole call.
#include <algorithm>

#include "vecmath/dispatch.hpp"
#include "vecmath/pow/cores.hpp"
#include "vecmath/pow/special.hpp"

// The two tables of a function that serves an exponent.
template <class T>
using Unit = DispatchRecord<void(int, const T*, T*)>;
template <class T>
using WithIncrements = DispatchRecord<void(int, const T*, int, T*, int)>;
#define ROOT(function)                                              \
  extern "C" {                                                      \
  extern Unit<float> zyn_arq_kernel_s##function##_ttab;             \
  extern WithIncrements<float> zyn_arq_kernel_s##function##I_ttab;  \
  extern Unit<double> zyn_arq_kernel_d##function##_ttab;            \
  extern WithIncrements<double> zyn_arq_kernel_d##function##I_ttab; \
  }
ROOT(Inv)
ROOT(Sqrt)
ROOT(InvSqrt)
ROOT(Pow3o2)
ROOT(Cbrt)
ROOT(InvCbrt)
ROOT(Pow2o3)
#undef ROOT

namespace {

enum Slot { LA, HA, EP };

template <class T>
struct Vectors {
  int n;
  Strided<const T> a;
  Strided<T> r;
  bool unit() const { return a.increment == 1 && r.increment == 1; }
};

template <class T>
struct Function {
  const Unit<T>& unit;
  const WithIncrements<T>& strided;
  void run(Slot slot, const Vectors<T>& v) const {
    if (v.unit())
      unit.slot[slot](v.n, v.a.base, v.r.base);
    else
      strided.slot[slot](v.n, v.a.base, v.a.increment, v.r.base, v.r.increment);
  }
};
template <class T>
struct Roots;
#define ROOTS(T, type)                                                                                   \
  template <>                                                                                            \
  struct Roots<T> {                                                                                      \
    static constexpr Function<T> inv{zyn_arq_kernel_##type##Inv_ttab, zyn_arq_kernel_##type##InvI_ttab}; \
    static constexpr struct {                                                                            \
      T exponent;                                                                                        \
      bool everySlot;                                                                                    \
      Function<T> function;                                                                              \
    } rows[] = {                                                                                         \
        {-1, true, inv},                                                                                 \
        {T(0.5), true, {zyn_arq_kernel_##type##Sqrt_ttab, zyn_arq_kernel_##type##SqrtI_ttab}},           \
        {T(-0.5), true, {zyn_arq_kernel_##type##InvSqrt_ttab, zyn_arq_kernel_##type##InvSqrtI_ttab}},    \
        {T(1.5), true, {zyn_arq_kernel_##type##Pow3o2_ttab, zyn_arq_kernel_##type##Pow3o2I_ttab}},       \
        {T(1) / 3, false, {zyn_arq_kernel_##type##Cbrt_ttab, zyn_arq_kernel_##type##CbrtI_ttab}},        \
        {T(-1) / 3, false, {zyn_arq_kernel_##type##InvCbrt_ttab, zyn_arq_kernel_##type##InvCbrtI_ttab}}, \
        {T(2) / 3, false, {zyn_arq_kernel_##type##Pow2o3_ttab, zyn_arq_kernel_##type##Pow2o3I_ttab}},    \
    };                                                                                                   \
  };
ROOTS(float, s)
ROOTS(double, d)
#undef ROOTS

template <class T>
using VectorOf = std::conditional_t<sizeof(T) == 4, F32, F64>;

// x^k as a chain of products, never reported
template <class T, int k>
struct Product : Kernel {
  static void eval(VectorOf<T> x, VectorOf<T>& r) {
    r = x;
    for (int i = 1; i < k; ++i) r = r * x;
  }
};
template <class T, int k = 9>
void multiply(int exponent, const Vectors<T>& v) {
  if constexpr (k > 1) {
    if (exponent != k) return multiply<T, k - 1>(exponent, v);
    Call<Product<T, k>>{{}, {v.a}, {v.r}}.run(v.n);
  }
}

template <class T, Slot slot>
struct General : Kernel {
  static constexpr auto name = sizeof(T) == 4 ? "vsPowx" : "vdPowx";
  VectorOf<T> exponent;
  explicit General(T b) : exponent(VectorOf<T>{} + b) {}
  int special(T x, T& r) const { return powSpecial<PowKind::powx>(x, exponent[0], r); }
  auto eval(VectorOf<T> x, VectorOf<T>& r) const {
    if constexpr (sizeof(T) == 4)
      return slot == HA   ? power::powByTables(x, exponent, r)
             : slot == LA ? power::powxPair(x, exponent, r)
                          : power::powShort(x, exponent, power::powxCoefficients, r);
    else if constexpr (slot == EP)
      return power::powByTables<3>(x, exponent, r);
    else
      return power::powExtended < slot == HA ? power::Ending::exact : power::Ending::fast,
             power::powxLimit > (x, exponent, r);
  }
};

template <class T, Slot slot>
void powx(const Vectors<T>& v, T b) {
  if (b == 0 || b == 1) {
    for (int i = 0; i < v.n; ++i) v.r[i] = b == 0 ? T(1) : v.a[i];
    return;
  }
  const int integer = b >= -4 && b <= 9 ? static_cast<int>(b) : 0;
  if (integer == b && (integer == 2 || (slot != HA && integer > 0))) return multiply(integer, v);
  if (integer == b && slot != HA && integer < -1) {
    multiply(-integer, v);
    // With a result increment of 0 there is one power to invert, not n.
    const int n = v.r.increment == 0 ? std::min(v.n, 1) : v.n;
    return Roots<T>::inv.run(slot, {n, {v.r.base, v.r.increment}, v.r});
  }
  for (const auto& root : Roots<T>::rows)
    if (b == root.exponent && (root.everySlot || slot == EP)) return root.function.run(slot, v);
  Call<General<T, slot>>{General<T, slot>(b), {v.a}, {v.r}}.run(v.n);
}

template <class T, Slot own>
struct Powx {
  static void unit(int n, const T* a, T b, T* r) { powx<T, own>({n, {a}, {r}}, b); }
  template <auto& table, int slot>
  static void strided(int n, const T* a, int inca, T b, T* r, int incr) {
    if (inca == 1 && incr == 1) return table.slot[slot](n, a, b, r);
    powx<T, own>({n, {a, inca}, {r, incr}}, b);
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
