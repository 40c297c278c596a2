// Creation, editors and deletion of tasks.
#include "stats/task/task.hpp"

#include <initializer_list>
#include <new>

namespace stats {

// Names for the second column of the table, which edit compares with the kind of pointer that its
// caller hands over.
constexpr bool integers = true, values = false;
// Indexed by parameter id, so the order of the rows must follow the ids and a new row belongs at
// the place of its id. Each row holds the field to set, whether it leads to integers, and the
// status for a null pointer. Row 3, for instance, is observations: the integer editor refuses id 3
// with SSStatusBadParam, and the editor for values answers null with SSStatusNoObservations. Some
// rows share a status, such as all those for storage, so that status alone doesn't tell which
// parameter was null. Being constinit, the table is ready before any dynamic initialization runs.
constinit const Parameter parameters[] = {
    {&SSTask::dimension, integers, SSStatusBadParam},  // there is no id 0
    {&SSTask::dimension, integers, SSStatusBadDimension},
    {&SSTask::observationCount, integers, SSStatusBadObservationCount},
    {&SSTask::observations, values, SSStatusNoObservations},
    {&SSTask::observationStorage, integers, SSStatusNoStorage},
    {&SSTask::variableIndices, integers, SSStatusBadIndices},
    {&SSTask::weights, values, SSStatusNoWeights},
    {&SSTask::mean, values, SSStatusNoMean},
    {&SSTask::rawMoment2, values, SSStatusNoRawMoment2},
    {&SSTask::rawMoment3, values, SSStatusNoRawMoment3},
    {&SSTask::rawMoment4, values, SSStatusNoRawMoment4},
    {&SSTask::centralMoment2, values, SSStatusNoCentralMoment2},
    {&SSTask::centralMoment3, values, SSStatusNoCentralMoment3},
    {&SSTask::centralMoment4, values, SSStatusNoCentralMoment4},
    {&SSTask::kurtosis, values, SSStatusNoKurtosis},
    {&SSTask::skewness, values, SSStatusNoSkewness},
    {&SSTask::minimum, values, SSStatusNoMinimum},
    {&SSTask::maximum, values, SSStatusNoMaximum},
    {&SSTask::variation, values, SSStatusNoVariation},
    {&SSTask::covariance, values, SSStatusNoCovariance},
    {&SSTask::covarianceStorage, integers, SSStatusNoStorage},
    {&SSTask::correlation, values, SSStatusNoCorrelation},
    {&SSTask::correlationStorage, integers, SSStatusNoStorage},
    {&SSTask::weightSums, values, SSStatusNoWeightSums},
    {&SSTask::quantileOrderCount, integers, SSStatusBadQuantileOrderCount},
    {&SSTask::quantileOrders, values, SSStatusNoQuantileOrders},
    {&SSTask::quantiles, values, SSStatusNoQuantiles},
    {&SSTask::orderStatistics, values, SSStatusNoOrderStatistics},
    {&SSTask::groupIndices, integers, SSStatusBadGroupIndices},
    {&SSTask::pooledCovarianceStorage, integers, SSStatusNoStorage},
    {&SSTask::pooledMean, values, SSStatusNoPooledMean},
    {&SSTask::pooledCovariance, values, SSStatusNoPooledCovariance},
    {&SSTask::groupCovarianceIndices, integers, SSStatusBadGroupIndices},
    {&SSTask::groupMeans, values, SSStatusNoGroupMeans},
    {&SSTask::groupCovarianceStorage, integers, SSStatusNoStorage},
    {&SSTask::groupCovariances, values, SSStatusNoGroupCovariances},
    {&SSTask::robustCovarianceStorage, integers, SSStatusNoStorage},
    {&SSTask::robustParamCount, integers, SSStatusNoRobustParamCount},
    {&SSTask::robustParams, values, SSStatusNoRobustParams},
    {&SSTask::robustMean, values, SSStatusNoRobustMean},
    {&SSTask::robustCovariance, values, SSStatusNoRobustCovariance},
    {&SSTask::outlierParamCount, integers, SSStatusNoOutlierParamCount},
    {&SSTask::outlierParams, values, SSStatusNoOutlierParams},
    {&SSTask::outlierWeights, values, SSStatusNoOutlierWeights},
    {&SSTask::orderStatisticsStorage, integers, SSStatusNoStorage},
    {&SSTask::partialCovIndices, integers, SSStatusNoPartialCovIndices},
    {&SSTask::partialCovariance, values, SSStatusNoPartialCovariance},
    {&SSTask::partialCovarianceStorage, integers, SSStatusNoStorage},
    {&SSTask::partialCorrelation, values, SSStatusNoPartialCorrelation},
    {&SSTask::partialCorrelationStorage, integers, SSStatusNoStorage},
    {&SSTask::missingValueParamCount, integers, SSStatusNoMissingValueParamCount},
    {&SSTask::missingValueParams, values, SSStatusNoMissingValueParams},
    {&SSTask::initialEstimateCount, integers, SSStatusNoInitialEstimateCount},
    {&SSTask::initialEstimates, values, SSStatusNoInitialEstimates},
    {&SSTask::simulatedSetCount, integers, SSStatusNoSimulatedSetCount},
    {&SSTask::simulatedSets, values, SSStatusNoSimulatedSets},
    {&SSTask::estimateCount, integers, SSStatusNoEstimateCount},
    {&SSTask::estimates, values, SSStatusNoEstimates},
    {&SSTask::priorCount, integers, SSStatusNoPriorCount},
    {&SSTask::prior, values, SSStatusNoPrior},
    {&SSTask::parametrized, values, SSStatusNoParametrized},
    {&SSTask::parametrizedStorage, integers, SSStatusNoStorage},
    {&SSTask::streamQuantileParamCount, integers, SSStatusBadStreamQuantileParamCount},
    {&SSTask::streamQuantileParams, values, SSStatusNoStreamQuantileParams},
    {&SSTask::streamQuantileOrderCount, integers, SSStatusBadStreamQuantileOrderCount},
    {&SSTask::streamQuantileOrders, values, SSStatusNoStreamQuantileOrders},
    {&SSTask::streamQuantiles, values, SSStatusNoStreamQuantiles},
    {&SSTask::rawSum1, values, SSStatusNoRawSum1},
    {&SSTask::rawSum2, values, SSStatusNoRawSum2},
    {&SSTask::rawSum3, values, SSStatusNoRawSum3},
    {&SSTask::rawSum4, values, SSStatusNoRawSum4},
    {&SSTask::centralSum2, values, SSStatusNoCentralSum2},
    {&SSTask::centralSum3, values, SSStatusNoCentralSum3},
    {&SSTask::centralSum4, values, SSStatusNoCentralSum4},
    {&SSTask::crossProduct, values, SSStatusNoCrossProduct},
    {&SSTask::crossProductStorage, integers, SSStatusNoStorage},
    {&SSTask::medianAbsoluteDeviation, values, SSStatusNoMedianAbsoluteDeviation},
    {&SSTask::meanAbsoluteDeviation, values, SSStatusNoMeanAbsoluteDeviation},
    {&SSTask::sortedObservations, values, SSStatusNoSortedObservations},
    {&SSTask::sortedObservationStorage, integers, SSStatusNoStorage},
};

namespace {

// Sets one parameter by its id. Unlike the overload for lists, it reports a null pointer, with the
// status from the table, and leaves the field as it was.
std::int32_t edit(SSTask* task, std::int64_t id, bool integer, const void* value) {
  if (!task) return SSStatusNoTask;
  // The range is tested first, so that the table is not read outside its rows. Id 0 is refused
  // here, which is why its row is a mere filler.
  if (id < 1 || id >= paramEnd || parameters[id].integer != integer) return SSStatusBadParam;
  if (!value) return parameters[id].missing;
  // Inputs and results share one type of field, a void pointer, so const has to go. Nothing is
  // written through the pointer here, and the data are not copied: they must outlive their use by
  // the task.
  task->*parameters[id].field = const_cast<void*>(value);
  return SSStatusOk;
}

// One assignment in a list for edit. Pointers to values and to integers both convert to const
// void*, so a list can mix them.
struct Edit {
  SSParamId id;
  const void* value;
};
// Sets several parameters at once and skips null pointers, so a caller can change some and keep
// the others. The only failure is a missing task. Neither the range of an id nor its kind is
// tested, so the lists below must pair each id with a pointer of the right kind themselves.
std::int32_t edit(SSTask* task, std::initializer_list<Edit> edits) {
  if (!task) return SSStatusNoTask;
  // Later entries win if an id occurs twice, and null can't clear a field that was set before.
  for (const auto& [id, value] : edits)
    if (value) task->*parameters[id].field = const_cast<void*>(value);
  return SSStatusOk;
}

// Checks the arguments, then creates a task in memory from the service allocator and stores the
// pointers in it. The checks run in a fixed order, so with several bad arguments the first one
// decides the status: a dimension of 0 gives SSStatusBadDimension even if the handle is null as
// well. Up to the allocation a failure leaves *handle untouched; a failed allocation sets it to
// null.
template <class T>
std::int32_t newTask(SSTask** handle, const void* p, const void* n, const void* storage, const T* x,
                     const T* weights, const void* indices, std::int32_t integerWidth) {
  // The width of the caller's integers is known only at run time, hence the void pointers. Any
  // nonzero integerWidth selects the same width.
  const auto read = [&](const void* integer) { return *CallerIntegers{integer, integerWidth != 0}; };
  if (!p || read(p) < 1) return SSStatusBadDimension;
  // Without observations neither storage nor n is required, and neither is looked at. Pointers
  // that are given are stored all the same, and the observations can follow through an editor.
  if (x) {
    if (!storage) return SSStatusNoStorage;
    // Storage is tested before the count, so a wrong storage is reported even when n is null.
    if (read(storage) != SSStorageRows && read(storage) != SSStorageColumns) return SSStatusBadStorage;
    if (!n || read(n) < 1) return SSStatusBadObservationCount;
  }
  if (!handle) return SSStatusNoTask;
  // This allocator calls no constructor, so the task is built by placement new, and
  // __eboSSDeleteTask has to undo both steps one by one.
  void* memory = core::zyn_serv_allocate(sizeof(SSTask), memoryAlignment);
  *handle = memory ? new (memory) SSTask{} : nullptr;
  if (!memory) return SSStatusNoMemory;
  SSTask& task = **handle;
  // Kept for later reads, because the integer parameters are stored as pointers, not as numbers.
  // What was checked above is only what they led to at the time of the call.
  task.integerWidth = integerWidth;
  task.kind = 2;
  // 1 for double and 0 for float. The pointers lose their type when they are stored, and the
  // editors don't note it either, so it has to be recorded at creation.
  task.precision = sizeof(T) == sizeof(double);
  // Can't fail, since the task exists. Null weights, indices and the like are skipped, so they
  // need no checks of their own.
  return edit(&task, {{SSParamDimension, p},
                      {SSParamObservationCount, n},
                      {SSParamObservations, x},
                      {SSParamObservationStorage, storage},
                      {SSParamVariableIndices, indices},
                      {SSParamWeights, weights}});
}

}  // namespace
}  // namespace stats

