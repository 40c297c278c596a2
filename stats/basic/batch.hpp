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

#include "stats/basic/about_means.hpp"
#include "stats/basic/power_sums.hpp"
#include "stats/basic/powers.hpp"

namespace stats {

template <class T>
class Batch {
 public:
  explicit Batch(const BasicRequest& request) : method_(request.method) {
    // Bits 0 to 3 for the raw moments, the mean first, and 4 to 6 for the central ones, as moments or as sums
    const auto wanted = static_cast<unsigned>(request.wanted | request.wanted / SSEstimateRawSum1) & 0x7F;
    raw_ = std::max(1, static_cast<int>(std::bit_width(wanted & 0xF)));
    if (wanted >> 4 && method_ != BasicMethod::rawMoments) central_ = std::bit_width(wanted >> 4) + 1;
    if (request.wantsMatrix() && request.p == 1) central_ = std::max(central_, 2);
  }

  // Whether n observations are enough for foldMany. Where each variable stands by itself and has its own
  // sums, floats must be twice as many.
  static bool isMany(const Observations<const T>& x, std::int64_t n) {
    return n >= (x.variableStep > 1 && x.p > 2 ? 1600 / std::int64_t{sizeof(T)} : 200);
  }
  // Of n observations as many as stay in the cache while they are read twice, but not so few that merging
  // their matrices takes long.
  static std::int64_t piece(const Observations<const T>& x, std::int64_t n, bool matrix) {
    constexpr std::int64_t least = 512;
    if (n <= least) return n;
    const std::int64_t most = std::clamp<std::int64_t>(32768 / (matrix ? x.p : together(x)), least, 8192);
    return std::min(n, matrix ? std::max(most, 16 * x.p) : most);
  }
  static std::int64_t scratch(const Observations<const T>& x, bool weighted, std::int64_t n, bool matrix) {
    const std::int64_t count = together(x);
    const std::int64_t moments =
        !isMany(x, n) ? 0
                      : std::max(PowerSums<T>::scratch(1), PowerSums<T>::scratch(count)) +
                            (weighted && PowerSums<T>::needsWeightOfValues(count) ? n * count + spill : 0);
    return std::max(moments, !matrix ? 0
                             : x.p <= FewProducts<T>::most
                                 ? std::max(FewProducts<T>::scratch(x.p), Deviations<T>::scratch(x.p))
                                 : Deviations<T>::scratch(x.p));
  }

  // Takes observations into a state that has none yet. False, and the state as it was, if the recurrence of one
  // pass must do it: central sums of few observations, and sums that overflow.
  bool fold(const Observations<const T>& x, const T* weights, std::int64_t first, std::int64_t end,
            const Running<T>& running, T* scratch) const {
    while (weights && first < end && weights[first] == 0) ++first;
    if (first == end) return true;
    const std::int64_t n = end - first;
    if (method_ == BasicMethod::onePass && central_ && !isMany(x, n)) return false;
    sumWeights(weights, first, end, isMany(x, n), running, scratch);
    if (isMany(x, n) && !readsOnce(x, weights))
      foldMany(x, weights, first, end, running, scratch);
    else
      foldFew(x, weights, first, end, running);
    for (std::int64_t j = 0; method_ == BasicMethod::onePass && j < x.p; ++j)
      if (!std::isfinite(running.moments[raw_ - 1][j])) {
        running.clear(false, false);
        return false;
      }
    if (running.products) foldProducts(x, weights, first, end, running, scratch);
    return true;
  }

 private:
  static constexpr std::int64_t spill = 64 / sizeof(T);
  const BasicMethod method_;
  int raw_, central_ = 0;  // the highest orders wanted

  // Variables that are read together
  static std::int64_t together(const Observations<const T>& x) { return x.variableStep == 1 ? x.p : 1; }

  // Whether foldFew is quicker however many there are: it need not copy the weights for each variable, and
  // data from memory arrive sooner when it reads several variables side by side.
  bool readsOnce(const Observations<const T>& x, const T* weights) const {
    if (x.variableStep == 1)
      return weights && PowerSums<T>::needsWeightOfValues(x.p) &&
             (method_ != BasicMethod::onePass || !central_);
    return raw_ <= 2 && !central_ && x.p > 3 && x.p <= 16 && x.n * x.p > (8 << 20);
  }

  static void sumWeights(const T* weights, std::int64_t first, std::int64_t end, bool many,
                         const Running<T>& running, T* scratch) {
    T weight = 0, squares = 0;
    if (!weights) {
      weight = squares = T(end - first);
    } else if (!many) {
      for (; first < end; ++first) weight += weights[first], squares += weights[first] * weights[first];
    } else {
      const PowerSums<T> sums(1, scratch);
      sums.take(2, weights + first, nullptr, end - first, nullptr);
      weight = sums.sum(1, 0);
      squares = sums.sum(2, 0);
    }
    running.weight() = weight;
    running.squares() = squares;
  }

