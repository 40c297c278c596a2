// Results of sine, cosine and tangent that are known to the last bit.
#include <array>

#include "tests/support/known.hpp"

namespace {

class TrigValues : public KnownResults {};

// In company that takes the same path, and in company that takes the other
template <class T>
void check(bool odd, const std::vector<Known<T>>& list) {
  // Runs the whole list twice, beside 1 and beside the largest finite number, so a result that
  // depends on its neighbours fails. `odd` is true for sine and tangent, where f(-x) = -f(x), and
  // false for cosine, where f(-x) = f(x).
  for (const T company : {T(1), std::numeric_limits<T>::max()}) checkBoth(odd, list, company);
}

// The results of SinCos, each as a function by itself
template <class T, void (*function)(int, const T*, T*, T*)>
void sineOf(int n, const T* x, T* r) {
  // The function fills both outputs with n numbers, so the unwanted cosine needs its full room.
  std::vector<T> cosine(n);
  function(n, x, r, cosine.data());
}
template <class T, void (*function)(int, const T*, T*, T*)>
void cosineOf(int n, const T* x, T* r) {
  std::vector<T> sine(n);
  // The second output is the cosine; the sine goes to the spare buffer.
  function(n, x, sine.data(), r);
}
template <class T, void (*function)(int, const T*, T*, T*)>
void checkSinCos(const std::vector<std::array<T, 3>>& list) {
  for (const auto& [x, sine, cosine] : list) {
    // The inner parentheses keep the comma between the template arguments from splitting the
    // macro's first argument. Each row is checked as two separate functions, since the sine is odd
    // and the cosine even.
    check<T>(true, {ONE((sineOf<T, function>), x, sine)});
    check<T>(false, {ONE((cosineOf<T, function>), x, cosine)});
  }
}

// Both constants are rounded up, pi by 8.74e-8 and halfPi by 4.37e-8. Hence the small negative
// sine of `pi` and cosine of `halfPi` below, and a tangent of `halfPi` near -1 / 4.37e-8 =
// -22877332.
constexpr float pi = 3.14159274f, halfPi = 1.57079637f, largest = std::numeric_limits<float>::max();
constexpr double largestDouble = std::numeric_limits<double>::max();

}  // namespace

// The expected numbers belong to one accuracy each and are not all the correctly rounded sine. At
// `halfPi` _arqsSin gives 1, but _arqsSin_21 the float right below it. _arqsSin_11 is off by 7e-5
// at 1, which the bound of 1.6e-4 in the accuracy test allows. A change to a function can thus
// fail here while it still passes there.
TEST_F(TrigValues, FloatSine) {
  // 505.796417f lies just 8.4e-9 past 161 pi, although floats there are 3e-5 apart, so nearly all
  // its digits cancel when the multiple of pi is taken off. 10000 and 10000.001f are neighbouring
  // floats on either side of the reach in the accuracy test.
  check<float>(true, {
                         ONE(_arqsSin, 0.0f, 0.0f),
                         ONE(_arqsSin, 0x1p-149f, 0x1p-149f),
                         ONE(_arqsSin, halfPi, 1),
                         ONE(_arqsSin, pi, -8.74227766e-08f),
                         ONE(_arqsSin, 505.796417f, -8.37141378e-09f),
                         ONE(_arqsSin, 10000, -0.305614382f),
                         ONE(_arqsSin, 10000.001f, -0.306544095f),
                         ONE(_arqsSin, 0x1p24f, -0.779563665f),
                         ONE(_arqsSin, 1e9f, 0.545843422f),
                         ONE(_arqsSin, largest, -0.521876514f),
                         ONE(_arqsSin_21, 0.0f, 0.0f),
                         ONE(_arqsSin_21, 0.000443633005f, 0.000443633005f),
                         ONE(_arqsSin_21, halfPi, 0.99999994f),
                         ONE(_arqsSin_21, 3, 0.141120002f),
                         ONE(_arqsSin_21, pi, -8.74227766e-08f),
                         ONE(_arqsSin_21, 10000, -0.305614382f),
                         ONE(_arqsSin_21, largest, -0.521876514f),
                         ONE(_arqsSin_11, 0.0f, 0.0f),
                         ONE(_arqsSin_11, 1e-30f, 9.99885369e-31f),
                         ONE(_arqsSin_11, 1, 0.841540933f),
                         ONE(_arqsSin_11, pi, -8.74127508e-08f),
                         ONE(_arqsSin_11, 10000, -0.305598974f),
                         ONE(_arqsSin_11, largest, -0.521876514f),
                     });
}

