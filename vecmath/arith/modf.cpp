// The integer part and the fraction of a number, both with its sign. The results are exact, so that one
// kernel serves all accuracies.
#include <cmath>

#include "vecmath/frame/dispatch.hpp"

namespace vecmath {

namespace {

template <class V>
struct Modf : Kernel {
  using T = typename Lanes<V>::Element;

  static Integers<V> eval(V x, V& whole, V& fraction) {
    whole = rounded<_MM_FROUND_TRUNC>(x);
    const V rest = x - whole;
    fraction = flipSign(abs(rest), x);  // an integral number leaves +0
    return unordered(rest, rest);       // infinities and NaNs
  }
  static int special(T x, T& whole, T& fraction) {
    whole = std::isnan(x) ? x + x : x;
    fraction = std::isnan(x) ? x + x : std::copysign(T{0}, x);
    return noError;
  }
};

}  // namespace

ARQ_EXPORT_ALL(Modf, 0.94f, 1.71f)

}  // namespace vecmath
