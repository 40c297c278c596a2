// Outliers, by a subset of observations that grows from 5 p close to the middle of the data: its mean and
// covariance measure all observations, and those within a bound are the next subset.
//
// The caller's array holds the subset all along: the weight of each member, and 0 for the others.
#include <atomic>
#include <cmath>

#include "stats/basic/mean.hpp"
#include "stats/order/medians.hpp"
#include "stats/order/weighted.hpp"
#include "stats/robust/distances.hpp"
#include "stats/util/covariance.hpp"

namespace stats {
namespace {

constexpr int startMahalanobis = 1, startMedian = 2;

template <class T>
struct OutlierParams {
  int start = startMedian;
  T alpha = T(0.05), beta = T(0.005);

  explicit OutlierParams(const SSTask& task) {
    const OutlierParams usual;
    const T* const given = task.values<const T>(SSParamOutlierParams);
    const CallerIntegers count = task.integers(SSParamOutlierParamCount);
    if (!given || !count || *count != 3) return;
    if (given[0] >= 1 && given[0] < 2) start = startMahalanobis;
    alpha = given[1] < 0 || given[1] > 1 ? usual.alpha : given[1];
    beta = given[2] <= 0 ? usual.beta : given[2];
  }

 private:
  OutlierParams() = default;
};

template <class T>
class Search {
 public:
  Search(const Observations<const T>& x, const T* weights, const zyn_threading* services, T* members)
      : x_(x),
        weights_(weights),
        services_(services),
        threads_(threadsFor(x.p * x.n, services)),
        members_(members),
        center_(x.p),
        scatter_(x.p * x.p),
        distances_(x.n),
        chosen_(5 * x.p) {}
  explicit operator bool() const { return center_ && scatter_ && distances_ && chosen_; }

  std::int32_t run(const OutlierParams<T>& params) {
    std::fill_n(members_, x_.n, T(0));
    const auto nothing = [](std::int64_t, std::int64_t) {};
    if (const std::int32_t status =
            params.start == startMahalanobis ? measureFromMean(weights_, nothing) : measureFromMedian())
      return status;
    chooseClosest();

    const T p = x_.p, n = x_.n, h = (1 + p + n) * T(0.5);
    const T chi = std::sqrt(static_cast<T>(__ebodChi2ICDF(x_.p, 1 - double(params.alpha))));
    const T correction = ((1 + p) / (n - p) + 1) + 2 / ((n - 1) - 3 * p);
    // The subset may alternate between two sizes for ever.
    constexpr int patience = 1000;
    std::int64_t size = 5 * x_.p;
    for (int tries = 0; tries < patience; ++tries) {
      const T before = size, bound = (std::max(T(0), (h - before) / (h + before)) + correction) * chi;
      std::atomic<std::int64_t> within = 0;
      if (const std::int32_t status = measureFromMean(members_, [&](std::int64_t first, std::int64_t end) {
            within += chooseWithin(bound, first, end);
          }))
        return status;
      size = within;
      if (size >= x_.n || !(std::fabs(size - before) / before >= params.beta)) break;
    }
    return size > 4 * x_.p ? SSStatusOk : SSStatusTooManyOutliers;
  }

 private:
  const Observations<const T> x_;
  const T* const weights_;
  const zyn_threading* const services_;
  const std::int64_t threads_;
  T* const members_;
  const Buffer<T> center_, scatter_, distances_;
  const Buffer<std::int64_t> chosen_;

  T weight(std::int64_t i) const { return weights_ ? weights_[i] : 1; }

  // All distances, by the mean and covariance of observations with these weights
  template <class F>
  std::int32_t measureFromMean(const T* weights, F then) const {
    T *const scatter = scatter_.data(), sums[2];
    std::int32_t status =
        estimateMean(x_, weights, BasicMethod::onePass, services_, center_.data(), scatter, sums);
    const T factor = 1 / (sums[0] - sums[1] / sums[0]);
    for (std::int64_t k = 0; !status && k < x_.p * x_.p; ++k) scatter[k] *= factor;
    if (!status) status = testRank(x_.p, scatter);
    if (!status) status = invert(x_.p, scatter);
    return status ? status
                  : measureAll(x_, {center_.data(), scatter}, threads_, services_, distances_.data(), then);
  }

