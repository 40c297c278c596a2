// Median of the distances from the median, and mean of the distances from the mean, a variable a task.
#include <atomic>
#include <cmath>

#include "common/room.hpp"
#include "common/threading.hpp"
#include "stats/basic/mean.hpp"
#include "stats/order/select.hpp"

namespace stats {
namespace {

template <class T>
class AbsoluteDeviations {
 public:
  AbsoluteDeviations(const SSTask& task, const zyn_threading* services)
      : task_(task), services_(services), x_(observationsOf<T>(task, exact)) {}

  // Two selections share the same scratch: the first finds the center, the second reads the
  // observations again through value and overwrites the keys. Weights play no part here. For 1, 2,
  // 4, 8, 100 the center is 4, the distances are 3, 2, 0, 4, 96 and the result is 3.
  std::int32_t medians() const {
    T* const results = task_.values<T>(SSParamMedianAbsoluteDeviation);
    return forVariables<Key<T>>([&](std::int64_t j, Key<T>* keys) {
      const auto value = x_.variable(j);
      const T center = median<T>(keys, x_.n, value);
      results[j] = median<T>(keys, x_.n, [=](std::int64_t i) { return std::fabs(value(i) - center); });
      return SSStatusOk;
    });
  }

  // About given means, or about those of the observations when there are none.
  std::int32_t means(const T* given) const {
    T* const results = task_.values<T>(SSParamMeanAbsoluteDeviation);
    return forVariables<T>([&](std::int64_t j, T* values) {
      T center = given ? given[j] : 0, result;
      // The copy puts the observations side by side, whatever their layout in the task, and lets
      // the deviations replace them without touching the task's data. With equal weights 1, 2, 6
      // have the mean 3, the distances 2, 1, 3 and the result 2.
      for (std::int64_t i = 0; i < x_.n; ++i) values[i] = x_(j, i);
      if (!given)
        if (const std::int32_t status = mean(values, center)) return status;
      for (std::int64_t i = 0; i < x_.n; ++i) values[i] = std::fabs(values[i] - center);
      const std::int32_t status = mean(values, result);
      // A variable that fails keeps what its place in the results held before.
      if (!status) results[j] = result;
      return status;
    });
  }

 private:
  const SSTask& task_;
  const zyn_threading* const services_;
  const Observations<const T> x_;

  // body(variable, room for n values) for each selected variable; 0 or the status of one that failed.
  template <class Value, class F>
  std::int32_t forVariables(F body) const {
    // A thread beyond the number of variables would have nothing to do, yet would cost room for n
    // values. With 8 threads and 3 variables of 1000 observations the scratch holds 3000 values.
    const std::int64_t threads = std::min(threadCount(services_), x_.p);
    const Room<Value> scratch(threads * x_.n);
    if (!scratch) return SSStatusNoMemory;
    const Selection selected(task_);
    std::atomic<std::int32_t> failure = SSStatusOk;
    runTasks(services_, x_.p, threads, [&](std::int64_t j, std::int64_t thread) {
      if (!selected(j)) return;
      // Only failures are stored, so a later success can't hide one. When several variables fail,
      // the last one stored is returned.
      if (const std::int32_t status = body(j, scratch.data() + thread * x_.n)) failure = status;
    });
    return failure;
  }

  // With the weights of the observations
  std::int32_t mean(const T* values, T& result) const {
    return estimateMean<T>({values, 1, x_.n, true}, task_.values<const T>(SSParamWeights), services_,
                           &result);
  }
};

template <class T>
std::int32_t absoluteDeviations(const SSTask* task, std::uint64_t estimates, std::uint64_t methods,
                                const zyn_threading* services) {
  if (!task) return SSStatusNoTask;
  if (const std::int32_t status = checkCounts(*task)) return status;
  if (const std::int32_t status = checkStorage(*task, SSParamObservationStorage, exact)) return status;
  if (!task->has(SSParamObservations)) return SSStatusNoObservations;

  const AbsoluteDeviations<T> deviations(*task, services);
  std::int32_t first = SSStatusOk;  // a failure of the medians does not keep the means from being computed
  if (estimates & SSEstimateMedianAbsoluteDeviation) {
    // A missing result array ends the call at once, before the means are tried, unlike a failure
    // kept in first.
    if (!task->has(SSParamMedianAbsoluteDeviation)) return missingStatus(SSParamMedianAbsoluteDeviation);
    first = methods & SSMethodRawMoments ? deviations.medians() : SSStatusBadMethod;
  }
  if (!(estimates & SSEstimateMeanAbsoluteDeviation)) return first;
  if (!task->has(SSParamMeanAbsoluteDeviation)) return missingStatus(SSParamMeanAbsoluteDeviation);
  const bool given = methods & SSMethodGivenMean;
  // A given mean takes precedence when both method bits are set; the medians need the bit for raw
  // moments in either case.
  if (!given && !(methods & SSMethodRawMoments)) return SSStatusBadMethod;
  if (given && !task->has(SSParamMean)) return missingStatus(SSParamMean);
  const std::int32_t second = deviations.means(given ? task->values<const T>(SSParamMean) : nullptr);
  return first ? first : second;
}

}  // namespace
}  // namespace stats

using namespace stats;

std::int32_t _ebodSSMAD(SSTask* task, std::uint64_t estimates, std::uint64_t methods,
                        const zyn_threading* services) {
  return absoluteDeviations<double>(task, estimates, methods, services);
}
std::int32_t _ebosSSMAD(SSTask* task, std::uint64_t estimates, std::uint64_t methods,
                        const zyn_threading* services) {
  return absoluteDeviations<float>(task, estimates, methods, services);
}
