// Results of sine, cosine and tangent that are known to the last bit.
#include "tests/support/accuracy.hpp"
#include "zyn_vecmath.h"

namespace {

template <class T>
struct Known {
  void (*function)(int, const T*, T*);
  T argument, result;
};

// Also with the sign turned, and in company that takes the other path.
template <class T>
void check(const char* name, bool odd, const std::vector<Known<T>>& list) {
  for (const Known<T>& k : list)
    for (const T company : {T(1), std::numeric_limits<T>::max()}) {
      const T x[5] = {k.argument, company, -k.argument, company, k.argument};
      T y[5];
      k.function(5, x, y);
      const T expected[3] = {k.result, odd ? -k.result : k.result, k.result};
      for (int i = 0; i < 3; ++i)
        EXPECT_EQ(bits(y[2 * i]), bits(expected[i])) << name << " of " << x[2 * i] << " gave " << y[2 * i];
    }
}

template <class T>
struct KnownPair {
  void (*function)(int, const T*, T*, T*);
  T argument, sine, cosine;
};
template <class T>
void check(const char* name, const std::vector<KnownPair<T>>& list) {
  for (const KnownPair<T>& k : list)
    for (const T company : {T(1), std::numeric_limits<T>::max()}) {
      const T x[5] = {k.argument, company, -k.argument, company, k.argument};
      T sine[5], cosine[5];
      k.function(5, x, sine, cosine);
      for (int i = 0; i < 5; i += 2) {
        EXPECT_EQ(bits(sine[i]), bits(i == 2 ? -k.sine : k.sine))
            << name << ", sine of " << x[i] << " gave " << sine[i];
        EXPECT_EQ(bits(cosine[i]), bits(k.cosine)) << name << ", cosine of " << x[i] << " gave " << cosine[i];
      }
    }
}

constexpr float pi = 3.14159274f, halfPi = 1.57079637f, largest = std::numeric_limits<float>::max();
constexpr double largestDouble = std::numeric_limits<double>::max();

}  // namespace

TEST(TrigValues, FloatSine) {
  check<float>("HA sine", true,
               {{_arqsSin, 0.0f, 0.0f},
                {_arqsSin, 0x1p-149f, 0x1p-149f},
                {_arqsSin, halfPi, 1},
                {_arqsSin, pi, -8.74227766e-08f},
                {_arqsSin, 505.796417f, -8.37141378e-09f},
                {_arqsSin, 10000, -0.305614382f},
                {_arqsSin, 10000.001f, -0.306544095f},
                {_arqsSin, 0x1p24f, -0.779563665f},
                {_arqsSin, 1e9f, 0.545843422f},
                {_arqsSin, largest, -0.521876514f}});
  check<float>("LA sine", true,
               {{_arqsSin_21, 0.0f, 0.0f},
                {_arqsSin_21, 0.000443633005f, 0.000443633005f},
                {_arqsSin_21, halfPi, 0.99999994f},
                {_arqsSin_21, 3, 0.141120002f},
                {_arqsSin_21, pi, -8.74227766e-08f},
                {_arqsSin_21, 10000, -0.305614382f},
                {_arqsSin_21, largest, -0.521876514f}});
  check<float>("EP sine", true,
               {{_arqsSin_11, 0.0f, 0.0f},
                {_arqsSin_11, 1e-30f, 9.99885369e-31f},
                {_arqsSin_11, 1, 0.841540933f},
                {_arqsSin_11, pi, -8.74127508e-08f},
                {_arqsSin_11, 10000, -0.305598974f},
                {_arqsSin_11, largest, -0.521876514f}});
}

TEST(TrigValues, FloatCosine) {
  check<float>("HA cosine", false,
               {{_arqsCos, 0, 1},
                {_arqsCos, 1, 0.540302336f},
                {_arqsCos, halfPi, -4.37113883e-08f},
                {_arqsCos, pi, -1},
                {_arqsCos, 252.898209f, -4.18570689e-09f},
                {_arqsCos, 10000, -0.952155352f},
                {_arqsCos, 10000.001f, -0.951856434f},
                {_arqsCos, 0x1p24f, 0.626322985f},
                {_arqsCos, 1e9f, 0.837887168f},
                {_arqsCos, largest, 0.853021026f}});
  check<float>("LA cosine", false,
               {{_arqsCos_21, 0x1.fffffep-25f, 1},
                {_arqsCos_21, 0x1p-24f, 0.99999994f},
                {_arqsCos_21, pi, -1},
                {_arqsCos_21, largest, 0.853021026f}});
  check<float>("EP cosine", false,
               {{_arqsCos_11, 0x1.fffffep-25f, 1},
                {_arqsCos_11, 0x1p-24f, 0.999997318f},
                {_arqsCos_11, 1, 0.540333509f},
                {_arqsCos_11, halfPi, -4.37063754e-08f},
                {_arqsCos_11, pi, -0.999997258f},
                {_arqsCos_11, 10000, -0.952077389f},
                {_arqsCos_11, largest, 0.853021026f}});
}

