// What sine, cosine, tangent and Modf do with infinities and NaNs, and how they report them.
#include <cfenv>
#include <string>

#include "tests/support/accuracy.hpp"
#include "zyn_vecmath.h"

namespace {

// The callback captures nothing, so it leaves its findings here. Checks clear the string before
// the call they examine, or older entries would spoil the comparison.
std::string reports;

// Sets the mode and the callback anew before each test, so the mode that Flushing switches on does
// not carry over to the next test of this fixture.
class TrigSpecial : public testing::Test {
 protected:
  void SetUp() override {
    _arqSetMode(FTZDAZ_OFF | ARQ_ERRMODE_CALLBACK);
    // A callback that answers 0 replaces the results.
    _arqSetErrorCallBack([](VectorMathErrorContext* c) {
      reports +=
          std::string(c->name) + " " + std::to_string(c->status) + " at " + std::to_string(c->index) + ", ";
      // Both results are expected to be NaN already when the callback runs, also for functions
      // that have one result.
      EXPECT_TRUE(std::isinf(c->argument1) && std::isnan(c->result1) && std::isnan(c->result2));
      // The values carry the index, so a replacement written to the wrong place shows: index 7
      // gives 17 for the first result and 27 for the second.
      c->result1 = 10 + c->index;
      c->result2 = 20 + c->index;
      return 0;
    });
    reports.clear();
  }
  // Without this, tests that run later would still report into the string above.
  void TearDown() override { _arqSetErrorCallBack(nullptr); }
};

// Ordinary, large and special numbers side by side
template <class T>
const std::vector<T> mixed = {1, INFINITY, T(1e30),   2, -std::numeric_limits<T>::quiet_NaN(),
                              3, 4,        -INFINITY, 5};

template <class T>
void check(const std::string& name, const std::vector<void (*)(int, const T*, T*)>& accuracies) {
  for (const auto function : accuracies) {
    const std::vector<T>& x = mixed<T>;
    std::vector<T> y(x.size());
    reports.clear();
    function(static_cast<int>(x.size()), x.data(), y.data());
    // The infinities at 1 and 7 are reported in order with status 1; the NaN at 4 must not be.
    EXPECT_EQ(reports, name + " 1 at 1, " + name + " 1 at 7, ");
    EXPECT_EQ(y[1], 11);
    EXPECT_EQ(y[7], 17);
    // A NaN is unequal to itself, so the bits are compared. This also holds the function to
    // keeping the sign and payload.
    EXPECT_EQ(bits(y[4]), bits(x[4]));
    // Flags stay set until cleared, so each check of them starts from none. The NaN is quiet, yet
    // it has to raise the invalid flag.
    std::feclearexcept(FE_ALL_EXCEPT);
    T still;
    function(1, &x[4], &still);
    EXPECT_TRUE(std::fetestexcept(FE_INVALID)) << name << " of a NaN";
    std::feclearexcept(FE_ALL_EXCEPT);
    // Dividing by 2^30 gives about 3.2e29 for floats and 1.7e299 for doubles: large, yet finite.
    // Beside the 1, it must raise neither invalid nor overflow.
    const T smallAndLarge[] = {1, std::numeric_limits<T>::max() / 0x1p30f};
    T both[2];
    function(2, smallAndLarge, both);
    EXPECT_FALSE(std::fetestexcept(FE_INVALID | FE_OVERFLOW)) << name << " of a large number";
    // The finite arguments. Their results must equal those of a call by themselves, whatever stood
    // beside them. The NaN would fail an equality test, and the infinities hold the callback's
    // values.
    for (const int i : {0, 2, 3, 5, 6, 8}) {
      T alone;
      function(1, &x[i], &alone);
      EXPECT_EQ(y[i], alone) << name << " of " << x[i];
    }
  }
}

// The version for two results and strides. Strides of 1, 2 and 3 differ so that mixing them up
// shows: element 7 has its sine at 14 and its cosine at 21, while the report still says 7.
template <class T>
void check(const std::string& name,
           const std::vector<void (*)(int, const T*, int, T*, int, T*, int)>& accuracies) {
  for (const auto function : accuracies) {
    const std::vector<T>& x = mixed<T>;
    const int n = static_cast<int>(x.size());
    std::vector<T> sine(2 * n), cosine(3 * n);
    reports.clear();
    function(n, x.data(), 1, sine.data(), 2, cosine.data(), 3);
    EXPECT_EQ(reports, name + " 1 at 1, " + name + " 1 at 7, ");
    for (const int i : {1, 7}) {
      EXPECT_EQ(sine[2 * i], 10 + i);
      EXPECT_EQ(cosine[3 * i], 20 + i);
    }
    EXPECT_EQ(bits(sine[2 * 4]), bits(x[4]));
    EXPECT_EQ(bits(cosine[3 * 4]), bits(x[4]));
    // The argument is 1e30, which has to come out right although its neighbours are special.
    EXPECT_NEAR(cosine[3 * 2], std::cos(x[2]), 1e-6);
  }
}

template <class T>
struct Parts {
  T x, whole, fraction;
};
// Compares bits because zeros of either sign are equal as numbers: -3 must split into -3 and -0.0,
// not 0.0.
template <class T>
void check(void (*modf)(int, const T*, T*, T*), const std::vector<Parts<T>>& list) {
  for (const auto& [x, whole, fraction] : list) {
    T parts[2];
    modf(1, &x, &parts[0], &parts[1]);
    EXPECT_EQ(bits(parts[0]), bits(whole)) << x;
    EXPECT_EQ(bits(parts[1]), bits(fraction)) << x;
  }
}

}  // namespace

