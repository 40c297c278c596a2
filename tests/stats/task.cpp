// Tasks through their exported routines.
#include <gtest/gtest.h>

#include "zyn_stats.h"

namespace {

// Checks which status the exported routines give when tasks are created, edited and deleted with
// arguments that are missing or wrong. Creation is tried with one fault after another, then with
// integers of both widths, and at last each editor is given null for one parameter at a time. The
// variables here are shared by the tests and have static lifetime, so the addresses that a task
// keeps stay valid as long as it exists.
double values[8];
std::int64_t four = 4, zero = 0, rows = SSStorageRows, odd = 0x30000;

// Each refused row passes the checks of the rows with other statuses above it, which fixes the
// order: dimension, storage, observation count. The last two are demanded only when observations
// are given: the same nulls that fail with values pass without them.
TEST(StatsTask, CreationRefusesInOrder) {
  const struct {
    // Untyped, since the last argument of the creating routine decides how wide the integers
    // behind these pointers are.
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
    // Starts as null, so that a refused creation can be told from one that made a task.
    SSTask* task = nullptr;
    EXPECT_EQ(__ebodSSNewTask(&task, c.p, c.n, c.storage, c.x, nullptr, nullptr, 1), c.status);
    EXPECT_EQ(task != nullptr, c.status == 0);
    // After a refusal there is nothing to delete, which is a status of its own and not a crash.
    // After a success, deletion also sets the caller's pointer to null.
    EXPECT_EQ(__eboSSDeleteTask(&task), c.status == 0 ? SSStatusOk : SSStatusNoTask);
    EXPECT_EQ(task, nullptr);
  }
  EXPECT_EQ(__eboSSDeleteTask(nullptr), SSStatusNoTask);
}

// The upper half of a 64-bit integer counts only in a task that was made for such integers.
TEST(StatsTask, IntegerWidth) {
  const std::int64_t onlyUpperHalf = std::int64_t{1} << 32;
  // The lower half of 2^32 is zero, so width 0 reads a dimension of 0 and refuses it, while any
  // other width reads 4294967296 and accepts it.
  for (const int width : {0, 1, 2}) {
    SSTask* task = nullptr;
    const int status = width ? SSStatusOk : SSStatusBadDimension;
    EXPECT_EQ(__ebosSSNewTask(&task, &onlyUpperHalf, nullptr, nullptr, nullptr, nullptr, nullptr, width),
              status);
    __eboSSDeleteTask(&task);
  }
}

TEST(StatsTask, EditorsTellWhatIsMissing) {
  SSTask* task;
  ASSERT_EQ(__ebodSSNewTask(&task, &four, nullptr, nullptr, nullptr, nullptr, nullptr, 1), 0);
  // Pairs each parameter with the status for a null argument. Mostly it says that the thing is
  // missing, but the dimension, the counts of observations and orders, and some indices answer
  // with the status for a bad value. All storage parameters share one status.
  const struct {
    int id, missing;
  } reals[] = {{SSParamObservations, SSStatusNoObservations},
               {SSParamWeights, SSStatusNoWeights},
               {SSParamMean, SSStatusNoMean},
               {SSParamVariation, SSStatusNoVariation},
               {SSParamCorrelation, SSStatusNoCorrelation},
               {SSParamWeightSums, SSStatusNoWeightSums},
               {SSParamQuantileOrders, SSStatusNoQuantileOrders},
               {SSParamOrderStatistics, SSStatusNoOrderStatistics},
               {SSParamPooledMean, SSStatusNoPooledMean},
               {SSParamGroupCovariances, SSStatusNoGroupCovariances},
               {SSParamRobustMean, SSStatusNoRobustMean},
               {SSParamRobustCovariance, SSStatusNoRobustCovariance},
               {SSParamOutlierWeights, SSStatusNoOutlierWeights},
               {SSParamPartialCorrelation, SSStatusNoPartialCorrelation},
               {SSParamSimulatedSets, SSStatusNoSimulatedSets},
               {SSParamEstimates, SSStatusNoEstimates},
               {SSParamParametrized, SSStatusNoParametrized},
               {SSParamStreamQuantiles, SSStatusNoStreamQuantiles},
               {SSParamRawSum1, SSStatusNoRawSum1},
               {SSParamCrossProduct, SSStatusNoCrossProduct},
               {SSParamSortedObservations, SSStatusNoSortedObservations}},
    integers[] = {{SSParamDimension, SSStatusBadDimension},
                  {SSParamObservationCount, SSStatusBadObservationCount},
                  {SSParamObservationStorage, SSStatusNoStorage},
                  {SSParamVariableIndices, SSStatusBadIndices},
                  {SSParamCovarianceStorage, SSStatusNoStorage},
                  {SSParamQuantileOrderCount, SSStatusBadQuantileOrderCount},
                  {SSParamGroupIndices, SSStatusBadGroupIndices},
                  {SSParamRobustParamCount, SSStatusNoRobustParamCount},
                  {SSParamOutlierParamCount, SSStatusNoOutlierParamCount},
                  {SSParamPartialCovIndices, SSStatusNoPartialCovIndices},
                  {SSParamMissingValueParamCount, SSStatusNoMissingValueParamCount},
                  {SSParamInitialEstimateCount, SSStatusNoInitialEstimateCount},
                  {SSParamSimulatedSetCount, SSStatusNoSimulatedSetCount},
                  {SSParamEstimateCount, SSStatusNoEstimateCount},
                  {SSParamPriorCount, SSStatusNoPriorCount},
                  {SSParamStreamQuantileParamCount, SSStatusBadStreamQuantileParamCount},
                  {SSParamStreamQuantileOrderCount, SSStatusBadStreamQuantileOrderCount},
                  {SSParamCrossProductStorage, SSStatusNoStorage},
                  {SSParamSortedObservationStorage, SSStatusNoStorage}};
  // The task was made for doubles, yet the editor for floats serves as well: a null pointer has no
  // precision.
  for (const auto& [id, missing] : reals) EXPECT_EQ(__ebosSSEditTask(task, id, nullptr), missing) << id;
  for (const auto& [id, missing] : integers) EXPECT_EQ(__eboiSSEditTask(task, id, nullptr), missing) << id;
  // The missing task is reported before the unknown parameter 99 and the null argument are looked
  // at.
  EXPECT_EQ(__ebodSSEditTask(nullptr, 99, nullptr), SSStatusNoTask);
  EXPECT_EQ(__ebosSSEditCP(nullptr, nullptr, nullptr, nullptr, nullptr), SSStatusNoTask);
  __eboSSDeleteTask(&task);
}

}  // namespace
