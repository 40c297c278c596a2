// Streaming quantiles.
#include <algorithm>
#include <cmath>

#include "tests/support/accuracy.hpp"
#include "tests/support/stats_task.hpp"
#include "tests/support/threading.hpp"

namespace {

// Feeds observations block by block to the streaming quantile routine and compares the quantiles
// it reports with known ranks, with each other or with expected status codes. Stream wraps a task:
// its indices are set first, then start hands over the error, the orders and the room for results,
// then run is called with absorb for each block and with read to get the quantiles. The summary
// lives in the task between calls, so n may change from block to block, while the dimension and
// the selected variables may not.
constexpr auto absorb = SSMethodStreamAbsorb, read = SSMethodStreamQuantiles;

// A task for blocks of at most `n` observations of each variable.
template <class T>
struct Stream : StatsTask<T> {
  Stream(std::int64_t p, std::int64_t n, std::int64_t storage, const std::vector<T>& orders)
      : StatsTask<T>(p, n, storage, [](auto, auto) { return 0; }), orders(orders) {}
  // After the indices are set
  void start(T eps) {
    // The base class depends on T, so its members are found only through this->.
    this->integer(SSParamStreamQuantileParamCount) = 1;
    this->array(SSParamStreamQuantileParams, 1)[0] = eps;
    this->integer(SSParamStreamQuantileOrderCount) = orders.size();
    std::copy(orders.begin(), orders.end(), this->array(SSParamStreamQuantileOrders, orders.size()).begin());
    // There is room for every variable, selected or not; what the routine doesn't fill keeps the
    // value of untouched, which the tests look for.
    results = &this->array(SSParamStreamQuantiles, this->p * orders.size());
  }
  int run(std::uint64_t method, const zyn_threading* services = nullptr) {
    return this->call(_ebodSSStreamQuantiles, _ebosSSStreamQuantiles, 0, method, services);
  }
  const std::vector<T> orders;
  // Points into an array of the task and has no value before start.
  std::vector<T>* results;
};

// The expected values are what the summary answers at an error of 0.25, not the true quantiles: of
// the numbers 1 to 8, orders 0.5 and 1 both give 5.
TEST(StatsStream, FewObservations) {
  const struct {
    std::int64_t n;
    std::vector<double> orders, results;
  } cases[] = {{8, {0, 0.5, 1}, {1, 5, 5}},
               {10, {0, 0.25, 0.5, 0.75, 1}, {1, 1, 9, 10, 10}},
               {1000, {0.1, 0.3, 0.5, 0.7, 0.9}, {129, 366, 604, 837, 1000}}};
  for (const auto& c : cases) {
    Stream<double> t(1, c.n, SSStorageRows, c.orders);
    for (int i = 0; i < c.n; ++i) t(0, i) = i + 1;
    t.start(0.25);
    EXPECT_EQ(t.run(absorb), 0);
    EXPECT_EQ((*t.results)[0], t.untouched);
    // Reading needs no new observations: the answers come from what was absorbed before.
    t.n = 0;
    EXPECT_EQ(t.run(read), 0);
    EXPECT_EQ(*t.results, c.results);
  }
}

// A number in [0, 1) for each i below `length`, evenly spread over the whole stream: shuffled, ascending,
// descending, or shuffled within four steps.
double uniform(int kind, std::int64_t i, std::int64_t length) {
  // The product wraps modulo 2^64, and its upper 53 bits, scaled by 2^-53, fill a double exactly
  // without reaching 1.
  const double shuffled = (i * 0x9E3779B97F4A7C15u >> 11) * 0x1p-53, ascending = double(i) / length;
  // In the last case the integer division gives a step from 0 to 3: i = 600 of 1000 gives 2, and
  // so a value in [0.5, 0.75).
  return kind == 0   ? shuffled
         : kind == 1 ? ascending
         : kind == 2 ? 1 - ascending
                     : (i * 4 / length + shuffled) / 4;
}

// The values are spread evenly over 0 to 1, so the quantile of order q is close to q itself, and
// the error in rank can be read off as the difference from the order.
template <class T>
void testRanks(T eps) {
  const std::int64_t length = 3000000 / sweepDivisor, longest = 100000;
  std::vector<T> orders;
  for (int k = 0; k <= 50; ++k) orders.push_back(k / T(50));
  Stream<T> t(5, longest, SSStorageColumns, orders);
  // Variable 2 is left out, so that results must be packed without a gap. j - (j > 2) below gives
  // the selected variables 0, 1, 3 and 4 the kinds 0, 1, 2 and 3.
  t.indices = {1, 1, 0, 1, 1};
  t.start(eps);
  services::threads = 4;
  std::int64_t first = 0;
  // Block lengths run 1, 4, 13, 40 and so on, and wrap round before they pass longest: 88573 is
  // followed by 65720.
  for (std::int64_t block = 1; first < length; first += t.n, block = block * 3 % longest + 1) {
    t.n = std::min(block, length - first);
    for (std::int64_t i = 0; i < t.n; ++i)
      for (int j = 0; j < 5; ++j) t(j, i) = uniform(j - (j > 2), first + i, length);
    // The last block comes with the call that reads.
    ASSERT_EQ(t.run(first + t.n < length ? absorb : read, &services::parallel), 0);
  }
  for (std::size_t k = 0; k < 4 * orders.size(); ++k)
    EXPECT_NEAR((*t.results)[k], orders[k % orders.size()], eps) << "stream " << k / orders.size();
  // Four variables fill 4 * 51 of the 5 * 51 places; the last ones must stay as they were.
  EXPECT_EQ(t.results->back(), t.untouched);
}
TEST(StatsStream, RankErrorOfDoubles) {
  testRanks<double>(0.1);
  testRanks<double>(0.001);
}
TEST(StatsStream, RankErrorOfFloats) { testRanks<float>(0.01f); }

// Errors so small that the sizes of the summaries of all variables don't fit a number
TEST(StatsStream, NoMemoryForManyVariables) {
  // A size that wraps round in 64 bits can look small again, so several powers of two in a row are
  // tried, and one error far below them.
  for (const double eps : {0x1p-56, 0x1p-57, 0x1p-58, 0x1p-59, 0x1p-60, 1e-300}) {
    Stream<double> t(32, 4, SSStorageRows, {0.5});
    t.start(eps);
    EXPECT_EQ(t.run(read), SSStatusNoMemory) << eps;
  }
}

// Whatever the blocks, the same observations give the same quantiles; also with errors that leave next to no
// buffer, and with everything that is no number.
TEST(StatsStream, BlocksMakeNoDifference) {
  const double odd[] = {NAN, -INFINITY, -0.0, 0, INFINITY, -double(NAN)};
  for (const double eps : {1.0, 0.9, 0.7, 0.55, 0.45, 0.3, 0.02}) {
    std::vector<std::vector<std::uint64_t>> all;
    for (const std::int64_t block : {1, 7, 2000}) {
      Stream<double> t(1, block, SSStorageRows, {0, 0.3, 0.5, 1});
      t.start(eps);
      for (std::int64_t first = 0; first < 2000; first += block) {
        t.n = std::min(block, 2000 - first);
        for (std::int64_t i = 0; i < t.n; ++i)
          t(0, i) = (first + i) % 50 ? uniform(0, first + i, 2000) : odd[(first + i) / 50 % 6];
        ASSERT_EQ(t.run(absorb), 0);
      }
      t.n = 0;
      ASSERT_EQ(t.run(read | absorb), 0);
      all.emplace_back();
      // Bits are kept since NaN differs from itself and -0.0 equals 0.
      for (const double x : *t.results) all.back().push_back(bits(x));
    }
    EXPECT_EQ(all[1], all[0]) << eps;
    EXPECT_EQ(all[2], all[0]) << eps;
  }
}

TEST(StatsStream, SelectionIsSettledAtTheStart) {
  Stream<double> t(2, 4, SSStorageRows, {0.5});
  t.indices = {1, 0};
  t.start(0.1);
  EXPECT_EQ(t.run(absorb), 0);
  // Dropping a variable later is ignored, but adding one is refused, as nothing was gathered for
  // it.
  t.indices[0] = 0;  // it stays all the same
  EXPECT_EQ(t.run(absorb), 0);
  t.indices[1] = 1;
  EXPECT_EQ(t.run(absorb), SSStatusBadIndices);
  t.p = 3;
  EXPECT_EQ(t.run(absorb), SSStatusBadDimension);
  t.p = 2;
  // Freeing twice does no harm. Afterwards the stream starts anew, and the indices that were
  // refused above are accepted.
  __eboSQuantilesFreeBuffers(t.task());
  __eboSQuantilesFreeBuffers(t.task());
  EXPECT_EQ(t.run(absorb), 0);
}

// Mends one fault at a time, so each status shows which check comes first among the faults that
// remain. The task keeps pointers, so a later change to values counts without another edit.
TEST(StatsStream, RefusesInOrder) {
  const std::int64_t one = 1, odd = 0x40000, rows = SSStorageRows, negative = -1, none = 0;
  double values[4] = {};
  SSTask* task;
  __ebodSSNewTask(&task, &one, nullptr, nullptr, nullptr, nullptr, nullptr, 1);
  const auto expect = [&](int status, std::uint64_t method = absorb) {
    EXPECT_EQ(_ebodSSStreamQuantiles(task, 0, method, nullptr), status);
  };
  // Takes a reference because the task keeps the address: the integer must outlive the call.
  const auto give = [&](int id, const std::int64_t& integer) {
    EXPECT_EQ(__eboiSSEditTask(task, id, &integer), 0);
  };
  const auto giveValues = [&](int id, double* from) { EXPECT_EQ(__ebodSSEditTask(task, id, from), 0); };
  expect(SSStatusBadObservationCount);
  give(SSParamObservationCount, negative);
  expect(SSStatusBadObservationCount);
  give(SSParamObservationCount, one);
  expect(SSStatusNoObservations);
  giveValues(SSParamObservations, values);
  expect(SSStatusNoStorage);
  give(SSParamObservationStorage, odd);
  expect(SSStatusBadStorage);
  give(SSParamObservationStorage, rows);
  expect(SSStatusNoStreamQuantiles);
  giveValues(SSParamStreamQuantiles, values + 1);
  expect(SSStatusNoStreamQuantileOrders);
  giveValues(SSParamStreamQuantileOrders, values + 2);
  expect(SSStatusBadStreamQuantileOrderCount);
  give(SSParamStreamQuantileOrderCount, negative);
  expect(SSStatusBadStreamQuantileOrderCount);
  give(SSParamStreamQuantileOrderCount, one);
  expect(SSStatusNoStreamQuantileParamCount);
  give(SSParamStreamQuantileParamCount, none);
  expect(SSStatusBadStreamQuantileParamCount);
  give(SSParamStreamQuantileParamCount, one);
  // An order outside 0 to 1 is reported with the status of the order count, and before the missing
  // parameters.
  values[2] = 1.5;
  expect(SSStatusBadStreamQuantileOrderCount);
  values[2] = 1;
  expect(SSStatusNoStreamQuantileParams);
  giveValues(SSParamStreamQuantileParams, values + 3);
  // The error in values[3] is still 0 and would be refused too, so the method is checked before
  // it.
  expect(SSStatusBadMethod, 1);
  // The error must lie above 0 and may be at most 1, which is accepted below.
  for (const double eps : {0.0, 1.1, double(NAN)}) {
    values[3] = eps;
    expect(SSStatusBadStreamError);
  }
  values[3] = 1e-300;
  expect(SSStatusNoMemory);
  values[3] = 1;
  expect(0, read);
  __eboSSDeleteTask(&task);
}

}  // namespace
