// Loops for the widest vectors that the processor has.
#pragma once
#include <type_traits>

namespace stats {

template <class F>
[[gnu::target("avx512f"), gnu::flatten]] void with64Bytes(const F& f) {
  f(std::integral_constant<int, 64>());
}
template <class F>
[[gnu::target("avx2"), gnu::flatten]] void with32Bytes(const F& f) {
  f(std::integral_constant<int, 32>());
}
// f(bytes) once, compiled for the processor that has vectors of that size. The bits of a result are the same
// with each if f gives every sum its terms in one order.
template <class F>
void withWidest(const F& f) {
  if (__builtin_cpu_supports("avx512f"))
    with64Bytes(f);
  else if (__builtin_cpu_supports("avx2"))
    with32Bytes(f);
  else
    f(std::integral_constant<int, 16>());
}

}  // namespace stats
