// The powers that the kernels leave over: those of negative bases and those near the limits of the format.
#pragma once
#include <limits>

#include "vecmath/parts/power.hpp"
#include "vecmath/pow/cores.hpp"

namespace vecmath {

// Which elements have a power that a positive base tells: negative ones to integers, and zeros to positive
// exponents. The other lanes count as 1^0.
template <class V>
struct Bases {
  Integers<V> usable, zero, negative;  // whose result is the power, zero, negative
  V base, exponent;

  Bases(V x, V y) {
    using T = typename Lanes<V>::Element;
    const auto isFinite = [](V x) {  // by the bits, or a NaN would raise a flag
      return (Integers<V>)abs(x) < (Integers<V>)constant<std::numeric_limits<T>::infinity()>;
    };
    constexpr int cut = _MM_FROUND_TO_ZERO | _MM_FROUND_NO_EXC;
    const Integers<V> finite = isFinite(x) & isFinite(y);
    const Integers<V> integral = finite & (rounded<cut>(y) == y);
    const V half = masked(integral, y) * T{0.5};
    negative = (Integers<V>)x < 0;
    usable = finite & (~negative | integral) & (x != 0);
    negative &= rounded<cut>(half) != half;
    zero = finite & (x == 0) & ((Integers<V>)y > 0) & (y != 0);
    base = select(usable, abs(x), constant<T{1}>);
    exponent = masked(usable, y);
  }
  // Lanes without a result come back marked.
  Integers<V> put(V power, Integers<V> served, V& r) const {
    served &= usable;
    r = flipSign(masked(served, power), (V)negative);
    return ~(served | zero);
  }
};

// Missing numbers and zeros are common, and need no power: those lanes are served first, and the others by
// general(x, y, r) if there are any.
template <class V>
Integers<V> missingFirst(V x, V y, V& r, auto general) {
  const Integers<V> missing = unordered(x, y) & (x != 1) & (y != 0);  // 1^y and x^0 are 1 all the same
  const Integers<V> zero = ((Integers<V>)x == 0) & ((Integers<V>)y > 0) & (y != 0);
  const Integers<V> served = missing | zero;
  const V settled = sum(masked(missing, x), masked(missing, y));
  r = settled;
  if (signs(~served) == 0) return ~served;
  const Integers<V> left = general(x, y, r);
  r = select(served, settled, r);
  return left & ~served;
}

template <PowKind kind, class V>
Integers<V> powAgain(V x, V y, V& r) {
  return missingFirst(x, y, r, [](V x, V y, V& r) {
    const Bases<V> bases(x, y);
    if (signs(bases.usable) == 0) return bases.put(V{}, Integers<V>{}, r);
    const Power<kind, V> power(bases.base, bases.exponent);
    return bases.put(power.normal(), power.isNormal(), r);
  });
}
inline I64 powxAgain(F64 x, F64 y, F64& r) { return powAgain<PowKind::powx>(x, y, r); }

// Powx of floats is that of doubles, rounded. Those need not be right to the last digit, unless they lie next
// to the middle between two floats, as powers of small integers may, or become subnormal.
inline I64 powToFloat(F64 x, F64 y, F64& r) {
  const I64 outside = power::powExtended<power::Ending::exact, power::powxLimit>(x, y, r);
  const I64 nearMiddle = (I64)(((U64)r - 0x0FFFFFF0) & 0x1FFFFFFF) < 0x20;
  return outside | nearMiddle | ((I64)r < (I64)constant<0x1p-126>);
}
inline I32 powxInDoubles(F32 x, F32 y, F32& r) {
  const Bases<F32> bases(x, y);
  if (signs(bases.usable) == 0) return bases.put(F32{}, I32{}, r);
  const F64 base[] = {widenLow(bases.base), widenHigh(bases.base)};
  const F64 exponent[] = {widenLow(bases.exponent), widenHigh(bases.exponent)};
  F64 low, high;
  const I64 unsure[] = {powToFloat(base[0], exponent[0], low), powToFloat(base[1], exponent[1], high)};
  if (signs(bases.usable & evenLanes((I32)(unsure[0] < 0), (I32)(unsure[1] < 0))) == 0)
    return bases.put(narrow(low, high), bases.usable, r);
  const auto exact = [](F64 x, F64 y, F64& r) {
    const Power<PowKind::powx, F64> power(x, y);
    r = masked(power.isNormal(), power.normal());
    return (I32)power.isNormal();
  };
  const I32 served[] = {exact(base[0], exponent[0], low), exact(base[1], exponent[1], high)};
  return bases.put(narrow(low, high), evenLanes(served[0], served[1]), r);
}
inline I32 powxAgain(F32 x, F32 y, F32& r) { return missingFirst(x, y, r, powxInDoubles); }

}  // namespace vecmath
