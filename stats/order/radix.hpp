// Sorting by the bits of floating-point numbers. Read as unsigned integers, positive numbers sort as they
// are; with the sign bit turned over, and negative numbers turned over whole, all do: NaNs with the sign
// set come first, then -infinity to -0, +0 to +infinity, and last the other NaNs.
#pragma once
#include <bit>
#include <cstdint>
#include <type_traits>

namespace stats {

template <class T>
using Key = std::conditional_t<sizeof(T) == 4, std::uint32_t, std::uint64_t>;
template <class T>
inline constexpr Key<T> signBit = Key<T>{1} << (8 * sizeof(T) - 1);

// All bits set when the highest one is, without a branch
template <class K>
K highestEverywhere(K key) {
  return static_cast<K>(static_cast<std::make_signed_t<K>>(key) >> (8 * sizeof(K) - 1));
}

template <class T>
Key<T> keyOf(T value) {
  const Key<T> bits = std::bit_cast<Key<T>>(value);
  return bits ^ (highestEverywhere(bits) | signBit<T>);
}
template <class T>
T valueOf(Key<T> key) {
  return std::bit_cast<T>(key ^ (~highestEverywhere(key) | signBit<T>));
}

// Ascending; `work` has room for n values. 0, -8 for a null pointer, -6 for less than one value.
std::int32_t radixSort(double* values, double* work, std::int64_t n);
std::int32_t radixSort(float* values, float* work, std::int64_t n);

}  // namespace stats
