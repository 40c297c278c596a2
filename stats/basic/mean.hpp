// Means and products of weighted observations, for estimators that need them on the way.
#pragma once
#include "stats/basic/request.hpp"

namespace stats {

// Of p means and, unless null, a full matrix with the sums of the weighted products of deviations from them.
// Without weights all are 1. `weightSums` gets their sum W and that of their squares, W2: the covariance is
// the products over W - W2/W. 0 or SSStatusNoMemory.
template <class T>
std::int32_t estimateMean(const Observations<const T>& x, const T* weights, const zyn_threading* services,
                          T* mean, T* products = nullptr, T* weightSums = nullptr);

}  // namespace stats
