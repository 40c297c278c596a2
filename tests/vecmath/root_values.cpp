// Results that are known to the last bit, and what is reported with them.
#include "tests/support/known.hpp"

namespace {

using RootValues = KnownResults;
constexpr float infinity = INFINITY, smallest = 0x1p-149f, notANumber = NAN, invalid = -notANumber;

}  // namespace

TEST_F(RootValues, Float) {
  for (const Known<float>& known : {
           Known<float>{"Sqrt", ENTRIES_s(Sqrt), 0.0f, 0.0f},
           {"Sqrt", ENTRIES_s(Sqrt), -0.0f, -0.0f},
           {"Sqrt", ENTRIES_s(Sqrt), infinity, infinity},
           {"Sqrt", ENTRIES_s(Sqrt), -notANumber, -notANumber},
           {"Sqrt", ENTRIES_s(Sqrt), smallest, 0x1.6a09e6p-75f},
           {"Sqrt", ENTRIES_s(Sqrt), 0x1.fffffep127f, 0x1.fffffep63f},
           {"Sqrt", ENTRIES_s(Sqrt), -1, invalid, 1},
           {"Sqrt", ENTRIES_s(Sqrt), -smallest, invalid, 1},
           {"Sqrt", ENTRIES_s(Sqrt), -infinity, invalid, 1},
           {"InvSqrt", ENTRIES_s(InvSqrt), 0.0f, infinity, 2},
           {"InvSqrt", ENTRIES_s(InvSqrt), -0.0f, -infinity, 2},
           {"InvSqrt", ENTRIES_s(InvSqrt), infinity, 0.0f},
           {"InvSqrt", ENTRIES_s(InvSqrt), notANumber, notANumber},
           {"InvSqrt", ENTRIES_s(InvSqrt), smallest, 0x1.6a09e6p74f},
           {"InvSqrt", ENTRIES_s(InvSqrt), 2 * smallest, 0x1p74f},
           {"InvSqrt", ENTRIES_s(InvSqrt), -1, invalid, 1},
           {"InvSqrt", ENTRIES_s(InvSqrt), -infinity, invalid, 1},
           {"Inv", ENTRIES_s(Inv), 0.0f, infinity, 2},
           {"Inv", ENTRIES_s(Inv), -0.0f, -infinity, 2},
           {"Inv", ENTRIES_s(Inv), smallest, infinity},
           {"Inv", ENTRIES_s(Inv), -infinity, -0.0f},
           {"Inv", ENTRIES_s(Inv), 0x1.ffd002p125f, 0x1.001802p-126f},
           {"Logb", ENTRIES_s(Logb), -0.0f, -infinity, 1},
           {"Logb", ENTRIES_s(Logb), -infinity, infinity},
           {"Logb", ENTRIES_s(Logb), -notANumber, notANumber},
           {"Logb", ENTRIES_s(Logb), smallest, -149},
       })
    check(known);
}

TEST_F(RootValues, Double) {
  for (const Known<double>& known : {
           Known<double>{"Sqrt", ENTRIES_d(Sqrt), -0.0, -0.0},
           {"Sqrt", ENTRIES_d(Sqrt), infinity, infinity},
           {"Sqrt", ENTRIES_d(Sqrt), -notANumber, -notANumber},
           {"Sqrt", ENTRIES_d(Sqrt), 0x1p-1074, 0x1p-537},
           {"Sqrt", ENTRIES_d(Sqrt), 0x1.fffffffffffffp1023, 0x1.fffffffffffffp511},
           {"Sqrt", ENTRIES_d(Sqrt), -0x1p-1074, invalid, 1},
           {"Sqrt", ENTRIES_d(Sqrt), -infinity, invalid, 1},
           {"InvSqrt", ENTRIES_d(InvSqrt), -0.0, -infinity, 2},
           {"InvSqrt", ENTRIES_d(InvSqrt), infinity, 0.0},
           {"InvSqrt", ENTRIES_d(InvSqrt), notANumber, notANumber},
           {"InvSqrt", ENTRIES_d(InvSqrt), 0x1p-1074, 0x1p537},
           {"InvSqrt", ENTRIES_d(InvSqrt), 0x1p-1022, 0x1p511},
           {"InvSqrt", ENTRIES_d(InvSqrt), 0x1p1022, 0x1p-511},
           {"InvSqrt", ENTRIES_d(InvSqrt), 0x1.fffffffffffffp1023, 0x1p-512},
           {"InvSqrt", ENTRIES_d(InvSqrt), -0x1p-1074, invalid, 1},
           {"Inv", ENTRIES_d(Inv), -0.0, -infinity, 2},
           {"Inv", ENTRIES_d(Inv), 0x1p-1074, infinity},
           {"Logb", ENTRIES_d(Logb), 0.0, -infinity, 1},
           {"Logb", ENTRIES_d(Logb), 0x1p-1074, -1074},
       })
    check(known);
}

// Subnormal arguments count as zeros when the mode says so.
TEST_F(RootValues, Flushing) {
  _arqSetMode(0x280000);
  for (const Known<float>& known : {
           Known<float>{"Sqrt", ENTRIES_s(Sqrt), smallest, smallest},
           {"InvSqrt", ENTRIES_s(InvSqrt), -smallest, -infinity, 2},
           {"Inv", ENTRIES_s(Inv), smallest, infinity, 2},
           {"Logb", ENTRIES_s(Logb), smallest, -infinity, 1},
           {"Ceil", ENTRIES_s(Ceil), smallest, 0},
           {"Frac", ENTRIES_s(Frac), -smallest, -0.0f},
       })
    check(known);
  // Nothing is lost of the largest arguments, whose reciprocal roots have subnormal squares.
  const std::vector<double> large = spread(0x1p1020, std::numeric_limits<double>::max(), 1000);
  const auto exact = [](const Real& x) { return Real::call(mpfr_rec_sqrt, x); };
  EXPECT_TRUE(within(2.0, worstError(_arqdInvSqrt_50, large, exact)));
  EXPECT_TRUE(within(0.59, worstError(_arqdInvSqrt, large, exact)));
  const std::vector<float> largeFloats = spread(0x1p124f, std::numeric_limits<float>::max(), 1000);
  EXPECT_TRUE(within(1.06, worstError(_arqsInvSqrt, largeFloats, exact)));
}

// The unit-stride form keeps the sign of a NaN, the other clears it.
TEST_F(RootValues, AbsWithIncrements) {
  const float x[] = {-0.0f, -notANumber, -3.5f, -infinity};
  float y[8] = {};
  _arqsAbsI(4, x, 1, y, 2);
  const float expected[] = {0, notANumber, 3.5f, infinity};
  for (int i = 0; i < 4; ++i) EXPECT_EQ(bits(y[2 * i]), bits(expected[i])) << x[i];
  _arqsAbsI(4, x, 1, y, 1);
  EXPECT_EQ(bits(y[1]), bits(-notANumber));
}
