// The tangent of half turns and of degrees, from the table of tangents
#pragma once
#include "vecmath/parts/tangent.hpp"
#include "vecmath/trig/scaled.hpp"

namespace vecmath {

template <class V>
Integers<V> rowOf(const Steps<V>& a) {
  return a.count & (2 * pointsAQuarter<V> - 1);
}

// Where nothing is left of a multiple of a quarter turn, `tangent` knows neither the infinity nor the sign of
// the zero. Those of zeros are the argument's, those of infinities are not; both change with every half turn.
template <class V>
V withExactValues(V tangent, const Steps<V>& a, V x) {
  constexpr int quarter = pointsAQuarter<V>, toSign = 8 * sizeof(x[0]) - 1 - std::countr_zero(2u * quarter);
  const Integers<V> exact = (a.rest == 0) & ((a.count & (quarter - 1)) == 0), pole = (a.count & quarter) != 0;
  const V size = masked(pole, broadcast(std::numeric_limits<typename Lanes<V>::Element>::infinity()));
  const V turned = flipSign(size, (V)((Unsigned<V>)a.count << toSign));
  return select(exact, flipSign(turned, masked(~pole, x)), tangent);
}

}  // namespace vecmath