TEST_F(TrigSpecial, OneResult) {
  check<float>("vsSin", {_arqsSin_21, _arqsSin, _arqsSin_11});
  check<float>("vsCos", {_arqsCos_21, _arqsCos, _arqsCos_11});
  check<float>("vsTan", {_arqsTan_21, _arqsTan, _arqsTan_11});
  check<double>("vdSin", {_arqdSin_50, _arqdSin, _arqdSin_26});
  check<double>("vdCos", {_arqdCos_50, _arqdCos, _arqdCos_26});
  check<double>("vdTan", {_arqdTan_50, _arqdTan, _arqdTan_26});
}

TEST_F(TrigSpecial, TwoResults) {
  check<float>("vsSinCos", {_arqsSinCosI_21, _arqsSinCosI, _arqsSinCosI_11});
  check<double>("vdSinCos", {_arqdSinCosI_50, _arqdSinCosI, _arqdSinCosI_26});
}

// An infinity is its own whole part and leaves a zero of its sign. The smallest subnormal,
// -2^-1074, comes back whole as the fraction, which relies on the fixture having turned flushing
// off.
TEST_F(TrigSpecial, Modf) {
  constexpr float inf = INFINITY, nan = NAN;
  check<float>(_arqsModf, {{2.75f, 2, 0.75f},
                           {-2.75f, -2, -0.75f},
                           {-3, -3, -0.0f},
                           {-0.5f, -0.0f, -0.5f},
                           {0x1p30f, 0x1p30f, 0},
                           {-0.0f, -0.0f, -0.0f},
                           {inf, inf, 0},
                           {-inf, -inf, -0.0f},
                           {-nan, -nan, -nan}});
  check<double>(_arqdModf, {{2.75, 2, 0.75},
                            {-2.75, -2, -0.75},
                            {-3, -3, -0.0},
                            {-0.5, -0.0, -0.5},
                            {0x1p60, 0x1p60, 0},
                            {-0x1p-1074, -0.0, -0x1p-1074},
                            {inf, inf, 0},
                            {-inf, -inf, -0.0},
                            {-nan, -nan, -nan}});
  // Unlike sine, cosine and tangent, Modf must not call the callback for infinities.
  EXPECT_EQ(reports, "");
}

// Subnormal arguments count as zeros of their sign when the mode says so.
TEST_F(TrigSpecial, Flushing) {
  // Replaces the mode of SetUp. Both arguments are subnormal: -2^-140 lies below the smallest
  // normal float, 2^-126, and -2^-1060 below the smallest normal double, 2^-1022.
  _arqSetMode(FTZDAZ_ON);
  const float x = -0x1p-140f;
  const double wide = -0x1p-1060;
  float y, z;
  double sine, cosine;
  for (const auto function : {_arqsSin_21, _arqsSin, _arqsSin_11, _arqsTan_21, _arqsTan}) {
    function(1, &x, &y);
    // Unflushed, the sine would round to the tiny argument itself. Comparing bits also tells -0.0
    // from 0.0.
    EXPECT_EQ(bits(y), bits(-0.0f));
  }
  for (const auto function : {_arqdSin_50, _arqdSin, _arqdSin_26, _arqdTan_50, _arqdTan, _arqdTan_26}) {
    function(1, &wide, &sine);
    EXPECT_EQ(bits(sine), bits(-0.0));
  }
  for (const auto function : {_arqsSinCos_21, _arqsSinCos, _arqsSinCos_11}) {
    function(1, &x, &y, &z);
    EXPECT_EQ(bits(y), bits(-0.0f));
    EXPECT_EQ(z, 1);
  }
  for (const auto function : {_arqdSinCos_50, _arqdSinCos, _arqdSinCos_26}) {
    function(1, &wide, &sine, &cosine);
    EXPECT_EQ(bits(sine), bits(-0.0));
    EXPECT_EQ(cosine, 1);
  }
  // Without flushing the fraction would be the argument itself; here both parts are negative zero.
  _arqsModf(1, &x, &y, &z);
  EXPECT_EQ(bits(y), bits(-0.0f));
  EXPECT_EQ(bits(z), bits(-0.0f));
}
