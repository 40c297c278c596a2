// The arithmetic that takes generators far ahead.
#include <cstring>

#include "tests/support/stream.hpp"

namespace {

// Polynomials over GF(2) modulo x^31 + x^3 + 1, in the plainest way.
const std::uint32_t exponents[] = {0, 3, 31};
std::uint32_t timesX(std::uint32_t p) { return p << 1 ^ (p >> 30 & 1 ? 0x80000009 : 0); }
std::uint32_t product(std::uint32_t p, std::uint32_t q) {
  std::uint32_t r = 0;
  for (; q != 0; q >>= 1, p = timesX(p)) r ^= q & 1 ? p : 0;
  return r;
}
std::uint32_t power(std::uint64_t count) {
  std::uint32_t r = 1, square = 2;
  for (; count != 0; count >>= 1, square = product(square, square))
    if (count & 1) r = product(r, square);
  return r;
}
const std::uint64_t counts[] = {
    0, 1, 2, 6, 7, 8, 9, 30, 31, 32, 33, 100, (1ull << 31) - 1, (1ull << 40) + 1, 0x123456789ABCDEF0, ~0ull};

// A generator that multiplies its state by x.
struct Register {
  StreamHeader header;
  std::uint32_t state;
};
std::uint32_t& stateOf(StreamHeader* r) { return reinterpret_cast<Register*>(r)->state; }
std::uint32_t stateOf(const StreamHeader* r) { return reinterpret_cast<const Register*>(r)->state; }
void clear(StreamHeader* r) { stateOf(r) = 0; }
void add(StreamHeader* to, const StreamHeader* from, std::int32_t) { stateOf(to) ^= stateOf(from); }
void copy(StreamHeader* to, const StreamHeader* from, std::int32_t) { stateOf(to) = stateOf(from); }
void step(StreamHeader* r) { stateOf(r) = timesX(stateOf(r)); }
void finish(StreamHeader* to, const StreamHeader* from, std::uint32_t carry) {
  stateOf(to) = stateOf(from) + carry;
}
std::int32_t prepare(StreamHeader*, std::uint64_t*, std::uint32_t*) { return 1; }

}  // namespace

TEST(Jumps, PowersOfXModuloAPolynomial) {
  for (const std::uint64_t count : counts) {
    std::uint64_t remainder[1] = {};
    EXPECT_EQ(__eboPolyRem(count, 31, 3, exponents, 1, remainder), 0);
    EXPECT_EQ(remainder[0] & 0x7FFFFFFF, power(count)) << count;
  }
}

TEST(Jumps, BothWaysLeadToTheSameState) {
  for (const std::uint64_t count : counts)
    for (const auto jump : {__ebo_SkipAheadHorner, __ebo_SkipAheadSWin}) {
      Register r = {{}, 12345};
      EXPECT_EQ(
          jump(&r.header, clear, add, copy, step, finish, prepare, count, 1, 31, sizeof r, 3, exponents), 0);
      EXPECT_EQ(r.state, product(12345, power(count))) << count;
    }
}

TEST(Jumps, PowersOfNumbers) {
  const std::uint32_t prime = 2147483647;
  std::uint64_t a = 1, b = 1, c = 1;
  for (int e = 0; e < 300; ++e) {
    ASSERT_EQ(__eboiPowMod2P31M1(1132489760, e), a);
    ASSERT_EQ(__eboiPowMod2P59(302875106592253, e), b);
    ASSERT_EQ(__eboiPowMod(4000000000, e, 4294967291), c);
    a = a * 1132489760 % prime;
    b = b * 302875106592253 % (1ull << 59);
    c = c * 4000000000 % 4294967291;
  }
  EXPECT_EQ(__eboiPowMod2P31M1(7, prime - 1), 1u);
  EXPECT_EQ(__eboiPowMod(126, 16766362ull * 1000003, 16766363), 1u);
}

TEST(Jumps, PowersOfARecurrence) {
  const std::uint32_t coef[3] = {5, 4000000000, 17}, m = 4294967087;
  std::uint32_t v[3] = {1, 2, 3}, jumped[3] = {1, 2, 3}, inWords[3] = {1, 2, 3};
  for (int i = 0; i < 1000; ++i) {
    const unsigned __int128 next =
        (unsigned __int128)coef[0] * v[2] + std::uint64_t{coef[1]} * v[1] + coef[2] * std::uint64_t{v[0]};
    v[0] = v[1], v[1] = v[2], v[2] = static_cast<std::uint32_t>(next % m);
  }
  __eboiVect3PowMod(jumped, coef, m, 1000);
  EXPECT_EQ(std::memcmp(jumped, v, sizeof v), 0);

  // 2^704 steps as one count, and as two halves.
  std::uint64_t count[12] = {};
  count[11] = 1;
  EXPECT_EQ(__eboiVect3PowArrayMod(inWords, coef, m, 12, count), 0);
  std::uint64_t half[11] = {};
  half[10] = std::uint64_t{1} << 63;
  std::uint32_t twice[3] = {1, 2, 3};
  for (int i = 0; i < 2; ++i) EXPECT_EQ(__eboiVect3PowArrayMod(twice, coef, m, 11, half), 0);
  EXPECT_EQ(std::memcmp(inWords, twice, sizeof twice), 0);
  EXPECT_EQ(__eboiVect3PowArrayMod(twice, coef, m, 0, half), 0);
  EXPECT_EQ(std::memcmp(inWords, twice, sizeof twice), 0);

  // From a table with the matrices of 1, 2, 4 and 8 steps.
  std::uint32_t table[4][3][3];
  for (int i = 0; i < 4; ++i)
    for (int column = 0; column < 3; ++column) {
      std::uint32_t unit[3] = {};
      unit[column] = 1;
      __eboiVect3PowMod(unit, coef, m, 1 << i);
      for (int row = 0; row < 3; ++row) table[i][row][column] = unit[row];
    }
  std::uint32_t byTable[3] = {7, 8, 9}, plain[3] = {7, 8, 9};
  const std::uint64_t steps = 13;
  __eboiVect3PowArrayMod_M1(byTable, 1, &steps, table);
  __eboiVect3PowMod(plain, coef, m, steps);
  EXPECT_EQ(std::memcmp(byTable, plain, sizeof plain), 0);
}

TEST(Jumps, CountsBeyondTheTable) {
  const Stream once(BrngMRG32K3A, {1}), twice(BrngMRG32K3A, {1});
  const std::uint64_t last[] = {0, 0, 0, 1}, beyond[] = {0, 0, 0, 2};
  EXPECT_EQ(__eboSkipAheadStreamEx(once, 4, beyond), 0);
  for (int i = 0; i < 2; ++i) EXPECT_EQ(__eboSkipAheadStreamEx(twice, 4, last), 0);
  EXPECT_EQ(once.words(10), twice.words(10));
}
