// Moments, sums and matrices against exact results.
#include <cmath>
#include <random>

#include "tests/support/stats_task.hpp"
#include "tests/support/threading.hpp"
#include "tools/real.hpp"

namespace {

// Seven neighbouring bits from the first one upward: the mean, three raw and three central
// moments, and likewise for the sums. The factor for the sums has 64 bits so that the product is
// made in 64 bits.
constexpr std::uint64_t moments = SSEstimateMean * 0x7F, sums = SSEstimateRawSum1 * std::uint64_t{0x7F},
                        ratios = SSEstimateKurtosis | SSEstimateSkewness | SSEstimateVariation,
                        matrices = SSEstimateCovariance | SSEstimateCorrelation | SSEstimateCrossProduct,
                        everything = moments | sums | ratios | matrices;

// All estimates in 300 bits, by their parameters; about given means if there are any.
template <class T>
std::map<int, std::vector<double>> exactly(StatsTask<T>& t, const std::vector<T>& given = {}) {
  std::map<int, std::vector<double>> result;
  // No weights at all means a weight of one for each observation.
  const auto weight = [&](std::int64_t i) { return Real(t.weights.empty() ? 1.0 : double(t.weights[i])); };
  Real w, w2;
  for (std::int64_t i = 0; i < t.n; ++i) w = w + weight(i), w2 = w2 + weight(i) * weight(i);
  // Values are appended, so the order of the calls is the order in the arrays: by variable, and
  // row by row for matrices.
  const auto put = [&](int id, const Real& value) { result[id].push_back(value.toDouble()); };
  std::vector<Real> mean(t.p), deviation(t.p);
  for (std::int64_t j = 0; j < t.p; ++j) {
    // Indexed by the power; element 0 stays unused.
    Real raw[5], central[5];
    for (std::int64_t i = 0; i < t.n; ++i) {
      // Starts from the weight and gains one factor per step, so that step k adds weight * x^k.
      Real power = weight(i);
      for (int k = 1; k <= 4; ++k) raw[k] = raw[k] + (power = power * double(t(j, i)));
    }
    mean[j] = given.empty() ? raw[1] / w : Real(double(given[j]));
    // A given mean also replaces the first raw sum, which keeps the two consistent. The higher raw
    // sums still come from the data.
    if (!given.empty()) raw[1] = mean[j] * w;
    // A second pass, because the deviations need the finished mean.
    for (std::int64_t i = 0; i < t.n; ++i) {
      Real power = weight(i);
      for (int k = 1; k <= 4; ++k) central[k] = central[k] + (power = power * (double(t(j, i)) - mean[j]));
    }
    // With weights of one, w - w2 / w is n - n / n = n - 1. Just the variance has this divisor;
    // the third and fourth moments are divided by w.
    const Real variance = central[2] / (w - w2 / w), third = central[3] / w, fourth = central[4] / w;
    deviation[j] = sqrt(variance);
    // Relies on neighbouring parameter numbers for the powers 1 to 4, as the loop below does for 2
    // to 4.
    for (int k = 1; k <= 4; ++k) put(SSParamRawSum1 + k - 1, raw[k]), put(SSParamMean + k - 1, raw[k] / w);
    for (int k = 2; k <= 4; ++k) put(SSParamCentralSum2 + k - 2, central[k]);
    put(SSParamCentralMoment2, variance);
    put(SSParamCentralMoment3, third);
    put(SSParamCentralMoment4, fourth);
    put(SSParamKurtosis, fourth / (variance * variance) - 3);
    put(SSParamSkewness, third / (variance * deviation[j]));
    put(SSParamVariation, deviation[j] / mean[j]);
  }
  std::vector<Real> products(t.p * t.p);
  for (std::int64_t j = 0; j < t.p; ++j)
    for (std::int64_t k = 0; k < t.p; ++k) {
      Real& sum = products[j * t.p + k];
      for (std::int64_t i = 0; i < t.n; ++i) sum = sum + weight(i) * double(t(j, i)) * double(t(k, i));
      // With a given mean this is not the sum of squared deviations. For the values 1 and 3 about
      // a given 1 it is 1 + 9 - 2 = 8, while central[2] is 0 + 4 = 4.
      sum = sum - w * mean[j] * mean[k];
    }
  // A loop of its own, since the scale of a correlation needs the diagonal elements of both
  // variables to be complete.
  for (std::int64_t j = 0; j < t.p; ++j)
    for (std::int64_t k = 0; k < t.p; ++k) {
      const Real &sum = products[j * t.p + k], covariance = sum / (w - w2 / w);
      const Real scale = sqrt(products[j * t.p + j] * products[k * t.p + k]);
      put(SSParamCrossProduct, sum);
      put(SSParamCovariance, covariance);
      // The diagonal of the correlation matrix holds the variances, not ones. Elsewhere the
      // divisor w - w2 / w cancels, so the sums suffice.
      put(SSParamCorrelation, j == k ? covariance : sum / scale);
    }
  return result;
}

// Registers an array for every estimate. Matrices are full.
template <class T>
void registerAll(StatsTask<T>& t) {
  // The parameter after each matrix is its storage format. Without one the matrix is refused with
  // SSStatusNoStorage.
  for (const int id : {SSParamCovariance, SSParamCorrelation, SSParamCrossProduct}) {
    t.array(id, t.p * t.p);
    t.integer(id + 1) = SSMatrixFull;
  }
  // Naming an element is enough to register its array. The range also takes in the minimum and
  // maximum, which are not estimated here.
  for (int id = SSParamMean; id <= SSParamVariation; ++id) t[id];
  for (int id = SSParamRawSum1; id <= SSParamCentralSum4; ++id) t[id];
}

// Compares each estimate with the exact one. `tolerance` is relative to the largest value of the estimate.
template <class T>
void expectExact(StatsTask<T>& t, const std::map<int, std::vector<double>>& exact, double tolerance) {
  for (const auto& [id, values] : exact) {
    const std::vector<T>& computed = t[id];
    double largest = 0, worst = 0;
    for (std::size_t k = 0; k < values.size(); ++k) {
      largest = std::max(largest, std::fabs(values[k]));
      // std::max would pass over a NaN, because comparisons with it are false; as infinity it
      // fails the check.
      worst = std::max(worst, std::isnan(computed[k]) ? INFINITY : std::fabs(values[k] - computed[k]));
    }
    // Small elements are measured by the largest one, so a correlation near 0 may be off by as
    // much as one near 1.
    EXPECT_LE(worst, tolerance * largest) << "parameter " << id;
  }
}

// Shared by the tests. Those that do not seed it get data that depend on what ran before them.
std::mt19937 random;

struct Case {
  std::int64_t p, n, storage;
  bool weighted;
  int threads;
};
// Counts that do not divide evenly belong here: 1001 observations among 3 threads give shares of
// different sizes.
constexpr Case cases[] = {
    {1, 1000, SSStorageRows, false, 1},    {1, 20000, SSStorageColumns, true, 2},
    {2, 500, SSStorageRows, true, 1},      {3, 20, SSStorageColumns, false, 1},
    {5, 1001, SSStorageRows, false, 3},    {9, 500, SSStorageColumns, true, 4},
    {17, 130, SSStorageRows, true, 2},     {1, 16, SSStorageRows, false, 1},
    {1, 8300, SSStorageRows, false, 1},     // a few more than are summed at a time
    {2, 200, SSStorageColumns, true, 1},    // as few as are summed so, less the first ones without weight
    {20, 3000, SSStorageColumns, true, 1},  // the weights have more sums than a variable
};

template <class T>
void testMethods(double tolerance) {
  // Makes the data the same whether this test runs alone or after others.
  random.seed(1);
  for (const Case& c : cases)
    for (const auto method : {SSMethodOnePass, SSMethodRawMoments, SSMethodGivenMean}) {
      SCOPED_TRACE(testing::Message() << c.p << " x " << c.n << " method " << method);
      // Skewed data keep the third moments and the skewness well away from 0, where a relative
      // tolerance would mean little.
      std::gamma_distribution<double> skewed(2);
      StatsTask<T> t(c.p, c.n, c.storage, [&](auto j, auto) { return T(skewed(random) + j * 0.25); });
      // The first three weights are 0, the others multiples of 0.3 from 0 to 1.8, so later
      // observations can lack weight too.
      if (c.weighted)
        for (std::int64_t i = 0; i < c.n; ++i) t.weights.push_back(T(i < 3 ? 0 : random() % 7 * 0.3));
      registerAll(t);
      std::vector<T> given;
      // For this method the array of means is input. The 1.75 is deliberately not the mean of the
      // data, which is near 2 + j / 4.
      if (method == SSMethodGivenMean) {
        given.assign(c.p, T(1.75));
        std::copy(given.begin(), given.end(), t[SSParamMean].begin());
      }
      services::threads = c.threads;
      const auto exact = exactly(t, given);
      // In the second round the matrices are not asked for, so those compared are the ones left by
      // the first.
      for (const std::uint64_t estimates : {everything, everything & ~matrices}) {  // taken in differently
        EXPECT_EQ(t.basic(estimates, method, c.threads > 1 ? &services::parallel : nullptr), 0);
        // Subtracting raw moments cancels leading digits, so the other methods get more room:
        // 2e-12 in double and 2e-3 in float.
        expectExact(t, exact, method == SSMethodOnePass ? tolerance : 20 * tolerance);
      }
    }
}
TEST(StatsBasic, MethodsInDouble) { testMethods<double>(1e-13); }
TEST(StatsBasic, MethodsInFloat) { testMethods<float>(1e-4); }

// The squares of these values are 10^18 times their variance: a difference of raw moments knows nothing of
// it. The mean itself cannot be closer than 6e-8 in a double, which is what the estimates may be off by.
TEST(StatsBasic, OnePassKeepsASmallSpread) {
  // Values near 10^9 with steps of 1 / 1024 need about 40 bits, so the data themselves are not
  // rounded.
  std::gamma_distribution<double> skewed(2);
  StatsTask<double> t(3, 5000, SSStorageRows,
                      [&](auto, auto) { return 1e9 + std::rint(skewed(random) * 1024) / 1024; });
  registerAll(t);
  ASSERT_EQ(t.basic(everything, SSMethodOnePass), 0);
  expectExact(t, exactly(t), 5e-7);
}

// Covariances alone have no other estimate that would show by how much the sums of such floats were rounded.
TEST(StatsBasic, CovariancesFarFromZero) {
  struct Case {
    std::int64_t p, n, storage;
  };
  for (const auto& [p, n, storage] : {Case{2, 3200, SSStorageRows}, Case{3, 3200, SSStorageColumns},
                                      Case{24, 3200, SSStorageRows}, Case{300, 400, SSStorageRows}}) {
    // Variable j follows bit j % 4 of i, and both counts are multiples of 16. Each bit is
    // therefore set in half of the observations and different bits are uncorrelated. Deviations
    // are 1 or -1, the squares add up to n, and the variance is n / (n - 1): 400 / 399 for the
    // last case.
    StatsTask<float> t(p, n, storage, [](auto j, auto i) { return 100000.7f + 2 * (i >> j % 4 & 1); });
    // A covariance is refused without an array for the mean, even when no mean is asked for.
    t[SSParamMean];
    t.integer(SSParamCovarianceStorage) = SSMatrixFull;
    const std::vector<float>& covariance = t.array(SSParamCovariance, p * p);
    for (const int threads : {1, 4}) {
      services::threads = threads;
      ASSERT_EQ(t.basic(SSEstimateCovariance, SSMethodOnePass, &services::parallel), 0);
      for (std::int64_t j = 0; j < p; ++j)
        for (std::int64_t k = 0; k < p; ++k)
          ASSERT_NEAR(covariance[j * p + k], j % 4 == k % 4 ? n / (n - 1.0) : 0, 2e-5)
              << p << " variables, " << threads << " threads: " << j << ", " << k;
    }
  }
}

// A float counts to 2^24 and no further, and sums of floats lose digits long before. The data have few
// different values, so that the exact estimates follow from how often each occurs.
TEST(StatsBasic, TenMillionFloats) {
  constexpr std::int64_t n = 10'000'000;
  std::vector<std::int64_t> often(64);
  // The two parts reach 7 and 56, so k is at most 63. Values from 10 to 13.9375 in steps of 1/16
  // are exact in a float. The counts are right just if the function is called once per
  // observation.
  StatsTask<float> t(1, n, SSStorageRows, [&](auto, auto i) {
    const int k = (i * i >> 7) % 8 + (i * 5 >> 3) % 57;
    ++often[k];
    return 10 + k / 16.0f;
  });
  Real mean, central[5];
  for (int k = 0; k < 64; ++k) mean = mean + Real(double(often[k])) * (10 + k / 16.0) / double(n);
  for (int k = 0; k < 64; ++k) {
    // Starts from the count in place of a weight, so equal values are taken in together.
    Real power = Real(double(often[k]));
    for (int order = 1; order <= 4; ++order)
      central[order] = central[order] + (power = power * (Real(10 + k / 16.0) - mean));
  }
  t.integer(SSParamCovarianceStorage) = SSMatrixFull;
  // With one variable a matrix has a single element, so the covariance needs no larger array than
  // the others.
  for (int id = SSParamMean; id <= SSParamCovariance; ++id) t[id];
  const auto expectNear = [&](int id, const Real& exact, double tolerance) {
    EXPECT_NEAR((Real(double(t[id][0])) / exact).toDouble(), 1, tolerance) << "parameter " << id;
  };
  for (const int threads : {1, 4}) {
    services::threads = threads;
    for (const auto method : {SSMethodOnePass, SSMethodRawMoments}) {
      SCOPED_TRACE(testing::Message() << threads << " threads, method " << method);
      ASSERT_EQ(t.basic(moments | SSEstimateCovariance, method, &services::parallel), 0);
      // A variance of about 1 is what remains of squares of about 144, which costs raw moments in
      // float two digits or more.
      const double tolerance = method == SSMethodOnePass ? 2e-5 : 1e-2;
      expectNear(SSParamMean, mean, 2e-5);
      expectNear(SSParamCentralMoment2, central[2] / double(n), tolerance);
      // The covariance is divided by n - 1, not n, but for ten million values that is a relative
      // difference of 1e-7, far below the tolerance.
      expectNear(SSParamCovariance, central[2] / double(n), tolerance);
      if (method == SSMethodOnePass) expectNear(SSParamCentralMoment4, central[4] / double(n), 1e-4);
    }
  }
}

// The first things that are wrong, in the order in which they are looked for.
TEST(StatsBasic, RefusesInOrder) {
  StatsTask<double> t(2, 3, SSStorageRows, [](auto j, auto i) { return j + i; });
  const auto expect = [&](int status, std::uint64_t estimates, std::uint64_t method) {
    EXPECT_EQ(t.basic(estimates, method), status) << estimates << " by " << method;
  };
  constexpr std::uint64_t both = SSEstimateMean | SSEstimateCovariance;
  t.task();
  // Zero observations are wrong from here on, yet this is reported only after the method and the
  // missing arrays have been dealt with.
  t.n = 0;
  for (const int method : {0, 0x3, 0x102, 0x303, 0x40}) expect(SSStatusBadMethod, both, method);
  expect(SSStatusNoMean, both, SSMethodOnePass);
  expect(SSStatusNoMean, SSEstimateRawSum2, SSMethodGivenMean);
  expect(SSStatusNoMean, SSEstimateKurtosis, SSMethodOnePass);
  t[SSParamMean];
  expect(SSStatusNoCovariance, both, SSMethodOnePass);
  expect(SSStatusNoRawMoment2, SSEstimateKurtosis, SSMethodOnePass);
  // By raw moments a central sum needs the second raw moment. In one pass it needs just the mean
  // and its own array, as the next line shows.
  expect(SSStatusNoRawMoment2, SSEstimateCentralSum2, SSMethodRawMoments);
  expect(SSStatusNoCentralSum2, SSEstimateCentralSum2, SSMethodOnePass);
  // Goes through the estimates of sums bit by bit: a sum cannot be derived from sums.
  for (std::uint64_t sum = SSEstimateRawSum1; sum <= SSEstimateCrossProduct; sum *= 2)
    expect(SSStatusBadMethod, sum, SSMethodFromSums);
  expect(SSStatusNoRawSum1, SSEstimateMean | SSEstimateRawSum1, 0x400);
  // Registers the matrix but not its storage format, whose absence is reported further down, after
  // the storage of the observations.
  t.array(SSParamCovariance, 4);
  expect(SSStatusNoCrossProduct, SSEstimateCovariance, SSMethodFromSums);
  expect(SSStatusBadObservationCount, both, SSMethodOnePass);
  t.n = 3;
  t.storage = 0x40001;
  expect(SSStatusBadStorage, both, SSMethodOnePass);
  t.storage = 0x30000;  // rows win
  expect(SSStatusNoStorage, both, SSMethodOnePass);
  t.integer(SSParamCovarianceStorage) = SSMatrixFull;
  expect(SSStatusOk, both, SSMethodOnePass);
  // The variables are 0, 1, 2 and 1, 2, 3, hence the means 1 and 2.
  EXPECT_EQ(t[SSParamMean], (std::vector<double>{1, 2}));
  t.p = 0;
  expect(SSStatusBadDimension, both, SSMethodOnePass);
  // That many doubles take 2^60 bytes, which still fits the size type, so the request itself has
  // to fail. The means must survive it.
  t.p = std::int64_t{1} << 57;  // nobody has memory for so many
  expect(SSStatusNoMemory, SSEstimateMean, SSMethodOnePass);
  EXPECT_EQ(t[SSParamMean], (std::vector<double>{1, 2}));
  EXPECT_EQ(_ebodSSBasic(nullptr, both, SSMethodOnePass, nullptr), SSStatusNoTask);

  SSTask* empty;
  double mean = 0;
  const std::int64_t one = 1;
  // Has a dimension and nothing else. The last argument goes with the width of the integers: 1 for
  // 64 bits here, 0 for 32 bits in a later test.
  __ebodSSNewTask(&empty, &one, nullptr, nullptr, nullptr, nullptr, nullptr, 1);
  __ebodSSEditTask(empty, SSParamMean, &mean);
  __ebodSSEditTask(empty, SSParamRawSum1, &mean);
  EXPECT_EQ(_ebodSSBasic(empty, SSEstimateMean, SSMethodOnePass, nullptr), SSStatusBadObservationCount);
  EXPECT_EQ(_ebodSSBasic(empty, SSEstimateMean, SSMethodFromSums, nullptr), SSStatusNoWeightSums);
  __eboiSSEditTask(empty, SSParamObservationCount, &one);
  EXPECT_EQ(_ebodSSBasic(empty, SSEstimateMean, SSMethodOnePass, nullptr), SSStatusNoObservations);
  // Without weights the number of observations serves as the sum of the weights, and no
  // observations are needed. Once weights are registered, as below, the count no longer does.
  EXPECT_EQ(_ebodSSBasic(empty, SSEstimateMean, SSMethodFromSums, nullptr), SSStatusOk);
  __ebodSSEditTask(empty, SSParamWeights, &mean);
  EXPECT_EQ(_ebodSSBasic(empty, SSEstimateMean, SSMethodFromSums, nullptr), SSStatusNoWeightSums);
  __eboSSDeleteTask(&empty);
}

// An estimate brings what it is made from; all other arrays stay as they are, as do variables left out.
TEST(StatsBasic, WritesOnlyWhatIsNeeded) {
  // Parameters are given as plain numbers: 7 is the mean, 8 to 10 are raw and 11 to 13 central
  // moments. The kurtosis thus brings the mean, all raw moments and the second and fourth central
  // ones.
  const struct {
    std::uint64_t estimate;
    std::vector<int> parameters;
  } needs[] = {
      {SSEstimateMean, {7}},
      {SSEstimateRawMoment3, {9}},
      {SSEstimateCentralMoment2, {7, 8, 11}},
      {SSEstimateCentralMoment3, {7, 8, 9, 12}},
      {SSEstimateCentralMoment4, {7, 8, 9, 10, 13}},
      {SSEstimateKurtosis, {7, 8, 9, 10, 11, 13, 14}},
      {SSEstimateSkewness, {7, 8, 9, 11, 12, 15}},
      {SSEstimateVariation, {7, 8, 11, 18}},
      {SSEstimateRawSum1, {67}},
      {SSEstimateCentralSum4, {7, 73}},
      {SSEstimateCovariance, {7, 19}},
      {SSEstimateCorrelation, {7, 21}},
      {SSEstimateCrossProduct, {7, 74}},
  };
  for (const auto& [estimate, parameters] : needs) {
    StatsTask<float> t(3, 50, SSStorageColumns, [](auto j, auto i) { return j + i * i % 7; });
    // A nonzero index selects a variable, also when it exceeds 32 bits as the third does; variable
    // 1 is left out.
    t.indices = {1, 0, std::int64_t{1} << 32 | 1};
    registerAll(t);
    ASSERT_EQ(t.basic(estimate, SSMethodOnePass), 0);
    for (int id = SSParamMean; id <= SSParamCrossProduct; ++id) {
      if (id >= SSParamMinimum && id <= SSParamMaximum) continue;
      // Between the ranges lie numbers that registerAll gave no array, among them the storage
      // formats of the matrices.
      if ((id > SSParamVariation && id < SSParamRawSum1 && id != SSParamCovariance &&
           id != SSParamCorrelation))
        continue;
      const bool written = std::count(parameters.begin(), parameters.end(), id);
      const std::vector<float>& values = t[id];
      const bool matrix = values.size() == 9;
      for (std::size_t k = 0; k < values.size(); ++k) {
        // Element k of a matrix is in row k / 3 and column k % 3. Element 5 is in row 1 and stays
        // untouched; element 6, row 2 and column 0, is written.
        const bool selected = matrix ? k / 3 != 1 && k % 3 != 1 : k != 1;
        EXPECT_EQ(values[k] != t.untouched, written && selected)
            << "estimate " << estimate << ", parameter " << id;
      }
    }
  }
}

TEST(StatsBasic, IntegersOf32Bits) {
  // In columns an observation is contiguous: 1, 2, 3 and then 5, 6, 7. Variable 1 has 2 and 6, so
  // its mean is 4, and the others keep their -1.
  const std::int32_t p = 3, n = 2, storage = SSStorageColumns, indices[] = {0, 1, 0};
  const double x[] = {1, 2, 3, 5, 6, 7};
  double mean[] = {-1, -1, -1};
  SSTask* task;
  ASSERT_EQ(__ebodSSNewTask(&task, &p, &n, &storage, x, nullptr, indices, 0), 0);
  __ebodSSEditTask(task, SSParamMean, mean);
  EXPECT_EQ(_ebodSSBasic(task, SSEstimateMean, SSMethodOnePass, nullptr), 0);
  EXPECT_EQ(std::vector<double>(mean, mean + 3), (std::vector<double>{-1, 4, -1}));
  __eboSSDeleteTask(&task);
}

// Observations before the first that has a weight are not looked at, by no thread.
TEST(StatsBasic, WithoutWeight) {
  constexpr std::int64_t n = 16384, firstWeighted = 9000;  // in the third of four threads' shares
  const auto value = [](auto j, auto i) { return (i * i + j * i) % 101; };
  for (const auto method : {SSMethodOnePass, SSMethodRawMoments, SSMethodGivenMean}) {
    // NaN times a weight of 0 is still NaN, so a single look at one of these observations would
    // show in the sums.
    StatsTask<double> t(2, n, SSStorageRows,
                        [&](auto j, auto i) { return i < firstWeighted ? NAN : value(j, i); });
    // The same weighted observations by themselves, without weights, give the values to compare
    // with.
    StatsTask<double> rest(2, n - firstWeighted, SSStorageRows,
                           [&](auto j, auto i) { return value(j, i + firstWeighted); });
    t.weights.assign(n, 1);
    std::fill_n(t.weights.begin(), firstWeighted, 0);
    registerAll(t);
    registerAll(rest);
    if (method == SSMethodGivenMean) t[SSParamMean] = rest[SSParamMean] = {40, 50};
    services::threads = 4;
    EXPECT_EQ(t.basic(everything, method, &services::parallel), 0);
    EXPECT_EQ(rest.basic(everything, method), 0);
    for (int id = SSParamRawSum1; id <= SSParamCrossProduct; ++id)
      for (std::size_t k = 0; k < t[id].size(); ++k)
        EXPECT_NEAR(t[id][k], rest[id][k], 1e-10 * std::fabs(rest[id][k])) << "parameter " << id;

    // With no weight anywhere the call still succeeds, and the covariances are zeros rather than
    // the NaN of 0 / 0.
    std::fill(t.weights.begin(), t.weights.end(), 0);
    EXPECT_EQ(t.basic(SSEstimateCovariance, method, &services::parallel), 0);
    EXPECT_EQ(t[SSParamCovariance], std::vector<double>(4));
  }
}

// The mean of an infinite value is infinite, whatever else is asked for and however many values there are.
TEST(StatsBasic, InfiniteValue) {
  for (const std::int64_t n : {9, 300})
    for (const auto method : {SSMethodRawMoments, SSMethodOnePass}) {
      // A running mean that has become -INFINITY turns into NaN at the next value, because the
      // correction is then +INFINITY. Four or more values follow the infinite one here.
      StatsTask<double> t(1, n, SSStorageRows, [](auto, auto i) { return i == 5 ? -INFINITY : i; });
      registerAll(t);
      EXPECT_EQ(t.basic(everything, method), 0);
      // Other estimates are not looked at, since infinity minus infinity leaves them without a
      // number.
      EXPECT_EQ(t[SSParamMean][0], -INFINITY);
    }
}

// The bits of the running recurrence, and that neither the storage nor weights of one change any.
TEST(StatsBasic, OnePassBits) {
  const auto run = [](auto& t) {
    registerAll(t);
    EXPECT_EQ(t.basic(moments | sums | SSEstimateCrossProduct, SSMethodOnePass), 0);
  };
  StatsTask<double> t(1, 3, SSStorageRows, [](auto, auto i) { return i + 1; });
  run(t);
  // 14 / 3 as the recurrence leaves it, one unit in the last place below the nearest double.
  // Another order of operations may well end on that neighbour.
  EXPECT_EQ(t[SSParamRawMoment2][0], 0x1.2aaaaaaaaaaaap+2);
  EXPECT_EQ(t[SSParamRawMoment4][0], 0x1.0555555555555p+5);
  EXPECT_EQ(t[SSParamCentralSum4][0], 2);
  StatsTask<double> weighted(1, 3, SSStorageRows, [](auto, auto i) { return i + 1; });
  weighted.weights = {1, 2, 1};
  run(weighted);
  // The mean is 2 and the exact sums are 0 and 2. The 2^-52 and the last bit of the next value are
  // rounding that the weighted recurrence leaves behind.
  EXPECT_EQ(weighted[SSParamCentralSum3][0], 0x1p-52);
  EXPECT_EQ(weighted[SSParamCentralSum4][0], 0x1.0000000000001p+1);

  for (const std::int64_t p : {1, 2, 3, 5, 13}) {
    std::uniform_real_distribution<float> uniform(-1, 3);
    StatsTask<float> rows(p, 150, SSStorageRows, [&](auto, auto) { return uniform(random); });
    // Copies the data from the other task, so that just the storage and the weights of one differ.
    StatsTask<float> columns(p, 150, SSStorageColumns, [&](auto j, auto i) { return rows(j, i); });
    columns.weights.assign(150, 1);
    run(rows);
    run(columns);
    for (int id = SSParamRawSum1; id <= SSParamCrossProduct; ++id)
      EXPECT_EQ(rows[id], columns[id]) << p << " variables, parameter " << id;
  }
}

// The bits that two threads leave, which depend on how their central sums are put together.
template <class T>
void expectMergedBits(const std::map<int, std::vector<T>>& expected) {
  StatsTask<T> t(2, 4096, SSStorageRows, [](auto j, auto i) { return T((i * i + j * i) % 1009) / 7 + 3; });
  registerAll(t);
  // The expected bits hold for exactly two shares; another number of threads would round
  // differently.
  services::threads = 2;
  ASSERT_EQ(t.basic(sums | SSEstimateCrossProduct, SSMethodOnePass, &services::parallel), 0);
  for (const auto& [id, values] : expected) EXPECT_EQ(t[id], values) << "parameter " << id;
}
TEST(StatsBasic, MergedBits) {
  // The second central sum of variable 1 and its diagonal element of the cross product differ in
  // the last bit: 0x1.ae43101c against 0x1.ae43101bfffff. The two are put together separately, and
  // neither may be copied from the other.
  expectMergedBits<double>({
      {SSParamCentralSum2, {0x1.cbca31c4da1f6p+22, 0x1.ae43101cp+22}},
      {SSParamCentralSum3, {0x1.d5e5637444179p+20, 0x1.23d53046477eap+24}},
      {SSParamCentralSum4, {0x1.70b2e44bb25ecp+34, 0x1.449fb17a26622p+34}},
      {SSParamCrossProduct,
       {0x1.cbca31c4da1f6p+22, 0x1.36184fd3eb1a3p+18, 0x1.36184fd3eb1a3p+18, 0x1.ae43101bfffffp+22}},
  });
  // These have bits of their own and are not the doubles rounded: the first third-order sum is
  // 0x1.d5e554p+20, not the 0x1.d5e564p+20 that rounding would give.
  expectMergedBits<float>({
      {SSParamCentralSum2, {0x1.cbca32p+22, 0x1.ae431p+22}},
      {SSParamCentralSum3, {0x1.d5e554p+20, 0x1.23d532p+24}},
      {SSParamCentralSum4, {0x1.70b2e4p+34, 0x1.449fbp+34}},
      {SSParamCrossProduct, {0x1.cbca32p+22, 0x1.36184cp+18, 0x1.36184cp+18, 0x1.ae431p+22}},
  });
}

}  // namespace
