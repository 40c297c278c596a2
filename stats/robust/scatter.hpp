// Mean and products of a part of the observations, those with a weight.
#pragma once
#include "stats/basic/mean.hpp"

namespace stats {

// The first observation with a weight, or the last of all
template <class T>
std::int64_t firstWeighted(const T* weights, std::int64_t n) {
  std::int64_t i = 0;
  while (weights && i < n - 1 && weights[i] == 0) ++i;
  return i;
}

// Whether a variable has the same value in all observations with a weight
template <class T>
bool isConstant(const Observations<const T>& x, std::int64_t j, const T* weights) {
  const std::int64_t first = firstWeighted(weights, x.n);
  for (std::int64_t i = first + 1; i < x.n; ++i)
    if (x(j, i) != x(j, first) && (!weights || weights[i] != 0)) return false;
  return true;
}

// estimateMean, but that equal values have no products at all: rounding may leave them some, by which all
// other values would be far out.
template <class T>
std::int32_t estimateScatter(const Observations<const T>& x, const T* weights, const zyn_threading* services,
                             T* mean, T* products, T* weightSums) {
  const std::int32_t status = estimateMean(x, weights, services, mean, products, weightSums);
  for (std::int64_t j = 0; !status && j < x.p; ++j)
    if (isConstant(x, j, weights))
      for (std::int64_t k = 0; k < x.p; ++k) products[j + k * x.p] = products[k + j * x.p] = 0;
  return status;
}

}  // namespace stats
