// Distributions over real numbers: exact results of chosen uniform numbers, and the distributions themselves.
#include <cfenv>
#include <limits>
#include <numbers>

#include "tests/support/distribution.hpp"
#include "zyn_mode.h"
#include "zyn_stats.h"
#include "zyn_vecmath.h"

namespace {

constexpr int many = 1000000;
using std::numbers::pi;

// Both types of one entry, called by one name
#define OVERLOADS(name)                                                         \
  int name(int method, StreamHeader* s, int n, double* r, auto... parameters) { \
    return _ebodRng##name(method, s, n, r, parameters...);                      \
  }                                                                             \
  int name(int method, StreamHeader* s, int n, float* r, auto... parameters) {  \
    return _ebosRng##name(method, s, n, r, parameters...);                      \
  }
// The type of the result pointer chooses the entry, so that typed tests can use one name for
// double and float.
OVERLOADS(Gaussian)
OVERLOADS(GaussianMV)
OVERLOADS(Exponential)
OVERLOADS(Gumbel)
OVERLOADS(Laplace)
OVERLOADS(Rayleigh)
OVERLOADS(Weibull)
OVERLOADS(Cauchy)
OVERLOADS(Lognormal)

double normal(double x) { return std::erfc(-x / std::sqrt(2.0)) / 2; }

template <class T>
class Continuous : public testing::Test {
 protected:
  // The names passed here are overloaded, so callers spell out the types in P, one for each
  // distribution parameter. These fix the signature and with it the overload.
  template <class... P>
  std::vector<T> sample(int (*entry)(int, StreamHeader*, int, T*, P...), int method, P... parameters) {
    std::vector<T> r(many);
    // A new stream with the same seed for each sample, so no result depends on which checks ran
    // before.
    const Stream stream(BrngMT19937, {7});
    EXPECT_EQ(entry(method, stream, many, r.data(), parameters...), 0);
    return r;
  }
};
using Types = testing::Types<double, float>;
TYPED_TEST_SUITE(Continuous, Types);

}  // namespace

TYPED_TEST(Continuous, HasItsDistribution) {
  using T = TypeParam;
  const T a = 3, beta = 2;
  // Undoes displacement and scale: 7 becomes (7 - 3) / 2 = 2. The distribution functions below can
  // then be those for displacement 0 and scale 1.
  const auto standard = [=](double x) { return (x - a) / beta; };
  for (int method = 0; method < 3; ++method)
    expectDistribution(
        this->template sample<T, T>(Gaussian, method, a, beta), [=](double x) { return normal(standard(x)); },
        "Gaussian");
  expectDistribution(
      this->template sample<T, T>(Exponential, 0, a, beta),
      [=](double x) { return -std::expm1(-standard(x)); }, "exponential");
  // This is the Gumbel distribution of minima, with its long tail to the left: at x = a it gives 1
  // - 1/e, about 0.63, where that of maxima would give 0.37.
  expectDistribution(
      this->template sample<T, T>(Gumbel, 0, a, beta),
      [=](double x) { return -std::expm1(-std::exp(standard(x))); }, "Gumbel");
  expectDistribution(
      this->template sample<T, T>(Laplace, 0, a, beta),
      [=](double x) {
        // The probability of lying beyond x on its own side of a. At a itself both branches give
        // one half.
        const double tail = std::exp(-std::abs(standard(x))) / 2;
        return x < a ? tail : 1 - tail;
      },
      "Laplace");
  // The exponent is the plain square, without the factor one half of the other common form. With
  // beta = 2, x = 5 gives 1 - 1/e.
  expectDistribution(
      this->template sample<T, T>(Rayleigh, 0, a, beta),
      [=](double x) { return -std::expm1(-standard(x) * standard(x)); }, "Rayleigh");
  // Exponents below, at and above 1; at 1 the distribution is the exponential one.
  for (const T alpha : {T(0.7), T(1), T(2.5)})
    expectDistribution(
        this->template sample<T, T, T>(Weibull, 0, alpha, a, beta),
        [=](double x) { return -std::expm1(-std::pow(standard(x), alpha)); }, "Weibull");
  expectDistribution(
      this->template sample<T, T>(Cauchy, 0, a, beta),
      [=](double x) { return std::atan(standard(x)) / pi + 0.5; }, "Cauchy");
  // The normal number has mean 0.5 and deviation 0.25, and its exponential is then scaled and
  // displaced. The median is thus 3 + 2 * exp(0.5), about 6.3.
  for (int method = 0; method < 2; ++method)
    expectDistribution(
        this->template sample<T, T, T, T>(Lognormal, method, T(0.5), T(0.25), a, beta),
        [=](double x) { return normal((std::log(standard(x)) - 0.5) / 0.25); }, "lognormal");
}

