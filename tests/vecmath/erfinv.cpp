// Inverse error functions: known results, and errors over all arguments.
#include "tests/support/known.hpp"
#include "tools/inverse_erf.hpp"

namespace {

constexpr float inf = INFINITY, nan = NAN;
constexpr double infinity = INFINITY, notANumber = NAN;

class ErfInv : public KnownResults {};

TEST_F(ErfInv, Float) {
  // Each row gives an argument, the expected result and, where something is reported, a code: 2
  // where the result is an infinite limit and 1 for an argument outside the domain. An invalid
  // argument gives a NaN with its sign set, while a NaN argument comes back with the sign it had.
  for (const Known<float>& k : {
           FLOATS(ErfInv, 0, 0),
           FLOATS(ErfInv, -0.0f, -0.0f),
           FLOATS(ErfInv, 1, inf, 2),
           FLOATS(ErfInv, -1, -inf, 2),
           FLOATS(ErfInv, 1.0000001f, -nan, 1),
           FLOATS(ErfInv, -inf, -nan, 1),
           FLOATS(ErfInv, nan, nan),
           FLOATS(ErfInv, 1e-30f, 8.862269e-31f),
           FLOATS(ErfcInv, 1, 0),
           FLOATS(ErfcInv, 0, inf, 2),
           FLOATS(ErfcInv, -0.0f, inf, 2),
           FLOATS(ErfcInv, 2, -inf, 2),
           FLOATS(ErfcInv, 3, -nan, 1),
           FLOATS(ErfcInv, -1, -nan, 1),
           FLOATS(ErfcInv, inf, -nan, 1),
           FLOATS(ErfcInv, 0x1p-24f, 3.83250690f),
           FLOATS(ErfcInv, 0x1p-126f, 9.19454956f),
           FLOATS(ErfcInv, 0x1p-149f, 10.0198345f),
           ONE(_arqsErfcInv, 0.5f, 0.476936281f),
           ONE(_arqsErfcInv_21, 0.5f, 0.476936221f),
           ONE(_arqsErfcInv, 1.5f, -0.476936281f),
           ONE(_arqsErfcInv, 0.75f, 0.225312054f),
           ONE(_arqsErfcInv, 1.99999988f, -3.74392128f),
           FLOATS(CdfNormInv, 0.5f, 0),
           FLOATS(CdfNormInv, 0, -inf, 2),
           FLOATS(CdfNormInv, 1, inf, 2),
           FLOATS(CdfNormInv, 2, -nan, 1),
           FLOATS(CdfNormInv, -1, -nan, 1),
           FLOATS(CdfNormInv, nan, nan),
           FLOATS(CdfNormInv, 0x1p-149f, -14.1214266f),
           ONE(_arqsCdfNormInv, 0.75f, 0.674489737f),
           ONE(_arqsCdfNormInv, 0.99999994f, 5.29470396f),
       })
    check(k, 0.75f);
}

TEST_F(ErfInv, Double) {
  for (const Known<double>& k : {
           // Near zero the function is x times half the root of pi, about 0.886, even among
           // subnormal numbers: 16 units become 14.18, rounded to the 0xE below. Close to 1/2, the
           // results for 0.3 and 0.7 differ in their last digit because the two rounded doubles
           // don't add up to exactly 1.
           DOUBLES(ErfInv, 0, 0),
           DOUBLES(ErfInv, -0.0, -0.0),
           DOUBLES(ErfInv, 1, infinity, 2),
           DOUBLES(ErfInv, -1, -infinity, 2),
           DOUBLES(ErfInv, 1.0000000000000002, -notANumber, 1),
           DOUBLES(ErfInv, notANumber, notANumber),
           DOUBLES(ErfInv, 0x10p-1074, 0xEp-1074),
           DOUBLES(ErfcInv, 0, infinity, 2),
           DOUBLES(ErfcInv, 2, -infinity, 2),
           DOUBLES(ErfcInv, 3, -notANumber, 1),
           DOUBLES(ErfcInv, 1e-300, 26.209469960516124),
           DOUBLES(ErfcInv, 0x1p-1022, 26.543258454250982),
           DOUBLES(ErfcInv, 0x1p-1074, 27.213293210812949),
           ONE(_arqdErfcInv, 1, 0),
           ONE(_arqdErfcInv_50, 1, -0.0),
           ONE(_arqdErfcInv, 0x1p-53, 5.8635847487551676),
           ONE(_arqdErfcInv, 0x1p-54, 5.9215871957945074),
           ONE(_arqdErfcInv, 0.5, 0.4769362762044699),
           ONE(_arqdErfcInv, 1.5, -0.4769362762044699),
           ONE(_arqdErfcInv, 1e-10, 4.572824967389486),
           DOUBLES(CdfNormInv, 0.5, 0),
           DOUBLES(CdfNormInv, 0, -infinity, 2),
           DOUBLES(CdfNormInv, 1, infinity, 2),
           DOUBLES(CdfNormInv, -0.5, -notANumber, 1),
           DOUBLES(CdfNormInv, 1e-300, -37.0470962993612),
           DOUBLES(CdfNormInv, 0x1p-1074, -38.467405617144344),
           ONE(_arqdCdfNormInv, 0.3, -0.5244005127080408),
           ONE(_arqdCdfNormInv, 0.7, 0.5244005127080407),
           ONE(_arqdCdfNormInv, 0.975, 1.9599639845400538),
           ONE(_arqdCdfNormInv, 0.025, -1.9599639845400543),
           ONE(_arqdCdfNormInv, 1e-10, -6.361340902404057),
           ONE(_arqdCdfNormInv, 0x1p-53, -8.209536151601387),
           ONE(_arqdCdfNormInv, 0x1.fffffffffffffp-1, 8.209536151601387),
       })
    check(k, 0.75);
}

// ---- Errors ----

Real erfInv(const Real& x) {
  // For a tiny x, 1 - x would need digits enough to hold both. The first term of the series is
  // enough here, since the next is smaller by a factor of about 0.26 * x^2, less than 1e-60.
  if (std::fabs(x.toDouble()) < 1e-30) return x * sqrt(Real::pi()) / 2;
  // The function is odd, so a negative x is reflected and inverseErfc gets an argument of at most
  // 1 from either side. For -0.5 this is -inverseErfc(0.5), about -0.4769.
  return x < 0 ? -inverseErfc(1 + x) : inverseErfc(1 - x);
}
Real erfcInv(const Real& x) { return x > 1 ? -inverseErfc(2 - x) : inverseErfc(x); }
// The normal distribution at y is erfc(-y / sqrt(2)) / 2, which is solved for y here. For 0.975,
// erfcInv gets 1.95, reflects it to 0.05, and the two minus signs leave about +1.96.
Real cdfNormInv(const Real& x) { return -sqrt(Real(2)) * erfcInv(x + x); }

template <class T>
struct Case {
  Known<T> function;
  Real (*exact)(const Real&);
  // Arguments lie strictly between 0 and this, where the exact result becomes infinite.
  T end;
  double la, ha, ep;  // units in the last place, and a share
};
template <class T>
void check(const std::vector<Case<T>>& cases) {
  for (const Case<T>& c : cases) {
    // Even steps cover the middle. The lists added below reach down to the smallest subnormal
    // number and crowd into the last 1e-5 before the end, where the results grow without limit.
    std::vector<T> x = even(T(0), c.end, 1200);
    for (const auto& more : {spread(std::numeric_limits<T>::denorm_min(), c.end, 800),
                             spread(std::nextafter(c.end, T(0)) - T(1e-5), std::nextafter(c.end, T(0)), 200)})
      x.insert(x.end(), more.begin(), more.end());
    // The ends must go: the exact result there is infinite, or zero for erfInv at 0, and neither
    // has a useful relative error.
    std::erase_if(x, [&](T x) { return x <= 0 || x >= c.end; });
    EXPECT_TRUE(within(c.la, worstError(c.function.la, x, c.exact))) << c.function.name << " LA";
    EXPECT_TRUE(within(c.ha, worstError(c.function.ha, x, c.exact))) << c.function.name << " HA";
    EXPECT_TRUE(within(c.ep, worstError(c.function.ep, x, c.exact, relativeError<T>)))
        << c.function.name << " EP";
  }
}

// The largest errors ever found, and a tenth
TEST(ErfInvAccuracy, Float) {
  // The two zeros in FLOATS only fill the places of argument and result. The check uses nothing
  // but the name and the three functions.
  check<float>({{FLOATS(ErfInv, 0, 0), erfInv, 1, 3.5, 0.55, 7.7e-5},
                {FLOATS(ErfcInv, 0, 0), erfcInv, 2, 3, 0.55, 7.7e-5},
                {FLOATS(CdfNormInv, 0, 0), cdfNormInv, 1, 2.7, 0.55, 7.7e-5}});
}
TEST(ErfInvAccuracy, Double) {
  check<double>({{DOUBLES(ErfInv, 0, 0), erfInv, 1, 2.4, 0.55, 8.2e-9},
                 {DOUBLES(ErfcInv, 0, 0), erfcInv, 2, 2.7, 0.55, 8.2e-9},
                 {DOUBLES(CdfNormInv, 0, 0), cdfNormInv, 1, 2.7, 0.55, 8.2e-9}});
}

}  // namespace
