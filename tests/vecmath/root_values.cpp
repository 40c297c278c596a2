// Results that are known to the last bit, and what is reported with them.
#include <cfenv>

#include "tests/support/known.hpp"

namespace {

using RootValues = KnownResults;
// The two NaNs differ in their sign bit. An invalid operation on x86 delivers the one with the
// sign set, so the rows can tell a NaN that was made from a positive one that was passed through.
// Conversion to double keeps the sign, and the double rows use the same constants.
constexpr float infinity = INFINITY, notANumber = NAN, invalid = -notANumber;
// The smallest numbers here are the least subnormal ones, with one bit set at the bottom of the
// format, not the least normal ones that numeric_limits::min() gives.
constexpr float smallestFloat = 0x1p-149f, largestFloat = 0x1.fffffep127f;
constexpr double smallest = 0x1p-1074, largest = 0x1.fffffffffffffp1023;

}  // namespace

TEST_F(RootValues, Float) {
  // A row holds function, argument and result, and a fourth number where something is to be
  // reported: 1 for roots of negative numbers and for Logb of zero, 2 for reciprocals of zero.
  // FLOATS rows expect one result from the three accuracies, ONE rows name a single function. Cbrt
  // of 27 needs the latter, as it is 3 in HA but ends a few bits off in the other two.
  for (const Known<float>& known : {
           // Overflow is not reported, division by zero is: Inv of the smallest float would be
           // 2^149 and gives a plain infinity, while Inv of 0 gives infinity with a 2. The Pow3o2
           // rows stand on both sides of the limit, with 0x1.428a2ep85 still finite and the very
           // next float infinite. At the other end, 2^-101 would give 2^-151.5, less than half the
           // smallest float, and so 0.
           FLOATS(Sqrt, 0.0f, 0.0f),
           FLOATS(Sqrt, -0.0f, -0.0f),
           FLOATS(Sqrt, infinity, infinity),
           FLOATS(Sqrt, -notANumber, -notANumber),
           FLOATS(Sqrt, smallestFloat, 0x1.6a09e6p-75f),
           FLOATS(Sqrt, largestFloat, 0x1.fffffep63f),
           FLOATS(Sqrt, -1, invalid, 1),
           FLOATS(Sqrt, -smallestFloat, invalid, 1),
           FLOATS(Sqrt, -infinity, invalid, 1),
           FLOATS(InvSqrt, 0.0f, infinity, 2),
           FLOATS(InvSqrt, -0.0f, -infinity, 2),
           FLOATS(InvSqrt, infinity, 0.0f),
           FLOATS(InvSqrt, notANumber, notANumber),
           FLOATS(InvSqrt, smallestFloat, 0x1.6a09e6p74f),
           FLOATS(InvSqrt, 2 * smallestFloat, 0x1p74f),
           FLOATS(InvSqrt, -1, invalid, 1),
           FLOATS(InvSqrt, -infinity, invalid, 1),
           FLOATS(Inv, 0.0f, infinity, 2),
           FLOATS(Inv, -0.0f, -infinity, 2),
           FLOATS(Inv, smallestFloat, infinity),
           FLOATS(Inv, -infinity, -0.0f),
           FLOATS(Inv, 0x1.ffd002p125f, 0x1.001802p-126f),
           FLOATS(Logb, -0.0f, -infinity, 1),
           FLOATS(Logb, -infinity, infinity),
           FLOATS(Logb, -notANumber, notANumber),
           FLOATS(Logb, smallestFloat, -149),
           FLOATS(Cbrt, -0.0f, -0.0f),
           FLOATS(Cbrt, -infinity, -infinity),
           FLOATS(Cbrt, notANumber, notANumber),
           FLOATS(Cbrt, -smallestFloat, -0x1.428a3p-50f),
           FLOATS(Cbrt, 0x1.fffffcp-127f, 0x1.fffffep-43f),
           ONE(_arqsCbrt, 27, 3),
           ONE(_arqsCbrt, largestFloat, 0x1.965feap42f),
           ONE(_arqsCbrt, 0x1p-126f, 0x1p-42f),
           ONE(_arqsCbrt_21, 27, 0x1.7ffffcp1f),
           ONE(_arqsCbrt_21, largestFloat, 0x1.965fecp42f),
           ONE(_arqsCbrt_21, 0x1p-126f, 0x1p-42f),
           ONE(_arqsCbrt_11, 27, 0x1.8000ecp1f),
           ONE(_arqsCbrt_11, largestFloat, 0x1.9660ap42f),
           ONE(_arqsCbrt_11, 0x1p-126f, 0x1.0001cp-42f),
           FLOATS(InvCbrt, -0.0f, -infinity, 2),
           FLOATS(InvCbrt, -infinity, -0.0f),
           FLOATS(InvCbrt, notANumber, notANumber),
           FLOATS(InvCbrt, smallestFloat, 0x1.965feap49f),
           ONE(_arqsInvCbrt, -8, -0.5f),
           ONE(_arqsInvCbrt, 27, 0x1.555556p-2f),
           ONE(_arqsInvCbrt, largestFloat, 0x1.428a3p-43f),
           ONE(_arqsInvCbrt_21, 27, 0x1.555554p-2f),
           ONE(_arqsInvCbrt_21, 8, 0x1.fffffep-2f),
           ONE(_arqsInvCbrt_11, 27, 0x1.5553bp-2f),
           ONE(_arqsInvCbrt_11, largestFloat, 0x1.42890cp-43f),
           FLOATS(Pow2o3, -0.0f, 0),
           FLOATS(Pow2o3, -infinity, infinity),
           FLOATS(Pow2o3, -smallestFloat, 0x1.965feap-100f),
           ONE(_arqsPow2o3, -8, 4),
           ONE(_arqsPow2o3, 0x1p-126f, 0x1p-84f),
           ONE(_arqsPow2o3, largestFloat, 0x1.428a2ep85f),
           ONE(_arqsPow2o3_21, -8, 4),
           ONE(_arqsPow2o3_21, 0x1p-126f, 0x1p-84f),
           ONE(_arqsPow2o3_21, largestFloat, 0x1.428a2ep85f),
           ONE(_arqsPow2o3_11, -8, 0x1.00036p2f),
           FLOATS(Pow3o2, -0.0f, 0),
           FLOATS(Pow3o2, infinity, infinity),
           FLOATS(Pow3o2, -notANumber, -notANumber),
           FLOATS(Pow3o2, -1, invalid, 1),
           FLOATS(Pow3o2, -infinity, invalid, 1),
           FLOATS(Pow3o2, 0x1.428a2ep85f, 0x1.fffffcp127f),
           FLOATS(Pow3o2, 0x1.428a3p85f, infinity),
           FLOATS(Pow3o2, 1e38f, infinity),
           FLOATS(Pow3o2, 0x1p-101f, 0),
           ONE(_arqsPow3o2, 9, 27),
           ONE(_arqsPow3o2, 0.25f, 0.125f),
       })
    check(known);
}

