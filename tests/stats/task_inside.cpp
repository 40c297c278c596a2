// Where the editors of several parameters put their arguments.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstddef>
#include <utility>
#include <vector>

#include "stats/task/task.hpp"

using namespace stats;

namespace {

// Checks that editors put each argument into the right field of a task and leave the other fields
// alone. expectStored gives a group editor one distinct address for each parameter, then reads all
// fields back by id; it works for any editor, as the argument types are deduced from its
// signature. The other tests fix the byte offsets of fields and see to it that each id belongs to
// just one of the integer and real editors. Tasks are plain zeroed records here, so no creating
// routine is involved.
template <class... T>
void expectStored(std::int32_t (*editor)(SSTask*, T*...), const std::vector<int>& ids) {
  // Must stop here on a mismatch, since the expansion below reads ids[k] for each argument.
  ASSERT_EQ(ids.size(), sizeof...(T));
  // One slot for each id, so an address tells which parameter it was meant for.
  static double memory[paramEnd];
  SSTask task{};
  // Called at once, only to get the numbers k as a pack, which pairs the k-th argument with
  // ids[k]. The way through void* lets a slot of doubles pass as a pointer to integers too.
  [&]<std::size_t... k>(std::index_sequence<k...>) {
    EXPECT_EQ(editor(&task, static_cast<T*>(static_cast<void*>(&memory[ids[k]]))...), 0);
  }
  (std::index_sequence_for<T...>());
  // Goes through all ids and not only those given, so an argument that lands in a wrong field is
  // found at both places.
  for (int id = 1; id < paramEnd; ++id)
    EXPECT_EQ(task.values<double>(id), std::count(ids.begin(), ids.end(), id) ? &memory[id] : nullptr) << id;
  // In a group editor null means that the parameter is left as it is, unlike in the editors of a
  // single parameter, which report it as missing.
  EXPECT_EQ(editor(&task, static_cast<T*>(nullptr)...), 0);  // changes nothing
  EXPECT_EQ(task.values<double>(ids[0]), &memory[ids[0]]);
}

// As callers who fill a record themselves have it
TEST(StatsTask, FieldsKeepTheirPlaces) {
  // Moving, adding or removing a field before one of these shifts its offset and breaks such
  // callers. With pointers of 8 bytes, dimension lies at byte 16 and basicShift at byte 736.
  const struct {
    std::size_t offset;
    int place;  // counted in pointers
  } fields[] = {
      {offsetof(SSTask, dimension), 2},
      {offsetof(SSTask, observationCount), 3},
      {offsetof(SSTask, observations), 5},
      {offsetof(SSTask, observationStorage), 8},
      {offsetof(SSTask, mean), 11},
      {offsetof(SSTask, covariance), 31},
      {offsetof(SSTask, quantiles), 46},
      {offsetof(SSTask, robustMean), 59},
      {offsetof(SSTask, estimates), 79},
      {offsetof(SSTask, distanceRequest), 80},
      {offsetof(SSTask, sortedObservations), 90},
      {offsetof(SSTask, basicShift), 92},
  };
  for (const auto& [offset, place] : fields) EXPECT_EQ(offset, place * sizeof(void*));
}

TEST(StatsTask, EachParameterHasOneEditor) {
  SSTask task{};
  const double value = 0;
  // Runs past both ends, so that ids just outside the range are seen to be refused.
  for (std::int64_t id = -1; id <= paramEnd + 1; ++id) {
    const bool exists = id >= 1 && id < paramEnd;
    // Both editors are tried on the same id, and the one that isn't in charge must refuse it.
    const int integers = __eboiSSEditTask(&task, id, &value), reals = __ebodSSEditTask(&task, id, &value);
    EXPECT_EQ((integers == 0) + (reals == 0), exists) << id;
    // Success is 0, so the sum counts the refusals: one for id 1, two for id 0, and no other
    // status may take part.
    EXPECT_EQ(integers + reals, (exists ? 1 : 2) * SSStatusBadParam) << id;
  }
}

// The ids stand in the order of the editor's arguments, so swapping two arguments of an editor
// fails here even if their types agree.
TEST(StatsTask, GroupEditors) {
  expectStored(__ebodSSEditMoments, {SSParamMean, SSParamRawMoment2, SSParamRawMoment3, SSParamRawMoment4,
                                     SSParamCentralMoment2, SSParamCentralMoment3, SSParamCentralMoment4});
  expectStored(__ebosSSEditSums, {SSParamRawSum1, SSParamRawSum2, SSParamRawSum3, SSParamRawSum4,
                                  SSParamCentralSum2, SSParamCentralSum3, SSParamCentralSum4});
  expectStored(__ebodSSEditCovCor, {SSParamMean, SSParamCovariance, SSParamCovarianceStorage,
                                    SSParamCorrelation, SSParamCorrelationStorage});
  expectStored(__ebosSSEditCP,
               {SSParamMean, SSParamRawSum1, SSParamCrossProduct, SSParamCrossProductStorage});
  expectStored(__ebodSSEditPartialCovCor,
               {SSParamPartialCovIndices, SSParamCovariance, SSParamCovarianceStorage, SSParamCorrelation,
                SSParamCorrelationStorage, SSParamPartialCovariance, SSParamPartialCovarianceStorage,
                SSParamPartialCorrelation, SSParamPartialCorrelationStorage});
  expectStored(__ebosSSEditQuantiles, {SSParamQuantileOrderCount, SSParamQuantileOrders, SSParamQuantiles,
                                       SSParamOrderStatistics, SSParamOrderStatisticsStorage});
  expectStored(__ebodSSEditStreamQuantiles,
               {SSParamStreamQuantileOrderCount, SSParamStreamQuantileOrders, SSParamStreamQuantiles,
                SSParamStreamQuantileParamCount, SSParamStreamQuantileParams});
  expectStored(__ebosSSEditPooledCovariance,
               {SSParamGroupIndices, SSParamPooledMean, SSParamPooledCovariance,
                SSParamGroupCovarianceIndices, SSParamGroupMeans, SSParamGroupCovariances});
  expectStored(__ebodSSEditRCov, {SSParamRobustCovarianceStorage, SSParamRobustParamCount,
                                  SSParamRobustParams, SSParamRobustMean, SSParamRobustCovariance});
  expectStored(__ebosSSEditOutDetect,
               {SSParamOutlierParamCount, SSParamOutlierParams, SSParamOutlierWeights});
  expectStored(__ebodSSEditMissingVals,
               {SSParamMissingValueParamCount, SSParamMissingValueParams, SSParamInitialEstimateCount,
                SSParamInitialEstimates, SSParamPriorCount, SSParamPrior, SSParamSimulatedSetCount,
                SSParamSimulatedSets, SSParamEstimateCount, SSParamEstimates});
  expectStored(__ebosSSEditMtxParametrz, {SSParamCorrelation, SSParamCorrelationStorage, SSParamParametrized,
                                          SSParamParametrizedStorage});
}

}  // namespace