using namespace stats;

// The type of x and weights picks the instance of newTask, and with it the precision that the task
// records.
std::int32_t __ebodSSNewTask(SSTask** task, const void* p, const void* n, const void* storage,
                             const double* x, const double* weights, const void* indices,
                             std::int32_t integerWidth) {
  return newTask(task, p, n, storage, x, weights, indices, integerWidth);
}
// A function of its own and not a second name as with the editors below, because newTask<float>
// records another precision than newTask<double>.
std::int32_t __ebosSSNewTask(SSTask** task, const void* p, const void* n, const void* storage, const float* x,
                             const float* weights, const void* indices, std::int32_t integerWidth) {
  return newTask(task, p, n, storage, x, weights, indices, integerWidth);
}

// Destroys the task and sets the caller's handle to null, so a second call with the same handle
// returns SSStatusNoTask and frees nothing twice. Other copies of the pointer are not reset and
// must not be used any more.
std::int32_t __eboSSDeleteTask(SSTask** handle) {
  if (!handle || !*handle) return SSStatusNoTask;
  SSTask* const task = *handle;
  // Before the destructor, because the routine is handed the task and needs it alive.
  if (task->cleanupCount > 0) task->cleanupRoutine(task);
  task->~SSTask();
  // Memory from zyn_serv_allocate has to go back through its counterpart; a plain delete would
  // hand it to another allocator.
  core::zyn_serv_deallocate(task);
  *handle = nullptr;
  return SSStatusOk;
}

