// Creation, editors and deletion of tasks.
#include "stats/task/task.hpp"

#include <initializer_list>
#include <iterator>
#include <new>

namespace {

struct Parameter {
  bool integer;  // belongs to the editor of integers
  std::int16_t missing;
};
constexpr bool i = true, v = false;
// clang-format off
constexpr Parameter parameterTable[] = {
    {},                                                               // there is no id 0
    {i, -4001}, {i, -4002}, {v, -4032}, {i, -4044}, {i, -4004}, {v, -4005},  // the observations
    {v, -4006}, {v, -4007}, {v, -4008}, {v, -4009}, {v, -4010}, {v, -4011}, {v, -4012},  // moments
    {v, -4013}, {v, -4014}, {v, -4015}, {v, -4016}, {v, -4017},       // kurtosis to variation
    {v, -4018}, {i, -4044}, {v, -4019}, {i, -4044}, {v, -4020},       // matrices, weight sums
    {i, -4022}, {v, -4021}, {v, -4023}, {v, -4024},                   // quantiles
    {i, -4038}, {i, -4044}, {v, -4035}, {v, -4034},                   // pooled covariance
    {i, -4038}, {v, -4037}, {i, -4044}, {v, -4036},                   // covariance by group
    {i, -4044}, {i, -4043}, {v, -4042}, {v, -4028}, {v, -4027},       // robust covariance
    {i, -4040}, {v, -4039}, {v, -4041},                               // outliers
    {i, -4044},                                                       // storage of order statistics
    {i, -4045}, {v, -4046}, {i, -4044}, {v, -4047}, {i, -4044},       // partial covariance
    {i, -4049}, {v, -4048}, {i, -4052}, {v, -4053}, {i, -4055}, {v, -4054},  // missing values
    {i, -4056}, {v, -4057}, {i, -4061}, {v, -4062},
    {v, -4071}, {i, -4044},                                           // parametrization
    {i, -4066}, {v, -4065}, {i, -4069}, {v, -4068}, {v, -4070},       // streaming quantiles
    {v, -4074}, {v, -4075}, {v, -4076}, {v, -4077}, {v, -4078}, {v, -4079}, {v, -4080},  // sums
    {v, -4081}, {i, -4044},                                           // cross-products
    {v, -4082}, {v, -4083}, {v, -4084}, {i, -4044},                   // deviations, sorting
};
// clang-format on
static_assert(std::size(parameterTable) == ssParamEnd);

template <class T>
std::int32_t newTask(SSTask** handle, const void* p, const void* n, const void* storage, const T* x,
                     const T* weights, const void* indices, std::int32_t integerWidth) {
  const auto read = [&](const void* integer) { return *CallerIntegers{integer, integerWidth != 0}; };
  if (!p || read(p) < 1) return SSStatusBadDimension;
  if (x) {
    if (!storage) return SSStatusNoStorage;
    if (read(storage) != SSStorageRows && read(storage) != SSStorageColumns) return SSStatusBadStorage;
    if (!n || read(n) < 1) return SSStatusBadObservationCount;
  }
  if (!handle) return SSStatusNoTask;
  void* memory = core::zyn_serv_allocate(sizeof(SSTask), memoryAlignment);
  *handle = memory ? new (memory) SSTask{} : nullptr;
  if (!memory) return SSStatusNoMemory;
  SSTask& task = **handle;
  task.integerWidth = integerWidth;
  const void* const given[] = {p, n, x, storage, indices, weights};
  for (int k = 0; k < 6; ++k) task.parameters[SSParamDimension + k] = const_cast<void*>(given[k]);
  return SSStatusOk;
}

std::int32_t edit(SSTask* task, std::int64_t id, bool integer, const void* value) {
  if (!task) return SSStatusNoTask;
  if (id < 1 || id >= ssParamEnd || parameterTable[id].integer != integer) return SSStatusBadParam;
  if (!value) return parameterTable[id].missing;
  task->parameters[id] = const_cast<void*>(value);
  return SSStatusOk;
}

struct Edit {
  SSParamId id;
  const void* value;
};
std::int32_t edit(SSTask* task, std::initializer_list<Edit> edits) {
  if (!task) return SSStatusNoTask;
  for (const auto& [id, value] : edits)
    if (value) task->parameters[id] = const_cast<void*>(value);
  return SSStatusOk;
}

}  // namespace

