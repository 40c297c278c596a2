// Quantiles of weighted observations: where the sum of the weights of the sorted values reaches the order's
// part of the whole, between two values in proportion.
//
// Nothing is sorted but the few values next to it: like a rank, a part of the weights is found by cutting the
// range that holds it again and again. Of equal values the lightest one comes first, whose weight tells how
// far the result lies from the value below: so the order of the observations doesn't matter.
#pragma once
#include <cmath>
#include <limits>

#include "common/room.hpp"
#include "stats/common/observations.hpp"
#include "stats/common/sum.hpp"
#include "stats/order/select.hpp"

namespace stats {

// A value's key above the bits of its weight: one number, in whose order the lightest of equal values is
// first.
template <class T>
using Weighted = std::conditional_t<sizeof(T) == sizeof(float), std::uint64_t, unsigned __int128>;

template <class T>
Weighted<T> weighted(T value, T weight) {
  return Weighted<T>{keyOf(value)} << 8 * sizeof(T) | std::bit_cast<Key<T>>(weight);
}

// Sums are doubles for floats too. Thirds and tenths are rounded, be they weights or orders, and so are their
// sums: what they miss the target by counts as nothing, unless it is the whole, which needs all values.
template <class T>
class WeightedQuantile {
 public:
  // Of x[0] .. x[n-1], which change places; `whole` is the sum of all weights.
  WeightedQuantile(Weighted<T>* x, std::int64_t n, double order, double whole)
      : x_(x),
        n_(n),
        order_(order),
        whole_(whole),
        target_(whole * order),
        slack_(order < 1 ? target_ * (sizeof(T) == sizeof(float) ? 0x1p-23 : 0x1p-41) : 0) {}

  T find() {
    if (!std::isfinite(whole_)) return std::numeric_limits<T>::quiet_NaN();
    narrow();
    std::int64_t l = left_;
    double sum = below_ + weight(x_[l]);
    while (!reaches(sum) && l < right_ - 1) sum += weight(x_[++l]);
    const T value = valueOf<T>(key(x_[l]));
    if (sum > target_ + slack_) {
      const double before = sum - weight(x_[l]), others = whole_ - weight(x_[l]);
      if (!(before > 0) || (n_ % 2 == 1 && std::fabs(before - others * order_) <= slack_)) return value;
      const T a = nextBelow(l), part = (target_ - before) / (sum - before);
      return std::isfinite(value - a) ? a + part * (value - a) : (1 - part) * a + part * value;
    }
    return n_ % 2 == 1 ? value : (value + nextAbove(l)) * T(0.5);
  }

 private:
  Weighted<T>* const x_;
  const std::int64_t n_;
  const double order_, whole_, target_, slack_;
  // The target is reached within this range; those before it have smaller values and the weight `below_`.
  std::int64_t left_ = 0, right_ = n_;
  double below_ = 0;

  bool reaches(double sum) const { return sum >= target_ - slack_; }
  static Key<T> key(Weighted<T> x) { return x >> 8 * sizeof(T); }
  static T weight(Weighted<T> x) { return std::bit_cast<T>(static_cast<Key<T>>(x)); }
  double weight(std::int64_t l, std::int64_t r) const {
    return sum<double>(r - l, [x = x_ + l](std::int64_t i) { return weight(x[i]); });
  }

  void narrow() {
    constexpr int patience = 100;
    double inside = whole_;
    for (int tries = 0; right_ - left_ > few && tries < patience; ++tries) {
      const double part = inside > 0 ? std::clamp((target_ - below_) / inside, 0.0, 1.0) : 0;
      const std::int64_t guess = left_ + static_cast<std::int64_t>(part * (right_ - left_ - 1));
      const Key<T> pivot = key(choosePivot(x_, left_, right_, guess));
      const std::int64_t middle = cut(x_, left_, right_, [=](Weighted<T> x) { return key(x) < pivot; });
      const double lower = weight(left_, middle);
      if (middle > left_ && reaches(below_ + lower)) {
        right_ = middle;
        inside = lower;
        continue;
      }
      if (middle > left_) {
        below_ += lower;
        inside -= lower;
        left_ = middle;
        continue;
      }
      // Those that equal the pivot come first, too.
      const std::int64_t next = cut(x_, left_, right_, [=](Weighted<T> x) { return key(x) == pivot; });
      const double equal = weight(left_, next);
      if (reaches(below_ + equal) || next == right_) {
        right_ = next;
        return lightestFirst();
      }
      below_ += equal;
      inside -= equal;
      left_ = next;
    }
    const std::int64_t count = right_ - left_;
    if (count > few / 2 && std::is_sorted(x_ + left_, x_ + right_)) return;  // fewer take no longer to sort
    count > few ? std::sort(x_ + left_, x_ + right_) : sortFew(x_ + left_, count);
  }

  // Equal values can be many, and a first one that doesn't reach the target will do.
  void lightestFirst() {
    Weighted<T>* lightest = x_ + left_;
    if (weight(*lightest) > 0 && !reaches(below_ + weight(*lightest))) return;
    for (std::int64_t i = left_; i < right_; ++i)
      if (weight(x_[i]) > 0 && !(weight(*lightest) > 0 && weight(*lightest) <= weight(x_[i])))
        lightest = x_ + i;
    std::swap(x_[left_], *lightest);
  }

  // The neighbours with a weight of their own
  T nextBelow(std::int64_t l) const {
    Key<T> largest = 0;
    for (std::int64_t i = 0; i < l; ++i)
      if (weight(x_[i]) > 0) largest = std::max(largest, key(x_[i]));
    return valueOf<T>(largest);
  }
  T nextAbove(std::int64_t l) const {
    Key<T> smallest = 0, last = key(x_[l]);  // which stands in when there is none
    for (std::int64_t i = l + 1; i < n_; ++i) {
      last = std::max(last, key(x_[i]));
      if (weight(x_[i]) > 0 && (smallest == 0 || key(x_[i]) < smallest)) smallest = key(x_[i]);
    }
    return valueOf<T>(smallest ? smallest : last);
  }
};

// Of every variable. 0 or SSStatusNoMemory.
template <class T>
std::int32_t weightedQuantiles(const Observations<const T>& x, const T* weights, T order, T* quantiles) {
  const Room<Weighted<T>> values(x.n);
  if (!values) return SSStatusNoMemory;
  const double whole = sum<double>(x.n, [=](std::int64_t i) { return weights[i]; });
  for (std::int64_t j = 0; j < x.p; ++j) {
    for (std::int64_t i = 0; i < x.n; ++i) values[i] = weighted(x(j, i), weights[i]);
    quantiles[j] = WeightedQuantile<T>(values.data(), x.n, order, whole).find();
  }
  return SSStatusOk;
}

}  // namespace stats
