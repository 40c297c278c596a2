#include <cfenv>
#include <cmath>
#include <limits>
#include <string>

#include "tests/support/accuracy.hpp"
#include "zyn_vecmath.h"

namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();
constexpr double quietNaN = std::numeric_limits<double>::quiet_NaN();

template <class T>
using Unit = void (*)(int, const T*, T, T*);
template <class T>
using Strided = void (*)(int, const T*, int, T, T*, int);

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
    std::vector<T> x = even<T>(T(0.01), 50, 3000), r(x.size());
    forms.unit(static_cast<int>(x.size()), x.data(), b, r.data());
    for (std::size_t i = 0; i < x.size(); ++i)
      ASSERT_NEAR(r[i] / std::pow(static_cast<long double>(x[i]), static_cast<long double>(b)), 1, tolerance)
          << x[i] << " to the " << b << ", slot " << forms.slot;
    // Increments change nothing but the places.
    std::vector<T> spaced(3 * x.size(), 7);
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
    T untouched = 7;
    forms.strided(0, x.data(), 1, b, &untouched, 0);
    forms.unit(-1, x.data(), b, &untouched);
    ASSERT_EQ(untouched, 7);
  }
}

std::string reported;
int remember(VectorMathErrorContext* context) {
  reported = context->name;
  return 0;
}

}  // namespace

TEST(Powx, ExactAndOtherExponents) {
  for (const auto& forms : floatForms) expectAccuracy(forms, forms.slot == 2 ? 0x1p-11 : 0x1p-21);
  for (const auto& forms : doubleForms) expectAccuracy(forms, forms.slot == 2 ? 0x1p-26 : 0x1p-50);
}

TEST(Powx, HighAccuracy) {
  const Unit<double> function = _arqdPowx;
  for (const double exponent : {3.0, -0.3, 7.25}) {
    const auto x = spread(1e-30, 1e30, 50000);
    std::vector<double> r(x.size());
    function(static_cast<int>(x.size()), x.data(), exponent, r.data());
    for (std::size_t i = 0; i < x.size(); ++i)
      ASSERT_LE(ulpError(r[i], Real::call(mpfr_pow, Real(x[i]), Real(exponent))), 0.58) << x[i];
  }
}

// Special values and who reports them: this function, or the root that got the call.
TEST(Powx, SpecialValues) {
  const VectorMathErrorCallback before = _arqSetErrorCallBack(remember);
  struct {
    double x, exponent, result;
    int status;
    const char* name;
  } const cases[] = {
      {quietNaN, 0, 1, 0, ""},
      {quietNaN, 3.25, quietNaN, 0, ""},
      {-0.0, 3, -0.0, 0, ""},
      {0, -1, infinity, 2, "Inv"},
      {-4, 0.5, quietNaN, 1, "Sqrt"},
      {-1, 1.5, quietNaN, 1, "Pow3o2"},
      {-2, 2.5, quietNaN, 1, "Powx"},
      {0, -2.5, infinity, 1, "Powx"},
      {-2, 10, 1024, 0, ""},
      {2, 1e9, infinity, 0, ""},
      {2, 1030, infinity, 0, ""},
      {2, -1030, 0x1p-1030, 0, ""},
      {2, -1e9, 0, 0, ""},
      {2, infinity, infinity, 0, ""},
  };
  const auto expect = [&](const auto& forms, auto zero, const char* letter) {
    using T = decltype(zero);
    for (const auto& c : cases) {
      const T x = static_cast<T>(c.x);
      T r = 7;
      reported.clear();
      _arqClearErrStatus();
      forms.unit(1, &x, static_cast<T>(c.exponent), &r);
      EXPECT_TRUE(std::isnan(c.result) ? std::isnan(r) : bits(r) == bits(static_cast<T>(c.result)))
          << letter << c.x << " to the " << c.exponent << ", slot " << forms.slot << " gives " << r;
      EXPECT_EQ(_arqGetErrStatus(), c.status) << letter << c.x << " to the " << c.exponent;
      EXPECT_EQ(reported, c.status ? std::string(letter) + c.name : "") << c.x << " to the " << c.exponent;
    }
  };
  for (const auto& forms : floatForms) expect(forms, 0.0f, "vs");
  for (const auto& forms : doubleForms) expect(forms, 0.0, "vd");

  // Negative integers invert the power, and a power of 0 is reported by the reciprocal; the high-accuracy
  // form takes no such detour.
  for (const auto& forms : doubleForms) {
    double x = 0, r;
    reported.clear();
    forms.unit(1, &x, -2, &r);
    EXPECT_EQ(r, infinity);
    EXPECT_EQ(reported, forms.slot == 1 ? "vdPowx" : "vdInv");
  }
  _arqSetErrorCallBack(before);
}

// The exponent is looked at before exceptions are masked, so that must not raise one.
TEST(Powx, ExponentRaisesNothing) {
  const auto expect = [](const auto& forms, auto one) {
    auto r = one;
    std::feclearexcept(FE_ALL_EXCEPT);
    forms.unit(1, &one, std::numeric_limits<decltype(one)>::quiet_NaN(), &r);
    EXPECT_FALSE(std::fetestexcept(FE_INVALID)) << "slot " << forms.slot;
    EXPECT_EQ(r, 1);
  };
  for (const auto& forms : floatForms) expect(forms, 1.0f);
  for (const auto& forms : doubleForms) expect(forms, 1.0);
}

TEST(Powx, ListedResults) {
  struct {
    float x, exponent;
    std::uint32_t result;
  } const cases[] = {{4, 2.5f, 0x42000000},  {16, 0.25f, 0x40000000},
                     {2, 10, 0x44800000},    {10, 0.75f, 0x40B3ED15},
                     {3, 1.25f, 0x407CAF9D}, {0x1p-126f, 0.75f, 0x1034FE0F},
                     {2, 125, 0x7E000000},   {0x1.fffffcp127f, 0.75f, 0x6F800000}};
  for (const auto& c : cases) {
    float r;
    _arqsPowx_11(1, &c.x, c.exponent, &r);
    EXPECT_EQ(bits(r), c.result) << c.x << " to the " << c.exponent;
  }
  // The nearest float to 1/3 means the cube root, which negative numbers have.
  const float x = -8;
  float r;
  _arqsPowx_11(1, &x, 1 / 3.0f, &r);
  EXPECT_NEAR(r, -2, 0x1p-13);
}
