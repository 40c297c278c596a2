/*
 * Checks the vector powers Pow and Powr for float and double in three accuracies. powersWithin
 * makes random pairs whose results spread over a chosen range, and these are measured against MPFR
 * or std::pow. Lists of special values give the result and, where one is due, the error reported;
 * generalRules belong to Pow and positiveRules to Powr, which refuses negative bases. Further
 * tests look at negative bases, the contents of a report, flushed subnormal bases and fixed last
 * digits.
 */
#include "tests/support/two_arguments.hpp"

namespace {

constexpr float infinity = std::numeric_limits<float>::infinity();
constexpr float quietNaN = std::numeric_limits<float>::quiet_NaN();
Real power(const Real& x, const Real& y) { return Real::call(mpfr_pow, x, y); }

// Bases over all exponents, a quarter of them close to 1, each with an exponent that puts the result
// anywhere between 2^-reach and 2^reach.
template <class T>
Pairs<T> powersWithin(double reach) {
  std::mt19937_64 random(1);
  std::uniform_real_distribution<double> unit(-1, 1);
  // Keeps bases clear of overflow and of subnormal numbers: the exponent goes to 125 for float and
  // 1021 for double.
  constexpr int range = std::numeric_limits<T>::max_exponent - 3;
  Pairs<T> pairs;
  for (int i = 0; i < 100000 / sweepDivisor; ++i) {
    const double log =
        i % 4 == 0 ? std::ldexp(unit(random), -static_cast<int>(random() % 20)) : unit(random) * range;
    pairs.x.push_back(static_cast<T>(std::exp2(log)));
    // The logarithm is taken again from the rounded base, because near 1 rounding changes it
    // noticeably and the result would miss its range. With base 4, reach 100 and a random 0.5, y
    // is 50 / 2 = 25, and 4^25 = 2^50.
    const double exact = std::log2(static_cast<double>(pairs.x.back()));
    // A base that was rounded to 1 has the logarithm 0 and gets the exponent 1 instead of a
    // division by 0.
    pairs.y.push_back(static_cast<T>(exact == 0 ? 1 : reach * unit(random) / exact));
  }
  return pairs;
}
template <class T>
void expectAccuracy(Function2<T> function, double reach, double bound) {
  const Pairs<T> pairs = powersWithin<T>(reach);
  EXPECT_TRUE(within(bound, worstError(function, pairs.x, pairs.y, power))) << "results to 2^" << reach;
}

// x^0 and 1^y are 1 even for a NaN, an odd integer exponent carries over the sign of the base, and
// a finite negative base with a fraction is outside the domain. The cube of -(1 + 2^-10) is -(1 +
// 3 * 2^-10 + 3 * 2^-20 + 2^-30), spelled out in hexadecimal.
template <class T>
const std::vector<Listed<T>> generalRules = {
    {quietNaN, 0, 1},
    {1, quietNaN, 1},
    {-1, quietNaN, quietNaN},
    {quietNaN, 2, quietNaN},
    {0.0, -3, infinity, outsideDomain},
    {-0.0, -3, -infinity, outsideDomain},
    {-0.0, -2, infinity, outsideDomain},
    {-0.0, 3, -0.0},
    {-0.0, 2, 0.0},
    {-1, infinity, 1},
    {-1, -infinity, 1},
    {-1, 3, -1},
    {-1, 0.5, quietNaN, outsideDomain},
    {0.5, -infinity, infinity},
    {0.5, infinity, 0},
    {2, -infinity, 0},
    {-2, infinity, infinity},
    {-infinity, 3, -infinity},
    {-infinity, -3, -0.0},
    {-infinity, 0.5, infinity},
    {-infinity, -0.5, 0},
    {-2, 3, -8},
    {-2, -1, -0.5},
    {T(-1 - 0x1p-10), 3, T(-0x1.00c03004p0)},
    {2, 5000, infinity, overflow},
    {2, -5000, 0},
};
// These follow exp(y * log x), so 0^0, infinity^0 and 1^infinity are undefined and give NaN. A
// negative base is outside the domain even with an integer exponent, and -0.0 counts as 0: with -3
// it gives +infinity, where generalRules has -infinity.
template <class T>
const std::vector<Listed<T>> positiveRules = {
    {0, 0, quietNaN},
    {infinity, 0, quietNaN},
    {1, infinity, quietNaN},
    {1, quietNaN, quietNaN},
    {quietNaN, 0, quietNaN},
    {1, 5, 1},
    {-1, 0, quietNaN, outsideDomain},
    {-0.5, 2, quietNaN, outsideDomain},
    {-infinity, 2, quietNaN, outsideDomain},
    {0, -1, infinity},
    {-0.0, -3, infinity},
    {-0.0, 3, 0},
    {0, quietNaN, quietNaN},
    {-0.0, quietNaN, quietNaN, outsideDomain},
    {infinity, -2, 0},
    {infinity, 2, infinity},
    {0.5, -infinity, infinity},
    {2, -infinity, 0},
    {2, quietNaN, quietNaN},
};

double fromBits(std::uint64_t b) { return std::bit_cast<double>(b); }
float fromBits32(std::uint32_t b) { return std::bit_cast<float>(b); }

}  // namespace

