// Selection of ranks, with ranges of all lengths and few or many equal keys.
#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "stats/order/select.hpp"

namespace {

template <class K>
struct Selection : testing::Test {};
using Types = testing::Types<std::uint32_t, std::uint64_t>;
TYPED_TEST_SUITE(Selection, Types);

TYPED_TEST(Selection, PartsOfAllLengths) {
  std::mt19937_64 random(1);
  for (std::int64_t n = 1; n < 700; ++n)
    for (const TypeParam values : {TypeParam{2}, TypeParam{50}, ~TypeParam{0}}) {
      std::vector<TypeParam> keys(n + 2), sorted;
      for (TypeParam& key : keys) key = ~(random() % values);  // the largest possible key is among them
      sorted = keys;
      const TypeParam bound = keys[random() % n + 1];
      const std::int64_t middle = stats::cutBelow(keys.data(), 1, n + 1, bound);
      for (std::int64_t i = 1; i <= n; ++i) ASSERT_EQ(keys[i] < bound, i < middle) << i << " of " << n;
      ASSERT_EQ(keys[0], sorted[0]);
      ASSERT_EQ(keys[n + 1], sorted[n + 1]);
      const std::int64_t rank = 1 + random() % n;
      stats::select(keys.data(), 1, n + 1, rank);
      std::sort(sorted.begin() + 1, sorted.end() - 1);
      ASSERT_EQ(keys[rank], sorted[rank]);
      std::sort(keys.begin() + 1, keys.end() - 1);
      ASSERT_EQ(keys, sorted);  // none is lost
    }
}

}  // namespace
