// Mean and covariance that outliers cannot carry away: observations weigh the less the farther out they are,
// by the mean and covariance of the round before, until the weights settle.
#include <cmath>
#include <limits>

#include "common/widest.hpp"
#include "stats/common/sum.hpp"
#include "stats/common/symmetric.hpp"
#include "stats/order/select.hpp"
#include "stats/robust/biweight.hpp"
#include "stats/robust/distances.hpp"
#include "stats/robust/scatter.hpp"
#include "stats/robust/start.hpp"
#include "stats/robust/usable.hpp"
#include "stats/util/inverse.hpp"
#include "zyn_mode.h"

namespace stats {
namespace {

struct RobustParams {
  double breakdown, rejection, accuracy;
  std::int64_t iterations = 100;

  template <class T>
  RobustParams(const T* given, CallerIntegers count, T p, T n)
      : breakdown((n - p) * T(0.5) / n), rejection(T(0.001)), accuracy(T(0.001)) {
    if (!given || !count || *count != 4) return;
    breakdown = std::min<double>(breakdown, given[0]);
    if (given[1] > 0 && given[1] < 1) rejection = given[1];
    if (given[2] > 0) accuracy = given[2];
    if (given[3] > -1 && given[3] < T(0x1p63)) iterations = static_cast<std::int64_t>(given[3]);
  }
};

// Scales the distances, and gives each observation its weight: 1 up to the distance M, (1 - ((d - M)/K)^2)^2
// up to M + K, and 0 beyond. Returns the sum of the squared changes of the weights.
template <class T>
WIDEST T weigh(T* distances, std::int64_t n, T scale, T inner, T width, T* weights) {
  const T inverse = width > 0 ? 1 / width : std::numeric_limits<T>::infinity();
  return sum<T>(n, [=](std::int64_t i) {
    const T d = distances[i] * scale, u = (d - inner) * inverse, part = 1 - u * u, v = u < 0 ? 1 : part;
    const T square = v * v, weight = v > 0 ? square : 0, change = weight - weights[i];
    distances[i] = d;
    weights[i] = weight;
    return change * change;
  });
}

// The weighted mean, and `factor` times the sum of the weighted products of deviations from it.
// SSStatusTooManyOutliers when there are no two observations with a weight.
template <class T>
std::int32_t estimate(const Observations<const T>& x, const T* weights, T factor,
                      const zyn_threading* services, T* mean, T* covariance) {
  T sums[2];
  if (const std::int32_t status = estimateScatter(x, weights, services, mean, covariance, sums))
    return status;
  if (!(sums[0] - sums[1] / sums[0] > 0)) return SSStatusTooManyOutliers;
  for (std::int64_t k = 0; k < x.p * x.p; ++k) covariance[k] *= factor;
  return SSStatusOk;
}

template <class T>
std::int32_t iterate(const Usable<T>& usable, const RobustStart& start, const RobustParams& params,
                     const zyn_threading* services, T* mean, T* covariance) {
  const Observations<const T>& x = usable.x;
  const std::int64_t p = x.p, n = x.n, threads = threadsFor(p * n, services);
  const Buffer<T> inverse(p * p), first(p), distances(n), weights(n);
  const Buffer<Key<T>> keys(n);
  if (!inverse || !first || !distances || !weights || !keys) return SSStatusNoMemory;
  std::copy_n(start.members.data(), n, weights.data());
  const std::int64_t members = std::count(start.members.data(), start.members.data() + n, 1);
  if (members == 0) return SSStatusTooManyOutliers;
  std::int32_t status = estimate(x, weights.data(), T(1) / members, services, mean, covariance);
  if (status) return status;
  // Variables that never change or follow from others add nothing to distances. Nor do those of which most
  // values are the same: they would be constant in one round and not in the next, for ever.
  for (std::int64_t j = 0; j < p; ++j) first[j] = start.varies[j] ? covariance[j + j * p] : 0;
  const auto invert = [&](std::int64_t* rank) {
    for (std::int64_t k = 0; k < p; ++k)
      for (std::int64_t j = 0; j < p; ++j)
        inverse[j + k * p] = first[j] == 0 || first[k] == 0 ? 0 : covariance[j + k * p];
    return invertInUnits(p, inverse.data(), usable.areFloats, rank);
  };
  std::int64_t rank;
  status = invert(&rank);
  if (status) return status;
  // All members are the same. Without a round the caller gets that; with one, nobody would have a weight.
  if (rank == 0) return params.iterations > 0 ? SSStatusTooManyOutliers : SSStatusOk;
  const unsigned mode = _arqSetMode(ARQ_ERRMODE_NOERR);  // densities on the way may underflow
  const Biweight biweight = fitBiweight(rank, params.breakdown, params.rejection);
  _arqSetMode(mode);
  const T inner = biweight.inner, width = biweight.width;
  // Distances are scaled so that the one of this rank, next to their median, is what it is for normal data.
  const std::int64_t middle = (p + n + 1) / 2;
  const T quantile = std::sqrt(__ebodChi2ICDF(rank, static_cast<double>(middle) / (n + 1)));

  std::fill_n(weights.data(), n, T(1));
  const double accuracy = params.accuracy;
  double change = 2 * accuracy * accuracy;
  for (std::int64_t k = 0; k < params.iterations && change > accuracy * accuracy; ++k) {
    if (k > 0) status = invert(nullptr);
    if (!status)
      status = measureAll(x, {mean, inverse.data()}, threads, services, distances.data(),
                          [&](std::int64_t first, std::int64_t end) {
                            for (; first < end; ++first) keys[first] = keyOf(distances[first]);
                          });
    if (status) return status;
    select(keys.data(), 0, n, middle - 1);
    const T scale = quantile / valueOf<T>(keys[middle - 1]);
    change = weigh(distances.data(), n, scale, inner, width, weights.data());
    const T squares = sum<T>(n, [&](std::int64_t i) {
      const T square = weights[i] * (distances[i] * distances[i]);
      return weights[i] > 0 ? square : 0;  // without a weight the distance may be infinite
    });
    status = estimate(x, weights.data(), rank / squares, services, mean, covariance);
    if (status) return status;
  }
  return SSStatusOk;
}

std::int32_t iterateInDoubles(const Usable<float>& usable, const RobustStart& start,
                              const RobustParams& params, const zyn_threading* services, float* mean,
                              float* covariance) {
  const std::int64_t p = usable.x.p;
  const Usable<double> doubles(usable);
  const Buffer<double> means(p), covariances(p * p);
  if (!doubles || !means || !covariances) return SSStatusNoMemory;
  const std::int32_t status = iterate(doubles, start, params, services, means.data(), covariances.data());
  std::copy_n(means.data(), p, mean);
  std::copy_n(covariances.data(), p * p, covariance);
  return status;
}

template <class T>
std::int32_t robustCovariance(const SSTask* task, std::uint64_t methods, const zyn_threading* services) {
  if (!task) return SSStatusNoTask;
  const std::int64_t p = *task->integers(SSParamDimension);
  if (p < 1) return SSStatusBadDimension;
  const CallerIntegers n = task->integers(SSParamObservationCount);
  if (!n || *n / 2 < p || *n == 2 * p) return SSStatusBadObservationCount;
  if (const std::int32_t status = checkStorage(*task, SSParamObservationStorage, exact)) return status;
  for (const int id : {SSParamRobustMean, SSParamRobustCovariance})
    if (!task->has(id)) return missingStatus(id);
  if (const std::int32_t status = checkMatrixStorage(*task, SSParamRobustCovarianceStorage)) return status;
  if (!(methods & SSMethodRobustCovariance)) return SSStatusBadMethod;
  if (!task->has(SSParamObservations)) return SSStatusNoObservations;

  const Usable<T> usable(observationsOf<T>(*task, exact), nullptr);
  const Observations<const T>& x = usable.x;
  const RobustStart start(p, x.n);
  const Buffer<T> mean(p), covariance(p * p);
  if (!usable || !start || !mean || !covariance) return SSStatusNoMemory;
  if (x.n <= 2 * p) return SSStatusTooManyOutliers;
  const RobustParams params(task->values<const T>(SSParamRobustParams),
                            task->integers(SSParamRobustParamCount), T(p), T(x.n));
  std::int32_t status = startRobustly(x, services, start);
  if (!status) status = iterate(usable, start, params, services, mean.data(), covariance.data());
  if constexpr (std::is_same_v<T, float>)
    if (status == needsDoubles)
      status = iterateInDoubles(usable, start, params, services, mean.data(), covariance.data());
  if (status) return status;
  T* const means = task->values<T>(SSParamRobustMean);
  for (std::int64_t j = 0; j < p; ++j) means[j] = usable.mean(mean[j], j);
  const Symmetric<T> result = symmetricOf<T>(*task, SSParamRobustCovariance, SSParamRobustCovarianceStorage);
  for (std::int64_t k = 0; k < p; ++k)
    for (std::int64_t j = 0; j <= k; ++j) result.set(j, k, usable.covariance(covariance[j + k * p], j, k));
  return SSStatusOk;
}

}  // namespace
}  // namespace stats

using namespace stats;

std::int32_t _ebodSSRobustCovariance(SSTask* task, std::uint64_t, std::uint64_t methods,
                                     const zyn_threading* services) {
  return robustCovariance<double>(task, methods, services);
}
std::int32_t _ebosSSRobustCovariance(SSTask* task, std::uint64_t, std::uint64_t methods,
                                     const zyn_threading* services) {
  return robustCovariance<float>(task, methods, services);
}
