// The vector steps of the inverse error functions in high accuracy. `value` serves all arguments in reach of
// the tables.
#pragma once
#include "vecmath/parts/erfinv_reduced.hpp"

namespace vecmath {

template <class V, const auto& rows>
struct ErfInvHA {
  static V value(V x) {
    using T = typename Lanes<V>::Element;
    constexpr Bits<T> exponents = bits(T(1)), twice = 2 * exponents;
    // Arguments beyond 1 are left to `special`; here they only must not lead outside of the table.
    const V a = min(abs(x), constant<T(1) - leastW<V>>), w = constant<T(1)> - a;
    const V scale = (V)(twice - ((Unsigned<V>)w & exponents));  // 1 / the power of two in w
    const V missing = scale * ((constant<T(1)> - w) - a);
    return flipSign(exactProduct<rows>(a, a - head(a), w, missing), x);
  }
};
using ErfInvFloatHA = ErfInvHA<F32, inverseErfFloatHA>;
using ErfInvDoubleHA = ErfInvHA<F64, inverseErfDoubleHA>;

// What lies in both tails beyond the quantile of x / 2 and its mirror image, x / 2 being a probability; at
// least the smallest w of the tables
template <class V>
V outerSides(V x) {
  using T = typename Lanes<V>::Element;
  return max(min(x, constant<T(2)> - x), constant<leastW<V>>);
}

template <class V, const auto& rows>
struct ErfcInvHA {
  static V value(V x) {
    using T = typename Lanes<V>::Element;
    const V d = constant<T(1)> - x;
    return exactProduct<rows>(d, (constant<T(1)> - head(d)) - x, outerSides(x));
  }
};
using ErfcInvFloatHA = ErfcInvHA<F32, inverseErfFloatHA>;
using ErfcInvDoubleHA = ErfcInvHA<F64, inverseErfDoubleHA>;

template <class V, const auto& rows>
struct CdfNormInvHA {
  static V value(V x) {
    using T = typename Lanes<V>::Element;
    const V twice = x + x, d = twice - constant<T(1)>;
    return exactProduct<rows>(d, twice - (constant<T(1)> + head(d)), outerSides(twice));
  }
};
using CdfNormInvFloatHA = CdfNormInvHA<F32, quantileFloatHA>;
using CdfNormInvDoubleHA = CdfNormInvHA<F64, quantileDoubleHA>;

}  // namespace vecmath
