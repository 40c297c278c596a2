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
#include "stats/basic/running.hpp"
#include "stats/basic/source.hpp"

// Observations are taken in by this many at a time, so that what belongs to the observation is computed once,
// and what belongs to the variable stays in registers.
inline constexpr int tile = 64;

// How much of a variable is kept: the mean; S2; the second raw moment too; everything.
enum Level { levelMean, levelVariance, levelSquares, levelAll };

template <class T>
struct Coefficients {
  T w[tile], a[tile], b[tile], k2[tile];
  T c3[tile], k3[tile], c4[tile], k4[tile], k6[tile];  // for S3 and S4

  void prepare(const T* weights, int rows, const Running<T>& running, bool all) {
    T before[tile], weight = running.weight(), squares = running.squares();
    for (int i = 0; i < rows; ++i) {
      w[i] = weights ? weights[i] : 1;
      before[i] = weight;
      weight += w[i];
      squares += w[i] * w[i];
    }
    running.weight() = weight;
    running.squares() = squares;
    for (int i = 0; i < rows; ++i) {
      const T v = before[i], u = w[i] * (a[i] = 1 / (w[i] + v));
      b[i] = v * a[i];
      k2[i] = v * u;
    }
    if (!all) return;
    for (int i = 0; i < rows; ++i) {
      const T v = before[i], u = w[i] * a[i], difference = v - w[i];
      k3[i] = -3 * u;
      k4[i] = -4 * u;
      k6[i] = 6 * u * u;
      c3[i] = u * a[i] * v * difference;
      c4[i] = a[i] * a[i] * u * v * (v * v - difference * w[i]);
    }
  }
};

// Takes the tile into the variables of one strip. The deviations, and the same times k2, are stored for the
// product sums, when there is a place for them.
template <Level level, int count, class T, class Strip>
void foldStrip(const Coefficients<T>& c, int rows, const Strip& x, std::int64_t first,
               const Running<T>& running, std::int64_t j, T* deviations, T* scaled) {
  using V = Vector<T>;
  V m[kinds][count];
  for (int kind = 0; kind < kinds; ++kind)
    for (int k = 0; k < count; ++k) load(running.moments[kind] + j + k * lanes<T>, m[kind][k]);
  for (int i = 0; i < rows; ++i) {
    for (int k = 0; k < count; ++k) {
      const V v = x(first + i, k), d = v - m[0][k];
      if (deviations) {
        store(deviations + (2 * i + k) * lanes<T>, d);
        store(scaled + (2 * i + k) * lanes<T>, d * c.k2[i]);
      }
      const V d2 = d * d, vw = v * c.w[i];
      V &s2 = m[4][k], &s3 = m[5][k], &s4 = m[6][k];
      if constexpr (level == levelAll) {
        s4 = ((d2 * d2 * c.c4[i] + s4) + s2 * d2 * c.k6[i]) + s3 * d * c.k4[i];
        s3 = (d2 * d * c.c3[i] + s3) + s2 * d * c.k3[i];
      }
      if constexpr (level >= levelVariance) s2 = d2 * c.k2[i] + s2;
      V power = vw;
      for (int order = 0; order < (level == levelAll ? 4 : level == levelSquares ? 2 : 1); ++order) {
        m[order][k] = power * c.a[i] + m[order][k] * c.b[i];
        power = power * v;
      }
    }
  }
  for (int kind = 0; kind < kinds; ++kind)
    for (int k = 0; k < count; ++k) store(running.moments[kind] + j + k * lanes<T>, m[kind][k]);
}

// products(j, k) += scaled(j) * deviation(k), observation after observation, for the variables of a strip j
// against those of a strip k.
template <class T>
void addProducts(int rows, const T* scaled, const T* deviations, T* products, std::int64_t size) {
  using V = Vector<T>;
  constexpr int strip = 2 * lanes<T>, columns = 4;  // as many sums as fit into the registers
  for (int first = 0; first < strip; first += columns) {
    V sums[columns][2];
    for (int k = 0; k < columns; ++k)
      for (int half = 0; half < 2; ++half)
        load(products + (first + k) * size + half * lanes<T>, sums[k][half]);
    for (int i = 0; i < rows; ++i) {
      V lower, upper;
      load(scaled + i * strip, lower);
      load(scaled + i * strip + lanes<T>, upper);
      for (int k = 0; k < columns; ++k) {
        const T d = deviations[i * strip + first + k];
        sums[k][0] += lower * d;
        sums[k][1] += upper * d;
      }
    }
    for (int k = 0; k < columns; ++k)
      for (int half = 0; half < 2; ++half)
        store(products + (first + k) * size + half * lanes<T>, sums[k][half]);
  }
}

// Scratch for the deviations of a tile, when products are wanted.
template <class T>
std::int64_t onePassScratch(std::int64_t p) {
  return 2 * tile * Running<T>::room(p);
}

template <Level level, class T>
void foldOnePass(const Observations<const T>& x, const T* weights, std::int64_t p, std::int64_t first,
                 std::int64_t end, const Running<T>& running, T* scratch) {
  constexpr int strip = 2 * lanes<T>;
  while (weights && first < end && weights[first] == 0) ++first;
  T *const deviations = running.products ? scratch : nullptr, *const scaled = scratch + tile * running.size;
  Coefficients<T> c;
  for (; first < end; first += tile) {
    const int rows = std::min<std::int64_t>(tile, end - first);
    c.prepare(weights ? weights + first : nullptr, rows, running, level == levelAll);
    forStrips(x, p, [&](const auto& source, std::int64_t j, auto count) {
      foldStrip<level, count>(c, rows, source, first, running, j,
                              deviations ? deviations + tile * j : nullptr, scaled + tile * j);
    });
    if (!deviations) continue;
    for (std::int64_t k = 0; k < p; k += strip)
      for (std::int64_t j = 0; j <= k; j += strip)
        addProducts(rows, scaled + tile * j, deviations + tile * k, running.products + j + k * running.size,
                    running.size);
  }
}
