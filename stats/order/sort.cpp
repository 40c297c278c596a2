// Sorted copies of the observations, or the observations sorted where they are.
#include "common/room.hpp"
#include "common/threading.hpp"
#include "stats/order/sorted.hpp"

namespace stats {
namespace {

template <class T>
std::int32_t sort(const SSTask* task, std::uint64_t methods, const zyn_threading* services) {
  if (!task) return SSStatusNoTask;
  if (!task->has(SSParamSortedObservations)) return missingStatus(SSParamSortedObservations);
  // The in-place test and checkStorage below need both layouts, so they must be given before
  // anything else is looked at.
  for (const int storage : {SSParamSortedObservationStorage, SSParamObservationStorage})
    if (!task->has(storage)) return SSStatusNoStorage;
  const bool rows = task->word(SSParamObservationStorage) & SSStorageRows;
  const bool sortedRows = task->word(SSParamSortedObservationStorage) & SSStorageRows;
  // The same address means sorting in place. Each variable then has to be written back over
  // itself, which needs one layout for both sides and no selection: variable 2 selected alone
  // would go to place 0, over the observations of variable 0.
  if (task->has(SSParamObservations) &&
      task->values<T>(SSParamObservations) == task->values<T>(SSParamSortedObservations)) {
    if (rows != sortedRows) return SSStatusNoStorage;
    if (task->has(SSParamVariableIndices)) return SSStatusIndicesInPlace;
  }
  for (const int storage : {SSParamObservationStorage, SSParamSortedObservationStorage})
    if (const std::int32_t status = checkStorage(*task, storage)) return status;
  if (!(methods & SSMethodSort)) return SSStatusBadMethod;
  if (const std::int32_t status = checkObservations(*task)) return status;

  const Observations<const T> x = observationsOf<T>(*task);
  const Observations<T> sorted =
      matrixOf<T>(*task, SSParamSortedObservations, SSParamSortedObservationStorage);
  const std::int64_t p = x.p, n = x.n;
  const std::int64_t available = threadCount(services), room = sortingScratch(sorted, n);
  // The budget is 1 GiB for each available thread. With 4 of them and 100 million doubles a
  // variable, 2^32 / 8 / 10^8 gives 5, so all 4 may run; where the sorted values are strided, room
  // doubles and 2 are left.
  const std::int64_t threads = sortingThreads<T>(available, p, room, available << 30);
  const Room<T> scratch(threads * room);
  const Room<std::int64_t> variables(p);
  if (!scratch || !variables) return SSStatusNoMemory;
  const std::int64_t count = Selection(*task).list(p, variables.data());
  // The selected variables land next to each other, in the order of the list. Tasks share no
  // scratch, since each thread has its own stretch of `room` values.
  runTasks(services, count, threads, [&](std::int64_t place, std::int64_t thread) {
    sortVariable(x, variables[place], sorted, place, n, scratch.data() + thread * room);
  });
  return SSStatusOk;
}

}  // namespace
}  // namespace stats

using namespace stats;

std::int32_t _ebodSSSort(SSTask* task, std::uint64_t, std::uint64_t methods, const zyn_threading* services) {
  return sort<double>(task, methods, services);
}
std::int32_t _ebosSSSort(SSTask* task, std::uint64_t, std::uint64_t methods, const zyn_threading* services) {
  return sort<float>(task, methods, services);
}