// 0, values next to 1, and 1 itself, which a float can be rounded to
TYPED_TEST(Continuous, StaysFiniteAtTheEnds) {
  using T = TypeParam;
  // What the draws take for minus the logarithm of 0. The exponential number below becomes 1 + 2 *
  // 744.44 = 1489.88 for doubles instead of infinity.
  const double ln0 = sizeof(T) == 8 ? 744.4400719213812 : 103.2789306640625;
  // Numbers just below 1 lie half as far apart as those above it, so this is the largest T below
  // 1.
  const double last = 1 - std::numeric_limits<T>::epsilon() / 2;
  const Stream stream = Chosen::stream({0, last});
  T r[4];
  EXPECT_EQ(Exponential(0, stream, 2, r, T(1), T(2)), 0);
  EXPECT_EQ(r[0], T(1 + 2 * ln0));
  EXPECT_GE(r[1], 1);
  EXPECT_EQ(_arqGetErrStatus(), 2);
  EXPECT_EQ(Rayleigh(0, stream, 2, r, T(0), T(1)), 0);
  EXPECT_EQ(r[0], std::sqrt(T(ln0)));
  EXPECT_EQ(Gaussian(0, stream, 1, r, T(0), T(1)), 0);
  EXPECT_NEAR(r[0], 0, 1e-4);  // the sine of nearly 2 pi
  for (int method = 0; method < 3; ++method) {
    EXPECT_EQ(Gaussian(method, stream, 4, r, T(0), T(1)), 0);
    // The radius of a pair is at most the root of 2 * 744.44, about 38.6.
    for (const T x : r) EXPECT_LE(std::abs(x), 39) << method;
  }
  // The stream made above hands out these numbers from now on. Inversion would turn 0 and 1 into
  // infinities; they must end at about -8.29 and 8.29 for doubles, -5.42 and 5.42 for floats.
  Chosen::numbers = {0, 1};
  EXPECT_EQ(Gaussian(2, stream, 2, r, T(0), T(1)), 0);
  const double farthest = std::sqrt(2.0) * (sizeof(T) == 8 ? 5.8635847487551676 : 3.8325068950653076);
  EXPECT_NEAR(r[0], -farthest, 1e-6);
  EXPECT_NEAR(r[1], farthest, 1e-6);
}

TYPED_TEST(Continuous, DrawsInBlocks) {
  using T = TypeParam;
  const Stream stream = Chosen::stream({0.25, 0.5});
  std::vector<T> r(2500);
  EXPECT_EQ(Gaussian(0, stream, 1500, r.data(), T(0), T(1)), 0);
  EXPECT_EQ(Gaussian(1, stream, 2049, r.data(), T(0), T(1)), 0);
  EXPECT_EQ(Laplace(0, stream, 1025, r.data(), T(2), T(1)), 0);
  for (int k = 0; k < 1025; ++k) EXPECT_GT(r[k], 2);  // u2 is exactly one half
  // No block makes more than 1024 results. Method 0 takes two numbers for each: 3000 = 2048 + 952.
  // Method 1 takes a pair for two results, so 2049 results need 1025 pairs: 1024 + 1024 + 2.
  // Laplace takes two each again: 2050 = 2048 + 2.
  EXPECT_EQ(Chosen::asked, (std::vector<int>{2048, 952, 1024, 1024, 2, 2048, 2}));
  Chosen::numbers.clear();
  // Without numbers the chosen stream fails with -77, which must reach the caller unchanged.
  EXPECT_EQ(Lognormal(0, stream, 5, r.data(), T(0), T(1), T(0), T(1)), -77);
}

// However a request is split, a pair's second result comes next, and copies of the stream have it too.
TYPED_TEST(Continuous, OwesTheSecondOfAPair) {
  using T = TypeParam;
  const Stream whole(BrngPhilox4x32x10, {5}), split(whole);
  std::vector<T> all(4000), parts(4000);
  EXPECT_EQ(Gaussian(1, whole, 4000, all.data(), T(1), T(2)), 0);
  // The sizes are 1, 5, 17, 53, 161, 485, 1457 and the remaining 1821. All are odd, so every
  // second request begins with the number owed by the one before.
  for (int k = 0, n = 1; k < 4000; k += n, n = 3 * n + 2) {
    n = std::min(n, 4000 - k);
    const Stream copy(split);
    // Drawing from the copy first must not use up the number that `split` still owes.
    EXPECT_EQ(Gaussian(1, copy, n, &parts[k], T(1), T(2)), 0);
    EXPECT_EQ(Gaussian(1, split, n, &parts[k], T(1), T(2)), 0);
  }
  EXPECT_EQ(all, parts);
}

