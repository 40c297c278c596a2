// What one thread knows of the observations that it has seen, and how two such states become one.
#pragma once
#include <algorithm>
#include <cmath>
#include <limits>

#include "common/room.hpp"
#include "common/simd.hpp"
#include "stats/basic/request.hpp"

namespace stats {

template <class T>
inline constexpr int lanes = Lanes<Vector<T>>::count;

// Sums of floats lose digits with each term, until they stop growing after 2^24 of them, and running means
// drift. More observations than this are therefore taken into a fresh state, a piece at a time.
template <class T>
inline constexpr std::int64_t longestPiece = sizeof(T) == sizeof(float)
                                                 ? 4096
                                                 : std::numeric_limits<std::int64_t>::max();

// The arrays have one value for each variable and room up to a multiple of `width` variables. Raw moments
// are means of powers, central ones sums of powers of the deviations from the mean, and element (j, k),
// j <= k, of the products, by columns, is the sum of the products of two deviations.
template <class T>
struct Running {
  static constexpr std::int64_t width = 64 / sizeof(T);
  static std::int64_t room(std::int64_t p) { return (p + width - 1) / width * width; }

  std::int64_t size;  // room for p
  T* weights;         // their sum, the sum of their squares, and this by that where it has no place in T
  T* moments[kinds];
  T* spare;                  // one more such array, for whoever needs it
  T* products;               // null when no matrix is wanted
  std::int64_t left, right;  // the columns of the products that are kept here

  T& weight() const { return weights[0]; }
  T& squares() const { return weights[1]; }
  // Whether only one observation has had a weight
  bool single() const { return weight() * weight() == squares(); }
  // From the products to the covariances
  T covarianceFactor() const {
    const T meanWeight = weights[2] > 0 ? weights[2] : squares() / weight();
    return !(weight() > 0)             ? 1
           : std::isfinite(meanWeight) ? 1 / (weight() - meanWeight)
                                       : std::numeric_limits<T>::quiet_NaN();
  }

  // Back to the start, but for given means, and for products that others go on with.
  void clear(bool givenMean, bool matrix = true) const {
    std::fill_n(weights, 2, T(0));
    for (int kind = givenMean; kind < kinds; ++kind) std::fill_n(moments[kind], size, T(0));
    if (products && matrix) std::fill_n(products, size * size, T(0));
  }
};

// The states of several threads, all zero, with as much further room for each as asked for. There are as many
// matrices of products as states, or a single one for all, or none.
template <class T>
class States {
 public:
  States(std::int64_t count, std::int64_t p, std::int64_t matrices, std::int64_t scratch)
      : count_(count),
        size_(Running<T>::room(p)),
        matrices_(matrices),
        step_((head + arrays * size_ + scratch + apart - 1) / apart * apart),
        memory_(count * step_ + matrices * size_ * size_) {
    if (!memory_) return;
    for (std::int64_t t = 0; t < count; ++t)
      std::fill_n(memory_.data() + t * step_, head + arrays * size_, T(0));
    std::fill_n(memory_.data() + count * step_, matrices * size_ * size_, T(0));
  }
  explicit operator bool() const { return static_cast<bool>(memory_); }

  std::int64_t count() const { return count_; }
  Running<T> operator[](std::int64_t thread) const {
    T *const weights = memory_.data() + thread * step_, *const first = weights + head;
    T* const products = memory_.data() + count_ * step_ + (matrices_ > 1 ? thread * size_ * size_ : 0);
    Running<T> running{size_, weights, {}, first + kinds * size_, matrices_ ? products : nullptr, 0, size_};
    for (int kind = 0; kind < kinds; ++kind) running.moments[kind] = first + kind * size_;
    return running;
  }
  T* scratch(std::int64_t thread) const { return memory_.data() + thread * step_ + head + arrays * size_; }

  // Lets all states begin as the first one does, but for the products.
  void spreadFirst() const {
    for (std::int64_t t = 1; t < count_; ++t)
      std::copy_n(memory_.data(), head + arrays * size_, memory_.data() + t * step_);
  }

 private:
  static constexpr int arrays = kinds + 1;
  static constexpr std::int64_t apart = 128 / sizeof(T), head = apart;  // no two threads write to one line
  std::int64_t count_, size_, matrices_, step_;
  Room<T> memory_;
};

// Adds b to a. With D = mean b - mean a and the parts u and v that a and b have of the weight, the central
// sums of the union are
//
//   S2 = S2a + S2b + D^2 Wa v
//   S3 = S3a + S3b + D^3 Wa v (u - v) + 3 D (u S2b - v S2a)
//   S4 = S4a + S4b + D^4 Wa v (u^2 - u v + v^2) + 6 D^2 (u^2 S2b + v^2 S2a) + 4 D (u S3b - v S3a)
//
// and the products of deviations go like S2, of which both may have the same matrix. Given means are the same
// on both sides and stay. No power of a weight appears, which might overflow.
template <class T>
void merge(const Running<T>& a, const Running<T>& b, bool givenMean) {
  const T wa = a.weight(), wb = b.weight();
  if (wb == 0) return;
  using namespace moment;
  const T u = wa / (wa + wb), v = wb / (wa + wb), both = wa * v;
  const T *const meanA = a.moments[mean], *const meanB = b.moments[mean];
  for (std::int64_t k = a.left; a.products && k < a.right; ++k) {
    T *const columnA = a.products + k * a.size, *const columnB = b.products + k * a.size;
    const T scaled = (meanB[k] - meanA[k]) * both;
    for (std::int64_t j = 0; j <= k; ++j)
      columnA[j] += (columnA != columnB ? columnB[j] : 0) + (meanB[j] - meanA[j]) * scaled;
  }
#pragma GCC ivdep  // All arrays stand apart, so that vectors serve.
  for (std::int64_t j = 0; j < a.size; ++j) {
    const T d = meanB[j] - meanA[j], square = both * d * d;
    T &s2 = a.moments[central2][j], &s3 = a.moments[central3][j], &s4 = a.moments[central4][j];
    const T s2b = b.moments[central2][j], s3b = b.moments[central3][j], s4b = b.moments[central4][j];
    s4 += s4b + d * (d * (square * (u * u - u * v + v * v) + 6 * (u * u * s2b + v * v * s2)) +
                     4 * (u * s3b - v * s3));
    s3 += s3b + d * (square * (u - v) + 3 * (u * s2b - v * s2));
    s2 += s2b + square;
  }
  // u and v are rounded, so that a sum of both parts would drift. Instead a's moment moves towards b's, or
  // b's towards a's if b is much heavier: starting from a far moment of a, no digits of b would be left. An
  // infinity has no difference.
  const bool fromB = 2 * wa < wb;
  const T part = fromB ? u : v;
  for (int kind = givenMean; kind < central2; ++kind)
    for (std::int64_t j = 0; j < a.size; j += lanes<T>) {
      Vector<T> moment, other;
      load(a.moments[kind] + j, moment);
      load(b.moments[kind] + j, other);
      const Vector<T> from = fromB ? other : moment, to = fromB ? moment : other, way = to - from;
      const auto endless = abs(way) == std::numeric_limits<T>::infinity();
      const Vector<T> joined = endless ? u * moment + v * other : from + part * (endless ? 0 : way);
      store(a.moments[kind] + j, moment == other ? moment : joined);
    }
  a.weight() = wa + wb;
  a.squares() += b.squares();
}

}  // namespace stats
