// e^x = 2^(k/64) e^r, with k the integer nearest to 64 x / ln 2
#include "tables/extexp.hpp"

#include <bit>

#include "common/simd.hpp"
#include "vecmath/scalar/extended.hpp"

namespace {

// 2^(k/64) 2^exponent, and e^r - 1
struct Reduced {
  int k, exponent;
  long double power, rest;
  Reduced(long double x, long double low) {
    // The products of k with the first part are exact.
    constexpr long double stepHigh = 0xb17217f7d1p-46L, stepLow = 0xcf79abc9e3b39804p-110L;
    const long double shifted = x * 0x1.71547652b82fe177p6L + 0x1.8p63L, whole = shifted - 0x1.8p63L;
    const long double r = (x - whole * stepHigh) - (whole * stepLow - low);
    const long double series =
        horner(r, 1.0L, 1 / 2.0L, 1 / 6.0L, 1 / 24.0L, 1 / 120.0L, 1 / 720.0L, 1 / 5040.0L);
    const int number = static_cast<int>(whole);
    k = number & 63, exponent = number >> 6;
    power = exp2By64Extended[k];
    rest = r * series;
  }
};

// x 2^exponent, in two steps that each have a power of two. std::ldexp would set the caller's errno where the
// result overflows or underflows.
long double scaled(long double x, int exponent) {
  const auto power = [](int exponent) {
    return std::bit_cast<long double>(static_cast<unsigned __int128>(16383 + exponent) << 64 | 1ull << 63);
  };
  return x * power(exponent / 2) * power(exponent - exponent / 2);
}

}  // namespace

long double extExp(long double x, long double low) {
  const Reduced r(x, low);
  return scaled(r.power + r.power * r.rest, r.exponent);
}

void extExpParts(long double x, long double& high, long double& low) {
  const Reduced r(x, 0);
  high = scaled(r.power, r.exponent);
  low = scaled(r.power * r.rest + exp2By64ExtendedRest[r.k], r.exponent);
}
