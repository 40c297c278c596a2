// Outlier detection and robust covariance on normal data with planted outliers.
#include <gtest/gtest.h>

#include <cerrno>
#include <cfenv>
#include <cmath>
#include <random>

#include "tests/support/stats_task.hpp"
#include "tests/support/threading.hpp"

namespace {

using Types = testing::Types<double, float>;

// Far from zero, so that precision is at stake: squares near 250000 are 1/64 apart as floats,
// which is much for a variance of about 1.
constexpr double shift = 500;  // of all data; the spread is about 1

// Variable j is that of unit variance number j plus half of the one before. The first `outliers` observations
// stand far off.
template <class T>
class Planted : public StatsTask<T> {
 public:
  // The base class gets zeros and the values follow here, since each depends on the variable
  // before it. Seed and distribution do not depend on T, so a float and a double instance hold the
  // same data but for rounding.
  Planted(std::int64_t p, std::int64_t n, std::int64_t outliers, std::int64_t storage)
      : StatsTask<T>(p, n, storage, [](std::int64_t, std::int64_t) { return 0; }) {
    std::mt19937 random(7);
    std::normal_distribution<double> normal;
    for (std::int64_t i = 0; i < n; ++i) {
      double before = 0;
      for (std::int64_t j = 0; j < p; ++j) {
        // `before` starts at 0 for each observation, so variable 0 has variance 1 and the others 1
        // + 1/4 = 1.25. Outliers take 50 + z in every variable, without the share of the one
        // before.
        const double z = normal(random);
        (*this)(j, i) = shift + (i < outliers ? 50 + z : z + before / 2);
        before = z;
      }
    }
  }
};
// Neighbours share one z, once whole and once halved, hence 0.5; variables further apart have none
// in common.
double expected(std::int64_t j, std::int64_t k) {
  return j == k ? (j == 0 ? 1 : 1.25) : std::abs(j - k) == 1 ? 0.5 : 0;
}

template <class T>
struct Robust : testing::Test {};
TYPED_TEST_SUITE(Robust, Types);

TYPED_TEST(Robust, OutliersGetNoWeight) {
  using T = TypeParam;
  for (const std::int64_t storage : {SSStorageRows, SSStorageColumns})
    for (const bool weighted : {false, true})
      for (const double start : {1, 2}) {  // from the mean it takes few outliers
        // 60 of 3000 are 2 percent, for the start from the mean; 900 are 30 percent, for start 2.
        Planted<T> data(5, 3000, start == 1 ? 60 : 900, storage);
        if (weighted) data.weights.assign(data.n, 3);
        auto& weights = data.array(SSParamOutlierWeights, data.n);
        data.array(SSParamOutlierParams, 3) = {static_cast<T>(start), T(1e-6), T(0.005)};
        data.integer(SSParamOutlierParamCount) = 3;
        for (const int threads : {1, 4}) {
          services::threads = threads;
          ASSERT_EQ(data.call(_ebodSSOutliersDetection, _ebosSSOutliersDetection, 0,
                              SSMethodOutliersDetection, &services::parallel),
                    0);
          // Kept observations get back their own weight, 3, or 1 if the task has none. The
          // comparison is exact, so not a single clean observation may be lost.
          for (std::int64_t i = 0; i < data.n; ++i)
            ASSERT_EQ(weights[i], i < (start == 1 ? 60 : 900) ? 0 : weighted ? 3 : 1) << i;
        }
      }
}

// The first members may by chance lie close together; they must not take all others for outliers.
TEST(Robust, MostOfCleanDataAreNoOutliers) {
  std::mt19937 random(1);
  std::normal_distribution<double> normal;
  for (const int n : {50, 100, 1000})
    for (int set = 0; set < 200; ++set) {
      StatsTask<double> data(1, n, SSStorageRows, [&](auto, auto) { return normal(random); });
      auto& weights = data.array(SSParamOutlierWeights, n);
      ASSERT_EQ(data.call(_ebodSSOutliersDetection, nullptr, 0, SSMethodOutliersDetection), 0);
      // At n = 50 at least 21 must keep their weight, in each of the 200 sets.
      EXPECT_GT(std::count(weights.begin(), weights.end(), 1), 0.4 * n) << n << ", " << set;
    }
}

// Whoever holds what is no number, or as good as infinite, counts as an outlier and changes nothing else.
TYPED_TEST(Robust, NoNumbers) {
  using T = TypeParam;
  const T infinity = std::numeric_limits<T>::infinity(), far = std::numeric_limits<T>::max();
  const T strange[] = {NAN, -NAN, infinity, -infinity, far};
  // Indices 4, 9, 14 and so on are strange, 50 of 250, which leaves the 200 of `clean`.
  const auto isStrange = [](std::int64_t i) { return i % 5 == 4; };
  // For example, 5 becomes 4 and 248 becomes 199. The strange 249 would become 200, one past the
  // end, hence the limit of 199 below.
  const auto place = [](std::int64_t i) { return i - i / 5; };  // of the others, among themselves
  Planted<T> clean(3, 200, 30, SSStorageRows);
  StatsTask<T> all(3, 250, SSStorageColumns, [&](std::int64_t j, std::int64_t i) {
    // Only one variable of a strange observation is strange; the rest looks like a neighbour's.
    // Since 3 variables and 5 values have no common factor, 15 strange observations in a row go
    // through all pairs.
    return isStrange(i) && j == i % 3 ? strange[i / 5 % 5] : clean(j, std::min<std::int64_t>(place(i), 199));
  });
  for (std::int64_t i = 0; i < all.n; ++i) {
    all.weights.push_back(1 + i % 3);
    if (!isStrange(i)) clean.weights.push_back(1 + i % 3);
  }
  for (StatsTask<T>* const data : {static_cast<StatsTask<T>*>(&clean), &all}) {
    data->array(SSParamOutlierWeights, data->n);
    data->array(SSParamRobustCovariance, 9);
    (*data)[SSParamRobustMean];
    data->integer(SSParamRobustCovarianceStorage) = SSMatrixFull;
    ASSERT_EQ(data->call(_ebodSSOutliersDetection, _ebosSSOutliersDetection, 0, SSMethodOutliersDetection),
              0);
    ASSERT_EQ(data->call(_ebodSSRobustCovariance, _ebosSSRobustCovariance, 0, SSMethodRobustCovariance), 0);
  }
  // Exact, not near: the strange observations must not even change the rounding, nor may the
  // different storage.
  EXPECT_EQ(all[SSParamRobustMean], clean[SSParamRobustMean]);
  EXPECT_EQ(all[SSParamRobustCovariance], clean[SSParamRobustCovariance]);
  for (std::int64_t i = 0; i < all.n; ++i)
    EXPECT_EQ(all[SSParamOutlierWeights][i], isStrange(i) ? 0 : clean[SSParamOutlierWeights][place(i)]) << i;
}

TYPED_TEST(Robust, AWeightThatIsNoNumberCountsAsAMissingValue) {
  using T = TypeParam;
  Planted<T> data(2, 100, 20, SSStorageRows), other(2, 100, 20, SSStorageRows);
  data.weights.assign(100, 1);
  other.weights.assign(100, 1);
  data.weights[30] = NAN;
  data.weights[50] = std::numeric_limits<T>::infinity();
  // Observations 30 and 50, which are not among the planted outliers, are struck in both tasks: in
  // `data` by their weight, in `other` by a value of one variable. Seed and remaining weights are
  // the same, so the results must be equal.
  other(0, 30) = other(1, 50) = NAN;
  for (StatsTask<T>* const task : {&data, &other}) {
    task->array(SSParamOutlierWeights, 100);
    ASSERT_EQ(task->call(_ebodSSOutliersDetection, _ebosSSOutliersDetection, 0, SSMethodOutliersDetection),
              0);
  }
  EXPECT_EQ(data[SSParamOutlierWeights], other[SSParamOutlierWeights]);
}

// An outlier is one in any variable, also in one whose unit makes it look small.
TYPED_TEST(Robust, UnitsDontMatter) {
  using T = TypeParam;
  // As floats, the variance at 1e-20 is about 1e-40, below the smallest normal float, about
  // 1.2e-38.
  for (const T small : {T(1e-9), T(1e-20)}) {
    std::mt19937 random(1);
    std::normal_distribution<T> normal;
    const T units[] = {small, 1, T(1e6)};
    StatsTask<T> data(3, 1000, SSStorageColumns, [&](std::int64_t j, std::int64_t i) {
      // Outliers stand 20 spreads off, but only in the variable with the small unit; a distance
      // that did not scale the variables would drown them in the one with 1e6.
      return units[j] * (normal(random) + (j == 0 && i < 200 ? 20 : 0));
    });
    auto& weights = data.array(SSParamOutlierWeights, data.n);
    data.array(SSParamOutlierParams, 3) = {2, T(1e-6), T(0.005)};
    data.integer(SSParamOutlierParamCount) = 3;
    auto& covariance = data.array(SSParamRobustCovariance, 9);
    data[SSParamRobustMean];
    data.integer(SSParamRobustCovarianceStorage) = SSMatrixFull;
    ASSERT_EQ(data.call(_ebodSSOutliersDetection, _ebosSSOutliersDetection, 0, SSMethodOutliersDetection), 0);
    ASSERT_EQ(data.call(_ebodSSRobustCovariance, _ebosSSRobustCovariance, 0, SSMethodRobustCovariance), 0);
    for (std::int64_t i = 0; i < data.n; ++i) EXPECT_EQ(weights[i], i >= 200) << i;
    // Entries 4 and 8 are the rest of the diagonal, compared with the first because the variances
    // may share a common factor. Dividing by the unit twice avoids its square, which is not a
    // normal float at 1e-20.
    for (const int j : {1, 2})
      EXPECT_NEAR(covariance[4 * j] / units[j] / units[j] / (covariance[0] / units[0] / units[0]), 1, 0.2);
  }
}

// Nor do those of a variable that follows from others, and of yes and no, most of which are the same.
TYPED_TEST(Robust, UnitsOfVariablesWithLittleNewsDontMatter) {
  using T = TypeParam;
  std::mt19937 random(1);
  std::normal_distribution<double> normal;
  for (int set = 0; set < 100; ++set) {
    StatsTask<T> data(4, 400, SSStorageRows, [&](auto j, auto i) {
      return j == 3 ? random() % 4 == 0 : normal(random) + (j == 0 && i < 100 ? 20 : 0);
    });
    for (std::int64_t i = 0; i < data.n; ++i) data(2, i) = data(0, i) + data(1, i);
    auto& weights = data.array(SSParamOutlierWeights, data.n);
    const auto detect = [&] {
      return data.call(_ebodSSOutliersDetection, _ebosSSOutliersDetection, 0, SSMethodOutliersDetection);
    };
    ASSERT_EQ(detect(), 0);
    EXPECT_EQ(std::count(weights.begin(), weights.begin() + 100, 0), 100) << set;
    const std::vector<T> before = weights;
    // The factors are 2 << 3 * j = 2, 16, 128 and 1024. Powers of two scale without rounding, so
    // the weights must be the same to the last one.
    for (std::int64_t j = 0; j < data.p; ++j)
      for (std::int64_t i = 0; i < data.n; ++i) data(j, i) *= 2 << 3 * j;
    ASSERT_EQ(detect(), 0);
    EXPECT_EQ(weights, before) << set;
  }
}

// Answers on a scale from 1 to 5, the same for all in the last question, and some that are none
TYPED_TEST(Robust, FewDifferentValues) {
  using T = TypeParam;
  std::mt19937 random(1);
  StatsTask<T> data(3, 1000, SSStorageRows, [&](auto j, auto i) {
    // Observations 7, 57, 107 and so on, 20 in all, answer 99 in variable 0; variable 2 is 3
    // throughout.
    return j == 2 ? 3 : i % 50 == 7 && j == 0 ? 99 : 1 + random() % 5;
  });
  auto& weights = data.array(SSParamOutlierWeights, data.n);
  auto& covariance = data.array(SSParamRobustCovariance, 9);
  data[SSParamRobustMean];
  data.integer(SSParamRobustCovarianceStorage) = SSMatrixFull;
  ASSERT_EQ(data.call(_ebodSSOutliersDetection, _ebosSSOutliersDetection, 0, SSMethodOutliersDetection), 0);
  ASSERT_EQ(data.call(_ebodSSRobustCovariance, _ebosSSRobustCovariance, 0, SSMethodRobustCovariance), 0);
  for (std::int64_t i = 0; i < data.n; ++i) EXPECT_EQ(weights[i], i % 50 != 7) << i;
  // The constant variable must come out with a variance of exactly 0, not with a remainder of
  // rounding.
  EXPECT_EQ(covariance[8], 0);
}

// The caller may have set a trap for underflows.
TYPED_TEST(Robust, OutliersAmongAnswersAreFoundWithoutUnderflow) {
  using T = TypeParam;
  std::mt19937 random(1);
  for (int set = 0; set < 100; ++set) {
    StatsTask<T> data(1 + set % 8, 200, SSStorageRows, [&](auto, auto) { return 1 + random() % 5; });
    data.array(SSParamOutlierWeights, data.n);
    // The flags stay set until they are cleared, so what making the data raised must not be
    // counted.
    feclearexcept(FE_ALL_EXCEPT);
    ASSERT_EQ(data.call(_ebodSSOutliersDetection, _ebosSSOutliersDetection, 0, SSMethodOutliersDetection), 0);
    EXPECT_FALSE(fetestexcept(FE_UNDERFLOW)) << set;
  }
}

// Of answers that are as close to the middle as others the first ones have no priority, nor have those that
// rounding brings closer.
TYPED_TEST(Robust, OutliersAmongAnswersDontDependOnTheirOrderOrUnit) {
  using T = TypeParam;
  std::mt19937 random(1);
  for (int set = 0; set < 100; ++set) {
    StatsTask<T> data(2, 100, SSStorageColumns,
                      [&](auto, auto i) { return 1 + random() % 5 + (i % 20 == 0 ? 20 : 0); });
    auto& weights = data.array(SSParamOutlierWeights, data.n);
    const auto detect = [&] {
      return data.call(_ebodSSOutliersDetection, _ebosSSOutliersDetection, 0, SSMethodOutliersDetection);
    };
    ASSERT_EQ(detect(), 0);
    std::vector<T> before = weights;
    std::rotate(before.begin(), before.begin() + 30, before.end());
    // Stored by columns, an observation is 2 adjacent values, so 30 observations are 2 * 30
    // values, and the expected weights turn by 30 with them.
    std::rotate(data.x.begin(), data.x.begin() + 2 * 30, data.x.end());
    ASSERT_EQ(detect(), 0);
    EXPECT_EQ(weights, before) << set;
    // 0.1 has no exact binary form, so distances that were equal, as from 3 to 2 and to 4, may now
    // differ in the last digit. The weights must not follow that.
    for (T& x : data.x) x *= T(0.1);
    ASSERT_EQ(detect(), 0);
    EXPECT_EQ(weights, before) << set;
  }
}

// The mean lies between the others and a cluster, and the answers closest to it may all lie on one line.
TYPED_TEST(Robust, ClusterAmongAnswersFromTheMean) {
  using T = TypeParam;
  std::mt19937 random(1);
  std::normal_distribution<double> normal;
  for (int set = 0; set < 20; ++set) {
    StatsTask<T> data(2, 500, SSStorageRows,
                      [&](auto, auto i) { return std::round(0.7 * normal(random) + (i < 125 ? 8 : 0)); });
    auto& weights = data.array(SSParamOutlierWeights, data.n);
    data.array(SSParamOutlierParams, 3) = {1, T(0.05), T(0.005)};
    data.integer(SSParamOutlierParamCount) = 3;
    ASSERT_EQ(data.call(_ebodSSOutliersDetection, _ebosSSOutliersDetection, 0, SSMethodOutliersDetection), 0);
    EXPECT_EQ(std::count(weights.begin(), weights.begin() + 125, 0), 125) << set;
    EXPECT_LT(std::count(weights.begin() + 125, weights.end(), 0), 110) << set;
  }
}

// The observations close to the median may all have the same value.
TYPED_TEST(Robust, OneVariableWithFewDifferentValues) {
  using T = TypeParam;
  for (const int n : {300, 10000})
    for (const int zeros : {1, 2, 97}) {  // for each one
      std::mt19937 random(1);
      StatsTask<T> data(1, n, SSStorageRows,
                        [&](auto, auto i) { return i % 50 == 7 ? 30 + i % 3 : random() % (zeros + 1) == 0; });
      auto& weights = data.array(SSParamOutlierWeights, n);
      ASSERT_EQ(data.call(_ebodSSOutliersDetection, _ebosSSOutliersDetection, 0, SSMethodOutliersDetection),
                0);
      for (int i = 0; i < n; ++i)
        EXPECT_EQ(weights[i], data(0, i) == 0 || (data(0, i) == 1 && zeros < 10))
            << i << " of " << n << ", " << zeros;
    }
}

// All those close to the median may be without a weight, too.
TYPED_TEST(Robust, TheMiddleHasNoWeight) {
  using T = TypeParam;
  std::mt19937 random(1);
  std::normal_distribution<double> normal;
  StatsTask<T> data(1, 200, SSStorageRows, [&](auto, auto i) { return i < 10 ? 40 : normal(random); });
  // About 38 percent of the normal values lie within 0.5 of 0, so those around the median are the
  // ones that have weight 0 from the start.
  for (const T x : data.x) data.weights.push_back(std::fabs(x) < 0.5 ? 0 : 1);
  auto& weights = data.array(SSParamOutlierWeights, data.n);
  ASSERT_EQ(data.call(_ebodSSOutliersDetection, _ebosSSOutliersDetection, 0, SSMethodOutliersDetection), 0);
  EXPECT_EQ(std::count(weights.begin(), weights.begin() + 10, 0), 10);
  EXPECT_GT(std::count(weights.begin(), weights.end(), 1), 40);
}

// The subset without those who answered yes takes them in again, since all its members said no, and the one
// with them drops them. It must end with them.
TYPED_TEST(Robust, AnAnswerThatFewGiveMakesNoOutlier) {
  using T = TypeParam;
  // Sums of 0 are exact while those of 0.1 round, so equal answers need not give a spread of
  // exactly 0.
  for (const double no : {0., 0.1}) {
    std::mt19937 random(1);
    std::normal_distribution<double> normal;
    StatsTask<T> data(5, 20000, SSStorageRows,
                      [&](auto j, auto) { return j == 0 ? no + (random() % 10 == 0) : normal(random); });
    auto& weights = data.array(SSParamOutlierWeights, data.n);
    ASSERT_EQ(data.call(_ebodSSOutliersDetection, _ebosSSOutliersDetection, 0, SSMethodOutliersDetection), 0);
    int yes = 0, outliers = 0;
    // 0.5 parts the answers for either `no`: 0 from 1, and 0.1 from 1.1. Of about 2000 who said
    // yes, fewer than a tenth may be dropped.
    for (std::int64_t i = 0; i < data.n; ++i)
      if (data(0, i) > 0.5) ++yes, outliers += weights[i] == 0;
    EXPECT_LT(outliers, 0.1 * yes) << no;
  }
}

TYPED_TEST(Robust, CovarianceIsThatOfTheCleanPart) {
  using T = TypeParam;
  for (const std::int64_t p : {1, 2, 6})
    for (const std::int64_t storage : {SSStorageRows, SSStorageColumns})
      for (const std::int64_t matrix : {SSMatrixFull, SSMatrixPackedByColumns, SSMatrixPackedByRows}) {
        Planted<T> data(p, 4000, 1200, storage);
        auto& mean = data[SSParamRobustMean];
        auto& covariance = data.array(SSParamRobustCovariance, p * p);
        data.integer(SSParamRobustCovarianceStorage) = matrix;
        services::threads = 3;
        ASSERT_EQ(data.call(_ebodSSRobustCovariance, _ebosSSRobustCovariance, 0, SSMethodRobustCovariance,
                            &services::parallel),
                  0);
        // Variable 0 has variance 1, so the first entry is the common factor itself, and dividing
        // by it leaves the values of `expected`.
        const double size = covariance[0];  // all of it is too large by one factor
        EXPECT_GT(size, 0.9);
        EXPECT_LT(size, 2.5);
        std::int64_t packed = 0;
        for (std::int64_t k = 0; k < p; ++k) {
          EXPECT_NEAR(mean[k], shift, 0.1);
          for (std::int64_t j = 0; j < p; ++j) {
            // Packed results hold one triangle without gaps, and `packed` advances only for
            // entries that are there. As (k, j), the order by columns is (0, 0), (1, 0), (1, 1),
            // with j running up to k; by rows with p = 6 it is (0, 0), (0, 1), (0, 2) and so on,
            // with j starting at k.
            if (matrix != SSMatrixFull && (matrix == SSMatrixPackedByColumns ? j > k : j < k)) continue;
            EXPECT_NEAR(covariance[matrix == SSMatrixFull ? k * p + j : packed++] / size, expected(j, k),
                        0.1);
          }
        }
      }
}

// Small densities and widths of its own are no errors of the data.
TYPED_TEST(Robust, CovarianceOfCleanDataRaisesNoErrors) {
  for (const std::int64_t p : {1, 40}) {
    Planted<TypeParam> data(p, 1000, 0, SSStorageRows);
    data[SSParamRobustMean], data.array(SSParamRobustCovariance, p * p);
    data.integer(SSParamRobustCovarianceStorage) = SSMatrixFull;
    errno = 0;
    feclearexcept(FE_ALL_EXCEPT);
    // Here the trap is set: a division by zero, an invalid operation or an overflow now stops the
    // program where it happens. The flags are cleared before, since one still raised could spring
    // the trap at once on some processors. Underflow is not trapped.
    feenableexcept(FE_DIVBYZERO | FE_INVALID | FE_OVERFLOW);
    const int status =
        data.call(_ebodSSRobustCovariance, _ebosSSRobustCovariance, 0, SSMethodRobustCovariance);
    fedisableexcept(FE_ALL_EXCEPT);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(errno, 0) << p;
  }
}

// What never changes or follows from the others tells nothing about these.
TYPED_TEST(Robust, FurtherVariablesWithoutNews) {
  using T = TypeParam;
  for (int kind = 0; kind < 4; ++kind) {
    Planted<T> data(4, 2000, 100, SSStorageRows);
    for (std::int64_t i = 0; i < data.n; ++i) {
      // One row for each kind: a constant and a copy, two copies, sum and difference, two
      // constants. In each of them only variables 0 and 1 carry information, and the covariance is
      // singular.
      const T a = data(0, i), b = data(1, i), further[][2] = {{7, b}, {a, b}, {a + b, a - b}, {7, 0}};
      for (const int j : {2, 3}) data(j, i) = further[kind][j - 2];
    }
    data[SSParamRobustMean];
    auto& covariance = data.array(SSParamRobustCovariance, 16);
    data.integer(SSParamRobustCovarianceStorage) = SSMatrixFull;
    ASSERT_EQ(data.call(_ebodSSRobustCovariance, _ebosSSRobustCovariance, 0, SSMethodRobustCovariance), 0);
    // Entries 0 and 5 are the variances of the first two variables, which must match without the
    // division by a common factor made in the test of the clean part.
    for (const int j : {0, 1}) EXPECT_NEAR(covariance[5 * j] / expected(j, j), 1, 0.15) << kind;
    auto& weights = data.array(SSParamOutlierWeights, data.n);
    ASSERT_EQ(data.call(_ebodSSOutliersDetection, _ebosSSOutliersDetection, 0, SSMethodOutliersDetection), 0);
    EXPECT_EQ(std::count(weights.begin(), weights.begin() + 100, 0), 100);
    EXPECT_LT(std::count(weights.begin(), weights.end(), 0), 400);
  }
}

// Most answers are the same, whichever numbers stand for no and yes. The variable has its share in the
// results, but no observation loses weight for it.
TYPED_TEST(Robust, CovarianceWithAnAnswerThatFewGive) {
  using T = TypeParam;
  for (const double no : {0., 0.1}) {
    std::mt19937 random(1);
    std::normal_distribution<double> normal;
    StatsTask<T> data(3, 5000, SSStorageRows, [&](auto j, auto i) {
      return j == 0 ? no + (random() % 10 == 0) : i % 20 == 0 ? 50 : normal(random);
    });
    auto &mean = data.array(SSParamRobustMean, 3), &covariance = data.array(SSParamRobustCovariance, 9);
    data.integer(SSParamRobustCovarianceStorage) = SSMatrixFull;
    ASSERT_EQ(data.call(_ebodSSRobustCovariance, _ebosSSRobustCovariance, 0, SSMethodRobustCovariance), 0);
    // A yes from one in ten gives a mean of `no` + 0.1 and a variance of 0.1 * 0.9 = 0.09, within
    // the 0.02 allowed around 0.1. If those who said yes lost their weight, the two would sink
    // towards `no` and 0.
    EXPECT_NEAR(mean[0], no + 0.1, 0.01) << no;
    EXPECT_NEAR(covariance[0], 0.1, 0.02) << no;
    EXPECT_NEAR(mean[1], 0, 0.05) << no;
    EXPECT_NEAR(covariance[4], 1, 0.15) << no;
  }
}

// Rounding errors must not count as distances: neither along the directions that a variable of which most
// values are the same leaves to the start, nor where a variable is nearly the sum of others.
TYPED_TEST(Robust, CovarianceDoesNotDependOnTheOrder) {
  using T = TypeParam;
  std::mt19937 random(1);
  std::normal_distribution<double> normal;
  for (const T iterations : {0, 100})  // the start alone, and all
    for (int set = 0; set < 20; ++set) {
      // 301 is odd, so the zeros and ones of variable 1 cannot be equal in number, and one of them
      // has the majority.
      StatsTask<T> data(4, 301, SSStorageColumns,
                        [&](auto j, auto) { return j == 1 ? random() % 2 : normal(random); });
      // The near sum is made only for the full run; the start alone is tested on independent
      // variables. The noise of 3e-7 is of the order of a float's rounding, about 1e-7 relative to
      // 1.
      for (std::int64_t i = 0; iterations > 0 && i < data.n; ++i)
        data(3, i) = data(0, i) + data(2, i) + 3e-7 * normal(random);
      data[SSParamRobustMean];
      auto& covariance = data.array(SSParamRobustCovariance, 16);
      data.integer(SSParamRobustCovarianceStorage) = SSMatrixFull;
      data.array(SSParamRobustParams, 4) = {T(0.5), T(0.001), T(0.001), iterations};
      data.integer(SSParamRobustParamCount) = 4;
      const auto estimate = [&] {
        return data.call(_ebodSSRobustCovariance, _ebosSSRobustCovariance, 0, SSMethodRobustCovariance);
      };
      ASSERT_EQ(estimate(), 0);
      const std::vector<T> before = covariance;
      std::rotate(data.x.begin(), data.x.begin() + data.p * 100, data.x.end());
      ASSERT_EQ(estimate(), 0);
      // Of the 4 x 4 matrix these are (0, 0), (0, 2) and (2, 2), which involve neither the coin in
      // variable 1 nor the sum in variable 3.
      for (const int j : {0, 2, 10})
        EXPECT_NEAR(covariance[j], before[j], iterations == 0 ? 1e-5 : 1e-4) << set;
    }
}

// The covariance of floats has too few digits to tell distances there.
TEST(Robust, FloatsBesideANearSumAreJudgedLikeDoubles) {
  std::mt19937 random(1);
  std::normal_distribution<double> normal;
  // Both entries run on one task and the weights come back as doubles, so that the two types can
  // be compared element by element.
  const auto judge = [](auto& data) {
    data[SSParamRobustMean];
    data.array(SSParamRobustCovariance, 9);
    data.integer(SSParamRobustCovarianceStorage) = SSMatrixFull;
    auto& members = data.array(SSParamOutlierWeights, data.n);
    EXPECT_EQ(data.call(_ebodSSRobustCovariance, _ebosSSRobustCovariance, 0, SSMethodRobustCovariance), 0);
    EXPECT_EQ(data.call(_ebodSSOutliersDetection, _ebosSSOutliersDetection, 0, SSMethodOutliersDetection), 0);
    return std::vector<double>(members.begin(), members.end());
  };
  for (const double noise : {0.01, 0.001})
    for (int set = 0; set < 30; ++set) {
      StatsTask<float> floats(3, 200, SSStorageColumns,
                              [&](auto, auto i) { return normal(random) + (i % 10 ? 0 : 20); });
      for (std::int64_t i = 0; i < floats.n; ++i) {
        floats(2, i) = floats(0, i) + floats(1, i) + noise * normal(random);
        floats.weights.push_back(1 + i % 3);
      }
      // Copied from the floats after rounding and after the sum was made, so both types judge
      // exactly the same values and any difference comes from the computation.
      StatsTask<double> doubles(3, 200, SSStorageColumns, [&](auto j, auto i) { return floats(j, i); });
      doubles.weights.assign(floats.weights.begin(), floats.weights.end());
      EXPECT_EQ(judge(floats), judge(doubles)) << set;
      for (int k = 0; k < 9; ++k)
        EXPECT_NEAR(floats[SSParamRobustCovariance][k], doubles[SSParamRobustCovariance][k], 1e-5) << set;
    }
}

// Rounding must not decide how weights decline, which shows after a single round.
TEST(Robust, CovarianceFollowsItsParameters) {
  std::mt19937 random(1);
  std::normal_distribution<double> normal;
  for (const int p : {3, 6}) {
    StatsTask<double> data(p, 20 * p, SSStorageColumns,
                           [&](auto, auto i) { return normal(random) + (i % 10 ? 0 : 5); });
    data[SSParamRobustMean];
    auto& covariance = data.array(SSParamRobustCovariance, p * p);
    data.integer(SSParamRobustCovarianceStorage) = SSMatrixFull;
    auto& params = data.array(SSParamRobustParams, 4);
    data.integer(SSParamRobustParamCount) = 4;
    const auto varianceWith = [&](double breakdown) {
      params = {breakdown, 0.05, 0.001, 1};
      EXPECT_EQ(data.call(_ebodSSRobustCovariance, nullptr, 0, SSMethodRobustCovariance), 0);
      // Returned by value, because the next call overwrites `covariance` and the check below
      // divides the results of two calls.
      return covariance[0];
    };
    for (int k = 400; k < 470; ++k) {
      const double breakdown = 0.001 * k;
      // Breakdowns from 0.400 to 0.469 are tried, each beside one that is larger by a billionth; a
      // jump instead of a smooth change would show as a ratio away from 1.
      EXPECT_NEAR(varianceWith(breakdown) / varianceWith(breakdown * (1 + 1e-9)), 1, 1e-3) << breakdown;
    }
  }
}

TYPED_TEST(Robust, OneVariableInThreeUnits) {
  using T = TypeParam;
  Planted<T> data(3, 2000, 100, SSStorageRows);
  // All three variables are multiples of one, so the covariance has rank 1 but for rounding, and
  // what rounding leaves must not count as spread.
  for (std::int64_t i = 0; i < data.n; ++i)
    data(1, i) = T(3.28084) * data(0, i), data(2, i) = 1000 * data(0, i);
  data[SSParamRobustMean];
  auto& covariance = data.array(SSParamRobustCovariance, 9);
  auto& weights = data.array(SSParamOutlierWeights, data.n);
  data.integer(SSParamRobustCovarianceStorage) = SSMatrixFull;
  ASSERT_EQ(data.call(_ebodSSRobustCovariance, _ebosSSRobustCovariance, 0, SSMethodRobustCovariance), 0);
  ASSERT_EQ(data.call(_ebodSSOutliersDetection, _ebosSSOutliersDetection, 0, SSMethodOutliersDetection), 0);
  EXPECT_NEAR(covariance[0], 1.1, 0.1);
  EXPECT_EQ(std::count(weights.begin(), weights.begin() + 100, 0), 100);
  // The limit includes the 100 planted ones, so fewer than 100 others may be dropped.
  EXPECT_LT(std::count(weights.begin(), weights.end(), 0), 200);
}

// As a wrong total does among right ones, however little it is off.
TYPED_TEST(Robust, WhoBreaksARuleIsAnOutlier) {
  using T = TypeParam;
  Planted<T> data(3, 1000, 0, SSStorageColumns);
  // Near 1000 floats are about 6e-5 apart, so the other sums are off by some 3e-5 at most, against
  // 0.1 for observation 7. No single variable gives it away, as 0.1 is small beside the spread of
  // each.
  for (std::int64_t i = 0; i < data.n; ++i) data(2, i) = data(0, i) + data(1, i) + (i == 7 ? T(0.1) : 0);
  auto& weights = data.array(SSParamOutlierWeights, data.n);
  data.array(SSParamOutlierParams, 3) = {2, T(1e-5), T(0.005)};
  data.integer(SSParamOutlierParamCount) = 3;
  ASSERT_EQ(data.call(_ebodSSOutliersDetection, _ebosSSOutliersDetection, 0, SSMethodOutliersDetection), 0);
  for (std::int64_t i = 0; i < data.n; ++i) EXPECT_EQ(weights[i], i != 7) << i;
}

// Without a division by zero, for which the caller may have set a trap: neither where no observation is left
// to begin with, nor where all that are left are the same.
TYPED_TEST(Robust, MostlyEqualValuesAreRefused) {
  using T = TypeParam;
  for (const auto& [p, step] : {std::pair{2, 3}, {6, 2}}) {
    SCOPED_TRACE(testing::Message() << p << " variables, one in " << step << " varies");
    StatsTask<T> data(p, 100, SSStorageRows, [step = step](std::int64_t j, std::int64_t i) {
      return i % step ? 5 : i * (2 * j + 1) * 7919 % 101;
    });
    auto& mean = data[SSParamRobustMean];
    data.array(SSParamRobustCovariance, p * p);
    data.integer(SSParamRobustCovarianceStorage) = SSMatrixFull;
    std::feclearexcept(FE_ALL_EXCEPT);
    EXPECT_EQ(data.call(_ebodSSRobustCovariance, _ebosSSRobustCovariance, 0, SSMethodRobustCovariance),
              SSStatusTooManyOutliers);
    EXPECT_FALSE(std::fetestexcept(FE_INVALID | FE_DIVBYZERO));
    // A refusal leaves the results as they were.
    EXPECT_EQ(mean[0], data.untouched);
  }
}

// The first thing that is wrong is what is answered.
TEST(Robust, Refusals) {
  StatsTask<double> data(3, 30, SSStorageRows, [](std::int64_t j, std::int64_t i) { return i * j % 7; });
  const auto outliers = [&](int method) { return data.call(_ebodSSOutliersDetection, nullptr, 0, method); };
  const auto covariance = [&](int method) { return data.call(_ebodSSRobustCovariance, nullptr, 0, method); };
  EXPECT_EQ(_ebodSSOutliersDetection(nullptr, 0, SSMethodOutliersDetection, nullptr), SSStatusNoTask);
  EXPECT_EQ(_ebodSSRobustCovariance(nullptr, 0, SSMethodRobustCovariance, nullptr), SSStatusNoTask);
  EXPECT_EQ(_ebodSSMahDistance(data.task(), 0, 0, nullptr), SSStatusBadParam);

  EXPECT_EQ(covariance(0), SSStatusNoRobustMean);
  data[SSParamRobustMean];
  EXPECT_EQ(covariance(0), SSStatusNoRobustCovariance);
  data.array(SSParamRobustCovariance, 9);
  EXPECT_EQ(covariance(0), SSStatusNoStorage);
  data.integer(SSParamRobustCovarianceStorage) = 3;
  EXPECT_EQ(covariance(0), SSStatusBadStorage);
  data.integer(SSParamRobustCovarianceStorage) = SSMatrixFull;
  EXPECT_EQ(covariance(SSMethodCorParametrization), SSStatusBadMethod);

  EXPECT_EQ(outliers(0), SSStatusNoOutlierWeights);
  auto& weights = data.array(SSParamOutlierWeights, data.n);
  EXPECT_EQ(outliers(SSMethodRobustCovariance), SSStatusBadMethod);
  // From here on the faults pile up instead of being mended. The storage stays wrong while the
  // count is answered, and both stay wrong while the dimension is, which shows the order:
  // dimension, observation count, storage.
  data.storage = 3;
  EXPECT_EQ(outliers(0), SSStatusBadStorage);
  EXPECT_EQ(covariance(0), SSStatusBadStorage);
  data.n = 14;
  EXPECT_EQ(outliers(0), SSStatusBadObservationCount);
  data.n = 6;
  EXPECT_EQ(covariance(0), SSStatusBadObservationCount);
  data.p = 0;
  EXPECT_EQ(outliers(0), SSStatusBadDimension);
  EXPECT_EQ(covariance(0), SSStatusBadDimension);
  // None of the refused calls may have written to the weights.
  for (const double weight : weights) EXPECT_EQ(weight, data.untouched);
}

}  // namespace
