// Sums of powers over many observations, which are read twice while they are in the cache.
//
// Observation number i goes into sum i mod `width` of its variable, so that additions don't wait for each other
// and nothing depends on the storage or the processor: a round of `width` observations is a row of numbers,
// each with a sum of its own, which vectors of any size run along. Where the values of a variable stand
// together each variable has such rows; where those of an observation do, a row holds all variables.
//
// Sums of powers of the deviations d from some point give everything. About zero they are the raw moments,
// about given means the central sums. In one pass the point is the mean of these observations as the first
// sum tells it, and the sum of d tells how far off that is.
#pragma once
#include <cmath>

#include "stats/basic/running.hpp"
#include "stats/common/observations.hpp"

namespace stats {

// Values, the points that they are measured from, and the same of other variables for products.
template <class T>
struct Rows {
  const T *values, *points, *others, *otherPoints;
  const T* weights;  // if there are any
  std::int64_t size, count;
};

// Adds the sums of w d^k for k = 1 .. order, or of w d and w d e, for some vectors of each row. d and e are the
// deviations of the value and the other one.
template <int order, bool products, int vectors, class V, class T>
[[gnu::always_inline]] inline void addStrip(const Rows<T>& rows, std::int64_t first, T* sums) {
  constexpr int lanes = sizeof(V) / sizeof(T);
  V m[order][vectors], point[vectors], otherPoint[vectors];
  const auto each = [&](auto use) {
    for (int k = 0; k < order; ++k)
      for (int v = 0; v < vectors; ++v) use(m[k][v], sums + k * rows.size + first + v * lanes);
  };
  each([](V& sum, const T* place) { std::memcpy(&sum, place, sizeof sum); });
  std::memcpy(point, rows.points + first, sizeof point);
  if (products) std::memcpy(otherPoint, rows.otherPoints + first, sizeof otherPoint);
  const T *x = rows.values + first, *w = rows.weights + first;
  const std::int64_t toOther = rows.others - rows.values;
  for (std::int64_t i = 0; i < rows.count; ++i, x += rows.size, w += rows.size) {
    for (int v = 0; v < vectors; ++v) {
      __builtin_prefetch(x + v * lanes + 8192 / sizeof(T));  // as far as memory lags behind
      V d, weight;
      std::memcpy(&d, x + v * lanes, sizeof d);
      d -= point[v];
      V power = d;
      if (rows.weights) {
        std::memcpy(&weight, w + v * lanes, sizeof weight);
        power *= weight;
      }
      if (products) {
        std::memcpy(&d, x + toOther + v * lanes, sizeof d);
        d -= otherPoint[v];
      }
      for (int k = 0; k < order; ++k, power *= d) m[k][v] += power;
    }
  }
  each([](const V& sum, T* place) { std::memcpy(place, &sum, sizeof sum); });
}
template <int bytes, int order, bool products, class T>
[[gnu::always_inline]] inline void addRows(const Rows<T>& rows, T* sums) {
  typedef T V __attribute__((vector_size(bytes)));
  constexpr int lanes = bytes / sizeof(T), vectors = 8 / order;  // eight sums at a time
  std::int64_t first = 0;
  for (; first + vectors * lanes <= rows.size; first += vectors * lanes)
    addStrip<order, products, vectors, V>(rows, first, sums);
  for (; first < rows.size; first += lanes) addStrip<order, products, 1, V>(rows, first, sums);
}
template <int order, bool products, class T>
void addRows16(const Rows<T>& rows, T* sums) {
  addRows<16, order, products>(rows, sums);
}
template <int order, bool products, class T>
[[gnu::target("avx2")]] void addRows32(const Rows<T>& rows, T* sums) {
  addRows<32, order, products>(rows, sums);
}
template <int order, bool products, class T>
[[gnu::target("avx512f")]] void addRows64(const Rows<T>& rows, T* sums) {
  addRows<64, order, products>(rows, sums);
}

// The sums of p variables whose values stand observation after observation.
template <class T>
class PowerSums {
 public:
  static constexpr int width = Running<T>::width;
  static std::int64_t scratch(std::int64_t p) { return 6 * width * p; }

