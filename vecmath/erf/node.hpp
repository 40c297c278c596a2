// The error functions from tables at evenly spaced points, and short series around them.
#pragma once
#include <cmath>
#include <limits>

#include "common/bits.hpp"
#include "tables/erf.hpp"
#include "vecmath/frame/dispatch.hpp"

namespace vecmath {

// The point nearest to u >= 0, where `steps` points make 1
template <class V>
struct Node {
  Integers<V> row;
  V at;
};
template <int steps, class V>
Node<V> nearestNode(V u) {
  using T = typename Lanes<V>::Element;
  constexpr T shifter =
      T(Bits<T>(1) << (std::numeric_limits<T>::digits - 1)) / steps;  // its last digit is a step
  const V shifted = u + constant<shifter>;
  return {(Integers<V>)shifted & 0x1FFF, shifted - constant<shifter>};
}

}  // namespace vecmath
