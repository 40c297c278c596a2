// Elementary functions of complex numbers, against MPC, and their special values
#include <algorithm>
#include <cerrno>
#include <cfloat>

#include "tests/support/complex.hpp"
#include "tests/support/known.hpp"

namespace {

using Exact = int (*)(mpc_ptr, mpc_srcptr, mpc_rnd_t);
constexpr double inf = INFINITY, nan = NAN, pi = M_PI;

// Expands to a braced list, which can initialize a member or follow a vector type. The variant
// without suffix must stay first, as sweep measures functions[0].
#define ACCURACIES_c(name) \
  { _arqc##name, _arqc##name##_21, _arqc##name##_11 }
#define ACCURACIES_z(name) \
  { _arqz##name, _arqz##name##_50, _arqz##name##_26 }

// One function in its accuracies, with the MPC reference and the error bound for the worse part.
// Tests that compare the functions only with themselves read neither `exact` nor `bound` and pass
// 0 for the latter.
template <class C>
struct Case {
  const char* name;
  std::vector<Function<C>> functions;
  Exact exact;
  double bound;
};

// Measures the first function of each case on each region. A variant that got a kernel of its own
// would need a sweep of its own.
template <class C>
void sweep(const std::vector<Case<C>>& cases, const std::vector<std::vector<C>>& regions) {
  for (const auto& [name, functions, exact, bound] : cases)
    for (std::size_t k = 0; k < regions.size(); ++k) {
      // The number is the position in the list of regions, so adding one in the middle renumbers
      // the traces.
      SCOPED_TRACE(name + std::string(", region ") + std::to_string(k));
      // One kernel serves all accuracies.
      EXPECT_TRUE(within(bound, worstParts(functions[0], regions[k], exact)));
    }
}

// Numbers of everyday size, purely real and imaginary ones among them, and around the branch points; `most`
// is the largest exponent.
template <class C>
std::vector<std::vector<C>> regions(int most) {
  std::vector<C> everyday = ofSizes<C>(-6, 3, 4000), axes = ofSizes<C>(-6, 3, 1000);
  // The remainder of i by 4 picks the zero: 0 gives re = 0, 1 gives im = 0, 2 gives re = -0 and 3
  // gives im = -0. The sign matters because it chooses the side of a branch cut.
  for (std::size_t i = 0; i < axes.size(); ++i) {
    using T = PartOf<C>;
    (i % 2 == 0 ? axes[i].re : axes[i].im) = i % 4 < 2 ? T{0} : -T{0};
  }
  return {everyday,
          axes,
          ofSizes<C>(-most, most, 2000),
          around<C>({1, 0}, -40, 1000),
          around<C>({-1, 0}, -40, 1000),
          around<C>({0, 1}, -40, 1000),
          around<C>({0, -1}, -40, 1000)};
}
// Imaginary parts next to multiples of pi/2, closer than other doubles come: a sine or a cosine is all but
// zero
std::vector<zyn_complex16> nextToZeros(int count) {
  std::vector<zyn_complex16> z = ofSizes<zyn_complex16>(-3, 3, count);
  // Doubling changes the exponent only, so each multiple is as close, relative to its size, as the
  // first. At 29 pi/2 the cosine is nearly zero, at 29 pi, 58 pi and so on up to about 46646 the
  // sine is.
  for (std::size_t i = 0; i < z.size(); ++i)
    z[i].im = std::ldexp(0x1.6c6cbc45dc8dep5, i % 11);  // 29 pi/2 ...
  return z;
}
// Results at both ends of the range and beyond, phases of many turns, and tiny parts; `least` is the smallest
// exponent.
template <class C>
std::vector<std::vector<C>> unusual(int least) {
  // One part of each number, real and imaginary in turn, is multiplied by 2^40, so the other stays
  // of moderate size and the result need not overflow.
  std::vector<C> phases = ofSizes<C>(-3, 10, 1000);
  for (std::size_t i = 0; i < phases.size(); ++i) (i % 2 == 0 ? phases[i].re : phases[i].im) *= 0x1p40f;
  return {ofSizes<C>(4, 11, 1000), phases, ofSizes<C>(least, 3, 1000)};
}
// On and next to the unit circle
template <class C>
std::vector<C> circle(int count) {
  using T = PartOf<C>;
  // Rounding the cosine and sine to T moves most points slightly off the circle, where the
  // logarithm of the modulus is nearly zero. The first point is exactly 1.
  std::vector<C> z;
  for (int i = 0; i < count / sweepDivisor; ++i)
    z.push_back({static_cast<T>(std::cos(0.1 * i)), static_cast<T>(std::sin(0.1 * i))});
  return z;
}

// Only the specializations below are defined, so another number type compiles but does not link.
template <class C>
std::vector<Case<C>> trigonometric();
template <class C>
std::vector<Case<C>> inverse();
template <>
std::vector<Case<zyn_complex8>> trigonometric() {
  // Bounds just above 0.5 mean results that are almost always correctly rounded, as no rounding to
  // nearest can promise less than half a unit.
  return {{"Sin", ACCURACIES_c(Sin), mpc_sin, 0.502},    {"Cos", ACCURACIES_c(Cos), mpc_cos, 0.502},
          {"Tan", ACCURACIES_c(Tan), mpc_tan, 0.502},    {"Sinh", ACCURACIES_c(Sinh), mpc_sinh, 0.502},
          {"Cosh", ACCURACIES_c(Cosh), mpc_cosh, 0.502}, {"Tanh", ACCURACIES_c(Tanh), mpc_tanh, 0.502}};
}
template <>
std::vector<Case<zyn_complex16>> trigonometric() {
  // Tangents get slightly more room than the sines and cosines.
  return {{"Sin", ACCURACIES_z(Sin), mpc_sin, 0.506},    {"Cos", ACCURACIES_z(Cos), mpc_cos, 0.506},
          {"Tan", ACCURACIES_z(Tan), mpc_tan, 0.51},     {"Sinh", ACCURACIES_z(Sinh), mpc_sinh, 0.506},
          {"Cosh", ACCURACIES_z(Cosh), mpc_cosh, 0.506}, {"Tanh", ACCURACIES_z(Tanh), mpc_tanh, 0.51}};
}
template <>
std::vector<Case<zyn_complex8>> inverse() {
  // The decimal logarithm is listed here because it shares the branch points and wide ranges. The
  // natural one has bounds for each accuracy and is tested apart.
  return {{"Asin", ACCURACIES_c(Asin), mpc_asin, 0.502},    {"Acos", ACCURACIES_c(Acos), mpc_acos, 0.502},
          {"Atan", ACCURACIES_c(Atan), mpc_atan, 0.502},    {"Asinh", ACCURACIES_c(Asinh), mpc_asinh, 0.502},
          {"Acosh", ACCURACIES_c(Acosh), mpc_acosh, 0.502}, {"Atanh", ACCURACIES_c(Atanh), mpc_atanh, 0.502},
          {"Log10", ACCURACIES_c(Log10), mpc_log10, 0.502}};
}
template <>
std::vector<Case<zyn_complex16>> inverse() {
  return {{"Asin", ACCURACIES_z(Asin), mpc_asin, 0.51},    {"Acos", ACCURACIES_z(Acos), mpc_acos, 0.51},
          {"Atan", ACCURACIES_z(Atan), mpc_atan, 0.51},    {"Asinh", ACCURACIES_z(Asinh), mpc_asinh, 0.51},
          {"Acosh", ACCURACIES_z(Acosh), mpc_acosh, 0.51}, {"Atanh", ACCURACIES_z(Atanh), mpc_atanh, 0.51},
          {"Log10", ACCURACIES_z(Log10), mpc_log10, 0.51}};
}

TEST(ComplexFunctions, TrigonometricAndHyperbolic) {
  // The exponents stay small because the hyperbolic functions overflow near 89 for floats and 710
  // for doubles. `unusual` goes past these on purpose, and down to 2^-149 and 2^-1074, the
  // smallest subnormal numbers.
  sweep(trigonometric<zyn_complex8>(), regions<zyn_complex8>(6));
  sweep(trigonometric<zyn_complex16>(), regions<zyn_complex16>(9));
  sweep(trigonometric<zyn_complex8>(), unusual<zyn_complex8>(-149));
  sweep(trigonometric<zyn_complex16>(), unusual<zyn_complex16>(-1074));
}
TEST(ComplexFunctions, Inverse) {
  // Inverse functions grow like logarithms, so much larger arguments are in order here. The circle
  // becomes region 7 in the traces.
  auto floats = regions<zyn_complex8>(60);
  floats.push_back(circle<zyn_complex8>(1000));
  sweep(inverse<zyn_complex8>(), floats);
  auto doubles = regions<zyn_complex16>(400);
  doubles.push_back(circle<zyn_complex16>(1000));
  sweep(inverse<zyn_complex16>(), doubles);
}

// Parts of any size, alone or beside an ordinary one, or beside one that is 1: there the inverse functions
// have their branch points, and the logarithm is half of a tiny square.
TEST(ComplexFunctions, PartsOfAnySize) {
  const auto any = ofSizes<zyn_complex16>(-1074, 1023, 1000);
  auto beside = any, besideOne = any;
  // Even elements have their real part replaced and odd ones their imaginary part, while the other
  // part keeps its extreme size.
  for (std::size_t i = 0; i < any.size(); ++i) {
    const auto part = i % 2 == 0 ? &zyn_complex16::re : &zyn_complex16::im;
    // Taking away the number's own exponent leaves one from -3 to 3: for 1.25 * 2^102 and i = 0
    // the part becomes 1.25 * 2^-3. The part must not be zero, which has no exponent to take away.
    beside[i].*part = std::ldexp(any[i].*part, -std::ilogb(any[i].*part) + static_cast<int>(i % 7) - 3);
    // Beside 1, an imaginary part h gives a logarithm with the real part h * h / 2: for h = 1e-100
    // that is 5e-201, which is lost if the square is first added to 1.
    besideOne[i].*part = i % 4 < 2 ? 1 : -1;
  }
  auto functions = inverse<zyn_complex16>();
  // These two join the inverse functions for this sweep only.
  functions.push_back({"Ln", ACCURACIES_z(Ln), mpc_log, 0.51});
  functions.push_back({"Sqrt", ACCURACIES_z(Sqrt), mpc_sqrt, 0.505});
  sweep(functions, {any, beside, besideOne});
}

// f(x + ih) = f(x) + ih f'(x) for steps so small that nothing is lost
TEST(ComplexFunctions, StepsGiveDerivatives) {
  struct Step {
    const char* name;
    Function<zyn_complex16> function;
    long double (*derivative)(long double);
  };
  // Derivatives are worked out in long double, to keep their own error out of the comparison where
  // that type is wider. Acosh is absent: for x below 1 the points would lie at its branch cut.
  const std::vector<Step> steps = {
      {"Ln", _arqzLn, [](long double x) { return 1 / x; }},
      {"Log10", _arqzLog10, [](long double x) { return 1 / (x * std::log(10.0L)); }},
      {"Asin", _arqzAsin, [](long double x) { return 1 / std::sqrt(1 - x * x); }},
      {"Acos", _arqzAcos, [](long double x) { return -1 / std::sqrt(1 - x * x); }},
      {"Atan", _arqzAtan, [](long double x) { return 1 / (1 + x * x); }},
      {"Asinh", _arqzAsinh, [](long double x) { return 1 / std::sqrt(1 + x * x); }},
      {"Atanh", _arqzAtanh, [](long double x) { return 1 / (1 - x * x); }},
  };
  // The square of the first step, 1e-260, is still a double, while those of the others underflow
  // to zero. Code that needs h * h to find the imaginary part fails for them.
  for (const double step : {1e-130, 1e-200, 1e-300}) {
    std::vector<zyn_complex16> z = ofSizes<zyn_complex16>(-20, -1, 500), r = z;
    // Here x and h are references to the two parts. Positive x below 1 stays inside the domains of
    // Asin and Atanh and off the cut of the logarithms.
    for (auto& [x, h] : z) x = std::fabs(x), h = step;
    for (const auto& [name, function, derivative] : steps) {
      function(static_cast<int>(z.size()), z.data(), r.data());
      // For Ln at x = 0.25 the derivative is 4, so a step of 1e-130 must give 4e-130. The
      // tolerance is just above 2^-53, about 1.11e-16, the largest relative error of one rounding.
      for (std::size_t i = 0; i < z.size(); ++i)
        ASSERT_NEAR(static_cast<double>(r[i].im / (step * derivative(z[i].re)) - 1), 0, 1.13e-16)
            << name << z[i];
    }
  }
}

TEST(ComplexFunctions, Logarithm) {
  for (const auto& z : {ofSizes<zyn_complex8>(-100, 100, 5000), ofSizes<zyn_complex8>(-3, 3, 5000),
                        circle<zyn_complex8>(2000)}) {
    // Unlike in sweep, each accuracy has its own bound. The lowest is judged by relative error,
    // the others by the default measure.
    EXPECT_TRUE(within(1.1, worstParts(_arqcLn, z, mpc_log)));
    EXPECT_TRUE(within(3.6, worstParts(_arqcLn_21, z, mpc_log)));
    EXPECT_TRUE(within(2.75e-4, worstParts(_arqcLn_11, z, mpc_log, relativeError<float>)));
  }
  // The circle is the hard region: the modulus is so close to 1 that its logarithm nearly cancels.
  for (const auto& z : {ofSizes<zyn_complex16>(-900, 900, 5000), ofSizes<zyn_complex16>(-3, 3, 5000),
                        circle<zyn_complex16>(2000)}) {
    EXPECT_TRUE(within(0.83, worstParts(_arqzLn, z, mpc_log)));
    EXPECT_TRUE(within(2.8e-9, worstParts(_arqzLn_26, z, mpc_log, relativeError<double>)));
  }
}
TEST(ComplexFunctions, Exponential) {
  for (const auto& z : {ofSizes<zyn_complex8>(-30, 6, 5000), ofSizes<zyn_complex8>(-3, 3, 5000)}) {
    EXPECT_TRUE(within(0.67, worstParts(_arqcExp, z, mpc_exp)));
    EXPECT_TRUE(within(2.3, worstParts(_arqcExp_21, z, mpc_exp)));
  }
  // Only doubles get the numbers next to multiples of pi/2, where reducing the angle cancels
  // nearly all leading digits.
  for (const auto& z :
       {ofSizes<zyn_complex16>(-30, 9, 5000), ofSizes<zyn_complex16>(-3, 3, 5000), nextToZeros(5000)}) {
    EXPECT_TRUE(within(0.57, worstParts(_arqzExp, z, mpc_exp)));
    EXPECT_TRUE(within(2.2, worstParts(_arqzExp_26, z, mpc_exp)));
  }
}
TEST(ComplexFunctions, ExponentialOfUnusualNumbers) {
  // The macro's braces make a temporary vector here, which lives as long as the loop. These
  // arguments meet a tighter bound than the ordinary ones in the test before, in all three float
  // accuracies.
  for (const auto function : std::vector<Function<zyn_complex8>> ACCURACIES_c(Exp))
    for (const auto& z : unusual<zyn_complex8>(-149))
      EXPECT_TRUE(within(0.502, worstParts(function, z, mpc_exp)));
  for (const auto& z : unusual<zyn_complex16>(-1074)) {
    EXPECT_TRUE(within(0.506, worstParts(_arqzExp, z, mpc_exp)));
    // The low accuracy of doubles keeps its wider bound, also for these numbers.
    EXPECT_TRUE(within(2.2, worstParts(_arqzExp_26, z, mpc_exp)));
  }
}
// Some elements take another way than most. Those beside them must not notice.
TEST(ComplexFunctions, Neighbours) {
  // Takes the numbers by value because it plants special ones among them. It compares each
  // function with itself: the result in an array must equal that of a call for the one element.
  const auto check = [](const auto& cases, auto numbers) {
    const double kinds[] = {0, -0.0, 1e-30, 0.7, 40, 900, 1e9, 1e30, inf, nan};
    // Every third element becomes special and two ordinary ones follow it. The real part takes the
    // next kind each time, the imaginary part after ten of them, so all 100 pairs have occurred
    // after 300 elements: i = 3 gives (-0, 0) and i = 30 gives (0, -0).
    for (std::size_t i = 0; i < numbers.size(); i += 3) {
      const auto kind = [&](std::size_t k) { return static_cast<decltype(numbers[0].re)>(kinds[k % 10]); };
      numbers[i] = {kind(i / 3), kind(i / 30)};
    }
    for (const auto& c : cases)
      for (const auto function : c.functions) {
        auto together = numbers;
        function(static_cast<int>(numbers.size()), numbers.data(), together.data());
        for (std::size_t i = 0; i < numbers.size(); ++i) {
          auto alone = numbers[i];
          // A length of 1 leaves no neighbour that could influence the result.
          function(1, &numbers[i], &alone);
          ASSERT_TRUE(same(alone, together[i])) << c.name << numbers[i];
        }
      }
  };
  // Fewer than 300 elements would leave out pairs of kinds, so the count is scaled up by the
  // number that circle divides its own by.
  const auto floats = ofSizes<zyn_complex8>(-6, 3, 500 * sweepDivisor);
  const auto doubles = ofSizes<zyn_complex16>(-6, 3, 500 * sweepDivisor);
  check(trigonometric<zyn_complex8>(), floats);
  check(trigonometric<zyn_complex16>(), doubles);
  check(inverse<zyn_complex8>(), floats);
  check(inverse<zyn_complex16>(), doubles);
  // The bound of 0 is never read.
  check(std::vector<Case<zyn_complex8>>{{"Exp", ACCURACIES_c(Exp), mpc_exp, 0}}, floats);
  check(std::vector<Case<zyn_complex16>>{{"Exp", ACCURACIES_z(Exp), mpc_exp, 0}}, doubles);
}
TEST(ComplexFunctions, SquareRoot) {
  for (const auto& z : {ofSizes<zyn_complex8>(-140, 126, 5000), ofSizes<zyn_complex8>(-3, 3, 5000)}) {
    EXPECT_TRUE(within(0.57, worstParts(_arqcSqrt, z, mpc_sqrt)));
    EXPECT_TRUE(within(3.6, worstParts(_arqcSqrt_21, z, mpc_sqrt)));
  }
  for (const auto& z : {ofSizes<zyn_complex16>(-1070, 1023, 5000), ofSizes<zyn_complex16>(-3, 3, 5000)})
    EXPECT_TRUE(within(0.55, worstParts(_arqzSqrt, z, mpc_sqrt)));
  // Imaginary parts that are just below the normal numbers, and must not be rounded twice
  auto z = ofSizes<zyn_complex16>(0, 2, 5000);
  // The root's imaginary part is about im / (2 sqrt(re)). For 1 + 2^-1022 i it is 2^-1023, which
  // is subnormal and has fewer digits, so rounding to 53 bits first and to the subnormal grid
  // afterwards could miss the nearest number.
  for (auto& x : z) x.im = std::ldexp(x.im, -1022);
  EXPECT_TRUE(within(0.505, worstParts(_arqzSqrt, z, mpc_sqrt)));
}
TEST(ComplexFunctions, Power) {
  const auto a = ofSizes<zyn_complex8>(-3, 3, 5000, 1), b = ofSizes<zyn_complex8>(-3, 2, 5000, 2);
  EXPECT_TRUE(within(0.58, worstParts(_arqcPow, a, b, mpc_pow)));
  const auto c = ofSizes<zyn_complex16>(-6, 6, 5000, 1), d = ofSizes<zyn_complex16>(-3, 1, 5000, 2);
  EXPECT_TRUE(within(0.56, worstParts(_arqzPow, c, d, mpc_pow)));
  // Very small bases with exponents below 1 have a large logarithm but a result well inside the
  // range: 2^-800 to the power of 0.25 is 2^-200.
  const auto tails = ofSizes<zyn_complex16>(-900, -300, 2000, 1),
             roots = ofSizes<zyn_complex16>(-3, -1, 2000, 2);
  EXPECT_TRUE(within(0.56, worstParts(_arqzPow, tails, roots, mpc_pow)));
}
// Large exponents leave little of what an error in the logarithm next to the unit circle could hide behind.
TEST(ComplexFunctions, PowerNextToTheUnitCircle) {
  const auto a = around<zyn_complex8>({1, 0}, -20, 5000);
  const auto c = around<zyn_complex16>({1, 0}, -40, 5000);
  std::vector<zyn_complex8> b;
  std::vector<zyn_complex16> d;
  // The exponent is 5 over the distance from 1, so its product with the logarithm stays near 5 in
  // size and the result in range. At a distance of 2^-20 the exponent is about 5.2 million, and
  // magnifies an absolute error of the logarithm as much. A base of exactly 1 would divide by
  // zero.
  for (const auto& z : a) b.push_back({static_cast<float>(5 / std::hypot(z.re - 1, z.im)), 0.5f});
  for (const auto& z : c) d.push_back({5 / std::hypot(z.re - 1, z.im), 0.5});
  EXPECT_TRUE(within(0.58, worstParts(_arqcPow, a, b, mpc_pow)));
  EXPECT_TRUE(within(0.56, worstParts(_arqzPow, c, d, mpc_pow)));
}
// Large exponents magnify what an angle of many turns has lost. It shows in parts tiny beside the other one.
TEST(ComplexFunctions, PowerWithLargeExponents) {
  const auto a = ofSizes<zyn_complex16>(0, 0, 5000, 1), b = ofSizes<zyn_complex16>(13, 14, 5000, 2);
  std::vector<zyn_complex16> unit, real;
  // With a modulus of 1 the power neither overflows nor vanishes, however large the exponent; only
  // the angle grows, to thousands of turns.
  for (const auto& z : a) unit.push_back({z.re / std::hypot(z.re, z.im), z.im / std::hypot(z.re, z.im)});
  // A real exponent turns the angle without changing the modulus.
  for (const auto& z : b) real.push_back({z.re, 0});
  // The bound is wide because an error of the angle that is small for the whole result is many
  // units for a part close to zero.
  EXPECT_TRUE(within(300, worstParts(_arqzPow, unit, real, mpc_pow)));
}
// Numbers that vectors serve raise no flag but that of inexact results, whatever lies beside them.
TEST(ComplexFunctions, Flags) {
  const auto check = [](const auto& cases, auto numbers) {
    // Each seventh element gets a zero real part, so purely imaginary numbers sit among the
    // ordinary ones.
    for (std::size_t i = 0; i < numbers.size(); i += 7) numbers[i] = {0, 0.5};
    auto r = numbers;
    for (const auto& c : cases)
      for (const auto function : c.functions) {
        // The default state of the SSE unit: all exceptions masked, rounding to nearest, all flags
        // down. Flags stay up until cleared, so this must come before every call.
        _mm_setcsr(0x1F80);
        function(static_cast<int>(numbers.size()), numbers.data(), r.data());
        // Bit 0x20 is the inexact flag. Comparing the rest of the register also shows that the
        // function gave back the rounding and the masks as it found them.
        EXPECT_EQ(_mm_getcsr() & ~0x20u, 0x1F80u) << c.name;
      }
    // Clears the inexact flag that the last function may have left.
    _mm_setcsr(0x1F80);
  };
  const auto floats = ofSizes<zyn_complex8>(-6, 3, 500);
  const auto doubles = ofSizes<zyn_complex16>(-6, 3, 500);
  check(trigonometric<zyn_complex8>(), floats);
  check(trigonometric<zyn_complex16>(), doubles);
  check(inverse<zyn_complex8>(), floats);
  check(inverse<zyn_complex16>(), doubles);
  // Sqrt is added to Exp here, as neither list above has it.
  check(std::vector<Case<zyn_complex8>>{{"Exp", ACCURACIES_c(Exp), mpc_exp, 0},
                                        {"Sqrt", ACCURACIES_c(Sqrt), mpc_sqrt, 0}},
        floats);
  check(std::vector<Case<zyn_complex16>>{{"Exp", ACCURACIES_z(Exp), mpc_exp, 0},
                                         {"Sqrt", ACCURACIES_z(Sqrt), mpc_sqrt, 0}},
        doubles);
}

// Gives the exception flags of one call: 1 for invalid, 2 for a subnormal operand, 4 for division
// by zero, 8 for overflow and 16 for underflow. The call works in place on a copy, and the state
// is reset before and after it, so calls do not influence each other.
template <class C>
unsigned raised(void (*function)(int, const C*, C*), C z) {
  _mm_setcsr(0x1F80);
  function(1, &z, &z);
  const unsigned flags = _mm_getcsr() & 0x1F;  // that of inexact results may be up
  _mm_setcsr(0x1F80);
  return flags;
}
// A pole is a division by zero.
TEST(ComplexFunctions, FlagOfPole) {
  // Exactly 4 means that the infinite result comes without the invalid flag. The logarithms have
  // their pole at 0, Atanh at 1 and -1, and Atan at i and -i.
  for (const auto function : {_arqcLn, _arqcLog10}) EXPECT_EQ(raised(function, {0, 0}), 4u);
  for (const auto function : {_arqzLn, _arqzLog10}) EXPECT_EQ(raised(function, {0, 0}), 4u);
  EXPECT_EQ(raised(_arqcAtanh, {-1, 0}), 4u);
  EXPECT_EQ(raised(_arqzAtanh, {1, 0}), 4u);
  EXPECT_EQ(raised(_arqcAtan, {0, 1}), 4u);
  EXPECT_EQ(raised(_arqzAtan, {0, -1}), 4u);
}
// An angle without end has no sine; a missing one raises nothing.
TEST(ComplexFunctions, FlagOfInvalid) {
  // The sine and cosine of an infinite angle are invalid, but a quiet NaN passes through without a
  // flag.
  EXPECT_EQ(raised(_arqzExp, {inf, inf}), 1u);
  EXPECT_EQ(raised(_arqzExp, {inf, nan}), 0u);
  EXPECT_EQ(raised(_arqcExp, {0, NAN}), 0u);
  EXPECT_EQ(raised(_arqzAtan, {0, nan}), 0u);
}
// A subnormal result has underflown, also where it equals the argument.
TEST(ComplexFunctions, FlagOfUnderflow) {
  // So close to zero each of these functions returns its argument. One that just copied it would
  // raise no underflow, hence the check.
  for (const auto function : {_arqzSin, _arqzAsin, _arqzAsinh, _arqzAtan, _arqzAtanh})
    EXPECT_EQ(raised(function, {0x1p-1060, 0}) & ~2u, 16u);  // that of subnormal arguments may be up too
}

// ---- Special values, the same in every accuracy ----

class ComplexValues : public KnownResults {};

// The two entries carry the name and functions, with empty arguments and results that the test
// fills in for each case. Cases are written once as doubles and serve both types.
struct Special {
  Known<zyn_complex8> floats;
  Known<zyn_complex16> doubles;
  std::vector<std::pair<zyn_complex16, zyn_complex16>> cases;  // arguments and results
};
// clang-format off
#define SPECIAL(name) {#name, ENTRIES_c(name), {}, {}}, {#name, ENTRIES_z(name), {}, {}}
// clang-format on

TEST_F(ComplexValues, Special) {
  // Arguments must mean the same when narrowed to float: -1e300 turns infinite there, and Cosh
  // gives the same result for both. The signs of zeros are part of the expectation, such as
  // cosh(-0 + 0i) = 1 - 0i. The long constant under Log10 is pi/2 divided by the natural logarithm
  // of 10.
  const std::vector<Special> functions = {
      {SPECIAL(Exp),
       {{{0, 0}, {1, 0}},
        {{0, -0.0}, {1, -0.0}},
        {{inf, 0}, {inf, 0}},
        {{-inf, 2}, {-0.0, 0}},
        {{-inf, inf}, {0, 0}},
        {{-inf, nan}, {0, 0}},
        {{inf, inf}, {inf, nan}},
        {{1, inf}, {nan, nan}},
        {{nan, 0}, {nan, 0}},
        {{nan, 1}, {nan, nan}}}},
      {SPECIAL(Cosh),
       {{{0, 0}, {1, 0}},
        {{-0.0, 0}, {1, -0.0}},
        {{inf, 0}, {inf, 0}},
        {{-1e300, 0}, {inf, -0.0}},
        {{inf, 2}, {-inf, inf}},
        {{0, inf}, {nan, 0}},
        {{0, nan}, {nan, -0.0}},
        {{inf, inf}, {inf, nan}},
        {{inf, nan}, {inf, nan}},
        {{nan, 0}, {nan, 0}},
        {{nan, 1}, {nan, nan}},
        {{1, inf}, {nan, nan}}}},
      {SPECIAL(Sinh),
       {{{0, 0}, {0, 0}},
        {{-0.0, -0.0}, {-0.0, -0.0}},
        {{inf, 0}, {inf, 0}},
        {{-inf, 2}, {inf, inf}},
        {{0, inf}, {0, nan}},
        {{inf, nan}, {inf, nan}},
        {{nan, 0}, {nan, 0}},
        {{1, nan}, {nan, nan}}}},
      {SPECIAL(Tanh),
       {{{0, 0}, {0, 0}},
        {{inf, 2}, {1, -0.0}},
        {{-inf, 0.5}, {-1, 0}},
        {{inf, inf}, {1, 0}},
        {{inf, nan}, {1, 0}},
        {{0, inf}, {nan, nan}},
        {{nan, 0}, {nan, 0}},
        {{nan, 2}, {nan, nan}}}},
      {SPECIAL(Sin),
       {{{0, 0}, {0, 0}},
        {{-0.0, 0}, {-0.0, 0}},
        {{0, inf}, {0, inf}},
        {{inf, 0}, {nan, 0}},
        {{2, inf}, {inf, -inf}}}},
      {SPECIAL(Cos),
       {{{0, 0}, {1, -0.0}}, {{0, -0.0}, {1, 0}}, {{2, inf}, {-inf, -inf}}, {{0, inf}, {inf, -0.0}}}},
      {SPECIAL(Tan),
       {{{0, 0}, {0, 0}}, {{0, 800}, {0, 1}}, {{2, inf}, {-0.0, 1}}, {{-0.0, -0.0}, {-0.0, -0.0}}}},
      {SPECIAL(Acos),
       {{{0, 0}, {pi / 2, -0.0}},
        {{1, 0}, {0, -0.0}},
        {{-1, -0.0}, {pi, 0}},
        {{-inf, inf}, {3 * pi / 4, -inf}},
        {{inf, -1}, {0, inf}},
        {{3, inf}, {pi / 2, -inf}},
        {{inf, nan}, {nan, inf}},
        {{nan, inf}, {nan, -inf}},
        {{0, nan}, {pi / 2, nan}},
        {{nan, 0}, {nan, nan}}}},
      {SPECIAL(Acosh),
       {{{0, 0}, {0, pi / 2}},
        {{1, -0.0}, {0, -0.0}},
        {{-inf, -1}, {inf, -pi}},
        {{inf, inf}, {inf, pi / 4}},
        {{nan, inf}, {inf, nan}},
        {{0, nan}, {nan, nan}}}},
      {SPECIAL(Asinh),
       {{{0, 0}, {0, 0}},
        {{-0.0, 1}, {-0.0, pi / 2}},
        {{inf, inf}, {inf, pi / 4}},
        {{-3, inf}, {-inf, pi / 2}},
        {{-inf, -3}, {-inf, -0.0}},
        {{-inf, 0}, {-inf, 0}},
        {{nan, 0}, {nan, 0}},
        {{nan, inf}, {inf, nan}},
        {{inf, nan}, {inf, nan}}}},
      {SPECIAL(Asin),
       {{{0, 0}, {0, 0}}, {{1, 0}, {pi / 2, 0}}, {{-1, -0.0}, {-pi / 2, -0.0}}, {{inf, 1}, {pi / 2, inf}}}},
      {SPECIAL(Atanh),
       {{{0, 0}, {0, 0}},
        {{1, 0}, {inf, 0}},
        {{-1, -0.0}, {-inf, -0.0}},
        {{inf, -2}, {0, -pi / 2}},
        {{-2, inf}, {-0.0, pi / 2}},
        {{-0.0, 1e300}, {-0.0, pi / 2}},
        {{nan, inf}, {0, pi / 2}},
        {{inf, nan}, {0, nan}},
        {{0, nan}, {0, nan}},
        {{nan, 0}, {nan, nan}}}},
      {SPECIAL(Atan),
       {{{0, 0}, {0, 0}}, {{0, 1}, {0, inf}}, {{inf, 0}, {pi / 2, 0}}, {{-0.0, 0}, {-0.0, 0}}}},
      {SPECIAL(Ln),
       {{{1, 0}, {0, 0}},
        {{0, 0}, {-inf, 0}},
        {{-0.0, -0.0}, {-inf, -pi}},
        {{-1, 0}, {0, pi}},
        {{-1, -0.0}, {0, -pi}},
        {{-inf, inf}, {inf, 3 * pi / 4}},
        {{nan, inf}, {inf, nan}},
        {{inf, nan}, {inf, nan}},
        {{1, nan}, {nan, nan}}}},
      {SPECIAL(Log10),
       {{{1, 0}, {0, 0}},
        {{100, 0}, {2, 0}},
        {{0, -0.0}, {-inf, -0.0}},
        {{inf, nan}, {inf, nan}},
        {{3, inf}, {inf, 0.682188176920920673742891812715677886}}}},
      {SPECIAL(Sqrt),
       {{{0, 0}, {0, 0}},
        {{-0.0, -0.0}, {0, -0.0}},
        {{-4, 0}, {0, 2}},
        {{-4, -0.0}, {0, -2}},
        {{4, -0.0}, {2, -0.0}},
        {{0, -2}, {1, -1}},
        {{3, 4}, {2, 1}},
        {{-3, 4}, {1, 2}},
        {{nan, inf}, {inf, inf}},
        {{-inf, 1}, {0, inf}},
        {{inf, -1}, {inf, -0.0}},
        {{-inf, nan}, {nan, inf}},
        {{inf, nan}, {inf, nan}},
        {{nan, 1}, {nan, nan}}}},
  };
  // Finite results such as pi / 2 are rounded to float here.
  const auto narrow = [](zyn_complex16 z) { return zyn_complex8{float(z.re), float(z.im)}; };
  // The binding is a copy, so its entries can be filled in although the list is constant.
  for (auto [floats, doubles, cases] : functions)
    for (const auto& [argument, result] : cases) {
      doubles.argument = argument, doubles.result = result;
      floats.argument = narrow(argument), floats.result = narrow(result);
      check(doubles);
      check(floats);
    }
}

// Exponential and logarithm of floats flush subnormal numbers where the mode says so, and always round to
// nearest.
TEST(ComplexFunctions, ControlStates) {
  // The first gives an imaginary part of exp(-87) * 0.001, about 1.6458e-41, which is subnormal as
  // a result. The second is subnormal as an argument, with the logarithm -40 * ln 10 = -92.1034.
  const zyn_complex8 small = {-87, 0.001f}, tiny = {-1e-40f, 0};
  zyn_complex8 r;
  _arqcExp(1, &small, &r);
  EXPECT_NEAR(r.im / 1.6458e-41, 1, 1e-3);
  _arqcLn(1, &tiny, &r);
  EXPECT_NEAR(r.re, -92.1034, 1e-3);
  _arqSetMode(FTZDAZ_ON);
  _arqcExp(1, &small, &r);
  // With the mode on, the subnormal result becomes zero, and below the subnormal argument counts
  // as zero, whose logarithm is -infinity.
  EXPECT_EQ(r.im, 0);
  _arqcLn(1, &tiny, &r);
  EXPECT_EQ(r.re, -INFINITY);
  // Of doubles, low exponentials and what has increments
  const zyn_complex16 subnormal = {1e-310, 1e-310};
  zyn_complex16 s;
  // The imaginary part of the result would be about 1e-310, so zero shows that this variant
  // flushes.
  _arqzExp_50(1, &subnormal, &s);
  EXPECT_EQ(s.im, 0);
  // These three keep subnormal doubles in spite of the mode.
  for (const auto function : {_arqzExp, _arqzLn, _arqzSqrt}) {
    function(1, &subnormal, &s);
    EXPECT_TRUE(s.im != 0 && std::isfinite(s.re));
  }
  // The same root and logarithm with increments do flush, and see an argument of zero.
  _arqzSqrtI(1, &subnormal, 2, &s, 2);
  EXPECT_TRUE(same(s, zyn_complex16{0, 0}));
  _arqzLnI(1, &subnormal, 2, &s, 2);
  EXPECT_TRUE(same(s, zyn_complex16{-inf, 0}));
  // Switched off before the rounding checks, which are to see only the change of rounding.
  _arqSetMode(FTZDAZ_OFF);

  const auto z = ofSizes<zyn_complex8>(-3, 3, 500);
  for (const auto function : {_arqcExp, _arqcLn}) {
    auto nearest = z, upward = z;
    function(static_cast<int>(z.size()), z.data(), nearest.data());
    // Set from outside the library: the results must not change, so the functions have to set
    // their own rounding.
    _mm_setcsr(0x1F80 | _MM_ROUND_UP);
    function(static_cast<int>(z.size()), z.data(), upward.data());
    _mm_setcsr(0x1F80);
    EXPECT_TRUE(std::equal(nearest.begin(), nearest.end(), upward.begin(),
                           [](auto a, auto b) { return same(a, b); }));
  }
}

// Other functions of floats are rounded as the caller wants, once: also where a part is tiny beside the
// other, and the roots only without increments.
TEST(ComplexFunctions, DirectedRounding) {
  std::vector<zyn_complex8> z = ofSizes<zyn_complex8>(-6, 5, 2000);
  // Next to this multiple the cosine is tiny beside the sine, so one part of the result is far
  // smaller than the other.
  z.push_back({-20.4203548f, 0.532727897f});  // next to 13 pi/2
  z.push_back({1e5f, 1e-3f});
  const int n = static_cast<int>(z.size());
  auto nearest = z, down = z, up = z;
  // Changes the rounding for the call alone; the comparisons afterwards run in the default state.
  const auto rounded = [&](unsigned rounding, auto call) {
    _mm_setcsr(0x1F80 | rounding);
    call();
    _mm_setcsr(0x1F80);
  };
  // The root must stay last: the check with increments after the loop reads what its call left in
  // `nearest`.
  for (const auto function : {_arqcSin, _arqcCosh, _arqcTan, _arqcAcos, _arqcLog10, _arqcSqrt}) {
    function(n, z.data(), nearest.data());
    rounded(_MM_ROUND_DOWN, [&] { function(n, z.data(), down.data()); });
    rounded(_MM_ROUND_UP, [&] { function(n, z.data(), up.data()); });
    for (int i = 0; i < n; ++i)
      for (const auto part : {&zyn_complex8::re, &zyn_complex8::im}) {
        const float low = down[i].*part, high = up[i].*part, between = nearest[i].*part;
        // Rounding once puts the exact value between two adjacent floats: down gives the lower, up
        // the higher, and nearest one of the two. All three agree if the value is a float itself.
        // A second rounding can push a result one step further.
        ASSERT_TRUE(high >= low && high <= std::nextafter(low, INFINITY) &&
                    (between == low || between == high))
            << z[i] << ": " << low << ", " << between << ", " << high;
      }
  }
  // Negative increments start at the last element and walk back, so element i still belongs to
  // z[i]. Rounding up must leave no trace here: the results equal those rounded to nearest.
  rounded(_MM_ROUND_UP, [&] { _arqcSqrtI(n, &z[n - 1], -1, &up[n - 1], -1); });
  for (int i = 0; i < n; ++i) ASSERT_TRUE(same(up[i], nearest[i])) << z[i];  // roots too

  // z[i] to the power of z[0], in the place of z
  rounded(_MM_ROUND_UP, [&] {
    _arqcPowx(n, z.data(), z[0], up.data());
    // An increment of 0 uses z[0] as the exponent for all elements, while the results overwrite z
    // from its first element on. The exponent must therefore be read before anything is written.
    _arqcPowI(n, z.data(), 1, z.data(), 0, z.data(), 1);
  });
  for (int i = 0; i < n; ++i) ASSERT_TRUE(same(z[i], up[i])) << "element " << i;
}

// Only finite parts without a zero are reported.
TEST_F(ComplexValues, Overflow) {
  // cosh(100) is about 1.3e43, too large for a float, but the zero imaginary part keeps it from
  // being reported. With an imaginary part of 1, the next line expects status 3.
  check<zyn_complex8>({"Cosh", ENTRIES_c(Cosh), {100, 0}, {INFINITY, 0}});
  check<zyn_complex8>({"Cosh", ENTRIES_c(Cosh), {100, 1}, {INFINITY, INFINITY}, 3});
  // The imaginary part is still infinite: exp(800) / 2 is about 1.4e347, and a factor of 2^-30
  // takes away only nine decimal digits.
  check<zyn_complex16>({"Sinh", ENTRIES_z(Sinh), {800, 0x1p-30}, {inf, inf}, 3});
  check<zyn_complex16>({"Sinh", ENTRIES_z(Sinh), {inf, 1}, {inf, inf}});
  check<zyn_complex8>({"Exp", _arqcExp_21, _arqcExp_21, _arqcExp_11, {100, 1}, {INFINITY, INFINITY}, 3});
  // At 100 the variant without suffix stays silent where the other two report; at 1000 all three
  // do.
  check<zyn_complex8>({"Exp", _arqcExp, _arqcExp, _arqcExp, {100, 1}, {INFINITY, INFINITY}});
  check<zyn_complex8>({"Exp", ENTRIES_c(Exp), {1000, 1}, {INFINITY, INFINITY}, 3});
  check<zyn_complex16>({"Exp", ENTRIES_z(Exp), {800, 1}, {inf, inf}, 3});
  // Underflow to zero has no status.
  check<zyn_complex16>({"Exp", ENTRIES_z(Exp), {-800, 1}, {0, 0}});
  // A subnormal part is not zero, even where it is read as one.
  _arqSetMode(FTZDAZ_ON);
  // The variant without suffix is left out because it keeps subnormal numbers: its imaginary part
  // would be about 1e-310 * 2.7e347 = 2.7e37 and not 0.
  check<zyn_complex16>({"Exp", _arqzExp_50, _arqzExp_50, _arqzExp_26, {800, 1e-310}, {inf, 0}, 3});
  // Only the exponential of floats takes it for zero altogether.
  check<zyn_complex8>({"Exp", ENTRIES_c(Exp), {1000, 1e-40f}, {INFINITY, 0}});
  _arqSetMode(FTZDAZ_OFF);
  // The first power has a modulus near 10^115 and is reported. The last one overflows too, but
  // silently, as its imaginary parts are zero.
  expectListed<zyn_complex8>("Pow", {_arqcPow, _arqcPow_21, _arqcPow_11},
                             {{{10, 10}, {100, 1}, {INFINITY, -INFINITY}, 3},
                              {{1, 0}, {5, 7}, {1, 0}},
                              {{1.1f, 0}, {3.4e38f, 0}, {INFINITY, 0}}});
  // Any base to the power of zero is 1, and small Gaussian integers come out exact: (1 + 2i)^2 =
  // -3 + 4i. The reported row has a modulus near 1e600.
  expectListed<zyn_complex16>("Pow", {_arqzPow, _arqzPow_50, _arqzPow_26},
                              {{{1, 2}, {2, 0}, {-3, 4}},
                               {{3, -4}, {0, 0}, {1, 0}},
                               {{0, 0}, {2, 0}, {0, 0}},
                               {{-0.0, 0}, {0.5, 3}, {0, -0.0}},
                               {{nan, 0}, {2, 0}, {nan, nan}},
                               {{2, -0.0}, {3, -0.0}, {8, -0.0}},
                               {{1e-300, 1e-300}, {-2, 3}, {inf, inf}, 3},
                               {{-0.1, 0}, {DBL_MAX, 0}, {0, 0}},  // no double holds the phase
                               {{0.5, 3}, {DBL_MAX, 0}, {inf, nan}}});
  zyn_complex16 a[] = {{1, 2}, {10, 10}}, r[2];
  reported.clear();
  // Only the second element overflows: the modulus of 1 + 2i grows to about 10^139, that of 10 +
  // 10i to about 10^460. So a single report is expected, under the name of the variant with one
  // exponent for all.
  _arqzPowx(2, a, {400, 1}, r);
  EXPECT_EQ(reported, "vzPowx3");
  // With increments the high exponential has another name.
  const zyn_complex16 large = {800, 1};
  reported.clear();
  // Both reports gather in one string, so the expected text depends on the order of these two
  // calls.
  _arqzExpI(1, &large, 2, r, 1);
  _arqzExpI_50(1, &large, 2, r, 1);
  EXPECT_EQ(reported, "vzExpI3vzExp3");
}
// The error number belongs to the caller where the mode leaves it alone, also where numbers overflow inside.
TEST(ComplexFunctions, ErrorNumber) {
  // Keeps the mode that was set, for the last line to restore. Failed expectations do not leave
  // the test, so that line is reached.
  const unsigned before = _arqSetMode(ARQ_ERRMODE_IGNORE);
  // Two arguments overflow in the exponential and hyperbolic functions, and two are infinite from
  // the start.
  const zyn_complex16 a[] = {{1e300, 1}, {-1e300, 1}, {inf, 1}, {1, inf}};
  zyn_complex16 r[4];
  for (const auto function : {_arqzExp, _arqzSin, _arqzSinh, _arqzTanh, _arqzLn}) {
    // Cleared before each function, so that a value left by one is not blamed on the next.
    errno = 0;
    function(4, a, r);
    EXPECT_EQ(errno, 0);
  }
  _arqSetMode(before);
}

}  // namespace
