// Outliers, tiny and huge units and weights: nothing of this may change what the estimates say.
#include <cerrno>
#include <cmath>
#include <random>

#include "tests/support/stats_task.hpp"

namespace {

// Checks that means, moments, covariances and correlations come out right whatever the size of
// values and weights. A test fills a StatsTask<T> with generated data, names the parameters it
// wants so that the task has arrays for them, runs data.basic with estimates and a method, and
// compares the results with sums in double, hand-worked numbers or another run. Where the array of
// weight sums is set to {0, 0}, the calls that follow are successive blocks of one data set, until
// it is set to zeros again.
template <class T>
struct Units : testing::Test {
  static constexpr bool isDouble = sizeof(T) == sizeof(double);
  // Mostly the tolerance of a ratio to the expected value, so that one number serves all
  // magnitudes. It leaves room for many roundings: 1e-12 against a precision of 2.2e-16, 1e-4
  // against 1.2e-7.
  static constexpr double near = isDouble ? 1e-12 : 1e-4;
};
using Types = testing::Types<double, float>;
TYPED_TEST_SUITE(Units, Types);

// Covariances are made of deviations from some point. An outlier must not be that point.
TYPED_TEST(Units, OutlierAtTheStart) {
  using T = TypeParam;
  constexpr std::int64_t n = 4000;
  const double far = this->isDouble ? 1e9 : 1e3;
  // With a first block of 1 the outlier is all that the first call sees, so the mean that the
  // second call goes on from is the outlier itself.
  for (const std::int64_t firstBlock : {n, std::int64_t{1}}) {
    std::mt19937 random(1);
    std::normal_distribution<double> normal;
    StatsTask<T> data(1, n, SSStorageRows, [&](auto, auto i) { return i ? normal(random) : far; });
    data.weights.assign(n, 1);
    // Weight times value is 1e-4, so the outlier moves the mean by only 1e-4 / 4000. Yet it adds
    // about 1e-4 * far to the sum of squares: 1e5 for double, beside some 4000 from all the
    // others.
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
      // Erasing moves the other elements down within the same memory: x and weights now start with
      // observation 1, at the address where observation 0 was.
      data.x.erase(data.x.begin());
      data.weights.erase(data.weights.begin());
      const T* const before = data.x.data();
      ASSERT_EQ(before, data.x.data());
      ASSERT_EQ(data.basic(SSEstimateCrossProduct, SSMethodRawMoments), 0);
    }
    EXPECT_NEAR(products[0] / square, 1, this->near);
  }
}

// Rounding may leave a constant variable a variance just below 0. The caller looks at errno after calls of
// his own.
TYPED_TEST(Units, ConstantsLeaveErrnoAlone) {
  using T = TypeParam;
  // Library functions may set errno but do not clear it, so it must be 0 before the loop for the
  // check at the end to mean anything.
  errno = 0;
  for (int k = 1; k < 100; ++k) {
    // Most of these tenths have no exact binary form, so a mean square and the square of a mean
    // round differently, and their difference may fall just below 0. The variation takes a root of
    // the variance, and sqrt of a negative number may set errno to EDOM.
    StatsTask<T> data(1, 100, SSStorageRows, [=](auto, auto) { return k * 0.1; });
    for (const int id : {SSParamMean, SSParamRawMoment2, SSParamCentralMoment2, SSParamVariation}) data[id];
    ASSERT_EQ(
        data.basic(SSEstimateMean | SSEstimateRawMoment2 | SSEstimateCentralMoment2 | SSEstimateVariation,
                   SSMethodRawMoments),
        0);
  }
  EXPECT_EQ(errno, 0);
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
  // Third powers of these units still fit the type, 1e270 for double and 1e30 for float, but the
  // product of two variances does not: it goes with the fourth power, 1e360 and 1e40. The unit 1
  // has to come first, as it fills usual.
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
      // Starts anew, so the skewness is that of the second half alone, while the correlation above
      // joined both halves.
      data[SSParamWeightSums] = {0, 0};
      ASSERT_EQ(data.basic(SSEstimateSkewness, method), 0);
      // Both methods write here in turn, so the other units are compared with what raw moments
      // gave for unit 1, whichever method they use themselves.
      if (unit == 1) usual[0] = joined, usual[1] = skewness;
      EXPECT_NEAR(joined, usual[0], this->near) << unit;
      EXPECT_NEAR(skewness, usual[1], 100 * this->near) << unit;
    }
}

