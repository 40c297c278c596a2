// The estimates of a batch of observations by themselves, to be merged with those of others.
//
// Sums of powers of the deviations d from some point give everything. About zero they are the raw moments,
// about given means the central sums. For central sums of the one-pass method the batch is read a second time
// while it is in the cache: the point is the mean that the first reading gave, and the sum of d tells by how
// much that was rounded. Products of deviations are taken about the mean too. With given means m they are the
// sum of w x x' less W m m', whether m is the mean or not.
#pragma once
#include <bit>
#include <cmath>

#include "stats/basic/few_products.hpp"
#include "stats/basic/one_pass.hpp"
#include "stats/basic/power_sums.hpp"
#include "stats/basic/powers.hpp"

namespace stats {

template <class T>
class Batch {
 public:
  Batch(const Observations<const T>& x, const T* weights, const BasicRequest& request)
      : x_(x),
        weights_(weights),
        method_(request.method),
        matrix_(request.wantsMatrix()),
        together_(x.variableStep == 1 ? x.p : 1),
        follow_(matrix_ ? chooseFold<T, true>(request) : chooseFold<T, false>(request)) {
    // Bits 0 to 3 for the raw moments, the mean first, and 4 to 6 for the central ones, as moments or as sums
    const auto wanted = static_cast<unsigned>(request.wanted | request.wanted / SSEstimateRawSum1) & 0x7F;
    raw_ = std::max(1, static_cast<int>(std::bit_width(wanted & 0xF)));
    if (wanted >> 4 && method_ != SSMethodRawMoments) central_ = std::bit_width(wanted >> 4) + 1;
    if (matrix_ && x.p == 1) central_ = std::max(central_, 2);
  }

  // Fewer observations have few sums, each in their order, or the recurrence of one pass.
  static bool isMany(std::int64_t n) { return n >= 200; }
  // Of n observations as many as stay in the cache while they are read twice, but not so few that merging
  // their matrices takes long.
  std::int64_t piece(std::int64_t n) const {
    constexpr std::int64_t least = 512;
    if (n <= least) return n;
    const std::int64_t most = std::clamp<std::int64_t>(32768 / (matrix_ ? x_.p : together_), least, 8192);
    return std::min(n, matrix_ ? std::max(most, 16 * x_.p) : most);
  }
  std::int64_t scratch(std::int64_t n) const {
    const bool many = isMany(n);
    return std::max({many ? PowerSums<T>::scratch(together_, n, weights_) : 0,
                     matrix_ ? Deviations<T>::scratch(x_.p) : 0,
                     matrix_ && many && FewProducts<T>::serves(x_) ? FewProducts<T>::scratch(x_.p) : 0});
  }

  // Takes observations into a state that has none yet, but for the recurrence, which goes on with any. That
  // serves few observations, whose digits it keeps, and those whose sums overflow.
  void fold(std::int64_t first, std::int64_t end, const Running<T>& running, T* scratch) const {
    // Subnormal weights are none, either: nothing could be divided by them.
    while (weights_ && first < end && std::fabs(weights_[first]) < std::numeric_limits<T>::min()) ++first;
    if (first == end) return;
    const bool many = isMany(end - first), onePass = method_ == SSMethodOnePass;
    if (onePass && !many) return follow_(x_, weights_, first, end, running, scratch);
    sumWeights(first, end, many, running, scratch);
    many && !readsSideBySide() ? foldMany(first, end, running, scratch) : foldFew(first, end, running);
    for (std::int64_t j = 0; onePass && j < x_.p; ++j)
      if (!std::isfinite(running.moments[raw_ - 1][j])) {
        running.clear(false, false);
        return follow_(x_, weights_, first, end, running, scratch);
      }
    if (matrix_) foldProducts(first, end, many, running, scratch);
  }

 private:
  const Observations<const T> x_;
  const T* const weights_;
  const std::uint64_t method_;
  const bool matrix_;
  const std::int64_t together_;  // variables that are read together
  decltype(&foldOnePass<1, 0, false, T>) follow_;
  int raw_, central_ = 0;  // the highest orders wanted

  // So many long variables of doubles arrive sooner from memory than one after another.
  bool readsSideBySide() const {
    return sizeof(T) == sizeof(double) && x_.variableStep > 1 && x_.p >= 8 && x_.p <= 12 && raw_ <= 2 &&
           !central_ && method_ != SSMethodGivenMean && x_.n * x_.p > 7 << 20;
  }

  void sumWeights(std::int64_t first, std::int64_t end, bool many, const Running<T>& running,
                  T* scratch) const {
    if (!weights_) {
      running.weight() = running.squares() = T(end - first);
    } else if (many) {
      const PowerSums<T> sums(1, end - first, nullptr, scratch);
      sums.take(2, weights_ + first, nullptr);
      running.weight() = sums.sum(1, 0);
      running.squares() = sums.sum(2, 0);
    } else {
      T weight = 0, squares = 0;
      for (; first < end; ++first) weight += weights_[first], squares += weights_[first] * weights_[first];
      running.weight() = weight;
      running.squares() = squares;
    }
  }

  void foldFew(std::int64_t first, std::int64_t end, const Running<T>& running) const {
    const auto with = [&](auto fold) { fold(x_, weights_, first, end, running); };
    if (method_ != SSMethodGivenMean)
      with(raw_ == 4   ? foldPowers<4, 0, T>
           : raw_ == 3 ? foldPowers<3, 0, T>
           : raw_ == 2 ? foldPowers<2, 0, T>
                       : foldPowers<1, 0, T>);
    else if (raw_ > 1 || central_)
      with(raw_ > 1        ? foldPowers<4, 4, T>
           : central_ == 4 ? foldPowers<0, 4, T>
           : central_ == 3 ? foldPowers<0, 3, T>
                           : foldPowers<0, 2, T>);
  }

