// Sums of products of deviations for a few variables, the points being known already.
//
// Each pair has `width` sums: observation i goes into number i mod `width`. A tile of deviations stands
// variable after variable, so that a vector holds some observations, and no place of it is wasted.
#pragma once
#include "stats/basic/running.hpp"
#include "stats/basic/widest.hpp"
#include "stats/common/observations.hpp"

namespace stats {

template <class T>
class FewProducts {
 public:
  // With more variables Deviations take less time, sooner where the values of an observation stand together.
  static bool serves(const Observations<const T>& x) { return x.p <= (x.variableStep == 1 ? 12 : 20); }
  static std::int64_t scratch(std::int64_t p) { return 2 * p * length(p) + room(p) * room(p) * width; }

  FewProducts(const Observations<const T>& x, const T* weights, const T* points, T* scratch)
      : x_(x),
        weights_(weights),
        points_(points),
        length_(length(x.p)),
        plain_(scratch),
        scaled_(weights ? plain_ + x.p * length_ : plain_),
        sums_(plain_ + 2 * x.p * length_) {}

  void addTo(const Running<T>& running, std::int64_t first, std::int64_t end) const {
    std::fill_n(sums_, room(x_.p) * room(x_.p) * width, T(0));
    withWidest([&](auto bytes) __attribute__((always_inline)) {
      for (std::int64_t next; first < end; first = next) {
        next = std::min(first + length_, end);
        const std::int64_t size = prepare(first, next);
        for (std::int64_t k = 0; k < x_.p; k += wide)
          for (std::int64_t j = 0; j < std::min(k + wide, x_.p); j += high) addBlock<bytes>(j, k, size);
      }
    });
    for (std::int64_t k = 0; k < x_.p; ++k)
      for (std::int64_t j = 0; j <= k; ++j) {
        T* const pair = sums(j, k);
        for (int half = width / 2; half > 0; half /= 2)
          for (int i = 0; i < half; ++i) pair[i] += pair[i + half];
        running.products[j + k * running.size] += pair[0];
      }
  }

 private:
  static constexpr int width = Running<T>::width, high = 4, wide = 2;  // of a block: so many pairs at a time
  const Observations<const T> x_;
  const T *const weights_, *const points_;
  const std::int64_t length_;
  T *const plain_, *const scaled_, *const sums_;

  static std::int64_t length(std::int64_t p) { return 16384 / std::int64_t{sizeof(T)} / p / width * width; }
  static std::int64_t room(std::int64_t p) { return (p + high - 1) / high * high; }
  T* sums(std::int64_t j, std::int64_t k) const { return sums_ + (j + k * room(x_.p)) * width; }

  // Deviations of a tile, filled up with zeros to whole rows: how many that makes.
  [[gnu::always_inline]] std::int64_t prepare(std::int64_t first, std::int64_t end) const {
    const std::int64_t n = end - first, size = (n + width - 1) / width * width;
    for (std::int64_t j = 0; j < x_.p; ++j) {
      T *const plain = plain_ + j * length_, *const scaled = scaled_ + j * length_;
      const T *const x = &x_(j, first), point = points_[j];
      const std::int64_t step = x_.observationStep;
      if (step == 1)
        for (std::int64_t i = 0; i < n; ++i) plain[i] = x[i] - point;
      else
        for (std::int64_t i = 0; i < n; ++i) plain[i] = x[i * step] - point;
      std::fill(plain + n, plain + size, T(0));
      if (weights_) {
        for (std::int64_t i = 0; i < n; ++i) scaled[i] = plain[i] * weights_[first + i];
        std::fill(scaled + n, scaled + size, T(0));
      }
    }
    return size;
  }

  template <int bytes>
  [[gnu::always_inline]] void addBlock(std::int64_t j, std::int64_t k, std::int64_t size) const {
    typedef T V __attribute__((vector_size(bytes)));
    constexpr int lanes = bytes / sizeof(T);
    const T *rows[high], *columns[wide];  // past the last variable it stands in
    for (int r = 0; r < high; ++r) rows[r] = scaled_ + std::min(j + r, x_.p - 1) * length_;
    for (int c = 0; c < wide; ++c) columns[c] = plain_ + std::min(k + c, x_.p - 1) * length_;
    const auto place = [&](int s) __attribute__((always_inline)) {
      return this->sums(j + s % high, k + s / high);
    };
    for (int lane = 0; lane < width; lane += lanes) {
      V sums[wide * high];
      for (int s = 0; s < wide * high; ++s) std::memcpy(&sums[s], place(s) + lane, bytes);
      for (std::int64_t i = lane; i < size; i += width) {
        V d[high], e;
#pragma GCC unroll high  // g++ would copy vectors of 32 bytes by way of memory, for which they wait.
        for (int r = 0; r < high; ++r) {
          std::memcpy(&d[r], rows[r] + i, bytes);
          if constexpr (bytes == 64) asm("" : "+x"(d[r]));  // Otherwise g++ reads it again for each column.
        }
        for (int c = 0; c < wide; ++c) {
          std::memcpy(&e, columns[c] + i, bytes);
          for (int r = 0; r < high; ++r) sums[c * high + r] += d[r] * e;
        }
      }
      for (int s = 0; s < wide * high; ++s) std::memcpy(place(s) + lane, &sums[s], bytes);
    }
  }
};

}  // namespace stats
