// Outliers, tiny and huge units and weights: nothing of this may change what the estimates say.
#include <cmath>
#include <random>

#include "tests/support/stats_task.hpp"

namespace {

template <class T>
struct Units : testing::Test {
  static constexpr bool isDouble = sizeof(T) == sizeof(double);
  static constexpr double near = isDouble ? 1e-12 : 1e-4;
};
using Types = testing::Types<double, float>;
TYPED_TEST_SUITE(Units, Types);

// Covariances are made of deviations from some point. An outlier must not be that point.
TYPED_TEST(Units, OutlierAtTheStart) {
  using T = TypeParam;
  constexpr std::int64_t n = 4000;
  const double far = this->isDouble ? 1e9 : 1e3;
  for (const std::int64_t firstBlock : {n, std::int64_t{1}}) {
    std::mt19937 random(1);
    std::normal_distribution<double> normal;
    StatsTask<T> data(1, n, SSStorageRows, [&](auto, auto i) { return i ? normal(random) : far; });
    data.weights.assign(n, 1);
    data.weights[0] = 1e-4 / far;
    double weight = 0, mean = 0, square = 0;
    for (std::int64_t i = 0; i < n; ++i) weight += data.weights[i], mean += data.weights[i] * data.x[i];
    mean /= weight;
    for (std::int64_t i = 0; i < n; ++i) square += data.weights[i] * std::pow(data.x[i] - mean, 2);
    data[SSParamMean];
    auto& products = data[SSParamCrossProduct];
    data.integer(SSParamCrossProductStorage) = SSMatrixFull;
    data.array(SSParamWeightSums, 2) = {0, 0};
    data.n = firstBlock;
    ASSERT_EQ(data.basic(SSEstimateCrossProduct, SSMethodRawMoments), 0);
    if (firstBlock < n) {  // the rest in a second call
      data.n = n - firstBlock;
      data.x.erase(data.x.begin());
      data.weights.erase(data.weights.begin());
      const T* const before = data.x.data();
      ASSERT_EQ(before, data.x.data());
      ASSERT_EQ(data.basic(SSEstimateCrossProduct, SSMethodRawMoments), 0);
    }
    EXPECT_NEAR(products[0] / square, 1, this->near);
  }
}

TYPED_TEST(Units, SkewnessAndCorrelation) {
  using T = TypeParam;
  constexpr std::int64_t n = 500;
  std::mt19937 random(1);
  std::gamma_distribution<double> gamma(1);
  std::vector<double> x(2 * n);
  for (std::int64_t i = 0; i < n; ++i) {
    x[i] = gamma(random);
    x[n + i] = x[i] + gamma(random);
  }
  double usual[2];
  for (const double unit : {1.0, this->isDouble ? 1e-90 : 1e-12, this->isDouble ? 1e90 : 1e10})
    for (const auto method : {SSMethodOnePass, SSMethodRawMoments}) {
      StatsTask<T> data(2, n / 2, SSStorageRows, [&](auto j, auto i) { return unit * x[j * n + i]; });
      for (const int id :
           {SSParamMean, SSParamRawMoment2, SSParamRawMoment3, SSParamCentralMoment2, SSParamCentralMoment3})
        data[id];
      const T &skewness = data[SSParamSkewness][1], &correlation = data.array(SSParamCorrelation, 4)[1];
      data.integer(SSParamCorrelationStorage) = SSMatrixFull;
      data.array(SSParamWeightSums, 2) = {0, 0};
      ASSERT_EQ(data.basic(SSEstimateCorrelation, method), 0);
      for (std::int64_t j : {0, 1})
        for (std::int64_t i = 0; i < n / 2; ++i) data(j, i) = unit * x[j * n + n / 2 + i];
      ASSERT_EQ(data.basic(SSEstimateCorrelation, method), 0);
      const double joined = correlation;
      data[SSParamWeightSums] = {0, 0};
      ASSERT_EQ(data.basic(SSEstimateSkewness, method), 0);
      if (unit == 1) usual[0] = joined, usual[1] = skewness;
      EXPECT_NEAR(joined, usual[0], this->near) << unit;
      EXPECT_NEAR(skewness, usual[1], 100 * this->near) << unit;
    }
}

TYPED_TEST(Units, HugeAndTinyWeights) {
  using T = TypeParam;
  for (const double weight : {1.0, 1e17, 1e-18})
    for (const auto method : {SSMethodOnePass, SSMethodRawMoments}) {
      StatsTask<T> data(1, 1000, SSStorageRows, [](auto, auto i) { return i % 2 ? 1 : -1; });
      data.weights.assign(data.n, weight);
      data[SSParamMean];
      data[SSParamRawMoment2];
      const T& variance = data[SSParamCentralMoment2][0];
      ASSERT_EQ(data.basic(SSEstimateCentralMoment2, method), 0);
      EXPECT_NEAR(variance, 1000 / 999.0, 10 * this->near) << weight;
    }
}

// Long data are put together from pieces, whose weights may have no fourth power.
TYPED_TEST(Units, FourthMomentsOfManyWithHugeAndTinyWeights) {
  using T = TypeParam;
  for (const double weight : {1.0, this->isDouble ? 1e150 : 1e14, this->isDouble ? 1e-150 : 1e-16}) {
    StatsTask<T> data(1, 20000, SSStorageRows, [](auto, auto i) { return i % 4 ? 0 : 4; });
    data.weights.assign(data.n, weight);
    for (int id = SSParamMean; id <= SSParamCentralMoment4; ++id) data[id];
    ASSERT_EQ(data.basic(SSEstimateCentralMoment3 | SSEstimateCentralMoment4, SSMethodOnePass), 0);
    EXPECT_NEAR(data[SSParamCentralMoment3][0], 6, 100 * this->near) << weight;
    EXPECT_NEAR(data[SSParamCentralMoment4][0], 21, 100 * this->near) << weight;
  }
}

// All forms of an estimate that the task has arrays for go on from block to block.
TYPED_TEST(Units, OtherFormsInLaterBlocks) {
  using T = TypeParam;
  StatsTask<T> data(1, 3, SSStorageRows, [](auto, auto i) { return i; });
  const T &mean = data[SSParamMean][0], &sum = data[SSParamRawSum1][0],
          &covariance = data[SSParamCovariance][0], &products = data[SSParamCrossProduct][0];
  data.integer(SSParamCovarianceStorage) = data.integer(SSParamCrossProductStorage) = SSMatrixFull;
  data.array(SSParamWeightSums, 2) = {0, 0};
  ASSERT_EQ(data.basic(SSEstimateMean | SSEstimateCovariance, SSMethodOnePass), 0);
  data.x = {3, 4, 5};
  ASSERT_EQ(data.basic(SSEstimateRawSum1 | SSEstimateCrossProduct, SSMethodOnePass), 0);
  EXPECT_EQ(sum, 15);
  EXPECT_EQ(mean, T(2.5));
  EXPECT_NEAR(products, 17.5, 1e-5);
  EXPECT_NEAR(covariance, 3.5, 1e-5);
}

}  // namespace
