// What a task keeps for the other routines: the bucket table and the knots.
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "fit/common/knots.hpp"

using namespace fit;

namespace {

template <class T>
struct Task {
  DFTask* p = nullptr;
  explicit Task(const std::vector<T>& x, std::int64_t hint = 0, std::int64_t nx = 0) {
    if (!nx) nx = x.size();
    if constexpr (sizeof(T) == 8)
      EXPECT_EQ(zyn_df_kernel_dNewTask1D(&p, nx, x.data(), hint, 0, nullptr, 0, 0), 0);
    else
      EXPECT_EQ(zyn_df_kernel_sNewTask1D(&p, nx, x.data(), hint, 0, nullptr, 0, 0), 0);
  }
  ~Task() { zyn_df_kernel_DeleteTask(&p); }
  DFTask* operator->() const { return p; }
};

template <class T>
void expectCellsWithinBuckets(const std::vector<T>& x) {
  const Task<T> task(x);
  std::mt19937 random;
  std::uniform_real_distribution<T> sites(x.front(), x.back());
  for (int i = 0; i < 20000; ++i) {
    const T t = i < int(x.size()) ? x[i] : sites(random);
    const std::int64_t cell = std::upper_bound(x.begin(), x.end(), t) - x.begin();
    const auto [lower, upper] =
        task->buckets[bucketOf(t, x[0], static_cast<T>(task->bucket_scale), task->bucket_count)];
    if (cell == std::int64_t(x.size())) continue;  // the last breakpoint, which the search tests itself
    ASSERT_LE(x[lower], t);
    ASSERT_GT(x[upper], t) << t << " in cell " << cell;
  }
}

template <class T>
std::vector<T> ascending(int nx, double power) {
  std::mt19937 random(nx);
  std::uniform_real_distribution<double> uniform;
  std::vector<T> x(nx);
  for (T& v : x) v = static_cast<T>(3 + std::pow(uniform(random), power));
  std::sort(x.begin(), x.end());
  return x;
}

TEST(FitBuckets, HoldTheCellOfEverySite) {
  for (const int nx : {2, 5, 271, 272, 5000, 20000})
    for (const double power : {1.0, 8.0}) {
      expectCellsWithinBuckets(ascending<double>(nx, power));
      expectCellsWithinBuckets(ascending<float>(nx, power));
    }
}

TEST(FitBuckets, CountFollowsThePartition) {
  const std::pair<int, int> counts[] = {{2, 16},       {271, 16},     {272, 17},
                                        {16383, 1023}, {16384, 1024}, {40000, 1024}};
  for (const auto& [nx, count] : counts)
    EXPECT_EQ(Task<double>(ascending<double>(nx, 1))->bucket_count, count);
}

// The scale of such partitions is infinite, zero or a NaN.
TEST(FitBuckets, StayWithinBoundsForAnyPartition) {
  const double infinity = INFINITY;
  const std::vector<double> partitions[] = {
      {0, 1e-320, 2e-320},  {-1.7e308, 0, 1.7e308},  {1, 1, 1}, {0, 1e300, 1}, {NAN, 1, 2},
      {5, -1e300, 7, 1e18}, {-infinity, 0, infinity}};
  for (const auto& x : partitions) {
    const Task<double> task(x);
    for (std::int64_t k = 0; k <= task->bucket_count; ++k) {
      const auto [lower, upper] = task->buckets[k];
      EXPECT_TRUE(0 <= lower && lower < task->nx && 0 <= upper && upper < task->nx);
    }
    for (const double t : {0.0, 1e-320, 1e300, -1e300, double{NAN}, infinity}) {
      const std::int64_t k = bucketOf(t, x[0], task->bucket_scale, task->bucket_count);
      EXPECT_TRUE(0 <= k && k <= task->bucket_count);
    }
  }
}

// A table never outlives the partition that it describes.
TEST(FitBuckets, LeaveWithTheirPartition) {
  std::vector<double> x = {0, 1, 2, 3, 4}, other = {0, 5, 6, 7, 8};
  const Task<double> task(x);
  EXPECT_TRUE(task->buckets);
  ASSERT_EQ(zyn_df_kernel_dEditPtr(task.p, DFParamPartition, other.data()), 0);
  EXPECT_FALSE(task->buckets);
  ASSERT_EQ(zyn_df_kernel_iEditVal(task.p, DFParamPartitionHint, DFPartitionNonUniform), 0);
  EXPECT_TRUE(task->buckets);
  ASSERT_EQ(zyn_df_kernel_iEditVal(task.p, DFParamNx, 3), 0);
  EXPECT_FALSE(task->buckets);
  EXPECT_FALSE(Task<double>({0, 1}, DFPartitionUniform, 7)->buckets);
}

TEST(FitKnots, ComeInEveryForm) {
  const std::vector<double> x = {1, 2, 3, 5}, ends = {1, 4}, two = {1, 2};
  const auto knots = [](const Task<double>& task, std::int64_t type, std::vector<double> ic) {
    task->ic_type = type;
    task->ic = ic.empty() ? nullptr : ic.data();
    const Knots<double> knots(*task.p);
    std::vector<double> all;
    for (std::int64_t k = 1; k < task->nx; ++k) all.push_back(knots[k]);
    return all;
  };
  using List = std::vector<double>;
  const Task<double> listed(x), uniform(ends, DFPartitionUniform, 4), pair(two);
  EXPECT_EQ(knots(listed, 0, {}), (List{1.5, 2.5, 4}));
  EXPECT_EQ(knots(uniform, 8, {}), (List{1.5, 2.5, 3.5}));
  EXPECT_EQ(knots(listed, 12, {1.5, 3.5}), (List{1.5, 2.5, 3.5}));
  EXPECT_EQ(knots(pair, 12, {1.25, 1.75}), (List{1.75}));
  for (const Task<double>* task : {&listed, &uniform}) {
    EXPECT_EQ(knots(*task, 8, {1, 1.25, 2.75, 3.5, x[3]}), (List{1.25, 2.75, 3.5}));
    EXPECT_EQ(knots(*task, 8, {1.25, 2.75, 3.5}), (List{1.25, 2.75, 3.5})) << "without the ends";
  }
  EXPECT_EQ(knots(pair, 8, {1, 1.25, 2}), (List{1.25}));
  EXPECT_EQ(knots(pair, 8, {1.25}), (List{1.25}));
}

}  // namespace
