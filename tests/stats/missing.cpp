// Simulated values for missing ones.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "tests/support/stats_task.hpp"

namespace {

constexpr double unknown = -NAN;

// Observations with their values and those that are to be missing, and the results of a call
template <class T>
class Missing : public StatsTask<T> {
 public:
  std::vector<T>&params = this->array(SSParamMissingValueParams, 5), &sets, &estimates;

  template <class F>
  Missing(std::int64_t p, std::int64_t n, std::int64_t storage, std::int64_t sets, std::int64_t rounds,
          F value)
      : StatsTask<T>(p, n, storage, value),
        sets(this->array(SSParamSimulatedSets, sets * count())),
        estimates(this->array(SSParamEstimates, sets * rounds * p * (p + 3) / 2)) {
    this->integer(SSParamMissingValueParamCount) = 5;
    this->integer(SSParamSimulatedSetCount) = this->sets.size();
    this->integer(SSParamEstimateCount) = estimates.size();
    params = {0, T(rounds), 0, T(sets), T(count())};
  }
  std::int64_t count() const {
    return std::count_if(this->x.begin(), this->x.end(), [](T value) { return std::isnan(value); });
  }
  int run() { return this->call(_ebodSSMissingValues, _ebosSSMissingValues, 0, SSMethodMissingValues); }
};

template <class T>
struct MissingValues : testing::Test {};
using Types = testing::Types<double, float>;
TYPED_TEST_SUITE(MissingValues, Types);

// Of three variables with correlations of a half the last is missing wherever the first is large, so that its
// observed mean is far too low. Units and distance from zero must not matter.
TYPED_TEST(MissingValues, MeansAndCovariancesOfTheCompleteData) {
  using T = TypeParam;
  constexpr std::int64_t p = 3, n = 5000, count = 40;
  constexpr bool isDouble = sizeof(T) == sizeof(double);
  struct {
    double unit, center;
  } const cases[] = {
      {1, 0}, {1, isDouble ? 1e7 : 1e3}, {isDouble ? 1e-100 : 1e-15, 0}, {isDouble ? 1e100 : 1e15, 0}};
  for (const auto& [unit, center] : cases)
    for (const std::int64_t storage : {SSStorageRows, SSStorageColumns}) {
      std::mt19937 random(1);
      std::normal_distribution<double> normal;
      std::vector<double> complete(p * n);
      double mean = 0, square = 0;
      for (std::int64_t i = 0; i < n; ++i) {
        const double common = normal(random);
        for (std::int64_t j = 0; j < p; ++j) complete[i * p + j] = (common + normal(random)) / std::sqrt(2);
        mean += complete[i * p + 2] / n;
        square += complete[i * p + 2] * complete[i * p + 2] / n;
      }
      Missing<T> data(p, n, storage, count, 5, [&](std::int64_t j, std::int64_t i) {
        return j == 2 && complete[i * p] > 0.5 ? unknown : center + unit * complete[i * p + j];
      });
      const std::int64_t missing = data.count();
      ASSERT_EQ(data.run(), 0);
      EXPECT_EQ(data.count(), 0);  // the last set stands in the data
      double drawnMean = 0, drawnVariance = 0, drawnCovariance = 0;
      for (std::int64_t k = 0; k < count * 5; ++k) {
        const T* const estimate = &data.estimates[k * p * (p + 3) / 2];
        drawnMean += (estimate[2] - center) / unit / (count * 5);
        drawnVariance += estimate[p + 5] / unit / unit / (count * 5);
        drawnCovariance += estimate[p + 2] / unit / unit / (count * 5);
      }
      // A third is missing, of a conditional variance of 2/3: the means scatter by some 0.02.
      EXPECT_NEAR(drawnMean, mean, 0.06);
      EXPECT_NEAR(drawnVariance, square - mean * mean, 0.12);
      EXPECT_NEAR(drawnCovariance, 0.5, 0.08);
      double imputed = 0, expected = 0;
      for (std::int64_t k = 0; k < count * missing; ++k)
        imputed += (data.sets[k] - center) / unit / (count * missing);
      for (std::int64_t i = 0; i < n; ++i)
        expected += complete[i * p] > 0.5 ? complete[i * p + 2] / missing : 0;
      EXPECT_NEAR(imputed, expected, 0.15);
    }
}

// With next to nothing missing the distributions drawn scatter as those of n observations do.
TYPED_TEST(MissingValues, EstimatesScatterAsTheyShould) {
  using T = TypeParam;
  constexpr std::int64_t n = 127, count = 2000;
  Missing<T> data(1, n, SSStorageRows, count, 1, [](std::int64_t, std::int64_t i) {
    return i == 0 ? unknown : std::sqrt(12) * ((i - 0.5) / (n - 1) - 0.5);  // variance 1
  });
  ASSERT_EQ(data.run(), 0);
  double mean[2] = {}, square[2] = {};
  for (std::int64_t k = 0; k < count; ++k)
    for (const int what : {0, 1}) {
      const double value = data.estimates[2 * k + what];
      mean[what] += value / count;
      square[what] += value * value / count;
    }
  const double spread[] = {std::sqrt(square[0] - mean[0] * mean[0]),
                           std::sqrt(square[1] - mean[1] * mean[1])};
  EXPECT_NEAR(mean[0], 0, 5 * std::sqrt(1.0 / n / count));
  EXPECT_NEAR(spread[0], std::sqrt(1.0 / n), 0.01);
  EXPECT_NEAR(mean[1], 1, 0.02);
  EXPECT_NEAR(spread[1], std::sqrt(2.0 / n), 0.015);
}

// Sets have their values observation after observation; equal calls are equal; a strong prior wins.
TEST(MissingValues, SetsAndPriors) {
  const auto value = [](std::int64_t j, std::int64_t i) {
    return (i == 3 && j == 1) || (i == 7 && j == 0) ? unknown : std::sin(i * (j + 2) * 1.7);
  };
  Missing<double> data(2, 30, SSStorageRows, 3, 4, value), other(2, 30, SSStorageColumns, 3, 4, value);
  ASSERT_EQ(data.run(), 0);
  ASSERT_EQ(other.run(), 0);
  EXPECT_EQ(data.sets, other.sets);
  EXPECT_EQ(data.estimates, other.estimates);
  EXPECT_EQ(data(1, 3), data.sets[4]);
  EXPECT_EQ(data(0, 7), data.sets[5]);

  Missing<double> known(2, 30, SSStorageRows, 3, 4, value);
  known.array(SSParamPrior, 7) = {100, -100, 1e9, 1e5, 4e5, 0, 9e5};
  known.integer(SSParamPriorCount) = 7;
  ASSERT_EQ(known.run(), 0);
  const std::vector<double>& last = known.estimates;
  EXPECT_NEAR(last[last.size() - 5], 100, 0.1);
  EXPECT_NEAR(last[last.size() - 4], -100, 0.1);
  EXPECT_NEAR(last[last.size() - 3], 4, 4);  // the data are some hundred away from such a mean
}

// Where the squares of the values would under- or overflow, too
TEST(MissingValues, AnyUnit) {
  constexpr double units[] = {1, 0x1p-700, 0x1p700};
  std::vector<double> sets[3];
  for (const int k : {0, 1, 2}) {
    Missing<double> data(2, 30, SSStorageRows, 2, 4, [=](std::int64_t j, std::int64_t i) {
      return i == 3 + j ? unknown : units[k] * std::sin(i * (j + 2) * 1.7);
    });
    ASSERT_EQ(data.run(), 0);
    for (const double value : data.sets) sets[k].push_back(value / units[k]);
  }
  for (std::size_t i = 0; i < sets[0].size(); ++i) {
    EXPECT_NEAR(sets[1][i], sets[0][i], 1e-12);
    EXPECT_NEAR(sets[2][i], sets[0][i], 1e-12);
  }
}

// A variable that does not vary, or is missing altogether, has no normal distribution, however many sets are
// wanted and whether or not its own values are missing. The marks of missing values survive the failure.
TEST(MissingValues, FailuresLeaveTheMarks) {
  for (const double value : {5.0, 0.1, unknown})
    for (const std::int64_t sets : {1, 10}) {
      Missing<double> data(2, 20, SSStorageRows, sets, 30, [=](std::int64_t j, std::int64_t i) {
        return i == (value == 5 ? j - 1 : j) ? unknown : j == 0 ? value : i % 7;
      });
      const std::int64_t missing = data.count();
      EXPECT_EQ(data.run(), SSStatusPosteriorNotPositive);
      EXPECT_EQ(data.count(), missing);
    }
}

// The first thing that is wrong is what is answered.
TEST(MissingValues, Refusals) {
  StatsTask<double> data(2, 10, SSStorageRows, [](std::int64_t j, std::int64_t i) {
    return i * j == 4 ? unknown : i * (j + 1) % 7;
  });
  const auto run = [&](int method = 0) { return data.call(_ebodSSMissingValues, nullptr, 0, method); };
  EXPECT_EQ(_ebodSSMissingValues(nullptr, 0, SSMethodMissingValues, nullptr), SSStatusNoTask);
  EXPECT_EQ(run(), SSStatusNoMissingValueParams);
  auto& params = data.array(SSParamMissingValueParams, 5);
  EXPECT_EQ(run(), SSStatusNoMissingValueParamCount);
  data.integer(SSParamMissingValueParamCount) = 4;
  EXPECT_EQ(run(), SSStatusBadMissingValueParamCount);
  data.integer(SSParamMissingValueParamCount) = 5;
  EXPECT_EQ(run(), SSStatusNoMissingValueResults);
  auto& sets = data.array(SSParamSimulatedSets, 2);
  EXPECT_EQ(run(), SSStatusNoSimulatedSetCount);
  data.integer(SSParamSimulatedSetCount) = 0;
  EXPECT_EQ(run(), SSStatusNoMissingValueResults);
  data.integer(SSParamSimulatedSetCount) = 3;
  EXPECT_EQ(run(), SSStatusBadMethod);
  params = {0, 0, 0, 2, 2};
  EXPECT_EQ(run(SSMethodMissingValues), SSStatusBadMissingValueCount);
  params = {0, 0, 0, 0.7, 1};
  EXPECT_EQ(run(SSMethodMissingValues), SSStatusBadMissingValueParams);
  params[3] = 2;
  EXPECT_EQ(run(SSMethodMissingValues), SSStatusBadSimulatedSetCount);
  data.integer(SSParamSimulatedSetCount) = 2;
  data.array(SSParamEstimates, 5);
  data.integer(SSParamEstimateCount) = 5;
  EXPECT_EQ(run(SSMethodMissingValues), SSStatusBadEstimateCount);
  EXPECT_EQ(sets[0], data.untouched);
  data.storage = 0;
  EXPECT_EQ(run(), SSStatusBadStorage);
  data.p = 0;
  EXPECT_EQ(run(), SSStatusBadDimension);
}

// A float stands for the count that rounds to it.
TEST(MissingValues, MoreThanFloatsCanCount) {
  StatsTask<float> data(1, (1 << 24) + 1, SSStorageRows, [](auto, auto) { return -NAN; });
  data.array(SSParamMissingValueParams, 5) = {0, 0, 0, 0, 0x1p24f};
  data.integer(SSParamMissingValueParamCount) = 5;
  data[SSParamSimulatedSets];
  data.integer(SSParamSimulatedSetCount) = 1;
  EXPECT_EQ(data.call(nullptr, _ebosSSMissingValues, 0, SSMethodMissingValues),
            SSStatusBadMissingValueParams);
}

}  // namespace
