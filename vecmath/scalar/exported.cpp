// Floor, square root and logarithms of single numbers, without a look at modes or error handlers.
//
// ln x = n ln 2 - ln r + ln(1 + u), with x = 2^n m, r close to 1/m from a table and u = m r - 1, |u| < 1/128.
#include <bit>
#include <cmath>

#include "common/simd.hpp"
#include "tables/scalar_log.hpp"
#include "vecmath/scalar/extended.hpp"
#include "zyn_stats.h"

namespace vecmath {
namespace {

constexpr double ln2High = 0x1.62e42fefa38p-1, ln2Low = 0x1.ef35793c7673p-45;
constexpr double lnOfSmallest = std::bit_cast<double>(0xC0874385446D71C3);  // also what ln 0 gives

// ln(1 + u) - u = u^2 (c2 + c3 u + c4 u^2) + u^5 (c5 + c6 u + c7 u^2)
constexpr double c2 = std::bit_cast<double>(0xBFE000000000001C),
                 c3 = std::bit_cast<double>(0x3FD55555555555A7),
                 c4 = std::bit_cast<double>(0xBFCFFFFFFF201E13),
                 c5 = std::bit_cast<double>(0x3FC9999998867A53),
                 c6 = std::bit_cast<double>(0xBFC555C54DD57D75),
                 c7 = std::bit_cast<double>(0x3FC24998090DC555);

double logarithm(double x) {
  if (x == 0) return lnOfSmallest;
  constexpr double smallestNormal = 0x1p-1022;
  const bool subnormal = x < smallestNormal;
  const std::uint64_t bits = std::bit_cast<std::uint64_t>(subnormal ? x * 0x1p52 : x);
  const std::int64_t n = static_cast<std::int64_t>(bits >> 52) - 1023 - (subnormal ? 52 : 0);
  const std::uint64_t fraction = bits & 0xFFFFFFFFFFFFF, one = std::uint64_t{1023} << 52;
  const std::int64_t j = (fraction + (std::uint64_t{1} << 45)) >> 46;  // to the nearest 64th

  const double m = std::bit_cast<double>(fraction | one), r = lnReciprocals[j];
  const double mHigh = std::bit_cast<double>((fraction | one) & ~std::uint64_t{0x1FFFFF}), mLow = m - mHigh;
  const double t = mHigh * r - 1, v = mLow * r, u = v + t;  // t is exact

  const double u2 = u * u;
  const double p1 = u2 * u2 * u * ((c7 * u + c6) * u + c5), p2 = u2 * ((c4 * u + c3) * u + c2);
  double high = (lnOfReciprocals[j][0] + t) + n * ln2High, low = lnOfReciprocals[j][1] + n * ln2Low;
  (j + 64 * n == 0 ? high : low) += v;  // next to 1 nothing else is left of the result
  return ((p1 + p2) + low) + high;
}

}  // namespace
}  // namespace vecmath

using namespace vecmath;

double __ebodFloor(double x) { return std::floor(x); }
double __ebodSqrt(double x) { return sqrt(F64{x, x})[0]; }
double __ebodLn(double x) { return logarithm(x); }
float __ebosLn(float x) { return static_cast<float>(logarithm(x)); }
double __ebodLGamma(double x) { return lnGamma(x); }
