// Functions whose results are exact or correctly rounded: the C library must agree to the last bit.
#include <cfenv>

#include "tests/support/accuracy.hpp"
#include "zyn_vecmath.h"

namespace {

template <class T>
using Function = void (*)(int, const T*, T*);

// Every exponent, both signs, subnormal numbers, infinities.
template <class T>
std::vector<T> everywhere() {
  constexpr T infinity = std::numeric_limits<T>::infinity();
  std::vector<T> x = spread(-infinity, infinity, 1000000);
  // At these ties the ways of rounding part: 2.5 gives 2 with rint but 3 with round. The last two
  // are 2^23 - 0.5 and 2^52 - 0.5, the largest float and double that have a fraction.
  for (const T tie : {0.5, 1.5, 2.5, 1e6 + 0.5, 8388607.5, 4503599627370495.5})
    for (const T near : {tie, std::nextafter(tie, T{0}), std::nextafter(tie, infinity)})
      x.insert(x.end(), {near, -near});
  return x;
}

// The first difference ends the comparison for this function and type only, so the functions after
// it are still tested.
template <class T>
void expectEqual(const char* name, Function<T> function, T (*expected)(T)) {
  const std::vector<T> x = everywhere<T>();
  std::vector<T> y(x.size());
  function(static_cast<int>(x.size()), x.data(), y.data());
  for (std::size_t i = 0; i < x.size(); ++i)
    ASSERT_EQ(bits(y[i]), bits(expected(x[i]))) << name << " of " << x[i] << " gave " << y[i];
}

}  // namespace

// The expression is compiled once with a float x and once with a double, so each precision is
// compared with arithmetic of its own type.
#define EXPECT_SAME(function, expression)                                                      \
  expectEqual<float>(#function, _arqs##function, [](float x) -> float { return expression; }); \
  expectEqual<double>(#function, _arqd##function, [](double x) -> double { return expression; })

TEST(ExactArithmetic, AgreesWithTheCLibrary) {
  EXPECT_SAME(Ceil, std::ceil(x));
  EXPECT_SAME(Floor, std::floor(x));
  EXPECT_SAME(Trunc, std::trunc(x));
  EXPECT_SAME(Rint, std::rint(x));
  EXPECT_SAME(NearbyInt, std::nearbyint(x));
  EXPECT_SAME(Round, std::round(x));
  // An infinity minus itself would be NaN, hence the separate case. Copying the sign makes the
  // fraction of -3 a negative zero.
  EXPECT_SAME(Frac, std::isinf(x) ? std::copysign(0, x) : std::copysign(x - std::trunc(x), x));
  EXPECT_SAME(Abs, std::fabs(x));
  EXPECT_SAME(Sqr, x * x);
  EXPECT_SAME(Inv, 1 / x);
  EXPECT_SAME(Logb, std::logb(x));
}

// Rounding is to nearest whatever the caller has set. Only NearbyInt keeps quiet about a fraction.
TEST(ExactArithmetic, FlagsAndCallersRounding) {
  const double x[] = {2.5, -2.5, 3.5}, expected[] = {2, -2, 4};
  double y[3];
  // Rounding downward would turn the three arguments into 2, -3 and 3, so the expected 2, -2 and 4
  // show that the caller's mode was not used.
  std::fesetround(FE_DOWNWARD);
  for (const auto function : {_arqdRint, _arqdNearbyInt}) {
    std::feclearexcept(FE_ALL_EXCEPT);
    function(3, x, y);
    EXPECT_EQ(std::fetestexcept(FE_ALL_EXCEPT), function == _arqdRint ? FE_INEXACT : 0);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(y[i], expected[i]);
  }
  // The mode must also outlast the calls. It is reset afterwards because later tests in this
  // process would inherit it.
  EXPECT_EQ(std::fegetround(), FE_DOWNWARD);
  std::fesetround(FE_TONEAREST);
}
