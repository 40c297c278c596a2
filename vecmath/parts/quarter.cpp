#include "vecmath/parts/quarter.hpp"

#include <algorithm>
#include <initializer_list>

#include "vecmath/parts/exact.hpp"

namespace vecmath {

namespace {

// An integer's last two digits
I64 lastDigits(F64 x) { return (I64)(x + 0x1.8p52) & 3; }

// |x| < 2^30: subtract an even multiple of pi/4 in parts whose products with it are exact. Below 2^23 longer
// parts, and so fewer, will do.
Turn<F64> subtractEighths(F64 x) {
  const F64 whole = rounded<_MM_FROUND_TRUNC>(x * 0x1.45f306dc9c883p0);
  const F64 quarters = rounded<_MM_FROUND_CEIL>(whole * 0.5), n = 2 * quarters;
  Pair<F64> few{x - 0x1.921fb54p-1 * n, F64{}};
  accumulate(few, -0x1.10b4612p-31 * n);
  accumulate(few, 0x1.676733cp-61 * n);
  few.low -= 0x1.1701b839a252p-89 * n;

  Pair<F64> many{x - 0x1.921fap-1 * n, F64{}};
  accumulate(many, -0x1.54443p-21 * n);
  accumulate(many, 0x1.73dcap-44 * n);
  many = addSmaller(many.high, many.low);
  accumulate(many, 0x1.3b39ap-64 * n);
  many.low -= 0x1.45c06e0e68948p-87 * n;

  const I64 small = x < 0x1p23;
  return {lastDigits(quarters), select(small, few.high, many.high), select(small, few.low, many.low)};
}

// Any size: multiply with 4/pi, of which only the groups of digits count that don't give whole turns. x is
// split in two, so that each product with a group is exact.
Turn<F64> multiplyWithDigits(F64 x) {
  const auto groupOf = [](std::int64_t bits) { return std::max<int>((bits >> 52) - 1053, 0) / 25; };
  const I64 groups = lanewise<I64>([&](int lane) { return groupOf(((I64)x)[lane]); });
  const auto t = [at = Rows64(groups)](int k) { return lookup(fourByPi + k, at); };
  const F64 scaled = x * 0x1p-200;  // the groups are larger by as much
  const F64 high = head(scaled), low = scaled - high;

  // The upper end of the product, without its whole turns (of 8 units)
  F64 sum = t(0) * low + high * t(1), error = (t(0) * low - sum) + high * t(1);
  const auto wholeTurns = [&](int lane) {
    return std::int64_t{-1} << ((1090 - (((I64)x)[lane] >> 52) + 25 * groups[lane]) & 63);  // of small x: any
  };
  sum -= (F64)((I64)(sum + error) & lanewise<I64>(wholeTurns));
  const F64 a = sum + t(1) * low, b = a + high * t(2);
  error = (error + ((sum - a) + t(1) * low)) + ((a - b) + high * t(2));

  const F64 whole = rounded<_MM_FROUND_TRUNC>(((b + error) + t(2) * low) + high * t(3));
  const F64 quarters = rounded<_MM_FROUND_CEIL>(whole * 0.5), fraction = b - whole;
  Pair<F64> rest{(fraction + error) + (whole - 2 * quarters), error + (fraction - (fraction + error))};
  for (const F64 product : {t(2) * low, high * t(3), t(3) * low, high * t(4), t(4) * low, high * t(5),
                            t(5) * low + high * t(6), t(6) * low + high * t(7)})
    accumulate(rest, product);

  // pi/4 times the rest: the leading digits of both have an exact product.
  const F64 last = low * t(7) + high * t(8), all = rest.high + last, shifter = all * 0x1.8p26;
  const F64 leading = (all + shifter) - shifter;
  rest.low += (rest.high - leading) + last;
  return {lastDigits(quarters), leading * 0x1.921fb4p-1,
          0x1.921fb4p-1 * rest.low + (rest.low + leading) * 0x1.4442d18469899p-25};
}

// An argument as one of 64 points of the circle and a rest r
struct Near {
  I64 point;
  F64 rest, restLow;
  F64 sine, cosine;  // sin r - r, cos r - 1

