// Polynomials for tables: as close as the best ones but for a tenth, and without a search.
#pragma once
#include <vector>

#include "tools/real.hpp"

// The coefficients of the polynomial in (x - origin) / scale that goes through f at the Chebyshev points of
// [low, high].
template <class F>
std::vector<Real> fit(int degree, const Real& low, const Real& high, const Real& origin, const Real& scale,
                      F f) {
  const int count = degree + 1;
  std::vector<Real> x(count), difference(count), c(count);
  for (int i = 0; i < count; ++i) {
    const Real at = (low + high) / 2 + (high - low) / 2 * cos(Real::pi() * (2 * i + 1) / (2 * count));
    x[i] = (at - origin) / scale;
    difference[i] = f(at);
  }
  for (int order = 1; order < count; ++order)
    for (int i = count - 1; i >= order; --i)
      difference[i] = (difference[i] - difference[i - 1]) / (x[i] - x[i - order]);
  for (int i = count - 1; i >= 0; --i) {  // Newton's form, multiplied out from the inside
    for (int k = count - 1; k > 0; --k) c[k] = c[k - 1] - x[i] * c[k];
    c[0] = difference[i] - x[i] * c[0];
  }
  return c;
}
