// The functions of single complex doubles in extended precision...
#pragma once
#include <cmath>
#include <limits>

#include "common/simd.hpp"

namespace vecmath {

// Rounds to double. The x87 unit keeps its exception flags to itself: those of an overflow and an underflow
// are raised again where vector arithmetic has them.
inline double toDouble(long double x) {
  using Limits = std::numeric_limits<double>;
  const double r = static_cast<double>(x);
  if (std::isinf(r) && !std::isinf(x)) raise(opaque(Limits::max()) * Limits::max());
  if (x != 0 && std::fabs(r) < Limits::min()) raise(opaque(Limits::min()) * Limits::min());
  return r;
}

}  // namespace vecmath
