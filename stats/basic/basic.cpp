// Moments, sums and matrices of the observations.
//
// Each thread takes its share of the observations into a state of its own, the first one starting from the
// results of earlier calls; the states are merged and the estimates computed from what is left. The caller's
// arrays are written last of all, when nothing can fail any more.
#include "stats/basic/results.hpp"
#include "stats/basic/work.hpp"

namespace stats {
namespace {

// Goes on from an earlier call that had given means too. `before` holds those means and behind them, where
// only one observation has had a weight so far, that observation.
//
// Of a single observation x the caller's arrays tell neither the central sum nor the products: what they hold
// was divided by n - 1, which is 0. So they are computed once more.
//
// Products are the sum of w x x' less W m m'. They get back that of the means before, and lose that of the
// means now. Those of a single observation start from 0 and get its W x x'.
template <class T>
void recentre(const BasicRequest& request, const Running<T>& running, const double* before, const T* now) {
  const std::int64_t p = request.p;
  const bool single = running.single();
  if (single && !(request.wanted & SSEstimateCentralSum2))
    for (std::int64_t j = 0; j < p; ++j) {
      const T d = before[p + j] - before[j];
      running.moments[moment::central2][j] = running.weight() * d * d;
    }
  if (single && !(request.wanted & SSEstimateCrossProduct)) before += p;
  for (std::int64_t k = 0; running.products && k < p; ++k)
    for (std::int64_t j = 0; j <= k; ++j)
      running.products[j + k * running.size] +=
          running.weight() * (before[j] * before[k] - T(now[j]) * now[k]);
}

template <class T>
std::int32_t fromObservations(SSTask& task, BasicRequest& request, const zyn_threading* services) {
  T* const weightSums = task.values<T>(SSParamWeightSums);
  const bool continues = weightSums && weightSums[0] != 0;
  if (weightSums) keepOtherForms(task, request);
  if (request.method == SSMethodOnePass && weightSums)
    if (const std::int32_t status = keepLowerCentralSums(task, request, continues)) return status;

  // As many observations of one weight would have these sums; at least one, whatever the sums have become.
  const double countBefore =
      continues ? std::max(1.0, double(weightSums[0]) * weightSums[0] / weightSums[1]) : 0;
  const Work<T> work(observationsOf<T>(task), task.values<const T>(SSParamWeights), request,
                     threadCount(services), countBefore);
  const States<T> states = work.states();
  const T* const given = request.method == SSMethodGivenMean ? task.values<T>(SSParamMean) : nullptr;
  const bool givenBefore = given && task.shiftSize() == request.p;
  if (given && !givenBefore && (task.basicShift = Buffer<double>(1 + 2 * request.p)))
    std::fill_n(task.basicShift.data(), 1 + 2 * request.p, 0);  // nothing is in it yet
  if (!states || (given && !task.basicShift)) return SSStatusNoMemory;

  const Results<T> results(task, request);
  const Running<T> all = states[0];
  for (std::int64_t t = 0; given && t < states.count(); ++t)
    std::copy_n(given, request.p, states[t].moments[moment::mean]);
  if (continues) {
    all.weight() = weightSums[0];
    all.squares() = weightSums[1];
    results.load(all);
    if (givenBefore) recentre(request, all, task.basicShift.data() + 1, given);
  }
  work.run(services, states);
  results.store(all);
  if (weightSums) std::copy_n(all.weights, 2, weightSums);
  if (given) {
    double* const shift = task.basicShift.data();
    std::copy_n(given, request.p, shift + 1);
    if (all.single()) work.copyOnly(all.weight(), shift + 1 + request.p);
    shift[0] = request.p;
  }
  return SSStatusOk;
}

// The sums take the place of a running state, and the estimates follow from it.
template <class T>
std::int32_t fromSums(SSTask& task, BasicRequest& request) {
  const States<T> states(1, request.p, request.wantsMatrix() ? 1 : 0, 0);
  if (!states) return SSStatusNoMemory;
  const Running<T> all = states[0];
  const T count = static_cast<T>(request.n), *const weightSums = task.values<T>(SSParamWeightSums);
  all.weight() = weightSums ? weightSums[0] : count;
  all.squares() = weightSums ? weightSums[1] : count;
  const Results<T> results(task, request);
  results.load(all);
  for (int kind = 0; kind < kinds; ++kind) request.wanted &= ~sumBit(kind);
  request.wanted &= ~std::uint64_t{SSEstimateCrossProduct};
  results.store(all);
  return SSStatusOk;
}

template <class T>
std::int32_t basic(SSTask* task, std::uint64_t estimates, std::uint64_t methods,
                   const zyn_threading* services) {
  BasicRequest request;
  if (const std::int32_t status = readRequest(task, estimates, methods, request)) return status;
  return request.method == SSMethodFromSums ? fromSums<T>(*task, request)
                                            : fromObservations<T>(*task, request, services);
}

}  // namespace
}  // namespace stats

using namespace stats;

std::int32_t _ebodSSBasic(SSTask* task, std::uint64_t estimates, std::uint64_t methods,
                          const zyn_threading* services) {
  return basic<double>(task, estimates, methods, services);
}
std::int32_t _ebosSSBasic(SSTask* task, std::uint64_t estimates, std::uint64_t methods,
                          const zyn_threading* services) {
  return basic<float>(task, estimates, methods, services);
}
