// Outliers, by a subset of observations that grows from 5 p close to the middle of the data: its mean and
// covariance measure all observations, and those within a bound are the next subset.
//
// The caller's array holds the subset all along: the weight of each member, and 0 for the others.
#include <atomic>
#include <bit>
#include <cmath>
#include <limits>

#include "common/widest.hpp"
#include "stats/order/medians.hpp"
#include "stats/order/weighted.hpp"
#include "stats/robust/distances.hpp"
#include "stats/robust/scatter.hpp"
#include "stats/robust/usable.hpp"
#include "stats/util/inverse.hpp"

namespace stats {
namespace {

constexpr int startMahalanobis = 1, startMedian = 2;

struct OutlierParams {
  int start = startMedian;
  double alpha, beta;

  template <class T>
  OutlierParams(const T* given, CallerIntegers count) : alpha(T(0.05)), beta(T(0.005)) {
    if (!given || !count || *count != 3) return;
    if (given[0] >= 1 && given[0] < 2) start = startMahalanobis;
    if (!(given[1] < 0 || given[1] > 1)) alpha = given[1];
    if (!(given[2] <= 0)) beta = given[2];
  }
};

// The subsets may come round again and again: a variable that hardly ever changes is constant in one of them,
// which then passes over it, and changes in the next, which doesn't. The largest of the round is taken.
class Circle {
 public:
  explicit Circle(double beta) : beta_(beta) {}

  bool atLargest(double size) {
    largest_ = std::max(largest_, size);
    closed_ = closed_ || near(size, mark_);
    if (closed_) return near(size, largest_);
    if (std::has_single_bit(++steps_)) mark_ = largest_ = size;  // so that rounds of any length are found
    return false;
  }

 private:
  const double beta_;  // less of a change counts as none
  unsigned steps_ = 0;
  double mark_ = 0, largest_ = 0;
  bool closed_ = false;

  bool near(double size, double other) const { return std::fabs(size - other) < beta_ * other; }
};

// Settles which of n observations belong to the subset, and counts them.
template <class T>
WIDEST std::int64_t choose(const T* distances, std::int64_t n, T bound, const T* weights, T* members) {
  std::int64_t count = 0;
  for (std::int64_t i = 0; i < n; ++i) {
    const T weight = weights ? weights[i] : 1;
    const bool member = distances[i] < bound;
    members[i] = member ? weight : 0;
    count += member;
  }
  return count;
}

template <class T>
class Search {
 public:
  // `members` has the first subset, of that size; without one the search begins by itself.
  Search(const Usable<T>& usable, const zyn_threading* services, T* members, std::int64_t size = 0)
      : x_(usable.x),
        weights_(usable.weights),
        areFloats_(usable.areFloats),
        services_(services),
        threads_(threadsFor(x_.p * x_.n, services)),
        members_(members),
        size_(size),
        center_(x_.p),
        scatter_(x_.p * x_.p),
        distances_(x_.n),
        keys_(x_.n) {}
  explicit operator bool() const { return center_ && scatter_ && distances_ && keys_; }

  std::int64_t size() const { return size_; }

  std::int32_t run(const OutlierParams& params) {
    if (size_ == 0)
      if (const std::int32_t status = begin(params.start)) return status;
    const T p = x_.p, n = x_.n, h = (1 + p + n) * T(0.5);
    const T chi = std::sqrt(static_cast<T>(__ebodChi2ICDF(x_.p, 1 - params.alpha)));
    const T correction = ((1 + p) / (n - p) + 1) + 2 / ((n - 1) - 3 * p);
    constexpr int patience = 1000;
    bool widened = false;
    Circle circle(params.beta);
    for (int tries = 0; tries < patience; ++tries) {
      if (tries > 0 && membersAreEqual()) break;  // whoever has other values is far out
      const T before = size_, bound = (std::max(T(0), (h - before) / (h + before)) + correction) * chi;
      std::atomic<std::int64_t> within = 0;
      if (const std::int32_t status = measureFromMean(members_, [&](std::int64_t first, std::int64_t end) {
            within += chooseWithin(bound, first, end);
          }))
        return status;
      size_ = within;
      if (size_ >= x_.n) break;
      if (std::fabs(size_ - before) / before >= params.beta) {
        if (circle.atLargest(size_)) break;
        continue;
      }
      // Few members may by chance lie so close together that they find nobody else. Since most observations
      // are no outliers, the search then goes on from a little more than half of them.
      if (widened || size_ >= x_.n / 2) break;
      widened = true;
      size_ = chooseClosest(std::max((x_.n + x_.p + 1) / 2, x_.n * 11 / 20));
    }
    return size_ > 4 * x_.p ? SSStatusOk : SSStatusTooManyOutliers;
  }

