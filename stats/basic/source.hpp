// Observations as the folds read them: a strip of neighbouring variables at a time, as vectors.
#pragma once
#include "stats/basic/running.hpp"
#include "stats/common/observations.hpp"

namespace stats {

// Observations are taken in by this many at a time, so that what belongs to the observation is computed once,
// and what belongs to the variable stays in registers.
inline constexpr int tile = 64;

// Variables j .. j + count*lanes - 1 of one observation after the other. Past the last variable the last one
// stands in, whose results nobody reads.
template <class V, class T, int count>
struct ScatteredStrip {
  static constexpr int lanes = sizeof(V) / sizeof(T);
  const T* variable[count * lanes];
  std::int64_t step;

  ScatteredStrip(const Observations<const T>& x, std::int64_t j) : step(x.observationStep) {
    for (int lane = 0; lane < count * lanes; ++lane) variable[lane] = &x(std::min(j + lane, x.p - 1), 0);
  }
  [[gnu::always_inline]] void load(std::int64_t i, int k, V& v) const {
    for (int lane = 0; lane < lanes; ++lane) v[lane] = variable[k * lanes + lane][i * step];
  }
};
// The same where the values of an observation stand together.
template <class V, class T>
struct DenseStrip {
  const T* first;
  std::int64_t step;

  DenseStrip(const Observations<const T>& x, std::int64_t j) : first(&x(j, 0)), step(x.observationStep) {}
  [[gnu::always_inline]] void load(std::int64_t i, int k, V& v) const {
    std::memcpy(&v, first + i * step + k * (sizeof(V) / sizeof(T)), sizeof v);
  }
};

// Calls fold(strip, j, count) for all strips of vectors V from j on, `count` being a constant: `most`, but
// two at most where they don't stand together, or one when there are no more variables than that. The
// observations come as a copy, which no store can change.
template <class V, int most, class T, class F>
[[gnu::always_inline]] inline void forStrips(const Observations<const T> x, const F& fold,
                                             std::int64_t j = 0) {
  constexpr std::int64_t lanes = sizeof(V) / sizeof(T), size = most * lanes;
  constexpr std::integral_constant<int, 1> one;
  constexpr std::integral_constant<int, most> many;
  if (x.p == lanes && x.variableStep == 1) return fold(DenseStrip<V, T>(x, 0), 0, one);
  if (x.p <= lanes) return fold(ScatteredStrip<V, T, 1>(x, 0), 0, one);
  for (; x.variableStep == 1 && j + size <= x.p; j += size) fold(DenseStrip<V, T>(x, j), j, many);
  if constexpr (most > 2)
    forStrips<V, 2>(x, fold, j);
  else
    for (; j < x.p; j += size) fold(ScatteredStrip<V, T, most>(x, j), j, many);
}

}  // namespace stats
