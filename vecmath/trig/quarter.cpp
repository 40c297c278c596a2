#include "vecmath/trig/quarter.hpp"

#include <bit>
#include <cmath>
#include <cstdint>
#include <initializer_list>

#include "tables/trig.hpp"

// A number and what its roundings have lost.
struct Exact {
  double high, low = 0;
  void add(double x) {
    const double sum = high + x;
    low += (high - sum) + x;
    high = sum;
  }
  void normalise() {
    const double sum = high + low;
    low = (high - sum) + low;
    high = sum;
  }
};

// |x| < 2^30: subtract an even multiple of pi/4 in parts whose products with it are exact.
static Quarter subtractEighths(double x) {
  const auto whole = static_cast<std::int64_t>(x * 0x1.45f306dc9c883p0);
  const double n = static_cast<double>(whole + (whole & 1));
  Exact rest{x};
  if (x < 0x1p23) {
    rest.high -= 0x1.921fb54p-1 * n;
    rest.add(-0x1.10b4612p-31 * n);
    rest.add(0x1.676733cp-61 * n);
    rest.low -= 0x1.1701b839a252p-89 * n;
  } else {
    rest.high -= 0x1.921fap-1 * n;
    rest.add(-0x1.54443p-21 * n);
    rest.add(0x1.73dcap-44 * n);
    rest.normalise();
    rest.add(0x1.3b39ap-64 * n);
    rest.low -= 0x1.45c06e0e68948p-87 * n;
  }
  return {static_cast<int>((whole + 1) >> 1 & 3), rest.high, rest.low};
}

// Any size: multiply with 4/pi, of which only the groups of digits count that don't give whole turns. x is
// split in two, so that each product with a group is exact.
static Quarter multiplyWithDigits(double x) {
  const std::uint64_t bits = std::bit_cast<std::uint64_t>(x);
  const int exponent = bits >> 52, group = (exponent - 1053) / 25;
  const double* const t = fourByPi + group;
  const std::uint64_t scaled = bits - (200ull << 52);  // the groups are larger by 2^200
  const double high = std::bit_cast<double>(scaled & -(1ull << 27)),
               low = std::bit_cast<double>(scaled) - high;

  // The upper end of the product, without its whole turns (of 8 units)
  double sum = t[0] * low + high * t[1], error = (t[0] * low - sum) + high * t[1];
  const int turns = 1090 - exponent + 25 * group;
  sum -= std::bit_cast<double>(std::bit_cast<std::uint64_t>(sum + error) & -(1ull << turns));
  const double a = sum + t[1] * low, b = a + high * t[2];
  error = (error + ((sum - a) + t[1] * low)) + ((a - b) + high * t[2]);

  const double units = ((b + error) + t[2] * low) + high * t[3];
  const auto whole = static_cast<std::uint64_t>(units);
  const double fraction = b - static_cast<double>(whole);
  Exact rest{(fraction + error) + (whole & 1 ? -1.0 : 0.0), error + (fraction - (fraction + error))};
  for (const double product : {t[2] * low, high * t[3], t[3] * low, high * t[4], t[4] * low, high * t[5],
                               t[5] * low + high * t[6], t[6] * low + high * t[7]})
    rest.add(product);

  // pi/4 times the rest: the leading digits of both have an exact product.
  const double last = low * t[7] + high * t[8], all = rest.high + last, shifter = all * 0x1.8p26;
  const double leading = (all + shifter) - shifter;
  rest.low += (rest.high - leading) + last;
  return {static_cast<int>((whole + 1) >> 1 & 3), leading * 0x1.921fb4p-1,
          0x1.921fb4p-1 * rest.low + (rest.low + leading) * 0x1.4442d18469899p-25};
}

Quarter reduceQuarter(double x) {
  const double size = std::fabs(x);
  const Quarter q = size < 0x1p30 ? subtractEighths(size) : multiplyWithDigits(size);
  const double rest = q.rest + q.restLow, restLow = (q.rest - rest) + q.restLow;
  return x < 0 ? Quarter{-q.quarter & 3, -rest, -restLow} : Quarter{q.quarter, rest, restLow};
}

// The argument as one of 64 points of the circle and a rest r
struct Near {
  int point;
  double rest, restLow;
  double sine, cosine;  // sin r - r, cos r - 1

  explicit Near(double x) {
    const Quarter q = reduceQuarter(x);
    const double shifted = q.rest * 0x1.45f306dc9c883p3 + 0x1.8p52, n = shifted - 0x1.8p52;
    point = 16 * q.quarter + static_cast<int>(std::bit_cast<std::uint64_t>(shifted));
    const double a = q.rest - n * 0x1.921fb544p-4;
    rest = a - n * 0x1.0b4611a6p-38;
    restLow = (((q.restLow - n * 0x1.0b4611a6p-38) - n * 0x1.3198a2e037073p-73) - rest) + a;
    const double z = rest * rest;
    sine = (((0x1.71de3a556c734p-19 * z + -0x1.a01a01a01a01ap-13) * z + 0x1.1111111111111p-7) * z +
            -0x1.5555555555555p-3) *
           z * rest;
    cosine =
        (((0x1.a01a01a01a01ap-16 * z + -0x1.6c16c16c16c17p-10) * z + 0x1.5555555555555p-5) * z + -0.5) * z;
  }
};

// The sine, `point` being that of the argument or a quarter turn on. The order of the last sums is that of
// the functions with one result.
static double sineAlone(const Near& r, int point) {
  const auto& [slopeHigh, slopeLow, high, low] = circleCoarse[point & 63];
  const double slope = slopeLow + slopeHigh;
  const double a = high + slopeHigh * r.rest, b = a + slopeLow * r.rest;
  double sum = ((r.sine * slope + r.cosine * high) + slopeHigh * r.rest) + slopeLow * r.rest;
  sum = (sum + a) - a;
  sum = (sum + b) - b;
  return ((sum + r.restLow * (slope - r.rest * high)) + low) + high;
}
static double sineOfPair(const Near& r, int point) {
  const auto& [slopeHigh, slopeLow, high, low] = circleCoarse[point & 63];
  const double slope = slopeLow + slopeHigh;
  const double a = high + slopeHigh * r.rest, b = a + slopeLow * r.rest;
  const double small = (r.sine * slope + r.cosine * high) + ((slope - high * r.rest) * r.restLow + low);
  return b + ((small + (slopeHigh * r.rest + (high - a))) + (slopeLow * r.rest + (a - b)));
}

double sineBeyondReach(double x) {
  const Near r(x);
  return sineAlone(r, r.point);
}
double cosineBeyondReach(double x) {
  const Near r(x);
  return sineAlone(r, r.point + 16);
}
void sineCosineBeyondReach(double x, double& sine, double& cosine) {
  const Near r(x);
  sine = sineOfPair(r, r.point);
  cosine = sineOfPair(r, r.point + 16);
}
