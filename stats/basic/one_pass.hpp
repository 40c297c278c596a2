// The estimates of all observations seen so far, kept up to date with each observation. An observation x of
// weight w that joins others of weight V changes with a = 1/(V + w), u = w a and d = x - mean
//
//   the mean           to  V a mean + a w x, and the raw moments likewise
//   S2                 by  V u d^2
//   S3                 by  V u a (V - w) d^3 - 3 u d S2
//   S4                 by  V u a^2 (V^2 - V w + w^2) d^4 + 6 u^2 d^2 S2 - 4 u d S3
//   the product sums   by  V u d d'
//
// No step loses digits when the spread is small against the mean. Every element gets its terms in the order
// of the observations and by the same operations, whatever the storage, the type or the number of variables:
// without weights w is 1, which changes no digit.
#pragma once
#include <array>
#include <cmath>

#include "stats/basic/products.hpp"

namespace stats {

template <class T>
struct Coefficients {
  const T* w;
  T a[tile], b[tile], k2[tile];
  T c3[tile], k3[tile], c4[tile], k4[tile], k6[tile];  // for S3 and S4

  void prepare(const T* weights, int rows, const Running<T>& running, bool all) {
    static constexpr auto ones = [] {
      std::array<T, tile> values{};
      values.fill(1);
      return values;
    }();
    w = weights ? weights : ones.data();
    T before[tile], weight = running.weight(), squares = running.squares();
    const T least = weight + w[0];
    if (!weights) {  // no sum has to wait for the one before
      for (int i = 0; i < rows; ++i) before[i] = weight + i;
      weight += rows;
      squares += rows;
    } else {
      for (int i = 0; i < rows; ++i) {
        // V a, rounded, may be less than 1. An observation that doesn't count joins one of weight 1 instead,
        // or the means would shrink each time.
        before[i] = w[i] == 0 ? 1 : weight;
        weight += w[i];
        squares += w[i] * w[i];
      }
    }
    running.weight() = weight;
    running.squares() = squares;
    for (int i = 0; i < rows; ++i) {
      const T v = before[i], u = w[i] * (a[i] = 1 / (w[i] + v)), difference = v - w[i];
      b[i] = v * a[i];
      k2[i] = v * u;
      if (!all) continue;
      k3[i] = -3 * u;
      k4[i] = -4 * u;
      k6[i] = 6 * u * u;
      c3[i] = u * a[i] * v * difference;
      c4[i] = a[i] * a[i] * u * v * (v * v - difference * w[i]);
    }
    // The same without squares of weights, where they have no place in T. All sums lie between the first and
    // the last; before[0] may be none.
    const auto hasSquare = [](T sum) { return std::isfinite(sum * sum) && std::isfinite(1 / (sum * sum)); };
    if (all && weights && !(hasSquare(least) && hasSquare(weight)))
      for (int i = 0; i < rows; ++i) {
        const T u = w[i] * a[i];
        c4[i] = u * before[i] * (b[i] * b[i] - (b[i] - u) * u);
      }
  }
};

// Takes a tile into the variables of one strip.
template <int raw, int central, bool products, int count, class T, class Strip>
void foldStrip(const Coefficients<T>& c, int rows, const Strip& x, std::int64_t first,
               const Running<T>& running, std::int64_t j, const Deviations<T>& deviations) {
  using V = Vector<T>;
  V m[kinds][count];
  const auto each = [&](auto use) {
    for (int kind = 0; kind < kinds; ++kind)
      for (int k = 0; k < count; ++k) use(running.moments[kind] + j + k * lanes<T>, m[kind][k]);
  };
  each([](const T* place, V& moment) { load(place, moment); });
  for (int i = 0; i < rows; ++i)
    for (int k = 0; k < count; ++k) {
      V v;
      x.load(first + i, k, v);
      const V d = v - m[moment::mean][k], d2 = d * d;
      if constexpr (products) deviations.store(j + k * lanes<T>, i, d, d * c.k2[i]);
      V &s2 = m[moment::central2][k], &s3 = m[moment::central3][k], &s4 = m[moment::central4][k];
      if constexpr (central > 2) {
        s4 = ((d2 * d2 * c.c4[i] + s4) + s2 * d2 * c.k6[i]) + s3 * d * c.k4[i];
        s3 = (d2 * d * c.c3[i] + s3) + s2 * d * c.k3[i];
      }
      if constexpr (central > 0) s2 = d2 * c.k2[i] + s2;
      V power = v * c.w[i];
      for (int order = 1; order <= raw; ++order, power = power * v)
        m[order - 1][k] = power * c.a[i] + m[order - 1][k] * c.b[i];
    }
  each([](T* place, V moment) { store(place, moment); });
}

// The mean and raw moments up to order `raw`, and central sums up to order `central`, which is 0, 2 or 4.
template <int raw, int central, bool products, class T>
void foldOnePass(const Observations<const T>& x, const T* weights, std::int64_t first, std::int64_t end,
                 const Running<T>& running, T* scratch) {
  const Deviations<T> deviations(running, x.p, scratch);
  if (products) deviations.clearSpare(end - first);
  Coefficients<T> c;
  for (; first < end; first += tile) {
    const int rows = std::min<std::int64_t>(tile, end - first);
    c.prepare(weights ? weights + first : nullptr, rows, running, central > 2);
    forStrips<Vector<T>, 2>(x, [&](const auto& strip, std::int64_t j, auto count) {
      foldStrip<raw, central, products, count>(c, rows, strip, first, running, j, deviations);
    });
    if (products) deviations.addProducts(rows);
  }
}

// The least that keeps all that is wanted.
template <class T, bool products>
auto chooseFold(const BasicRequest& r) {
  using namespace moment;
  return r.wants(raw3) || r.wants(raw4) || r.wants(central3) || r.wants(central4)
             ? foldOnePass<4, 4, products, T>
         : r.wants(raw2)     ? foldOnePass<2, 2, products, T>
         : r.wants(central2) ? foldOnePass<1, 2, products, T>
                             : foldOnePass<1, 0, products, T>;
}

}  // namespace stats