TEST(TrigValues, DoubleSine) {
  check<double>("HA sine", true,
                {{_arqdSin, 0.0, 0.0},
                 {_arqdSin, 0x1p-1074, 0x1p-1074},
                 {_arqdSin, 3.141592653589793, 1.2246467991473532e-16},
                 {_arqdSin, 65536.00349206588, 0.6895405447410413},
                 {_arqdSin, 65536.0034920659, 0.6895405447305021},
                 {_arqdSin, 1e22, -0.8522008497671888},
                 {_arqdSin, largestDouble, 0.004961954789184062}});
  check<double>("LA sine", true,
                {{_arqdSin_50, 0.0, 0.0},
                 {_arqdSin_50, 1e-300, 1e-300},
                 {_arqdSin_50, 1.5707963267948966, 0.9999999999999999},
                 {_arqdSin_50, 0x1p24, -0.7795636732177779},
                 {_arqdSin_50, 1e22, -0.8522008497671888},
                 {_arqdSin_50, largestDouble, 0.004961954789184062}});
  check<double>("EP sine", true,
                {{_arqdSin_26, 0.0, 0.0},
                 {_arqdSin_26, 1e-300, 1e-300},
                 {_arqdSin_26, 1e22, -0.8522008497671888},
                 {_arqdSin_26, 1e300, -0.8178819121159085}});
}

TEST(TrigValues, DoubleCosine) {
  check<double>("HA cosine", false,
                {{_arqdCos, 0, 1},
                 {_arqdCos, 3.141592653589793, -1},
                 {_arqdCos, 65536.00349206588, -0.724247082947683},
                 {_arqdCos, 65536.0034920659, -0.7242470829577171},
                 {_arqdCos, 1e22, 0.523214785395139},
                 {_arqdCos, largestDouble, -0.9999876894265599}});
  check<double>("LA cosine", false,
                {{_arqdCos_50, 1.1102230246251568e-16, 1},
                 {_arqdCos_50, 1e-8, 0.9999999999999999},
                 {_arqdCos_50, 1, 0.5403023058681397},
                 {_arqdCos_50, 1.5707963267948966, 6.123233995736766e-17},
                 {_arqdCos_50, 3.141592653589793, -0.9999999999999999},
                 {_arqdCos_50, 100, 0.8623188722876839},
                 {_arqdCos_50, 8388609.570796328, -0.43224820147177384},
                 {_arqdCos_50, 8388609.57079633, -0.43224819979212487},
                 {_arqdCos_50, 1e300, -0.5753861119575491},
                 {_arqdCos_50, largestDouble, -0.9999876894265599}});
  check<double>("EP cosine", false,
                {{_arqdCos_26, 1e-16, 1},
                 {_arqdCos_26, 2e-16, 0.9999999999999982},
                 {_arqdCos_26, 1e22, 0.5232147853951389},
                 {_arqdCos_26, 1e300, -0.575386111957549}});
}

TEST(TrigValues, FloatTangent) {
  check<float>("HA tangent", true,
               {{_arqsTan, 0.0f, 0.0f},
                {_arqsTan, 0x1p-149f, 0x1p-149f},
                {_arqsTan, 0.785398185f, 1},
                {_arqsTan, 1, 1.55740774f},
                {_arqsTan, 1.57079625f, 13245402},
                {_arqsTan, halfPi, -22877332},
                {_arqsTan, 1.57079649f, -6137956},
                {_arqsTan, 252.898209f, -238908272},
                {_arqsTan, 9999, -0.824355423f},
                {_arqsTan, 10000, 0.320971131f},
                {_arqsTan, 10000.001f, 0.322048634f},
                {_arqsTan, 0x1p24f, -1.24466717f},
                {_arqsTan, 16777218, 1.99442458f},
                {_arqsTan, 1e5f, -0.0357716642f},
                {_arqsTan, largest, -0.611797929f}});
  check<float>("LA tangent", true,
               {{_arqsTan_21, 0.0f, 0.0f},
                {_arqsTan_21, 9.53674316e-07f, 9.53674316e-07f},
                {_arqsTan_21, 1.1920929e-06f, 1.19209301e-06f},
                {_arqsTan_21, 1.66893005e-06f, 1.66892994e-06f},
                {_arqsTan_21, 0x1p-128f, 0x1.000008p-128f},
                {_arqsTan_21, 0.785398185f, 1.00000012f},
                {_arqsTan_21, 1, 1.55740786f},
                {_arqsTan_21, halfPi, -22877334},
                {_arqsTan_21, pi, 8.74227766e-08f},
                {_arqsTan_21, 4.71238899f, -83858280},
                {_arqsTan_21, 252.898209f, -238908272},
                {_arqsTan_21, 8256, -0.105886735f},
                {_arqsTan_21, 8256.00098f, -0.104899317f},
                {_arqsTan_21, 10000, 0.320971131f},
                {_arqsTan_21, 1e5f, -0.0357716642f},
                {_arqsTan_21, largest, -0.611797929f}});
}

