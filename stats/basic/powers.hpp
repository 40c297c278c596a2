// Sums of powers, for the methods that don't follow the mean: of the observations themselves, and of their
// deviations from given means. The raw moments are turned into sums first and back into means at the end.
//
// The products are those of the deviations d from some point s, and become those from the mean m by
//
//   sum of w (x - m)(x - m)' = sum of w d d' - W (m - s)(m - s)'.
//
// An s close to the data keeps the digits that squares of large numbers would lose. With given means it is
// zero: what is subtracted there is W m m', whether m is the mean or not.
#pragma once
#include "stats/basic/products.hpp"

namespace stats {

// products += factor (m - s)(m - s)', with s in the spare array
template <class T>
void addSquareOfMean(const Running<T>& running, T factor) {
  const T *const m = running.moments[moment::mean], *const s = running.spare;
  for (std::int64_t k = running.left; k < running.right; ++k) {
    T* const column = running.products + k * running.size;
    const T scaled = factor * (m[k] - s[k]);
    for (std::int64_t j = 0; j <= k; ++j) column[j] += scaled * (m[j] - s[j]);
  }
}

// A point close to the mean that there will be, for products: the mean so far or, when more is to come than
// there has been, the middle one of some new values by their weights, so that no single one decides. Of equal
// values it is that value.
template <class T>
void choosePoint(const Observations<const T>& x, const T* weights, std::int64_t first, std::int64_t end,
                 const Running<T>& running) {
  constexpr std::int64_t most = 32;
  struct Sample {
    T value, weight;
  } values[most];
  const std::int64_t parts = std::min(end - first, weights ? most : 5), step = (end - first) / parts;
  std::int64_t samples[most], count = 0;
  T weight = 0;
  for (std::int64_t k = 0; k < parts; ++k) {
    std::int64_t i = first + k * step;
    for (const std::int64_t next = i + step; weights && i < next && weights[i] == 0;) ++i;
    if (i == first + (k + 1) * step) continue;  // no weight in this part
    samples[count++] = i;
    weight += weights ? weights[i] : 1;
  }
  const bool known = running.weight() > weight * step;
  for (std::int64_t j = 0; j < x.p; ++j) {
    if (known) {
      running.spare[j] = running.moments[moment::mean][j];
      continue;
    }
    for (std::int64_t k = 0; k < count; ++k)
      values[k] = {x(j, samples[k]), weights ? weights[samples[k]] : 1};
    std::sort(values, values + count, [](const Sample& a, const Sample& b) { return a.value < b.value; });
    std::int64_t middle = 0;
    for (T sum = values[0].weight; sum < weight / 2 && middle < count - 1;) sum += values[++middle].weight;
    running.spare[j] = values[middle].value;
  }
}

// Raw moments up to order `raw` and, if `central` is not 0, central sums up to that order about given means,
// which stand where the first raw moment would. Each power is the one before times its base.
template <int raw, int central, bool products, class T>
void foldPowers(const Observations<const T>& x, const T* weights, std::int64_t first, std::int64_t end,
                const Running<T>& running, T* scratch) {
  using V = Vector<T>;
  constexpr int firstRaw = central ? 2 : 1;
  const auto scaleRaw = [&](T factor) {
    for (int order = firstRaw; order <= raw; ++order)
      for (std::int64_t j = 0; j < running.size; ++j) running.moments[order - 1][j] *= factor;
  };
  while (weights && first < end && weights[first] == 0) ++first;
  if (first == end) return;
  if (products) {
    if (!central) choosePoint(x, weights, first, end, running);
    addSquareOfMean(running, running.weight());
  }
  scaleRaw(running.weight());
  if (!weights) {
    running.weight() += static_cast<T>(end - first);
    running.squares() += static_cast<T>(end - first);
  }
  const Deviations<T> deviations(running, x.p, scratch);
  for (std::int64_t next; first < end; first = next) {
    next = std::min(first + tile, end);
    forStrips(x, [&](const auto& strip, std::int64_t j, auto count) {
      V m[kinds][count], s[count];
      running.load(j, m);
      for (int k = 0; k < count; ++k) load(running.spare + j + k * lanes<T>, s[k]);
      for (std::int64_t i = first; i < next; ++i)
        for (int k = 0; k < count; ++k) {
          const V v = strip(i, k), d = v - m[moment::mean][k];
          const T w = weights ? weights[i] : 1;
          if constexpr (products) deviations.store(j + k * lanes<T>, i - first, v - s[k], w);
          V power = v * w;
          for (int order = 1; order <= raw; ++order, power = power * v)
            if (order >= firstRaw) m[order - 1][k] += power;
          power = d * w;
          for (int order = 2; order <= central; ++order) m[order + 2][k] += power = power * d;
        }
      running.store(j, m);
    });
    if (products) deviations.addProducts(next - first);
    for (std::int64_t i = first; weights && i < next; ++i) {
      running.weight() += weights[i];
      running.squares() += weights[i] * weights[i];
    }
  }
  if (running.weight() > 0) scaleRaw(1 / running.weight());
  if (products) addSquareOfMean(running, -running.weight());
  // What rounding leaves of a variable that does not vary is no negative variance.
  for (std::int64_t k = running.left; products && !central && k < running.right; ++k)
    if (T& square = running.products[k + k * running.size]; square < 0) square = 0;
}

}  // namespace stats
