// Products and quotients of complex numbers
#include <cfenv>
#include <cfloat>

#include "tests/support/complex.hpp"

namespace {

int multiplyByConjugate(mpc_ptr r, mpc_srcptr a, mpc_srcptr b, mpc_rnd_t rounding) {
  MpcNumber conjugate;
  mpc_conj(conjugate, b, rounding);
  return mpc_mul(r, a, conjugate, rounding);
}

// Numbers whose products with `a` lose nearly all digits in one part: a or its conjugate, times i or not
template <class C>
std::vector<C> cancelling(const std::vector<C>& a) {
  std::vector<C> b;
  for (std::size_t i = 0; i < a.size(); ++i) {
    const auto [x, y] = a[i];
    const PartOf<C> near = 1 + (i % 16) * std::numeric_limits<PartOf<C>>::epsilon();
    b.push_back(i % 2 == 0 ? C{x * near, y} : C{y, x * near});
  }
  return b;
}

template <class C>
void expectRounded(Function2<C> mul, Function2<C> byConjugate, Function2<C> div, int size, int huge) {
  constexpr double bound = 0.501;
  for (const int exponent : {size, huge}) {
    const auto a = ofSizes<C>(-exponent, exponent, 20000, 1), b = ofSizes<C>(-exponent, exponent, 20000, 2);
    for (const auto& second : {b, cancelling(a)}) {
      EXPECT_TRUE(within(bound, worstParts(mul, a, second, mpc_mul)));
      EXPECT_TRUE(within(bound, worstParts(byConjugate, a, second, multiplyByConjugate)));
      EXPECT_TRUE(within(bound, worstParts(div, a, second, mpc_div)));
    }
  }
}
TEST(ComplexProducts, AreRounded) {
  expectRounded(_arqcMul, _arqcMulByConj, _arqcDiv, 4, 60);
  expectRounded(_arqcMul_21, _arqcMulByConj_21, _arqcDiv_21, 4, 60);
  expectRounded(_arqzMul, _arqzMulByConj, _arqzDiv, 4, 500);
  expectRounded(_arqzMul_50, _arqzMulByConj_50, _arqzDiv_50, 400, 1020);
}
TEST(ComplexProducts, HaveTheDigitsOfTheFastForms) {
  const auto a = ofSizes<zyn_complex8>(-9, 9, 20000, 1), b = ofSizes<zyn_complex8>(-9, 9, 20000, 2);
  EXPECT_TRUE(within(0x1p-12, worstParts(_arqcMul_11, a, b, mpc_mul, relativeError<float>)));
  EXPECT_TRUE(within(0x1p-12, worstParts(_arqcMul_11, a, cancelling(a), mpc_mul, relativeError<float>)));
  const auto c = ofSizes<zyn_complex16>(-99, 99, 20000, 1), d = ofSizes<zyn_complex16>(-99, 99, 20000, 2);
  EXPECT_TRUE(
      within(0x1p-31, worstParts(_arqzMulByConj_26, c, d, multiplyByConjugate, relativeError<double>)));
  EXPECT_TRUE(within(0x1p-31, worstParts(_arqzMul_26, c, cancelling(c), mpc_mul, relativeError<double>)));
}

constexpr double inf = INFINITY, nan = NAN;

// The same in float and in double
template <class C>
void expectEverywhere(const std::string& name, const std::vector<Function2<C>>& accuracies,
                      const std::vector<Listed<zyn_complex16>>& cases) {
  using T = PartOf<C>;
  const auto narrow = [](zyn_complex16 z) { return C{static_cast<T>(z.re), static_cast<T>(z.im)}; };
  std::vector<Listed<C>> list;
  for (const auto& [a, b, result, status] : cases)
    list.push_back({narrow(a), narrow(b), narrow(result), status});
  expectListed(name, accuracies, list);
}

TEST(ComplexProducts, SpecialValues) {
  const std::vector<Listed<zyn_complex16>> cases = {
      {{1, 2}, {3, 4}, {-5, 10}},       {{3, 0}, {5, 0}, {15, 0}},          {{0, 3}, {0, 5}, {-15, 0}},
      {{0, 0}, {-0.0, 0}, {-0.0, 0}},   {{-0.0, 1}, {0, 1}, {-1, 0}},       {{inf, 0}, {1, 1}, {inf, inf}},
      {{inf, nan}, {1, 1}, {inf, inf}}, {{inf, inf}, {inf, 0}, {inf, inf}}, {{1, 1}, {inf, 1}, {inf, inf}},
      {{inf, 0}, {0, 1}, {nan, inf}},   {{0, 0}, {inf, 1}, {nan, nan}},     {{nan, 0}, {1, 1}, {nan, nan}},
      {{0, inf}, {1, nan}, {nan, nan}},
  };
  expectEverywhere<zyn_complex8>("Mul", {_arqcMul, _arqcMul_21, _arqcMul_11}, cases);
  expectEverywhere<zyn_complex16>("Mul", {_arqzMul, _arqzMul_50, _arqzMul_26}, cases);
  const std::vector<Listed<zyn_complex16>> conjugates = {
      {{1, 2}, {3, 4}, {11, 2}}, {{inf, 0}, {1, 1}, {inf, -inf}}, {{2, 0}, {3, 0}, {6, 0}}};
  expectEverywhere<zyn_complex8>("MulByConj", {_arqcMulByConj, _arqcMulByConj_21, _arqcMulByConj_11},
                                 conjugates);
  expectEverywhere<zyn_complex16>("MulByConj", {_arqzMulByConj, _arqzMulByConj_26}, conjugates);
}

TEST(ComplexProducts, Overflow) {
  expectListed<zyn_complex8>("Mul", {_arqcMul, _arqcMul_21},
                             {{{1e30f, 1e30f}, {1e30f, 1e30f}, {0, INFINITY}, 3},
                              {{1e30f, 0}, {1e30f, 0}, {INFINITY, 0}, 3},
                              {{0x1p-70f, 0x1p-70f}, {0x1p-70f, 0x1p-70f}, {0, 0x1p-139f}}});
  expectListed<zyn_complex8>("Mul", {_arqcMul_11},
                             {{{1e30f, 1e30f}, {1e30f, 1e30f}, {0, INFINITY}},
                              {{0x3p62f, 0x1p64f}, {0x1p64f, 0x1p64f}, {-0x1p126f, INFINITY}}});
  expectListed<zyn_complex16>("Mul", {_arqzMul, _arqzMul_50},
                              {{{1e300, 1e300}, {1e300, 1e300}, {0, inf}, 3},
                               {{0x1p600, 1}, {0x1p600, 1}, {inf, 0x1p601}, 3},
                               {{1e300, 0}, {1e300, 0}, {inf, 0}, 3},
                               {{0x1.5555555555555p1022, 1}, {3, 1}, {DBL_MAX, 0x1.5555555555555p1022}},
                               {{0x1p-537, 0x1p-537}, {0x1p-537, 0x1p-537}, {0, 0x1p-1073}},
                               {{0x3p-1074, 0x1p-1074}, {0.5, 0.5}, {0x1p-1074, 0x1p-1073}}});
  expectListed<zyn_complex16>("MulByConj", {_arqzMulByConj}, {{{1e300, 1e300}, {1e300, 1e300}, {inf, 0}, 3}});
  expectListed<zyn_complex8>("Div", {_arqcDiv, _arqcDiv_21},
                             {{{3e38f, 3e38f}, {1e-30f, 1e-30f}, {INFINITY, 0}, 3}});
  expectListed<zyn_complex16>("Div", {_arqzDiv, _arqzDiv_50},
                              {{{1e300, 1e300}, {1e-300, 1e-300}, {inf, 0}, 3},
                               {{1e-310, 1e-310}, {3e-310, 4e-310}, {0.28, -0.04}},
                               {{0, 0x1p-182}, {0x1p280, 0x1p-340}, {0, 0x1p-462}}});
}

// All but halfway between two doubles: rounding anything before the result would give the wrong one.
TEST(ComplexProducts, NextToHalfway) {
  const zyn_complex16 x = {0x1.0000000000001p0, 0x1p-600}, y = {1.5, 0x1p-600};
  expectListed<zyn_complex16>("Mul", {_arqzMul, _arqzMul_50}, {{x, y, {0x1.8000000000001p0, 0x1.4p-599}}});
  constexpr double a = 0x1.633005d8fb999p52, b = 0x1.75677623b2771p52, quotient = 0x1.e705a3cef5cc8p-1;
  expectListed<zyn_complex16>("Div", {_arqzDiv},
                              {{{a, a}, {b, 0}, {quotient, quotient}},
                               {{a, 0}, {0, b}, {0, -quotient}},
                               {{DBL_MAX, 1}, {DBL_MIN, 1}, {5 - 0x1p-50, -DBL_MAX}}});
}

TEST(ComplexProducts, SpecialQuotients) {
  const std::vector<Listed<zyn_complex16>> cases = {
      {{1, 2}, {3, 4}, {0.44, 0.08}},   {{1, 1}, {1, -1}, {0, 1}},        {{1, 0}, {3, 4}, {0.12, -0.16}},
      {{5, 3}, {2, 0}, {2.5, 1.5}},     {{3, 5}, {0, 2}, {2.5, -1.5}},    {{-0.0, 5}, {2, 0}, {0, 2.5}},
      {{0, 0}, {-2, 1}, {0, -0.0}},     {{1, 2}, {0, 0}, {inf, inf}},     {{1, 2}, {-0.0, 0}, {-inf, -inf}},
      {{0, 2}, {0, 0}, {nan, inf}},     {{0, 0}, {0, 0}, {nan, nan}},     {{nan, 1}, {0, 0}, {nan, nan}},
      {{inf, 2}, {3, 4}, {inf, -inf}},  {{inf, nan}, {1, 0}, {inf, nan}}, {{1, 2}, {inf, 4}, {0, 0}},
      {{0, 2}, {inf, -inf}, {-0.0, 0}}, {{-0.0, 0}, {inf, 0}, {0, 0}},    {{0, inf}, {inf, 0}, {nan, nan}},
      {{1, 2}, {nan, 1}, {nan, nan}},
  };
  expectEverywhere<zyn_complex8>("Div", {_arqcDiv, _arqcDiv_21}, cases);
  expectEverywhere<zyn_complex16>("Div", {_arqzDiv, _arqzDiv_50}, cases);
  expectListed<zyn_complex16>("Div", {_arqzDiv}, {{{1.5e308, -1.5e308}, {inf, inf}, {0, -0.0}}});
  // The caller's rounding does not turn the sum 1 - 1 into a negative zero.
  std::fesetround(FE_DOWNWARD);
  expectListed<zyn_complex8>("Div", {_arqcDiv}, {{{1, -1}, {INFINITY, INFINITY}, {0, -0.0f}}});
  std::fesetround(FE_TONEAREST);
}

}  // namespace