  PowerSums(std::int64_t p, T* scratch)
      : p_(p), size_(width * p), sums_(scratch), points_(scratch + 4 * size_) {}

  // For k = 1 .. order, read by sum(k, j) afterwards. Each value has its own weight; `points` may be null for zeros.
  void take(int order, const T* x, const T* weights, std::int64_t n, const T* points) const {
    order == 1   ? take<1, false>(x, weights, n, points, 0, 0)
    : order == 2 ? take<2, false>(x, weights, n, points, 0, 0)
                 : take<4, false>(x, weights, n, points, 0, 0);
  }
  // Products of each variable j with the one that stands `shift` places on, and whose point stands `apart`
  // places on, also read by sum(2, j), and by sum(1, j) the deviations of j.
  void takeProducts(const T* x, const T* weights, std::int64_t n, const T* points, std::int64_t shift,
                    std::int64_t apart) const {
    take<2, true>(x, weights, n, points, shift, apart);
  }
  T sum(int order, std::int64_t j) const { return sums_[(order - 1) * size_ + j]; }

 private:
  static constexpr std::int64_t tile = 4096;  // values, which stay in the first cache if rows are short
  const std::int64_t p_, size_;
  T *const sums_, *const points_;

  template <int order, bool products>
  void take(const T* x, const T* weights, std::int64_t n, const T* points, std::int64_t shift,
            std::int64_t apart) const {
    static const auto add = __builtin_cpu_supports("avx512f") ? addRows64<order, products, T>
                            : __builtin_cpu_supports("avx2")  ? addRows32<order, products, T>
                                                              : addRows16<order, products, T>;
    const std::int64_t partners = p_ > 1 ? p_ - shift : 1, beyond = p_ - partners;
    T* const otherPoints = points_ + size_;
    std::fill_n(sums_, order * size_, T(0));
    std::fill_n(points_, 2 * size_, T(0));
    for (std::int64_t i = 0; points && i < size_; i += p_) {
      std::copy_n(points, p_, points_ + i);
      if (products) std::copy_n(points + apart, partners, otherPoints + i);
    }
    const std::int64_t most = std::max<std::int64_t>(16, tile / size_) * width;
    for (std::int64_t i = 0, next; i < n; i = next) {
      next = std::min(i + most, n);
      const T* const w = weights ? weights + i * p_ : nullptr;
      const std::int64_t size = (next - i) * p_, rows = (size - beyond) / size_;
      const T* const values = x + i * p_;
      add({values, points_, values + shift, otherPoints, w, size_, rows}, sums_);
      for (std::int64_t at = rows * size_; at < size; ++at) {
        const std::int64_t lane = at % size_;
        if (beyond && lane % p_ >= partners) continue;
        T d = values[at] - points_[lane], power = w ? d * w[at] : d;
        if (products) d = values[at + shift] - otherPoints[lane];
        for (int k = 0; k < order; ++k, power *= d) sums_[k * size_ + lane] += power;
      }
    }
    for (int k = 0; k < order; ++k)
      for (std::int64_t half = size_ / 2; half >= p_; half /= 2)
        for (std::int64_t lane = 0; lane < half; ++lane)
          sums_[k * size_ + lane] += sums_[k * size_ + lane + half];
  }
};

template <class T>
class OneByOne {
 public:
  explicit OneByOne(const BasicRequest& request) : method_(request.method) {
    using namespace moment;
    for (int kind = mean; kind < central2; ++kind)
      if (request.wants(kind)) raw_ = kind + 1;
    for (int kind = central2; kind < kinds && method_ != BasicMethod::rawMoments; ++kind)
      if (request.wants(kind)) central_ = kind - central2 + 2;
  }

