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
template <class T, int count>
struct ScatteredStrip {
  const T* variable[count * lanes<T>];
  std::int64_t step;

  ScatteredStrip(const Observations<const T>& x, std::int64_t j) : step(x.observationStep) {
    for (int lane = 0; lane < count * lanes<T>; ++lane) variable[lane] = &x(std::min(j + lane, x.p - 1), 0);
  }
  Vector<T> operator()(std::int64_t i, int k) const {
    Vector<T> v;
    for (int lane = 0; lane < lanes<T>; ++lane) v[lane] = variable[k * lanes<T> + lane][i * step];
    return v;
  }
};
// The same where the values of an observation stand together.
template <class T>
struct DenseStrip {
  const T* first;
  std::int64_t step;

  DenseStrip(const Observations<const T>& x, std::int64_t j) : first(&x(j, 0)), step(x.observationStep) {}
  Vector<T> operator()(std::int64_t i, int k) const {
    Vector<T> v;
    load(first + i * step + k * lanes<T>, v);
    return v;
  }
};

// Calls fold(strip, j, count) for all strips, `count` being a constant: two vectors, or one when there are no
// more variables than that. The observations come as a copy, which no store can change.
template <class T, class F>
void forStrips(const Observations<const T> x, const F& fold) {
  constexpr std::integral_constant<int, 1> one;
  constexpr std::integral_constant<int, 2> two;
  if (x.p == lanes<T> && x.variableStep == 1) return fold(DenseStrip<T>(x, 0), 0, one);
  if (x.p <= lanes<T>) return fold(ScatteredStrip<T, 1>(x, 0), 0, one);
  for (std::int64_t j = 0; j < x.p; j += 2 * lanes<T>)
    if (x.variableStep == 1 && j + 2 * lanes<T> <= x.p)
      fold(DenseStrip<T>(x, j), j, two);
    else
      fold(ScatteredStrip<T, 2>(x, j), j, two);
}

}  // namespace stats
