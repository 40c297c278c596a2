// Sums of powers of many deviations.
//
// Observation number i goes into sum i mod `width` of its variable, so that additions don't wait for each
// other and nothing depends on the storage or the processor: a round of `width` observations is a row of
// numbers, each with a sum of its own, which vectors of any size run along. Where the values of a variable
// stand together each variable has such rows; where those of an observation do, a row holds all variables,
// and when they are many a single observation.
#pragma once
#include "stats/basic/running.hpp"
#include "stats/basic/widest.hpp"

namespace stats {

// The sums of p variables whose values stand observation after observation.
template <class T>
class PowerSums {
 public:
  static constexpr int width = Running<T>::width;
  // Also enough for the sums of the weights themselves
  static std::int64_t scratch(std::int64_t p, std::int64_t n, bool weighted) {
    return 5 * std::max(size(1, n), size(p, n)) + (weighted && spreads(p) ? n * p + width : 0);
  }

  // Of n observations with these weights, if any. `again`: sums are to be taken more than once.
  PowerSums(std::int64_t p, std::int64_t n, const T* weights, T* scratch, bool again = false)
      : p_(p),
        n_(n),
        size_(size(p, n)),
        sums_(scratch),
        points_(sums_ + 4 * size_),
        spread_(points_ + size_),
        weights_(weights),
        isSpread_(again && weights && spreads(p)) {
    if (isSpread_) spread(0, n);
  }

  // Of w d^k for k = 1 .. order, to be read by sum(k, j). d are the deviations from `points`, null for zeros.
  void take(int order, const T* x, const T* points) const {
    withWidest([&](auto bytes) __attribute__((always_inline)) {
      constexpr std::integral_constant<std::int64_t, 1> one;
      const auto with = [&](auto p, auto size) __attribute__((always_inline)) {
        order == 1   ? take<1, bytes>(x, points, p, size)
        : order == 2 ? take<2, bytes>(x, points, p, size)
                     : take<4, bytes>(x, points, p, size);
      };
      if (p_ == 1 && size_ == width)  // with constants short data take half of the time
        with(one, std::integral_constant<std::int64_t, width>());
      else if (p_ == 1)
        with(one, std::integral_constant<std::int64_t, longRow>());
      else
        with(p_, size_);
    });
  }
  T sum(int order, std::int64_t j) const { return sums_[(order - 1) * size_ + j]; }

 private:
  const std::int64_t p_, n_, size_;  // of a row
  T *const sums_, *const points_, *const spread_;
  const T* const weights_;
  // Whether all weights are spread at once, which takes less time for several sums. For one it is done a part
  // at a time, which stays in the first cache.
  const bool isSpread_;

  // Values that stay in the first cache while vector after vector runs down their rows
  static constexpr std::int64_t piece = 1024;
  // Many sums of a single variable would wait for each other in a row of one vector.
  static constexpr std::int64_t longRow = 4 * width;
  // With more variables a row holds a single observation.
  static constexpr int mostSpread = 15;
  static bool isSingle(std::int64_t p) { return p > mostSpread; }
  // Whether each value needs a weight of its own
  static bool spreads(std::int64_t p) { return p > 1 && !isSingle(p); }
  static std::int64_t size(std::int64_t p, std::int64_t n) {
    return isSingle(p) ? Running<T>::room(p) : p == 1 && n >= 4096 ? longRow : width * p;
  }

  template <int order, int bytes>
  [[gnu::always_inline]] void take(const T* x, const T* points, auto p, auto size) const {
    const bool single = isSingle(p);  // a last vector reaches into the next observation
    const std::int64_t each = single ? 1 : size / p, end = single ? n_ - 1 : n_ / each * each;
    std::fill_n(sums_, order * size, T(0));
    std::fill_n(points_, size, points ? *points : T(0));
    for (std::int64_t i = 0; points && p > 1 && i < each * p; i += p) std::copy_n(points, p, points_ + i);
    const std::int64_t most = std::max<std::int64_t>(4, piece / size) * each;
    for (std::int64_t i = 0, count; i < end; i += count) {
      count = std::min(most, end - i);
      addRows<order, bytes>({x + i * p, weights(i, count, p), count / each, each * p, single}, size);
    }
    // Adds what is too little for a row. Without __restrict each array might be part of another, and g++
    // would find no vectors.
    const auto addRest = [&](const T* __restrict x, const T* __restrict w, const T* __restrict points,
                             T* __restrict sums) __attribute__((always_inline)) {
      for (std::int64_t i = 0; i < (n_ - end) * p; ++i) {
        const T d = x[i] - points[i];
        T power = w ? w[single ? 0 : i] * d : d;
        for (int k = 0; k < order; ++k, power *= d) sums[k * size + i] += power;
      }
    };
    addRest(x + end * p, weights(end, n_ - end, p), points_, sums_);
    for (int k = 0; k < order; ++k)
      for (std::int64_t half = size / 2; half >= p; half /= 2)
        for (std::int64_t lane = 0; lane < half; ++lane)
          sums_[k * size + lane] += sums_[k * size + lane + half];
  }