// 252.898209f is half of the hard argument for the sine: it lies 4.2e-9 past 161 pi/2, where the
// cosine passes through zero.
TEST_F(TrigValues, FloatCosine) {
  // 0x1.fffffep-25f is the float right below 2^-24, so the two rows pin where small arguments stop
  // giving exactly 1. From 2^-24 on, _arqsCos_21 answers one float less than 1 and _arqsCos_11
  // answers 2.7e-6 less, though the cosine itself still rounds to 1.
  check<float>(false, {
                          ONE(_arqsCos, 0, 1),
                          ONE(_arqsCos, 1, 0.540302336f),
                          ONE(_arqsCos, halfPi, -4.37113883e-08f),
                          ONE(_arqsCos, pi, -1),
                          ONE(_arqsCos, 252.898209f, -4.18570689e-09f),
                          ONE(_arqsCos, 10000, -0.952155352f),
                          ONE(_arqsCos, 10000.001f, -0.951856434f),
                          ONE(_arqsCos, 0x1p24f, 0.626322985f),
                          ONE(_arqsCos, 1e9f, 0.837887168f),
                          ONE(_arqsCos, largest, 0.853021026f),
                          ONE(_arqsCos_21, 0x1.fffffep-25f, 1),
                          ONE(_arqsCos_21, 0x1p-24f, 0.99999994f),
                          ONE(_arqsCos_21, pi, -1),
                          ONE(_arqsCos_21, largest, 0.853021026f),
                          ONE(_arqsCos_11, 0x1.fffffep-25f, 1),
                          ONE(_arqsCos_11, 0x1p-24f, 0.999997318f),
                          ONE(_arqsCos_11, 1, 0.540333509f),
                          ONE(_arqsCos_11, halfPi, -4.37063754e-08f),
                          ONE(_arqsCos_11, pi, -0.999997258f),
                          ONE(_arqsCos_11, 10000, -0.952077389f),
                          ONE(_arqsCos_11, largest, 0.853021026f),
                      });
}

// The double 3.141592653589793 lies below pi, unlike the float, so its sine is positive and equals
// the 1.22e-16 that is missing.
TEST_F(TrigValues, DoubleSine) {
  // 65536.00349206588 and 65536.0034920659 are neighbours, 2^-36 apart, a little past the reach of
  // 65536 in the accuracy test. 2^24 is the last argument within the reach of _arqdSin_50. At 1e22
  // all three accuracies give the same bits.
  check<double>(true, {
                          ONE(_arqdSin, 0.0, 0.0),
                          ONE(_arqdSin, 0x1p-1074, 0x1p-1074),
                          ONE(_arqdSin, 3.141592653589793, 1.2246467991473532e-16),
                          ONE(_arqdSin, 63968.603852161585, -0.4844726376537762),
                          ONE(_arqdSin, 65536.00349206588, 0.6895405447410413),
                          ONE(_arqdSin, 65536.0034920659, 0.6895405447305021),
                          ONE(_arqdSin, 1e22, -0.8522008497671888),
                          ONE(_arqdSin, largestDouble, 0.004961954789184062),
                          ONE(_arqdSin_50, 0.0, 0.0),
                          ONE(_arqdSin_50, 1e-300, 1e-300),
                          ONE(_arqdSin_50, 1.5707963267948966, 0.9999999999999999),
                          ONE(_arqdSin_50, 0x1p24, -0.7795636732177779),
                          ONE(_arqdSin_50, 1e22, -0.8522008497671888),
                          ONE(_arqdSin_50, largestDouble, 0.004961954789184062),
                          ONE(_arqdSin_26, 0.0, 0.0),
                          ONE(_arqdSin_26, 1e-300, 1e-300),
                          ONE(_arqdSin_26, 1e22, -0.8522008497671888),
                          ONE(_arqdSin_26, 1e300, -0.8178819121159085),
                      });
}

