// The base of the complex functions whose special lanes go to the function of single numbers in extended
// precision. Those that report do so when finite parts, none of them zero, give an infinite one.
#pragma once
#include "vecmath/complex/extended.hpp"
#include "vecmath/complex/overflow.hpp"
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

}  // namespace vecmath
