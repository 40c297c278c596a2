// Close to 1 a polynomial in t = x - 1; around it another one, whose terms of t, t^2 and t^3 keep digits
// below those of the result; elsewhere, with x = 2^n m and r close to 1/m from a table,
//
//   ln x = n ln 2 - ln r + ln(1 + u),  u = m r - 1,  |u| < 1/256.
#include "tables/extln.hpp"

#include <cstdint>
#include <cstring>

#include "common/simd.hpp"
#include "vecmath/scalar/extended.hpp"

namespace {

constexpr long double ln2 = 0xb17217f7d1cf79acp-64L;

// 1 - 2^-16 <= x < 1 + 2^-15
long double nextToOne(long double t) {
  constexpr long double a0 = -0.5L, a1 = 0xaaaaaaaaaaac1552p-65L, a2 = -0xffffffffc004ae8ap-66L,
                        a3 = 0xcccaccd25f7ef9aap-66L;
  const long double z = t * t;
  return z * ((a1 + a3 * z) * t + (a0 + a2 * z)) + t;
}

// 31/32 <= x < 17/16. t is split so that the squares and the cube of its first part are exact.
long double aroundOne(long double t) {
  constexpr long double split = 0x1.8p52L, h0 = -0.5L, h1 = 0xaaap-13L;  // 1/2 and 1/3, the latter cut short
  constexpr long double q[] = {-0x9f28ea2d2df7e646p-138L, 0xaaaaaaaaaaaaadc6p-77L,  -0xffffffffffffffeap-66L,
                               0xccccccccccccc236p-66L,   -0xaaaaaaaaaaab8f55p-66L, 0x9249249249a4a0c4p-66L,
                               -0xffffffffff0a3715p-67L,  0xe38e38ddbc1754f0p-67L,  -0xcccccc8103d7e06ep-67L,
                               0xba2e9a1ce811d305p-67L,   -0xaaac2bce12338b18p-67L, 0x9d86222d7a648ac4p-67L,
                               -0x9033450a5189d630p-67L,  0xda3eb73f2509bdb7p-68L};
  const long double high = (t + split * t) - split * t, low = t - high;
  const long double w = (high + t) * low, z = w + high * high;  // z = t^2, w what it has beyond high^2
  const long double odd = horner(z, q[1], q[3], q[5], q[7], q[9], q[11], q[13]) * z;
  const long double even = horner(z, q[0], q[2], q[4], q[6], q[8], q[10], q[12]);
  const long double rest = odd + t * even;
  const long double highSquares = h0 * high + (high * high) * h1, lowSquares = h0 * low + (rest + h1 * w);
  const long double sum = high + highSquares * high,
                    small = (highSquares + lowSquares) * low + lowSquares * high;
  return ((small + low) + highSquares * high + (high - sum)) + sum;
}

}  // namespace

long double extLn(long double x) {
  constexpr std::uint32_t infinity = 0x7FFF8000, sign = 0x80000000;
  std::uint64_t significand;
  std::uint16_t top;
  const auto read = [&] {
    std::memcpy(&significand, &x, 8);
    std::memcpy(&top, reinterpret_cast<char*>(&x) + 8, 2);
  };
  read();
  const std::uint32_t key = std::uint32_t{top} << 16 | significand >> 48;
  if (key >= infinity) {
    if (key < sign || x != x) return x + x;
    return x == 0 ? -1 / (x * x) : (x - x) / (x - x);
  }
  if (key >= 0x3FFEFFFF && key <= 0x3FFF8000) return nextToOne(x - 1);
  if (key >= 0x3FFEF800 && key <= 0x3FFF8800) return aroundOne(x - 1);

  int n = -16383;
  if (top == 0) {
    if (x == 0) return -1 / x;
    x *= 0x1p75L;
    n -= 75;
    read();
  }
  n += top;
  constexpr std::uint16_t exponentOfOne = 16383;
  std::memcpy(reinterpret_cast<char*>(&x) + 8, &exponentOfOne, 2);
  const int k = significand >> 55 & 0xFF;
  constexpr long double cut = 0x1.8p32L, r0 = -0x8000000000000041p-64L, r1 = 0xaaaaaaaaaaaaabeap-65L,
                        r2 = -0xffffffffefe6e52ep-66L, r3 = 0xccccccccb4796149p-66L,
                        r4 = -0xaaaafbde6bc3deddp-66L, r5 = 0x92497ecbbf12a224p-66L;
  const long double high = (x + cut) - cut, low = x - high, reciprocal = extLnReciprocals[k];
  const long double uLow = low * reciprocal, uHigh = high * reciprocal - 1, u = uHigh + uLow, z = u * u;
  const long double rest = (u * horner(z, r1, r3, r5) + horner(z, r0, r2, r4)) * z;
  return (rest + ((uLow + extLnOfReciprocals[k][1]) + (uHigh + extLnOfReciprocals[k][0]))) + ln2 * n;
}