  // Whether this is the quicker way for n of the observations. Raw moments cost less than to spread weights.
  bool suits(const Observations<const T>& x, bool weighted, std::int64_t n, bool matrix) const {
    if (matrix) return n >= 200 && x.p <= 5 && method_ != BasicMethod::givenMean;
    return n >= 200 && !(weighted && together(x) > 1 && method_ == BasicMethod::rawMoments);
  }
  // Observations that stay in the cache between the two readings
  static std::int64_t longestPiece(std::int64_t p) { return std::clamp<std::int64_t>(32768 / p, 512, 8192); }
  // Variables that are read together
  static std::int64_t together(const Observations<const T>& x) { return x.variableStep == 1 ? x.p : 1; }
  static std::int64_t scratch(const Observations<const T>& x, bool weighted, std::int64_t n) {
    const std::int64_t count = together(x);
    return PowerSums<T>::scratch(count) + (weighted && count > 1 ? n * count + lanes<T> : 0);
  }

  // Takes observations into a state that has none yet. False, and the state as it was, if sums overflow where
  // the running means of one pass may not.
  bool fold(const Observations<const T>& x, const T* weights, std::int64_t first, std::int64_t end,
            const Running<T>& running, T* scratch) const {
    while (weights && first < end && weights[first] == 0) ++first;
    if (first == end) return true;
    const std::int64_t n = end - first;
    running.weight() = running.squares() = T(n);
    if (weights) {
      weights += first;
      const PowerSums<T> sums(1, scratch);
      sums.take(2, weights, nullptr, n, nullptr);
      running.weight() = sums.sum(1, 0);
      running.squares() = sums.sum(2, 0);
    }
    const T weight = running.weight();
    const bool onePass = method_ == BasicMethod::onePass;
    const int lowest = method_ == BasicMethod::givenMean ? 2 : 1;
    const std::int64_t count = together(x);
    const PowerSums<T> sums(count, scratch);
    if (weights && count > 1) weights = spread(weights, n, count, scratch + sums.scratch(count));
    for (std::int64_t left = 0; left < x.p; left += count) {
      const T* const values = &x(left, first);
      const auto moment = [&](int kind, std::int64_t j) -> T& { return running.moments[kind][left + j]; };
      if (raw_ >= lowest) {
        sums.take(raw_, values, weights, n, nullptr);
        for (std::int64_t j = 0; j < count; ++j) {
          if (onePass && !std::isfinite(sums.sum(raw_, j))) {
            running.clear(false);
            return false;
          }
          for (int order = lowest; order <= raw_; ++order) moment(order - 1, j) = sums.sum(order, j) / weight;
        }
      }
      if (!central_) continue;
      sums.take(central_, values, weights, n, &moment(moment::mean, 0));
      for (std::int64_t j = 0; j < count; ++j) {
        T s[5] = {};
        for (int order = 1; order <= central_; ++order) s[order] = sums.sum(order, j);
        if (onePass) {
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
    if (running.products) takeProducts(x, weights, first, n, running, sums);
    return true;
  }

 private:
  const BasicMethod method_;
  int raw_ = 0, central_ = 0;  // the highest orders wanted

  // Each weight p times, in whole vectors: from the last ones on, whose ends the first ones overwrite.
  static const T* spread(const T* weights, std::int64_t n, std::int64_t p, T* result) {
    for (std::int64_t j = (p - 1) / lanes<T> * lanes<T>; j >= 0; j -= lanes<T>)
      for (std::int64_t i = 0; i < n; ++i) store(result + i * p + j, broadcast(weights[i]));
    return result;
  }
  void takeProducts(const Observations<const T>& x, const T* weights, std::int64_t first, std::int64_t n,
                    const Running<T>& running, const PowerSums<T>& sums) const {
    const std::int64_t count = together(x);
    const auto product = [&](std::int64_t j, std::int64_t k) -> T& { return running.products[j + k * running.size]; };
    for (std::int64_t left = 0; left < x.p; left += count)
      for (std::int64_t apart = 0; left + apart < x.p; ++apart) {
        sums.takeProducts(&x(left, first), weights, n, running.moments[moment::mean] + left,
                          apart * x.variableStep, apart);
        for (std::int64_t j = left; j < left + count && j + apart < x.p; ++j) {
          product(j, j + apart) = sums.sum(2, j - left);
          running.spare[j] = sums.sum(1, j - left);
        }
      }
    for (std::int64_t k = 0; k < x.p; ++k)
      for (std::int64_t j = 0; j <= k; ++j)
        product(j, k) -= running.spare[j] / running.weight() * running.spare[k];
  }
};

}  // namespace stats
