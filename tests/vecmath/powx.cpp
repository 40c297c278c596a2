/*
 * Tests powers of a whole array to one shared exponent, in float and double, at three levels of
 * accuracy. Two tables pair the contiguous and the strided entry of each level, and three of the
 * tests loop over them. Contiguous results are measured against std::pow or MPFR, then serve as
 * the reference for the strided form. Special values and listed results go through onePower, which
 * reshapes a contiguous entry into a function that reads its exponent through a pointer. The
 * flushing test changes a library mode that outlasts the call and has to be put back.
 */
#include <cfenv>

#include "tests/support/two_arguments.hpp"

namespace {

constexpr float infinity = std::numeric_limits<float>::infinity();
constexpr float quietNaN = std::numeric_limits<float>::quiet_NaN();
template <class T>
using Unit = void (*)(int, const T*, T, T*);
template <class T>
using Strided = void (*)(int, const T*, int, T, T*, int);

// Both entries of one accuracy. The slot labels failures and also picks the tolerance, slot 2
// getting the looser one.
template <class T>
struct Forms {
  Unit<T> unit;
  Strided<T> strided;
  int slot;  // LA, HA, EP
};
const Forms<float> floatForms[] = {
    {_arqsPowx_21, _arqsPowxI_21, 0}, {_arqsPowx, _arqsPowxI, 1}, {_arqsPowx_11, _arqsPowxI_11, 2}};
const Forms<double> doubleForms[] = {
    {_arqdPowx_50, _arqdPowxI_50, 0}, {_arqdPowx, _arqdPowxI, 1}, {_arqdPowx_26, _arqdPowxI_26, 2}};

// The worst relative error of each slot over ordinary bases.
template <class T>
void expectAccuracy(const Forms<T>& forms, double tolerance) {
  // The thirds are divided in T before they are widened, so the cast below gives back exactly T(1)
  // / 3.
  for (const double exponent : {0.0,
                                1.0,
                                2.0,
                                3.0,
                                4.0,
                                5.0,
                                6.0,
                                7.0,
                                8.0,
                                9.0,
                                -1.0,
                                -2.0,
                                -3.0,
                                -4.0,
                                0.5,
                                -0.5,
                                1.5,
                                double(T(1) / 3),
                                double(T(-1) / 3),
                                double(T(2) / 3),
                                2.5,
                                -1.7,
                                10.0,
                                0.01}) {
    const T b = static_cast<T>(exponent);
    // Bases from 0.01 up keep zero and negative numbers out, and the powers within the normal
    // floats: 50 to the 10th is about 1e17, 0.01 to the 10th is 1e-20.
    std::vector<T> x = even<T>(T(0.01), 50, 3000), r(x.size());
    forms.unit(static_cast<int>(x.size()), x.data(), b, r.data());
    for (std::size_t i = 0; i < x.size(); ++i)
      ASSERT_NEAR(r[i] / std::pow(static_cast<long double>(x[i]), static_cast<long double>(b)), 1, tolerance)
          << x[i] << " to the " << b << ", slot " << forms.slot;
    // Increments change nothing but the places.
    std::vector<T> spaced(3 * x.size(), 7);
    // A negative increment walks down from the pointer it is given, so the call passes the last
    // base. Results land at 0, 3, 6 and so on in reverse order, and the places between keep their
    // 7.
    forms.strided(static_cast<int>(x.size()), &x.back(), -1, b, spaced.data(), 3);
    for (std::size_t i = 0; i < x.size(); ++i) ASSERT_EQ(spaced[3 * i], r[x.size() - 1 - i]) << b;
    ASSERT_EQ(spaced[1], 7);
    forms.strided(static_cast<int>(x.size()), x.data(), 1, b, spaced.data(), 1);
    spaced.resize(x.size());
    ASSERT_EQ(spaced, r) << b;
    // All results in one place: the last one stays, however many there are.
    for (const int n : {1, 2, 5, 100}) {
      T one = 7;
      forms.strided(n, x.data(), 1, b, &one, 0);
      ASSERT_EQ(one, r[n - 1]) << "result increment 0, " << n << " elements to the " << b;
    }
    // Counts of 0 and -1 write nothing.
    T untouched = 7;
    forms.strided(0, x.data(), 1, b, &untouched, 0);
    forms.unit(-1, x.data(), b, &untouched);
    ASSERT_EQ(untouched, 7);
  }
}

// With an exponent for each element, as listed results have it
template <auto function, class T>
void onePower(int, const T* a, const T* b, T* r) {
  function(1, a, *b, r);
}

}  // namespace

TEST(Powx, ExactAndOtherExponents) {
  // LA and HA share a bound here, four times the spacing of floats at 1.
  for (const auto& forms : floatForms) expectAccuracy(forms, forms.slot == 2 ? 0x1p-11 : 0x1p-21);
  for (const auto& forms : doubleForms) expectAccuracy(forms, forms.slot == 2 ? 0x1p-26 : 0x1p-50);
}

