// Quantiles, sorting, medians and extremes against a plain sort.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <random>

#include "tests/support/accuracy.hpp"
#include "tests/support/stats_task.hpp"
#include "tests/support/threading.hpp"

namespace {

// Runs the sorting, quantile, weighted median, absolute deviation and extreme value routines in
// float and double against results from std::sort or worked out by hand. A StatsTask holds the
// data, the choice of variables and the result arrays; a test fills it, makes the call for its
// precision and reads the arrays back. Results are compared by their bits where == would confuse
// the two zeros or reject equal NaNs.
template <class T>
class StatsOrder : public testing::Test {};
using Types = testing::Types<float, double>;
TYPED_TEST_SUITE(StatsOrder, Types);

// In the order of the bits: NaNs with a sign, -infinity to -0, +0 to infinity, the other NaNs.
template <class T>
bool before(T a, T b) {
  // Read as a signed integer, a negative number would grow with its magnitude, so the bits below
  // its sign are flipped. As a float, -0 is 0x80000000 and becomes -1, just before +0 at 0; -1.0
  // is 0xBF800000 and becomes 0xC07FFFFF, well before that. NaNs get a place too, without which
  // std::sort would lack a consistent order.
  const auto place = [](T x) {
    const auto k = static_cast<std::make_signed_t<Bits<T>>>(bits(x));
    return k < 0 ? k ^ std::numeric_limits<decltype(k)>::max() : k;
  };
  return place(a) < place(b);
}
template <class T>
std::vector<Bits<T>> bitsOf(const std::vector<T>& x) {
  std::vector<Bits<T>> all(x.size());
  std::memcpy(all.data(), x.data(), x.size() * sizeof(T));
  return all;
}

// Data of several kinds: spread over all exponents, close together, few different values, and with
// everything that is no ordinary number.
template <class T>
T value(int kind, std::mt19937& random) {
  using Limits = std::numeric_limits<T>;
  static constexpr T odd[] = {
      0, -0.0, Limits::infinity(),   -Limits::infinity(),   Limits::quiet_NaN(), -Limits::quiet_NaN(),
      1, -1,   Limits::denorm_min(), -Limits::denorm_min(), Limits::max(),       Limits::lowest()};
  std::normal_distribution<T> normal(10, 1);
  switch (kind) {
    case 0:
      return std::ldexp(normal(random), int(random() % 60) - 30) * (random() % 2 ? 1 : -1);
    case 1:
      return normal(random);
    case 2:
      return T(random() % 7);
    default:
      return odd[random() % std::size(odd)];
  }
}

TYPED_TEST(StatsOrder, Sort) {
  using T = TypeParam;
  std::mt19937 random(1);
  for (const int n : {1, 2, 30, 70, 127, 256, 300, 3000, 300000})
    for (int kind = 0; kind < 4; ++kind)
      for (const std::int64_t storage : {SSStorageRows, SSStorageColumns}) {
        if (n > 100000 && kind > 1) continue;
        const std::int64_t p = n > 100000 ? 1 : 3;
        // One value is of another kind, so that digits differ in a single key.
        StatsTask<T> t(p, n, storage, [&](auto, auto i) { return value<T>(i == n / 2 ? 0 : kind, random); });
        // Variables 1 and 2 are chosen, so they take places 0 and 1 of the result, and place 2
        // must keep its filler.
        if (p == 3) t.indices = {0, 1, 1};
        const std::int64_t sortedStorage = random() % 2 ? SSStorageRows : SSStorageColumns;
        t.integer(SSParamSortedObservationStorage) = sortedStorage;
        std::vector<T>& sorted = t.array(SSParamSortedObservations, p * n);
        ASSERT_EQ(t.call(_ebodSSSort, _ebosSSSort, 0, SSMethodSort, &services::parallel), 0);
        for (std::int64_t place = 0; place < p; ++place) {
          std::vector<T> expected(n, t.untouched), found(n);
          const std::int64_t from = p == 1 ? place : place + 1;
          for (std::int64_t i = 0; i < n; ++i) {
            if (from < p) expected[i] = t(from, i);
            found[i] = sorted[sortedStorage == SSStorageRows ? place * n + i : i * p + place];
          }
          std::sort(expected.begin(), expected.end(), before<T>);
          ASSERT_EQ(bitsOf(found), bitsOf(expected)) << n << " values of kind " << kind;
        }
      }
}

TYPED_TEST(StatsOrder, SortInPlace) {
  using T = TypeParam;
  std::mt19937 random(2);
  for (const std::int64_t storage : {SSStorageRows, SSStorageColumns}) {
    StatsTask<T> t(3, 500, storage, [&](auto, auto) { return value<T>(0, random); });
    t.integer(SSParamSortedObservationStorage) = storage;
    t.task();
    // The results go where the data are. The cast passes the address through the float editor for
    // both types; the sort called below uses it as T.
    __ebosSSEditTask(t.task(), SSParamSortedObservations, reinterpret_cast<float*>(t.x.data()));
    ASSERT_EQ(t.call(_ebodSSSort, _ebosSSSort, 0, SSMethodSort), 0);
    for (int j = 0; j < 3; ++j)
      for (int i = 1; i < 500; ++i) ASSERT_LE(t(j, i - 1), t(j, i));
    // The sum less one storage is the other one. A sort onto the data cannot also transpose them,
    // so this is refused.
    t.integer(SSParamSortedObservationStorage) = SSStorageRows + SSStorageColumns - storage;
    EXPECT_EQ(t.call(_ebodSSSort, _ebosSSSort, 0, SSMethodSort), SSStatusNoStorage);
  }
}

// The quantile between sorted values, and the same from a selection and from order statistics.
TYPED_TEST(StatsOrder, Quantiles) {
  using T = TypeParam;
  std::mt19937 random(3);
  const std::vector<T> orders = {0.5, 0, T(0.123), 1, T(0.9), T(0.999), 0.5, T(0.25)};
  for (const int n : {1, 2, 3, 10, 33, 1000, 70000})
    for (int kind = 0; kind < 4; ++kind) {
      StatsTask<T> t(4, n, n % 2 ? SSStorageRows : SSStorageColumns,
                     [&](auto, auto) { return value<T>(kind, random); });
      t.indices = {0, 1, 0, 1};
      std::copy(orders.begin(), orders.end(), t.array(SSParamQuantileOrders, orders.size()).begin());
      t.integer(SSParamQuantileOrderCount) = orders.size();
      std::vector<T>& quantiles = t.array(SSParamQuantiles, 4 * orders.size());
      const auto run = [&](std::uint64_t estimates, const zyn_threading* threading) {
        std::fill(quantiles.begin(), quantiles.end(), t.untouched);
        EXPECT_EQ(t.call(_ebodSSQuantiles, _ebosSSQuantiles, estimates, 1, threading), 0);
        return quantiles;
      };
      const std::vector<T> selected = run(SSEstimateQuantiles, &services::parallel);
      t.integer(SSParamOrderStatisticsStorage) = n % 3 ? SSStorageRows : SSStorageColumns;
      t.array(SSParamOrderStatistics, 4 * n);
      // Order statistics now have an array and a storage; asking for them too must not change a
      // bit of the quantiles.
      EXPECT_EQ(bitsOf(run(SSEstimateQuantiles | SSEstimateOrderStatistics, &services::shuffled)),
                bitsOf(selected));
      for (int place = 0; place < 4; ++place) {
        std::vector<T> y(n);
        // Place 0 is variable 1 and place 1 is variable 3, the two chosen. Places 2 and 3 have
        // none and expect the filler.
        for (int i = 0; i < n; ++i) y[i] = t(place % 2 * 2 + 1, i);
        std::sort(y.begin(), y.end(), before<T>);
        for (std::size_t r = 0; r < orders.size(); ++r) {
          // Order 0.25 of 10 values is at 2.25: three quarters of y[2] and one quarter of y[3].
          // The product is taken in T, as its rounding decides the fraction.
          const T at = orders[r] * (n - 1), fraction = at - std::floor(at);
          const int low = std::floor(at);
          // A fraction of zero takes the value itself: order 1 would otherwise read y[n], and zero
          // times infinity would be NaN.
          T expected = fraction == 0 ? y[low] : (1 - fraction) * y[low] + fraction * y[low + 1];
          if (place >= 2) expected = t.untouched;
          const T found = selected[place * orders.size() + r];
          EXPECT_TRUE(bits(found) == bits(expected) || (std::isnan(found) && std::isnan(expected)))
              << found << " for " << expected << ", order " << orders[r] << " of " << n << " values of kind "
              << kind;
        }
      }
    }
}

TYPED_TEST(StatsOrder, WeightedMedian) {
  using T = TypeParam;
  constexpr T inf = INFINITY;
  // Of four equal weights, half the whole is reached exactly after the value 2, so the result lies
  // halfway to 3. In {20, 10} with weights 1 and 3, the 10 alone holds more than half and is the
  // median.
  const struct {
    std::vector<T> values, weights;
    T order, result;
  } cases[] = {
      {{3, 1, 4, 1, 5}, {1, 1, 1, 1, 1}, 0.5, 3},   {{1, 2, 3, 4}, {1, 1, 1, 1}, 0.5, 2.5},
      {{1, 2, 3, 4}, {1, 1, 1, 1}, 0.25, 1.5},      {{20, 10}, {1, 3}, 0.5, 10},
      {{20, 10}, {3, 1}, 0.5, 10 + T(1) / 3 * 10},  {{1, 2, 3}, {1, 2, 1}, 0.5, 2},
      {{3, 2, 1}, {3, 1, 1}, 0.5, 2 + T(0.5) / 3},  {{1, 2, 3, 4}, {1, 1, 0, 2}, 0.5, 3},
      {{1, 2, 3, 4}, {1, 1, 0, 2}, 1, 4},           {{1, 2, 3, 4}, {1, 2, 1, 0}, 0.5, 1.5},
      {{inf, inf, 0, inf}, {2, 3, 1, 1}, 0.5, inf}, {{0, -inf}, {3, 1}, 0.5, -inf},
  };
  for (const auto& c : cases)
    for (const std::int64_t storage : {SSStorageRows, SSStorageColumns}) {
      StatsTask<T> t(2, c.values.size(), storage, [&](auto j, auto i) { return c.values[i] + j; });
      t.weights = c.weights;
      t.array(SSParamQuantileOrders, 1)[0] = c.order;
      std::vector<T>& result = t[SSParamQuantiles];
      ASSERT_EQ(t.call(_ebodSSWMedian, _ebosSSWMedian, 0, 0), 0);
      // Infinities pass by equality, for their difference is NaN. The tolerance is zero for
      // double, and no absolute value is less than that, so there the match must be exact.
      for (const int j : {0, 1})
        EXPECT_TRUE(result[j] == c.result + j ||
                    std::fabs(result[j] - c.result - j) < 2e-6 * (sizeof(T) == 4))
            << result[j] << " for " << c.result + j;
    }
  // Where tenths are rounded, and their sums, equal weights still reach an order's part of the whole.
  const struct {
    int n;
    double order, result;
  } tenths[] = {{3, 0.5, 1},    {4, 0.5, 1.5},  {21, 0.5, 10},        {200'000, 0.5, 99999.5},
                {10, 0.1, 0.5}, {10, 0.9, 8.5}, {1000, 0.995, 994.5}, {10'000, 0.999, 9989.5}};
  // The values are 0 to n - 1. With n = 10 and order 0.1 the first weight is exactly the part
  // asked for, so the result is halfway from 0 to 1, 0.5, though sums of the rounded tenth may
  // miss that point by a bit.
  for (const auto& c : tenths) {
    StatsTask<T> t(1, c.n, SSStorageRows, [](auto, auto i) { return i; });
    t.weights.assign(c.n, T(0.1));
    t.array(SSParamQuantileOrders, 1)[0] = c.order;
    std::vector<T>& result = t[SSParamQuantiles];
    ASSERT_EQ(t.call(_ebodSSWMedian, _ebosSSWMedian, 0, 0), 0);
    EXPECT_EQ(result[0], T(c.result)) << c.order << " of " << c.n;
  }
  // A weight that is no number leaves no median.
  for (const T weight : {T(NAN), inf}) {
    StatsTask<T> t(1, 100, SSStorageRows, [](auto, auto i) { return i; });
    t.weights.assign(100, 1);
    t.weights[7] = weight;
    t.array(SSParamQuantileOrders, 1)[0] = 0.5;
    std::vector<T>& result = t[SSParamQuantiles];
    ASSERT_EQ(t.call(_ebodSSWMedian, _ebosSSWMedian, 0, 0), 0);
    EXPECT_TRUE(std::isnan(result[0]));
  }
}

// Ratings come in any order.
TYPED_TEST(StatsOrder, WeightedMedianOfEqualValues) {
  using T = TypeParam;
  std::mt19937 random(1);
  for (const int n : {3, 20, 150})
    for (int set = 0; set < 100; ++set) {
      StatsTask<T> t(1, n, SSStorageRows, [&](auto, auto) { return 1 + random() % 5; });
      for (int i = 0; i < n; ++i) t.weights.push_back(random() % 50);
      t.array(SSParamQuantileOrders, 1)[0] = 0.5;
      std::vector<T>& result = t[SSParamQuantiles];
      ASSERT_EQ(t.call(_ebodSSWMedian, _ebosSSWMedian, 0, 0), 0);
      const T before = result[0];
      // Each turn moves values and weights by one together, which keeps the pairs and changes only
      // their order. Equal ratings then meet in another sequence, and the result must not show it.
      for (int turn = 1; turn < n; ++turn) {
        std::rotate(t.x.begin(), t.x.begin() + 1, t.x.end());
        std::rotate(t.weights.begin(), t.weights.begin() + 1, t.weights.end());
        ASSERT_EQ(t.call(_ebodSSWMedian, _ebosSSWMedian, 0, 0), 0);
        ASSERT_EQ(result[0], before) << n << ", " << set;
      }
    }
}

TYPED_TEST(StatsOrder, AbsoluteDeviations) {
  using T = TypeParam;
  StatsTask<T> t(3, 5, SSStorageColumns,
                 [](auto j, auto i) { return j == 1 ? T(i * 10) : T(i < 4 ? i + 1 : 100); });
  t.indices = {1, 0, 1};
  std::vector<T>&medians = t[SSParamMedianAbsoluteDeviation], &means = t[SSParamMeanAbsoluteDeviation];
  constexpr std::uint64_t both = SSEstimateMedianAbsoluteDeviation | SSEstimateMeanAbsoluteDeviation;
  ASSERT_EQ(t.call(_ebodSSMAD, _ebosSSMAD, both, 1, &services::parallel), 0);
  // Variables 0 and 2 hold 1, 2, 3, 4, 100. About the median 3 the distances are 2, 1, 0, 1, 97
  // with median 1; about the mean 22 they sum to 156, a fifth of which is 31.2.
  EXPECT_EQ(medians, (std::vector<T>{1, t.untouched, 1}));
  EXPECT_NEAR(means[2], 31.2, 1e-5);
  EXPECT_EQ(means[1], t.untouched);
  // The data are stored observation after observation, so a smaller n drops the 100 and moves
  // nothing.
  t.n = 4;
  // About given means only the mean can be taken.
  EXPECT_EQ(t.call(_ebodSSMAD, _ebosSSMAD, both, SSMethodGivenMean), SSStatusNoMean);
  t[SSParamMean] = {0, 0, 2.5};
  means[0] = medians[0] = 0;
  EXPECT_EQ(t.call(_ebodSSMAD, _ebosSSMAD, both, SSMethodGivenMean), SSStatusBadMethod);
  // The mean deviation is delivered despite the status: (1 + 2 + 3 + 4) / 4 = 2.5 about the given
  // 0. The median keeps the 0 set above.
  EXPECT_EQ(means[0], 2.5);
  EXPECT_EQ(medians[0], 0);
}

// The mean is that of the weighted observations, and so is the mean of the distances from it.
TYPED_TEST(StatsOrder, WeightedAbsoluteDeviation) {
  using T = TypeParam;
  StatsTask<T> t(1, 3, SSStorageRows, [](auto, auto i) { return T(i * 4); });
  t.weights = {2, 1, 1};
  std::vector<T>& means = t[SSParamMeanAbsoluteDeviation];
  ASSERT_EQ(t.call(_ebodSSMAD, _ebosSSMAD, SSEstimateMeanAbsoluteDeviation, 1), 0);
  // The weighted mean is (4 + 8) / 4 = 3; the distances 3, 1 and 5 with weights 2, 1 and 1 give 12
  // / 4 = 3 again.
  EXPECT_EQ(means[0], 3);
}

TEST(StatsOrderIntegers, Of32Bits) {
  const std::int32_t p = 3, n = 2, storage = SSStorageRows, orderCount = 1;
  const std::int32_t indices[] = {0, 1, 1, 0, 0, 0};  // longer, in case they are read as 64-bit integers
  const double x[] = {1, 2, 3, 5, 7, 11}, order = 0.5;
  double medians[3] = {}, deviations[3] = {};
  SSTask* task;
  ASSERT_EQ(__ebodSSNewTask(&task, &p, &n, &storage, x, nullptr, indices, 0), 0);
  __ebodSSEditQuantiles(task, &orderCount, &order, medians, nullptr, nullptr);
  __ebodSSEditTask(task, SSParamMedianAbsoluteDeviation, deviations);
  EXPECT_EQ(_ebodSSQuantiles(task, SSEstimateQuantiles, 1, nullptr), 0);
  EXPECT_EQ(_ebodSSMAD(task, SSEstimateMedianAbsoluteDeviation, 1, nullptr), 0);
  // Quantiles are packed, variables 1 and 2 in places 0 and 1, while deviations stay at the index
  // of their variable. The medians are those of 3, 5 and of 7, 11.
  EXPECT_EQ(std::vector(medians, medians + 3), (std::vector<double>{4, 9, 0}));
  EXPECT_EQ(std::vector(deviations, deviations + 3), (std::vector<double>{0, 1, 2}));
  __eboSSDeleteTask(&task);
}

TYPED_TEST(StatsOrder, MinimumAndMaximum) {
  using T = TypeParam;
  std::mt19937 random(4);
  for (const int n : {1, 7, 100, 1001})
    for (const std::int64_t storage : {SSStorageRows, SSStorageColumns}) {
      StatsTask<T> t(5, n, storage, [&](auto, auto) { return random() % 5 ? value<T>(0, random) : T(NAN); });
      t.indices = {1, 1, 0, 1, 1};
      std::vector<T>&low = t[SSParamMinimum], &high = t[SSParamMaximum];
      std::vector<T> lowest = low, highest = high;
      // The routine starts from what the result arrays hold, so they begin at the far ends.
      std::fill(lowest.begin(), lowest.end(), INFINITY), std::fill(highest.begin(), highest.end(), -INFINITY);
      lowest[2] = highest[2] = t.untouched;
      highest[4] = NAN;  // which nothing replaces
      std::copy(lowest.begin(), lowest.end(), low.begin()),
          std::copy(highest.begin(), highest.end(), high.begin());
      for (int j = 0; j < 5; ++j)
        for (int i = 0; i < n; ++i)
          if (j != 2) {
            // A comparison with NaN is false, so NaNs in the data are passed over, while a NaN as
            // the start stays.
            if (t(j, i) < lowest[j]) lowest[j] = t(j, i);
            if (t(j, i) > highest[j]) highest[j] = t(j, i);
          }
      ASSERT_EQ(t.call(_ebodSSMinmax, _ebosSSMinmax, SSEstimateMinimum | SSEstimateMaximum, 2), 0);
      EXPECT_EQ(low, lowest);
      EXPECT_TRUE(std::isnan(high[4]));
      EXPECT_TRUE(std::equal(high.begin(), high.end() - 1, highest.begin()));
      // Asked for the minimum alone, the second call must leave the maxima as they are, the NaN
      // included.
      const std::vector<T> before = high;
      ASSERT_EQ(t.call(_ebodSSMinmax, _ebosSSMinmax, SSEstimateMinimum, 1), 0);
      EXPECT_EQ(bitsOf(high), bitsOf(before));
    }
}

}  // namespace