  void foldFew(const Observations<const T>& x, const T* weights, std::int64_t first, std::int64_t end,
               const Running<T>& running) const {
    const auto with = [&](auto fold) { fold(x, weights, first, end, running); };
    if (method_ != BasicMethod::givenMean)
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

  void foldMany(const Observations<const T>& x, const T* weights, std::int64_t first, std::int64_t end,
                const Running<T>& running, T* scratch) const {
    const std::int64_t n = end - first, count = together(x);
    const T weight = running.weight();
    const int lowest = method_ == BasicMethod::givenMean ? 2 : 1;
    const PowerSums<T> sums(count, scratch);
    if (weights) weights += first;
    if (weights && PowerSums<T>::needsWeightOfValues(count))
      weights = spread(weights, n, count, scratch + sums.scratch(count));
    for (std::int64_t left = 0; left < x.p; left += count) {
      const T* const values = &x(left, first);
      const auto moment = [&](int kind, std::int64_t j) -> T& { return running.moments[kind][left + j]; };
      if (raw_ >= lowest) {
        sums.take(raw_, values, weights, n, nullptr);
        for (int order = lowest; order <= raw_; ++order)
          for (std::int64_t j = 0; j < count; ++j) moment(order - 1, j) = sums.sum(order, j) / weight;
      }
      if (!central_) continue;
      sums.take(central_, values, weights, n, &moment(moment::mean, 0));
      for (std::int64_t j = 0; j < count; ++j) {
        T s[5] = {};
        for (int order = 1; order <= central_; ++order) s[order] = sums.sum(order, j);
        if (method_ != BasicMethod::givenMean) {
          const T d = s[1] / weight;
          moment(moment::mean, j) += d;
          s[4] -= d * (4 * s[3] - d * (6 * s[2] - 3 * d * s[1]));
          s[3] -= d * (3 * s[2] - 2 * d * s[1]);
          s[2] -= d * s[1];
          if (s[2] * weight < 0) s[2] = 0;  // what rounding leaves of values that are all the same
        }
        for (int order = 2; order <= central_; ++order) moment(order + 2, j) = s[order];
      }
    }
  }

  void foldProducts(const Observations<const T>& x, const T* weights, std::int64_t first, std::int64_t end,
                    const Running<T>& running, T* scratch) const {
    T *const mean = running.moments[moment::mean], *const zeros = running.spare;
    const bool given = method_ == BasicMethod::givenMean, many = isMany(x, end - first);
    if (given) std::fill_n(zeros, running.size, T(0));
    for (std::int64_t j = 0; !given && j < x.p; ++j) settle(x, j, first, end, mean[j]);
    const T* const points = given ? zeros : mean;
    if (x.p == 1 && many && !given)
      running.products[0] += running.moments[moment::central2][0];
    else if (x.p <= FewProducts<T>::most && many)
      FewProducts<T>(x, weights, points, scratch).addTo(running, first, end);
    else
      addProducts(x, weights, points, running, first, end, scratch);
    for (std::int64_t k = running.left; given && k < running.right; ++k)
      for (std::int64_t j = 0; j <= k; ++j)
        running.products[j + k * running.size] -= running.weight() * mean[k] * mean[j];
  }
  // Where all values are the same, that is their mean, and nothing deviates from it.
  static void settle(const Observations<const T>& x, std::int64_t j, std::int64_t first, std::int64_t end,
                     T& mean) {
    const T value = x(j, first);
    if (std::fabs(mean - value) > (end - first) * std::numeric_limits<T>::epsilon() * std::fabs(value))
      return;
    while (first < end && x(j, first) == value) ++first;
    if (first == end) mean = value;
  }

  // Each weight p times. A vector that reaches beyond its observation is overwritten there by the next.
  static const T* spread(const T* weights, std::int64_t n, std::int64_t p, T* result) {
    const auto fill = [&]<int bytes>(std::integral_constant<int, bytes>) __attribute__((always_inline)) {
      typedef T V __attribute__((vector_size(bytes)));
      for (std::int64_t i = 0; i < n; ++i)
        for (std::int64_t j = 0; j < p; j += bytes / sizeof(T)) {
          const V copies = weights[i] - V{};
          std::memcpy(result + i * p + j, &copies, bytes);
        }
    };
    p < spill ? fill(std::integral_constant<int, 16>()) : withWidest(fill);
    return result;
  }
};

}  // namespace stats
