// Tiny probabilities, beyond the reach of the tables of `erfinv_reduced.hpp`: erfc^-1(w) = F(y) / y with
// y = 1 / sqrt(-ln w), where F hardly changes
#pragma once
#include "tables/erfinv.hpp"
#include "vecmath/parts/exact.hpp"
#include "vecmath/parts/log_parts.hpp"

namespace vecmath {

// The result for x 2^exponent, below 2^-23, where x is a normal number. It is rounded nearly once.
template <const auto& rows>
F64 farOut(F64 x, F64 exponent) {
  const Pair<F64> ln = explog::lnInParts(x, explog::exponentField(x) + exponent);
  const Pair<F64> size = root(-ln.high, F64{}, -ln.low), y = divide({constant<1.0>, F64{}}, size);

  const F64 place = y.high * constant<128.0> - constant<4.5>;
  const F64 row = rounded<_MM_FROUND_TO_NEAREST_INT | _MM_FROUND_NO_EXC>(min(place, constant<27.0>));
  F64 c[12];
  lookup<rows>((I64)(row + constant<0x1p52>)&31, c);
  const F64 t = (place - row) + y.low * constant<128.0>, t2 = t * t;
  const F64 even = c[1] + t2 * (c[3] + t2 * (c[5] + t2 * (c[7] + t2 * (c[9] + t2 * c[11]))));
  const F64 odd = c[2] + t2 * (c[4] + t2 * (c[6] + t2 * (c[8] + t2 * c[10])));
  return c[0] * size.high + (c[0] * size.low + (even + t * odd) * sum(size));
}

// The second way of a kernel: it flags all but tiny probabilities, and subnormal doubles. Subnormal floats
// are flagged where they count as zeros. Flagged lanes are computed as if they held a tiny probability: what
// they do hold could raise flags that an element doesn't raise without neighbours.
template <const auto& rows>
I64 farOut(F64 x, F64& y, F64 exponent) {
  const I64 normal = x >= constant<0x1p-1022>, tiny = normal & (x < constant<1.0>);
  if (signs(tiny) != 0) y = farOut<rows>(select(tiny, x, constant<0x1p-60>), exponent);
  return ~tiny;
}
template <const auto& rows>
I32 farOut(F32 x, F32& y, F64 exponent) {
  const I32 tiny = (x > F32{}) & (x < constant<1.0f>);
  const F32 inside = select(tiny, x, constant<0x1p-60f>);
  if (signs(tiny) != 0)
    y = narrow(farOut<rows>(widenLow(inside), exponent), farOut<rows>(widenHigh(inside), exponent));
  return ~tiny;
}
// The same for a single number
template <const auto& rows>
double farOut(double x, double exponent) {
  const bool subnormal = x < 0x1p-1022;
  return farOut<rows>(broadcast(subnormal ? x * 0x1p64 : x),
                      broadcast(subnormal ? exponent - 64 : exponent))[0];
}

}  // namespace vecmath
