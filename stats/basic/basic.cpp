// Moments, sums and matrices of the observations.
//
// Each thread takes its share of the observations into a state of its own, the first one starting from the
// results of earlier calls; the states are merged and the estimates computed from what is left. The caller's
// arrays are written last of all, when nothing can fail any more.
#include <cmath>

#include "common/threading.hpp"
#include "stats/basic/one_pass.hpp"
#include "stats/basic/powers.hpp"
#include "stats/basic/results.hpp"

namespace {

template <class T>
using Fold = void(const Observations<const T>& x, const T* weights, std::int64_t p, std::int64_t first,
                  std::int64_t end, const Running<T>& running, T* scratch);

// The cheapest fold that keeps all that is wanted.
template <class T, bool products>
Fold<T>* chooseFold(const BasicRequest& r) {
  switch (r.method) {
    case BasicMethod::onePass:
      return r.wants(2) || r.wants(3) || r.wants(5) || r.wants(6) ? foldOnePass<4, 4, products, T>
             : r.wants(1)                                         ? foldOnePass<2, 2, products, T>
             : r.wants(4)                                         ? foldOnePass<1, 2, products, T>
                                                                  : foldOnePass<1, 0, products, T>;
    case BasicMethod::givenMean:
      return r.wants(1) || r.wants(2) || r.wants(3) ? foldPowers<4, 4, products, T>
             : r.wants(6)                           ? foldPowers<0, 4, products, T>
             : r.wants(5)                           ? foldPowers<0, 3, products, T>
                                                    : foldPowers<0, 2, products, T>;
    default:
      return r.wants(3)   ? foldPowers<4, 0, products, T>
             : r.wants(2) ? foldPowers<3, 0, products, T>
             : r.wants(1) ? foldPowers<2, 0, products, T>
                          : foldPowers<1, 0, products, T>;
  }
}

// The observations of one call, and how they are shared out.
template <class T>
class Work {
 public:
  Work(const SSTask& task, const BasicRequest& request, std::int64_t available, double countBefore)
      : p_(request.p),
        n_(request.n),
        x_(task.values<const T>(SSParamObservations), p_, n_, request.rows),
        weights_(task.values<const T>(SSParamWeights)),
        matrix_(request.wantsMatrix()),
        givenMean_(request.method == BasicMethod::givenMean),
        fold_(matrix_ ? chooseFold<T, true>(request) : chooseFold<T, false>(request)) {
    const std::int64_t effort = n_ * p_ * (matrix_ ? p_ : 1);
    threads_ = std::max<std::int64_t>(1, std::min({available, effort >> 13, n_ >> 4}));
    const std::int64_t longest = n_ / threads_ + n_ % threads_;
    pieces_ = sizeof(T) == sizeof(float) && (longest > 1 << 20 || countBefore + longest > 1 << 24);
    strips_ = matrix_ && threads_ > 1 && longest < p_ && !pieces_;
  }

  // A state for each thread, and as many again for the pieces.
  States<T> states() const {
    const std::int64_t count = pieces_ ? 2 * threads_ : threads_;
    return {count, p_, !matrix_ ? 0 : strips_ ? 1 : count, matrix_ ? Deviations<T>::scratch(p_) : 0};
  }

  // The first state already holds what was known before, and holds everything afterwards.
  void run(const zyn_threading* services, const States<T>& states) const {
    if (strips_) states.spreadFirst();
    runPerThread(services, threads_, [&](std::int64_t t) {
      const std::int64_t share = n_ / threads_, first = t * share,
                         end = t == threads_ - 1 ? n_ : first + share;
      Running<T> state = states[t];
      if (strips_) {
        state.left = stripStart(t);
        state.right = stripStart(t + 1);
        fold_(x_, weights_, p_, 0, n_, state, states.scratch(t));
      } else if (pieces_) {
        takePieces(first, end, state, states[threads_ + t], states.scratch(t));
      } else {
        fold_(x_, weights_, p_, first, end, state, states.scratch(t));
      }
    });
    for (std::int64_t t = 1; t < threads_ && !strips_; ++t) merge(states[0], states[t], givenMean_);
  }

  // Copies the observation that has all the weight there has been so far, if there is one.
  void copyOnly(T weight, double* observation) const {
    const std::int64_t i = weights_ ? std::max_element(weights_, weights_ + n_) - weights_ : 0;
    if ((weights_ ? weights_[i] : 1) != weight) return;
    for (std::int64_t j = 0; j < p_; ++j) observation[j] = x_(j, i);
  }

