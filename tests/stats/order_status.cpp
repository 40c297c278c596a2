// What the entries for order statistics refuse, in the order in which they look: each step mends the first
// fault and meets the next. A task without observations stands for missing pointers.
#include "tests/support/stats_task.hpp"
#include "tests/support/threading.hpp"

namespace {

// A storage value that is present but invalid, so that the tests can tell a wrong storage from a
// missing one.
constexpr std::int64_t four = 4, odd = 0x40000;

// A task with a dimension and nothing else. `values` serves for whatever array a test hands over,
// which does as long as the entries refuse before they compute; where observations must lie apart
// from the output, the tests point them at the second half, `values + 32`.
struct Bare {  // four variables
  SSTask* task = nullptr;
  double values[64] = {};
  Bare() { __ebodSSNewTask(&task, &four, nullptr, nullptr, nullptr, nullptr, nullptr, 1); }
  ~Bare() { __eboSSDeleteTask(&task); }
  // The task gets the address of the integer, not its value, so the tests pass named constants
  // instead of literals, which would be gone after the statement.
  void give(int id, const std::int64_t& integer) { EXPECT_EQ(__eboiSSEditTask(task, id, &integer), 0); }
  void give(int id) { EXPECT_EQ(__ebodSSEditTask(task, id, values), 0); }
};

TEST(StatsOrderStatus, Quantiles) {
  Bare t;
  const auto run = [&](std::uint64_t method = 1) {
    return _ebodSSQuantiles(t.task, SSEstimateQuantiles | SSEstimateOrderStatistics, method, nullptr);
  };
  const std::int64_t rows = SSStorageRows, negative = -1, one = 1;
  EXPECT_EQ(run(), SSStatusNoStorage);
  t.give(SSParamObservationStorage, odd);
  EXPECT_EQ(run(), SSStatusBadStorage);
  t.give(SSParamObservationStorage, rows);
  EXPECT_EQ(run(), SSStatusNoQuantiles);
  t.give(SSParamQuantiles);
  EXPECT_EQ(run(), SSStatusNoQuantileOrders);
  t.give(SSParamQuantileOrders);
  // A missing count has no status of its own; it is answered like a negative one.
  EXPECT_EQ(run(), SSStatusBadQuantileOrderCount);
  t.give(SSParamQuantileOrderCount, negative);
  EXPECT_EQ(run(), SSStatusBadQuantileOrderCount);
  t.give(SSParamQuantileOrderCount, one);
  // Orders must lie between 0 and 1, and others share the status of a bad count. NaN compares
  // false with both limits, so a check for `order < 0 || order > 1` alone would let it through.
  // The task already points at `values`, so changing the element is enough.
  for (const double order : {-0.1, 1.5, double(NAN)}) {
    t.values[0] = order;
    EXPECT_EQ(run(), SSStatusBadQuantileOrderCount);
  }
  t.values[0] = 1;
  EXPECT_EQ(run(), SSStatusNoOrderStatistics);
  t.give(SSParamOrderStatistics);
  // Now the storage of the order statistics is missing; that of the observations is already right.
  EXPECT_EQ(run(), SSStatusNoStorage);
  t.give(SSParamOrderStatisticsStorage, odd);
  EXPECT_EQ(run(), SSStatusBadStorage);
  t.give(SSParamOrderStatisticsStorage, rows);
  EXPECT_EQ(run(2), SSStatusBadMethod);
  EXPECT_EQ(run(), SSStatusBadObservationCount);
  t.give(SSParamObservationCount, one);
  EXPECT_EQ(run(), SSStatusNoObservations);
  EXPECT_EQ(_ebodSSQuantiles(nullptr, 0, 1, nullptr), SSStatusNoTask);
}

TEST(StatsOrderStatus, Sort) {
  Bare t;
  const auto run = [&](std::uint64_t method = SSMethodSort) {
    return _ebodSSSort(t.task, 0, method, nullptr);
  };
  const std::int64_t rows = SSStorageRows, columns = SSStorageColumns, one = 1;
  EXPECT_EQ(run(), SSStatusNoSortedObservations);
  t.give(SSParamSortedObservations);
  EXPECT_EQ(run(), SSStatusNoStorage);
  t.give(SSParamSortedObservationStorage, odd);
  EXPECT_EQ(run(), SSStatusNoStorage);
  t.give(SSParamObservations);  // to be sorted in place
  t.give(SSParamObservationStorage, rows);
  // Both arrays are `values` now, and in place the two storages must agree: `rows` beside `odd` is
  // refused as NoStorage. Once both are `odd`, the answer turns to the indices before either value
  // is found invalid.
  EXPECT_EQ(run(), SSStatusNoStorage);
  t.give(SSParamObservationStorage, odd);
  t.give(SSParamVariableIndices, four);
  EXPECT_EQ(run(), SSStatusIndicesInPlace);
  // With the observations moved out of the result, the indices are allowed and the storages
  // themselves are judged; a valid one for the observations does not make up for `odd` in the
  // result.
  EXPECT_EQ(__ebodSSEditTask(t.task, SSParamObservations, t.values + 32), 0);
  EXPECT_EQ(run(), SSStatusBadStorage);
  t.give(SSParamObservationStorage, columns);
  EXPECT_EQ(run(), SSStatusBadStorage);
  t.give(SSParamSortedObservationStorage, columns);
  EXPECT_EQ(run(1), SSStatusBadMethod);
  EXPECT_EQ(run(), SSStatusBadObservationCount);
  t.give(SSParamObservationCount, one);
}

TEST(StatsOrderStatus, AbsoluteDeviations) {
  Bare t;
  constexpr std::uint64_t median = SSEstimateMedianAbsoluteDeviation, mean = SSEstimateMeanAbsoluteDeviation;
  const auto run = [&](std::uint64_t estimates, std::uint64_t method) {
    return _ebodSSMAD(t.task, estimates, method, nullptr);
  };
  const std::int64_t both = 0x30000, rows = SSStorageRows;
  EXPECT_EQ(run(mean, 1), SSStatusBadObservationCount);
  t.give(SSParamObservationCount, four);
  EXPECT_EQ(run(mean, 1), SSStatusNoStorage);
  t.give(SSParamObservationStorage, both);
  EXPECT_EQ(run(mean, 1), SSStatusBadStorage);
  t.give(SSParamObservationStorage, rows);
  EXPECT_EQ(run(mean, 1), SSStatusNoObservations);
  t.give(SSParamObservations);
  EXPECT_EQ(run(median | mean, 1), SSStatusNoMedianAbsoluteDeviation);
  t.give(SSParamMedianAbsoluteDeviation);
  // The method is judged after the result array of its estimate: with the median's array there and
  // the mean's missing, method 2 is a bad method for the median but a missing array for the mean.
  EXPECT_EQ(run(median, 2), SSStatusBadMethod);
  EXPECT_EQ(run(median | mean, 1), SSStatusNoMeanAbsoluteDeviation);
  EXPECT_EQ(run(mean, 2), SSStatusNoMeanAbsoluteDeviation);
  t.give(SSParamMeanAbsoluteDeviation);
  EXPECT_EQ(run(mean, 2), SSStatusBadMethod);
  // The mean deviation accepts this method, which then needs a mean from the task.
  EXPECT_EQ(run(mean, SSMethodGivenMean), SSStatusNoMean);
  EXPECT_EQ(run(0, 0), SSStatusOk);
}

TEST(StatsOrderStatus, MinimumAndMaximum) {
  Bare t;
  const auto run = [&](std::uint64_t estimates, std::uint64_t method) {
    return _ebodSSMinmax(t.task, estimates, method, nullptr);
  };
  const std::int64_t rows = SSStorageRows;
  EXPECT_EQ(run(SSEstimateMinimum, 1), SSStatusNoStorage);
  t.give(SSParamObservationStorage, odd);
  EXPECT_EQ(run(SSEstimateMinimum, 1), SSStatusBadStorage);
  t.give(SSParamObservationStorage, rows);
  EXPECT_EQ(run(SSEstimateMinimum | SSEstimateMaximum, 1), SSStatusNoMinimum);
  t.give(SSParamMinimum);
  EXPECT_EQ(run(SSEstimateMinimum | SSEstimateMaximum, 1), SSStatusNoMaximum);
  EXPECT_EQ(run(SSEstimateMinimum, SSMethodGivenMean), SSStatusBadMethod);
  // Without an estimate the missing observation count is not looked at; with one it is refused.
  EXPECT_EQ(run(0, 1), SSStatusOk);
  EXPECT_EQ(run(SSEstimateMinimum, 1), SSStatusBadObservationCount);
}

TEST(StatsOrderStatus, WeightedMedian) {
  Bare t;
  const auto run = [&] { return _ebodSSWMedian(t.task, 0, 0, nullptr); };
  const std::int64_t rows = SSStorageRows;
  EXPECT_EQ(run(), SSStatusNoStorage);
  t.give(SSParamObservationStorage, rows);
  EXPECT_EQ(run(), SSStatusNoWeights);
  t.give(SSParamWeights);
  EXPECT_EQ(run(), SSStatusNoQuantileOrders);
  t.give(SSParamQuantileOrders);
  // Orders come before quantiles here, the other way round than in `_ebodSSQuantiles`. The count
  // of orders is never given, and no answer asks for it.
  EXPECT_EQ(run(), SSStatusNoQuantiles);
  t.give(SSParamQuantiles);
  EXPECT_EQ(run(), SSStatusBadObservationCount);
}

// More observations than there can be memory for: nothing is read or written.
TEST(StatsOrderStatus, NoMemory) {
  // As doubles, 2^61 observations take 2^61 * 8 = 2^64 bytes, which wraps to 0 in 64 bits. An
  // entry that multiplied without a check would ask for no memory, get it and run on.
  const std::int64_t rows = SSStorageRows, columns = SSStorageColumns, many = std::int64_t{1} << 61, one = 1;
  for (const std::int64_t& sortedStorage : {rows, columns}) {
    Bare t;
    t.give(SSParamObservationCount, many);
    t.give(SSParamObservationStorage, rows);
    t.give(SSParamOrderStatisticsStorage, sortedStorage);
    t.give(SSParamSortedObservationStorage, sortedStorage);
    t.give(SSParamQuantileOrderCount, one);
    for (const int id :
         {SSParamQuantileOrders, SSParamQuantiles, SSParamOrderStatistics, SSParamWeights,
          SSParamMedianAbsoluteDeviation, SSParamMeanAbsoluteDeviation, SSParamSortedObservations})
      t.give(id);
    // Apart from the sorted ones: sorting in place with `columns` beside `rows` would be answered
    // with NoStorage, as the test of the sort shows, and never get as far as the memory.
    EXPECT_EQ(__ebodSSEditTask(t.task, SSParamObservations, t.values + 32), 0);
    EXPECT_EQ(_ebodSSQuantiles(t.task, SSEstimateQuantiles, 1, nullptr), SSStatusNoMemory);
    EXPECT_EQ(_ebodSSQuantiles(t.task, SSEstimateOrderStatistics, 1, nullptr), SSStatusNoMemory);
    EXPECT_EQ(_ebodSSSort(t.task, 0, SSMethodSort, nullptr), SSStatusNoMemory);
    EXPECT_EQ(_ebodSSWMedian(t.task, 0, 0, nullptr), SSStatusNoMemory);
    EXPECT_EQ(_ebodSSMAD(t.task, SSEstimateMedianAbsoluteDeviation, 1, nullptr), SSStatusNoMemory);
    EXPECT_EQ(_ebodSSMAD(t.task, SSEstimateMeanAbsoluteDeviation, 1, nullptr), SSStatusNoMemory);
  }
}

// No more threads than variables; tasks for the selected ones only.
TEST(StatsOrderStatus, Threads) {
  StatsTask<float> t(3, 100, SSStorageRows, [](auto j, auto i) { return j - i; });
  // Variables 0 and 2 are selected, which makes two tasks; the 8 threads offered are cut to 3, the
  // number of all variables and not of the selected ones.
  t.indices = {1, 0, 1};
  t.integer(SSParamOrderStatisticsStorage) = t.integer(SSParamSortedObservationStorage) = SSStorageColumns;
  t.array(SSParamOrderStatistics, 300), t.array(SSParamSortedObservations, 300);
  services::threads = 8;
  services::calls.clear();
  EXPECT_EQ(_ebosSSQuantiles(t.task(), SSEstimateOrderStatistics, 1, &services::shuffled), 0);
  EXPECT_EQ(_ebosSSSort(t.task(), 0, SSMethodSort, &services::shuffled), 0);
  for (const services::Call& call : services::calls) {
    EXPECT_EQ(call.tasks, 2);
    EXPECT_EQ(call.threads, 3);
  }
  // One parallel call for each entry. Without this check the loop above would pass on an empty
  // record.
  EXPECT_EQ(services::calls.size(), 2u);
}

}  // namespace
