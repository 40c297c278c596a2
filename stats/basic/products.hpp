// Sums of products of deviations, for covariances: a tile of observations at a time.
//
// A fold leaves the deviations d of the tile strip after strip, each with its observations one after another,
// and beside them the same times a factor f of the observation. Each pair of strips then adds
//
//   products(j, k) += (f d(j)) d(k)
//
// observation after observation, with a block of the matrix in registers. Wider vectors change no result.
#pragma once
#include <immintrin.h>

#include "stats/basic/running.hpp"
#include "stats/basic/source.hpp"
#include "stats/basic/widest.hpp"

namespace stats {

template <class T>
class Deviations {
 public:
  static std::int64_t scratch(std::int64_t p) { return 2 * tile * Running<T>::room(p); }

  // Without factors all are 1.
  Deviations(const Running<T>& running, std::int64_t p, T* scratch, bool factors = true)
      : running_(running),
        p_(p),
        plain_(scratch),
        scaled_(factors ? scratch + tile * running.size : scratch) {}

  // Before the first tile. Places that no variable fills are computed with too, and subnormal numbers left
  // there by others would double the time. Clearing them takes longer than that for a few observations, but
  // nothing there may trap where the caller wants to be told of errors.
  void clearSpare(std::int64_t observations) const {
    constexpr unsigned errors = _MM_MASK_INVALID | _MM_MASK_DIV_ZERO | _MM_MASK_OVERFLOW | _MM_MASK_UNDERFLOW;
    const bool trapless = (_mm_getcsr() & errors) == errors;
    if (p_ % strip == 0 || (observations < 32 && trapless)) return;
    const std::int64_t first = place(p_ / strip * strip, 0),
                       count = std::min<std::int64_t>(observations, tile) * strip;
    std::fill_n(plain_ + first, count, T(0));
    if (scaled_ != plain_) std::fill_n(scaled_ + first, count, T(0));
  }
  // Of observation i of the tile, for as many variables from j on as the vector has places.
  void store(std::int64_t j, int i, Vector<T> deviation, Vector<T> scaled) const {
    ::store(plain_ + place(j, i), deviation);
    ::store(scaled_ + place(j, i), scaled);
  }
  // When the deviations of the tile are there
  void addProducts(int rows) const {
    withWidest([&]<int bytes>(std::integral_constant<int, bytes>) __attribute__((always_inline)) {
      constexpr int high = bytes == 64 ? 2 : 1;  // as many sums as the processor has registers for
      for (std::int64_t k = running_.left; k < running_.right; k += strip)
        for (std::int64_t j = 0; j <= k; j += high * strip)
          j < k ? addBlocks<bytes, high>(rows, j, k) : addBlocks<bytes, 1>(rows, j, k);
    });
  }

  // Of the deviations from points that are known already, the weights being the factors
  void addProducts(const Observations<const T>& x, const T* weights, const T* points, std::int64_t first,
                   std::int64_t end) const {
    clearSpare(end - first);
    for (std::int64_t next; first < end; first = next) {
      next = std::min(first + tile, end);
      const auto prepare = [&](auto bytes) __attribute__((always_inline)) {
        constexpr int lanes =
            std::min<int>(8, bytes / sizeof(T));  // more would reach too far past the last one
        typedef T V __attribute__((vector_size(lanes * sizeof(T))));
        forStrips<V, 1>(
            x, [&](const auto& values, std::int64_t j, auto) __attribute__((always_inline)) {
              V point;
              std::memcpy(&point, points + j, sizeof point);
              T *plain = plain_ + place(j, 0), *scaled = scaled_ + place(j, 0);
              for (std::int64_t i = first; i < next; ++i, plain += strip, scaled += strip) {
                V d;
                values.load(i, 0, d);
                d -= point;
                std::memcpy(plain, &d, sizeof d);
                if (!weights) continue;
                d *= weights[i];
                std::memcpy(scaled, &d, sizeof d);
              }
            });
      };
      p_ < 8 ? prepare(std::integral_constant<int, 16>()) : withWidest(prepare);
      addProducts(next - first);
    }
  }

 private:
  static constexpr int strip = Running<T>::width;
  const Running<T> running_;
  const std::int64_t p_;
  T *const plain_, *const scaled_;

  static std::int64_t place(std::int64_t j, int i) {
    return tile * (j / strip * strip) + i * strip + j % strip;
  }
  // Of that many strips from j on with strip k, by vectors of that many bytes
  template <int bytes, int high>
  [[gnu::always_inline]] void addBlocks(int rows, std::int64_t j, std::int64_t k) const {
    typedef T V __attribute__((vector_size(bytes)));
    constexpr int lanes = bytes / sizeof(T), parts = strip / lanes, columns = 8 / parts;
    const T *const scaled = scaled_ + tile * j, *const plain = plain_ + tile * k;
    for (int first = 0; first < strip && k + first < p_; first += columns) {
      T* const products = running_.products + j + (k + first) * running_.size;
      V sums[columns][high][parts];
      const auto each = [&](auto use) {
        for (int c = 0; c < columns; ++c)
          for (int h = 0; h < high; ++h)
            for (int part = 0; part < parts; ++part)
              use(sums[c][h][part], products + c * running_.size + h * strip + part * lanes);
      };
      each([](V& sum, const T* place) { std::memcpy(&sum, place, bytes); });
      for (int i = 0; i < rows; ++i) {
        V d[high][parts];
#pragma GCC unroll 4  // otherwise vectors of 32 bytes go by way of memory
        for (int v = 0; v < high * parts; ++v)
          std::memcpy(&d[v / parts][v % parts], scaled + (v / parts * tile + i) * strip + v % parts * lanes,
                      bytes);
        for (int c = 0; c < columns; ++c)
          for (int h = 0; h < high; ++h)
            for (int part = 0; part < parts; ++part)
              sums[c][h][part] += d[h][part] * plain[i * strip + first + c];
      }
      each([](const V& sum, T* place) { std::memcpy(place, &sum, bytes); });
    }
  }
};

}  // namespace stats