 private:
  const Observations<const T> x_;
  const T* const weights_;
  const bool areFloats_;
  const zyn_threading* const services_;
  const std::int64_t threads_;
  T* const members_;
  std::int64_t size_;  // of the subset
  const Buffer<T> center_, scatter_, distances_;
  const Buffer<Key<T>> keys_;

  std::int32_t begin(int start) {
    const auto nothing = [](std::int64_t, std::int64_t) {};
    if (const std::int32_t status =
            start == startMahalanobis ? measureFromMean(weights_, nothing) : measureFromMedian())
      return status;
    size_ = chooseClosest(5 * x_.p);
    // Of data with few different values the closest may all be the same, and tell nothing of a spread.
    if (const T distance = distanceOfChanges(); distance > 0) size_ = chooseUpTo(distance);
    // A cluster of outliers draws the mean towards it, and ties there may have no spread but along that line.
    if (start == startMahalanobis && size_ > 5 * x_.p && rankOf(members_) < rankOf(weights_))
      size_ = chooseClosest(std::max(size_, x_.n / 3));
    return SSStatusOk;
  }

  // The mean and the inverse covariance of observations with these weights
  std::int32_t estimate(const T* weights, std::int64_t* rank = nullptr) const {
    T *const scatter = scatter_.data(), sums[2];
    if (const std::int32_t status = estimateScatter(x_, weights, services_, center_.data(), scatter, sums))
      return status;
    const T factor = 1 / (sums[0] - sums[1] / sums[0]);
    for (std::int64_t k = 0; k < x_.p * x_.p; ++k) scatter[k] *= factor;
    return invertInUnits(x_.p, scatter, areFloats_, rank);
  }
  std::int64_t rankOf(const T* weights) const {
    std::int64_t rank;
    return estimate(weights, &rank) ? 0 : rank;
  }
  // All distances, by the mean and covariance of observations with these weights
  template <class F>
  std::int32_t measureFromMean(const T* weights, F then) const {
    if (const std::int32_t status = estimate(weights)) return status;
    return measureAll(x_, {center_.data(), scatter_.data()}, threads_, services_, distances_.data(), then);
  }

  // In units of each variable's spread, so that none decides by its unit alone
  std::int32_t measureFromMedian() const {
    T *const center = center_.data(), *const spread = scatter_.data();
    std::int32_t status =
        weights_ ? weightedQuantiles(x_, weights_, T(0.5), center)
                 : medians(x_, services_, center, [&](std::int64_t j) { return x_.variable(j); });
    if (!status)
      status = medians(x_, services_, spread, [&](std::int64_t j) {
        return [value = x_.variable(j), c = center[j]](std::int64_t i) { return std::fabs(value(i) - c); };
      });
    if (status) return status;
    for (std::int64_t j = 0; j < x_.p; ++j)
      if (spread[j] == 0) spread[j] = spreadOfOthers(j, center[j]);
    runShares(services_, threads_, x_.n, [&](std::int64_t first, std::int64_t end, std::int64_t) {
      constexpr std::int64_t block = 256;
      for (; first < end; first += block) {
        const std::int64_t next = std::min(first + block, end);
        T* const distances = distances_.data();
        std::fill(distances + first, distances + next, T(0));
        for (std::int64_t j = 0; j < x_.p; ++j) {
          const T unit = spread[j] > 0 ? 1 / spread[j] : 1;
          for (std::int64_t i = first; i < next; ++i) {
            const T d = (x_(j, i) - center[j]) * unit;
            distances[i] += d * d;
          }
        }
        for (std::int64_t i = first; i < next; ++i) distances[i] = std::sqrt(distances[i]);
      }
    });
    return SSStatusOk;
  }