  std::int32_t measureFromMedian() const {
    T* const center = center_.data();
    const std::int32_t status =
        weights_ ? weightedQuantiles(x_, weights_, T(0.5), center) : medians(x_, services_, center);
    if (status) return status;
    runShares(services_, threads_, x_.n, [&](std::int64_t first, std::int64_t end, std::int64_t) {
      constexpr std::int64_t block = 256;
      for (; first < end; first += block) {
        const std::int64_t next = std::min(first + block, end);
        T* const distances = distances_.data();
        std::fill(distances + first, distances + next, T(0));
        for (std::int64_t j = 0; j < x_.p; ++j)
          for (std::int64_t i = first; i < next; ++i) {
            const T d = x_(j, i) - center[j];
            distances[i] += d * d;
          }
        for (std::int64_t i = first; i < next; ++i) distances[i] = std::sqrt(distances[i]);
      }
    });
    return SSStatusOk;
  }

  // The subset of the 5 p smallest distances. A closer observation takes the place of the farthest one so
  // far, of several equally far ones that of the first.
  void chooseClosest() const {
    const std::int64_t count = 5 * x_.p;
    const auto farthest = [&] {
      std::int64_t place = 0;
      for (std::int64_t k = 1; k < count; ++k)
        if (distances_[chosen_[k]] > distances_[chosen_[place]]) place = k;
      return place;
    };
    for (std::int64_t i = 0; i < count; ++i) chosen_[i] = i;
    std::int64_t place = farthest();
    for (std::int64_t i = count; i < x_.n; ++i)
      if (distances_[i] < distances_[chosen_[place]]) {
        chosen_[place] = i;
        place = farthest();
      }
    for (std::int64_t k = 0; k < count; ++k) members_[chosen_[k]] = weight(chosen_[k]);
  }

  // Settles which of some observations belong to the subset, and counts them.
  std::int64_t chooseWithin(T bound, std::int64_t first, std::int64_t end) const {
    std::int64_t count = 0;
    for (; first < end; ++first) {
      const bool member = distances_[first] < bound;
      members_[first] = member ? weight(first) : 0;
      count += member;
    }
    return count;
  }
};

template <class T>
std::int32_t detectOutliers(const SSTask* task, std::uint64_t methods, const zyn_threading* services) {
  if (!task) return SSStatusNoTask;
  const std::int64_t p = *task->integers(SSParamDimension);
  if (p < 1) return SSStatusBadDimension;
  const CallerIntegers n = task->integers(SSParamObservationCount);
  if (!n || *n / 5 < p) return SSStatusBadObservationCount;
  if (checkStorage(*task, SSParamObservationStorage, exact)) return SSStatusBadStorage;
  if (!task->has(SSParamOutlierWeights)) return missingStatus(SSParamOutlierWeights);
  if (!(methods & SSMethodOutliersDetection)) return SSStatusBadMethod;
  if (!task->has(SSParamObservations)) return SSStatusNoObservations;

  Search<T> search(observationsOf<T>(*task, exact), task->values<const T>(SSParamWeights), services,
                   task->values<T>(SSParamOutlierWeights));
  return search ? search.run(OutlierParams<T>(*task)) : std::int32_t{SSStatusNoMemory};
}

}  // namespace
}  // namespace stats

using namespace stats;

std::int32_t _ebodSSOutliersDetection(SSTask* task, std::uint64_t, std::uint64_t methods,
                                      const zyn_threading* services) {
  return detectOutliers<double>(task, methods, services);
}
std::int32_t _ebosSSOutliersDetection(SSTask* task, std::uint64_t, std::uint64_t methods,
                                      const zyn_threading* services) {
  return detectOutliers<float>(task, methods, services);
}
