// The observations of one call, shared out among threads.
#pragma once
#include <cmath>

#include "common/threading.hpp"
#include "stats/basic/batch.hpp"

namespace stats {

template <class T>
class Work {
 public:
  // Sums that continue those of an earlier call already have as many terms as `countBefore` says.
  Work(const Observations<const T>& x, const T* weights, const BasicRequest& request, std::int64_t available,
       double countBefore = 0)
      : x_(x),
        weights_(weights),
        matrix_(request.wantsMatrix()),
        givenMean_(request.method == SSMethodGivenMean),
        batch_(x, weights, request) {
    const std::int64_t effort = x_.n * x_.p * (matrix_ ? x_.p : 1);
    threads_ = std::max<std::int64_t>(1, std::min({available, effort >> 13, x_.n >> 4}));
    share_ = threads_ > 1 ? x_.n / threads_ : x_.n;  // a division takes as long as some observations
    const std::int64_t longest = x_.n - (threads_ - 1) * share_;
    strips_ = matrix_ && threads_ > 1 && longest < x_.p;
    const std::int64_t reads = strips_ ? x_.n : longest;  // each thread
    const bool follows = request.method == SSMethodOnePass && !batch_.isMany(reads);
    piece_ = batch_.piece(reads);
    begun_ = countBefore > 0;
    pieces_ = reads > piece_ || (follows ? countBefore + reads > longestPiece<T> : begun_);
  }

  // A state for each thread, and as many again for the pieces.
  States<T> states() const {
    const std::int64_t matrices = !matrix_ ? 0 : strips_ ? 1 : ownMatrices() ? 2 * threads_ : threads_;
    return {pieces_ ? 2 * threads_ : threads_, x_.p, matrices, batch_.scratch(piece_)};
  }

  // The first state already holds what was known before, and holds everything afterwards.
  void run(const zyn_threading* services, const States<T>& states) const {
    if (strips_) states.spreadFirst();
    runPerThread(services, threads_, [&](std::int64_t t) {
      const std::int64_t first = strips_ ? 0 : t * share_,
                         end = strips_ || t == threads_ - 1 ? x_.n : first + share_;
      Running<T> state = states[t];
      if (strips_) {
        state.left = stripStart(t);
        state.right = stripStart(t + 1);
      }
      if (pieces_)
        takePieces(first, end, state, states[threads_ + t], states.scratch(t));
      else
        batch_.fold(first, end, state, states.scratch(t));
    });
    const Running<T> all = states[0];
    for (std::int64_t t = 1; t < threads_ && !strips_; ++t) merge(all, states[t], givenMean_);
    if (!begun_ && weights_ && !std::isnormal(all.squares()))
      for (std::int64_t i = 0; i < x_.n; ++i) all.weights[2] += weights_[i] / all.weight() * weights_[i];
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
  Batch<T> batch_;
  std::int64_t threads_, share_, piece_;
  bool begun_;   // by an earlier call
  bool pieces_;  // each in a state of its own, which joins the others
  // With more variables than observations the matrices are larger than the data. Then the threads share one:
  // all of them go through all observations, and each adds to the products of its own columns.
  bool strips_;

  // Products of floats lose digits where more and more of them are added to one sum.
  bool ownMatrices() const { return pieces_ && sizeof(T) == sizeof(float) && !strips_; }

  // Strips of about equal areas above the diagonal
  std::int64_t stripStart(std::int64_t t) const {
    const double column = x_.p * std::sqrt(static_cast<double>(t) / threads_);
    return t == threads_ ? Running<T>::room(x_.p) : Running<T>::room(static_cast<std::int64_t>(column));
  }

  void takePieces(std::int64_t first, std::int64_t end, const Running<T>& state, Running<T> piece,
                  T* scratch) const {
    piece.left = state.left;
    piece.right = state.right;
    if (!ownMatrices()) piece.products = state.products;
    for (std::int64_t next; first < end; first = next) {
      next = std::min(first + piece_, end);
      piece.clear(givenMean_, ownMatrices());
      batch_.fold(first, next, piece, scratch);
      merge(state, piece, givenMean_);
    }
  }
};

}  // namespace stats