TEST(Pow, Accuracy) {
  expectAccuracy(_arqdPow, 100, 0.55);
  expectAccuracy(_arqdPow, 1021, 0.95);  // the logarithm's error counts 1000 times there
  expectAccuracy(_arqdPow_50, 1021, 1.3);
  expectAccuracy(_arqsPow, 125, 0.85);
  expectAccuracy(_arqsPow_21, 125, 3.2);
}

TEST(Pow, FastAccuracy) {
  const Pairs<float> pairs = powersWithin<float>(125);
  std::vector<float> r(pairs.x.size());
  _arqsPow_11(static_cast<int>(r.size()), pairs.x.data(), pairs.y.data(), r.data());
  for (std::size_t i = 0; i < r.size(); ++i) {
    // A double has digits to spare for judging a float, so std::pow serves as the exact result.
    const double exact = std::pow(static_cast<double>(pairs.x[i]), static_cast<double>(pairs.y[i]));
    ASSERT_NEAR(r[i] / exact, 1, 0x1.8p-13) << pairs.x[i] << " " << pairs.y[i];
  }
  const Pairs<double> wide = powersWithin<double>(1021);
  std::vector<double> q(wide.x.size());
  _arqdPow_26(static_cast<int>(q.size()), wide.x.data(), wide.y.data(), q.data());
  for (std::size_t i = 0; i < q.size(); ++i)
    ASSERT_NEAR(q[i] / std::pow(wide.x[i], wide.y[i]), 1, 0x1p-26) << wide.x[i] << " " << wide.y[i];
}

// Negative bases have the best results in all accuracies, side by side with positive ones.
template <class T>
void expectSignedPowers(void (*const (&table)[3])(int, const T*, const T*, T*)) {
  std::mt19937 random(1);
  std::vector<T> x(1000), y(x.size()), r(x.size());
  // About one base in eleven is positive; these mix the vectors and are not judged below.
  for (T& base : x) base = std::uniform_real_distribution<T>(-20, 2)(random);
  // Whole numbers from -20 to 20, since a fraction would be outside the domain of a negative base.
  // The cast to int comes before the subtraction because random() is unsigned.
  for (T& exponent : y) exponent = static_cast<T>(static_cast<int>(random() % 41) - 20);
  for (const auto function : table) {
    function(static_cast<int>(x.size()), x.data(), y.data(), r.data());
    for (std::size_t i = 0; i < x.size(); ++i) {
      if (x[i] > 0) continue;
      const long double exact = std::pow(static_cast<long double>(x[i]), static_cast<long double>(y[i]));
      // unit is the step from the result to the next larger number; a bound of 0.51 steps allows
      // barely more than correct rounding.
      const T size = std::abs(r[i]), unit = std::nextafter(size, std::numeric_limits<T>::infinity()) - size;
      ASSERT_LE(std::abs(r[i] - exact), 0.51L * unit) << x[i] << " " << y[i];
    }
  }
}
TEST(Pow, NegativeBases) {
  expectSignedPowers<float>(zyn_arq_kernel_sPow_ttab);
  expectSignedPowers<double>(zyn_arq_kernel_dPow_ttab);
}

TEST(Pow, SpecialValues) {
  const std::vector<Function2<float>> floats = {_arqsPow, _arqsPow_21, _arqsPow_11};
  expectListed("Pow", floats, generalRules<float>);
  // 8388609 is 2^23 + 1 and odd, 16777216 is 2^24 and even, and that decides the sign of the
  // infinity.
  expectListed("Pow", floats,
               {{-2, 8388609, -infinity, overflow},
                {-2, 16777216, infinity, overflow},
                {-std::numeric_limits<float>::max(), 3, -infinity, overflow},
                {0.5, 149, 0x1p-149},
                {0.5, 151, 0},
                {0x1p-140, 0.5, 0x1p-70},
                {2, 151, infinity, overflow},
                {2, 127, 0x1p127}});
  // HA rounds a double, and reports from 2^150 on.
  expectListed<float>("Pow", {_arqsPow_21, _arqsPow_11}, {{2, 128, infinity, overflow}, {2, -130, 0x1p-130}});
  const std::vector<Function2<double>> doubles = {_arqdPow, _arqdPow_50, _arqdPow_26};
  expectListed("Pow", doubles, generalRules<double>);
  // 2^53 + 2 is even and 2^52 + 1 odd, as with the floats above. (-2^360)^-3 is -2^-1080, below
  // the smallest double 2^-1074 and so -0.0, while (-2^355)^-3 is still the subnormal -2^-1065.
  expectListed("Pow", doubles,
               {{-1, 0x1p53 + 2, 1},
                {-2, 0x1p52 + 1, -infinity, overflow},
                {0x1p-1022, 2, 0},
                {2, 1024, infinity, overflow},
                {2, -1030, 0x1p-1030},
                {0x1p-1023, 1 + 0x1p-52, fromBits(0x0007FFFFFFFFFE9E)},
                {-0x1p360, -3, -0.0},
                {-0x1p355, -3, -0x1p-1065}});
  // (1 + 2^-52)^(2^53) is about e^2 and (1 - 2^-53)^(2^53) about 1 / e. The exponent multiplies an
  // error in the logarithm by 2^53, so these digits are asked of the best accuracy alone.
  expectListed<double>(
      "Pow", {_arqdPow},
      {{1 + 0x1p-52, 0x1p53, 7.389056098930649}, {1 - 0x1p-53, 0x1p53, 0.3678794411714423}, {2, 1e-30, 1}});
}

