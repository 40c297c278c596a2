// Tasks through their exported routines.
#include <gtest/gtest.h>

#include "zyn_stats.h"

namespace {

double values[8];
std::int64_t four = 4, zero = 0, rows = SSStorageRows, odd = 0x30000;

TEST(StatsTask, CreationRefusesInOrder) {
  const struct {
    const void *p, *n, *storage;
    const double* x;
    int status;
  } cases[] = {
      {nullptr, nullptr, nullptr, values, SSStatusBadDimension},
      {&zero, nullptr, nullptr, nullptr, SSStatusBadDimension},
      {&four, nullptr, nullptr, values, SSStatusNoStorage},
      {&four, nullptr, &odd, values, SSStatusBadStorage},
      {&four, nullptr, &rows, values, SSStatusBadObservationCount},
      {&four, &zero, &rows, values, SSStatusBadObservationCount},
      {&four, nullptr, nullptr, nullptr, SSStatusOk},  // the observations may follow later
      {&four, &four, &rows, values, SSStatusOk},
  };
  for (const auto& c : cases) {
    SSTask* task = nullptr;
    EXPECT_EQ(__ebodSSNewTask(&task, c.p, c.n, c.storage, c.x, nullptr, nullptr, 1), c.status);
    EXPECT_EQ(task != nullptr, c.status == 0);
    EXPECT_EQ(__eboSSDeleteTask(&task), c.status == 0 ? SSStatusOk : SSStatusNoTask);
    EXPECT_EQ(task, nullptr);
  }
  EXPECT_EQ(__eboSSDeleteTask(nullptr), SSStatusNoTask);
}

// The upper half of a 64-bit integer counts only in a task that was made for such integers.
TEST(StatsTask, IntegerWidth) {
  const std::int64_t onlyUpperHalf = std::int64_t{1} << 32;
  for (const int width : {0, 1, 2}) {
    SSTask* task = nullptr;
    const int status = width ? SSStatusOk : SSStatusBadDimension;
    EXPECT_EQ(__ebosSSNewTask(&task, &onlyUpperHalf, nullptr, nullptr, nullptr, nullptr, nullptr, width),
              status);
    __eboSSDeleteTask(&task);
  }
}

TEST(StatsTask, EachParameterHasOneEditor) {
  SSTask* task;
  ASSERT_EQ(__ebodSSNewTask(&task, &four, nullptr, nullptr, nullptr, nullptr, nullptr, 1), 0);
  for (std::int64_t id = -1; id <= 81; ++id) {
    const int integers = __eboiSSEditTask(task, id, &four), reals = __ebodSSEditTask(task, id, values);
    EXPECT_EQ((integers == 0) + (reals == 0), id >= 1 && id <= 79) << id;
    EXPECT_EQ(integers + reals, id >= 1 && id <= 79 ? -3 : -6) << id;
  }
  const struct {
    int id, missing;
  } reals[] = {{3, -4032},  {6, -4005},  {7, -4006},  {18, -4017}, {21, -4019}, {23, -4020}, {25, -4021},
               {27, -4024}, {30, -4035}, {35, -4036}, {39, -4028}, {40, -4027}, {43, -4041}, {48, -4047},
               {55, -4054}, {57, -4057}, {60, -4071}, {66, -4070}, {67, -4074}, {74, -4081}, {78, -4084}},
    integers[] = {{1, -4001},  {2, -4002},  {4, -4044},  {5, -4004},  {20, -4044}, {24, -4022}, {28, -4038},
                  {37, -4043}, {41, -4040}, {45, -4045}, {50, -4049}, {52, -4052}, {54, -4055}, {56, -4056},
                  {58, -4061}, {62, -4066}, {64, -4069}, {75, -4044}, {79, -4044}};
  for (const auto& [id, missing] : reals) EXPECT_EQ(__ebosSSEditTask(task, id, nullptr), missing) << id;
  for (const auto& [id, missing] : integers) EXPECT_EQ(__eboiSSEditTask(task, id, nullptr), missing) << id;
  EXPECT_EQ(__ebodSSEditTask(nullptr, 99, nullptr), SSStatusNoTask);
  EXPECT_EQ(__ebosSSEditCP(nullptr, nullptr, nullptr, nullptr, nullptr), SSStatusNoTask);
  __eboSSDeleteTask(&task);
}

}  // namespace
