// The observations that a robust estimate can judge: those whose values are all numbers, and not so far out
// that their squares overflow. A variable in units so small or large that squares would vanish or overflow
// all the same is taken in others, by a power of two, which changes no digit.
#pragma once
#include <algorithm>
#include <cmath>
#include <limits>

#include "common/memory.hpp"
#include "stats/common/observations.hpp"
#include "stats/order/select.hpp"

namespace stats {

template <class T>
class Usable {
 public:
  Observations<const T> x;  // the caller's own as long as nothing is amiss
  const T* weights;         // of these observations, or null

  // Tests false without memory.
  Usable(const Observations<const T>& all, const T* weights)
      : x(all), weights(weights), total_(all.n), units_(all.p) {
    if (!units_) return;
    std::fill_n(units_.data(), all.p, T(1));
    const std::int64_t size = all.p * all.n;
    complete_ = std::count_if(all.values, all.values + size, fits) == size || copy(all);
  }
  explicit operator bool() const { return complete_; }

  // Puts what was found for these observations in the places that they have among all; the others get 0.
  void spread(T* results) const {
    if (!places_) return;
    for (std::int64_t i = total_, k = x.n; i-- > 0;)
      results[i] = k > 0 && places_[k - 1] == i ? results[--k] : 0;
  }
  // A mean and a covariance in the caller's units
  T mean(T value, std::int64_t j) const { return value / units_[j]; }
  T covariance(T value, std::int64_t j, std::int64_t k) const { return value / units_[j] / units_[k]; }

 private:
  // Squares of what lies between can be summed up, and those of its last digits don't vanish.
  static constexpr T most = sizeof(T) == sizeof(double) ? T(0x1p500) : T(0x1p50),
                     least = 1 / (most * std::numeric_limits<T>::epsilon());

  std::int64_t total_;
  Buffer<T> units_;              // that variables are multiplied by
  Buffer<std::int64_t> places_;  // of these observations among all; null when they are all
  Buffer<T> values_, ownWeights_;
  bool complete_ = false;

  static bool fits(T value) {
    const T size = std::fabs(value);
    return ((size > least) & (size < most)) | (size == 0);
  }

  bool copy(const Observations<const T>& all) {
    const Buffer<Key<T>> keys(all.n);
    places_ = Buffer<std::int64_t>(all.n);
    if (!keys || !places_) return false;
    for (std::int64_t j = 0; j < all.p; ++j) units_[j] = chooseUnit(all, j, keys.data());
    std::int64_t count = 0;
    for (std::int64_t i = 0; i < all.n; ++i) {
      bool usable = true;
      for (std::int64_t j = 0; j < all.p; ++j) usable = usable && std::fabs(all(j, i) * units_[j]) < most;
      if (usable) places_[count++] = i;
    }
    values_ = Buffer<T>(all.p * count);
    ownWeights_ = Buffer<T>(count);
    if (!values_ || !ownWeights_) return false;
    for (std::int64_t j = 0; j < all.p; ++j)
      for (std::int64_t k = 0; k < count; ++k) values_[j * count + k] = all(j, places_[k]) * units_[j];
    x = {values_.data(), all.p, count, true};
    for (std::int64_t k = 0; weights && k < count; ++k) ownWeights_[k] = weights[places_[k]];
    if (weights) weights = ownWeights_.data();
    return true;
  }

  // The power of two that brings the middle one of the magnitudes near 1, if it needs any. Zeros don't count.
  static T chooseUnit(const Observations<const T>& all, std::int64_t j, Key<T>* keys) {
    std::int64_t count = 0;
    for (std::int64_t i = 0; i < all.n; ++i) {
      const T size = std::fabs(all(j, i));
      if (size > 0 && std::isfinite(size)) keys[count++] = keyOf(size);
    }
    if (count == 0) return 1;
    select(keys, 0, count, count / 2);
    const T middle = valueOf<T>(keys[count / 2]);
    if (middle > least && middle < 1 / least) return 1;
    return std::ldexp(T(1), std::min(-std::ilogb(middle), std::numeric_limits<T>::max_exponent - 1));
  }
};

}  // namespace stats
