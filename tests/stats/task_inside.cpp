// Where the editors of several parameters put their arguments.
#include <gtest/gtest.h>

#include <algorithm>
#include <utility>
#include <vector>

#include "stats/task/task.hpp"

namespace {

template <class... T>
void expectStored(std::int32_t (*editor)(SSTask*, T*...), const std::vector<int>& ids) {
  ASSERT_EQ(ids.size(), sizeof...(T));
  static double memory[80];
  SSTask task{};
  [&]<std::size_t... k>(std::index_sequence<k...>) {
    EXPECT_EQ(editor(&task, static_cast<T*>(static_cast<void*>(&memory[ids[k]]))...), 0);
  }
  (std::index_sequence_for<T...>());
  for (int id = 0; id < ssParamEnd; ++id)
    EXPECT_EQ(task.parameters[id], std::count(ids.begin(), ids.end(), id) ? &memory[id] : nullptr) << id;
  EXPECT_EQ(editor(&task, static_cast<T*>(nullptr)...), 0);  // changes nothing
  EXPECT_EQ(task.parameters[ids[0]], &memory[ids[0]]);
}

TEST(StatsTask, GroupEditors) {
  expectStored(__ebodSSEditMoments, {7, 8, 9, 10, 11, 12, 13});
  expectStored(__ebosSSEditSums, {67, 68, 69, 70, 71, 72, 73});
  expectStored(__ebodSSEditCovCor, {7, 19, 20, 21, 22});
  expectStored(__ebosSSEditCP, {7, 67, 74, 75});
  expectStored(__ebodSSEditPartialCovCor, {45, 19, 20, 21, 22, 46, 47, 48, 49});
  expectStored(__ebosSSEditQuantiles, {24, 25, 26, 27, 44});
  expectStored(__ebodSSEditStreamQuantiles, {64, 65, 66, 62, 63});
  expectStored(__ebosSSEditPooledCovariance, {28, 30, 31, 32, 33, 35});
  expectStored(__ebodSSEditRCov, {36, 37, 38, 39, 40});
  expectStored(__ebosSSEditOutDetect, {41, 42, 43});
  expectStored(__ebodSSEditMissingVals, {50, 51, 52, 53, 58, 59, 54, 55, 56, 57});
  expectStored(__ebosSSEditMtxParametrz, {21, 22, 60, 61});
}

}  // namespace
