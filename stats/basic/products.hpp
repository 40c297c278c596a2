// Sums of products of deviations, for covariances: a tile of observations at a time.
//
// A fold leaves the deviations d of the tile strip after strip, each with its observations one after another,
// and beside them the same times a factor f of the observation. Each pair of strips then adds
//
//   products(j, k) += (f d(j)) d(k)
//
// observation after observation, with a block of the matrix in registers. Wider vectors change no result.
#pragma once
#include "stats/basic/running.hpp"
#include "stats/basic/source.hpp"
#include "stats/basic/widest.hpp"

namespace stats {

template <class T>
class Deviations {
 public:
  static std::int64_t scratch(std::int64_t p) { return 2 * tile * Running<T>::room(p); }

  Deviations(const Running<T>& running, std::int64_t p, T* scratch)
      : running_(running), p_(p), plain_(scratch), scaled_(scratch + tile * running.size) {}

  // Of observation i of the tile, for as many variables from j on as the vector has places.
  void store(std::int64_t j, int i, Vector<T> deviation, T factor) const {
    store(j, i, deviation, deviation * factor);
  }
  void store(std::int64_t j, int i, Vector<T> deviation, Vector<T> scaled) const {
    const std::int64_t place = tile * (j / strip * strip) + i * strip + j % strip;
    ::store(plain_ + place, deviation);
    ::store(scaled_ + place, scaled);
  }

  void addProducts(int rows) const {
    withWidest([&](auto bytes) __attribute__((always_inline)) {
      for (std::int64_t k = running_.left; k < running_.right; k += strip)
        for (std::int64_t j = 0; j <= k; j += strip) addBlock<bytes>(rows, j, k);
    });
  }

 private:
  static constexpr int strip = Running<T>::width;
  const Running<T> running_;
  const std::int64_t p_;
  T *const plain_, *const scaled_;

  // With vectors of that many bytes
  template <int bytes>
  [[gnu::always_inline]] void addBlock(int rows, std::int64_t j, std::int64_t k) const {
    typedef T V __attribute__((vector_size(bytes)));
    constexpr int lanes = bytes / sizeof(T), parts = strip / lanes,
                  columns = 8 / parts;  // eight sums at a time
    const T *const scaled = scaled_ + tile * j, *const plain = plain_ + tile * k;
    for (int first = 0; first < strip && k + first < p_; first += columns) {
      T* const products = running_.products + j + (k + first) * running_.size;
      V sums[columns][parts];
      const auto each = [&](auto use) {
        for (int c = 0; c < columns; ++c)
          for (int part = 0; part < parts; ++part)
            use(sums[c][part], products + c * running_.size + part * lanes);
      };
      each([](V& sum, const T* place) { std::memcpy(&sum, place, bytes); });
      for (int i = 0; i < rows; ++i) {
        V d[parts];
        for (int part = 0; part < parts; ++part)
          std::memcpy(&d[part], scaled + i * strip + part * lanes, bytes);
        for (int c = 0; c < columns; ++c)
          for (int part = 0; part < parts; ++part) sums[c][part] += d[part] * plain[i * strip + first + c];
      }
      each([](const V& sum, T* place) { std::memcpy(place, &sum, bytes); });
    }
  }
};

}  // namespace stats
