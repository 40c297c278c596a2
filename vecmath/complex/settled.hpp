// The base of the elementary functions. A function F brings
//
//   of<N>(x, y)   both parts for doubles x and y, by way of numbers N: long ones for doubles, plain ones for
//                 floats, which are computed in doubles
//   single        the function of single numbers in extended precision, for the lanes that `aside` marks
//
// Those that report do so when finite parts, none of them zero, give an infinite one.
#pragma once
#include "vecmath/complex/extended.hpp"
#include "vecmath/complex/overflow.hpp"
#include "vecmath/complex/polar.hpp"
#include "vecmath/complex/products.hpp"
#include "vecmath/frame/dispatch.hpp"

namespace vecmath {

template <class V, auto function, bool reports = false>
struct Settled : Kernel {
  using Numbers = ComplexVector<V>;
  using Number = typename Lanes<Numbers>::Element;
  static constexpr X87 x87 = X87::precision64;
  static constexpr Sse sse =
      isFloat<V> ? Sse::masks : Sse::noFlush;  // floats are rounded as the caller wants

  static AllLanes<Numbers> eval(Numbers, Numbers&) { return {}; }
  static int special(Number z, Number& r) {
    r = rounded<typename Lanes<V>::Element>(function({z.re, z.im}));
    return reports ? overflowStatus<Excuse::zeroToo>(r, z) : noError;
  }
};

// K::of<N>(z) on all lanes but those of K::aside(z), which get a harmless number.
template <class K>
struct Vectorised;

}  // namespace vecmath
