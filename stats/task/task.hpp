// The record on which every statistics routine works: the caller's pointers, and what entries keep between
// their calls.
#pragma once
#include <cstdint>

#include "common/memory.hpp"
#include "zyn_stats.h"

namespace stats {

inline constexpr int paramEnd = SSParamSortedObservationStorage + 1;

// Integers of the caller, as wide as the task was made for.
struct CallerIntegers {
  const void* values;
  bool wide;
  explicit operator bool() const { return values != nullptr; }
  std::int64_t operator[](std::int64_t i) const {
    return wide ? static_cast<const std::int64_t*>(values)[i] : static_cast<const std::int32_t*>(values)[i];
  }
  std::int64_t operator*() const { return (*this)[0]; }
};

// What _ebo?SSMahDistance is asked for. There is no editor for it.
struct DistanceRequest {
  void *first, *end;  // the observations, as integers of the caller
  void *mean, *inverseCovariance, *distances;
  void *work, *workLength;  // may be null
  void* unused;
};

struct StreamQuantiles;

}  // namespace stats

// Some callers fill a record themselves: the order of its fields is theirs too.
struct SSTask {
  std::int32_t integerWidth;  // not 0: the caller's integers have 64 bits
  std::uint8_t kind;          // 2; nobody reads this, nor the next
  std::int32_t precision;     // 1 for doubles, 0 for floats
  void *dimension, *observationCount, *variableIndices, *observations, *weights, *weightSums,
      *observationStorage;
  void *parametrized, *parametrizedStorage;
  void *mean, *rawMoment2, *rawMoment3, *rawMoment4, *centralMoment2, *centralMoment3, *centralMoment4;
  void *rawSum1, *rawSum2, *rawSum3, *rawSum4, *centralSum2, *centralSum3, *centralSum4;
  void *kurtosis, *skewness, *variation, *minimum, *maximum;
  void *covarianceStorage, *covariance, *correlationStorage, *correlation, *crossProductStorage,
      *crossProduct;
  void *groupIndices, *groupCovarianceIndices, *groupMeans, *groupCovariances, *groupCovarianceStorage;
  void *pooledMean, *pooledCovariance, *pooledCovarianceStorage;
  void *quantileOrderCount, *quantileOrders, *quantiles, *orderStatistics, *orderStatisticsStorage;
  void *streamQuantileOrderCount, *streamQuantileOrders, *streamQuantiles;
  stats::StreamQuantiles* streamQuantileState;  // null until the first block
  void *streamQuantileParamCount, *streamQuantileParams;
  void *meanAbsoluteDeviation, *medianAbsoluteDeviation;
  void *robustParamCount, *robustParams, *robustMean, *robustCovariance, *robustCovarianceStorage;
  void *outlierParamCount, *outlierParams, *outlierWeights;
  void *partialCovIndices, *partialCovariance, *partialCovarianceStorage, *partialCorrelation,
      *partialCorrelationStorage;
  void *missingValueParamCount, *missingValueParams, *initialEstimateCount, *initialEstimates, *priorCount,
      *prior, *simulatedSetCount, *simulatedSets, *estimateCount, *estimates;
  stats::DistanceRequest distanceRequest;
  std::int32_t cleanupCount;             // 0 or 1
  void (*cleanupRoutine)(SSTask* task);  // runs before the task is deleted
  void *sortedObservations, *sortedObservationStorage;
  // Of the last call that was given means: their number, the means, about which its cross-products are
  // centred, and then the only observation, if there was a single one until then.
  Buffer<double> basicShift;
  std::int64_t shiftSize() const { return basicShift ? basicShift[0] : 0; }

  // By parameter id
  bool has(int id) const { return at(id) != nullptr; }
  template <class T>
  T* values(int id) const {
    return static_cast<T*>(at(id));
  }
  stats::CallerIntegers integers(int id) const { return {at(id), integerWidth != 0}; }
  // Most storage words are read by their bits, of which the lower 32 count at either width.
  std::int32_t word(int id) const { return *static_cast<const std::int32_t*>(at(id)); }

 private:
  void* at(int id) const;
};

namespace stats {

struct Parameter {
  void* SSTask::*field;
  bool integer;          // belongs to the editor of integers
  std::int32_t missing;  // what an editor answers to a null pointer, and an entry that needs the parameter
};
extern const Parameter parameters[paramEnd];

inline std::int32_t missingStatus(int id) { return parameters[id].missing; }

}  // namespace stats

inline void* SSTask::at(int id) const { return this->*stats::parameters[id].field; }
