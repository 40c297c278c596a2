// The task through its exported routines.
#include <gtest/gtest.h>

#include <cstring>

#include "zyn_fit.h"

namespace {

struct Task {  // deletes itself
  DFTask* p = nullptr;
  ~Task() { zyn_df_kernel_DeleteTask(&p); }
};

double x[] = {0, 1, 2, 4, 8}, y[15], coefficients[100], more[5];

TEST(FitTask, CreationRefusesInOrder) {
  DFTask* const untouched = reinterpret_cast<DFTask*>(&x);
  const struct {
    std::int64_t nx;
    const double* x;
    std::int64_t x_hint, ny;
    const double* y;
    std::int64_t y_hint;
    int status;
  } cases[] = {
      {1, nullptr, 3, 1, nullptr, 5, DFStatusBadNx},
      {2, nullptr, 3, 1, nullptr, 5, DFStatusNoPartition},
      {2, x, 3, 1, nullptr, 5, DFStatusBadPartitionHint},
      {2, x, 0, 1, nullptr, 5, DFStatusNoValues},
      {2, x, 0, 0, y, 5, DFStatusBadNy},
      {2, x, 0, 1, y, 5, DFStatusBadValuesHint},
      {2, x, 0, -1, y, DFStorageRows, DFStatusBadNy},
  };
  for (const auto& c : cases) {
    DFTask* task = untouched;
    EXPECT_EQ(zyn_df_kernel_dNewTask1D(&task, c.nx, c.x, c.x_hint, c.ny, c.y, c.y_hint, 0), c.status);
    EXPECT_EQ(task, untouched);
  }
  EXPECT_EQ(zyn_df_kernel_dNewTask1D(nullptr, 5, x, 0, 1, y, 0, 0), DFStatusNoTask);
}

// No memory has room for so many slots: the caller keeps a record that takes no edits but can be deleted.
TEST(FitTask, CreationOutOfMemory) {
  Task task;
  EXPECT_EQ(zyn_df_kernel_dNewTask1D(&task.p, 5, x, 0, std::int64_t{1} << 61, y, 0, 0), DFStatusNoMemory);
  ASSERT_NE(task.p, nullptr);
  EXPECT_EQ(zyn_df_kernel_iEditVal(task.p, 99, 0), 0);
  std::int64_t value = 7;
  EXPECT_EQ(zyn_df_kernel_iQueryVal(task.p, DFParamNx, &value), 0);
  EXPECT_EQ(value, 7);
  EXPECT_EQ(zyn_df_kernel_dEditPPSpline1D(task.p, 4, 0, 0, nullptr, 0, nullptr, coefficients, 0),
            DFStatusBadNy);
  EXPECT_EQ(zyn_df_kernel_DeleteTask(&task.p), 0);
  EXPECT_EQ(task.p, nullptr);
  EXPECT_EQ(zyn_df_kernel_DeleteTask(&task.p), DFStatusNoTask);
}

double* slot(DFTask* task, std::int64_t id, std::int64_t index) {
  double* p = nullptr;
  EXPECT_EQ(zyn_df_kernel_dQueryIdxPtr(task, id, index, &p), 0);
  return p;
}

TEST(FitTask, SlotsFollowTheLayout) {
  Task rows, own, columns;
  ASSERT_EQ(zyn_df_kernel_dNewTask1D(&rows.p, 5, x, 0, 3, y, DFStorageNoHint, 0), 0);
  ASSERT_EQ(zyn_df_kernel_dNewTask1D(&own.p, 5, x, 0, 3, y, DFStoragePerFunction, 0), 0);
  ASSERT_EQ(zyn_df_kernel_dNewTask1D(&columns.p, 5, x, 0, 3, y, DFStorageColumns, 0), 0);
  EXPECT_EQ(slot(rows.p, DFParamValues, 2), y + 10);

  EXPECT_EQ(slot(own.p, DFParamValues, 0), y);
  EXPECT_EQ(slot(own.p, DFParamValues, 1), nullptr);
  EXPECT_EQ(zyn_df_kernel_dEditIdxPtr(own.p, DFParamValues, 1, more), 0);
  EXPECT_EQ(slot(own.p, DFParamValues, 1), more);

  double* p = nullptr;
  EXPECT_EQ(zyn_df_kernel_dQueryIdxPtr(columns.p, DFParamValues, 0, &p), DFStatusBadValuesHint);
  EXPECT_EQ(zyn_df_kernel_dEditIdxPtr(columns.p, DFParamValues, 0, more), DFStatusBadValuesHint);
  EXPECT_EQ(zyn_df_kernel_dQueryPtr(columns.p, DFParamValues, &p), 0);
  EXPECT_EQ(p, y);

  const auto coefficientStep = [&](std::int64_t type) {
    EXPECT_EQ(zyn_df_kernel_dEditPPSpline1D(rows.p, 4, type, 0, nullptr, 0, nullptr, coefficients, 0), 0);
    return slot(rows.p, DFParamCoeffs, 1) - coefficients;
  };
  EXPECT_EQ(coefficientStep(0), 16);
  EXPECT_EQ(coefficientStep(1), 20);
}

// The arrays of slots are as long as ny was when they were given.
TEST(FitTask, SlotsStayWithinTheirArrays) {
  Task task;
  ASSERT_EQ(zyn_df_kernel_dNewTask1D(&task.p, 5, x, 0, 1, y, 0, 0), 0);
  double* p = nullptr;
  EXPECT_EQ(zyn_df_kernel_dQueryPtr(task.p, DFParamCoeffs, &p), DFStatusNoCoeffs);
  EXPECT_EQ(zyn_df_kernel_dEditIdxPtr(task.p, DFParamCoeffs, 0, coefficients), DFStatusNoCoeffs);
  ASSERT_EQ(zyn_df_kernel_iEditVal(task.p, DFParamNy, 1000), 0);
  EXPECT_EQ(zyn_df_kernel_dEditIdxPtr(task.p, DFParamValues, 999, y), DFStatusBadIndex);
  EXPECT_EQ(zyn_df_kernel_dQueryIdxPtr(task.p, DFParamValues, 999, &p), DFStatusBadIndex);
  ASSERT_EQ(zyn_df_kernel_dEditPtr(task.p, DFParamValues, y), 0);
  EXPECT_EQ(zyn_df_kernel_dEditIdxPtr(task.p, DFParamValues, 999, more), 0);
  EXPECT_EQ(slot(task.p, DFParamValues, 999), more);
  EXPECT_EQ(zyn_df_kernel_iEditVal(task.p, DFParamOrder, std::int64_t{1} << 62), 0);
  EXPECT_EQ(zyn_df_kernel_dEditPtr(task.p, DFParamCoeffs, coefficients), DFStatusNoMemory);
}

TEST(FitTask, SplineEditorKeepsWhatCameBeforeARefusal) {
  Task task;
  ASSERT_EQ(zyn_df_kernel_dNewTask1D(&task.p, 5, x, 0, 1, y, 0, 1), 0);
  const auto edit = [&](std::int64_t order, std::int64_t type, std::int64_t bc_type, double* bc,
                        std::int64_t ic_type, double* ic) {
    return zyn_df_kernel_dEditPPSpline1D(task.p, order, type, bc_type, bc, ic_type, ic, coefficients, 0);
  };
  const auto order = [&] {
    std::int64_t value = -1;
    EXPECT_EQ(zyn_df_kernel_iQueryVal(task.p, DFParamOrder, &value), 0);
    return value;
  };
  EXPECT_EQ(edit(-1, 0, 0, nullptr, 0, nullptr), DFStatusBadOrder);
  EXPECT_EQ(edit(3, -1, 0, nullptr, 0, nullptr), DFStatusBadType);
  EXPECT_EQ(order(), 0);
  EXPECT_EQ(edit(3, 0, 4, nullptr, 1, nullptr), DFStatusNoBoundaryCond);
  EXPECT_EQ(order(), 3);
  EXPECT_EQ(edit(4, 0, 64, nullptr, 1, nullptr), DFStatusNoInternalCond);
  EXPECT_EQ(edit(4, 0, 4, more, 0, more), DFStatusBadInternalCondType);
  double* p = nullptr;
  EXPECT_EQ(zyn_df_kernel_dQueryPtr(task.p, DFParamBoundaryCond, &p), 0);
  EXPECT_EQ(p, more);
  EXPECT_EQ(zyn_df_kernel_dQueryPtr(task.p, DFParamCoeffs, &p), DFStatusNoCoeffs);
  EXPECT_EQ(edit(4, 0, 4, more, 1, more), 0);
  EXPECT_EQ(zyn_df_kernel_dQueryPtr(task.p, DFParamCoeffs, &p), 0);
  EXPECT_EQ(p, coefficients);
}

TEST(FitTask, IntegerParameters) {
  Task narrow, wide;
  ASSERT_EQ(zyn_df_kernel_dNewTask1D(&narrow.p, 5, x, 0, 1, y, 0, 0), 0);
  ASSERT_EQ(zyn_df_kernel_dNewTask1D(&wide.p, 5, x, 0, 1, y, 0, 2), 0);
  const struct {
    std::int64_t id, good, bad;
    int refusal;
  } cases[] = {
      {DFParamNx, 2, 1, DFStatusBadNx},
      {DFParamPartitionHint, 2, 3, DFStatusBadPartitionHint},
      {DFParamNy, 1, 0, DFStatusBadNy},
      {DFParamValuesHint, 128, 64, DFStatusBadValuesHint},
      {DFParamOrder, 7, -1, DFStatusBadOrder},
      {DFParamType, 9, 6, DFStatusBadType},
      {DFParamInternalCondType, 12, 3, DFStatusBadInternalCondType},
      {DFParamBoundaryCondType, 3, -1, DFStatusBadBoundaryCondType},
      {DFParamCoeffsHint, 32, 1, DFStatusBadCoeffsHint},
      {DFParamUserFlag, 1, 2, DFStatusBadUserFlag},
      {13, 0, 0, DFStatusBadParam},
      {24, 0, 0, DFStatusBadParam},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(zyn_df_kernel_iEditVal(wide.p, c.id, c.bad), c.refusal) << c.id;
    std::int64_t value = -1;
    if (c.refusal == DFStatusBadParam) {
      EXPECT_EQ(zyn_df_kernel_iQueryVal(wide.p, c.id, &value), DFStatusBadParam);
      continue;
    }
    EXPECT_EQ(zyn_df_kernel_iEditVal(wide.p, c.id, c.good), 0) << c.id;
    EXPECT_EQ(zyn_df_kernel_iQueryVal(wide.p, c.id, &value), 0);
    EXPECT_EQ(value, c.good);
  }
  std::int64_t value = -1;
  EXPECT_EQ(zyn_df_kernel_iQueryVal(narrow.p, DFParamNx, &value), 0);
  EXPECT_EQ(value, static_cast<std::int64_t>(0xFFFFFFFF00000005)) << "the upper half stays the caller's";
}

TEST(FitTask, PointersAndMissingArguments) {
  Task task;
  ASSERT_EQ(zyn_df_kernel_dNewTask1D(&task.p, 5, x, 0, 1, y, 0, 0), 0);
  const std::pair<int, int> refusals[] = {{DFParamPartition, DFStatusNoPartition},
                                          {DFParamValues, DFStatusNoValues},
                                          {DFParamInternalCond, DFStatusNoInternalCond},
                                          {DFParamBoundaryCond, DFStatusNoBoundaryCond},
                                          {DFParamCoeffs, DFStatusNoCoeffs},
                                          {6, DFStatusBadParam}};
  double* p = nullptr;
  for (const auto& [id, refusal] : refusals) {
    EXPECT_EQ(zyn_df_kernel_dEditPtr(task.p, id, nullptr), refusal);
    if (refusal == DFStatusBadParam) continue;
    EXPECT_EQ(zyn_df_kernel_dEditPtr(task.p, id, more), 0);
    EXPECT_EQ(zyn_df_kernel_dQueryPtr(task.p, id, &p), 0);
    EXPECT_EQ(p, more);
  }
  EXPECT_EQ(zyn_df_kernel_dQueryPtr(nullptr, 1, nullptr), DFStatusNoTask);
  EXPECT_EQ(zyn_df_kernel_dQueryPtr(task.p, 99, nullptr), DFStatusNoOutput);
  EXPECT_EQ(zyn_df_kernel_dQueryIdxPtr(task.p, 7, -1, &p), DFStatusBadIndex);
  EXPECT_EQ(zyn_df_kernel_dQueryIdxPtr(task.p, 7, 0, &p), DFStatusBadParam);
  EXPECT_EQ(zyn_df_kernel_iQueryVal(task.p, DFParamNx, nullptr), DFStatusNoOutput);
  EXPECT_EQ(zyn_df_kernel_iEditVal(nullptr, 99, 0), DFStatusNoTask);
}

}  // namespace
