// Sine, cosine and tangent of half turns and of degrees: known results, and errors over all arguments.
#include "tests/support/known.hpp"

namespace {

constexpr float inf = INFINITY, largest = std::numeric_limits<float>::max();
constexpr double infinity = INFINITY;

// A fixture of its own, which takes the checks and the record of reports from KnownResults and
// adds nothing.
class ScaledTrig : public KnownResults {};

// Arguments count half turns, so the period is 2 and whole numbers are zeros of the sine. Large
// arguments test the reduction: floats from 2^22 to 2^23 are 0.5 apart, so 4194304.5 is exact and
// lies 0.5 into a turn, sine 1, while 4194305.5 lies 1.5 into it, sine -1. From 2^23 on there are
// no halves left.
TEST_F(ScaledTrig, FloatHalfTurns) {
  // The flag is true for sines and tangents, which are odd, and false for cosines, which are even;
  // the rows themselves list no negative arguments. Tanpi follows sine over cosine in its signs:
  // +0 over -1 makes -0 at odd numbers, and the infinities alternate between 0.5 and 1.5. Next to
  // the pole, 0.49999997f is 2^-25 below 0.5, which gives 2^25 / pi, about 10680707. The float
  // above 0.5 is twice as far away and gives half of that, negative.
  checkBoth<float>(true, {
                             FLOATS(Sinpi, 0, 0),
                             FLOATS(Sinpi, 0.5f, 1),
                             FLOATS(Sinpi, 1.5f, -1),
                             FLOATS(Sinpi, 2.5f, 1),
                             FLOATS(Sinpi, 3, 0),
                             FLOATS(Sinpi, 4194304, 0),
                             FLOATS(Sinpi, 4194304.5f, 1),
                             FLOATS(Sinpi, 4194305.5f, -1),
                             FLOATS(Sinpi, 1e30f, 0),
                             FLOATS(Sinpi, 0x1p-149f, 0x3p-149f),
                             ONE(_arqsSinpi, 0.25f, 0x1.6a09e6p-1f),
                             ONE(_arqsSinpi_21, 0.1f, 0x1.3c6ef4p-2f),
                             ONE(_arqsSinpi_11, 0.1f, 0x1.3c7418p-2f),
                             ONE(_arqsSinpi, 0.001f, 0x1.9bc63p-9f),
                             ONE(_arqsSinpi_21, 0.001f, 0x1.9bc632p-9f),
                             FLOATS(Tanpi, 0, 0),
                             FLOATS(Tanpi, 0.5f, inf),
                             FLOATS(Tanpi, 1.5f, -inf),
                             FLOATS(Tanpi, 4194304.5f, inf),
                             FLOATS(Tanpi, 1048576.5f, inf),
                             FLOATS(Tanpi, 1, -0.0f),
                             FLOATS(Tanpi, 2, 0),
                             FLOATS(Tanpi, 513, -0.0f),
                             FLOATS(Tanpi, 3e6f, 0),
                             FLOATS(Tanpi, 8388609, -0.0f),
                             FLOATS(Tanpi, 2.5e9f, 0),
                             ONE(_arqsTanpi, 0.25f, 1),
                             ONE(_arqsTanpi_21, 0.75f, -1),
                             ONE(_arqsTanpi_11, 0.25f, 0.99999523f),
                             ONE(_arqsTanpi, 0.49999997f, 10680707),
                             ONE(_arqsTanpi, 0.50000006f, -5340353.5f),
                         });
  // Zeros of the cosine are expected as +0 on either side of a turn, at 0.5 as at 1.5. The largest
  // float is an even number, hence whole turns and a cosine of 1. 0.33333334f is a little more
  // than a third, so 0.49999997 is the right answer and not 0.5.
  checkBoth<float>(false, {
                              FLOATS(Cospi, 0, 1),
                              FLOATS(Cospi, 0x1p-149f, 1),
                              FLOATS(Cospi, 0.5f, 0),
                              FLOATS(Cospi, 1, -1),
                              FLOATS(Cospi, 1.5f, 0),
                              FLOATS(Cospi, 4194304.5f, 0),
                              FLOATS(Cospi, 4194305, -1),
                              FLOATS(Cospi, 8388609, -1),
                              FLOATS(Cospi, largest, 1),
                              ONE(_arqsCospi, 0.1f, 0.95105654f),
                              ONE(_arqsCospi_21, 0.1f, 0.9510565f),
                              ONE(_arqsCospi_11, 0.1f, 0.95103836f),
                              ONE(_arqsCospi, 0.33333334f, 0.49999997f),
                          });
}

// Doubles have halves up to 2^52, so 2^51 + 0.5 is the same angle as 0.5, and 2^43 - 0.5 the same
// as 1.5. For 2^-1074 the product with pi rounds to three times the smallest subnormal number.
TEST_F(ScaledTrig, DoubleHalfTurns) {
  // Many rows name one function because the accuracies part even at simple angles: Sinpi of 0.5 is
  // exactly 1 in HA but one step below it in LA. The rows beside the pole work as in float: 2^-54
  // below 0.5 gives 2^54 / pi, about 5.7e15, and 2^-53 above it gives half as much, negative.
  checkBoth<double>(true, {
                              DOUBLES(Sinpi, 0, 0),
                              DOUBLES(Sinpi, 1, 0),
                              DOUBLES(Sinpi, 0x1p53, 0),
                              DOUBLES(Sinpi, 1e300, 0),
                              DOUBLES(Sinpi, 0x1p-1074, 0x3p-1074),
                              ONE(_arqdSinpi, 0.5, 1),
                              ONE(_arqdSinpi_26, 1.5, -1),
                              ONE(_arqdSinpi_50, 0.5, 0.9999999999999999),
                              ONE(_arqdSinpi, 0x1p51 + 0.5, 1),
                              ONE(_arqdSinpi, 0x1p43 - 0.5, -1),
                              ONE(_arqdSinpi, 1e-300, 3.1415926535897936e-300),
                              ONE(_arqdSinpi_50, 1e-300, 3.141592653589793e-300),
                              ONE(_arqdSinpi, 0.16666666666666666, 0.5),
                              ONE(_arqdSinpi_50, 0.16666666666666666, 0.4999999999999999),
                              ONE(_arqdSinpi_26, 0.16666666666666666, 0.5000000031000726),
                              ONE(_arqdSinpi, 0.3333333333333333, 0.8660254037844386),
                              ONE(_arqdSinpi_50, 0.3333333333333333, 0.8660254037844385),
                              ONE(_arqdSinpi, 8796093022208.25, 0.7071067811865476),
                              DOUBLES(Tanpi, 0, 0),
                              DOUBLES(Tanpi, 0.5, infinity),
                              DOUBLES(Tanpi, 1.5, -infinity),
                              DOUBLES(Tanpi, 0x1p51 + 0.5, infinity),
                              DOUBLES(Tanpi, 562949953421312.5, infinity),
                              DOUBLES(Tanpi, 1, -0.0),
                              DOUBLES(Tanpi, 257, -0.0),
                              DOUBLES(Tanpi, 3e15, 0),
                              DOUBLES(Tanpi, 4503599627370497, -0.0),
                              DOUBLES(Tanpi, 1e18, 0),
                              ONE(_arqdTanpi, 0.25, 1),
                              ONE(_arqdTanpi_50, 0.75, -1),
                              ONE(_arqdTanpi_26, 0.25, 0.9999999998514193),
                              ONE(_arqdTanpi, 0.49999999999999994, 5734161139222659),
                              ONE(_arqdTanpi_50, 0.5000000000000001, -2867080569611329.5),
                              ONE(_arqdTanpi, 1e-300, 3.1415926535897936e-300),
                              ONE(_arqdTanpi, 1e-20, 3.141592653589793e-20),
                          });
  // 8796093022209 is 2^43 + 1, an odd number, so its cosine is -1. 4503599627370495.5 is 2^52 -
  // 0.5, the last double with a half, and gives 0.
  checkBoth<double>(false, {
                               DOUBLES(Cospi, 0, 1),
                               DOUBLES(Cospi, 0x1p-1074, 1),
                               DOUBLES(Cospi, 0.5, 0),
                               DOUBLES(Cospi, 1, -1),
                               DOUBLES(Cospi, 8796093022209, -1),
                               DOUBLES(Cospi, 4503599627370495.5, 0),
                               DOUBLES(Cospi, 4503599627370497, -1),
                               DOUBLES(Cospi, 1e300, 1),
                               ONE(_arqdCospi, 0.25, 0.7071067811865476),
                               ONE(_arqdCospi_50, 0.25, 0.7071067811865475),
                               ONE(_arqdCospi_26, 0.25, 0.7071067789050529),
                               ONE(_arqdCospi, 0.1, 0.9510565162951535),
                               ONE(_arqdCospi_50, 0.1, 0.9510565162951534),
                               ONE(_arqdCospi, 0.3333333333333333, 0.5),
                               ONE(_arqdCospi_26, 0.3333333333333333, 0.5000000031000728),
                           });
}

// Degrees must be reduced by 360 without error, however large the argument. 16777350 is 46603
// turns and 270 degrees, sine -1, and 16777308 leaves 228 degrees, sine -0.743. For Tand,
// 274877906944 and the next float, 32768 further on, leave 184 and 192 degrees, so even neighbours
// are far apart in their results.
TEST_F(ScaledTrig, FloatDegrees) {
  checkBoth<float>(true, {
                             FLOATS(Sind, 0, 0),
                             FLOATS(Sind, 180, 0),
                             FLOATS(Sind, 360, 0),
                             FLOATS(Sind, 16777260, 0),
                             FLOATS(Sind, 16777440, 0),
                             FLOATS(Sind, largest, 0),
                             FLOATS(Sind, 90, 1),
                             FLOATS(Sind, 270, -1),
                             FLOATS(Sind, 16777350, -1),
                             FLOATS(Sind, 16777308, -0.7431448f),
                             FLOATS(Sind, 1073741824, 0.89879405f),
                             FLOATS(Sind, 4503599627370496, 0.27563736f),
                             FLOATS(Sind, 0x1p60f, 0.6946584f),
                             FLOATS(Sind, 1e-30f, 1.7453292e-32f),
                             ONE(_arqsSind, 30, 0.5f),
                             ONE(_arqsSind_21, 30, 0.5f),
                             ONE(_arqsSind_11, 30, 0.50007355f),
                             ONE(_arqsSind, 16777306, -0.7193398f),
                             ONE(_arqsSind_11, 16777306, -0.7194939f),
                             FLOATS(Tand, 0, 0),
                             FLOATS(Tand, 1e-30f, 1.7453292e-32f),
                             FLOATS(Tand, 1e-38f, 0x1.e687p-133f),
                             FLOATS(Tand, 90, inf),
                             FLOATS(Tand, 270, -inf),
                             FLOATS(Tand, 33554250, inf),
                             FLOATS(Tand, 33554430, -inf),
                             FLOATS(Tand, 180, -0.0f),
                             FLOATS(Tand, 360, 0),
                             FLOATS(Tand, 2212020, -0.0f),
                             ONE(_arqsTand, 135, -1),
                             FLOATS(Tand, 1, 0.017455066f),
                             ONE(_arqsTand, 45, 1),
                             ONE(_arqsTand_21, 360045, 1),
                             ONE(_arqsTand, 16777215, -1),
                             ONE(_arqsTand, 89.99999237060547f, 7509872.5f),
                             ONE(_arqsTand_21, 60, 1.7320508f),
                             ONE(_arqsTand_11, 30, 0.5773502f),
                             ONE(_arqsTand, 274877906944, 0.06992681f),
                             ONE(_arqsTand, 274877939712, 0.21255656f),
                             ONE(_arqsTand, 1e10f, -5.671282f),
                             ONE(_arqsTand_21, 3e38f, -0.53170943f),
                         });
  // The largest float is 16777215 times 2^104. The first factor is divisible by 45 and the second
  // by 8, so it is a whole number of turns, with cosine 1 and, in the table above, sine 0.
  checkBoth<float>(false, {
                              FLOATS(Cosd, 0, 1),
                              FLOATS(Cosd, 1e-30f, 1),
                              FLOATS(Cosd, 90, 0),
                              FLOATS(Cosd, 270, 0),
                              FLOATS(Cosd, 16777350, 0),
                              FLOATS(Cosd, 180, -1),
                              FLOATS(Cosd, 360, 1),
                              FLOATS(Cosd, 16777260, -1),
                              FLOATS(Cosd, 16777440, 1),
                              FLOATS(Cosd, 16777308, -0.6691306f),
                              FLOATS(Cosd, 1073741824, 0.43837115f),
                              FLOATS(Cosd, 0x1p60f, -0.7193398f),
                              FLOATS(Cosd, largest, 1),
                              ONE(_arqsCosd, 60, 0.5f),
                              ONE(_arqsCosd_21, 60, 0.5f),
                              ONE(_arqsCosd_11, 60, 0.50007355f),
                              ONE(_arqsCosd, 30, 0.8660254f),
                              ONE(_arqsCosd_21, 30, 0.86602545f),
                              ONE(_arqsCosd_11, 1, 0.9998147f),
                              ONE(_arqsCosd, 16777306, -0.6946584f),
                          });
}

// 17592186044520.25 leaves a quarter of a degree after whole turns, which shows that the fraction
// survives the reduction: the sine is 0.00436. 45 times a high power of two, such as
// 202661983231672320 (45 * 2^52), is a multiple of 360 and gives 0. Tiny arguments shrink by pi /
// 180, so 5e-324 becomes 0 and the least normal double a subnormal one.
TEST_F(ScaledTrig, DoubleDegrees) {
  // The two arguments near 89.999999146 are about 2e-14 apart and mark the place where the LA sine
  // steps from 0.9999999999999998 to 1. HA gives the value between the two for the first of them.
  checkBoth<double>(true, {
                              DOUBLES(Sind, 0, 0),
                              DOUBLES(Sind, 5e-324, 0),
                              DOUBLES(Sind, 180, 0),
                              DOUBLES(Sind, 67108860, 0),
                              DOUBLES(Sind, 202661983231672320, 0),
                              DOUBLES(Sind, 90, 1),
                              DOUBLES(Sind, 270, -1),
                              DOUBLES(Sind, 67108866, -0.10452846326765347),
                              DOUBLES(Sind, 0x1p60, 0.6946583704589973),
                              DOUBLES(Sind, 1e308, -0.898794046299167),
                              DOUBLES(Sind, 0x1p67, 0.7880107536067219),
                              DOUBLES(Sind, 1.4757395258967645e+20, 0.6946583704589973),
                              DOUBLES(Sind, 17592186044520.25, 0.004363309284746571),
                              DOUBLES(Sind, 2.2250738585072014e-308, 3.8834864931005e-310),
                              ONE(_arqdSind, 30, 0.5),
                              ONE(_arqdSind_50, 30, 0.49999999999999994),
                              ONE(_arqdSind_26, 30, 0.5000000031000726),
                              ONE(_arqdSind_50, 89.99999914622634, 0.9999999999999998),
                              ONE(_arqdSind_50, 89.99999914622636, 1),
                              ONE(_arqdSind, 89.99999914622634, 0.9999999999999999),
                              ONE(_arqdSind, 1e-300, 1.7453292519943295e-302),
                              DOUBLES(Tand, 0, 0),
                              DOUBLES(Tand, 45, 1),
                              DOUBLES(Tand, 135, -1),
                              DOUBLES(Tand, 90, infinity),
                              DOUBLES(Tand, 270, -infinity),
                              DOUBLES(Tand, 180, -0.0),
                              DOUBLES(Tand, 360, 0),
                              DOUBLES(Tand, 1e-300, 1.7453292519943295e-302),
                              DOUBLES(Tand, 45 * 0x1p70, 0),
                              ONE(_arqdTand, 30, 0.5773502691896257),
                              ONE(_arqdTand_50, 60, 1.7320508075688774),
                              ONE(_arqdTand_26, 60, 1.7320508075837457),
                              ONE(_arqdTand, 1e20, -5.671281819617709),
                              ONE(_arqdTand_50, 1e20, -5.67128181961771),
                              ONE(_arqdTand_26, 1e20, -5.671281820248752),
                              ONE(_arqdTand, 0x1p70, -1.4825609685127403),
                          });
  // 2^52 leaves 16 degrees and 2^52 + 2 leaves 18, hence 0.961 and 0.951. The LA rows at 8e-07 and
  // 9e-07 enclose the place where its cosine leaves 1.
  checkBoth<double>(false, {
                               DOUBLES(Cosd, 0, 1),
                               DOUBLES(Cosd, 90, 0),
                               DOUBLES(Cosd, 180, -1),
                               DOUBLES(Cosd, 360, 1),
                               DOUBLES(Cosd, 4503599627370498, 0.9510565162951535),
                               DOUBLES(Cosd, 0x1p68, -0.24192189559966773),
                               DOUBLES(Cosd, 1e300, 1),
                               ONE(_arqdCosd, 60, 0.5),
                               ONE(_arqdCosd_50, 60, 0.49999999999999994),
                               ONE(_arqdCosd_26, 60, 0.5000000031000726),
                               ONE(_arqdCosd, 30, 0.8660254037844386),
                               ONE(_arqdCosd_50, 1, 0.9998476951563912),
                               ONE(_arqdCosd_50, 8e-07, 1),
                               ONE(_arqdCosd_50, 9e-07, 0.9999999999999997),
                               ONE(_arqdCosd, 8e-07, 0.9999999999999999),
                               ONE(_arqdCosd, 4503599627370496, 0.9612616959383189),
                               ONE(_arqdCosd_26, 4503599627370496, 0.961261702491824),
                           });
}

// Infinities have no angle, and NaNs come back quietly.
template <class T>
void checkOpen(std::initializer_list<Known<T>> functions) {
  for (Known<T> k : functions)
    for (const auto function : {k.la, k.ha, k.ep})
      for (const T x : {T(INFINITY), T(-INFINITY), std::numeric_limits<T>::quiet_NaN()}) {
        T y[3];
        // The special value sits between ordinary ones, so it has to be found and reported from
        // within an array.
        const T arguments[3] = {1, x, 2};
        // Cleared for each call, or the reports of earlier calls would be compared as well.
        reported.clear();
        function(3, arguments, y);
        EXPECT_TRUE(std::isnan(y[1])) << k.name << " of " << x;
        // std::isinf gives 1 for an infinity, which has to be reported, and 0 for a NaN, which has
        // to pass without a report.
        EXPECT_EQ(reported, reportOf<T>(k.name, std::isinf(x))) << k.name << " of " << x;
      }
}
TEST_F(ScaledTrig, Open) {
  // Arguments and results in these rows are fillers; checkOpen uses the names and the functions.
  checkOpen<float>({FLOATS(Sinpi, 0, 0), FLOATS(Cospi, 0, 0), FLOATS(Tanpi, 0, 0), FLOATS(Sind, 0, 0),
                    FLOATS(Cosd, 0, 0), FLOATS(Tand, 0, 0)});
  checkOpen<double>({DOUBLES(Sinpi, 0, 0), DOUBLES(Cospi, 0, 0), DOUBLES(Tanpi, 0, 0), DOUBLES(Sind, 0, 0),
                     DOUBLES(Cosd, 0, 0), DOUBLES(Tand, 0, 0)});
}

// ---- Errors ----

template <auto function, int turn>
Real scaled(const Real& x) {
  Real r;
  // The MPFR functions take the length of a full turn in units of x: sin(2 * pi * x / turn). A
  // turn of 2 makes x count half turns, a turn of 360 degrees. Pi is handled inside, so no rounded
  // product with it enters the reference.
  function(r.get(), x.get(), turn, MPFR_RNDN);
  return r;
}
constexpr auto sinpi = scaled<mpfr_sinu, 2>, cospi = scaled<mpfr_cosu, 2>, tanpi = scaled<mpfr_tanu, 2>;
constexpr auto sind = scaled<mpfr_sinu, 360>, cosd = scaled<mpfr_cosu, 360>, tand = scaled<mpfr_tanu, 360>;

// Bounds in units in the last place for LA and HA. EP is off by a distance, tangents by a share.
template <class T>
struct Case {
  // The argument and result of this row go unused; its name and three functions are what check
  // takes from it.
  Known<T> function;
  Real (*exact)(const Real&);
  double la, ha, ep;
  // When true, ep bounds the relative error. A tangent grows without limit near its poles, where a
  // fixed distance would be no useful bound.
  bool share = false;
};
double distanceTo(auto computed, const Real& exact) {
  // The subtraction is done in Real, and the difference becomes a double only afterwards, so small
  // distances are not lost in the rounding of the exact value.
  return std::fabs((Real(static_cast<double>(computed)) - exact).toDouble());
}
template <class T>
void check(const std::vector<Case<T>>& cases) {
  // Three sets of arguments: up to 5 covers two and a half turns when they count half turns, up to
  // 800 more than two turns in degrees, and the last reaches the largest number to strain the
  // reduction. None is negative.
  std::vector<T> x = even(T(0), T(5), 20000);
  for (const auto& more : {even(T(0), T(800), 20000), spread(T(0), std::numeric_limits<T>::max(), 20000)})
    x.insert(x.end(), more.begin(), more.end());
  for (const Case<T>& c : cases) {
    EXPECT_TRUE(within(c.la, worstError(c.function.la, x, c.exact))) << c.function.name << " LA";
    EXPECT_TRUE(within(c.ha, worstError(c.function.ha, x, c.exact))) << c.function.name << " HA";
    // LA and HA above are measured in the default way, EP by the function chosen here. Writing
    // distanceTo<T> fixes its auto parameter, so that both branches have one type.
    EXPECT_TRUE(
        within(c.ep, worstError(c.function.ep, x, c.exact, c.share ? relativeError<T> : distanceTo<T>)))
        << c.function.name << " EP";
  }
}

// The largest errors ever found, and a tenth
TEST(ScaledTrigAccuracy, Float) {
  // The rows here supply functions, not values to compare. HA stays close to 0.5, the limit of
  // perfect rounding. As an example of the EP distance, Sind_11 of 30 is listed as 0.50007355,
  // about 7.4e-5 off and within 2.5e-4.
  check<float>({{FLOATS(Sinpi, 0, 0), sinpi, 2.4, 0.56, 2.5e-4},
                {FLOATS(Cospi, 0, 0), cospi, 2.4, 0.56, 2.5e-4},
                {FLOATS(Tanpi, 0, 0), tanpi, 4, 0.62, 4.6e-5, true},
                {FLOATS(Sind, 0, 0), sind, 2.4, 0.56, 2.5e-4},
                {FLOATS(Cosd, 0, 0), cosd, 2.4, 0.56, 2.5e-4},
                {FLOATS(Tand, 0, 0), tand, 1.9, 0.62, 5.5e-7, true}});
}
TEST(ScaledTrigAccuracy, Double) {
  // The EP distance again fits the listed values: Sind_26 of 30 is 3.1e-9 above 0.5, within
  // 7.7e-9.
  check<double>({{DOUBLES(Sinpi, 0, 0), sinpi, 3.9, 0.56, 7.7e-9},
                 {DOUBLES(Cospi, 0, 0), cospi, 3.9, 0.56, 7.7e-9},
                 {DOUBLES(Tanpi, 0, 0), tanpi, 4.1, 0.62, 1.9e-10, true},
                 {DOUBLES(Sind, 0, 0), sind, 3.9, 0.56, 7.7e-9},
                 {DOUBLES(Cosd, 0, 0), cosd, 3.9, 0.56, 7.7e-9},
                 {DOUBLES(Tand, 0, 0), tand, 2.6, 0.62, 1.7e-10, true}});
}

}  // namespace
