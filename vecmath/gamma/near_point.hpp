// ln Gamma from 1/16 to 256, by polynomials around 32 points in every binade. Two of them, 1 and 2, are its
// zeros.
#pragma once
#include "tables/gamma.hpp"
#include "vecmath/parts/exact.hpp"

namespace vecmath {

constexpr double firstPoint = 0x1p-4, lastPoint = 0x1p8;

// The point next to x + shift. In the small x that need it, 1 is all that is ever added.
struct NearPoint {
  I64 row;
  F64 distance;
  explicit NearPoint(F64 x, F64 shift = F64{}) {
    constexpr int places = 52 - 5;  // of a number's bits, behind those that count the points
    constexpr std::int64_t first = std::bit_cast<std::int64_t>(firstPoint) >> places;
    const I64 point = ((I64)(x + shift) + (std::int64_t{1} << (places - 1))) >> places;
    row = point - first;
    distance = x - ((F64)(point << places) - shift);
  }
};

// ln Gamma there, right to some 58 digits for doubles
template <class T>
Pair<F64> lnGamma(const NearPoint& p) {
  const F64 f = p.distance, z = f * f;
  if constexpr (sizeof(T) == 4) {
    F64 c[6];
    lookup(lnGammaFloat, p.row, c);
    return {c[0], f * ((c[1] + z * (c[3] + z * c[5])) + f * (c[2] + z * c[4]))};
  } else {
    F64 c[10];  // the third holds what the first two lack, in halves
    lookup(lnGammaDouble, p.row, c);
    const F64 rest = (F64)((I64)c[2] & -(std::int64_t{1} << 32)), restOfSlope = (F64)((U64)c[2] << 32);
    const F64 even = c[3] + z * (c[5] + z * (c[7] + z * c[9])), odd = c[4] + z * (c[6] + z * c[8]);
    const F64 bend = f * (even + f * odd), slope = c[1] + bend;
    const F64 upperF = head(f), upperSlope = head(slope);
    const Pair<F64> sum = addSmaller(c[0], upperF * upperSlope);
    const F64 lowerSlope = ((c[1] - upperSlope) + bend) + restOfSlope;
    return {sum.high, (sum.low + rest) + ((f - upperF) * slope + upperF * lowerSlope)};
  }
}

}  // namespace vecmath
