// Sums of products of deviations, for covariances: a tile of observations at a time.
//
// A fold leaves the deviations of the tile strip after strip, each with its observations one after another,
// and beside them the same times a factor of the observation. Each pair of strips then adds
//
//   products(j, k) += (factor d(j)) d(k)
//
// observation after observation, with a block of the matrix in registers.
#pragma once
#include "stats/basic/running.hpp"
#include "stats/basic/source.hpp"

// Observations are taken in by this many at a time, so that what belongs to the observation is computed once,
// and what belongs to the variable stays in registers.
inline constexpr int tile = 64;

template <class T>
class Deviations {
 public:
  static constexpr int strip = 2 * lanes<T>;
  static std::int64_t scratch(std::int64_t p) { return 2 * tile * Running<T>::room(p); }

  Deviations(const Running<T>& running, T* scratch)
      : running_(running), plain_(scratch), scaled_(scratch + tile * running.size) {}

  // Deviations of the variables from j on, of observation i of the tile.
  void store(std::int64_t j, int i, int vector, Vector<T> deviation, T factor) const {
    const std::int64_t place = tile * j + i * strip + vector * lanes<T>;
    ::store(plain_ + place, deviation);
    ::store(scaled_ + place, deviation * factor);
  }

  void addProducts(int rows) const {
    for (std::int64_t k = 0; k < running_.size; k += strip)
      for (std::int64_t j = 0; j <= k; j += strip)
        addBlock(rows, scaled_ + tile * j, plain_ + tile * k, running_.products + j + k * running_.size);
  }

 private:
  const Running<T> running_;
  T *const plain_, *const scaled_;

  void addBlock(int rows, const T* scaled, const T* plain, T* products) const {
    constexpr int columns = 4;  // as many sums as fit into the registers
    for (int first = 0; first < strip; first += columns) {
      Vector<T> sums[columns][2];
      const auto at = [&](int k, int half) {
        return products + (first + k) * running_.size + half * lanes<T>;
      };
      for (int k = 0; k < columns; ++k)
        for (int half = 0; half < 2; ++half) load(at(k, half), sums[k][half]);
      for (int i = 0; i < rows; ++i) {
        Vector<T> lower, upper;
        load(scaled + i * strip, lower);
        load(scaled + i * strip + lanes<T>, upper);
        for (int k = 0; k < columns; ++k) {
          const T d = plain[i * strip + first + k];
          sums[k][0] += lower * d;
          sums[k][1] += upper * d;
        }
      }
      for (int k = 0; k < columns; ++k)
        for (int half = 0; half < 2; ++half) ::store(at(k, half), sums[k][half]);
    }
  }
};