TEST_F(RootValues, Double) {
  // Powers of two make the results easy to verify: the smallest double, 2^-1074, has the square
  // root 2^-537, the cube root 2^-358 and the two-thirds power 2^-716. Pow3o2 takes the last one
  // back to 2^-1074. The argument in the row after that is slightly smaller, and its result must
  // be 0 although the exact power is about 0.997 times the smallest double.
  for (const Known<double>& known : {
           DOUBLES(Sqrt, -0.0, -0.0),
           DOUBLES(Sqrt, infinity, infinity),
           DOUBLES(Sqrt, -notANumber, -notANumber),
           DOUBLES(Sqrt, smallest, 0x1p-537),
           DOUBLES(Sqrt, largest, 0x1.fffffffffffffp511),
           DOUBLES(Sqrt, -smallest, invalid, 1),
           DOUBLES(Sqrt, -infinity, invalid, 1),
           DOUBLES(InvSqrt, -0.0, -infinity, 2),
           DOUBLES(InvSqrt, infinity, 0.0),
           DOUBLES(InvSqrt, notANumber, notANumber),
           DOUBLES(InvSqrt, smallest, 0x1p537),
           DOUBLES(InvSqrt, 0x1p-1022, 0x1p511),
           DOUBLES(InvSqrt, 0x1p1022, 0x1p-511),
           DOUBLES(InvSqrt, largest, 0x1p-512),
           DOUBLES(InvSqrt, -smallest, invalid, 1),
           DOUBLES(Inv, -0.0, -infinity, 2),
           DOUBLES(Inv, smallest, infinity),
           DOUBLES(Logb, 0.0, -infinity, 1),
           DOUBLES(Logb, smallest, -1074),
           DOUBLES(Cbrt, -0.0, -0.0),
           DOUBLES(Cbrt, -infinity, -infinity),
           DOUBLES(Cbrt, -smallest, -0x1p-358),
           DOUBLES(Cbrt, 0x1.ffffffffffffep-1023, 0x1.428a2f98d728ap-341),
           DOUBLES(Cbrt, largest, 0x1.428a2f98d728bp341),
           DOUBLES(Cbrt, 0x1p-1022, 0x1.428a2f98d728bp-341),
           ONE(_arqdCbrt, 27, 3),
           ONE(_arqdCbrt_50, 27, 0x1.7ffffffffffffp1),
           DOUBLES(InvCbrt, -0.0, -infinity, 2),
           DOUBLES(InvCbrt, smallest, 0x1p358),
           DOUBLES(InvCbrt, largest, 0x1.965fea53d6e3dp-342),
           ONE(_arqdInvCbrt, 0.125, 2),
           ONE(_arqdInvCbrt, 0x1p-1022, 0x1.965fea53d6e3cp340),
           ONE(_arqdInvCbrt_50, 2, 0x1.965fea53d6e3ap-1),
           ONE(_arqdInvCbrt_50, 0x1p-1022, 0x1.965fea53d6e3ap340),
           DOUBLES(Pow2o3, -smallest, 0x1p-716),
           ONE(_arqdPow2o3, 0x1p-1022, 0x1.965fea53d6e3dp-682),
           ONE(_arqdPow2o3, largest, 0x1.965fea53d6e3cp682),
           ONE(_arqdPow2o3_50, -8, 4),
           ONE(_arqdPow2o3_26, -8, 0x1.00000007135ffp2),
           DOUBLES(Pow3o2, -smallest, invalid, 1),
           DOUBLES(Pow3o2, 0x1p-716, smallest),
           DOUBLES(Pow3o2, 0x1.fefffffffffffp-717, 0),
           DOUBLES(Pow3o2, 0x1.965fea53d6e3dp682, infinity),
           DOUBLES(Pow3o2, 1e308, infinity),
           ONE(_arqdPow3o2, 4, 8),
           ONE(_arqdPow3o2, 0.25, 0.125),
       })
    check(known);
}

