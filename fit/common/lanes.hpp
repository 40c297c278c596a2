// One text for a single number and for a vector of neighbouring ones: V is T, or Vector<T>.
#pragma once
#include <cmath>
#include <type_traits>

#include "common/simd.hpp"

template <class V>
inline constexpr int lanes = Lanes<V>::count;
template <>
inline constexpr int lanes<float> = 1;
template <>
inline constexpr int lanes<double> = 1;

template <class V, class T>
V load(const T* p) {
  V v;
  std::memcpy(&v, p, sizeof v);
  return v;
}

// element(lane) for the only lane; vectors have theirs in common/simd.hpp.
inline void gather(auto element, float& v) { v = element(0); }
inline void gather(auto element, double& v) { v = element(0); }

// place(lane) = v[lane] for each lane
template <class V>
void scatter(V v, auto place) {
  if constexpr (lanes<V> == 1)
    place(0) = v;
  else
    for (int lane = 0; lane < lanes<V>; ++lane) place(lane) = v[lane];
}

// first, first + 1, ..., each rounded to the type.
template <class V>
V countFrom(double first) {
  if constexpr (std::is_same_v<V, F64>)
    return F64{first, first + 1};
  else if constexpr (std::is_same_v<V, F32>)
    return F32{float(first), float(first + 1), float(first + 2), float(first + 3)};
  else
    return static_cast<V>(first);
}

inline bool any(bool mask) { return mask; }
inline bool any(I32 mask) { return signs(mask) != 0; }
inline bool any(I64 mask) { return signs(mask) != 0; }

inline float select(bool which, float a, float b) { return which ? a : b; }
inline double select(bool which, double a, double b) { return which ? a : b; }

inline float magnitude(float x) { return std::fabs(x); }
inline double magnitude(double x) { return std::fabs(x); }
inline F32 magnitude(F32 x) { return (F32)((I32)x & 0x7FFFFFFF); }
inline F64 magnitude(F64 x) { return (F64)((I64)x & 0x7FFFFFFFFFFFFFFF); }

// x, which is not negative, with the sign of s.
inline float withSign(float x, float s) { return std::copysign(x, s); }
inline double withSign(double x, double s) { return std::copysign(x, s); }
inline F32 withSign(F32 x, F32 s) { return (F32)((I32)x | ((I32)s & ~0x7FFFFFFF)); }
inline F64 withSign(F64 x, F64 s) { return (F64)((I64)x | ((I64)s & ~0x7FFFFFFFFFFFFFFF)); }

template <class V, class T>
void put(T* p, V v) {
  std::memcpy(p, &v, sizeof v);
}

// Calls step(V{}, i) for all i from begin to end: for several at a time as long as there are as many, then
// one by one.
template <class T, class F>
[[gnu::always_inline]] inline void abreast(std::int64_t begin, std::int64_t end, F step) {
  constexpr std::int64_t n = lanes<Vector<T>>;
  for (; begin + n <= end; begin += n) step(Vector<T>{}, begin);
  for (; begin < end; ++begin) step(T{}, begin);
}
