// What one thread knows of the observations that it has seen, and how two such states become one.
#pragma once
#include <algorithm>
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
  T* weights;         // their sum, and the sum of their squares
  T* moments[kinds];
  T* spare;                  // one more such array, for whoever needs it
  T* products;               // null when no matrix is wanted
  std::int64_t left, right;  // the columns of the products that are kept here

  T& weight() const { return weights[0]; }
  T& squares() const { return weights[1]; }
  // From the products to the covariances
  T covarianceFactor() const { return weight() > 0 ? 1 / (weight() - squares() / weight()) : 1; }

  // The moments of `count` vectors of variables from j on
  template <int count>
  void load(std::int64_t j, Vector<T> (&m)[kinds][count]) const {
    for (int kind = 0; kind < kinds; ++kind)
      for (int k = 0; k < count; ++k) ::load(moments[kind] + j + k * lanes<T>, m[kind][k]);
  }
  template <int count>
  void store(std::int64_t j, const Vector<T> (&m)[kinds][count]) const {
    for (int kind = 0; kind < kinds; ++kind)
      for (int k = 0; k < count; ++k) ::store(moments[kind] + j + k * lanes<T>, m[kind][k]);
  }

  // Back to the start, but for given means.
  void clear(bool givenMean) const {
    std::fill_n(weights, 2, T(0));
    for (int kind = givenMean; kind < kinds; ++kind) std::fill_n(moments[kind], size, T(0));
    if (products) std::fill_n(products, size * size, T(0));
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
    for (std::int64_t t = 0; t < count; ++t) std::fill_n(memory_.data() + t * step_, head + arrays * size_, T(0));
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

// Adds b to a. With D = mean b - mean a and W = Wa + Wb the central sums of the union are
//
//   S2 = S2a + S2b + D^2 Wa Wb / W
//   S3 = S3a + S3b + D^3 Wa Wb (Wa - Wb) / W^2 + 3 D (Wa S2b - Wb S2a) / W
//   S4 = S4a + S4b + D^4 Wa Wb (Wa^2 - Wa Wb + Wb^2) / W^3 + 6 D^2 (Wa^2 S2b + Wb^2 S2a) / W^2
//        + 4 D (Wa S3b - Wb S3a) / W
//
// and the products of deviations go like S2. Given means are the same on both sides and stay. The order of
// the operations settles the last digits, and is not the same for floats as for doubles.
template <class T>
void merge(const Running<T>& a, const Running<T>& b, bool givenMean) {
  constexpr bool isDouble = sizeof(T) == sizeof(double);
  const T wa = a.weight(), wb = b.weight();
  if (wb == 0) return;
  using namespace moment;
  T *const meanA = a.moments[mean], *const s2a = a.moments[central2], *const s3a = a.moments[central3],
           *const s4a = a.moments[central4];
  const T *const meanB = b.moments[mean], *const s2b = b.moments[central2], *const s3b = b.moments[central3],
                 *const s4b = b.moments[central4];
  if (a.products) {
    const T g = std::isnormal(wa * wb) ? wa * wb / (wa + wb) : wa / (wa + wb) * wb;
    for (std::int64_t k = 0; k < a.size; ++k) {
      T *const columnA = a.products + k * a.size, *const columnB = b.products + k * a.size;
      for (std::int64_t j = 0; j <= k; ++j) {
        const T d = meanB[j] - meanA[j];
        columnA[j] = columnA[j] + columnB[j] + (d * meanB[k] - d * meanA[k]) * g;
      }
    }
  }
  const T s = 1 / (wa + wb), both = std::isnormal(wa * wb) ? wa * wb * s : wa * s * wb;
  for (std::int64_t j = 0; j < a.size; ++j) {
    const T d = meanB[j] - meanA[j], r = s * d, quadratic = (wa - wb) * wa + wb * wb;
    const T second = both * d * d, third = s * s * wb * d * d * wa * (wa - wb),
            spread = wa * s2b[j] - wb * s2a[j], skew = (wa * s3b[j] - wb * s3a[j]) * 4;
    if constexpr (isDouble) {
      const T fourth = (quadratic * d * wb * r + wa * 6 * s2b[j]) * wa + wb * 6 * s2a[j] * wb;
      s4a[j] = (fourth * r + skew) * r + s4a[j] + s4b[j];
      s3a[j] = (third + spread * s * 3) * d + s3a[j] + s3b[j];
      s2a[j] = second + s2a[j] + s2b[j];
    } else {
      const T fourth = (quadratic * (d * wb * r) + wa * 6 * s2b[j]) * wa + wb * 6 * (s2a[j] * wb);
      s4a[j] = (fourth * r + skew) * r + s4a[j] + s4b[j];
      s3a[j] = s3a[j] + s3b[j] + (third + s * 3 * spread) * d;
      s2a[j] = s2a[j] + s2b[j] + second;
    }
    for (int kind = givenMean; kind < central2; ++kind)
      a.moments[kind][j] = (wa * a.moments[kind][j] + wb * b.moments[kind][j]) * s;
  }
  a.weight() = wa + wb;
  a.squares() += b.squares();
}

}  // namespace stats
