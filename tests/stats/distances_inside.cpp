// Distances for callers who fill the record of a task themselves.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "stats/task/task.hpp"

namespace {

// Calls the distance routine on a task record filled by hand and compares each result with a
// quadratic form summed here in double. The record holds addresses of local variables, so these
// must live until the call returns. The request covers observations 5 to 97 of 100, under both
// storages and for dimensions from 1 to 40.
template <class T>
struct Distances : testing::Test {};
using Types = testing::Types<double, float>;
TYPED_TEST_SUITE(Distances, Types);

TYPED_TEST(Distances, OfARangeOfObservations) {
  using T = TypeParam;
  std::mt19937 random(3);
  std::normal_distribution<T> normal;
  for (const std::int32_t p : {1, 2, 7, 40})
    for (const bool rows : {false, true}) {
      const std::int32_t n = 100;
      std::int32_t first = 5, end = 98, dimension = p, count = n,
                   storage = rows ? SSStorageRows : SSStorageColumns;
      // Room for the 93 distances, 97 - 5 + 1, and one more: the last stays -1 unless the routine
      // writes beyond end - 1.
      std::vector<T> x(p * n), mean(p), matrix(p * p), distances(end - first + 1, -1);
      for (auto* values : {&x, &mean, &matrix})
        for (T& value : *values) value = normal(random);
      for (int a = 0; a < p; ++a) {
        matrix[a * p + a] = 3 * p;                            // positive definite
        for (int b = 0; b < a; ++b) matrix[a * p + b] = NAN;  // above the diagonal nothing is read
      }
      SSTask task{};
      task.dimension = &dimension;
      task.observationCount = &count;
      task.observations = x.data();
      task.observationStorage = &storage;
      task.distanceRequest = {&first, &end, mean.data(), matrix.data(), distances.data(), {}, {}, {}};
      ASSERT_EQ((sizeof(T) == 8 ? _ebodSSMahDistance : _ebosSSMahDistance)(&task, 0, 0, nullptr), 0);
      for (int i = first; i < end; ++i) {
        double square = 0;
        const auto d = [&](int a) { return x[rows ? a * n + i : i * p + a] - double(mean[a]); };
        // The lower index goes first, since the other half of the matrix holds NAN and would spoil
        // the sum.
        for (int a = 0; a < p; ++a)
          for (int b = 0; b < p; ++b) square += d(a) * d(b) * matrix[std::min(a, b) * p + std::max(a, b)];
        EXPECT_NEAR(distances[i - first] / std::sqrt(square), 1, sizeof(T) == 8 ? 1e-14 : 1e-5);
      }
      EXPECT_EQ(distances.back(), -1);
    }
}

}  // namespace