// Their squares may have no place in the type.
TYPED_TEST(Units, HugeAndTinyWeights) {
  using T = TypeParam;
  // The squares of 1e160 and 1e-170 leave the range of double, and those of 1e25 and 1e-30 that of
  // float, but the sum of 20000 such weights still fits.
  for (const std::int64_t n : {2, 100, 1000, 20000})
    for (const double weight : this->isDouble ? std::vector{1.0, 1e17, 1e-18, 1e160, 1e-170, 1e300, 1e-300}
                                              : std::vector{1.0, 1e16, 1e-18, 1e25, 1e-30})
      for (const auto method : {SSMethodOnePass, SSMethodRawMoments}) {
        SCOPED_TRACE(testing::Message() << n << " of weight " << weight << ", method " << method);
        // As many 1 as -1, so the mean is 0 and the squares add up to n weights. Equal weights
        // count as n - 1 in the divisor, which gives n / (n - 1): 2 for n = 2.
        StatsTask<T> data(1, n, SSStorageRows, [](auto, auto i) { return i % 2 ? 1 : -1; });
        data.weights.assign(n, weight);
        data[SSParamMean];
        data[SSParamRawMoment2];
        const T &variance = data[SSParamCentralMoment2][0], &covariance = data[SSParamCovariance][0];
        data.integer(SSParamCovarianceStorage) = SSMatrixFull;
        ASSERT_EQ(data.basic(SSEstimateCentralMoment2 | SSEstimateCovariance, method), 0);
        EXPECT_NEAR(variance / (n / (n - 1.0)), 1, 10 * this->near);
        EXPECT_NEAR(covariance / (n / (n - 1.0)), 1, 10 * this->near);
      }
}

// Later blocks go on from what there was, whatever has become of the sum of squared weights.
TYPED_TEST(Units, BlocksOfHugeAndTinyWeights) {
  using T = TypeParam;
  for (const std::int64_t n : {10, 1000})
    for (const double weight : {this->isDouble ? 1e160 : 1e25, this->isDouble ? 1e-170 : 1e-30}) {
      StatsTask<T> data(1, n, SSStorageRows, [](auto, auto) { return 0; });
      data.weights.assign(n, weight);
      const T& mean = data[SSParamMean][0];
      data.array(SSParamWeightSums, 2) = {0, 0};
      ASSERT_EQ(data.basic(SSEstimateMean, SSMethodRawMoments), 0);
      // The second block is all 2 after a first one of 0, with equal weights, so the joint mean is
      // 1. A call that forgot the first block would say 2.
      data.x.assign(n, 2);
      ASSERT_EQ(data.basic(SSEstimateMean, SSMethodRawMoments), 0);
      EXPECT_NEAR(mean, 1, this->near) << n << " of weight " << weight;
    }
}

// A missing weight spoils the results of all blocks, those of later ones too: it must not hide the earlier
// ones.
TYPED_TEST(Units, MissingWeightInABlock) {
  using T = TypeParam;
  for (const auto method : {SSMethodOnePass, SSMethodRawMoments})
    for (const std::int64_t n : {10, 1000}) {
      StatsTask<T> data(1, n, SSStorageRows, [](auto, auto i) { return i; });
      data.weights.assign(n, 1);
      data.weights[3] = NAN;
      const T& mean = data[SSParamMean][0];
      data.array(SSParamWeightSums, 2) = {0, 0};
      for (int block = 0; block < 3; ++block) {
        ASSERT_EQ(data.basic(SSEstimateMean, method), 0);
        EXPECT_TRUE(std::isnan(mean)) << n << " observations, block " << block;
        // From the second block on all weights are valid, so the mean can be NaN only by what was
        // carried over. Ten observations on their own would give 4.5.
        data.weights[3] = 1;
      }
    }
}

