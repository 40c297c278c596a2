/*
 * Lets the caller's observations be used in place if they fit, and otherwise makes a scaled copy
 * of those that can be used. The constructor tests everything with allFit and allFinite; only a
 * failure leads to copy, which picks a unit for each variable, drops the observations that still
 * don't fit and points x and weights at its own buffers. places_ keeps where the rest came from,
 * and spread needs it to send results back.
 */
#include "stats/robust/usable.hpp"

#include <algorithm>
#include <cmath>
#include <limits>

#include "common/widest.hpp"
#include "stats/order/select.hpp"

namespace stats {
namespace {

// Squares of what lies between can be summed up, and those of its last digits don't vanish.
template <class T>
constexpr T most = sizeof(T) == sizeof(double) ? T(0x1p500) : T(0x1p50);
// 2^-448 for double and 2^-27 for float. A last digit of such a value is about 2^-500 or 2^-50,
// whose square is still a normal number.
template <class T>
constexpr T least = 1 / (most<T> * std::numeric_limits<T>::epsilon());

template <class T>
WIDEST bool allFit(const T* values, std::int64_t n) {
  constexpr T low = least<T>, high = most<T>;
  Key<T> amiss = 0;
  for (std::int64_t i = 0; i < n; ++i) {
    const T size = std::fabs(values[i]);
    // NaN fails all three comparisons and so counts as amiss. There is no early exit, which leaves
    // the loop free of branches.
    amiss |= (size > low && size < high) || size == 0 ? 0 : 1;
  }
  return amiss == 0;
}
template <class T>
WIDEST bool allFinite(const T* values, std::int64_t n) {
  Key<T> amiss = 0;
  for (std::int64_t i = 0; i < n; ++i) amiss |= std::isfinite(values[i]) ? 0 : 1;
  return amiss == 0;
}

// The power of two that brings the middle one of the magnitudes near 1, if it needs any. Zeros don't count.
template <class T>
T chooseUnit(const Observations<const T>& all, std::int64_t j, Key<T>* keys) {
  std::int64_t count = 0;
  for (std::int64_t i = 0; i < all.n; ++i) {
    const T size = std::fabs(all(j, i));
    if (size > 0 && std::isfinite(size)) keys[count++] = keyOf(size);
  }
  if (count == 0) return 1;
  select(keys, 0, count, count / 2);
  const T middle = valueOf<T>(keys[count / 2]);
  if (middle > least<T> && middle < 1 / least<T>) return 1;
  // For double, a middle of 3 * 2^460 has the exponent 461 and gets the unit 2^-461, which makes
  // it 1.5. The cap keeps the unit finite when the middle is subnormal.
  return std::ldexp(T(1), std::min(-std::ilogb(middle), std::numeric_limits<T>::max_exponent - 1));
}

}  // namespace

template <class T>
Usable<T>::Usable(const Observations<const T>& all, const T* weights)
    : x(all),
      weights(weights),
      areFloats(sizeof(T) == sizeof(float)),
      total_(all.n),
      complete_((allFit(all.values, all.p * all.n) && (!weights || allFinite(weights, all.n))) || copy(all)) {
}

template <class T>
template <class U>
Usable<T>::Usable(const Usable<U>& other)
    : x(nullptr, other.x.p, other.x.n, other.x.observationStep == 1),
      weights(nullptr),
      areFloats(other.areFloats),
      total_(x.n),
      values_(x.p * x.n),
      ownWeights_(x.n),
      complete_(values_ && ownWeights_) {
  if (!complete_) return;
  std::copy_n(other.x.values, x.p * x.n, values_.data());
  x.values = values_.data();
  if (!other.weights) return;
  std::copy_n(other.weights, x.n, ownWeights_.data());
  weights = ownWeights_.data();
}

template <class T>
bool Usable<T>::copy(const Observations<const T>& all) {
  const Buffer<Key<T>> keys(all.n);
  places_ = Buffer<std::int64_t>(all.n);
  units_ = Buffer<T>(all.p);
  if (!keys || !places_ || !units_) return false;
  for (std::int64_t j = 0; j < all.p; ++j) units_[j] = chooseUnit(all, j, keys.data());
  std::int64_t count = 0;
  for (std::int64_t i = 0; i < all.n; ++i) {
    bool usable = !weights || std::isfinite(weights[i]);
    // Written so that NaN fails too: a single bad value drops the whole observation.
    for (std::int64_t j = 0; j < all.p; ++j) usable = usable && std::fabs(all(j, i) * units_[j]) < most<T>;
    if (usable) places_[count++] = i;
  }
  values_ = Buffer<T>(all.p * count);
  ownWeights_ = Buffer<T>(count);
  if (!values_ || !ownWeights_) return false;
  for (std::int64_t j = 0; j < all.p; ++j)
    for (std::int64_t k = 0; k < count; ++k) values_[j * count + k] = all(j, places_[k]) * units_[j];
  x = {values_.data(), all.p, count, true};
  for (std::int64_t k = 0; weights && k < count; ++k) ownWeights_[k] = weights[places_[k]];
  // Only after the loop, which still reads the caller's weights by their old places.
  if (weights) weights = ownWeights_.data();
  return true;
}

template <class T>
void Usable<T>::spread(T* results) const {
  if (!places_) return;
  // From the back, since results move within one array: places_[k - 1] is at least k - 1, so none
  // is overwritten before it is read. With places 0, 2 and 3 of 5, a b c becomes a 0 b c 0.
  for (std::int64_t i = total_, k = x.n; i-- > 0;)
    results[i] = k > 0 && places_[k - 1] == i ? results[--k] : 0;
}

template class Usable<double>;
template class Usable<float>;
template Usable<double>::Usable(const Usable<float>&);

}  // namespace stats
