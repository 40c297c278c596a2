/*
 * Checks the two-argument arctangent, in radians and in half turns, for float and double in three
 * accuracies each. Random pairs go through each function and are measured against MPFR, with one
 * bound per function. A table of zeros, infinities, NaNs and extreme numbers is built once per
 * type and unit, and gives exact results and statuses. The last tests switch the library to
 * flushing subnormal numbers, and switch it back before they end, as the mode outlives a call.
 */
#include "tests/support/two_arguments.hpp"

namespace {

// The ordinate comes first, as in mpfr_atan2 and in the functions under test.
Real angle(const Real& y, const Real& x) { return Real::call(mpfr_atan2, y, x); }
// The division by pi is done in Real, so the reference is not rounded to T before it.
Real halfTurns(const Real& y, const Real& x) { return angle(y, x) / Real::pi(); }

// Sides of any size, and sides whose angles are spread over the circle, ordinary and subnormal ones
template <class T>
void expectAccuracy(Function2<T> function, Real (*exact)(const Real&, const Real&), double bound,
                    double (*errorOf)(T, const Real&) = ulpError<T>) {
  // The names swap here: member x of Pairs serves as the ordinate y. The third set lies between
  // -min and min, where numbers are subnormal.
  for (const auto& [y, x] : {randomBits<T>(20000), randomWithin<T>(9, 20000),
                             randomWithin<T>(std::numeric_limits<T>::min(), 20000)})
    EXPECT_TRUE(within(bound, worstError(function, y, x, exact, errorOf)));
}
TEST(Atan2, Accuracy) {
  expectAccuracy<float>(_arqsAtan2, angle, 0.88);
  expectAccuracy<float>(_arqsAtan2_21, angle, 3.5);
  // Low accuracies are bounded by relative error, 2^-12 or about 2.4e-4, instead of units in the
  // last place.
  expectAccuracy<float>(_arqsAtan2_11, angle, 0x1p-12, relativeError<float>);
  expectAccuracy<double>(_arqdAtan2, angle, 0.83);
  expectAccuracy<double>(_arqdAtan2_50, angle, 3.1);
  expectAccuracy<double>(_arqdAtan2_26, angle, 0x1p-28, relativeError<double>);
}
TEST(Atan2pi, Accuracy) {
  expectAccuracy<float>(_arqsAtan2pi, halfTurns, 0.9);
  expectAccuracy<float>(_arqsAtan2pi_21, halfTurns, 3);
  expectAccuracy<float>(_arqsAtan2pi_11, halfTurns, 0x1p-12, relativeError<float>);
  expectAccuracy<double>(_arqdAtan2pi, halfTurns, 0.83);
  expectAccuracy<double>(_arqdAtan2pi_50, halfTurns, 3.8);
  expectAccuracy<double>(_arqdAtan2pi_26, halfTurns, 0x1p-28, relativeError<double>);
}

// The angles of zeros, infinities and numbers at the ends of the range, for ordinates above the axis and
// below. `halfTurn` is the unit; only Atan2pi reports a pair of zeros.
template <class T>
std::vector<Listed<T>> specialAngles(long double halfTurn, int statusOfZeros) {
  const T infinity = std::numeric_limits<T>::infinity(), nan = std::numeric_limits<T>::quiet_NaN(),
          tiny = std::numeric_limits<T>::denorm_min(), most = std::numeric_limits<T>::max();
  // Fractions are taken in long double and rounded to T once; for a half turn of 1 they are 1,
  // 0.5, 0.25 and 0.75.
  const T straight = halfTurn, right = halfTurn / 2, diagonal = halfTurn / 4, obtuse = halfTurn * 3 / 4;
  // Each row holds ordinate, abscissa, angle and status. Tiny over -1 gives a straight angle
  // because the difference from it is far below one rounding step.
  std::vector<Listed<T>> above = {
      {0, 0, 0, statusOfZeros},       {0, -T{0}, straight, statusOfZeros},
      {infinity, infinity, diagonal}, {infinity, -infinity, obtuse},
      {infinity, -5, right},          {3, infinity, 0},
      {3, -infinity, straight},       {most, tiny, right},
      {tiny, -1, straight},           {tiny, tiny, diagonal},
      {most, -most, obtuse},
  };
  for (const T x : {T{1}, tiny, most, infinity})
    above.insert(above.end(), {{0, x, 0}, {0, -x, straight}, {x, 0, right}, {x, -T{0}, right}});

  // Mirroring reads `above` while `all` grows, so no iterator is invalidated. The 27 rows become
  // 54, with 0 turned into -0, and the NaNs add 8.
  std::vector<Listed<T>> all = above;
  for (const auto& c : above) all.push_back({-c.x, c.y, -c.result, c.status});
  for (const T x : {T{0}, T{1}, infinity, nan}) all.insert(all.end(), {{nan, x, nan}, {x, nan, nan}});
  return all;
}
TEST(Atan2, SpecialValues) {
  expectListed<float>("Atan2", {_arqsAtan2, _arqsAtan2_21, _arqsAtan2_11}, specialAngles<float>(M_PIl, none));
  expectListed<double>("Atan2", {_arqdAtan2, _arqdAtan2_50, _arqdAtan2_26},
                       specialAngles<double>(M_PIl, none));
}
TEST(Atan2pi, SpecialValues) {
  expectListed<float>("Atan2pi", {_arqsAtan2pi, _arqsAtan2pi_21, _arqsAtan2pi_11},
                      specialAngles<float>(1, outsideDomain));
  expectListed<double>("Atan2pi", {_arqdAtan2pi, _arqdAtan2pi_50, _arqdAtan2pi_26},
                       specialAngles<double>(1, outsideDomain));
  // Exact quarter turns are asked only of the variants with the tightest bounds.
  expectListed<float>("Atan2pi", {_arqsAtan2pi}, {{1, 1, 0.25f}, {1, -1, 0.75f}, {-1, -1, -0.75f}});
  expectListed<double>("Atan2pi", {_arqdAtan2pi}, {{1, 1, 0.25}, {1, -1, 0.75}, {-1, -1, -0.75}});
}

// Subnormal numbers that count as zeros
TEST(Atan2pi, FlushToZero) {
  _arqSetMode(FTZDAZ_ON);
  // Read as zeros, the first pair is (0, -0): a whole half turn with a report, where unflushed
  // numbers would give 0.75.
  expectListed<float>("Atan2pi", {_arqsAtan2pi, _arqsAtan2pi_21, _arqsAtan2pi_11},
                      {{1e-40f, -1e-40f, 1, outsideDomain}, {-1e-40f, 2, -0.0f}, {1, 1e-40f, 0.5f}});
  expectListed<double>("Atan2pi", {_arqdAtan2pi, _arqdAtan2pi_50, _arqdAtan2pi_26},
                       {{1e-310, -1e-310, 1, outsideDomain}, {-1e-310, 2, -0.0}, {1, 1e-310, 0.5}});
  expectListed<float>("Atan2", {_arqsAtan2, _arqsAtan2_21, _arqsAtan2_11}, {{1e-40f, 1e-40f, 0}});
  _arqSetMode(FTZDAZ_OFF);
}
TEST(Atan2, FlushToZero) {
  // Here the reference is the same function with the mode off, not MPFR.
  expectDigitsWhenFlushing<float>({_arqsAtan2, _arqsAtan2_21, _arqsAtan2_11});
  expectDigitsWhenFlushing<float>({_arqsAtan2pi, _arqsAtan2pi_21, _arqsAtan2pi_11});
  expectDigitsWhenFlushing<double>({_arqdAtan2, _arqdAtan2_50, _arqdAtan2_26});
  expectDigitsWhenFlushing<double>({_arqdAtan2pi, _arqdAtan2pi_50, _arqdAtan2pi_26});
}

}  // namespace