  // Inlined, this and foldProducts would give `fold` a larger frame, for which short calls pay.
  [[gnu::noinline]] void foldMany(std::int64_t first, std::int64_t end, const Running<T>& running,
                                  T* scratch) const {
    const T weight = running.weight();
    const bool given = method_ == SSMethodGivenMean;
    const PowerSums<T> sums(together_, end - first, weights_ ? weights_ + first : nullptr, scratch,
                            raw_ > given && central_);
    for (std::int64_t left = 0; left < x_.p; left += together_) {
      const T* const values = &x_(left, first);
      const auto moment = [&](int kind, std::int64_t j) -> T& { return running.moments[kind][left + j]; };
      if (raw_ > given) {
        sums.take(raw_, values, nullptr);
        for (int order = 1 + given; order <= raw_; ++order)
          for (std::int64_t j = 0; j < together_; ++j) moment(order - 1, j) = sums.sum(order, j) / weight;
      }
      if (!central_) continue;
      sums.take(central_, values, &moment(moment::mean, 0));
      for (std::int64_t j = 0; j < together_; ++j) {
        T s[5] = {};
        for (int order = 1; order <= central_; ++order) s[order] = sums.sum(order, j);
        if (!given) {
          const T d = s[1] / weight;
          if (std::isfinite(moment(moment::mean, j))) moment(moment::mean, j) += d;
          s[4] -= d * (4 * s[3] - d * (6 * s[2] - 3 * d * s[1]));
          s[3] -= d * (3 * s[2] - 2 * d * s[1]);
          s[2] -= d * s[1];
          if (s[2] * weight < 0) s[2] = 0;  // what rounding leaves of values that are all the same
        }
        for (int order = 2; order <= central_; ++order) moment(order + 2, j) = s[order];
      }
    }
  }

  [[gnu::noinline]] void foldProducts(std::int64_t first, std::int64_t end, bool many,
                                      const Running<T>& running, T* scratch) const {
    T *const mean = running.moments[moment::mean], *const zeros = running.spare;
    const bool given = method_ == SSMethodGivenMean;
    if (given) std::fill_n(zeros, running.size, T(0));
    for (std::int64_t j = 0; !given && j < x_.p; ++j) settle(j, first, end, mean[j]);
    const T* const points = given ? zeros : mean;
    const bool centres = many && !given && x_.p > 1;
    for (std::int64_t j = running.left; centres && j < std::min(running.right, x_.p); ++j)
      running.spare[j] = running.products[j + j * running.size];
    if (x_.p == 1 && many && !given)
      running.products[0] += running.moments[moment::central2][0];
    else if (many && FewProducts<T>::serves(x_))
      FewProducts<T>(x_, weights_, points, scratch).addTo(running, first, end);
    else
      Deviations<T>(running, x_.p, scratch, weights_).addProducts(x_, weights_, points, first, end);
    if (centres) centre(first, end, running, scratch);
    for (std::int64_t k = running.left; given && k < std::min(running.right, x_.p); ++k) {
      const T scaled = running.weight() * mean[k];
      for (std::int64_t j = 0; j <= k; ++j) running.products[j + k * running.size] -= scaled * mean[j];
    }
  }
  // A sum of many numbers far from zero is rounded so often that the mean may miss more than a spread. Such
  // means are mended, and the products brought to them.
  void centre(std::int64_t first, std::int64_t end, const Running<T>& running, T* scratch) const {
    constexpr T near = sizeof(T) == sizeof(float) ? 0x1p-15 : 0x1p-35;
    const T weight = running.weight();
    T* const mean = running.moments[moment::mean];
    const T* const before = running.spare;  // the diagonal of the products without these observations
    T* const missing = running.spare;       // takes its place: what each mean misses
    bool any = false;
    for (std::int64_t j = 0; j < x_.p; ++j) {
      const bool here = j >= running.left && j < running.right;
      const T square = here ? running.products[j + j * running.size] - before[j] : 0;
      const bool far = square > 0 && near * weight * mean[j] * mean[j] > square;
      any |= far;
      missing[j] = far || !here;  // not 0 where it is yet to be found: other threads' means count here, too
    }
    if (!any) return;
    const PowerSums<T> sums(together_, end - first, weights_ ? weights_ + first : nullptr, scratch);
    for (std::int64_t left = 0; left < x_.p; left += together_) {
      if (together_ == 1 && missing[left] == 0) continue;
      sums.take(1, &x_(left, first), mean + left);
      for (std::int64_t j = left; j < left + together_; ++j) {
        if (missing[j] != 0) missing[j] = sums.sum(1, j - left) / weight;
        mean[j] += missing[j];
      }
    }
    for (std::int64_t k = running.left; k < std::min(running.right, x_.p); ++k)
      for (std::int64_t j = 0; j <= k; ++j)
        running.products[j + k * running.size] -= weight * missing[j] * missing[k];
  }
  // Where all values are the same, that is their mean, and nothing deviates from it.
  void settle(std::int64_t j, std::int64_t first, std::int64_t end, T& mean) const {
    const T value = x_(j, first);
    if (std::fabs(mean - value) > (end - first) * std::numeric_limits<T>::epsilon() * std::fabs(value))
      return;
    while (first < end && x_(j, first) == value) ++first;
    if (first == end) mean = value;
  }
};

}  // namespace stats
