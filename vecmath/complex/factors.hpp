// What exponentials, sines and tangents are products of: the real sine and cosine and the hyperbolic ones.
#pragma once
#include "tables/complex.hpp"
#include "vecmath/complex/numbers.hpp"
#include "vecmath/parts/exp_parts.hpp"
#include "vecmath/parts/periodic.hpp"

namespace vecmath {

// The point of the circle nearest to x. Unlike `reduceToCircle` this keeps all digits where x is as close to
// a multiple of pi/2 as a double can be.
inline Turn<F64> pointNear(F64 x) {
  const auto [n, bits] = nearest(x * constant<0x1.45f306dc9c883p6>);
  const F64 second = n * constant<0x1.0b4611a6p-41>, third = n * constant<0x1.3198a2ep-76>;
  const F64 a = x - n * constant<0x1.921fb544p-7>, b = a - second, rest = b - third;
  return {(I64)bits & 511, rest,
          ((a - b) - second) + (((b - rest) - third) - n * constant<0x1.b839a252049c1p-111>)};
}

// An angle with something added, which may be more than was left of it
inline Turn<F64> continued(const Turn<F64>& angle, F64 low) {
  const LongF64 rest = add(angle.rest, low);
  return {angle.point, rest.high, rest.low + angle.restLow};
}
// The sine and the cosine of an angle. The largest products are exact, those of a head of the rest r.
inline SinCos<LongF64> onCircle(const Turn<F64>& angle) {
  const auto [point, r, rLow] = angle;
  F64 row[4];
  lookup(complexCircle, point, row);
  const auto [sine, sineLow, cosine, cosineLow] = row;
  const F64 z = r * r, less = Circle<F64>::cosineRest(z) * z;  // cos r - 1
  const F64 rest = rLow + Circle<F64>::sineRest(z) * z * r;
  const F64 most = head(r), more = (r - most) + rest;  // of sin r
  const F64 wholeSine = sine + sineLow, wholeCosine = cosine + cosineLow;
  const LongF64 s = addSmaller(sine, cosine * most), c = addSmaller(cosine, -(sine * most));
  const F64 sLow = (sineLow + wholeSine * less) + (wholeCosine * more + cosineLow * most);
  const F64 cLow = (cosineLow + wholeCosine * less) - (wholeSine * more + sineLow * most);
  return {{s.high, s.low + sLow}, {c.high, c.low + cLow}};
}
// The sine and the cosine of x, |x| up to 65536; `low` may continue x.
template <class N>
requires std::is_same_v<N, LongF64> SinCos<LongF64> circular(F64 x, auto... low) {
  Turn<F64> angle = pointNear(abs(x));
  ((angle = continued(angle, flipSign(low, x))), ...);
  const SinCos<LongF64> r = onCircle(angle);
  return {flipSign(r.sine, x), r.cosine};
}
template <class N>
requires std::is_same_v<N, F64> SinCos<F64> circular(F64 x) {  // from the nearest quarter turn
  const auto quarters = nearest(x * constant<0x1.45f306dc9c883p-1>);
  const F64 r = withoutMultiple<0x1.921fb544p0, 0x1.0b4611a626331p-34>(x, quarters.n), z = r * r;
  const F64 sine =  // as a product, which keeps the sign of zero
      r * (1 + z * horner<-1 / 6.0, 1 / 120.0, -1 / 5040.0, 1 / 362880.0, -1 / 39916800.0>(z));
  const F64 cosine =
      1 + z * horner<-1 / 2.0, 1 / 24.0, -1 / 720.0, 1 / 40320.0, -1 / 3628800.0, 1 / 479001600.0>(z);
  const I64 swapped = odd(quarters), bits = (I64)quarters.bits << 62;  // the second digit's sign bit
  return {flipSign(select(swapped, cosine, sine), (F64)bits),
          flipSign(select(swapped, sine, cosine), (F64)(bits ^ swapped))};
}

// x = k ln 2 / 128 + rest, with k in the lowest bits of `shifted`
struct PowerStep {
  F64 shifted, rest, restLow;
  explicit PowerStep(F64 x) {
    constexpr double shift = explog::shifter<double>;
    shifted = x * constant<184.6649652337873> + constant<shift>;
    const F64 k = shifted - constant<shift>;
    const F64 most = x - k * constant<0.005415212347998022>, little = k * constant<1.2655086083325438e-13>;
    rest = most - little;
    restLow = (most - rest) - little;
  }
  // The same for k - 128 and -k - 128, which halve the power
  F64 half() const { return shifted - constant<128.0>; }
  F64 oppositeHalf() const { return constant<2 * explog::shifter<double> - 128> - shifted; }
};

// 1/2 and 1/24 with what the term after them, r^6 / 720, comes to for |r| <= ln 2 / 256
constexpr double nearHalf = 0.4999999999999907, near24th = 0.04166667684879332;

// The exponential and the hyperbolic functions have short leading parts.

// e^x for |x| up to 700; `low` may continue x.
template <class N>
N exponential(F64 x, auto... low) {
  const PowerStep step(x);
  const F64 r = step.rest;
  if constexpr (std::is_same_v<N, F64>) {
    const F64 power = explog::power<exp2By128Nearest>(step.shifted);
    return power + power * (r + r * r * horner<1 / 2.0, 1 / 6.0>(r));
  } else {
    F64 high, rest;
    explog::power<exp2By128>(step.shifted, high, rest);
    const F64 more = r * r * horner<nearHalf, 1 / 6.0, near24th, 1 / 120.0>(r);
    return join(high, high * (r + (more + (step.restLow + ... + (low + low * r)))), rest);
  }
}

// With 2^(k/128) next to e^|x|, A = 2^(k/128) / 2, B = 2^(-k/128) / 2 and what is left of |x|, r:
//   cosh |x| = (A + B) cosh r + (A - B) sinh r,   sinh |x| = (A - B) cosh r + (A + B) sinh r
template <class N>
SinCos<N> hyperbolic(F64 x) {
  const PowerStep step(abs(x));
  const F64 r = step.rest, z = r * r;
  const F64 cosh1 = z * horner<nearHalf, near24th>(z);        // cosh r - 1
  const F64 sinh1 = (z * r) * horner<1 / 6.0, 1 / 120.0>(z);  // sinh r - r
  if constexpr (std::is_same_v<N, F64>) {
    const F64 a = explog::power<exp2By128Nearest>(step.half()),
              b = explog::power<exp2By128Nearest>(step.oppositeHalf());
    const F64 plus = a + b, minus = a - b, sinh = r + sinh1;
    return {withSignOf(x, abs(minus + (minus * cosh1 + plus * sinh))), plus + (plus * cosh1 + minus * sinh)};
  } else {
    F64 a, aLow, b, bLow;
    explog::power<exp2By128>(step.half(), a, aLow);
    explog::power<exp2By128>(step.oppositeHalf(), b, bLow);
    const LongF64 plus = addSmaller(a, b), minus = addSmaller(a, -b), first = multiply(plus.high, r);
    const F64 plusLow = plus.low + (aLow + bLow), minusLow = minus.low + (aLow - bLow);
    const LongF64 cosh = join(plus.high, minus.high * (r + sinh1), plusLow + plus.high * cosh1);
    const F64 sum = minus.high + first.high;
    const LongF64 sinh =
        join(sum, ((minus.high - sum) + first.high) + first.low,
             (minusLow + plus.high * (step.restLow + sinh1)) + (minus.high * cosh1 + plusLow * r));
    return {flipSign(sinh, x), cosh};
  }
}

}  // namespace vecmath