 private:
  std::int64_t p_, n_;
  Observations<const T> x_;
  const T* weights_;
  bool matrix_, givenMean_;
  Fold<T>* fold_;
  std::int64_t threads_;
  // The sums of floats stop growing after 2^24 terms, and lose digits long before. Many observations are
  // therefore taken into a fresh state, a piece at a time.
  bool pieces_;
  // With more variables than observations the matrices are larger than the data. Then the threads share one:
  // all of them go through all observations, and each adds to the products of its own columns.
  bool strips_;

  // Strips of about equal areas above the diagonal
  std::int64_t stripStart(std::int64_t t) const {
    const double column = p_ * std::sqrt(static_cast<double>(t) / threads_);
    return t == threads_ ? Running<T>::room(p_) : Running<T>::room(static_cast<std::int64_t>(column));
  }

  void takePieces(std::int64_t first, std::int64_t end, const Running<T>& state, const Running<T>& piece,
                  T* scratch) const {
    constexpr std::int64_t length = 4096;
    for (; first < end; first += length) {
      piece.clear(givenMean_);
      fold_(x_, weights_, p_, first, std::min(first + length, end), piece, scratch);
      merge(state, piece, givenMean_);
    }
  }
};

// Products of an earlier call are centred about the means that were given then. About these a single
// observation has sums that are not zero, but its variance is infinite and does not tell them: then they
// follow from the observation, which stands behind the means.
template <class T>
void recentre(const BasicRequest& request, const Running<T>& running, const double* before, const T* now) {
  const std::int64_t p = request.p;
  const bool single = running.weight() * running.weight() == running.squares();
  if (single && !(request.wanted & sumBit(4)))
    for (std::int64_t j = 0; j < p; ++j) {
      const T d = before[p + j] - before[j];
      running.moments[4][j] = running.weight() * d * d;
    }
  if (single && !(request.wanted & SSEstimateCrossProduct)) before += p;
  if (!running.products || std::equal(now, now + p, before)) return;
  std::copy_n(before, p, running.moments[0]);
  addSquareOfMean(running, running.weight());
  std::copy_n(now, p, running.moments[0]);
  addSquareOfMean(running, -running.weight());
}

template <class T>
std::int32_t fromObservations(SSTask& task, BasicRequest& request, const zyn_threading* services) {
  T* const weightSums = task.values<T>(SSParamWeightSums);
  const bool continues = weightSums && weightSums[0] > 0;
  if (request.method == BasicMethod::onePass && weightSums)
    if (const std::int32_t status = keepLowerCentralSums(task, request, continues)) return status;

  // As many observations of one weight would have these sums.
  const double countBefore = continues ? double(weightSums[0]) * weightSums[0] / weightSums[1] : 0;
  const Work<T> work(task, request, threadCount(services), countBefore);
  const States<T> states = work.states();
  const T* const given = request.method == BasicMethod::givenMean ? task.values<T>(SSParamMean) : nullptr;
  const bool givenBefore = given && task.givenMeanCount == request.p;
  if (given && !givenBefore) {
    task.givenMean = Buffer<double>(2 * request.p);
    task.givenMeanCount = 0;  // until there is something in it
  }
  if (!states || (given && !task.givenMean)) return SSStatusNoMemory;

  const Results<T> results(task, request);
  const Running<T> all = states[0];
  for (std::int64_t t = 0; given && t < states.count(); ++t)
    std::copy_n(given, request.p, states[t].moments[0]);
  if (continues) {
    all.weight() = weightSums[0];
    all.squares() = weightSums[1];
    results.load(all);
    if (givenBefore) recentre(request, all, task.givenMean.data(), given);
  }
  work.run(services, states);
  results.store(all);
  if (weightSums) std::copy_n(all.weights, 2, weightSums);
  if (given) {
    std::copy_n(given, request.p, task.givenMean.data());
    work.copyOnly(all.weight(), task.givenMean.data() + request.p);
    task.givenMeanCount = request.p;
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
  return request.method == BasicMethod::fromSums ? fromSums<T>(*task, request)
                                                 : fromObservations<T>(*task, request, services);
}

}  // namespace

std::int32_t _ebodSSBasic(SSTask* task, std::uint64_t estimates, std::uint64_t methods,
                          const zyn_threading* services) {
  return basic<double>(task, estimates, methods, services);
}
std::int32_t _ebosSSBasic(SSTask* task, std::uint64_t estimates, std::uint64_t methods,
                          const zyn_threading* services) {
  return basic<float>(task, estimates, methods, services);
}
