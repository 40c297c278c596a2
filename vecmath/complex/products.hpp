// Sums of two products, which the products and quotients of complex numbers are made of: the products and
// their sum are kept in two parts, so that results are right to the last digit whatever cancels.
#pragma once
#include "vecmath/complex/overflow.hpp"
#include "vecmath/parts/exact.hpp"

namespace vecmath {

#if VECTOR_BYTES != 16
// What the product has lost is a double. One fused step gives it as exactly as the many steps of narrow
// vectors.
inline Pair<F64> multiply(F64 a, F64 b) {
  const F64 product = a * b;
  return {product, plusExact(-product, a, b)};
}
#endif

// a b + c d, for vectors of doubles. Single doubles of any size are multiplied as long doubles, which have
// the exponents for all their products.
template <class N>
struct TwoProducts {
  Pair<N> exact;
  N lost;   // what that has lost
  N plain;  // one addition, which gives a sum of zero its sign
  TwoProducts(N a, N b, N c, N d) {
    const Pair<N> p = multiply(a, b), q = multiply(c, d), sum = add(p.high, q.high), rest = add(p.low, q.low);
    plain = sum.high;
    exact.high = plain + rest.high;
    const Pair<N> last = add(sum.low, rest.low), low = add((plain - exact.high) + rest.high, last.high);
    exact.low = low.high;
    lost = low.low + last.low;
  }
};
// Long doubles that stand for the whole sum of both parts when they are rounded once more: where digits are
// lost, the last one is odd, so that none looks like halfway between two doubles.
inline long double toOdd(Pair<long double> a) {
  const auto [high, low] = add(a.high, a.low);
  std::uint64_t digits;
  std::memcpy(&digits, &high, sizeof digits);
  if (low == 0 || digits % 2 != 0) return high;
  return std::nextafter(high, std::copysign(std::numeric_limits<long double>::infinity(), low));
}
inline F64 settled(F64 result, F64 plain) { return select(result == 0, plain, result); }
inline long double settled(long double result, long double plain) { return result == 0 ? plain : result; }

// Marks the lanes with a part that is neither zero nor in [low, high). Purely real and purely imaginary
// numbers are common.
inline I64 outsideAndNotZero(const C64& z, double low, double high) {
  const auto marked = [=](F64 x) { return outsideBySign(abs(x), low, high) & (x != 0); };
  return marked(z.re) | marked(z.im);
}

template <class C, class I>
C harmless(const C& z, I aside) {  // or the lanes left aside would raise flags
  const auto part = [=](auto x) {
    return select(aside, constant<typename Lanes<decltype(x)>::Element(0.5)>, x);
  };
  return {part(z.re), part(z.im)};
}

auto notFinite(const auto& z) { return outside(z.re, 0, INFINITY) | outside(z.im, 0, INFINITY); }
// Marks the lanes that a second way on vectors can serve, those with finite parts. All zeros stand for lanes
// that don't need it.
inline I64 isServed(const C64& a, const C64& b) {
  const I64 digits = (I64)a.re | (I64)a.im | (I64)b.re | (I64)b.im;
  return (digits << 1 != 0) & ((notFinite(a) | notFinite(b)) >= 0);
}

// Vectors turn the sign of a NaN too, single numbers keep it.
inline C32 conjugate(C32 z) { return {z.re, -z.im}; }
inline C64 conjugate(C64 z) { return {z.re, -z.im}; }
template <class T>
Complex<T> conjugate(Complex<T> z) {
  return {z.re, std::isnan(z.im) ? z.im : -z.im};
}

template <class T>
bool isFinite(Complex<T> z) {
  return std::isfinite(z.re) && std::isfinite(z.im);
}
template <class T>
bool isInfinite(Complex<T> z) {
  return std::isinf(z.re) || std::isinf(z.im);
}
template <class T>
bool hasNaN(Complex<T> z) {
  return std::isnan(z.re) || std::isnan(z.im);
}
template <class T>
bool isZero(Complex<T> z) {
  return z.re == 0 && z.im == 0;
}
// The direction of an infinite number: its infinite parts as 1, the others as 0, signs kept
template <class T>
Complex<T> direction(Complex<T> z) {
  const auto one = [](T x) { return std::copysign(std::isinf(x) ? T{1} : T{0}, x); };
  return {one(z.re), one(z.im)};
}

}  // namespace vecmath
