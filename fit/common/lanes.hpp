// One text for a single number and for a vector of neighbouring ones: V is T, or Vector<T>.
#pragma once
#include <cmath>
#include <type_traits>

#include "common/simd.hpp"

namespace fit {

template <class V>
inline constexpr int lanes = Lanes<V>::count;
template <>
inline constexpr int lanes<float> = 1;
template <>
inline constexpr int lanes<double> = 1;

// The type of the numbers in V.
template <class V>
using Number = std::conditional_t<std::is_same_v<V, float> || std::is_same_v<V, F32>, float, double>;

// The names of common/simd.hpp for single numbers.
using ::abs, ::gather, ::load, ::max, ::min, ::select, ::store, ::withSignOf;
using std::abs;
inline float select(bool which, float a, float b) { return which ? a : b; }
inline double select(bool which, double a, double b) { return which ? a : b; }
inline float withSignOf(float x, float y) { return std::copysign(y, x); }
inline double withSignOf(double x, double y) { return std::copysign(y, x); }
inline float min(float a, float b) { return a < b ? a : b; }
inline double min(double a, double b) { return a < b ? a : b; }
inline float max(float a, float b) { return a > b ? a : b; }
inline double max(double a, double b) { return a > b ? a : b; }
inline void store(float* p, float x) { *p = x; }
inline void store(double* p, double x) { *p = x; }
inline void gather(auto element, float& v) { v = element(0); }
inline void gather(auto element, double& v) { v = element(0); }

template <class V, class T>
V load(const T* p) {
  V v;
  std::memcpy(&v, p, sizeof v);
  return v;
}

// Points to a number that all lanes get.
template <class T>
struct Shared {
  const T* p;
  Shared operator+(std::int64_t i) const { return {p + i}; }
  T operator[](std::int64_t i) const { return p[i]; }
};
template <class V, class T>
V load(Shared<T> number) {
  V v;
  gather([=](int) { return number[0]; }, v);
  return v;
}

// Column k holds row(lane)[k] for each lane: half as many loads as by gather.
inline void gatherRows(auto row, float (&column)[4]) { std::memcpy(column, row(0), sizeof column); }
inline void gatherRows(auto row, double (&column)[4]) { std::memcpy(column, row(0), sizeof column); }
inline void gatherRows(auto row, F32 (&column)[4]) {
  for (int lane = 0; lane < 4; ++lane) load(row(lane), column[lane]);
  _MM_TRANSPOSE4_PS(column[0], column[1], column[2], column[3]);
}
inline void gatherRows(auto row, F64 (&column)[4]) {
  for (int k = 0; k < 4; k += 2) {
    const F64 a = load<F64>(row(0) + k), b = load<F64>(row(1) + k);
    column[k] = __builtin_shuffle(a, b, I64{0, 2});
    column[k + 1] = __builtin_shuffle(a, b, I64{1, 3});
  }
}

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

template <class V>
V truncated(V x) {
  if constexpr (lanes<V> == 1)
    return std::trunc(x);
  else
    return rounded<_MM_FROUND_TO_ZERO | _MM_FROUND_NO_EXC>(x);
}

// Integral numbers from 0 to 2^30 as integers.
inline void storeIntegers(std::int64_t* p, float v) { *p = static_cast<std::int64_t>(v); }
inline void storeIntegers(std::int64_t* p, double v) { *p = static_cast<std::int64_t>(v); }
inline void storeIntegers(std::int64_t* p, F64 v) {
  const F64 magic = broadcast(0x1p52);  // the sum ends in the bits of the integer
  const I64 integers = (I64)(v + magic) - (I64)magic;
  std::memcpy(p, &integers, sizeof integers);
}
inline void storeIntegers(std::int64_t* p, F32 v) {
  const I32 integers = __builtin_convertvector(v, I32);
  const I64 halves[] = {widenLow(integers), widenHigh(integers)};
  std::memcpy(p, halves, sizeof halves);
}

// Calls step(V{}, i) for all i from begin to end: for several at a time as long as there are as many, then
// one by one.
template <class T, class F>
[[gnu::always_inline]] inline void abreast(std::int64_t begin, std::int64_t end, F step) {
  constexpr std::int64_t n = lanes<Vector<T>>;
  for (; begin + n <= end; begin += n) step(Vector<T>{}, begin);
  for (; begin < end; ++begin) step(T{}, begin);
}

}  // namespace fit
