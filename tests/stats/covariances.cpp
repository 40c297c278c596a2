// Covariances by group, partial covariances, and correlation matrices made valid.
#include <gtest/gtest.h>
#include <malloc.h>

#include <cfenv>
#include <cmath>
#include <random>

#include "tests/support/stats_task.hpp"
#include "tests/support/threading.hpp"

namespace {

// Checks pooled and group covariances, partial covariances, and the repair of correlation matrices
// with negative eigenvalues, in full and packed storage. A test fills a StatsTask, hands it index
// vectors through __eboiSSEditTask and arrays through data[...] or data.array, sets the storage of
// each matrix, and then passes the entry points for double and float to data.call, or nullptr for
// a type it does not use. Expected values come from separate runs of data.basic, sums in double or
// algebra. The last test walks through the order in which wrong input is refused.
constexpr std::int64_t storages[] = {SSMatrixFull, SSMatrixPackedByColumns, SSMatrixPackedByRows};

// Element (j, k), j <= k, of a matrix in that storage
template <class T>
T& element(std::vector<T>& values, std::int64_t storage, std::int64_t p, std::int64_t j, std::int64_t k) {
  // For p = 3, element (0, 2) is at 6 in full storage, at 3 packed by columns and at 2 packed by
  // rows. In a full matrix this reaches one of two mirrored places; whoever needs the other has to
  // fill or check it.
  return values[storage == SSMatrixFull              ? j + k * p
                : storage == SSMatrixPackedByColumns ? k * (k + 1) / 2 + j
                                                     : j * p - j * (j - 1) / 2 + k - j];
}

template <class T>
struct Covariances : testing::Test {};
using Types = testing::Types<double, float>;
TYPED_TEST_SUITE(Covariances, Types);

// Groups 0, 1 and 3, of which the last has half of the observations; nobody is in group 2. Group 1 is not
// wanted.
TYPED_TEST(Covariances, GroupsAreAsIfAlone) {
  using T = TypeParam;
  // Of four observations in a row, the first is in group 0, the third in group 1, and the second
  // and fourth in group 3.
  const auto groupOf = [](std::int64_t i) { return i % 2 ? 3 : i / 2 % 2; };
  for (const std::int64_t p : {1, 3, 13})
    for (const std::int64_t n : {400, 200004})  // of which the second takes another way
      for (const bool weighted : {false, true}) {
        if (n > 400 && p == 13) continue;
        const double far = sizeof(T) == sizeof(double) ? 1e9 : 1e4;  // with a spread of 1
        // Group 3 of the last variable lies at far * (p + 2), so largest bounds the values. The
        // tolerance is two roundings at that size: about 2e-6 for double with p = 1, against a
        // variance of 1.
        const double largest = far * (p + 3), near = 2 * largest * std::numeric_limits<T>::epsilon();
        std::mt19937 random(1);
        std::normal_distribution<double> normal;
        const std::int64_t storage = weighted ? SSStorageColumns : SSStorageRows;
        StatsTask<T> all(p, n, storage, [&](std::int64_t j, std::int64_t i) {
          return far * (j + groupOf(i)) + normal(random);
        });
        for (std::int64_t i = 0; weighted && i < n; ++i) all.weights.push_back(1 + i % 5);
        // wanted is indexed by group. Only groups 0 and 3 get a place in the output, one behind
        // the other, so the arrays below have room for two groups, not four.
        std::vector<std::int64_t> groups(n), wanted = {1, 0, 0, 1};
        for (std::int64_t i = 0; i < n; ++i) groups[i] = groupOf(i);
        __eboiSSEditTask(all.task(), SSParamGroupIndices, groups.data());
        __eboiSSEditTask(all.task(), SSParamGroupCovarianceIndices, wanted.data());
        all.integer(SSParamGroupCovarianceStorage) = SSMatrixPackedByRows;
        all.integer(SSParamPooledCovarianceStorage) = SSMatrixPackedByColumns;
        const std::int64_t size = p * (p + 1) / 2;
        auto& means = all.array(SSParamGroupMeans, 2 * p);
        auto& covariances = all.array(SSParamGroupCovariances, 2 * size);
        auto& pooledMean = all[SSParamPooledMean];
        auto& pooled = all.array(SSParamPooledCovariance, size);
        services::threads = 3;
        ASSERT_EQ(all.call(_ebodSSPooledCovariance, _ebosSSPooledCovariance,
                           SSEstimatePooledCovariance | SSEstimateGroupCovariance, SSMethodPooledCovariance,
                           &services::parallel),
                  0);

        // The pooled mean is the mean of group means by their weights, the pooled covariance that
        // of group covariances by their divisors. Group 1 counts in both, though it has no output
        // of its own.
        double weightSum = 0, divisorSum = 0;
        std::vector<double> meanSum(p), productSum(size);
        for (const int group : {0, 1, 3}) {
          std::vector<std::int64_t> members;
          for (std::int64_t i = 0; i < n; ++i)
            if (groups[i] == group) members.push_back(i);
          StatsTask<T> alone(p, std::ssize(members), storage,
                             [&](std::int64_t j, std::int64_t i) { return all(j, members[i]); });
          for (const std::int64_t i : members)
            if (weighted) alone.weights.push_back(all.weights[i]);
          auto& mean = alone[SSParamMean];
          auto& covariance = alone.array(SSParamCovariance, p * p);
          auto& weights = alone.array(SSParamWeightSums, 2);
          weights = {0, 0};
          alone.integer(SSParamCovarianceStorage) = SSMatrixFull;
          ASSERT_EQ(alone.basic(SSEstimateCovariance, SSMethodOnePass), 0);
          // The divisor that basic used for this group: 100 observations without weights give 100
          // - 100 / 100 = 99. Multiplying by it turns the covariance back into a sum of products.
          const double divisor = weights[0] - weights[1] / weights[0];
          weightSum += weights[0];
          divisorSum += divisor;
          // Place among the wanted groups. It is not used for group 1.
          const int rank = group == 0 ? 0 : 1;
          for (std::int64_t k = 0; k < p; ++k) {
            meanSum[k] += weights[0] * mean[k];
            if (group != 1) {
              // Means get a wider tolerance than covariances, growing with the root of n: 20 times
              // near for 400 observations.
              EXPECT_NEAR(means[rank * p + k], mean[k], std::sqrt(n) * near);
            }
            for (std::int64_t j = 0; j <= k; ++j) {
              // The same order as SSMatrixPackedByColumns, so the pooled matrix can be compared
              // place by place below.
              productSum[k * (k + 1) / 2 + j] += covariance[j + k * p] * divisor;
              if (group == 1) continue;
              // element() counts from the start of a vector, so the group's matrix is cut out
              // first.
              std::vector<T> own(covariances.begin() + rank * size, covariances.begin() + (rank + 1) * size);
              EXPECT_NEAR(element(own, SSMatrixPackedByRows, p, j, k), covariance[j + k * p], near);
            }
          }
        }
        for (std::int64_t j = 0; j < p; ++j)
          EXPECT_NEAR(pooledMean[j], meanSum[j] / weightSum, std::sqrt(n) * near);
        for (std::int64_t k = 0; k < size; ++k) EXPECT_NEAR(pooled[k], productSum[k] / divisorSum, near);
      }
}

TEST(Covariances, ManyFloatsKeepTheirVariance) {
  std::mt19937 random(1);
  std::normal_distribution<float> normal(100);
  // The sum comes to 1e9, where neighbouring floats are 64 apart: adding 100 to a single float sum
  // would add 128. Results have to stay within about six standard errors, which are 3e-4 for the
  // mean and 4.5e-4 for the variance.
  StatsTask<float> data(1, 10'000'000, SSStorageRows,
                        [&](std::int64_t, std::int64_t) { return normal(random); });
  std::vector<std::int64_t> groups(data.n);
  __eboiSSEditTask(data.task(), SSParamGroupIndices, groups.data());
  data.integer(SSParamPooledCovarianceStorage) = SSMatrixFull;
  auto& mean = data[SSParamPooledMean];
  auto& variance = data[SSParamPooledCovariance];
  ASSERT_EQ(data.call(nullptr, _ebosSSPooledCovariance, SSEstimatePooledCovariance, SSMethodPooledCovariance),
            0);
  EXPECT_NEAR(mean[0], 100, 2e-3);
  EXPECT_NEAR(variance[0], 1, 3e-3);
}

// Of two variables in a single group: the packed matrix
template <class T>
std::vector<T> pooledCovariance(StatsTask<T>& data) {
  // All zeros, so everyone is in group 0 and the pooled covariance is the ordinary one.
  std::vector<std::int64_t> groups(data.n);
  __eboiSSEditTask(data.task(), SSParamGroupIndices, groups.data());
  data.integer(SSParamPooledCovarianceStorage) = SSMatrixPackedByRows;
  data[SSParamPooledMean];
  // In the order variance of the first variable, covariance, variance of the second.
  const std::vector<T>& pooled = data.array(SSParamPooledCovariance, 3);
  // EXPECT and not ASSERT, which returns without a value and so does not compile in a function
  // that returns one.
  EXPECT_EQ(data.call(_ebodSSPooledCovariance, _ebosSSPooledCovariance, SSEstimatePooledCovariance,
                      SSMethodPooledCovariance),
            0);
  return pooled;
}

// Beside them a variable that never changes: no digit of its mean may become a spread.
TEST(Covariances, ManyValuesFarFromZero) {
  for (const double step : {0x1p-20, 0x1p-25}) {
    // From 2^26 on doubles are 2^-26 apart, so both steps are held exactly and any error in the
    // result comes from the summation.
    StatsTask<double> data(2, 1'000'000, SSStorageRows,
                           [&](auto j, auto i) { return j ? 0.1 : 0x1p26 + i * step; });
    const std::vector<double> pooled = pooledCovariance(data);
    // The variance of 0, 1, ..., n - 1 with divisor n - 1 is n (n + 1) / 12: for 0 and 1 it is 2 *
    // 3 / 12 = 0.5.
    EXPECT_NEAR(pooled[0] / (step * step * data.n * (data.n + 1) / 12), 1, 5e-12) << step;
    EXPECT_EQ(pooled[1], 0);
    EXPECT_EQ(pooled[2], 0);
  }
}

// Summed about zero they would lose up to five digits.
TEST(Covariances, SomeSpreadsFromZero) {
  // Both variables go up and down together by 1 about their means, 21.1 and 501.1, so both
  // variances and the covariance are 2000 / 1999.
  StatsTask<double> data(2, 2000, SSStorageRows,
                         [](auto j, auto i) { return (j ? 500.1 : 20.1) + i % 2 * 2; });
  for (const double covariance : pooledCovariance(data)) EXPECT_NEAR(covariance, 2000 / 1999.0, 1e-15);
}

// Twenty spreads from zero direct sums of floats have lost digits already, and thousands away a running mean
// has too few as well, above all of ascending values. The first weights have rounded reciprocals, in short
// groups and in long ones.
TEST(Covariances, FloatsFarFromZero) {
  std::mt19937 random(1);
  std::normal_distribution<double> normal;
  for (const auto& [n, far] : {std::pair(4000, 20.0), {5000, 3000.0}, {1000, 1e6}, {100'000, 1e6}}) {
    StatsTask<float> data(2, n, SSStorageRows,
                          [&, far = far](auto j, auto) { return j ? 7.1 : far + normal(random); });
    // Storage by rows keeps the first variable in n adjacent places, which end where the second
    // one starts. Only the first is sorted, and before the weights are added.
    if (n == 5000) std::sort(&data(0, 0), &data(1, 0));
    double weights = 0, squares = 0, mean = 0, products = 0;
    for (int i = 0; i < n; ++i) {
      // The weight is read back as the float that was stored, and far is taken off in double, so
      // the expected value has the rounding of the data but none of float sums.
      const double w = data.weights.emplace_back(0.7 + i % 7), x = data(0, i) - far, before = mean;
      weights += w;
      squares += w * w;
      mean += (x - mean) * w / weights;
      // One deviation is from the mean before this value, the other from the mean after it; their
      // product is just what the value adds. For 0 and then 2 with weights 1 it is 2 * 1 = 2, the
      // squares of -1 and 1 together.
      products += w * (x - before) * (x - mean);
    }
    const std::vector<float> pooled = pooledCovariance(data);
    EXPECT_NEAR(pooled[0] / (products / (weights - squares / weights)), 1, 1e-4) << n;
    EXPECT_EQ(pooled[1], 0) << n;
    EXPECT_EQ(pooled[2], 0) << n;
  }
}

// What earlier calls leave in memory takes no part, not even in errors.
TEST(Covariances, OfFewObservationsRaiseNoErrors) {
  mallopt(M_PERTURB, 130);  // fills all new memory with large numbers
  StatsTask<float> task(2, 10, SSStorageRows, [](std::int64_t j, std::int64_t i) { return 5 + i * j % 7; });
  task[SSParamMean], task.array(SSParamCovariance, 4);
  task.integer(SSParamCovarianceStorage) = SSMatrixFull;
  feclearexcept(FE_ALL_EXCEPT);
  // From here on a division by zero, an invalid operation or an overflow stops the program with
  // SIGFPE at the spot, instead of just setting a flag. Underflow and inexact results stay
  // allowed.
  feenableexcept(FE_DIVBYZERO | FE_INVALID | FE_OVERFLOW);
  const int status = task.basic(SSEstimateCovariance, SSMethodOnePass);
  // Traps and memory filling are both switched off before the status is checked, so neither
  // reaches gtest or later tests.
  fedisableexcept(FE_ALL_EXCEPT);
  mallopt(M_PERTURB, 0);
  EXPECT_EQ(status, 0);
}

// Packed matrices close up over variables that are left out.
TEST(Covariances, OfSelectedVariables) {
  for (const std::int64_t storage : storages) {
    StatsTask<double> data(3, 5, SSStorageRows, [](std::int64_t j, std::int64_t i) { return i * j; });
    // Variable 0 is left out. The others are 0 to 4 and its double, with means 2 and 4, variances
    // 2.5 and 10 and covariance 5.
    data.indices = {0, 1, 1};
    std::vector<std::int64_t> groups(5);
    __eboiSSEditTask(data.task(), SSParamGroupIndices, groups.data());
    data.integer(SSParamPooledCovarianceStorage) = storage;
    auto& mean = data[SSParamPooledMean];
    auto& pooled = data.array(SSParamPooledCovariance, 9);
    ASSERT_EQ(
        data.call(_ebodSSPooledCovariance, nullptr, SSEstimatePooledCovariance, SSMethodPooledCovariance), 0);
    const double no = data.untouched;
    EXPECT_EQ(mean, (std::vector{no, 2.0, 4.0}));
    // A full matrix keeps its places and leaves row and column 0 as they were. Packed ones use the
    // first three places, and for two variables both packings have the same order.
    EXPECT_EQ(pooled, storage == SSMatrixFull ? (std::vector{no, no, no, no, 2.5, 5.0, no, 5.0, 10.0})
                                              : (std::vector{2.5, 5.0, 10.0, no, no, no, no, no, no}));
  }
}

// Of x = u + z, y = v - 2 z and z, with independent u, v and z of variances 1, 4 and 9
TYPED_TEST(Covariances, PartialWithoutWhatOthersExplain) {
  using T = TypeParam;
  // For example x has 1 + 9 = 10, y has 4 + 4 * 9 = 40, and together they have -2 * 9 = -18. Given
  // z, what is left is 10 - 81 / 9 = 1, 40 - 324 / 9 = 4 and -18 + 162 / 9 = 0.
  constexpr double covariance[4][4] = {{10, -18, 9, 5}, {-18, 40, -18, 5}, {9, -18, 9, 5}, {5, 5, 5, 5}};
  for (const bool correlation : {false, true})
    for (const std::int64_t storage : storages)
      for (const double unit : {1.0, sizeof(T) == sizeof(double) ? 1e-180 : 1e-24}) {
        StatsTask<T> data(4, 1, SSStorageRows, [](std::int64_t, std::int64_t) { return 0; });
        // 1 asks for a variable, -1 holds it fixed and 0 leaves it out. The last variable goes
        // with all others, so it would show if it took part.
        std::vector<std::int64_t> roles = {1, 1, -1, 0};
        __eboiSSEditTask(data.task(), SSParamPartialCovIndices, roles.data());
        auto& given = data.array(correlation ? SSParamCorrelation : SSParamCovariance, 16);
        data.integer(correlation ? SSParamCorrelationStorage : SSParamCovarianceStorage) = storage;
        for (int k = 0; k < 4; ++k)
          for (int j = 0; j <= k; ++j) {
            // A matrix given as correlations has them beside the diagonal but variances on it, so
            // only the diagonal carries the unit. The square of the small unit is 0 in either
            // type.
            const double scale =
                correlation && j != k ? 1 / std::sqrt(covariance[j][j] * covariance[k][k]) : unit;
            element(given, storage, 4, j, k) = covariance[j][k] * scale;
            if (storage == SSMatrixFull) given[k + 4 * j] = given[j + 4 * k];
          }
        data.integer(SSParamPartialCovarianceStorage) = data.integer(SSParamPartialCorrelationStorage) =
            storage;
        auto& partial = data.array(SSParamPartialCovariance, 4);
        auto& partialCorrelation = data.array(SSParamPartialCorrelation, 4);
        ASSERT_EQ(
            data.call(_ebodSSPartialCovariance, _ebosSSPartialCovariance,
                      SSEstimatePartialCovariance | SSEstimatePartialCorrelation, SSMethodPartialCovariance),
            0);
        const double near = 4 * 40 * std::numeric_limits<T>::epsilon();
        // The partial correlation matrix too has variances on its diagonal, in the unit of the
        // data. Its other elements have no unit, so the last check does not divide.
        for (auto* result : {&partial, &partialCorrelation}) {
          EXPECT_NEAR(element(*result, storage, 2, 0, 0) / unit, 1, near);
          EXPECT_NEAR(element(*result, storage, 2, 1, 1) / unit, 4, near);
        }
        EXPECT_NEAR(element(partial, storage, 2, 0, 1) / unit, 0, near);
        EXPECT_NEAR(element(partialCorrelation, storage, 2, 0, 1), 0, near);
      }
}

// Nothing can be held fixed along with a copy of itself, or with its parts, of which rounding may leave a
// little variance, nor what never changes. A total that differs a little from the sum of its parts can.
TYPED_TEST(Covariances, PartialGivenWhatDependsOnEachOther) {
  using T = TypeParam;
  constexpr double small = sizeof(T) == sizeof(double) ? 1e-3 : 0.1;
  std::mt19937 random(1);
  std::normal_distribution<double> normal;
  for (const int kind : {0, 1, 2, 3})
    for (int set = 0; set < 50; ++set) {
      StatsTask<T> data(4, 100, SSStorageRows, [&](auto, auto) { return normal(random); });
      for (std::int64_t i = 0; i < data.n; ++i) {
        // By kind: never changing, a copy, the sum of two others, and nearly that sum. The last
        // needs the random number still in variable 3, so all are worked out before it is
        // overwritten.
        const T total = data(1, i) + data(2, i),
                values[] = {0, data(1, i), total, total + T(small) * data(3, i)};
        data(3, i) = values[kind];
      }
      const bool correlation = set % 2;
      data[SSParamMean];
      data.array(correlation ? SSParamCorrelation : SSParamCovariance, 16);
      auto& partial = data.array(SSParamPartialCovariance, 1);
      data.integer(correlation ? SSParamCorrelationStorage : SSParamCovarianceStorage) =
          data.integer(SSParamPartialCovarianceStorage) = SSMatrixFull;
      ASSERT_EQ(data.basic(correlation ? SSEstimateCorrelation : SSEstimateCovariance, SSMethodOnePass), 0);
      std::vector<std::int64_t> roles = {1, -1, -1, -1};
      __eboiSSEditTask(data.task(), SSParamPartialCovIndices, roles.data());
      const int status = data.call(_ebodSSPartialCovariance, _ebosSSPartialCovariance,
                                   SSEstimatePartialCovariance, SSMethodPartialCovariance);
      if (kind == 3) {
        EXPECT_EQ(status, 0);
        // Variable 0 is independent of the others, so holding them fixed leaves its variance near
        // 1. The wide tolerance is for the chance in 100 observations, not for rounding.
        EXPECT_NEAR(partial[0], 1, 0.6);
      } else {
        EXPECT_EQ(status, SSStatusNotFactorized) << kind << ", " << set;
        EXPECT_EQ(partial[0], data.untouched);
      }
    }
}

// Three variables cannot all oppose each other by more than a half, nor p by more than 1 / (p - 1).
TYPED_TEST(Covariances, ParametrizedWithoutNegativeEigenvalues) {
  using T = TypeParam;
  for (const int p : {3, 80})
    for (const std::int64_t from : storages)
      for (const std::int64_t to : storages)
        for (const double given : {1.8 / (p - 1), 0.8 / (p - 1)}) {
          StatsTask<T> data(p, 1, SSStorageRows, [](std::int64_t, std::int64_t) { return 0; });
          auto &bad = data.array(SSParamCorrelation, p * p), &good = data.array(SSParamParametrized, p * p);
          data.integer(SSParamCorrelationStorage) = from;
          data.integer(SSParamParametrizedStorage) = to;
          // Only elements with j <= k are set, in full storage too, where the mirrored half is
          // left as it was.
          for (int k = 0; k < p; ++k)
            for (int j = 0; j <= k; ++j) element(bad, from, p, j, k) = j == k ? 1 : -given;
          ASSERT_EQ(
              data.call(_ebodSSCorParametrization, _ebosSSCorParametrization, 0, SSMethodCorParametrization),
              0);
          for (int k = 0; k < p; ++k)
            for (int j = 0; j <= k; ++j) {
              // Without its negative eigenvalue the matrix has (1 + r)(p - 1) / p on the diagonal
              // and -(1 + r) / p beside it. Scaled back to a diagonal of 1, that is -1 / (p - 1),
              // whatever r was: -0.5 for p = 3.
              const double expected = j == k ? 1 : -std::min(given, 1.0 / (p - 1));
              EXPECT_NEAR(element(good, to, p, j, k), expected, sizeof(T) == sizeof(double) ? 1e-13 : 1e-5);
              if (to == SSMatrixFull) {
                EXPECT_EQ(good[k + p * j], good[j + p * k]);
              }
            }
        }
}

// The first thing that is wrong is what is answered, and nothing is written.
TEST(Covariances, Refusals) {
  StatsTask<double> data(3, 5, SSStorageRows, [](std::int64_t j, std::int64_t i) { return i * j; });
  // Method 0 is not valid, but it is looked at after the arrays and storages, so these calls can
  // leave it out until the rest is there.
  const auto pooled = [&](std::uint64_t estimates, int method = 0) {
    return data.call(_ebodSSPooledCovariance, nullptr, estimates, method);
  };
  EXPECT_EQ(_ebodSSPooledCovariance(nullptr, 0, 0, nullptr), SSStatusNoTask);
  data.task();
  data.storage = 1;
  EXPECT_EQ(pooled(0), SSStatusBadStorage);
  data.storage = SSStorageRows;
  EXPECT_EQ(pooled(0), SSStatusNoGroupIndices);
  std::vector<std::int64_t> groups = {0, 1, 0, -1, 1}, wanted = {1, 2};
  __eboiSSEditTask(data.task(), SSParamGroupIndices, groups.data());
  EXPECT_EQ(pooled(SSEstimatePooledMean), SSStatusNoPooledMean);
  auto& mean = data[SSParamPooledMean];
  EXPECT_EQ(pooled(SSEstimatePooledCovariance), SSStatusNoStorage);
  data.integer(SSParamPooledCovarianceStorage) = 0;
  EXPECT_EQ(pooled(SSEstimatePooledCovariance), SSStatusNoPooledCovariance);
  // The groups are there by now. The same status also stands for missing indices of the wanted
  // groups.
  EXPECT_EQ(pooled(SSEstimateGroupMean), SSStatusNoGroupIndices);
  __eboiSSEditTask(data.task(), SSParamGroupCovarianceIndices, wanted.data());
  EXPECT_EQ(pooled(SSEstimateGroupMean), SSStatusNoGroupMeans);
  data.array(SSParamGroupMeans, 6);
  EXPECT_EQ(pooled(SSEstimateGroupCovariance), SSStatusNoStorage);
  data.integer(SSParamGroupCovarianceStorage) = 0;
  EXPECT_EQ(pooled(SSEstimateGroupCovariance), SSStatusNoGroupCovariances);
  EXPECT_EQ(pooled(SSEstimatePooledMean), SSStatusBadMethod);
  EXPECT_EQ(pooled(SSEstimatePooledMean, SSMethodPooledCovariance), SSStatusBadGroupIndices);
  // All groups are now 0 or 1, so what is left to refuse is the 2 in wanted.
  groups[3] = 1;
  EXPECT_EQ(pooled(SSEstimatePooledMean, SSMethodPooledCovariance), SSStatusBadGroupIndices);
  EXPECT_EQ(mean[0], data.untouched);

  const auto partial = [&](int method = 0) {
    return data.call(_ebodSSPartialCovariance, nullptr,
                     SSEstimatePartialCovariance | SSEstimatePartialCorrelation, method);
  };
  EXPECT_EQ(partial(), SSStatusNoCovariance);
  // The first two variables are one and the same: each has variance 1, and so is their covariance.
  // Holding both fixed leaves a pivot of 1 - 1 = 0, which is refused further down.
  data.array(SSParamCovariance, 9) = {1, 1, 0, 1, 1, 0, 0, 0, 1};
  EXPECT_EQ(partial(), SSStatusNoStorage);
  data.integer(SSParamCovarianceStorage) = 0;
  EXPECT_EQ(partial(), SSStatusNoPartialCovIndices);
  std::vector<std::int64_t> roles = {-1, -1, 2};
  __eboiSSEditTask(data.task(), SSParamPartialCovIndices, roles.data());
  EXPECT_EQ(partial(), SSStatusNoPartialCovariance);
  auto& result = data.array(SSParamPartialCovariance, 9);
  EXPECT_EQ(partial(), SSStatusNoStorage);
  data.integer(SSParamPartialCovarianceStorage) = 0;
  EXPECT_EQ(partial(), SSStatusNoPartialCorrelation);
  data.array(SSParamPartialCorrelation, 9);
  EXPECT_EQ(partial(), SSStatusNoStorage);
  data.integer(SSParamPartialCorrelationStorage) = 0;
  EXPECT_EQ(partial(), SSStatusBadMethod);
  EXPECT_EQ(partial(SSMethodPartialCovariance), SSStatusBadPartialCovIndices);
  // The task reads roles where it lies, so the change counts without another edit. Now all roles
  // are valid and the matrix itself is what fails.
  roles[2] = 1;
  EXPECT_EQ(partial(SSMethodPartialCovariance), SSStatusNotFactorized);  // the same variable twice
  EXPECT_EQ(result[0], data.untouched);

  const auto parametrize = [&](int method = 0) {
    return data.call(_ebodSSCorParametrization, nullptr, 0, method);
  };
  EXPECT_EQ(parametrize(), SSStatusNoCorrelation);
  auto& correlation = data.array(SSParamCorrelation, 9);
  EXPECT_EQ(parametrize(), SSStatusNoStorage);
  data.integer(SSParamCorrelationStorage) = 3;
  EXPECT_EQ(parametrize(), SSStatusBadStorage);
  data.integer(SSParamCorrelationStorage) = SSMatrixPackedByRows;
  EXPECT_EQ(parametrize(), SSStatusNoParametrized);
  // Input and output share one array. That is accepted only if both have the same storage: full
  // against packed by rows is refused, though separate arrays may differ.
  __ebodSSEditTask(data.task(), SSParamParametrized, correlation.data());
  EXPECT_EQ(parametrize(), SSStatusNoStorage);
  data.integer(SSParamParametrizedStorage) = SSMatrixFull;
  EXPECT_EQ(parametrize(), SSStatusBadStorage);
  data.integer(SSParamParametrizedStorage) = SSMatrixPackedByRows;
  EXPECT_EQ(parametrize(), SSStatusBadMethod);
  // All eigenvalues of a zero matrix are 0, so there is none to build a valid matrix from.
  correlation.assign(9, 0);
  EXPECT_EQ(parametrize(SSMethodCorParametrization), SSStatusNoPositiveEigenvalues);
  // Six elements, as packed storage of three variables needs. Assigning fewer than before keeps
  // the vector's memory, so the address given to the task stays right.
  correlation = {1, NAN, 0, 1, 0, 1};  // as of a variable that never changes
  EXPECT_EQ(parametrize(SSMethodCorParametrization), SSStatusNoEigenvectors);
}

}  // namespace