// Few numbers take a shorter way than many.
TYPED_TEST(Continuous, GivesTheSameHoweverARequestIsSplit) {
  using T = TypeParam;
  // The lambdas capture nothing and so become plain function pointers of one type, although the
  // entries differ in their parameters.
  int (*const entries[])(StreamHeader*, int, T*) = {
      [](StreamHeader* s, int n, T* r) { return Gaussian(0, s, n, r, T(1), T(2)); },
      [](StreamHeader* s, int n, T* r) { return Gaussian(2, s, n, r, T(1), T(2)); },
      [](StreamHeader* s, int n, T* r) { return Gumbel(0, s, n, r, T(1), T(2)); },
      [](StreamHeader* s, int n, T* r) { return Laplace(0, s, n, r, T(1), T(2)); },
      [](StreamHeader* s, int n, T* r) { return Weibull(0, s, n, r, T(3), T(1), T(2)); },
      [](StreamHeader* s, int n, T* r) { return Cauchy(0, s, n, r, T(1), T(2)); },
      [](StreamHeader* s, int n, T* r) { return Lognormal(1, s, n, r, T(0), T(1), T(1), T(2)); },
  };
  for (const auto entry : entries) {
    const Stream whole(BrngPhilox4x32x10, {5}), split(whole);
    std::vector<T> all(820), parts(820);  // 1 + 2 + ... + 40
    EXPECT_EQ(entry(whole, 820, all.data()), 0);
    // Every size from 1 to 40 occurs once; the last request starts at 780.
    for (int k = 0, n = 1; k < 820; k += n++) EXPECT_EQ(entry(split, n, &parts[k]), 0);
    EXPECT_EQ(all, parts);
  }
}

TEST(Gaussian, TakesOnlyItsMethods) {
  const Stream stream(BrngMT19937, {1});
  double r[2] = {8, 8}, accurate[2];
  for (const int method : {3, -1, 1000000}) EXPECT_EQ(_ebodRngGaussian(method, stream, 2, r, 0, 1), -3);
  // A refused method leaves the results untouched.
  EXPECT_EQ(r[0], 8);
  const Stream copy(stream);
  EXPECT_EQ(_ebodRngGaussian(0, stream, 2, r, 0, 1), 0);
  // The accuracy bit is no part of the method number: with it, method 0 must be accepted and give
  // the same numbers.
  EXPECT_EQ(_ebodRngGaussian(0 | RNG_ACCURATE_BIT, copy, 2, accurate, 0, 1), 0);
  EXPECT_EQ(r[1], accurate[1]);
}

TYPED_TEST(Continuous, MakesVectors) {
  using T = TypeParam;
  for (const int d : {2, 10, 11}) {
    const int n = 500;
    std::vector<T> full(d * d, 99), packed, diagonal, mean(d);  // 99 above the diagonal
    for (int j = 0; j < d; ++j) {
      // The packed form holds the lower triangle column by column. For d = 2, full is 1, 99, 0.1,
      // 2, packed is 1, 0.1, 2 and the diagonal is 1, 2. A 99 that gets read would show in the
      // results.
      for (int i = j; i < d; ++i) packed.push_back(full[i * d + j] = T(i == j ? 1 + i : 0.1 * (i - j)));
      diagonal.push_back(full[j * d + j]);
      mean[j] = T(10 * j);
    }
    std::vector<T> z(n * d);
    const Stream stream(BrngMT19937, {3});
    // Each call draws from a fresh copy, so z holds the very normal numbers that the vectors are
    // made from.
    EXPECT_EQ(Gaussian(2, Stream(stream), n * d, z.data(), T(0), T(1)), 0);
    const T* const factors[] = {full.data(), packed.data(), diagonal.data()};
    for (int storage = 0; storage < 4; ++storage) {
      std::vector<T> r(n * d);
      EXPECT_EQ(GaussianMV(2, Stream(stream), n, r.data(), d, storage, mean.data(), factors[storage % 3]), 0);
      for (int k = 0; k < n; ++k)
        for (int i = 0; i < d; ++i) {
          // Row i of the factor times z, plus the mean: for d = 2 the second component is 10 + 0.1
          // * z0 + 2 * z1. Storage 2 leaves out the terms off the diagonal, and storage 3 gives z
          // itself, without the mean.
          double expected = storage < 3 ? mean[i] + full[i * d + i] * double(z[k * d + i]) : z[k * d + i];
          for (int j = 0; j < i && storage < 2; ++j) expected += full[i * d + j] * double(z[k * d + j]);
          ASSERT_NEAR(r[k * d + i], expected, 1000 * std::numeric_limits<T>::epsilon())
              << d << ' ' << storage;
        }
    }
  }
  T r[3], same[3];
  const T mean = 5, deviation = 2;
  const Stream stream(BrngMT19937, {3});
  // In one dimension mean and deviation count even with storage 3, unlike in the larger sizes
  // above.
  EXPECT_EQ(GaussianMV(0, Stream(stream), 3, r, 1, 3, &mean, &deviation), 0);
  EXPECT_EQ(Gaussian(0, Stream(stream), 3, same, mean, deviation), 0);
  EXPECT_EQ(r[2], same[2]);
}