  // Of observations from number `first` on, as rows need them
  const T* weights(std::int64_t first, std::int64_t count, auto p) const {
    if (!weights_) return nullptr;
    if (!spreads(p)) return weights_ + first;
    return isSpread_ ? spread_ + first * p_ : spread(first, count);
  }
  // Each weight p times. A vector that reaches beyond its observation is overwritten there by the next one. A
  // loop for each weight would take as long as its vectors, so each number of vectors has steps of its own.
  // `noipa`: g++ 12 forgets to release the caller's wide vectors before functions that it knows.
  [[gnu::noipa]] const T* spread(std::int64_t first, std::int64_t count) const {
    const auto with = [count, p = p_, weights = weights_ + first, place = spread_](auto vectors) {
      for (std::int64_t i = 0; i < count; ++i)
        for (int v = 0; v < vectors; ++v) store(place + i * p + v * lanes<T>, broadcast(weights[i]));
      return true;
    };
    [&]<int... v>(std::integer_sequence<int, v...>) {
      ((p_ <= (v + 1) * lanes<T> && with(std::integral_constant<int, v + 1>())) || ...);
    }
    (std::make_integer_sequence<int, (mostSpread - 1) / lanes<T> + 1>());
    return spread_;
  }

  struct Rows {
    const T *x, *weights;
    std::int64_t count, step;
    bool single;
  };
  template <int order, int bytes>
  [[gnu::always_inline]] void addRows(const Rows& rows, std::int64_t size) const {
    constexpr int lanes = bytes / sizeof(T), vectors = order == 4 ? 2 : 4;  // enough sums at a time
    std::int64_t first = 0;
    for (; first + vectors * lanes <= size; first += vectors * lanes)
      addStrip<order, vectors, bytes>(rows, size, first);
    for (; first < size; first += lanes) addStrip<order, 1, bytes>(rows, size, first);
  }
  // For some vectors of each row
  template <int order, int vectors, int bytes>
  [[gnu::always_inline]] void addStrip(const Rows& rows, std::int64_t size, std::int64_t first) const {
    typedef T V __attribute__((vector_size(bytes)));
    constexpr int lanes = bytes / sizeof(T);
    V sums[order][vectors], points[vectors];
    const auto each = [&](auto use) __attribute__((always_inline)) {
      for (int k = 0; k < order; ++k)
        for (int v = 0; v < vectors; ++v) use(sums[k][v], sums_ + k * size + first + v * lanes);
    };
    each([](V& sum, const T* place) { std::memcpy(&sum, place, bytes); });
    std::memcpy(points, points_ + first, sizeof points);
    const T* x = rows.x + first;
    for (std::int64_t i = 0; i < rows.count; ++i, x += rows.step)
      for (int v = 0; v < vectors; ++v) {
        __builtin_prefetch(x + v * lanes + 8192 / sizeof(T));  // as far as memory lags behind
        V d, power;
        std::memcpy(&d, x + v * lanes, bytes);
        d -= points[v];
        power = d;
        if (rows.weights && rows.single) {
          power *= rows.weights[i];
        } else if (rows.weights) {
          std::memcpy(&power, rows.weights + i * rows.step + first + v * lanes, bytes);
          power *= d;
        }
        for (int k = 0; k < order; ++k, power *= d) sums[k][v] += power;
      }
    each([](const V& sum, T* place) { std::memcpy(place, &sum, bytes); });
  }
};

}  // namespace stats