// For parameters marked as integers in the table, such as counts, indices and storages; any other
// id gives SSStatusBadParam. The integers are not read here, so a wrong count or storage passes
// unnoticed by this call.
std::int32_t __eboiSSEditTask(SSTask* task, std::int64_t id, const void* integers) {
  return edit(task, id, true, integers);
}
// For parameters marked as values. Some of them, such as minimum, maximum and sortedObservations,
// appear in none of the group editors below, so this is the way to set them.
std::int32_t __ebodSSEditTask(SSTask* task, std::int64_t id, const double* values) {
  return edit(task, id, false, values);
}

// The mean is the same field that __ebodSSEditCovCor and __ebodSSEditCP set: the last call with a
// pointer that isn't null decides where it leads.
std::int32_t __ebodSSEditMoments(SSTask* task, double* mean, double* raw2, double* raw3, double* raw4,
                                 double* central2, double* central3, double* central4) {
  return edit(task, {{SSParamMean, mean},
                     {SSParamRawMoment2, raw2},
                     {SSParamRawMoment3, raw3},
                     {SSParamRawMoment4, raw4},
                     {SSParamCentralMoment2, central2},
                     {SSParamCentralMoment3, central3},
                     {SSParamCentralMoment4, central4}});
}
// Sums have fields apart from those of the moments, so a task can hold pointers for both. Only the
// first raw sum is shared, with __ebodSSEditCP.
std::int32_t __ebodSSEditSums(SSTask* task, double* raw1, double* raw2, double* raw3, double* raw4,
                              double* central2, double* central3, double* central4) {
  return edit(task, {{SSParamRawSum1, raw1},
                     {SSParamRawSum2, raw2},
                     {SSParamRawSum3, raw3},
                     {SSParamRawSum4, raw4},
                     {SSParamCentralSum2, central2},
                     {SSParamCentralSum3, central3},
                     {SSParamCentralSum4, central4}});
}
// The storages are pointers to integers of the caller's width, not numbers. A null storage keeps
// the earlier one, even if the matrix is replaced.
std::int32_t __ebodSSEditCovCor(SSTask* task, double* mean, double* covariance, const void* covarianceStorage,
                                double* correlation, const void* correlationStorage) {
  return edit(task, {{SSParamMean, mean},
                     {SSParamCovariance, covariance},
                     {SSParamCovarianceStorage, covarianceStorage},
                     {SSParamCorrelation, correlation},
                     {SSParamCorrelationStorage, correlationStorage}});
}
// Shares the mean with the editors of moments and covariance, and the first raw sum with that of
// sums; passing null for either keeps what they have set.
std::int32_t __ebodSSEditCP(SSTask* task, double* mean, double* rawSum1, double* crossProduct,
                            const void* crossProductStorage) {
  return edit(task, {{SSParamMean, mean},
                     {SSParamRawSum1, rawSum1},
                     {SSParamCrossProduct, crossProduct},
                     {SSParamCrossProductStorage, crossProductStorage}});
}
// The covariance and correlation are inputs here, but they go to the very fields that
// __ebodSSEditCovCor sets for its matrices. With null for them the pointers from that call stay in
// use; anything else replaces them for the whole task.
std::int32_t __ebodSSEditPartialCovCor(SSTask* task, const void* roles, const double* covariance,
                                       const void* covarianceStorage, const double* correlation,
                                       const void* correlationStorage, double* partialCovariance,
                                       const void* partialCovarianceStorage, double* partialCorrelation,
                                       const void* partialCorrelationStorage) {
  return edit(task, {{SSParamPartialCovIndices, roles},
                     {SSParamCovariance, covariance},
                     {SSParamCovarianceStorage, covarianceStorage},
                     {SSParamCorrelation, correlation},
                     {SSParamCorrelationStorage, correlationStorage},
                     {SSParamPartialCovariance, partialCovariance},
                     {SSParamPartialCovarianceStorage, partialCovarianceStorage},
                     {SSParamPartialCorrelation, partialCorrelation},
                     {SSParamPartialCorrelationStorage, partialCorrelationStorage}});
}
// A null orderCount or orders is skipped without a word, whereas the editors for one parameter
// would return SSStatusBadQuantileOrderCount or SSStatusNoQuantileOrders.
std::int32_t __ebodSSEditQuantiles(SSTask* task, const void* orderCount, const double* orders,
                                   double* quantiles, double* orderStatistics,
                                   const void* orderStatisticsStorage) {
  return edit(task, {{SSParamQuantileOrderCount, orderCount},
                     {SSParamQuantileOrders, orders},
                     {SSParamQuantiles, quantiles},
                     {SSParamOrderStatistics, orderStatistics},
                     {SSParamOrderStatisticsStorage, orderStatisticsStorage}});
}
// These fields are apart from those of __ebodSSEditQuantiles, the count and the orders included,
// so neither call disturbs the other.
std::int32_t __ebodSSEditStreamQuantiles(SSTask* task, const void* orderCount, const double* orders,
                                         double* quantiles, const void* paramCount, const double* params) {
  return edit(task, {{SSParamStreamQuantileOrderCount, orderCount},
                     {SSParamStreamQuantileOrders, orders},
                     {SSParamStreamQuantiles, quantiles},
                     {SSParamStreamQuantileParamCount, paramCount},
                     {SSParamStreamQuantileParams, params}});
}
// Takes no storage for the pooled or the group covariances: those are parameters of their own, set
// by __eboiSSEditTask.
std::int32_t __ebodSSEditPooledCovariance(SSTask* task, const void* groups, double* pooledMean,
                                          double* pooledCovariance, const void* groupsWanted,
                                          double* groupMeans, double* groupCovariances) {
  return edit(task, {{SSParamGroupIndices, groups},
                     {SSParamPooledMean, pooledMean},
                     {SSParamPooledCovariance, pooledCovariance},
                     {SSParamGroupCovarianceIndices, groupsWanted},
                     {SSParamGroupMeans, groupMeans},
                     {SSParamGroupCovariances, groupCovariances}});
}
// The robust mean, covariance and storage have their own fields, so the classical ones in the same
// task stay as they are.
std::int32_t __ebodSSEditRCov(SSTask* task, const void* covarianceStorage, const void* paramCount,
                              const double* params, double* mean, double* covariance) {
  return edit(task, {{SSParamRobustCovarianceStorage, covarianceStorage},
                     {SSParamRobustParamCount, paramCount},
                     {SSParamRobustParams, params},
                     {SSParamRobustMean, mean},
                     {SSParamRobustCovariance, covariance}});
}
// These weights are a field of their own, not the weights of the observations that newTask stores.
std::int32_t __ebodSSEditOutDetect(SSTask* task, const void* paramCount, const double* params,
                                   double* weights) {
  return edit(task, {{SSParamOutlierParamCount, paramCount},
                     {SSParamOutlierParams, params},
                     {SSParamOutlierWeights, weights}});
}
// Each of the five arrays comes with a pointer to its count, and each pointer is stored or skipped
// on its own. A new array with a null count is therefore paired with the count of an earlier call.
std::int32_t __ebodSSEditMissingVals(SSTask* task, const void* paramCount, const double* params,
                                     const void* initialCount, const double* initial, const void* priorCount,
                                     const double* prior, const void* setCount, double* sets,
                                     const void* estimateCount, double* estimates) {
  return edit(task, {{SSParamMissingValueParamCount, paramCount},
                     {SSParamMissingValueParams, params},
                     {SSParamInitialEstimateCount, initialCount},
                     {SSParamInitialEstimates, initial},
                     {SSParamPriorCount, priorCount},
                     {SSParamPrior, prior},
                     {SSParamSimulatedSetCount, setCount},
                     {SSParamSimulatedSets, sets},
                     {SSParamEstimateCount, estimateCount},
                     {SSParamEstimates, estimates}});
}
// The correlation is an input, yet shares its field and its storage with __ebodSSEditCovCor and
// __ebodSSEditPartialCovCor, so a pointer given here also replaces theirs.
std::int32_t __ebodSSEditMtxParametrz(SSTask* task, const double* correlation, const void* correlationStorage,
                                      double* parametrized, const void* parametrizedStorage) {
  return edit(task, {{SSParamCorrelation, correlation},
                     {SSParamCorrelationStorage, correlationStorage},
                     {SSParamParametrized, parametrized},
                     {SSParamParametrizedStorage, parametrizedStorage}});
}

// A task stores pointers without a look at what they lead to: the names for float are second names.
#pragma GCC diagnostic ignored "-Wattribute-alias"
#define SECOND_NAME(function) \
  extern "C" [[gnu::alias("__ebod" #function)]] decltype(__ebos##function) __ebos##function
// Becomes __ebosSSEditTask, another symbol for the code of __ebodSSEditTask. An alias needs its
// target defined in the same translation unit, so a new editor has to be defined here as well,
// under C linkage, since the alias goes by the plain symbol name. The integer editor has no second
// name, as its pointers don't depend on the precision.
SECOND_NAME(SSEditTask);
SECOND_NAME(SSEditMoments);
SECOND_NAME(SSEditSums);
SECOND_NAME(SSEditCovCor);
SECOND_NAME(SSEditCP);
SECOND_NAME(SSEditPartialCovCor);
SECOND_NAME(SSEditQuantiles);
SECOND_NAME(SSEditStreamQuantiles);
SECOND_NAME(SSEditPooledCovariance);
SECOND_NAME(SSEditRCov);
SECOND_NAME(SSEditOutDetect);
SECOND_NAME(SSEditMissingVals);
SECOND_NAME(SSEditMtxParametrz);
