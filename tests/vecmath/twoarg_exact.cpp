/*
 * Holds two-argument array functions to exact results, for float and double alike. Random bit
 * patterns are compared with the C library; tables of special arguments then fix results and
 * statuses, reaching both types through one structure of function pointers. Further tests look at
 * exception flags, NaN payloads, flushing to zero, strides and results written over the input. The
 * flushing test switches a mode that the others do not expect, so it has to switch it back. Only
 * the division by estimate at the end is held to an error bound instead.
 */
#include <cfenv>

#include "tests/support/two_arguments.hpp"

namespace {

// A million pairs against the C library. Which of +0 and -0 is the larger is a matter of its own.
template <class T>
void expectSame(const char* name, Function2<T> function, T (*expected)(T, T)) {
  // Static, so the pairs are made once for each T and shared by all functions of that type.
  static const Pairs<T> pairs = randomBits<T>(1000000);
  const auto& [x, y] = pairs;
  std::vector<T> r(x.size());
  function(static_cast<int>(x.size()), x.data(), y.data(), r.data());
  for (std::size_t i = 0; i < x.size(); ++i) {
    const T e = expected(x[i], y[i]);
    // Comparing bits also checks the sign of a zero, so fmod(-6, 3) has to give -0. NaNs match
    // whatever their payload, and zeros of either sign match only if both arguments are zeros.
    const bool same = bits(r[i]) == bits(e) || (std::isnan(r[i]) && std::isnan(e)) ||
                      (r[i] == 0 && e == 0 && x[i] == 0 && y[i] == 0);
    // A failed ASSERT leaves only this function, so one wrong pair ends the loop but the caller
    // still goes on to the next function.
    ASSERT_TRUE(same) << name << "(" << x[i] << ", " << y[i] << ") gave " << r[i] << " in place of " << e;
  }
}

TEST(TwoArguments, EqualTheCLibraryFloat) {
  // With T spelled out, the parameter type picks the right overload of std::fdim and its like; the
  // operators need lambdas because they have no address to pass.
  expectSame<float>("Add", _arqsAdd, [](float x, float y) { return x + y; });
  expectSame<float>("Sub", _arqsSub, [](float x, float y) { return x - y; });
  expectSame<float>("Mul", _arqsMul, [](float x, float y) { return x * y; });
  expectSame<float>("Div", _arqsDiv, [](float x, float y) { return x / y; });
  expectSame<float>("CopySign", _arqsCopySign, std::copysign);
  expectSame<float>("NextAfter", _arqsNextAfter, std::nextafter);
  expectSame<float>("Fdim", _arqsFdim, std::fdim);
  expectSame<float>("Fmax", _arqsFmax, std::fmax);
  expectSame<float>("Fmin", _arqsFmin, std::fmin);
  expectSame<float>("MaxMag", _arqsMaxMag, fmaxmagf);
  expectSame<float>("MinMag", _arqsMinMag, fminmagf);
  expectSame<float>("Remainder", _arqsRemainder, std::remainder);
  expectSame<float>("Fmod", _arqsFmod, std::fmod);
}
TEST(TwoArguments, EqualTheCLibraryDouble) {
  expectSame<double>("Add", _arqdAdd, [](double x, double y) { return x + y; });
  expectSame<double>("Sub", _arqdSub, [](double x, double y) { return x - y; });
  expectSame<double>("Mul", _arqdMul, [](double x, double y) { return x * y; });
  expectSame<double>("Div", _arqdDiv, [](double x, double y) { return x / y; });
  expectSame<double>("CopySign", _arqdCopySign, std::copysign);
  expectSame<double>("NextAfter", _arqdNextAfter, std::nextafter);
  expectSame<double>("Fdim", _arqdFdim, std::fdim);
  expectSame<double>("Fmax", _arqdFmax, std::fmax);
  expectSame<double>("Fmin", _arqdFmin, std::fmin);
  expectSame<double>("MaxMag", _arqdMaxMag, fmaxmag);
  expectSame<double>("MinMag", _arqdMinMag, fminmag);
  expectSame<double>("Remainder", _arqdRemainder, std::remainder);
  expectSame<double>("Fmod", _arqdFmod, std::fmod);
}

template <class T>
struct Entries {  // what a type's functions are called
  // The fields share one type, so the compiler would not notice two initializers that changed
  // places: the lists below must keep this order.
  Function2<T> div[3], nextAfter, fdim, fmax, fmin, maxMag, minMag, copySign, remainder, fmod;
};
constexpr Entries<float> floats = {{_arqsDiv, _arqsDiv_21, _arqsDiv_11},
                                   _arqsNextAfter,
                                   _arqsFdim,
                                   _arqsFmax,
                                   _arqsFmin,
                                   _arqsMaxMag,
                                   _arqsMinMag,
                                   _arqsCopySign,
                                   _arqsRemainder,
                                   _arqsFmod};
constexpr Entries<double> doubles = {{_arqdDiv, _arqdDiv_50, _arqdDiv_26},
                                     _arqdNextAfter,
                                     _arqdFdim,
                                     _arqdFmax,
                                     _arqdFmin,
                                     _arqdMaxMag,
                                     _arqdMinMag,
                                     _arqdCopySign,
                                     _arqdRemainder,
                                     _arqdFmod};

// Rows give x, y, the expected result and, where one is expected, a status. Values are written in
// terms of T's limits, so that one table serves both types.
template <class T>
void expectSpecialValues(const Entries<T>& f) {
  using Limits = std::numeric_limits<T>;
  const T infinity = Limits::infinity(), nan = Limits::quiet_NaN(), tiny = Limits::denorm_min(),
          least = Limits::min(), most = Limits::max();
  // The last three rows catch a division by way of the reciprocal: 1 / (4 * tiny) overflows, and 1
  // / most is subnormal and short of digits, yet the quotients 0.25 and 1 are exact.
  expectListed<T>("Div", {f.div[0], f.div[1], f.div[2]},
                  {{1, 0, infinity, singularity},
                   {1, -T{0}, -infinity, singularity},
                   {0, 0, nan, singularity},
                   {nan, 0, nan, singularity},
                   {infinity, 0, infinity, singularity},
                   {1, -infinity, -T{0}},
                   {1, nan, nan},
                   {tiny, 4 * tiny, T{0.25}},
                   {most / 2, most / 2, 1},
                   {most, most, 1}});
  // Equal arguments give the second, which is how 0 and -0 turn into each other. A step with a
  // subnormal or zero result reports underflow, even from the normal number least; the step from
  // least - tiny up to least ends on a normal number and reports nothing.
  expectListed<T>("NextAfter", {f.nextAfter},
                  {{0, -T{0}, -T{0}},
                   {-T{0}, 0, 0},
                   {0, 1, tiny, underflow},
                   {-T{0}, -5, -tiny, underflow},
                   {tiny, 0, 0, underflow},
                   {-tiny, 1, -T{0}, underflow},
                   {least, 0, least - tiny, underflow},
                   {least - tiny, 1, least},
                   {most, infinity, infinity, overflow},
                   {-most, -infinity, -infinity, overflow},
                   {infinity, 0, most},
                   {infinity, infinity, infinity},
                   {nan, 1, nan},
                   {1, nan, nan}});
  // Two infinities give 0, although their difference would be NaN: the first is not larger, so
  // nothing is subtracted.
  expectListed<T>("Fdim", {f.fdim},
                  {{-T{0}, 0, 0},
                   {infinity, infinity, 0},
                   {infinity, 1, infinity},
                   {most, -most, infinity},
                   {nan, 1, nan},
                   {1, nan, nan}});
  // Of two zeros the second; a NaN counts as missing.
  for (const auto extremum : {f.fmax, f.fmin})
    expectListed<T>(
        "Fmax, Fmin", {extremum},
        {{0, -T{0}, -T{0}}, {-T{0}, 0, 0}, {nan, 2, 2}, {-infinity, nan, -infinity}, {nan, nan, nan}});
  // Of two zeros the first
  for (const auto extremum : {f.maxMag, f.minMag})
    expectListed<T>("MaxMag, MinMag", {extremum},
                    {{0, -T{0}, 0}, {-T{0}, 0, -T{0}}, {nan, -7, -7}, {2, nan, 2}});
  // Equal magnitudes are decided by value: of -3 and 3 the larger is 3 here, and the smaller is -3
  // in the next table.
  expectListed<T>("MaxMag", {f.maxMag},
                  {{-3, 3, 3}, {3, -3, 3}, {-3, 2, -3}, {infinity, -infinity, infinity}});
  expectListed<T>("MinMag", {f.minMag},
                  {{-3, 3, -3}, {3, -3, -3}, {-3, 2, 2}, {infinity, -infinity, -infinity}});

  // Quotients of 2.5 and 3.5 go to the even neighbour; a rest of zero has the sign of the dividend.
  expectListed<T>("Remainder", {f.remainder},
                  {{5, 2, 1},
                   {7, 2, -1},
                   {-4, 2, -T{0}},
                   {3, infinity, 3},
                   {3 * least / 2, least, -least / 2},
                   {1, 0, nan, outsideDomain},
                   {infinity, -T{0}, nan, outsideDomain},
                   {infinity, 2, nan},
                   {nan, 0, nan},
                   {1, nan, nan}});
  // The quotient is cut, so -5 by 3 leaves -2 and the divisor's sign has no effect. The statuses
  // differ from those of Remainder: 1 by 0 is a singularity here and outside the domain there, and
  // infinity by 2 has a status only here. A NaN dividend over 0 has none in either.
  expectListed<T>("Fmod", {f.fmod},
                  {{-5, 3, -2},
                   {5, -3, 2},
                   {-6, 3, -T{0}},
                   {3, -infinity, 3},
                   {-tiny, least, -tiny},
                   {1, 0, nan, singularity},
                   {infinity, 2, nan, singularity},
                   {-infinity, most / 2, nan, singularity},
                   {nan, 0, nan},
                   {1, nan, nan}});
}
TEST(TwoArguments, SpecialValuesFloat) { expectSpecialValues(floats); }
TEST(TwoArguments, SpecialValuesDouble) { expectSpecialValues(doubles); }

// A neighbour is found without arithmetic, but leaves the flags that arithmetic would.
TEST(TwoArguments, NextAfterFlags) {
  // Flags are sticky, so they are cleared just before the call. The whole set is compared below,
  // and a stray flag fails as well as a lacking one.
  const auto flags = [](float x, float y) {
    float r;
    std::feclearexcept(FE_ALL_EXCEPT);
    _arqsNextAfter(1, &x, &y, &r);
    return std::fetestexcept(FE_ALL_EXCEPT);
  };
  EXPECT_EQ(flags(1, 2), 0);
  EXPECT_EQ(flags(std::numeric_limits<float>::max(), INFINITY), FE_OVERFLOW | FE_INEXACT);
  // The result is 2^-149, the least subnormal float.
  EXPECT_EQ(flags(0, 1), FE_UNDERFLOW | FE_INEXACT);
}

// Which NaN survives, and that it becomes quiet. CopySign leaves all bits but the sign alone.
template <class T>
void expectSurvivor(const Entries<T>& f) {
  // The quiet bit is the highest stored bit of the fraction: bit 22 for float with its 24 digits,
  // bit 51 for double with 53.
  const Bits<T> quiet = Bits<T>{1} << (std::numeric_limits<T>::digits - 2),
                infinity = bits(std::numeric_limits<T>::infinity());
  // Signalling NaNs, as their quiet bit is clear; the lowest bits, 1 or 2, tell afterwards which
  // one came through.
  const T first = std::bit_cast<T>(infinity | 1), second = std::bit_cast<T>(infinity | 2);
  // The result is returned as bits, since comparing NaNs as numbers would always fail.
  const auto result = [&](Function2<T> function, const T& x, const T& y) {
    T r;
    function(1, &x, &y, &r);
    return bits(r);
  };
  // In float, 0x7F800001 becomes 0x7FC00001: the first NaN with its payload kept. The functions in
  // the loop below keep the second, 0x7FC00002.
  EXPECT_EQ(result(f.nextAfter, first, second), bits(first) | quiet);
  for (const auto function : {f.fdim, f.fmax, f.fmin, f.maxMag, f.minMag})
    EXPECT_EQ(result(function, first, second), bits(second) | quiet);
  // In float this is 0xFF800001, a NaN that still signals.
  EXPECT_EQ(result(f.copySign, first, T{-1}), bits(first) | bits(-T{0}));
}
TEST(TwoArguments, SurvivingNaN) {
  expectSurvivor(floats);
  expectSurvivor(doubles);
}

TEST(TwoArguments, FlushToZero) {
  // The mode outlasts this call. It is switched off at the end because the tables of special
  // values expect subnormal results.
  _arqSetMode(FTZDAZ_ON);
  // The least normal float is about 1.2e-38, so 1e-40 is subnormal and counts as zero in this
  // mode.
  const float tiny = 1e-40f, infinity = INFINITY;
  // The first row has a subnormal argument. The second has normal ones, but their sum -2^-127 is
  // subnormal and becomes a zero that keeps its sign.
  expectListed<float>("Add", {_arqsAdd}, {{tiny, 0, 0}, {0x1p-126f, -0x1.8p-126f, -0.0f}});
  expectListed<float>("Mul", {_arqsMul}, {{0x1p-100f, -0x1p-40f, -0.0f}});
  expectListed<float>("Div", {_arqsDiv, _arqsDiv_21, _arqsDiv_11}, {{1, tiny, infinity, singularity}});
  expectListed<double>("Div", {_arqdDiv}, {{1, 1e-310, INFINITY, singularity}});
  // With tiny read as zero both rows have equal arguments, and the second argument is expected
  // back, even where that is tiny itself.
  expectListed<float>("NextAfter", {_arqsNextAfter}, {{tiny, 0, 0}, {0, tiny, tiny}});
  const float zero = 0, below = -1;
  float next;
  _arqsNextAfter(1, &zero, &below, &next);  // with no callback, whose context would flush the result
  EXPECT_TRUE(same(next, -0.0f)) << next;
  // Only the sign bit changes, so a subnormal passes through unflushed.
  expectListed<float>("CopySign", {_arqsCopySign}, {{tiny, -1, -tiny}});
  // Small divisors keep their last digits.
  const double x = 0x1.123456789abcdp-1005, y = 0x1.fedcba9876543p-1011;
  expectListed<double>("Fmod", {_arqdFmod}, {{x, y, std::fmod(x, y)}});
  expectListed<double>("Remainder", {_arqdRemainder}, {{x, y, std::remainder(x, y)}});
  // The same in float: the quotient is again about 34.35, and the last digit of v is worth 2^-139,
  // below 2^-126.
  const float u = 0x1.123456p-110f, v = 0x1.fedcbap-116f;
  expectListed<float>("Fmod", {_arqsFmod}, {{u, v, std::fmod(u, v)}});
  expectListed<float>("Remainder", {_arqsRemainder}, {{u, v, std::remainder(u, v)}});
  _arqSetMode(FTZDAZ_OFF);
}

// A vector backwards, against a single number, into every second place
TEST(TwoArguments, WithIncrements) {
  const double x[] = {1, 2, 3, 4, 5}, y = 10;
  double r[] = {0, 0, 0, 0, 0, 0, 0, 0, 0};
  // The pointer is to the element used first, here the last of the array. The first result is 5 -
  // 10 = -5, and the zeros between the results show that the gaps are left alone.
  _arqdSubI(5, x + 4, -1, &y, 0, r, 2);
  EXPECT_EQ(std::vector<double>(r, r + 9), (std::vector<double>{-5, 0, -6, 0, -7, 0, -8, 0, -9}));
  // With a result increment of 0 each product lands in r[0], and the last one, 5 * 5, must be what
  // stays.
  _arqdMulI(5, x, 1, x, 1, r, 0);
  EXPECT_EQ(r[0], 25);
}

// x[i] - x[0] and the like, in the place of x
TEST(TwoArguments, InPlaceByTheFirstElement) {
  const std::pair<decltype(&_arqdAddI), double> cases[] = {
      {_arqdAddI, 9}, {_arqdSubI, 3}, {_arqdMulI, 18}, {_arqdDivI, 2}};
  for (const auto& [function, expected] : cases)
    for (const int increment : {1, 3}) {
      std::vector<double> x(300, 6);
      x[0] = 3;
      // The first result overwrites x[0], which is also the second operand throughout. For the sum
      // it turns 3 into 6, and a function that read it again would give 12 in place of 9. Element
      // 0 is 3 against itself, so the check starts at 1.
      function(100, x.data(), increment, x.data(), 0, x.data(), increment);
      for (int i = 1; i < 100; ++i) ASSERT_EQ(x[i * increment], expected) << i << " by " << increment;
    }
}

// The float quotient in EP
TEST(TwoArguments, DivisionByEstimate) {
  const auto x = spread(-0x1p60f, 0x1p60f, 200000), y = even(-1000.0f, 1000.0f, 200000);
  std::vector<float> r(x.size());
  // The quotient of the two results is compared with 1, which makes the bound of about 3.8e-4 a
  // relative one for large and small values alike.
  _arqsDiv_11(static_cast<int>(x.size()), x.data(), y.data(), r.data());
  for (std::size_t i = 0; i < x.size(); ++i)
    ASSERT_NEAR(r[i] / (x[i] / y[i]), 1, 0x1.9p-12) << x[i] << " / " << y[i];
}

}  // namespace