// Subnormal arguments count as zeros when the mode says so.
TEST_F(RootValues, Flushing) {
  _arqSetMode(FTZDAZ_ON);
  // What changes is often the report and not the result: Inv of the smallest float is infinity in
  // either mode, but here it also reports a 2. Pow3o2 still rejects a negative subnormal number as
  // invalid. Its row with 1e-28 has a normal argument, and it is the result, about 1e-42, that is
  // flushed.
  for (const Known<float>& known : {
           FLOATS(Sqrt, smallestFloat, smallestFloat),
           FLOATS(InvSqrt, -smallestFloat, -infinity, 2),
           FLOATS(Inv, smallestFloat, infinity, 2),
           FLOATS(Logb, smallestFloat, -infinity, 1),
           FLOATS(Cbrt, -smallestFloat, -smallestFloat),
           FLOATS(InvCbrt, -smallestFloat, -infinity, 2),
           FLOATS(Pow2o3, -smallestFloat, 0),
           FLOATS(Pow3o2, 1e-28f, 0),
           FLOATS(Pow3o2, -smallestFloat, invalid, 1),
           FLOATS(Ceil, smallestFloat, 0),
           FLOATS(Frac, -smallestFloat, -0.0f),
       })
    check(known);
  // The double cube root is listed with a zero that keeps the sign, where the float row expects
  // the argument itself.
  check(DOUBLES(Cbrt, -smallest, -0.0));
  // Nothing is lost of the largest arguments, whose reciprocal roots have subnormal squares.
  const std::vector<double> large = spread(0x1p1020, std::numeric_limits<double>::max(), 1000);
  // MPFR calculates with integers, so the mode does not reach the calculation of the reference.
  const auto exact = [](const Real& x) { return Real::call(mpfr_rec_sqrt, x); };
  // For 2^1023 the result is 2^-511.5 and its square 2^-1023, below the least normal double,
  // 2^-1022. The bounds are the same as those of the sweep over the whole range, so flushing may
  // cost no accuracy here.
  EXPECT_TRUE(within(2.0, worstError(_arqdInvSqrt_50, large, exact)));
  EXPECT_TRUE(within(0.59, worstError(_arqdInvSqrt, large, exact)));
  const std::vector<float> largeFloats = spread(0x1p124f, std::numeric_limits<float>::max(), 1000);
  // For floats the squares become subnormal above 2^126.
  EXPECT_TRUE(within(1.06, worstError(_arqsInvSqrt, largeFloats, exact)));
  // The last digits of the smallest roots may be, but no more, though estimates have subnormal squares.
  const std::vector<float> small = spread(0x1p-126f, 0x1.01p-126f, 5000);
  const auto root = [](const Real& x) { return sqrt(x); };
  // One relative bound of 2^-11 holds for the three accuracies, HA included.
  for (const auto function : {_arqsSqrt_21, _arqsSqrt, _arqsSqrt_11})
    EXPECT_TRUE(within(0x1p-11, worstError(function, small, root, relativeError<float>)));
}

