// From kernels to exported names. `ARQ_EXPORT(s, Exp, ExpLA, ExpHA, ExpEP, costs...)` at the end of a
// source makes the unit-stride and the strided dispatch table of the float function Exp, with their
// cost tables and entry stubs.
//
// Keep kernels in an unnamed namespace and the export line outside of it: two sources may both have
// an `ExpHA`, and the linker would take one for the other.
#pragma once
#include "vecmath/kernel.hpp"

template <class F>
struct DispatchRecord {
  F* slot[3];     // LA, HA, EP; writable, and read at the moment of each call
  float cost[4];  // per element, for the caller's use; the last is 0
};

// The two C functions of a kernel, one specialisation per shape. The strided one hands a call whose
// increments are all 1 to the unit-stride table of the same function.
template <class K, class S>
struct Elementwise;
template <class K, class X, class Y>
struct Elementwise<K, Shape<X, Y, 1, 1>> {
  using A = const typename Lanes<X>::Element*;
  using R = typename Lanes<Y>::Element*;
  static void unit(int n, A a, R r) { Call<K>{{}, {{a}}, {{r}}}.run(n); }
  template <auto& table, int slot>
  static void strided(int n, A a, int inca, R r, int incr) {
    if (inca == 1 && incr == 1) return table.slot[slot](n, a, r);
    Call<K>{{}, {{a, inca}}, {{r, incr}}}.run(n);
  }
};
template <class K, class X, class Y>
struct Elementwise<K, Shape<X, Y, 2, 1>> {
  using A = const typename Lanes<X>::Element*;
  using R = typename Lanes<Y>::Element*;
  static void unit(int n, A a, A b, R r) { Call<K>{{}, {{a}, {b}}, {{r}}}.run(n); }
  template <auto& table, int slot>
  static void strided(int n, A a, int inca, A b, int incb, R r, int incr) {
    if (inca == 1 && incb == 1 && incr == 1) return table.slot[slot](n, a, b, r);
    Call<K>{{}, {{a, inca}, {b, incb}}, {{r, incr}}}.run(n);
  }
};
template <class K, class X, class Y>
struct Elementwise<K, Shape<X, Y, 1, 2>> {
  using A = const typename Lanes<X>::Element*;
  using R = typename Lanes<Y>::Element*;
  static void unit(int n, A a, R r, R q) { Call<K>{{}, {{a}}, {{r}, {q}}}.run(n); }
  template <auto& table, int slot>
  static void strided(int n, A a, int inca, R r, int incr, R q, int incq) {
    if (inca == 1 && incr == 1 && incq == 1) return table.slot[slot](n, a, r, q);
    Call<K>{{}, {{a, inca}}, {{r, incr}, {q, incq}}}.run(n);
  }
};

// A kernel with scalars beside its vectors writes its own `unit` and `strided`.
template <class K>
struct Entry : Elementwise<K, decltype(shape(&K::eval))> {};
template <class K>
requires requires { &K::unit; }
struct Entry<K> : K {};

template <class LA, class HA, class EP>
struct Slots {
  // Where a strided kernel hands over to: a kernel that fills several slots has one home.
  template <class K>
  static constexpr int home = std::is_same_v<K, HA>   ? 1
                              : std::is_same_v<K, LA> ? 0
                                                      : 2;

  template <class F>
  static constexpr DispatchRecord<F> make(F* la, F* ha, F* ep, float costLA, float costHA, float costEP) {
    return {{la, ha, ep}, {costLA, costHA, costEP, 0}};
  }
  static constexpr auto unit(auto... cost) {
    return make(&Entry<LA>::unit, &Entry<HA>::unit, &Entry<EP>::unit, cost...);
  }
  template <auto& unitTable>
  static constexpr auto strided(auto... cost) {
    return make(&Entry<LA>::template strided<unitTable, home<LA>>,
                &Entry<HA>::template strided<unitTable, home<HA>>,
                &Entry<EP>::template strided<unitTable, home<EP>>, cost...);
  }
};

// The accuracy suffixes of the entry names, by element type.
#define ARQ_LA_s "_21"
#define ARQ_LA_c "_21"
#define ARQ_LA_d "_50"
#define ARQ_LA_z "_50"
#define ARQ_EP_s "_11"
#define ARQ_EP_c "_11"
#define ARQ_EP_d "_26"
#define ARQ_EP_z "_26"

// An entry stub jumps through its slot and leaves the arguments alone. It finds the table through the
// global offset table: a program linked to a table owns the copy that counts.
#define ARQ_SYMBOL(name, kind) ".globl " name "\n.type " name ", @" kind "\n"
#define ARQ_STUB(name, table, slot) \
  ARQ_SYMBOL(name, "function")      \
  name ": mov " table "@GOTPCREL(%rip), %r11\n jmp *8*" slot "(%r11)\n.size " name ", . - " name "\n"
#define ARQ_ASM(table, entry, la, ep)                                                                   \
  asm(ARQ_SYMBOL(                                                                                       \
      table "_ctab",                                                                                    \
      "object") ".set " table "_ctab, " table                                                           \
                "_ttab + 24\n"                                                                          \
                ".size " table "_ctab, 16\n.pushsection .text\n" ARQ_STUB(entry la, table "_ttab", "0") \
                    ARQ_STUB(entry, table "_ttab", "1") ARQ_STUB(entry ep, table "_ttab", "2")          \
                        ARQ_SYMBOL(entry "_HA", "function") ".set " entry "_HA, " entry "\n.popsection\n");
#define ARQ_TABLE(type, function, ...)                                                              \
  extern "C" {                                                                                      \
  [[gnu::used, gnu::visibility("default")]] constinit auto zyn_arq_kernel_##type##function##_ttab = \
      __VA_ARGS__;                                                                                  \
  }                                                                                                 \
  ARQ_ASM("zyn_arq_kernel_" #type #function, "_arq" #type #function, ARQ_LA_##type, ARQ_EP_##type)
#define ARQ_EXPORT(type, function, LA, HA, EP, ...)               \
  ARQ_TABLE(type, function, Slots<LA, HA, EP>::unit(__VA_ARGS__)) \
  ARQ_TABLE(type, function##I,                                    \
            Slots<LA, HA, EP>::template strided<zyn_arq_kernel_##type##function##_ttab>(__VA_ARGS__))
// A function whose kernel, a template of the same name, serves both types and all accuracies.
#define ARQ_EXPORT_ALL(function, costFloat, costDouble)                                                 \
  ARQ_EXPORT(s, function, function<F32>, function<F32>, function<F32>, costFloat, costFloat, costFloat) \
  ARQ_EXPORT(d, function, function<F64>, function<F64>, function<F64>, costDouble, costDouble, costDouble)
