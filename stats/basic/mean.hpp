// Mean and covariance of weighted observations, for estimators that need them on the way.
#pragma once
#include "stats/basic/request.hpp"

namespace stats {

// What the Basic entry would write: p means, and unless null the covariance, as a full matrix, and the sums
// of the weights and of their squares. Without weights all are 1. 0 or SSStatusNoMemory.
template <class T>
std::int32_t estimateMean(const Observations<const T>& x, const T* weights, BasicMethod method,
                          const zyn_threading* services, T* mean, T* covariance = nullptr,
                          T* weightSums = nullptr);

}  // namespace stats