// The unit-stride form keeps the sign of a NaN, the other clears it.
TEST_F(RootValues, AbsWithIncrements) {
  const float x[] = {-0.0f, -notANumber, -3.5f, -infinity};
  float y[8] = {};
  _arqsAbsI(4, x, 1, y, 2);
  const float expected[] = {0, notANumber, 3.5f, infinity};
  // Bits are compared because a NaN is unequal to itself and -0 equals 0, so an ordinary
  // comparison would fail on the one and overlook the sign of the other.
  for (int i = 0; i < 4; ++i) EXPECT_EQ(bits(y[2 * i]), bits(expected[i])) << x[i];
  // With both increments 1 the strided entry behaves like the contiguous form, and the sign of the
  // NaN survives.
  _arqsAbsI(4, x, 1, y, 1);
  EXPECT_EQ(bits(y[1]), bits(-notANumber));
}

// The magnitude of contiguous numbers follows the caller's own registers, that of others the mode.
TEST_F(RootValues, AbsOfSubnormalNumbers) {
  // The old mode is kept for the end of the test.
  const unsigned mode = _arqSetMode(FTZDAZ_ON);
  // Subnormal numbers sit at both ends so that the call with increment 2 reads them and skips the
  // 2.
  const double x[] = {-1e-310, 2, -1e-310};
  double y[3];
  // This test has not changed the registers of the calling thread itself, so the contiguous form
  // keeps 1e-310 although the mode says to flush.
  _arqdAbs(3, x, y);
  EXPECT_EQ(y[2], 1e-310);
  // Reads x[0] and x[2], and y[1] comes from the latter.
  _arqdAbsI(2, x, 2, y, 1);
  EXPECT_EQ(y[1], 0);
  _arqSetMode(FTZDAZ_OFF);
  // Comes last, so that the mode found at the start outlasts the two set here.
  _arqSetMode(mode);
}

// The estimate that roots begin with is infinite for zero, and its product with zero would be invalid.
TEST_F(RootValues, RootOfZeroRaisesNothing) {
  for (const auto function : {_arqsSqrt, _arqsSqrt_21, _arqsSqrt_11}) {
    const float zero = 0;
    float root;
    // Cleared right before the call, so that a flag found afterwards was raised by it. The root of
    // zero is exact, hence even FE_INEXACT has to stay clear. Infinity times zero would show as
    // FE_INVALID.
    std::feclearexcept(FE_ALL_EXCEPT);
    function(1, &zero, &root);
    EXPECT_EQ(std::fetestexcept(FE_ALL_EXCEPT), 0);
  }
}
