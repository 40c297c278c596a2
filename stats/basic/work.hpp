// The observations of one call, shared out among threads.
#pragma once
#include <cmath>

#include "common/threading.hpp"
#include "stats/basic/one_by_one.hpp"
#include "stats/basic/one_pass.hpp"
#include "stats/basic/powers.hpp"

namespace stats {

template <class T>
using Fold = void(const Observations<const T>& x, const T* weights, std::int64_t first, std::int64_t end,
                  const Running<T>& running, T* scratch);

// The cheapest fold that keeps all that is wanted.
template <class T, bool products>
Fold<T>* chooseFold(const BasicRequest& r) {
  using namespace moment;
  switch (r.method) {
    case BasicMethod::onePass:
      return r.wants(raw3) || r.wants(raw4) || r.wants(central3) || r.wants(central4)
                 ? foldOnePass<4, 4, products, T>
             : r.wants(raw2)     ? foldOnePass<2, 2, products, T>
             : r.wants(central2) ? foldOnePass<1, 2, products, T>
                                 : foldOnePass<1, 0, products, T>;
    case BasicMethod::givenMean:
      return r.wants(raw2) || r.wants(raw3) || r.wants(raw4) ? foldPowers<4, 4, products, T>
             : r.wants(central4)                             ? foldPowers<0, 4, products, T>
             : r.wants(central3)                             ? foldPowers<0, 3, products, T>
                                                             : foldPowers<0, 2, products, T>;
    default:
      return r.wants(raw4)   ? foldPowers<4, 0, products, T>
             : r.wants(raw3) ? foldPowers<3, 0, products, T>
             : r.wants(raw2) ? foldPowers<2, 0, products, T>
                             : foldPowers<1, 0, products, T>;
  }
}

template <class T>
class Work {
 public:
  // Sums that continue those of an earlier call already have as many terms as `countBefore` says.
  Work(const Observations<const T>& x, const T* weights, const BasicRequest& request, std::int64_t available,
       double countBefore = 0)
      : x_(x),
        weights_(weights),
        matrix_(request.wantsMatrix()),
        givenMean_(request.method == BasicMethod::givenMean),
        fold_(matrix_ ? chooseFold<T, true>(request) : chooseFold<T, false>(request)),
        oneByOne_(request) {
    const std::int64_t effort = x_.n * x_.p * (matrix_ ? x_.p : 1);
    threads_ = std::max<std::int64_t>(1, std::min({available, effort >> 13, x_.n >> 4}));
    const std::int64_t longest = x_.n / threads_ + x_.n % threads_;
    few_ = oneByOne_.suits(x_, weights_, longest, matrix_);
    piece_ = few_ ? oneByOne_.longestPiece(x_.p) : longestPiece<T>;
    pieces_ = countBefore + longest > piece_ || (few_ && countBefore != 0);  // a NaN with huge or tiny weights
    strips_ = matrix_ && threads_ > 1 && longest < x_.p && !pieces_;
  }

  // A state for each thread, and as many again for the pieces.
  States<T> states() const {
    const std::int64_t count = pieces_ ? 2 * threads_ : threads_;
    return {count, x_.p, !matrix_ ? 0 : strips_ ? 1 : count, std::max(matrix_ ? Deviations<T>::scratch(x_.p) : 0,
                                                                         few_ ? oneByOne_.scratch(x_, weights_, std::min(x_.n, piece_)) : 0)};
  }

  // The first state already holds what was known before, and holds everything afterwards.
  void run(const zyn_threading* services, const States<T>& states) const {
    if (strips_) states.spreadFirst();
    runPerThread(services, threads_, [&](std::int64_t t) {
      const std::int64_t share = x_.n / threads_, first = t * share,
                         end = t == threads_ - 1 ? x_.n : first + share;
      Running<T> state = states[t];
      if (strips_) {
        state.left = stripStart(t);
        state.right = stripStart(t + 1);
        fold_(x_, weights_, 0, x_.n, state, states.scratch(t));
      } else if (pieces_) {
        takePieces(first, end, state, states[threads_ + t], states.scratch(t));
      } else {
        take(first, end, state, states.scratch(t));
      }
    });
    for (std::int64_t t = 1; t < threads_ && !strips_; ++t) merge(states[0], states[t], givenMean_);
  }

  // Copies the observation that has all the weight there has been so far, if there is one.
  void copyOnly(T weight, double* observation) const {
    const std::int64_t i = weights_ ? std::max_element(weights_, weights_ + x_.n) - weights_ : 0;
    if ((weights_ ? weights_[i] : 1) != weight) return;
    for (std::int64_t j = 0; j < x_.p; ++j) observation[j] = x_(j, i);
  }

 private:
  const Observations<const T> x_;
  const T* const weights_;
  bool matrix_, givenMean_;
  Fold<T>* fold_;
  OneByOne<T> oneByOne_;
  bool few_;  // variables, taken one by one, which needs a new state each time
  std::int64_t threads_, piece_;
  bool pieces_;  // more than one piece in a state
  // With more variables than observations the matrices are larger than the data. Then the threads share one:
  // all of them go through all observations, and each adds to the products of its own columns.
  bool strips_;

  // Strips of about equal areas above the diagonal
  std::int64_t stripStart(std::int64_t t) const {
    const double column = x_.p * std::sqrt(static_cast<double>(t) / threads_);
    return t == threads_ ? Running<T>::room(x_.p) : Running<T>::room(static_cast<std::int64_t>(column));
  }

  void take(std::int64_t first, std::int64_t end, const Running<T>& state, T* scratch) const {
    if (!few_ || !oneByOne_.fold(x_, weights_, first, end, state, scratch))
      fold_(x_, weights_, first, end, state, scratch);
  }

  void takePieces(std::int64_t first, std::int64_t end, const Running<T>& state, const Running<T>& piece,
                  T* scratch) const {
    for (std::int64_t next; first < end; first = next) {
      next = std::min(first + piece_, end);
      piece.clear(givenMean_);
      take(first, next, piece, scratch);
      merge(state, piece, givenMean_);
    }
  }
};

}  // namespace stats