// Whatever the weights are, covariances are as right as those of data without them.
TYPED_TEST(Units, CovariancesOfUnequalWeights) {
  using T = TypeParam;
  const struct {
    const char* name;
    // In the second case a weight is 1 / error^2: an exponent from 2 down to -6 gives 100 for an
    // error of 0.1 and 1e-6 for one of 1000.
    double (*weight)(std::int64_t i, double uniform);
    double first;  // value of the first observation
  } cases[] = {
      {"half of them 0, and an outlier first", [](auto i, auto) { return i % 2 ? 0.0
                                                                         : i   ? 1
                                                                               : 1e-3; }, 1e4},
      {"by errors from 0.1 to 1000", [](auto, auto uniform) { return std::pow(10, 2 - 8 * uniform); }, 0},
  };
  for (const auto& c : cases)
    for (const std::int64_t n : {50, 1000, 10000})
      for (const std::int64_t storage : {SSStorageRows, SSStorageColumns})
        for (const std::int64_t p : {1, 2, 20}) {
          std::mt19937 random(1);
          std::normal_distribution<double> normal;
          std::uniform_real_distribution<double> uniform;
          StatsTask<T> data(p, n, storage, [&](auto j, auto i) { return i ? j + normal(random) : c.first; });
          double weight = 0, squares = 0, mean = 0, sum = 0;
          for (std::int64_t i = 0; i < n; ++i) {
            // Rounded to T before it is summed, so the expected value rests on the very weights
            // that the task gets.
            const T w = c.weight(i, uniform(random));
            data.weights.push_back(w);
            weight += w, squares += double(w) * w, mean += w * double(data(p - 1, i));
          }
          mean /= weight;
          for (std::int64_t i = 0; i < n; ++i) sum += data.weights[i] * std::pow(data(p - 1, i) - mean, 2);
          data[SSParamMean];
          const T& variance = data.array(SSParamCovariance, p * p).back();
          data.integer(SSParamCovarianceStorage) = SSMatrixFull;
          ASSERT_EQ(data.basic(SSEstimateCovariance, SSMethodRawMoments), 0);
          // The divisor of a weighted variance is the sum of weights less their sum of squares
          // over that sum. For weights of 1 it is n - 1.
          EXPECT_NEAR(variance / (sum / (weight - squares / weight)), 1, this->near)
              << c.name << ": " << p << " x " << n;
        }
}

// Equal values have no spread, and no correlation with anything. (Few of them may keep some by the one-pass
// method.)
TYPED_TEST(Units, EqualValues) {
  using T = TypeParam;
  for (const std::int64_t n : {10, 150, 1000, 30000})
    for (const std::int64_t storage : {SSStorageRows, SSStorageColumns})
      for (const auto method : {SSMethodOnePass, SSMethodRawMoments}) {
        if (method == SSMethodOnePass && n < 1000) continue;
        SCOPED_TRACE(testing::Message()
                     << n << " observations, method " << method << ", storage " << storage);
        StatsTask<T> data(2, n, storage, [](auto j, auto i) { return j ? i % 7 : T(0.1); });
        data[SSParamMean];
        const auto &covariance = data.array(SSParamCovariance, 4),
                   &correlation = data.array(SSParamCorrelation, 4);
        data.integer(SSParamCovarianceStorage) = data.integer(SSParamCorrelationStorage) = SSMatrixFull;
        ASSERT_EQ(data.basic(SSEstimateCovariance | SSEstimateCorrelation, method), 0);
        EXPECT_EQ(covariance[0], 0);
        EXPECT_EQ(covariance[1], 0);
        // With a spread of exactly 0 the correlation is 0 / 0. A rounding left in the variance
        // would make some finite number of it.
        EXPECT_TRUE(std::isnan(correlation[1])) << correlation[1];
      }
}

