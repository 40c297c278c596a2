// Rejection: pairs (u, v) of uniform numbers become candidates, of which some are accepted.
//
// Where a density lies under a hat of several pieces, u chooses the piece. The pairs are sorted by it, each
// piece is then computed as a whole, and the accepted candidates are delivered in the order of their pairs.
#pragma once
#include "rng/distributions/frame.hpp"

namespace rng {

// Calls batch(m, pairs, r), m being an UpTo<mostPairs>, which delivers to r and answers how many, until there
// are n results. There are never more pairs than results are missing.
template <class Real, std::int32_t mostPairs, class Result, class Batch>
std::int32_t untilAccepted(StreamHeader* stream, std::int32_t n, Result* r, const Batch& batch) {
  if (__builtin_constant_p(n) && n == 1) {
    Real pair[2];
    for (std::int32_t misses = 0; misses < 10000; ++misses) {
      const std::int32_t status = draw(stream, 2, pair);
      if (status < 0 || batch(UpTo<1>(1), pair, r) > 0) return status;
    }
    return RngStatusBadArgument;
  }
  return inRoom<mostPairs>(n, [=, &batch](auto m) mutable -> std::int32_t {
    Real pairs[2 * m.most];
    std::int32_t status = 0;
    for (std::int32_t misses = 0; n > 0;) {
      m = decltype(m)(n);
      status = draw(stream, 2 * m, pairs);
      if (status < 0) return status;
      const std::int32_t accepted = batch(m, pairs, r);
      misses = accepted == 0 ? misses + 1 : 0;
      if (misses == 10000) return RngStatusBadArgument;  // parameters that are no numbers, or the like
      n -= accepted;
      r += accepted;
    }
    return status;
  });
}

template <class Real, std::int32_t pieces, std::int32_t mostPairs>
class Hat {
 public:
  struct Piece {
    static constexpr std::int32_t most = mostPairs;
    std::int32_t n = 0;
    Real u[mostPairs], v[mostPairs];
    Real x[mostPairs];  // the candidates; those that are rejected become negative
  };
  Piece piece[pieces];

  // `bounds` are the last u of all pieces but the last.
  void sort(std::int32_t m, const Real* pairs, const Real (&bounds)[pieces - 1], Real scale = 1) {
    for (Piece& p : piece) p.n = 0;
    for (std::int32_t k = 0; k < m; ++k) {
      const Real u = pairs[2 * k] * scale;
      std::int32_t chosen = 0;
      for (const Real bound : bounds) chosen += u > bound;
      chosen_[k] = chosen;
      Piece& p = piece[chosen];
      p.u[p.n] = u;
      p.v[p.n++] = pairs[2 * k + 1];
    }
  }

  // How many of m pairs a piece has that isn't empty. Of a single pair the compiler then knows the number,
  // and makes no loops.
  [[gnu::always_inline]] static std::int32_t count(const Piece& piece, std::int32_t m) {
    return m == 1 ? 1 : piece.n;
  }

  // Writes the accepted candidates from `least` on, in the order of their pairs, and answers how many.
  template <class Result>
  std::int32_t deliver(std::int32_t m, Result* r, Real least = 0) const {
    const Real* next[pieces];
    for (std::int32_t p = 0; p < pieces; ++p) next[p] = piece[p].x;
    std::int32_t delivered = 0;
    for (std::int32_t k = 0; k < m; ++k) {
      const Real x = *next[chosen_[k]]++;
      r[delivered] = static_cast<Result>(x);
      delivered += x >= least;
    }
    return delivered;
  }

 private:
  std::uint8_t chosen_[mostPairs];
};

// The probabilities of the values up to `reach` from the mode, as ratios to the mode's own. `known` is how
// far they are listed: `reach`, or 0 for calls that are too short to pay for them.
template <class Real, std::int32_t reach>
class NearMode {
 public:
  NearMode(Real mode, const Real (&below)[reach], const Real (&above)[reach], std::int32_t known = reach)
      : mode_(mode), known_(Real(known)) {
    ratio_[reach] = 1;
    for (std::int32_t k = 0; k < known; ++k) {
      ratio_[reach + 1 + k] = above[k];
      ratio_[reach - 1 - k] = below[k];
    }
  }

  // Rejects candidates whose v lies above the ratio. Those from `least` on whose ratio is not known go into
  // the list `far`, and the answer is how many they are. If the piece `hasBounds`, its u are lower bounds of
  // the ratios: v up to there are accepted at once.
  template <bool hasBounds = false>
  std::int32_t test(auto& piece, Real least, std::int32_t* far) const {
    std::int32_t count = 0;
    for (std::int32_t k = 0; k < piece.n; ++k) {
      const Real x = piece.x[k], v = piece.v[k], distance = x - mode_;
      const bool isNear = std::abs(distance) <= known_, isSure = hasBounds && v <= piece.u[k];
      const Real ratio = ratio_[isNear ? reach + static_cast<std::int32_t>(distance) : reach];
      far[count] = k;
      count += !isSure & !isNear & (x >= least);
      piece.x[k] = !isSure & isNear & (v > ratio) ? -1 : x;
    }
    return count;
  }

 private:
  Real mode_, known_, ratio_[2 * reach + 1];
};

}  // namespace rng