TEST(Powx, HighAccuracy) {
  const Unit<double> function = _arqdPowx;
  for (const double exponent : {3.0, -0.3, 7.25}) {
    // The largest power, 1e30 to the 7.25, is about 1e217 and still fits. The reference takes the
    // exponent as the double it is, so the rounding of -0.3 does not count as an error.
    const auto x = spread(1e-30, 1e30, 50000);
    std::vector<double> r(x.size());
    function(static_cast<int>(x.size()), x.data(), exponent, r.data());
    for (std::size_t i = 0; i < x.size(); ++i)
      ASSERT_LE(ulpError(r[i], Real::call(mpfr_pow, Real(x[i]), Real(exponent))), 0.58) << x[i];
  }
}

// Special values and who reports them: this function, or the root that got the call. Negative integers invert
// the power, and a power of 0 is reported by the reciprocal; HA takes no such detour.
template <class T>
void expectSpecialValues(Function2<T> la, Function2<T> ha, Function2<T> ep) {
  const std::vector<Function2<T>> all = {la, ha, ep};
  // One table serves both types: 2 to the -1030 is a subnormal double, and the same constant cast
  // to float is 0.
  expectListed<T>("Powx", all,
                  {{quietNaN, 0, 1},
                   {quietNaN, 3.25, quietNaN},
                   {-T{0}, 3, -T{0}},
                   {-2, 2.5, quietNaN, outsideDomain},
                   {0, -2.5, infinity, outsideDomain},
                   {-2, 10, 1024},
                   {2, 1e9, infinity},
                   {2, 1030, infinity},
                   {2, -1030, static_cast<T>(0x1p-1030)},
                   {2, -1e9, 0},
                   {2, infinity, infinity}});
  // Exponents of -1, 0.5 and 1.5 are handed on in every slot, so the report carries the name of
  // the other function.
  expectListed<T>("Inv", all, {{0, -1, infinity, singularity}});
  expectListed<T>("Sqrt", all, {{-4, 0.5, quietNaN, outsideDomain}});
  expectListed<T>("Pow3o2", all, {{-1, 1.5, quietNaN, outsideDomain}});
  expectListed<T>("Inv", {la, ep}, {{0, -2, infinity, singularity}});
  expectListed<T>("Powx", {ha}, {{0, -2, infinity, outsideDomain}});
}
TEST(Powx, SpecialValues) {
  expectSpecialValues<float>(onePower<_arqsPowx_21>, onePower<_arqsPowx>, onePower<_arqsPowx_11>);
  expectSpecialValues<double>(onePower<_arqdPowx_50>, onePower<_arqdPowx>, onePower<_arqdPowx_26>);
}

// The exponent is looked at before exceptions are masked, so that must not raise one.
TEST(Powx, ExponentRaisesNothing) {
  const auto expect = [](const auto& forms, auto one) {
    auto r = one;
    std::feclearexcept(FE_ALL_EXCEPT);
    // An ordered comparison such as < raises FE_INVALID for a quiet NaN, while == does not.
    forms.unit(1, &one, std::numeric_limits<decltype(one)>::quiet_NaN(), &r);
    EXPECT_FALSE(std::fetestexcept(FE_INVALID)) << "slot " << forms.slot;
    EXPECT_EQ(r, 1);
  };
  for (const auto& forms : floatForms) expect(forms, 1.0f);
  for (const auto& forms : doubleForms) expect(forms, 1.0);
}

// Where subnormal numbers count as zeros, small results must not lose the terms that are added to them.
TEST(Powx, SmallResultsWithFlushing) {
  // Computed before the mode changes. The result, about 3e-306, is normal, but a correction 2^-53
  // times as large is about 3.5e-322 and subnormal.
  const double x = 1.37e-139, expected = std::pow(x, 2.2);
  _arqSetMode(FTZDAZ_ON);
  for (const auto& forms : doubleForms) {
    double r;
    forms.unit(1, &x, 2.2, &r);
    // EXPECT rather than ASSERT, because leaving early would skip the call that turns the mode off
    // again.
    EXPECT_NEAR(r / expected, 1, forms.slot == 2 ? 0x1p-26 : 0x1p-51) << "slot " << forms.slot;
  }
  _arqSetMode(FTZDAZ_OFF);
}

TEST(Powx, ListedResults) {
  expectListed<float>("Powx", {onePower<_arqsPowx_11>},
                      {{4, 2.5f, 32},
                       {16, 0.25f, 2},
                       {2, 10, 1024},
                       {10, 0.75f, 0x1.67DA2Ap2f},
                       {3, 1.25f, 0x1.F95F3Ap1f},
                       {0x1p-126f, 0.75f, 0x1.69FC1Ep-95f},
                       {2, 125, 0x1p125f},
                       {0x1.fffffcp127f, 0.75f, 0x1p96f}});
  // The nearest float to 1/3 means the cube root, which negative numbers have.
  const float x = -8;
  float r;
  _arqsPowx_11(1, &x, 1 / 3.0f, &r);
  EXPECT_NEAR(r, -2, 0x1p-13);
}