TEST(TrigValues, DoubleTangent) {
  check<double>("HA tangent", true,
                {{_arqdTan, 0.0, 0.0},
                 {_arqdTan, 1e-300, 1e-300},
                 {_arqdTan, 1, 1.5574077246549023},
                 {_arqdTan, 1.5707963267948966, 1.633123935319537e+16},
                 {_arqdTan, 2.356194490192345, -1.0000000000000002},
                 {_arqdTan, 65536.00349206588, -0.9520791467113872},
                 {_arqdTan, 65536.0034920659, -0.9520791466836446},
                 {_arqdTan, 1e22, -1.6287782256068988},
                 {_arqdTan, largestDouble, -0.004962015874444895}});
  check<double>("LA tangent", true,
                {{_arqdTan_50, 0.0, 0.0},
                 {_arqdTan_50, 1e-10, 1e-10},
                 {_arqdTan_50, 0.75, 0.9315964599440724},
                 {_arqdTan_50, 1.5707963267948966, 1.633123935319537e+16},
                 {_arqdTan_50, 128000, -1.7476771544111318},
                 {_arqdTan_50, 1e22, -1.6287782256068988},
                 {_arqdTan_50, 1e300, 1.4214488238747245}});
  check<double>("EP tangent", true,
                {{_arqdTan_26, 0.0, 0.0},
                 {_arqdTan_26, 1e-10, 1.0000000000220873e-10},
                 {_arqdTan_26, 1.5707963267948966, 1.633123935283468e+16},
                 {_arqdTan_26, 128000, -1.7476771543830079},
                 {_arqdTan_26, 1e22, -1.6287782256068988},
                 {_arqdTan_26, 1e300, 1.4214488238747245}});
}

TEST(TrigValues, SineAndCosine) {
  check<float>("float HA", {{_arqsSinCos, 0, 0, 1},
                            {_arqsSinCos, 0x1p-149f, 0x1p-149f, 1},
                            {_arqsSinCos, pi, -8.74227766e-08f, -1},
                            {_arqsSinCos, 10000, -0.305614382f, -0.952155352f},
                            {_arqsSinCos, largest, -0.521876514f, 0.853021026f}});
  check<float>("float LA", {{_arqsSinCos_21, 0, 0, 1},
                            {_arqsSinCos_21, 0x1.ff638cp13f, 0x1.ccf0c2p-4f, -0x1.fcbf68p-1f},
                            {_arqsSinCos_21, largest, -0.521876514f, 0.853021026f}});
  check<float>("float EP", {{_arqsSinCos_11, 0, 0, 1},
                            {_arqsSinCos_11, 1e-30f, 9.998853689619847e-31f, 0.9999982118606567f},
                            {_arqsSinCos_11, 0.5f, 0.47943931818008423f, 0.8776252269744873f},
                            {_arqsSinCos_11, 1, 0.8415409326553345f, 0.5403335690498352f},
                            {_arqsSinCos_11, 10000, -0.3055989742279053f, -0.9520778656005859f},
                            {_arqsSinCos_11, 10000.001f, -0.30654409527778625f, -0.9518564343452454f},
                            {_arqsSinCos_11, 1e10f, -0.48750603199005127f, 0.8731196522712708f}});
  check<double>("double HA",
                {{_arqdSinCos, 0, 0, 1},
                 {_arqdSinCos, 1e-300, 1e-300, 1},
                 {_arqdSinCos, 0.5, 0.479425538604203, 0.8775825618903728},
                 {_arqdSinCos, 3, 0.1411200080598672, -0.9899924966004454},
                 {_arqdSinCos, 65536.00349206588, 0.6895405447410413, -0.724247082947683},
                 {_arqdSinCos, 65536.0034920659, 0.6895405447305021, -0.7242470829577171},
                 {_arqdSinCos, 0x1.440e71eb7a85cp17, 0x1.5ea2c37e4e712p-5, -0x1.ff87e18b59693p-1},
                 {_arqdSinCos, 1e22, -0.8522008497671888, 0.523214785395139},
                 {_arqdSinCos, 1e300, -0.8178819121159085, -0.5753861119575491},
                 {_arqdSinCos, largestDouble, 0.004961954789184062, -0.9999876894265599}});
  check<double>("double LA",
                {{_arqdSinCos_50, 0, 0, 1}, {_arqdSinCos_50, 1e22, -0.8522008497671888, 0.523214785395139}});
  check<double>("double EP", {{_arqdSinCos_26, 0, 0, 1},
                              {_arqdSinCos_26, 1e-17, 1e-17, 0.9999999999999982},
                              {_arqdSinCos_26, 1e22, -0.8522008497671888, 0.523214785395139},
                              {_arqdSinCos_26, 1e300, -0.8178819121159085, -0.5753861119575491}});
}