TEST(Distributions, LeaveTheThreadAsItWas) {
  const VectorMathErrorCallback callback = [](VectorMathErrorContext*) { return 1; };
  const unsigned mode = _arqSetMode(ARQ_ERRMODE_ERRNO | FTZDAZ_ON);
  _arqSetErrorCallBack(callback);
  const unsigned before = _arqGetMode();
  const unsigned mxcsr = __builtin_ia32_stmxcsr();
  // Clears the mask of the invalid operation and all six exception flags. The flags stay set once
  // raised, so the comparison after the draw also shows an exception that did not trap.
  __builtin_ia32_ldmxcsr(mxcsr & ~0x80u & ~0x3Fu);  // an invalid operation would trap
  const Stream stream = Chosen::stream({0});
  double r[2];
  EXPECT_EQ(_ebodRngWeibull(0, stream, 2, r, 2, 0, 1), 0);
  EXPECT_EQ(__builtin_ia32_stmxcsr(), mxcsr & ~0x80u & ~0x3Fu);
  // Before anything else runs with the trap open.
  __builtin_ia32_ldmxcsr(mxcsr);
  EXPECT_EQ(_arqGetMode(), before);
  // Clearing returns the callback that was set, which shows that the draw put it back or never
  // replaced it.
  EXPECT_EQ(_arqClearErrorCallBack(), callback);
  _arqSetMode(mode);
}

// Callers may have exceptions trap.
TEST(Distributions, HideUnderflows) {
  const Stream stream(BrngMT19937, {1});
  const auto underflows = [](auto draw) {
    std::feclearexcept(FE_ALL_EXCEPT);
    EXPECT_EQ(draw(), 0);
    return std::fetestexcept(FE_UNDERFLOW) != 0;
  };
  std::vector<float> r(10000);
  std::int32_t count;
  // With a first shape of 0.1, the chance of a number below x falls only as the tenth root of x.
  // About four of these 10000 lie below 1e-38, where floats underflow.
  EXPECT_FALSE(underflows([&] { return _ebosRngBeta(0, stream, 10000, r.data(), 0.1, 4096, 0, 1); }));
  // A mean of 1e-100 is far below the range of floats.
  EXPECT_FALSE(underflows([&] { return _eboiRngPoisson(1, stream, 1, &count, 1e-100); }));
}

TEST(Distributions, CallWhatAProgramPutsIntoTheTables) {
  // Static, because the table holds plain function pointers and the lambda therefore cannot
  // capture. Set to 0 separately for when the test is repeated in one process.
  static int calls;
  calls = 0;
  // The table belongs to the whole process, so the former function has to go back in before other
  // tests draw. The checks up to there are EXPECTs, which do not leave the test early.
  const auto own = zyn_arq_kernel_dLn_ttab[2];
  zyn_arq_kernel_dLn_ttab[2] = [](int n, const double*, double* r) {
    ++calls;
    std::fill_n(r, n, -3);
  };
  const Stream stream(BrngMT19937, {1});
  for (const int n : {1, 10, 100}) {
    std::vector<double> r(n);
    EXPECT_EQ(_ebodRngExponential(0, stream, n, r.data(), 0, 1), 0);
    // An exponential number is minus the logarithm, here 0 - 1 * -3 = 3.
    EXPECT_EQ(r, std::vector<double>(n, 3));
  }
  zyn_arq_kernel_dLn_ttab[2] = own;
  // One call for each request, even for a single number.
  EXPECT_EQ(calls, 3);
}
