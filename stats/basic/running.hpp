// What one thread knows of the observations that it has seen, and how two such states become one.
#pragma once
#include <algorithm>

#include "common/memory.hpp"
#include "stats/basic/request.hpp"

// The arrays have one value for each variable and room up to a multiple of `width` variables. Raw moments
// are means of powers, central ones sums of powers of the deviations from the mean, and element (j, k),
// j <= k, of the products, by columns, is the sum of the products of two deviations.
template <class T>
struct Running {
  static constexpr std::int64_t width = 8;
  static std::int64_t room(std::int64_t p) { return (p + width - 1) / width * width; }

  std::int64_t size;  // room for p
  T* weights;         // their sum, and the sum of their squares
  T* moments[kinds];
  T* spare;     // one more such array, for whoever needs it
  T* products;  // null when no matrix is wanted

  T& weight() const { return weights[0]; }
  T& squares() const { return weights[1]; }

  // Back to the start, but for given means and for products that others share.
  void clear(bool givenMean, bool ownProducts) const {
    std::fill_n(weights, 2, T(0));
    for (int kind = givenMean; kind < kinds; ++kind) std::fill_n(moments[kind], size, T(0));
    if (products && ownProducts) std::fill_n(products, size * size, T(0));
  }
};

// The states of several threads, all zero, with as much further room for each as asked for. Either each has
// products of its own, or all share one matrix.
template <class T>
class Threads {
 public:
  enum Products { none, shared, own };
  Threads(std::int64_t count, std::int64_t p, Products products, std::int64_t scratch)
      : count_(count),
        size_(Running<T>::room(p)),
        step_(roundUp(apart + arrays * size_ + scratch, apart)),
        productsStep_(products == own ? size_ * size_ : 0),
        records_(count * step_) {
    clear(records_, count * step_);
    if (products == none) return;
    const std::int64_t length = size_ * size_ * (products == own ? count : 1);
    products_ = Buffer<T>(length);
    clear(products_, length);
    complete_ = static_cast<bool>(products_);
  }
  // Whether there was memory for them.
  explicit operator bool() const { return records_ && complete_; }

  std::int64_t count() const { return count_; }
  Running<T> operator[](std::int64_t thread) const {
    T* const record = records_.data() + thread * step_;
    Running<T> running{size_,
                       record,
                       {},
                       record + apart + kinds * size_,
                       products_ ? products_.data() + thread * productsStep_ : nullptr};
    for (int kind = 0; kind < kinds; ++kind) running.moments[kind] = record + apart + kind * size_;
    return running;
  }
  T* scratch(std::int64_t thread) const { return records_.data() + thread * step_ + apart + arrays * size_; }

 private:
  static constexpr int arrays = kinds + 1;
  static constexpr std::int64_t apart = 128 / sizeof(T);  // no two threads write to neighbouring lines
  static std::int64_t roundUp(std::int64_t n, std::int64_t unit) { return (n + unit - 1) / unit * unit; }
  static void clear(const Buffer<T>& buffer, std::int64_t length) {
    if (buffer) std::fill_n(buffer.data(), length, T(0));
  }

  std::int64_t count_, size_, step_, productsStep_;
  Buffer<T> records_, products_;
  bool complete_ = true;
};

// Adds b to a. With D = mean b - mean a and W = Wa + Wb the central sums of the union are
//
//   S2 = S2a + S2b + D^2 Wa Wb / W
//   S3 = S3a + S3b + D^3 Wa Wb (Wa - Wb) / W^2 + 3 D (Wa S2b - Wb S2a) / W
//   S4 = S4a + S4b + D^4 Wa Wb (Wa^2 - Wa Wb + Wb^2) / W^3 + 6 D^2 (Wa^2 S2b + Wb^2 S2a) / W^2
//        + 4 D (Wa S3b - Wb S3a) / W
//
// and the products of deviations go like S2. Given means are the same on both sides and stay.
template <class T>
void merge(const Running<T>& a, const Running<T>& b, bool givenMean) {
  const T wa = a.weight(), wb = b.weight();
  if (wb == 0) return;
  const T s = 1 / (wa + wb), g = wa * wb * s;
  auto [meanA, raw2A, raw3A, raw4A, s2a, s3a, s4a] = a.moments;
  auto [meanB, raw2B, raw3B, raw4B, s2b, s3b, s4b] = b.moments;
  if (a.products != b.products)
    for (std::int64_t k = 0; k < a.size; ++k) {
      T *const columnA = a.products + k * a.size, *const columnB = b.products + k * a.size;
      const T deviation = (meanB[k] - meanA[k]) * g;
      for (std::int64_t j = 0; j <= k; ++j) columnA[j] += columnB[j] + (meanB[j] - meanA[j]) * deviation;
    }
  for (std::int64_t j = 0; j < a.size; ++j) {
    const T d = meanB[j] - meanA[j], r = s * d;
    s4a[j] = ((((((wa - wb) * wa + wb * wb) * d * wb * r + wa * 6 * s2b[j]) * wa + wb * 6 * s2a[j] * wb) * r +
               (wa * s3b[j] - wb * s3a[j]) * 4) *
                  r +
              s4a[j]) +
             s4b[j];
    s3a[j] =
        ((s * s * wb * d * d * wa * (wa - wb) + (s2b[j] * wa - wb * s2a[j]) * s * 3) * d + s3a[j]) + s3b[j];
    s2a[j] = (g * d * d + s2a[j]) + s2b[j];
    if (!givenMean) meanA[j] = (wa * meanA[j] + wb * meanB[j]) * s;
    raw2A[j] = (wa * raw2A[j] + wb * raw2B[j]) * s;
    raw3A[j] = (wa * raw3A[j] + wb * raw3B[j]) * s;
    raw4A[j] = (wa * raw4A[j] + wb * raw4B[j]) * s;
  }
  a.weight() = wa + wb;
  a.squares() += b.squares();
}
