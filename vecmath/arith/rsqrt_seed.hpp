// 1/sqrt(x) for normal doubles: the processor's float estimate y0, and the series that corrects it.
#pragma once
#include "common/simd.hpp"

namespace vecmath {

// x = 4^k m with m in [1/2, 2); 1/sqrt(x) is 2^-k times the estimate for m, which reads the fraction cut to
// a float's length. A power of two is put into the exponent as an integer. That wraps around for infinities
// and NaNs: the square of their seed would be subnormal, for which processors take as long as for dozens of
// roots.
inline F64 rsqrtSeed(F64 x) {
  const U64 bits = (U64)x;
  const U64 reduced = ((bits >> 29) & 0x00FFFFFF) | 0x3F000000;
  const F32 floats = evenLanes((F32)reduced, (F32)reduced);
  const U64 power = (bits + (2ull << 52)) >> 1 & 0x3FF0000000000000;
  return (F64)((U64)widenLow(rsqrtEstimate(floats)) + (512ull << 52) - power);
}

// ((1 - e)^(-1/2) - 1) / e, for e = 1 - x y0^2. Estimates are good to 1.5 * 2^-12, so that |e| < 2^-10.4.
inline F64 rsqrtSeries(F64 e) {
  return horner(e, 0.49999999999997785, 0.37500000000001366, 0.31250016501874495, 0.27343754675366555);
}

}  // namespace vecmath