std::int32_t missingStatus(int id) { return parameterTable[id].missing; }

std::int32_t __ebodSSNewTask(SSTask** task, const void* p, const void* n, const void* storage,
                             const double* x, const double* weights, const void* indices,
                             std::int32_t integerWidth) {
  return newTask(task, p, n, storage, x, weights, indices, integerWidth);
}
std::int32_t __ebosSSNewTask(SSTask** task, const void* p, const void* n, const void* storage, const float* x,
                             const float* weights, const void* indices, std::int32_t integerWidth) {
  return newTask(task, p, n, storage, x, weights, indices, integerWidth);
}

std::int32_t __eboSSDeleteTask(SSTask** handle) {
  if (!handle || !*handle) return SSStatusNoTask;
  SSTask* const task = *handle;
  if (task->cleanUp) task->cleanUp(task);
  task->~SSTask();
  core::zyn_serv_deallocate(task);
  *handle = nullptr;
  return SSStatusOk;
}

std::int32_t __eboiSSEditTask(SSTask* task, std::int64_t id, const void* integers) {
  return edit(task, id, true, integers);
}
std::int32_t __ebodSSEditTask(SSTask* task, std::int64_t id, const double* values) {
  return edit(task, id, false, values);
}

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
std::int32_t __ebodSSEditCovCor(SSTask* task, double* mean, double* covariance, const void* covarianceStorage,
                                double* correlation, const void* correlationStorage) {
  return edit(task, {{SSParamMean, mean},
                     {SSParamCovariance, covariance},
                     {SSParamCovarianceStorage, covarianceStorage},
                     {SSParamCorrelation, correlation},
                     {SSParamCorrelationStorage, correlationStorage}});
}
std::int32_t __ebodSSEditCP(SSTask* task, double* mean, double* rawSum1, double* crossProduct,
                            const void* crossProductStorage) {
  return edit(task, {{SSParamMean, mean},
                     {SSParamRawSum1, rawSum1},
                     {SSParamCrossProduct, crossProduct},
                     {SSParamCrossProductStorage, crossProductStorage}});
}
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
std::int32_t __ebodSSEditQuantiles(SSTask* task, const void* orderCount, const double* orders,
                                   double* quantiles, double* orderStatistics,
                                   const void* orderStatisticsStorage) {
  return edit(task, {{SSParamQuantileOrderCount, orderCount},
                     {SSParamQuantileOrders, orders},
                     {SSParamQuantiles, quantiles},
                     {SSParamOrderStatistics, orderStatistics},
                     {SSParamOrderStatisticsStorage, orderStatisticsStorage}});
}
std::int32_t __ebodSSEditStreamQuantiles(SSTask* task, const void* orderCount, const double* orders,
                                         double* quantiles, const void* paramCount, const double* params) {
  return edit(task, {{SSParamStreamQuantileOrderCount, orderCount},
                     {SSParamStreamQuantileOrders, orders},
                     {SSParamStreamQuantiles, quantiles},
                     {SSParamStreamQuantileParamCount, paramCount},
                     {SSParamStreamQuantileParams, params}});
}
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
std::int32_t __ebodSSEditRCov(SSTask* task, const void* covarianceStorage, const void* paramCount,
                              const double* params, double* mean, double* covariance) {
  return edit(task, {{SSParamRobustCovarianceStorage, covarianceStorage},
                     {SSParamRobustParamCount, paramCount},
                     {SSParamRobustParams, params},
                     {SSParamRobustMean, mean},
                     {SSParamRobustCovariance, covariance}});
}
std::int32_t __ebodSSEditOutDetect(SSTask* task, const void* paramCount, const double* params,
                                   double* weights) {
  return edit(task, {{SSParamOutlierParamCount, paramCount},
                     {SSParamOutlierParams, params},
                     {SSParamOutlierWeights, weights}});
}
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
