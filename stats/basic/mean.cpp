/*
 * Folds the weighted observations into running states, then copies the means, and on request the
 * product sums and weight sums, from the first state to the caller's arrays.
 */
#include "stats/basic/mean.hpp"

#include "stats/basic/work.hpp"

namespace stats {

template <class T>
std::int32_t estimateMean(const Observations<const T>& x, const T* weights, const zyn_threading* services,
                          T* mean, T* products, T* weightSums) {
  const std::uint64_t wanted = products ? SSEstimateMean | SSEstimateCovariance : SSEstimateMean;
  const Work<T> work(x, weights, {SSMethodRawMoments, wanted, x.p, x.n}, threadCount(services));
  const States<T> states = work.states();
  // Nothing has been written to the results yet.
  if (!states) return SSStatusNoMemory;
  work.run(services, states);
  const Running<T> all = states[0];
  std::copy_n(all.moments[moment::mean], x.p, mean);
  // Only j <= k is read and then mirrored, from columns all.size apart into columns p apart: with
  // p = 3, j = 0 and k = 2 fill elements 6 and 2.
  for (std::int64_t k = 0; products && k < x.p; ++k)
    for (std::int64_t j = 0; j <= k; ++j)
      products[j + k * x.p] = products[k + j * x.p] = all.products[j + k * all.size];
  if (weightSums) std::copy_n(all.weights, 2, weightSums);
  return SSStatusOk;
}

// The body is visible only here, so callers elsewhere can link to just these two types.
template std::int32_t estimateMean(const Observations<const double>&, const double*, const zyn_threading*,
                                   double*, double*, double*);
template std::int32_t estimateMean(const Observations<const float>&, const float*, const zyn_threading*,
                                   float*, float*, float*);

}  // namespace stats
