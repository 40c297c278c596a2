// The chi-square distribution, and covariance matrices made ready for inversion.
#include <algorithm>
#include <functional>
#include <random>

#include "tests/support/accuracy.hpp"
#include "zyn_stats.h"

namespace {

// Checks the chi-square routines against series summed in MPFR numbers, closed forms and each
// other, then two routines that work in place on the lower triangle of a covariance matrix: one
// raises the diagonal of a matrix too close to singular, the other inverts. Relative errors are
// formed in multiple precision and only then rounded to double.
double relative(double found, const Real& exact) { return std::fabs((Real(found) / exact - 1).toDouble()); }

TEST(ChiSquare, DistributionAndDensity) {
  // With two degrees of freedom it is the exponential one; with an even number 2a, Q(a, h) = e^-h sum h^k /
  // k!.
  for (const int df : {2, 4, 10, 60, 300})
    for (const double x : {0.01, 0.5, 1.9, 2.1, 7.0, 30.0, 90.0, 310.0, 700.0}) {
      // With h = x / 2, term is e^-h h^k / k! and the loop sums it for k below a = df / 2. For df
      // = 4 and x = 7 that is e^-3.5 (1 + 3.5) = 0.136, so the CDF is 0.864.
      Real term = exp(Real(-x / 2)), upper = 0, lower = 0;
      for (int k = 0; k < df / 2; ++k) upper = upper + term, term = term * (x / 2) / (k + 1.0);
      // The loop leaves term at k = a, and the density e^-h h^(a-1) / (2 (a-1)!) is that times a /
      // x.
      const Real density = term * (df / 2.0) / x;
      // Summing the lower tail directly keeps its digits where 1 - upper would cancel.
      for (int k = df / 2; k < df / 2 + 2000; ++k) lower = lower + term, term = term * (x / 2) / (k + 1.0);
      const double found = __ebodChi2CDF(df, x);
      if (x / 2 > 1 && x > df) {
        EXPECT_NEAR(found, (Real(1) - upper).toDouble(), 3e-14) << df << ", " << x;
      } else if (lower > 1e-300) {
        EXPECT_LT(relative(found, lower), 2e-13) << df << ", " << x;
      }
      if (density > 1e-300) {
        EXPECT_LT(relative(__ebodChi2PDF(df, x), density), 1e-10 * df) << df << ", " << x;
      }
    }
  EXPECT_EQ(__ebodChi2CDF(3, 0), 0);
  EXPECT_EQ(__ebodChi2CDF(0, 3), 0);
  EXPECT_EQ(__ebodChi2CDF(3, 2000), 1);
  EXPECT_EQ(__ebodChi2CDF(3, INFINITY), 1);
  EXPECT_EQ(__ebodChi2PDF(3, -1), 0);
  EXPECT_EQ(__ebodChi2PDF(3, INFINITY), 0);
}

TEST(ChiSquare, Quantiles) {
  for (const double df : {0.1, 1.0, 2.0, 5.5, 40.0, 1000.0})
    for (const double p : {1e-20, 1e-10, 0.001, 0.05, 0.5, 0.9, 0.975, 0.999, 1 - 1e-9}) {
      const double x = __ebodChi2ICDF(df, p);
      EXPECT_NEAR(__ebodChi2CDF(df, x), p, 3e-14) << df << ", " << p;
    }
  EXPECT_NEAR(__ebodChi2ICDF(2, 0.5), 2 * std::log(2), 1e-13);
  EXPECT_EQ(__ebodChi2ICDF(3, 0), 0);
  EXPECT_EQ(__ebodChi2ICDF(3, 1), INFINITY);
  EXPECT_TRUE(std::isnan(__ebodChi2ICDF(3, 1.5)));
}

TEST(ChiSquare, ManyDegreesOfFreedom) {
  // e^-h sum h^k / k! from the largest k on, and the same beyond it.
  for (const double a : {999999.0, 1e6, 3e6, 1e8})
    for (const double z : {-30.0, -8.0, -1.0, -0.001, 0.0, 0.5, 3.0, 12.0, 34.0}) {
      // For a = 1e6 and z = 3, h is 1003000, three standard deviations above a.
      const double h = std::round(a + z * std::sqrt(a)), df = 2 * a;
      Real factor;
      mpfr_set_d(factor.get(), a, MPFR_RNDN);
      mpfr_lngamma(factor.get(), factor.get(), MPFR_RNDN);
      factor = exp(Real(a) * log(Real(h)) - Real(h) - factor);
      // factor is e^-h h^a / Gamma(a); divided by a it becomes the term for k = a, where the lower
      // tail begins.
      Real sum = 0, term = factor / Real(a);
      for (double k = a + 1; (term / (sum + term)).toDouble() > 1e-18; ++k)
        sum = sum + term, term = term * Real(h) / Real(k);
      const double bound = a < 1e6 ? 1e-11 : 1e-12;
      if (z < 1) {
        EXPECT_LT(relative(__ebodChi2CDF(df, 2 * h), sum), bound) << df << ", " << z;
      }
      EXPECT_NEAR(__ebodChi2CDF(df, 2 * h), sum.toDouble(), a < 1e6 ? 1e-13 : 1e-14) << df << ", " << z;
      EXPECT_LT(relative(__ebodChi2PDF(df, 2 * h), factor / Real(2 * h)), bound) << df << ", " << z;
    }
  // So far out the distribution is close to a normal one with mean df and variance 2 df.
  for (const double df : {1e14, 1e18})
    for (const double z : {-5.0, -1.0, 0.0, 2.0})
      EXPECT_NEAR(__ebodChi2CDF(df, df + z * std::sqrt(2 * df)), 0.5 * std::erfc(-z * M_SQRT1_2), 1e-7) << df;
  // Quantiles lie between their neighbours.
  for (const double df : {2e6, 1e12, 1e18, 1e40, 1e300})
    for (const double p : {1e-9, 0.3, 0.5, 0.999}) {
      const double x = __ebodChi2ICDF(df, p);
      EXPECT_LE(__ebodChi2CDF(df, x * (1 - 1e-14)), p + 1e-14) << df;
      EXPECT_GE(__ebodChi2CDF(df, x * (1 + 1e-14)), p - 1e-14) << df;
    }
  EXPECT_EQ(__ebodChi2ICDF(INFINITY, 0.5), INFINITY);
  EXPECT_EQ(__ebodChi2ICDF(5e-324, 0.5), 0);
  EXPECT_LT(__ebodChi2ICDF(1e-300, 0.5), 1e-300);
  EXPECT_LT(__ebodChi2ICDF(3, 5e-324), 1e-9);
}

template <class T>
class Covariance : public testing::Test {
 public:
  static constexpr bool isDouble = sizeof(T) == 8;
  static int test(std::int64_t p, std::vector<T>& c) {
    if constexpr (isDouble)
      return __ebodTestCovRank(p, c.data());
    else
      return __ebosTestCovRank(p, c.data());
  }
  static int invert(std::int64_t p, std::vector<T>& c) {
    if constexpr (isDouble)
      return __ebodInvCov(p, c.data());
    else
      return __ebosInvCov(p, c.data());
  }
};
using Types = testing::Types<float, double>;
TYPED_TEST_SUITE(Covariance, Types);

TYPED_TEST(Covariance, Inverse) {
  using T = TypeParam;
  std::mt19937 random(1);
  std::uniform_real_distribution<T> uniform(-1, 1);
  for (const std::int64_t p : {1, 2, 3, 4, 9}) {
    std::vector<T> c(p * p);
    // Off the diagonal the entries lie within 1 of zero, on it they are at least p, so each
    // eigenvalue is at least p - (p - 1) = 1 and the matrix needs no lift.
    for (int j = 0; j < p; ++j)
      for (int k = 0; k <= j; ++k) c[j + k * p] = c[k + j * p] = uniform(random) + (j == k) * T(p + 1);
    std::vector<T> inverse = c;
    EXPECT_EQ(this->test(p, inverse), 0);
    for (int k = 0; k < p; ++k)
      for (int j = k; j < p; ++j) EXPECT_EQ(inverse[j + k * p], c[j + k * p]);  // no need for a change
    // Taken after the rank test, which is held to the lower triangle alone, so that a difference
    // found below is the inversion's.
    const std::vector<T> before = inverse;
    EXPECT_EQ(this->invert(p, inverse), 0);
    for (int j = 0; j < p; ++j)
      for (int k = 0; k < p; ++k) {
        if (j < k) {
          EXPECT_EQ(bits(inverse[j + k * p]), bits(before[j + k * p]));  // the other triangle is not touched
        }
        double product = 0;
        // The inverse stands in the lower triangle, so its indices are swapped where needed.
        for (int l = 0; l < p; ++l)
          product += double(c[j + l * p]) * inverse[std::max(l, k) + std::min(l, k) * p];
        EXPECT_NEAR(product, j == k, this->isDouble ? 1e-14 : 1e-5) << p;
      }
  }
}

TYPED_TEST(Covariance, LowRank) {
  using T = TypeParam;
  std::vector<T> c = {1, 1, 1, 1};
  EXPECT_EQ(this->test(2, c), 0);
  // The eigenvalues are 2 and 0, and the diagonal rises by a hundredth of the larger, 0.02.
  EXPECT_NEAR(c[0], 1.02, 1e-6);
  EXPECT_NEAR(c[3], 1.02, 1e-6);
  EXPECT_EQ(c[1], 1);
  c = {T(1e-20), 0, 0, 1};  // the second eigenvalue counts, not the first
  EXPECT_EQ(this->test(2, c), 0);
  EXPECT_NEAR(c[0], 0.01, 1e-6);
  c.assign(9, 0);
  EXPECT_EQ(this->test(3, c), SSStatusRankTooLow);
  c = {0};
  EXPECT_EQ(this->test(1, c), 0);
  EXPECT_GT(c[0], 0);
  for (const T variance : {T(-1), T(NAN)}) {
    c = {variance};
    EXPECT_EQ(this->test(1, c), SSStatusRankTooLow);
  }
  // Eliminating the first column leaves 1 - 1 * 1 = 0 as the next pivot, so there is no inverse to
  // give.
  c.assign(16, 1);
  EXPECT_EQ(this->invert(4, c), SSStatusNotPositive);
}

}  // namespace
