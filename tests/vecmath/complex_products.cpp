// Products and quotients of complex numbers
#include <cfenv>
#include <cfloat>
#include <functional>

#include "tests/support/complex.hpp"

namespace {

// Checks complex products, products with a conjugate and quotients, in single and double
// precision, against results computed with MPC and MPFR and against listed special cases.
// Generated operands go through a vector function and a multiprecision reference, and the worst
// error of the parts is held to a bound. Lists pin down infinities, NaNs, signed zeros, overflow
// and subnormal numbers. For the double forms without a suffix, a stricter test asks for equality
// with an exact quotient rounded once. This helper supplies the reference for products with a
// conjugate, in the signature that the other references, mpc_mul and mpc_div, have.
int multiplyByConjugate(mpc_ptr r, mpc_srcptr a, mpc_srcptr b, mpc_rnd_t rounding) {
  MpcNumber conjugate;
  mpc_conj(conjugate, b, rounding);
  return mpc_mul(r, a, conjugate, rounding);
}

// Numbers whose products with `a` lose nearly all digits in one part: a or its conjugate, times i or not
template <class C>
std::vector<C> cancelling(const std::vector<C>& a) {
  // Odd places cancel in the real part of the plain product, even ones in the imaginary part of
  // the product with the conjugate and of the quotient. With i = 1 and a = {1, 4}, b is {4, 1 +
  // epsilon}, and the real part is 4 - 4(1 + epsilon) = -4 epsilon.
  std::vector<C> b;
  for (std::size_t i = 0; i < a.size(); ++i) {
    const auto [x, y] = a[i];
    // The factor runs from 1 to 1 + 15 epsilon. It is exactly 1 when i is a multiple of 16, so
    // there the cancellation is complete.
    const PartOf<C> near = 1 + (i % 16) * std::numeric_limits<PartOf<C>>::epsilon();
    b.push_back(i % 2 == 0 ? C{x * near, y} : C{y, x * near});
  }
  return b;
}

template <class C>
void expectRounded(Function2<C> mul, Function2<C> byConjugate, Function2<C> div, int size, int huge) {
  // Rounding to nearest errs by at most 0.5 units in the last place, so 0.501 leaves almost no
  // room for an earlier rounding.
  constexpr double bound = 0.501;
  for (const int exponent : {size, huge}) {
    const auto a = ofSizes<C>(-exponent, exponent, 20000, 1), b = ofSizes<C>(-exponent, exponent, 20000, 2);
    // The same a meets unrelated operands first and then operands built from it, since random
    // pairs rarely cancel.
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
// These forms are held to relative errors instead: 2^-12, about 2.4e-4, in float and 2^-31, about
// 4.7e-10, in double. Passing relativeError replaces the default measure of worstParts.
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
  // The casts keep infinities, NaNs and signs of zeros, and round values such as 0.44 to the
  // nearest float. Cases given here must therefore fit the range of float.
  const auto narrow = [](zyn_complex16 z) { return C{static_cast<T>(z.re), static_cast<T>(z.im)}; };
  std::vector<Listed<C>> list;
  for (const auto& [a, b, result, status] : cases)
    list.push_back({narrow(a), narrow(b), narrow(result), status});
  expectListed(name, accuracies, list);
}

TEST(ComplexProducts, SpecialValues) {
  // Plain arithmetic makes both parts of {inf, nan} times {1, 1} NaN, but infinities are expected.
  // {inf, 0} times {0, 1} keeps its NaN from inf * 0 because the other part is infinite already,
  // and {0, 0} times {inf, 1} stays NaN altogether.
  const std::vector<Listed<zyn_complex16>> cases = {
      {{1, 2}, {3, 4}, {-5, 10}},       {{3, 0}, {5, 0}, {15, 0}},          {{0, 3}, {0, 5}, {-15, 0}},
      {{0, 0}, {-0.0, 0}, {-0.0, 0}},   {{-0.0, 1}, {0, 1}, {-1, 0}},       {{inf, 0}, {1, 1}, {inf, inf}},
      {{inf, nan}, {1, 1}, {inf, inf}}, {{inf, inf}, {inf, 0}, {inf, inf}}, {{1, 1}, {inf, 1}, {inf, inf}},
      {{inf, 0}, {0, 1}, {nan, inf}},   {{0, 0}, {inf, 1}, {nan, nan}},     {{nan, 0}, {1, 1}, {nan, nan}},
      {{0, inf}, {1, nan}, {nan, nan}},
  };
  expectEverywhere<zyn_complex8>("Mul", {_arqcMul, _arqcMul_21, _arqcMul_11}, cases);
  expectEverywhere<zyn_complex16>("Mul", {_arqzMul, _arqzMul_50, _arqzMul_26}, cases);
  // Here the second operand is conjugated: (1 + 2i)(3 - 4i) = 11 + 2i.
  const std::vector<Listed<zyn_complex16>> conjugates = {
      {{1, 2}, {3, 4}, {11, 2}}, {{inf, 0}, {1, 1}, {inf, -inf}}, {{2, 0}, {3, 0}, {6, 0}}};
  expectEverywhere<zyn_complex8>("MulByConj", {_arqcMulByConj, _arqcMulByConj_21, _arqcMulByConj_11},
                                 conjugates);
  expectEverywhere<zyn_complex16>("MulByConj", {_arqzMulByConj, _arqzMulByConj_26}, conjugates);
}

// A vector times its own conjugate takes a way of its own in the fast forms, and gives the same numbers.
template <class C>
void expectOwnConjugate(Function2<C> function, int most) {
  // Besides ordinary sizes come 24 pairs of zeros, infinities, NaNs and 1e30, whose square
  // overflows in float but not in double.
  std::vector<C> z = ofSizes<C>(-most, most, 2000);
  for (const double x : {0., -0., 1e30, inf, -inf, nan})
    for (const double y : {0., 1., inf, nan}) z.push_back({PartOf<C>(x), PartOf<C>(y)});
  // The copy has equal values at another address, so the second call sees two different vectors
  // and cannot be taken for a vector times its own conjugate.
  const std::vector<C> copy = z;
  std::vector<C> own = z, other = z;
  const int n = static_cast<int>(z.size());
  function(n, z.data(), z.data(), own.data());
  function(n, z.data(), copy.data(), other.data());
  for (int i = 0; i < n; ++i)
    ASSERT_TRUE(same(own[i], other[i])) << z[i] << ": " << own[i] << ", " << other[i];
}
TEST(ComplexProducts, OwnConjugate) {
  expectOwnConjugate(_arqcMulByConj_11, 70);
  expectOwnConjugate(_arqzMulByConj_26, 600);
}

TEST(ComplexProducts, Overflow) {
  // Squaring 1e30 + 1e30i leaves 1e60 - 1e60 = 0 in the real part, which must not become inf -
  // inf, while the imaginary part does overflow. The squares of 2^-70 add up to the subnormal
  // number 2^-139.
  expectListed<zyn_complex8>("Mul", {_arqcMul, _arqcMul_21},
                             {{{1e30f, 1e30f}, {1e30f, 1e30f}, {0, INFINITY}, 3},
                              {{1e30f, 0}, {1e30f, 0}, {INFINITY, 0}, 3},
                              {{0x1p-70f, 0x1p-70f}, {0x1p-70f, 0x1p-70f}, {0, 0x1p-139f}}});
  // In the second case the real part is 3 * 2^126 - 2^128 = -2^126. It is finite although 2^128 is
  // already too large for a float.
  expectListed<zyn_complex8>("Mul", {_arqcMul_11},
                             {{{1e30f, 1e30f}, {1e30f, 1e30f}, {0, INFINITY}},
                              {{0x3p62f, 0x1p64f}, {0x1p64f, 0x1p64f}, {-0x1p126f, INFINITY}}});
  // Three times 0x1.5555555555555p1022 lies halfway between DBL_MAX and 2^1024 and would round to
  // infinity; subtracting the product 1 * 1 first brings it down to DBL_MAX. In the last case the
  // products are 1.5 and 0.5 times 2^-1074, so rounding them before the subtraction would spoil
  // the difference, 2^-1074.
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
  // The squares of these divisors leave the range of double even where the quotient is ordinary:
  // (1 + i) / (3 + 4i) is 0.28 - 0.04i at the scale 1e-310 too. In the third case the real part,
  // about 2^-1082, is too small for a subnormal number and becomes zero.
  expectListed<zyn_complex16>("Div", {_arqzDiv, _arqzDiv_50},
                              {{{1e300, 1e300}, {1e-300, 1e-300}, {inf, 0}, 3},
                               {{1e-310, 1e-310}, {3e-310, 4e-310}, {0.28, -0.04}},
                               {{0, 0x1p-182}, {0x1p280, 0x1p-340}, {0, 0x1p-462}},
                               {{-0.0, -0.0}, {0x1p1000, 1}, {-0.0, 0}}});
}

// (a b + c d) / (x^2 + y^2), rounded once
class Quotient {
 public:
  Quotient() {
    for (const mpfr_ptr v : {a_, b_, c_, d_}) mpfr_init2(v, 53);
    // Bits of a product of two doubles lie between 2^2047 and 2^-2148, about 4200 places, and a
    // sum of two products needs one more.
    for (const mpfr_ptr v : {dividend_, divisor_})
      mpfr_init2(v, 4400);  // enough for all digits of any doubles
    mpfr_init2(r_, 120);
  }
  // The object owns the digits of its seven numbers. A copy would share them and clear them twice,
  // so pass it by reference.
  ~Quotient() {
    for (const mpfr_ptr v : {a_, b_, c_, d_, dividend_, divisor_, r_}) mpfr_clear(v);
  }
  double operator()(double a, double b, double c, double d, double x, double y) {
    sum(dividend_, a, b, c, d);
    sum(divisor_, x, x, y, y);
    // An earlier inexact call leaves r_ with 121 digits, so the precision is set again before each
    // division.
    mpfr_set_prec(r_, 120);
    if (mpfr_div(r_, dividend_, divisor_, MPFR_RNDZ) !=
        0) {  // one digit more stands for all that are missing
      // Widening appends a zero digit, and the step away from zero turns it into a one. A quotient
      // just above a halfway point, cut to 120 digits, would look like an exact tie; the extra one
      // keeps it above, and the conversion to double then rounds the right way.
      mpfr_prec_round(r_, 121, MPFR_RNDZ);
      mpfr_signbit(r_) ? mpfr_nextbelow(r_) : mpfr_nextabove(r_);
    }
    return mpfr_get_d(r_, MPFR_RNDN);
  }

 private:
  void sum(mpfr_ptr r, double a, double b, double c, double d) {
    mpfr_set_d(a_, a, MPFR_RNDN), mpfr_set_d(b_, b, MPFR_RNDN);
    mpfr_set_d(c_, c, MPFR_RNDN), mpfr_set_d(d_, d, MPFR_RNDN);
    // A result of 0 from mpfr_fmma means that a b + c d was stored exactly, which the single
    // rounding relies on.
    EXPECT_EQ(mpfr_fmma(r, a_, b_, c_, d_, MPFR_RNDN), 0);
  }
  mpfr_t a_, b_, c_, d_, dividend_, divisor_, r_;
};

// Products and quotients of doubles are the nearest doubles to the exact ones, whatever the sizes of the
// parts and however close to halfway between two doubles.
TEST(ComplexProducts, AreTheNearestDoubles) {
  using Z = zyn_complex16;
  // The fixed seed makes each run draw the same operands, so a failure can be repeated.
  std::mt19937_64 random(1);
  const auto integer = [&](int low, int high) { return low + static_cast<int>(random() % (high - low + 1)); };
  // Gives an odd integer below 2^digits. Up to 53 digits it converts to double exactly.
  const auto odd = [&](int digits) { return static_cast<double>(random() >> (64 - digits) | 1); };
  // The magnitude lies from 2^exponent up to 2^(exponent + 1), with 52 random digits; below
  // 2^-1022 the product is rounded to a subnormal number.
  const auto sized = [&](int exponent) {
    return std::ldexp(random() % 2 == 0 ? 1 : -1, exponent) * (1 + (random() >> 12) * 0x1p-52);
  };
  const auto any = [&] { return sized(integer(-1074, 1023)); };
  const auto alike = [&] {  // parts of about the same size, whatever that is
    const int exponent = integer(-1070, 1020);
    return Z{sized(exponent + integer(-3, 3)), sized(exponent + integer(-3, 3))};
  };
  using Both = std::pair<Z, Z>;
  const struct {
    const char* name;
    std::function<Both()> make;
  } kinds[] = {
      {"any sizes",
       [&] {
         return Both{{any(), any()}, {any(), any()}};
       }},
      {"parts of one size",
       [&] {
         return Both{alike(), alike()};
       }},
      {"a product halfway, and one that decides",
       [&] {
         // An odd integer times 1.5 or 1.25 can end halfway between two doubles, and the tiny
         // product of the imaginary parts then decides. The share cancels in that product, which
         // stays below 2^106 * 2^-120 = 2^-14, but shifts the two terms of the imaginary part
         // against each other.
         const int share = integer(-20, 20);
         return Both{{odd(53), std::ldexp(odd(53), -integer(60, 400) + share)},
                     {random() % 2 == 0 ? 1.5 : 1.25, std::ldexp(odd(53), -integer(60, 400) - share)}};
       }},
      {"a quotient halfway, or not quite",
       [&] {  // q of 54 digits times small integers b
         // Both q and p are odd and lie from 2^53 to 2^54, where doubles are 2 apart, so each is a
         // halfway point. The dividend is (q + pi)(re + im i), hence dividing by b gives them
         // back, unless converting the dividend to double rounds it.
         const std::int64_t q = 1ll << 53 | random() >> 11 | 1, p = 1ll << 53 | random() >> 11 | 1;
         const int re = integer(1, 3), im = integer(0, 3);
         Both r = {{static_cast<double>(q * re - p * im), static_cast<double>(q * im + p * re)},
                   {1. * re, 1. * im}};
         // The target is 0 or 9, and re is 1 to 3, so this is one step down or up.
         if (random() % 2 == 0) r.second.re = std::nextafter(r.second.re, random() % 2 * 9);
         if (im == 0 && random() % 2 == 0) r.second.im = sized(integer(-600, -55));
         return r;
       }},
      {"a quotient halfway between two subnormal numbers",
       [&] {
         // The real quotient is an odd number times 2^-1075, half the smallest subnormal number.
         // The optional small imaginary parts tip it to one side.
         const int power = integer(60, 900);
         return Both{
             {std::ldexp(odd(integer(2, 50)), power - 1075), random() % 2 == 0 ? 0 : sized(power - 1100)},
             {std::ldexp(1, power), random() % 2 == 0 ? 0 : sized(power - integer(30, 200))}};
       }},
      {"a part of a quotient next to the smallest normal number",
       [&] {
         // With a real dividend x, the imaginary part is about -x * small part / large part^2. The
         // exponents cancel to between -1021 and -1015, close to the smallest normal exponent,
         // -1022.
         const int large = integer(340, 440), small = integer(-440, -340);
         return Both{{sized(integer(-1021, -1015) + 2 * large - small), 0}, {sized(large), sized(small)}};
       }},
      {"a quotient that is all but the smallest normal number",
       [&] {
         // Scales a part of b by 2^-1022 after moving it by up to four times 2^-53 of itself, so a
         // / b has a real part at or next to 2^-1022.
         const auto smallest = [&](double x) { return (x + integer(-4, 4) * x * 0x1p-53) * 0x1p-1022; };
         const Z b = {sized(integer(500, 503)), sized(integer(500, 503))};
         return Both{{smallest(b.re), smallest(b.im)}, b};
       }},
  };
  Quotient quotient;
  for (const auto& [name, make] : kinds) {
    SCOPED_TRACE(name);
    std::vector<Z> a, b;
    for (int i = 0; i < 20000 / sweepDivisor; ++i) {
      const auto [x, y] = make();
      a.push_back(x), b.push_back(y);
      // Swapping the parts of both operands only changes signs in the exact results, for example x
      // u - y v becomes y v - x u, so hard cases stay hard but reach the other operand positions.
      if (i % 2 == 0) a.back() = {x.im, x.re}, b.back() = {y.im, y.re};
    }
    const int n = static_cast<int>(a.size());
    std::vector<Z> product(n), conjugate(n), ratio(n);
    _arqzMul(n, a.data(), b.data(), product.data());
    _arqzMulByConj(n, a.data(), b.data(), conjugate.data());
    _arqzDiv(n, a.data(), b.data(), ratio.data());
    for (int i = 0; i < n; ++i) {
      const auto [x, y] = a[i];
      const auto [u, v] = b[i];
      const auto expect = [&](const char* what, Z r, double re, double im) {
        // Equality ignores the sign of a zero. ASSERT_TRUE leaves only this lambda, which is why
        // the loop asks for HasFatalFailure afterwards.
        ASSERT_TRUE(r.re == re && r.im == im)
            << what << " of " << a[i] << " and " << b[i] << " is " << r << ", not " << Z{re, im};
      };
      // Products use the divisor 1^2 + 0^2 = 1; the quotient below passes u and v instead.
      expect("product", product[i], quotient(x, u, -y, v, 1, 0), quotient(x, v, y, u, 1, 0));
      expect("product with the conjugate", conjugate[i], quotient(x, u, y, v, 1, 0),
             quotient(y, u, -x, v, 1, 0));
      expect("quotient", ratio[i], quotient(x, u, y, v, u, v), quotient(y, u, -x, v, u, v));
      if (HasFatalFailure()) return;
    }
  }
}

// All but halfway between two doubles: rounding anything before the result would give the wrong one.
TEST(ComplexProducts, NextToHalfway) {
  // The real part is 1.5 + 1.5 * 2^-52 - 2^-1200. Without the last term it is a tie that goes to
  // the even neighbour, 0x1.8000000000002p0.
  const zyn_complex16 x = {0x1.0000000000001p0, 0x1p-600}, y = {1.5, 0x1p-600};
  expectListed<zyn_complex16>("Mul", {_arqzMul, _arqzMul_50}, {{x, y, {0x1.8000000000001p0, 0x1.4p-599}}});
  constexpr double a = 0x1.633005d8fb999p52, b = 0x1.75677623b2771p52, quotient = 0x1.e705a3cef5cc8p-1;
  // In the last case the real part is a shade below 5 - 2^-51, halfway between 5 - 2^-50 and 5.
  // Only the 2^-2044 in the divisor keeps it from rounding to 5.
  expectListed<zyn_complex16>("Div", {_arqzDiv},
                              {{{a, a}, {b, 0}, {quotient, quotient}},
                               {{a, 0}, {0, b}, {0, -quotient}},
                               {{DBL_MAX, 1}, {DBL_MIN, 1}, {5 - 0x1p-50, -DBL_MAX}}});
}

// Some of their digits are subnormal numbers until they are added to the others.
TEST(ComplexProducts, TinyQuotientsWhileSubnormalNumbersAreZeros) {
  // The imaginary result is normal, but its last digit is worth 2^-1054, so corrections to it lie
  // below 2^-1022 and would be flushed to zero in this mode unless scaled.
  _arqSetMode(FTZDAZ_ON);
  expectListed<zyn_complex16>("Div", {_arqzDiv, _arqzDiv_50},
                              {{{0, -0x1.715406193508fp165},
                                {-0x1.d740f25149602p-370, 0x1.e913361a98b27p398},
                                {-0x1.82a3e0c1b30dbp-234, 0x1.748d297cf538fp-1002}}});
  _arqSetMode(FTZDAZ_OFF);
}

TEST(ComplexProducts, SpecialQuotients) {
  // A zero divisor divides each part by its real zero, sign included: {1, 2} / {-0.0, 0} gives two
  // negative infinities, and {0, 2} / {0, 0} gives NaN and infinity.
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
  // Kept out of the shared list because 1.5e308 does not fit a float. The imaginary sum, -3e308,
  // would overflow even a double, yet the quotient must be a zero.
  expectListed<zyn_complex16>("Div", {_arqzDiv}, {{{1.5e308, -1.5e308}, {inf, inf}, {0, -0.0}}});
  // The caller's rounding does not turn the sum 1 - 1 into a negative zero.
  std::fesetround(FE_DOWNWARD);
  expectListed<zyn_complex8>("Div", {_arqcDiv}, {{{1, -1}, {INFINITY, INFINITY}, {0, -0.0f}}});
  // The rounding direction belongs to the thread and would otherwise carry over into later tests.
  std::fesetround(FE_TONEAREST);
}

}  // namespace
