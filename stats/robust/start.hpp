// A first robust mean and covariance: of the observations that are not far out in any direction.
#pragma once
#include "stats/robust/distances.hpp"
#include "stats/robust/scatter.hpp"

namespace stats {

// The mean, and the full covariance over the sum of the weights. A variable of which most values are the same
// has none.
template <class T>
std::int32_t startRobustly(const Observations<const T>& x, const zyn_threading* services, T* mean,
                           T* covariance);

// The weighted mean, and `factor` times the sum of the weighted products of deviations from it.
// SSStatusTooManyOutliers when there are no two observations with a weight.
template <class T>
std::int32_t estimateRobustly(const Observations<const T>& x, const T* weights, T factor,
                              const zyn_threading* services, T* mean, T* covariance) {
  T sums[2];
  if (const std::int32_t status = estimateScatter(x, weights, services, mean, covariance, sums))
    return status;
  if (!(sums[0] - sums[1] / sums[0] > 0)) return SSStatusTooManyOutliers;
  for (std::int64_t k = 0; k < x.p * x.p; ++k) covariance[k] *= factor;
  return SSStatusOk;
}

}  // namespace stats
