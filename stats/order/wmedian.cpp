/*
 * Computes weighted quantiles of the task's observations, for doubles and floats. Both entry
 * points run the same template, which returns the first failed check as a status before
 * weightedQuantiles gets to write results.
 */
#include "stats/order/weighted.hpp"

namespace stats {
namespace {

template <class T>
std::int32_t weightedMedian(const SSTask* task) {
  if (!task) return SSStatusNoTask;
  for (const int id : {SSParamObservationStorage, SSParamWeights, SSParamQuantileOrders, SSParamQuantiles})
    if (!task->has(id)) return missingStatus(id);
  if (const std::int32_t status = checkObservations(*task)) return status;

  // Only the first quantile order is read, whatever the caller's array holds after it.
  return weightedQuantiles(observationsOf<T>(*task, exact), task->values<const T>(SSParamWeights),
                           *task->values<const T>(SSParamQuantileOrders), task->values<T>(SSParamQuantiles));
}

}  // namespace
}  // namespace stats

using namespace stats;

std::int32_t _ebodSSWMedian(SSTask* task, std::uint64_t, std::uint64_t, const zyn_threading*) {
  return weightedMedian<double>(task);
}
std::int32_t _ebosSSWMedian(SSTask* task, std::uint64_t, std::uint64_t, const zyn_threading*) {
  return weightedMedian<float>(task);
}
