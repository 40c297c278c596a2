// The reductions of large arguments, alone: over every exponent, and at the numbers that come closest to
// a multiple of pi/2.
#include "tests/support/accuracy.hpp"
#include "vecmath/parts/quarter.hpp"
#include "vecmath/parts/turn.hpp"

using namespace vecmath;

namespace {

template <class T>
std::vector<T> hardest();
template <>
std::vector<float> hardest<float>() {
  return {0x1.f9cbe2p7f, 0x1.47d0fep34f, 0x1.628d4cp40f, 0x1.11309p76f, 0x1.32ede2p85f, 0x1.f37c8ap95f};
}
template <>
std::vector<double> hardest<double>() {
  return {0x1.b951f1572eba5p23,  0x1.504cac51f1eafp131, 0x1.4c96c11134d36p577,
          0x1.6ac5b262ca1ffp849, 0x1.e009c53148be1p991, std::numeric_limits<double>::max()};
}

template <class T>
std::vector<T> arguments(T low) {
  // An even spread would hardly hit the arguments that leave the smallest rests, where the most
  // leading digits cancel, so those are added by hand.
  std::vector<T> x = spread(low, std::numeric_limits<T>::max(), 10000), more = hardest<T>();
  x.insert(x.end(), more.begin(), more.end());
  return x;
}

// How far x is from `angle` beyond whole turns, which must be little
Real distance(const Real& x, const Real& angle) {
  // This is the arcsine of sin(x - angle), by the addition theorem, so whole turns drop out
  // without being counted. MPFR takes the sine of x itself, right to 300 bits even near 2^1024.
  // The arcsine undoes the sine only up to a quarter turn either way.
  return Real::call(mpfr_asin, sin(x) * cos(angle) - cos(x) * sin(angle));
}

template <class V>
void checkTurn(double bound) {  // for the relative error
  using T = typename Lanes<V>::Element;
  constexpr int points = Circle<V>::points;
  double worst = 0, widest = 0;
  for (const T x : arguments<T>(4)) {
    const Turn<V> turn = reduceTurn(V{x, -x});
    ASSERT_EQ(turn.point[0], turn.point[1]) << "the sign counts";
    const Real exact = distance(Real(double(x)), Real::pi() * 2 * int(turn.point[0]) / points);
    const Real error = exact - double(turn.rest[0]) - double(turn.restLow[0]);
    // Relative to the exact rest, so that a tiny rest close to a point must keep as many digits as
    // a large one.
    worst = std::max(worst, std::fabs((error / exact).toDouble()));
    widest = std::max(widest, double(std::fabs(turn.rest[0])));
  }
  EXPECT_LE(worst, bound);
  // Points lie 2 pi / points apart, so the nearest is at most pi / points away; the 1% allows for
  // taking the other neighbour close to the middle.
  EXPECT_LE(widest, 1.01 * M_PI / points);
}

}  // namespace

TEST(LargeArguments, FloatTurn) { checkTurn<F32>(0x1p-32); }
TEST(LargeArguments, DoubleTurn) { checkTurn<F64>(0x1p-64); }
TEST(LargeArguments, Quarter) {
  double worst = 0, widest = 0;
  for (const double x : arguments<double>(0x1p17)) {
    const Turn<F64> turn = reduceQuarter(F64{x, -x});
    // The quarters of x and -x add up to 0 modulo 4: 1 goes with 3, while 0 and 2 stay as they
    // are.
    ASSERT_EQ(turn.point[1], -turn.point[0] & 3);
    ASSERT_EQ(turn.rest[1], -turn.rest[0]);
    const Real exact = distance(Real(x), Real::pi() * static_cast<int>(turn.point[0]) / 2);
    worst = std::max(worst, std::fabs(((exact - turn.rest[0] - turn.restLow[0]) / exact).toDouble()));
    widest = std::max(widest, std::fabs(turn.rest[0]));
  }
  EXPECT_LE(worst, 0x1p-58);
  EXPECT_LE(widest, 1.000001 * M_PI / 4);
}
