// The observations that a robust estimate can judge: those whose weight and values are all numbers, and not
// so far out that their squares overflow. A variable in units so small or large that squares would vanish or
// overflow all the same is taken in others, by a power of two, which changes no digit.
#pragma once
#include "common/memory.hpp"
#include "stats/common/observations.hpp"

namespace stats {

template <class T>
class Usable {
 public:
  Observations<const T> x;  // the caller's own as long as nothing is amiss
  const T* weights;         // of these observations, or null
  const bool areFloats;     // the caller's values, whatever T is

  // Tests false without memory.
  Usable(const Observations<const T>& all, const T* weights);
  // The same observations in another type. The way back to the caller's places and units stays with `other`.
  template <class U>
  explicit Usable(const Usable<U>& other);
  explicit operator bool() const { return complete_; }

  // Puts what was found for these observations in the places that they have among all; the others get 0.
  void spread(T* results) const;
  // A mean and a covariance in the caller's units
  T mean(T value, std::int64_t j) const { return value / unit(j); }
  T covariance(T value, std::int64_t j, std::int64_t k) const { return value / unit(j) / unit(k); }

 private:
  std::int64_t total_;
  // Null when the caller's own observations will do:
  Buffer<std::int64_t> places_;  // of these observations among all
  Buffer<T> units_;              // that variables are multiplied by
  Buffer<T> values_, ownWeights_;
  bool complete_;  // last, since finding out fills the others

  T unit(std::int64_t j) const { return units_ ? units_[j] : 1; }
  bool copy(const Observations<const T>& all);
};

}  // namespace stats