TEST(Powr, SpecialValues) {
  const std::vector<Function2<float>> floats = {_arqsPowr, _arqsPowr_21, _arqsPowr_11};
  expectListed("Powr", floats, positiveRules<float>);
  expectListed("Powr", floats, {{std::numeric_limits<float>::max(), -2, 0, underflow}});
  expectListed<float>("Powr", {_arqsPowr_11},
                      {{0.5, 136, 0x1p-136}, {0.5, 137, 0x1p-137, underflow}, {2, 128, infinity, overflow}});
  const std::vector<Function2<double>> doubles = {_arqdPowr, _arqdPowr_50, _arqdPowr_26};
  expectListed("Powr", doubles, positiveRules<double>);
  // The report begins between 2^-1032 and 2^-1033, though the results are still delivered. The
  // last value is about 354.5 steps below 2^-1023; Powr is expected one step lower than Pow.
  expectListed("Powr", doubles,
               {{0x1p-1022, 2, 0, underflow},
                {0x1p-1032, 1, 0x1p-1032},
                {0x1p-1033, 1, 0x1p-1033, underflow},
                {0x1p-1074, 1, 0x1p-1074, underflow},
                {0x1p-1023, 1 + 0x1p-52, fromBits(0x0007FFFFFFFFFE9D)}});
}

// Whose error it is, and with what arguments.
TEST(Pow, Reports) {
  // Static, because the callback is a lambda without captures and could not reach an ordinary
  // local variable.
  static VectorMathErrorContext context;
  const VectorMathErrorCallback before = _arqSetErrorCallBack([](VectorMathErrorContext* c) {
    context = *c;
    return 0;
  });
  const auto expect = [](const char* name, auto function, auto x) {
    // -2.5 + 3 = 0.5 makes a negative base with a fraction, which both functions report. Both
    // numbers are exact in float and double, so the context can be compared by equality.
    const auto y = x + 3;
    auto r = x;
    function(1, &x, &y, &r);
    EXPECT_STREQ(context.name, name);
    EXPECT_EQ(context.argument1, -2.5) << name;
    EXPECT_EQ(context.argument2, 0.5) << name;
  };
  expect("vsPow", _arqsPow, -2.5f);
  expect("vdPow", _arqdPow, -2.5);
  expect("vsPowr", _arqsPowr, -2.5f);
  expect("vdPowr", _arqdPowr, -2.5);
  // The earlier callback returns, so that later tests do not write to context.
  _arqSetErrorCallBack(before);
}

// A subnormal base is a zero where the caller wants subnormals read as zeros.
TEST(Powr, SubnormalBaseWhileFlushing) {
  const unsigned mode = _arqSetMode(FTZDAZ_ON);
  // As a zero the base gives 0 and infinity; read as it stands, 1e-310^0.5 would be about 1e-155.
  expectListed<double>("Powr", {_arqdPowr}, {{1e-310, 0.5, 0}, {1e-310, -0.5, infinity}});
  expectListed<float>("Powr", {_arqsPowr}, {{1e-40, 0.5, 0}, {1e-40, -0.5, infinity, outsideDomain}});
  _arqSetMode(FTZDAZ_OFF);
  _arqSetMode(mode);
}

// Last digits that are promised, for each of the vector paths.
TEST(Pow, ListedResults) {
  // These are the digits of the method, not of the exact power: 3^1 is expected as 3.00013, 549
  // steps above 3 and within the 0x1.8p-13 that FastAccuracy allows.
  expectListed<float>("Pow", {_arqsPow_11},
                      {{2, 3, 8},
                       {0.5, -3, 8},
                       {4, 0.5, 2},
                       {2, 0.5, fromBits32(0x3FB4FE07)},
                       {10, 2, fromBits32(0x42C80476)},
                       {3, 1, fromBits32(0x40400225)},
                       {0x1p126, fromBits32(0x3F7FE529), fromBits32(0x7E770175)},
                       {0x1p126, fromBits32(0xBF7FE529), fromBits32(0x0084A980)}});
  expectListed<double>("Pow", {_arqdPow_26},
                       {{2, 10, 1024},
                        {2, 3, fromBits(0x401FFFFFFC27DD9B)},
                        {2, 0.5, fromBits(0x3FF6A09E63C75876)},
                        {2, 1021.999, fromBits(0x7FCFFA52DBF1B9B8)},
                        {0.5, 1021.999, fromBits(0x001002D7108F30E6)}});
  expectListed<double>("Pow", {_arqdPow}, {{2, 999.9995117187499, 1.071146015634292e301}});
}