// 8388609.570796328 is 2^23 + pi/2 as a double, the reach of _arqdCos_50 in the accuracy test, and
// 8388609.57079633 is the next double, 2^-29 further. The pair holds the results on both sides of
// that bound.
TEST_F(TrigValues, DoubleCosine) {
  // At 1e-8 the cosine is 5e-17 below 1 and would round to 1, but _arqdCos_50 gives the double
  // right below. _arqdCos_26 gives 1 at 1e-16 and drops to 1.8e-15 below 1 at 2e-16.
  check<double>(false, {
                           ONE(_arqdCos, 0, 1),
                           ONE(_arqdCos, 3.141592653589793, -1),
                           ONE(_arqdCos, 65536.00349206588, -0.724247082947683),
                           ONE(_arqdCos, 65536.0034920659, -0.7242470829577171),
                           ONE(_arqdCos, 1e22, 0.523214785395139),
                           ONE(_arqdCos, largestDouble, -0.9999876894265599),
                           ONE(_arqdCos_50, 1.1102230246251568e-16, 1),
                           ONE(_arqdCos_50, 1e-8, 0.9999999999999999),
                           ONE(_arqdCos_50, 1, 0.5403023058681397),
                           ONE(_arqdCos_50, 1.5707963267948966, 6.123233995736766e-17),
                           ONE(_arqdCos_50, 3.141592653589793, -0.9999999999999999),
                           ONE(_arqdCos_50, 100, 0.8623188722876839),
                           ONE(_arqdCos_50, 8388609.570796328, -0.43224820147177384),
                           ONE(_arqdCos_50, 8388609.57079633, -0.43224819979212487),
                           ONE(_arqdCos_50, 1e300, -0.5753861119575491),
                           ONE(_arqdCos_50, largestDouble, -0.9999876894265599),
                           ONE(_arqdCos_26, 1e-16, 1),
                           ONE(_arqdCos_26, 2e-16, 0.9999999999999982),
                           ONE(_arqdCos_26, 1e22, 0.5232147853951389),
                           ONE(_arqdCos_26, 1e300, -0.575386111957549),
                       });
}

// 1.57079625f, `halfPi` and 1.57079649f are three floats in a row. Pi/2 lies between the first
// two, so the tangent jumps from 13245402 to -22877332, and its size is one over the distance to
// pi/2.
TEST_F(TrigValues, FloatTangent) {
  // 2^-128 is subnormal, and _arqsTan_21 answers one subnormal step of 2^-149 more; that row and
  // the one for 2^-149 need a mode that does not flush. 8256 and 8256.00098f are neighbours around
  // the reach of _arqsTan_21, which is shorter than the 10000 of the other float functions.
  check<float>(true, {
                         ONE(_arqsTan, 0.0f, 0.0f),
                         ONE(_arqsTan, 0x1p-149f, 0x1p-149f),
                         ONE(_arqsTan, 0.785398185f, 1),
                         ONE(_arqsTan, 1, 1.55740774f),
                         ONE(_arqsTan, 1.57079625f, 13245402),
                         ONE(_arqsTan, halfPi, -22877332),
                         ONE(_arqsTan, 1.57079649f, -6137956),
                         ONE(_arqsTan, 252.898209f, -238908272),
                         ONE(_arqsTan, 9999, -0.824355423f),
                         ONE(_arqsTan, 10000, 0.320971131f),
                         ONE(_arqsTan, 10000.001f, 0.322048634f),
                         ONE(_arqsTan, 0x1p24f, -1.24466717f),
                         ONE(_arqsTan, 16777218, 1.99442458f),
                         ONE(_arqsTan, 1e5f, -0.0357716642f),
                         ONE(_arqsTan, largest, -0.611797929f),
                         ONE(_arqsTan_21, 0.0f, 0.0f),
                         ONE(_arqsTan_21, 9.53674316e-07f, 9.53674316e-07f),
                         ONE(_arqsTan_21, 1.1920929e-06f, 1.19209301e-06f),
                         ONE(_arqsTan_21, 1.66893005e-06f, 1.66892994e-06f),
                         ONE(_arqsTan_21, 0x1p-128f, 0x1.000008p-128f),
                         ONE(_arqsTan_21, 0.785398185f, 1.00000012f),
                         ONE(_arqsTan_21, 1, 1.55740786f),
                         ONE(_arqsTan_21, halfPi, -22877334),
                         ONE(_arqsTan_21, pi, 8.74227766e-08f),
                         ONE(_arqsTan_21, 4.71238899f, -83858280),
                         ONE(_arqsTan_21, 252.898209f, -238908272),
                         ONE(_arqsTan_21, 8256, -0.105886735f),
                         ONE(_arqsTan_21, 8256.00098f, -0.104899317f),
                         ONE(_arqsTan_21, 10000, 0.320971131f),
                         ONE(_arqsTan_21, 1e5f, -0.0357716642f),
                         ONE(_arqsTan_21, largest, -0.611797929f),
                     });
}

