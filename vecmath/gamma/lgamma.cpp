// ln |Gamma(x)|, within 0.51 ulp (float 0.9 ulp)
#include <cmath>

#include "common/extended.hpp"
#include "vecmath/frame/dispatch.hpp"

namespace vecmath {

namespace {

template <class V>
struct LGamma : OneByOne<V> {
  using T = typename Lanes<V>::Element;
  static constexpr char name[] = "LGamma";
  static constexpr X87 x87 = isFloat<V> ? X87::masks : X87::precision64;
  static constexpr T last = isFloat<V> ? 4.08500308e36 : 2.5599833278516383e305;

  static int special(T x, T& y) {
    if (x > last && x <= std::numeric_limits<T>::max()) {
      y = opaque(std::numeric_limits<T>::max()) * 2;
      return overflow;
    }
    y = lnGamma(x);
    return std::isinf(y) && std::isfinite(x) ? singularity : noError;
  }
};

}  // namespace

ARQ_EXPORT_ALL(LGamma, 65.75f, 146.418f)

}  // namespace vecmath
