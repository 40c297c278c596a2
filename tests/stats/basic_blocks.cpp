// Observations in blocks, estimates from sums, matrix storages and threads: the same results by other ways.
#include <algorithm>
#include <cfenv>
#include <cmath>
#include <random>

#include "tests/support/stats_task.hpp"
#include "tests/support/threading.hpp"

namespace {

std::mt19937 random;

// All estimates of the Basic entry with their parameters.
struct Estimate {
  std::uint64_t bit;
  int id;
};
std::vector<Estimate> estimates() {
  std::vector<Estimate> all;
  for (int k = 0; k < 7; ++k) {
    all.push_back({std::uint64_t{SSEstimateMean} << k, SSParamMean + k});
    all.push_back({std::uint64_t{SSEstimateRawSum1} << k, SSParamRawSum1 + k});
  }
  all.push_back({SSEstimateKurtosis, SSParamKurtosis});
  all.push_back({SSEstimateSkewness, SSParamSkewness});
  all.push_back({SSEstimateVariation, SSParamVariation});
  all.push_back({SSEstimateCovariance, SSParamCovariance});
  all.push_back({SSEstimateCorrelation, SSParamCorrelation});
  all.push_back({SSEstimateCrossProduct, SSParamCrossProduct});
  return all;
}
bool isMatrix(int id) {
  return id == SSParamCovariance || id == SSParamCorrelation || id == SSParamCrossProduct;
}

// The largest difference, relative to the largest value.
template <class T>
double distance(const std::vector<T>& a, const std::vector<T>& b) {
  double largest = 0, worst = 0;
  for (std::size_t k = 0; k < a.size(); ++k) {
    largest = std::max<double>(largest, std::fabs(b[k]));
    worst = std::max<double>(worst, std::isnan(a[k]) ? INFINITY : std::fabs(a[k] - b[k]));
  }
  return worst / largest;
}

template <class T>
void registerAll(StatsTask<T>& t, std::int64_t matrixStorage) {
  for (const Estimate& e : estimates()) {
    t.array(e.id, isMatrix(e.id) ? t.p * t.p : t.p);
    if (isMatrix(e.id)) t.integer(e.id + 1) = matrixStorage;
  }
}

// Every estimate alone and random mixtures, of blocks and of all at once. The first block has no variances
// and the second no correlations with a variable that does not vary yet: what is no number there must not
// stay one.
template <class T>
void testBlocks(double tolerance) {
  constexpr std::int64_t p = 3, n = 1248;
  const std::vector<Estimate> all = estimates();
  for (const auto method : {SSMethodOnePass, SSMethodRawMoments, SSMethodGivenMean})
    for (std::size_t trial = 0; trial < 3 * all.size(); ++trial) {
      std::uint64_t wanted = 0;
      for (std::size_t k = 0; k < all.size(); ++k)
        if (trial < all.size() ? k == trial : random() % 3 == 0) wanted |= all[k].bit;
      SCOPED_TRACE(testing::Message() << "method " << method << ", estimates " << std::hex << wanted);
      const std::int64_t storage = random() % 2 ? SSStorageRows : SSStorageColumns,
                         matrixStorage = random() % 3;
      std::gamma_distribution<T> skewed(2);
      StatsTask<T> whole(p, n, storage,
                         [&](auto j, auto i) { return j == 1 && i < 50 ? T(1.7) : j + skewed(random); });
      StatsTask<T> part(p, n, storage, [&](auto, auto) { return 0; });
      if (random() % 2) {
        for (std::int64_t i = 0; i < n; ++i) whole.weights.push_back(T(i ? random() % 4 * 0.5 + 0.25 : 0));
        part.weights.resize(n);
      }
      registerAll(whole, matrixStorage);
      registerAll(part, matrixStorage);
      std::vector<T>& sums = part.array(SSParamWeightSums, 2);
      std::fill(sums.begin(), sums.end(), T(0));
      const bool given = method == SSMethodGivenMean;
      if (given) std::fill(whole[SSParamMean].begin(), whole[SSParamMean].end(), T(2));
      ASSERT_EQ(whole.basic(wanted, method), 0);
      std::int64_t first = 0;
      const int start = part.weights.empty() ? 1 : 2;  // a single observation that counts
      for (const std::int64_t length : {start, 40 - start, 1, 200, 7, 1000}) {
        part.n = length;
        for (std::int64_t i = 0; i < length; ++i) {
          for (std::int64_t j = 0; j < p; ++j) part(j, i) = whole(j, first + i);
          if (!part.weights.empty()) part.weights[i] = whole.weights[first + i];
        }
        first += length;
        // Central sums are taken about the means of their block; only products follow when those change.
        const T mean = T(first == n || !(wanted & 0x100003000) ? 2 : 1.5);
        if (given) std::fill(part[SSParamMean].begin(), part[SSParamMean].end(), mean);
        ASSERT_EQ(part.basic(wanted, method), 0);
      }
      for (const Estimate& e : all)
        if (wanted & e.bit && (!given || isMatrix(e.id) || !(wanted & 0x100003000))) {
          EXPECT_LT(distance(part[e.id], whole[e.id]), tolerance) << "parameter " << e.id;
        }
    }
}
TEST(StatsBlocks, Doubles) { testBlocks<double>(1e-11); }
TEST(StatsBlocks, Floats) { testBlocks<float>(1e-4); }

// The recurrence of the higher central sums needs the lower ones. They are kept where there is room for
// them; a task that has none can take one block only.
TEST(StatsBlocks, LowerCentralSums) {
  StatsTask<double> t(1, 10, SSStorageRows, [](auto, auto i) { return i * i; });
  std::vector<double>& weightSums = t.array(SSParamWeightSums, 2);
  weightSums[0] = 0;
  const double &mean = t[SSParamMean][0], &fourth = t[SSParamCentralSum4][0];
  EXPECT_EQ(t.basic(SSEstimateCentralSum4, SSMethodOnePass), 0);
  const double once = fourth;
  EXPECT_EQ(t.basic(SSEstimateCentralSum4, SSMethodOnePass), SSStatusNoCentralSum3);
  t[SSParamCentralMoment3];
  EXPECT_EQ(t.basic(SSEstimateCentralSum4, SSMethodOnePass), SSStatusNoCentralSum2);
  EXPECT_EQ(fourth, once);
  EXPECT_EQ(mean, 28.5);
  t[SSParamCentralSum2];
  weightSums[0] = 0;
  EXPECT_EQ(t.basic(SSEstimateCentralSum4, SSMethodOnePass), 0);
  EXPECT_EQ(t.basic(SSEstimateCentralSum4, SSMethodOnePass), 0);
  EXPECT_NEAR(fourth, 2 * once, 1e-12 * once);
}

// A float that stands at 2^24 times the weight of an observation does not grow by such weights.
TEST(StatsBlocks, FloatsBeyondTheirCount) {
  for (const float weight : {1.0f, 0x1p-10f}) {
    StatsTask<float> t(1, 1 << 18, SSStorageRows, [](auto, auto) { return 20; });
    if (weight != 1) t.weights.assign(t.n, weight);
    std::vector<float>& weightSums = t.array(SSParamWeightSums, 2);
    for (const auto method : {SSMethodOnePass, SSMethodRawMoments}) {
      weightSums[0] = 0x1p24f * weight;
      weightSums[1] = 0x1p24f * weight * weight;
      t[SSParamMean][0] = 4;
      ASSERT_EQ(t.basic(SSEstimateMean, method), 0);
      EXPECT_EQ(weightSums[0], (0x1p24f + 0x1p18f) * weight);
      EXPECT_NEAR(t[SSParamMean][0], 4 + 16 / 65.0, 1e-5);
    }
  }
}

// Observations that come one by one don't make the means drift.
TEST(StatsBlocks, ManySmallBlocks) {
  StatsTask<float> t(1, 1, SSStorageRows, [](auto, auto) { return 0; });
  std::vector<float>& weightSums = t.array(SSParamWeightSums, 2);
  weightSums[0] = weightSums[1] = 0;
  t[SSParamMean], t[SSParamRawMoment2];
  for (int i = 0; i < 3000000; ++i) {
    t.x[0] = 99 + i % 3;
    ASSERT_EQ(t.basic(SSEstimateMean | SSEstimateRawMoment2, SSMethodOnePass), 0);
  }
  EXPECT_NEAR(t[SSParamMean][0], 100, 0.01);
  EXPECT_NEAR(t[SSParamRawMoment2][0], 10000, 2);
}

// A far value that came first and alone costs the others no digits.
TEST(StatsBlocks, FirstOneFarOut) {
  StatsTask<float> t(1, 1000, SSStorageRows, [](auto, auto i) { return i % 2; });
  for (const float weight : {1.0f, 0x1p-10f}) {
    t.array(SSParamWeightSums, 2) = {weight, weight * weight};
    t[SSParamMean][0] = 3000;
    t[SSParamRawMoment4][0] = 81e12f;
    ASSERT_EQ(t.basic(SSEstimateMean | SSEstimateRawMoment4, SSMethodRawMoments), 0);
    EXPECT_FLOAT_EQ(t[SSParamMean][0], (3000 * weight + 500) / (1000 + weight));
    EXPECT_FLOAT_EQ(t[SSParamRawMoment4][0], (81e12f * weight + 500) / (1000 + weight));
  }
}

// An infinity makes the mean infinite, whichever block it is in. When it comes in the last one, nothing takes
// a trap for invalid operations.
TEST(StatsBlocks, Infinity) {
  for (const std::int64_t n : {10, 10000})
    for (const int infinite : {0, 1, 2})
      for (const auto method : {SSMethodOnePass, SSMethodRawMoments}) {
        SCOPED_TRACE(testing::Message() << n << " in block " << infinite << ", method " << method);
        StatsTask<double> t(1, n, SSStorageRows, [](auto, auto i) { return i % 7; });
        t.array(SSParamWeightSums, 2) = {0, 0};
        t[SSParamMean];
        feclearexcept(FE_ALL_EXCEPT);
        for (int block = 0; block < 3; ++block) {
          t.x[n - 1] = block == infinite ? INFINITY : 1;
          ASSERT_EQ(t.basic(SSEstimateMean, method), 0);
        }
        EXPECT_EQ(t[SSParamMean][0], INFINITY);
        EXPECT_TRUE(infinite < 2 || !fetestexcept(FE_INVALID));
      }
}

// Observations that don't count move no mean either.
TEST(StatsBlocks, WeightsOfZero) {
  StatsTask<float> t(1, 199, SSStorageRows, [](auto, auto) { return 20; });
  t.weights.assign(t.n, 0);
  t.weights[0] = 1;
  std::vector<float>& weightSums = t.array(SSParamWeightSums, 2);
  weightSums[0] = weightSums[1] = 0;
  const float& mean = t[SSParamMean][0];
  for (int i = 0; i < 1000; ++i) ASSERT_EQ(t.basic(SSEstimateMean, SSMethodOnePass), 0);
  EXPECT_NEAR(mean, 20, 1e-4);
}

// What others left in memory doesn't show where the squares of the weights overflow.
TEST(StatsBlocks, HugeWeights) {
  StatsTask<float> t(1000, 4, SSStorageRows, [](auto, auto i) { return i; });
  t.weights.assign(t.n, 1e25f);
  t.array(SSParamWeightSums, 2) = {0, 0};
  t[SSParamMean].assign(t.p, 1);
  t[SSParamCentralSum3];
  std::vector<double>(10000, NAN).clear();  // in memory that the calls get next
  for (int block = 0; block < 2; ++block) ASSERT_EQ(t.basic(SSEstimateCentralSum3, SSMethodGivenMean), 0);
  EXPECT_FLOAT_EQ(t[SSParamCentralSum3][0], 16e25f);
}

TEST(StatsBlocks, FromSums) {
  StatsTask<double> t(3, 4, SSStorageRows, [](auto, auto) { return 0; });
  for (int id = SSParamMean; id <= SSParamVariation; ++id) t[id];
  const auto fill = [&](int id, std::vector<double> values) {
    std::copy(values.begin(), values.end(), t.array(id, values.size()).begin());
  };
  fill(SSParamRawSum1, {8, 12, 10});
  fill(SSParamRawSum2, {20, 40, 30});
  fill(SSParamCentralSum2, {6, 24, 5});
  fill(SSParamCentralSum3, {4, 8, 0});
  fill(SSParamCentralSum4, {12, 24, 10.25});
  fill(SSParamCrossProduct, {6, 12, 24, 3, -6, 5});  // by columns
  t.array(SSParamCovariance, 6), t.array(SSParamCorrelation, 9);
  t.integer(SSParamCrossProductStorage) = t.integer(SSParamCovarianceStorage) = SSMatrixPackedByColumns;
  t.integer(SSParamCorrelationStorage) = SSMatrixFull;
  ASSERT_EQ(t.basic(SSEstimateMean | SSEstimateRawMoment2 | SSEstimateKurtosis | SSEstimateSkewness |
                        SSEstimateVariation | SSEstimateCovariance | SSEstimateCorrelation,
                    SSMethodFromSums),
            0);
  EXPECT_EQ(t[SSParamMean], (std::vector<double>{2, 3, 2.5}));
  EXPECT_EQ(t[SSParamRawMoment2], (std::vector<double>{5, 10, 7.5}));
  EXPECT_EQ(t[SSParamCentralMoment2], (std::vector<double>{2, 8, 5 * (4.0 / 12)}));
  EXPECT_EQ(t[SSParamKurtosis][0], 3 / 4.0 - 3);
  EXPECT_EQ(t[SSParamSkewness][1], 2 / std::sqrt(8.0 * 64));
  EXPECT_EQ(t[SSParamVariation][0], std::sqrt(2.0) / 2);
  EXPECT_LT(distance(t[SSParamCovariance], {2, 4, 8, 1, -2, 5 / 3.0}), 1e-15);
  const double a = 3 / std::sqrt(30.0), b = -6 / std::sqrt(120.0);
  EXPECT_LT(distance(t[SSParamCorrelation], {2, 1, a, 1, 8, b, a, b, 5 / 3.0}), 1e-15);
  EXPECT_EQ(t[SSParamCrossProduct], (std::vector<double>{6, 12, 24, 3, -6, 5}));

  fill(SSParamWeightSums, {8, 16});  // in place of the number of observations
  ASSERT_EQ(t.basic(SSEstimateMean | SSEstimateCentralMoment2, SSMethodFromSums), 0);
  EXPECT_EQ(t[SSParamMean], (std::vector<double>{1, 1.5, 1.25}));
  EXPECT_EQ(t[SSParamCentralMoment2], (std::vector<double>{6 * (8 / 48.0), 24 * (8 / 48.0), 5 * (8 / 48.0)}));
}

TEST(StatsBlocks, MatrixStorages) {
  StatsTask<double> t(4, 30, SSStorageColumns, [](auto j, auto i) { return (i * i + j * i) % 11; });
  t.indices = {1, 1, 0, 1};
  for (int id = SSParamMean; id <= SSParamCorrelation; ++id)
    if (id != SSParamCovarianceStorage) t.array(id, 16);
  t.array(SSParamCrossProduct, 16);
  t.integer(SSParamCovarianceStorage) = 0x105;        // by columns
  t.integer(SSParamCrossProductStorage) = 0x3;        // by rows
  t.integer(SSParamCorrelationStorage) = 0x7FFFFFF0;  // full
  constexpr std::uint64_t matrices = SSEstimateCovariance | SSEstimateCorrelation | SSEstimateCrossProduct;
  ASSERT_EQ(t.basic(matrices, SSMethodOnePass), 0);
  const std::vector<double>&full = t[SSParamCorrelation], &byColumns = t[SSParamCovariance],
        &byRows = t[SSParamCrossProduct];
  const int columns[] = {0, 1, 3, 6, 1, 2, 4, 7, 3, 4, 5, 8, 6, 7, 8, 9},
            rows[] = {0, 1, 2, 3, 1, 4, 5, 6, 2, 5, 7, 8, 3, 6, 8, 9};
  for (int j = 0; j < 4; ++j)
    for (int k = 0; k < 4; ++k) {
      const int at = 4 * j + k;
      const double covariance = byColumns[columns[at]], product = byRows[rows[at]];
      if (j == 2 || k == 2) {
        EXPECT_EQ(full[at], t.untouched);
        EXPECT_EQ(covariance, t.untouched);
        EXPECT_EQ(product, t.untouched);
      } else {
        const double scale = j == k ? 1 : std::sqrt(full[5 * j] * full[5 * k]);
        EXPECT_NEAR(covariance, full[at] * scale, 1e-14);
        EXPECT_NEAR(product, covariance * 29, 1e-12);
      }
    }
}

// As many threads as the work is worth, and the same matrix from one, from several with a matrix each, and
// from several that share a wide one.
TEST(StatsBlocks, Threads) {
  const struct {
    std::int64_t p, n;
    std::uint64_t estimates;
    int offered, used;
  } cases[] = {
      {1, 100, SSEstimateMean, 8, 1},         {1, 100000, SSEstimateMean, 100, 12},
      {1, 100000, SSEstimateMean, 3, 3},      {90, 40, SSEstimateCovariance, 8, 2},
      {70, 15, SSEstimateCovariance, 8, 1},   {20, 5000, SSEstimateCovariance, 4, 4},
      {300, 200, SSEstimateCovariance, 5, 5},
  };
  for (const auto& c : cases)
    for (const std::int64_t storage : {SSStorageRows, SSStorageColumns}) {
      StatsTask<double> t(c.p, c.n, storage, [](auto j, auto i) { return (j * 31 + i) * (i % 17) % 101; });
      t[SSParamMean];
      t.array(SSParamCovariance, c.p * c.p);
      t.integer(SSParamCovarianceStorage) = SSMatrixFull;
      std::vector<double>& weightSums = t.array(SSParamWeightSums, 2);
      // The second time continues from the first, with other means.
      const auto twice = [&](std::uint64_t method, const zyn_threading* threading) {
        weightSums[0] = weightSums[1] = 0;
        int status = 0;
        for (int time = 0; time < 2; ++time) {
          status += t.basic(c.estimates, method, threading);
          std::reverse(t.x.begin(), t.x.end());
        }
        return status;
      };
      twice(SSMethodOnePass, nullptr);
      const std::vector<double> mean = t[SSParamMean], covariance = t[SSParamCovariance];
      services::threads = c.offered;
      for (const zyn_threading* threading : {&services::parallel, &services::shuffled})
        for (const auto method : {SSMethodOnePass, SSMethodRawMoments}) {
          services::calls.clear();
          ASSERT_EQ(twice(method, threading), 0);
          ASSERT_EQ(services::calls.size(), 2u);
          EXPECT_EQ(services::calls[0].threads, c.used) << c.p << " x " << c.n;
          EXPECT_LT(distance(t[SSParamMean], mean), 1e-13);
          EXPECT_LT(distance(t[SSParamCovariance], covariance), 1e-12)
              << c.p << " x " << c.n << " method " << method;
        }
    }
}

}  // namespace