  // Where most values are the same, the median distance of all others from them
  T spreadOfOthers(std::int64_t j, T center) const {
    T* const distances = distances_.data();
    std::int64_t count = 0;
    for (std::int64_t i = 0; i < x_.n; ++i)
      if (x_(j, i) != center) distances[count++] = std::fabs(x_(j, i) - center);
    return count > 0 ? median<T>(keys_.data(), count, [=](std::int64_t i) { return distances[i]; }) : 0;
  }

  // The subset of the `count` smallest distances, and of those that equal the last of them
  std::int64_t chooseClosest(std::int64_t count) const {
    Key<T>* const keys = keys_.data();
    for (std::int64_t i = 0; i < x_.n; ++i) keys[i] = keyOf(distances_[i]);
    select(keys, 0, x_.n, count - 1);
    return chooseUpTo(valueOf<T>(keys[count - 1]));
  }
  // Also those that are only by rounding farther off, as 0.1 is from 0.2 than 0.3. Distances of values far
  // from zero have fewer digits than these, hence the room.
  std::int64_t chooseUpTo(T distance) const {
    const T rounding = areFloats_ ? 0x1p-13 : 0x1p-28;
    return chooseWithin(std::max(distance + distance * rounding, std::numeric_limits<T>::min()), 0, x_.n);
  }

  bool membersAreEqual() const {
    std::int64_t j = 0;
    while (j < x_.p && isConstant(x_, j, members_)) ++j;
    return j == x_.p;
  }

  // The closest observation with a weight that is accepted, or -1
  template <class F>
  std::int64_t closest(F accepted) const {
    std::int64_t place = -1;
    T least = INFINITY;
    for (std::int64_t i = 0; i < x_.n; ++i)
      if (distances_[i] < least && (!weights_ || weights_[i] != 0) && accepted(i))
        least = distances_[place = i];
    return place;
  }
  // Up to where the subset has to reach so that no variable is constant in it but those that always are; 0 if
  // it does.
  T distanceOfChanges() const {
    const std::int64_t middle = closest([](std::int64_t) { return true; });
    T farthest = 0;
    for (std::int64_t j = 0; middle >= 0 && j < x_.p; ++j) {
      if (!isConstant(x_, j, members_)) continue;
      const std::int64_t other = closest([&](std::int64_t i) { return x_(j, i) != x_(j, middle); });
      if (other >= 0) farthest = std::max(farthest, distances_[other]);
    }
    return farthest;
  }

  std::int64_t chooseWithin(T bound, std::int64_t first, std::int64_t end) const {
    return choose(distances_.data() + first, end - first, bound, weights_ ? weights_ + first : nullptr,
                  members_ + first);
  }
};

// From the subset at which floats had too few digits
std::int32_t searchInDoubles(const Usable<float>& usable, const OutlierParams& params,
                             const zyn_threading* services, float* members, std::int64_t size) {
  const Usable<double> doubles(usable);
  const Buffer<double> found(usable.x.n);
  if (!doubles || !found) return SSStatusNoMemory;
  std::copy_n(members, usable.x.n, found.data());
  Search<double> search(doubles, services, found.data(), size);
  if (!search) return SSStatusNoMemory;
  const std::int32_t status = search.run(params);
  std::copy_n(found.data(), usable.x.n, members);
  return status;
}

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

  const Usable<T> usable(observationsOf<T>(*task, exact), task->values<const T>(SSParamWeights));
  T* const members = task->values<T>(SSParamOutlierWeights);
  Search<T> search(usable, services, members);
  if (!usable || !search) return SSStatusNoMemory;
  std::fill_n(members, *n, T(0));
  const OutlierParams params(task->values<const T>(SSParamOutlierParams),
                             task->integers(SSParamOutlierParamCount));
  const bool enough = usable.x.n / 5 >= p;
  std::int32_t status = enough ? search.run(params) : std::int32_t{SSStatusTooManyOutliers};
  if constexpr (std::is_same_v<T, float>)
    if (status == needsDoubles) status = searchInDoubles(usable, params, services, members, search.size());
  usable.spread(members);
  return status;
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
