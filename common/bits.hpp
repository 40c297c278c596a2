// The bits of a floating-point number as an unsigned integer.
#pragma once
#include <bit>
#include <cstdint>
#include <type_traits>

template <class T>
using Bits = std::conditional_t<sizeof(T) == 4, std::uint32_t, std::uint64_t>;
template <class T>
constexpr Bits<T> bits(T x) {
  return std::bit_cast<Bits<T>>(x);
}