// Weights may have no square, and those of the pieces that long data are put together from no fourth power.
TYPED_TEST(Units, FourthMomentsWithHugeAndTinyWeights) {
  using T = TypeParam;
  for (const std::int64_t n : {20, 20000})
    for (const double weight : this->isDouble ? std::vector{1.0, 1e150, 1e-150, 1e200, 1e-200}
                                              : std::vector{1.0, 1e14, 1e-16, 1e22, 1e-25}) {
      // A quarter are 4 and the rest 0, so the mean is 1 and the deviations are 3 and -1. The
      // third moment is (27 - 3) / 4 = 6, the fourth (81 + 3) / 4 = 21, both divided by the full
      // weight, not by n - 1.
      StatsTask<T> data(1, n, SSStorageRows, [](auto, auto i) { return i % 4 ? 0 : 4; });
      data.weights.assign(n, weight);
      for (int id = SSParamMean; id <= SSParamCentralMoment4; ++id) data[id];
      ASSERT_EQ(data.basic(SSEstimateCentralMoment3 | SSEstimateCentralMoment4, SSMethodOnePass), 0);
      EXPECT_NEAR(data[SSParamCentralMoment3][0], 6, 100 * this->near) << n << " of weight " << weight;
      EXPECT_NEAR(data[SSParamCentralMoment4][0], 21, 100 * this->near) << n << " of weight " << weight;
    }
}

// The same where weights of any size come after many tiny ones and none.
TYPED_TEST(Units, FourthMomentAfterTinyWeights) {
  using T = TypeParam;
  StatsTask<T> data(1, 100, SSStorageRows, [](auto, auto i) { return i % 4 ? 0 : 4; });
  data.weights.assign(data.n, this->isDouble ? 1e-170 : 1e-25);
  data.weights[64] = 0;
  // Only these last 20 count beside the tiny weights. Five of them are 4 and fifteen are 0, the
  // same mixture as above, hence 21 again.
  std::fill(data.weights.begin() + 80, data.weights.end(), 1);
  for (int id = SSParamMean; id <= SSParamCentralMoment4; ++id) data[id];
  ASSERT_EQ(data.basic(SSEstimateCentralMoment4, SSMethodOnePass), 0);
  EXPECT_NEAR(data[SSParamCentralMoment4][0], 21, 100 * this->near);
}

// A mixture model gives far observations such weights: before the others, or alone, they are like none.
TYPED_TEST(Units, SubnormalWeights) {
  using T = TypeParam;
  for (const std::int64_t p : {1, 3, 20})
    for (const std::int64_t n : {4, 150, 3000})
      for (const auto method : {SSMethodOnePass, SSMethodRawMoments})
        for (const std::int64_t subnormal : {n / 2, n}) {
          SCOPED_TRACE(testing::Message() << subnormal << " of " << n << " x " << p << ", method " << method);
          StatsTask<T> data(p, n, SSStorageColumns, [](auto j, auto i) { return 3 + (i * i + j) % 7; });
          data.weights.assign(n, 1);
          for (int id = SSParamMean; id <= SSParamCentralMoment4; ++id) data[id];
          data.integer(SSParamCovarianceStorage) = SSMatrixFull;
          data.array(SSParamCovariance, p * p);
          std::vector<T> results[2];
          // The smallest normal number over 1024 is still above 0, but subnormal. The run with
          // weights of 0 fills results[0], the other results[1].
          for (const T weight : {T(0), std::numeric_limits<T>::min() / 1024}) {
            std::fill_n(data.weights.begin(), subnormal, weight);
            ASSERT_EQ(data.basic(SSEstimateCentralMoment2 | SSEstimateCovariance, method), 0);
            for (const int id : {SSParamMean, SSParamCentralMoment2, SSParamCovariance})
              results[weight > 0].insert(results[weight > 0].end(), data[id].begin(), data[id].end());
          }
          // Compared without tolerance. A NaN is unequal to itself, so results that are NaN in
          // both runs would fail as well, also where no observation has a weight that counts.
          EXPECT_EQ(results[1], results[0]);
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
  // This call asks for neither the mean nor the covariance, yet both have to take in the new
  // block. Of 0 to 5 the sum is 15 and the mean 2.5; the squared deviations add up to 2 * (6.25 +
  // 2.25 + 0.25) = 17.5, and over 5 that is 3.5.
  ASSERT_EQ(data.basic(SSEstimateRawSum1 | SSEstimateCrossProduct, SSMethodOnePass), 0);
  EXPECT_EQ(sum, 15);
  EXPECT_EQ(mean, T(2.5));
  EXPECT_NEAR(products, 17.5, 1e-5);
  EXPECT_NEAR(covariance, 3.5, 1e-5);
}

}  // namespace