  explicit Near(F64 x) {
    const Turn<F64> q = reduceQuarter(x);
    const F64 shifted = q.rest * 0x1.45f306dc9c883p3 + 0x1.8p52, n = shifted - 0x1.8p52;
    point = 16 * q.point + (I64)shifted;
    const F64 a = q.rest - n * 0x1.921fb544p-4;
    rest = a - n * 0x1.0b4611a6p-38;
    restLow = (((q.restLow - n * 0x1.0b4611a6p-38) - n * 0x1.3198a2e037073p-73) - rest) + a;
    const F64 z = rest * rest;
    sine = horner<-0x1.5555555555555p-3, 0x1.1111111111111p-7, -0x1.a01a01a01a01ap-13, 0x1.71de3a556c734p-19>(
               z) *
           z * rest;
    cosine = horner<-0.5, 0x1.5555555555555p-5, -0x1.6c16c16c16c17p-10, 0x1.a01a01a01a01ap-16>(z) * z;
  }
};

// The sine at `point`, which is that of the argument or a quarter turn on. Functions with one result and with
// two add the small terms in different order.
F64 sineAlone(const Near& r, I64 point) {
  F64 row[4];
  lookup(circleCoarse, point & 63, row);
  const auto& [slopeHigh, slopeLow, high, low] = row;
  const F64 slope = slopeLow + slopeHigh;
  const F64 a = high + slopeHigh * r.rest, b = a + slopeLow * r.rest;
  F64 sum = ((r.sine * slope + r.cosine * high) + slopeHigh * r.rest) + slopeLow * r.rest;
  sum = (sum + a) - a;
  sum = (sum + b) - b;
  return ((sum + r.restLow * (slope - r.rest * high)) + low) + high;
}
F64 sineOfPair(const Near& r, I64 point) {
  F64 row[4];
  lookup(circleCoarse, point & 63, row);
  const auto& [slopeHigh, slopeLow, high, low] = row;
  const F64 slope = slopeLow + slopeHigh;
  const F64 a = high + slopeHigh * r.rest, b = a + slopeLow * r.rest;
  const F64 small = (r.sine * slope + r.cosine * high) + ((slope - high * r.rest) * r.restLow + low);
  return b + ((small + (slopeHigh * r.rest + (high - a))) + (slopeLow * r.rest + (a - b)));
}

}  // namespace

Turn<F64> reduceQuarter(F64 x) {
  const F64 size = abs(x);
  const I64 huge = size >= 0x1p30;
  Turn<F64> q = signs(huge) == 0 ? Turn<F64>{} : multiplyWithDigits(masked(huge, size));
  if (signs(~huge) != 0) {
    const Turn<F64> other = subtractEighths(masked(~huge, size));
    q = {(I64)select(huge, (F64)q.point, (F64)other.point), select(huge, q.rest, other.rest),
         select(huge, q.restLow, other.restLow)};
  }
  const F64 rest = q.rest + q.restLow, restLow = (q.rest - rest) + q.restLow;
  const I64 negative = x < 0;
  return {((q.point ^ negative) - negative) & 3, flipSign(rest, x), flipSign(restLow, x)};
}

[[gnu::flatten]] F64 sineByQuarters(F64 x) {
  const Near r(x);
  return sineAlone(r, r.point);
}
[[gnu::flatten]] F64 cosineByQuarters(F64 x) {
  const Near r(x);
  return sineAlone(r, r.point + 16);
}
[[gnu::flatten]] void sineAndCosineByQuarters(F64 x, F64& sine, F64& cosine) {
  const Near r(x);
  sine = sineOfPair(r, r.point);
  cosine = sineOfPair(r, r.point + 16);
}

}  // namespace vecmath
