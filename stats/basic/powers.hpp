// Sums of powers, for the methods that don't follow the mean: of the observations themselves, and of their
// deviations from given means. The raw moments are turned into sums first and back into means at the end.
//
// Products come from the matrix products of the core library, a block of observations at a time while the
// cache holds it. They are those of the observations, and become those of the deviations by
//
//   sum of w (x - m)(x - m)' = sum of w x x' - W m m'.
#pragma once
#include "stats/basic/running.hpp"
#include "stats/basic/source.hpp"
#include "stats/common/linear_algebra.hpp"

// Raw moments up to order `raw` and, if `central` is not 0, central sums up to that order about given means,
// which stand where the first raw moment would. Each power is the one before times its base.
template <int raw, int central, class T>
void foldPowers(const Observations<const T>& x, const T* weights, std::int64_t p, std::int64_t first,
                std::int64_t end, const Running<T>& running, T*) {
  using V = Vector<T>;
  constexpr int firstRaw = central ? 2 : 1;
  const auto scaleRaw = [&](T factor) {
    for (int order = firstRaw; order <= raw; ++order)
      for (std::int64_t j = 0; j < running.size; ++j) running.moments[order - 1][j] *= factor;
  };
  if (running.weight() > 0) scaleRaw(running.weight());
  while (weights && first < end && weights[first] == 0) ++first;
  if (!weights) {
    running.weight() += static_cast<T>(end - first);
    running.squares() += static_cast<T>(end - first);
  }
  for (std::int64_t next; first < end; first = next) {
    next = std::min(first + tile, end);
    forStrips(x, p, [&](const auto& source, std::int64_t j, auto count) {
      V m[kinds][count];
      for (int kind = 0; kind < kinds; ++kind)
        for (int k = 0; k < count; ++k) load(running.moments[kind] + j + k * lanes<T>, m[kind][k]);
      for (std::int64_t i = first; i < next; ++i)
        for (int k = 0; k < count; ++k) {
          const V v = source(i, k), d = v - m[0][k];
          const T w = weights ? weights[i] : 1;
          V power = v * w;
          for (int order = 1; order <= raw; ++order, power = power * v)
            if (order >= firstRaw) m[order - 1][k] += power;
          power = d * w;
          for (int order = 2; order <= central; ++order) m[order + 2][k] += power = power * d;
        }
      for (int kind = 0; kind < kinds; ++kind)
        for (int k = 0; k < count; ++k) store(running.moments[kind] + j + k * lanes<T>, m[kind][k]);
    });
    for (std::int64_t i = first; weights && i < next; ++i) {
      running.weight() += weights[i];
      running.squares() += weights[i] * weights[i];
    }
  }
  if (running.weight() > 0) scaleRaw(1 / running.weight());
}

// products += factor m m'
template <class T>
void addSquareOfMean(const Running<T>& running, T factor) {
  if (factor == 0) return;
  const T* const m = running.moments[0];
  for (std::int64_t k = 0; k < running.size; ++k)
    for (std::int64_t j = 0; j <= k; ++j) running.products[j + k * running.size] += factor * m[k] * m[j];
}

// Sums of products over the observations of a block, whose matrix the core library reads by columns.
template <class T>
struct Block {
  Observations<const T> x;
  std::int64_t first, count;

  bool turned() const { return x.observationStep == 1; }  // observations down, variables across
  const char* plain() const { return turned() ? "T" : "N"; }
  const char* transposed() const { return turned() ? "N" : "T"; }
  std::int64_t step() const { return turned() ? x.variableStep : x.observationStep; }
  const T* variable(std::int64_t j) const { return &x(j, first); }
};

// products(j, k) += sum of x(j) x(k), for columns k from `left` to `right` - 1 and j <= k
template <class T>
void addProducts(const Block<T>& x, std::int64_t left, std::int64_t right, const Running<T>& running) {
  const std::int64_t width = right - left, step = x.step();
  T* const products = running.products + left * running.size;
  const T one = 1;
  LinearAlgebra<T>::gemm(x.plain(), x.transposed(), &left, &width, &x.count, &one, x.variable(0), &step,
                         x.variable(left), &step, &one, products, &running.size);
  LinearAlgebra<T>::syrk("U", x.plain(), &width, &x.count, &one, x.variable(left), &step, &one,
                         products + left, &running.size);
}

// The same with weights, for all columns; `scratch` has room for the block.
template <class T>
void addWeightedProducts(const Block<T>& x, const T* weights, std::int64_t p, const Running<T>& running,
                         T* scratch) {
  const Observations<T> scaled(scratch, p, x.count, x.turned());
  const auto scale = [&](std::int64_t j, std::int64_t i) {
    scaled(j, i) = x.x(j, x.first + i) * weights[x.first + i];
  };
  if (x.turned())
    for (std::int64_t j = 0; j < p; ++j)
      for (std::int64_t i = 0; i < x.count; ++i) scale(j, i);
  else
    for (std::int64_t i = 0; i < x.count; ++i)
      for (std::int64_t j = 0; j < p; ++j) scale(j, i);
  const Block<T> left{{scratch, p, x.count, x.turned()}, 0, x.count};
  const std::int64_t step = x.step(), leftStep = left.step();
  const T one = 1;
  LinearAlgebra<T>::gemm(x.plain(), x.transposed(), &p, &p, &x.count, &one, scratch, &leftStep, x.variable(0),
                         &step, &one, running.products, &running.size);
}

// Half a megabyte of cache at most, with the weighted copy.
template <class T>
std::int64_t blockLength(std::int64_t p, bool weighted) {
  constexpr std::int64_t bytes = 262144, least = 64;
  return std::max<std::int64_t>(least, bytes / (sizeof(T) * p * (weighted ? 2 : 1)));
}
