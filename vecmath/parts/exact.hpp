// Sums and products together with what their rounding loses, for vectors and for numbers, long doubles among
// them. The last digits of results depend on the order of these operations: it stays as it is.
#pragma once
#include <concepts>
#include <limits>

#include "common/simd.hpp"

namespace vecmath {

// A long number. `high` is the number rounded, or only a head of it, half as many digits, whose products with
// other heads are exact.
template <class N>
struct Pair {
  N high, low;
};
using ::sum;
template <class N>
N sum(Pair<N> a) {
  return a.high + a.low;
}

// ---- Heads and halves ----

template <class V>
constexpr int allDigits = isFloat<V> ? 24 : 53;

// The leading digits, 12 or 26 if not told otherwise; the others are cut off.
template <int digits = 0, class V>
V head(V x) {
  constexpr int kept = digits == 0 ? allDigits<V> / 2 : digits;
  constexpr auto mask = typename Lanes<Integers<V>>::Element{-1} << (allDigits<V> - kept);
  return (V)((Integers<V>)x & mask);
}
// A head to the nearest and the rest, both of them short enough for exact products; from the bits of vectors,
// by multiplication in single numbers, which must be far from overflow. The two differ in x midway between
// heads.
template <class V>
Pair<V> split(V x) {
  constexpr auto half = typename Lanes<Integers<V>>::Element{1} << (isFloat<V> ? 11 : 26);
  const V high = head((V)((Unsigned<V>)x + half));
  return {high, x - high};
}
// A splitter near 2^k leaves all but k digits to the head.
template <class N>
Pair<N> split(N x, std::type_identity_t<N> splitter) {
  const N scaled = x * splitter, high = scaled - (scaled - x);
  return {high, x - high};
}
template <std::floating_point T>
Pair<T> split(T x) {
  constexpr int half = (std::numeric_limits<T>::digits + 1) / 2;
  return split(x, static_cast<T>((1ull << half) + 1));
}

// ---- Exact sums and products ----

// a + b - sum
template <class N>
N lost(N a, N b, N sum) {
  const N share = sum - a;
  return (a - (sum - share)) + (b - share);
}
template <class N>
Pair<N> add(N a, N b) {
  const N sum = a + b;
  return {sum, lost(a, b, sum)};
}
// The same for |a| >= |b|, or where a is zero
template <class N>
Pair<N> addSmaller(N a, N b) {
  const N sum = a + b;
  return {sum, (a - sum) + b};
}
// Adds a smaller number to a long one, whose low part gathers what is lost.
template <class N>
void accumulate(Pair<N>& a, N b) {
  const Pair<N> sum = addSmaller(a.high, b);
  a = {sum.high, a.low + sum.low};
}
// a b - product, of halves
template <class N>
N lostInProduct(Pair<N> a, Pair<N> b, N product) {
  return (((a.high * b.high - product) + a.high * b.low) + a.low * b.high) + a.low * b.low;
}
template <class V>
Pair<V> multiply(V a, V b) {
  const V product = a * b;
  return {product, lostInProduct(split(a), split(b), product)};
}

// ---- Long numbers with short heads: 78 digits or more in double ----

// a + b + rest, where |a| >= |b|
template <class V>
Pair<V> join(V a, V b, V rest) {
  const V high = head(a + b);
  return {high, ((a - high) + b) + rest};
}
template <class V>
Pair<V> join(V a, V rest) {
  const V high = head(a);
  return {high, (a - high) + rest};
}
template <class V>
Pair<V> multiply(Pair<V> a, Pair<V> b) {
  return join(a.high * b.high, a.high * b.low + a.low * sum(b));
}
template <class V>
Pair<V> divide(Pair<V> a, Pair<V> b) {
  const V inverse = 1 / sum(b), high = head(sum(a) * inverse);
  return {high, ((a.high - high * b.high) + (a.low - high * b.low)) * inverse};
}
// What the square has beyond that of the head
template <class V>
V squareRest(Pair<V> a) {
  return (a.high + sum(a)) * a.low;
}
// The root of a + b + rest, a and b >= 0. (That of 0 is 0, for the smallest normal number changes no other
// divisor.)
template <class V>
Pair<V> root(V a, V b, V rest) {
  const V large = max(a, b), small = min(a, b), r = sqrt((large + small) + rest), high = head(r);
  using T = typename Lanes<V>::Element;
  return {high,
          (((large - high * high) + small) + rest) / max(r + high, V{} + std::numeric_limits<T>::min())};
}

}  // namespace vecmath
