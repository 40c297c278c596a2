// The inverse error function to 100 digits and more, for tables and tests
#pragma once
#include <cmath>

#include "tools/real.hpp"

// The z with erfc z = w, by Newton's method. The last step is one of 300 bits and doubles the digits.
inline Real inverseErfc(const Real& w) {
  const long double goal = log(w).toLongDouble();
  long double z = goal < -1 ? std::sqrt(-goal) : (1 - w).toLongDouble();
  for (int i = 0; i < 20; ++i) {
    const long double step =
        std::erfc(z) * std::exp(z * z) * std::sqrt(M_PIl) / 2 * (std::log(std::erfc(z)) - goal);
    z += step;
    if (std::fabs(step) < 1e-9L * z) break;  // the next error is its square
  }
  const Real start(z), erfc = Real::call(mpfr_erfc, start);
  return start + (erfc - w) * exp(start * start) * sqrt(Real::pi()) / 2 * (1 - start * (erfc - w) / erfc);
}