// The double next to pi/2 falls short of it by 6.12e-17, so the tangent is large and positive,
// about 1 / 6.12e-17 = 1.63e16.
TEST_F(TrigValues, DoubleTangent) {
  // _arqdTan_26 is off by a share of about 2.2e-11 both at 1e-10 and next to pi/2, inside the
  // 2.6e-11 of the accuracy test. 128000 is the last argument within the reach of _arqdTan_50 and
  // _arqdTan_26; by 1e22 the accuracies agree to the last bit.
  check<double>(true, {
                          ONE(_arqdTan, 0.0, 0.0),
                          ONE(_arqdTan, 1e-300, 1e-300),
                          ONE(_arqdTan, 1, 1.5574077246549023),
                          ONE(_arqdTan, 1.5707963267948966, 1.633123935319537e+16),
                          ONE(_arqdTan, 2.356194490192345, -1.0000000000000002),
                          ONE(_arqdTan, 65536.00349206588, -0.9520791467113872),
                          ONE(_arqdTan, 65536.0034920659, -0.9520791466836446),
                          ONE(_arqdTan, 1e22, -1.6287782256068988),
                          ONE(_arqdTan, largestDouble, -0.004962015874444895),
                          ONE(_arqdTan_50, 0.0, 0.0),
                          ONE(_arqdTan_50, 1e-10, 1e-10),
                          ONE(_arqdTan_50, 0.75, 0.9315964599440724),
                          ONE(_arqdTan_50, 1.5707963267948966, 1.633123935319537e+16),
                          ONE(_arqdTan_50, 128000, -1.7476771544111318),
                          ONE(_arqdTan_50, 1e22, -1.6287782256068988),
                          ONE(_arqdTan_50, 1e300, 1.4214488238747245),
                          ONE(_arqdTan_26, 0.0, 0.0),
                          ONE(_arqdTan_26, 1e-10, 1.0000000000220873e-10),
                          ONE(_arqdTan_26, 1.5707963267948966, 1.633123935283468e+16),
                          ONE(_arqdTan_26, 128000, -1.7476771543830079),
                          ONE(_arqdTan_26, 1e22, -1.6287782256068988),
                          ONE(_arqdTan_26, 1e300, 1.4214488238747245),
                      });
}

// Results of SinCos need not have the bits of the separate functions. At 1 the cosine from
// _arqsSinCos_11 is 0.54033357, while _arqsCos_11 gives 0.54033351, so expected numbers cannot be
// copied from one list to the other.
TEST_F(TrigValues, SineAndCosine) {
  checkSinCos<float, _arqsSinCos>({{0, 0, 1},
                                   {0x1p-149f, 0x1p-149f, 1},
                                   {pi, -8.74227766e-08f, -1},
                                   {10000, -0.305614382f, -0.952155352f},
                                   {largest, -0.521876514f, 0.853021026f}});
  // The middle argument is about 16364, beyond the reach of 10000, where both results still have
  // to come out to the last bit.
  checkSinCos<float, _arqsSinCos_21>(
      {{0, 0, 1}, {0x1.ff638cp13f, 0x1.ccf0c2p-4f, -0x1.fcbf68p-1f}, {largest, -0.521876514f, 0.853021026f}});
  // At 10000 the sine is 1.5e-5 away from that of _arqsSin; at the next float, 10000.001f, both
  // results equal those of the more accurate functions.
  checkSinCos<float, _arqsSinCos_11>({{0, 0, 1},
                                      {1e-30f, 9.998853689619847e-31f, 0.9999982118606567f},
                                      {0.5f, 0.47943931818008423f, 0.8776252269744873f},
                                      {1, 0.8415409326553345f, 0.5403335690498352f},
                                      {10000, -0.3055989742279053f, -0.9520778656005859f},
                                      {10000.001f, -0.30654409527778625f, -0.9518564343452454f},
                                      {1e10f, -0.48750603199005127f, 0.8731196522712708f}});
  // The pair near 65536.0035 must give the same bits as _arqdSin and _arqdCos in the lists above.
  checkSinCos<double, _arqdSinCos>({{0, 0, 1},
                                    {1e-300, 1e-300, 1},
                                    {0.5, 0.479425538604203, 0.8775825618903728},
                                    {3, 0.1411200080598672, -0.9899924966004454},
                                    {65536.00349206588, 0.6895405447410413, -0.724247082947683},
                                    {65536.0034920659, 0.6895405447305021, -0.7242470829577171},
                                    {0x1.440e71eb7a85cp17, 0x1.5ea2c37e4e712p-5, -0x1.ff87e18b59693p-1},
                                    {1e22, -0.8522008497671888, 0.523214785395139},
                                    {1e300, -0.8178819121159085, -0.5753861119575491},
                                    {largestDouble, 0.004961954789184062, -0.9999876894265599}});
  checkSinCos<double, _arqdSinCos_50>({{0, 0, 1}, {1e22, -0.8522008497671888, 0.523214785395139}});
  // For 1e-17 the cosine is 1.8e-15 below 1, whereas _arqdCos_26 gives exactly 1 even for 1e-16.
  // At 1e22 and 1e300 the cosines also differ from _arqdCos_26 in the last bit.
  checkSinCos<double, _arqdSinCos_26>({{0, 0, 1},
                                       {1e-17, 1e-17, 0.9999999999999982},
                                       {1e22, -0.8522008497671888, 0.523214785395139},
                                       {1e300, -0.8178819121159085, -0.5753861119575491}});
}
