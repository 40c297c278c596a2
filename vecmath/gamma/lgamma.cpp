// ln |Gamma(x)|, within 0.51 ulp (float 0.9 ulp). Positive floats are computed in vectors of doubles, all
// others one by one.
#include <cmath>

#include "common/extended.hpp"
#include "tables/gamma.hpp"
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/parts/log_parts.hpp"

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

// Up to 7/8 it is ln Gamma(x + 1) - ln x, from 512 on Stirling's series, between them a polynomial.
F64 ofPositive(F64 x) {
  const F64 ln = explog::lnLA(x);
  const I64 small = x < 0.875;
  const F64 t = min(x + masked(small, constant<1.0>), constant<0x1.fffffep8>);
  F64 c[12];
  lookup(lnGammaFloat, ((I64)t >> 50) - (std::bit_cast<std::int64_t>(0.875) >> 50), c);
  const F64 f = t - c[11], z = f * f;
  const F64 even = c[0] + z * (c[2] + z * (c[4] + z * (c[6] + z * (c[8] + z * c[10]))));
  const F64 odd = c[1] + z * (c[3] + z * (c[5] + z * (c[7] + z * c[9])));
  const F64 near = (even + f * odd) - masked(small, ln);
  const F64 far = ((x - 0.5) * ln - x) + (constant<0.9189385332046728> + constant<1 / 12.0> / x);
  return select(x >= 512, far, near);
}

struct LGammaFloat : LGamma<F32> {
  static I32 eval(F32 x, F32& y) {
    const F32 t = max(min(x, constant<last>), constant<0x1p-126f>);
    y = narrow(ofPositive(widenLow(t)), ofPositive(widenHigh(t)));
    return outsidePositive(x, 0x1p-126f, last);
  }
};

}  // namespace

ARQ_EXPORT(s, LGamma, LGammaFloat, LGammaFloat, LGammaFloat, 65.75f, 65.75f, 65.75f)
ARQ_EXPORT(d, LGamma, LGamma<F64>, LGamma<F64>, LGamma<F64>, 146.418f, 146.418f, 146.418f)

}  // namespace vecmath
