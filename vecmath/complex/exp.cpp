// e^(x + iy) = e^x cos y + i e^x sin y
//
//   float   0.501 ulp in both parts
//   double  HA 0.505 ulp      LA 2.1 ulp
#include "vecmath/complex/elementary.hpp"
#include "vecmath/complex/factors.hpp"

namespace vecmath {

namespace {

struct ExpOf {
  static constexpr char name[] = "Exp";
  static constexpr auto single = extCExp;
  static constexpr Sse sseOfFloats = Sse::byMode;
  static constexpr Reach reach = {600, 65536};  // beyond 600 the parts may be too small for two-part products
  template <class N>
  static C64 of(const C64& z) {
    const N size = exponential<N>(z.re);
    const auto [sine, cosine] = circular<N>(z.im);
    return {product(size, cosine), product(size, sine)};
  }
};
// All factors in two parts, but products rounded, and the sine and the cosine from one row of the table
struct QuickExpOf : ExpOf {
  template <class N>
  static C64 of(const C64& z) {
    const LongF64 size = exponential<LongF64>(z.re);
    const auto [point, r, restLow] = reduceToCircle(abs(z.im));
    F64 row[4];
    lookup(Circle<F64>::rows, point, row);
    const auto [cosineHigh, cosineRest, sine, sineLow] = row;
    const F64 cosine = cosineHigh + cosineRest, cosineLow = (cosineHigh - cosine) + cosineRest;
    const F64 square = r * r, less = Circle<F64>::cosineRest(square) * square;  // cos r - 1
    const F64 step = r + (restLow + Circle<F64>::sineRest(square) * square * r);
    const auto turned = [&](F64 at, F64 low, F64 change) {
      const LongF64 sum = {at + change, low + at * less};
      const F64 rest = ((at - sum.high) + change) + sum.low;
      return size.high * sum.high + (size.high * rest + size.low * (sum.high + rest));
    };
    return {turned(cosine, cosineLow, -sine * step), flipSign(turned(sine, sineLow, cosine * step), z.im)};
  }
};

template <class V>
using Exp = Elementary<V, ExpOf, 2>;
using QuickExp = Elementary<F64, QuickExpOf, 2>;

}  // namespace

ARQ_EXPORT(c, Exp, Exp<F32>, Exp<F32>, Exp<F32>, 23.394, 29.4f, 23.394f)
ARQ_EXPORT(z, Exp, QuickExp, Exp<F64>, QuickExp, 49.955, 62.51f, 49.955f)

}  // namespace vecmath
