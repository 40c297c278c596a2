#include "vecmath/scalar/cdfnorm.hpp"

#include <algorithm>
#include <cmath>
#include <limits>

#include "common/bits.hpp"
#include "tables/erf.hpp"
#include "vecmath/frame/kernel.hpp"
#include "vecmath/scalar/extended.hpp"

namespace vecmath {

namespace {

// The tail beyond x >= 0
long double normalTail(double x) {
  const double square = (1 + x) * (1 + x), fourth = square * square;
  const int piece = std::min(21, static_cast<int>(bits(fourth) >> 52) - 1023);
  const auto& c = normalPieces[piece];
  const long double y = x - c[0];
  long double p = c[17];
  for (int k = 16; k > 0; --k) p = p * y + c[k];
  if (piece < 6) return p;
  // x² in two parts: that of half of its digits is exact.
  const long double head = static_cast<float>(x), rest = x - head;
  return p * extExp(head * head / -2, -(head + rest / 2) * rest);
}

template <class T>
int evaluate(T x, T least, T& y) {
  if (std::isnan(x)) {
    y = x * x;
    return noError;
  }
  if (std::isinf(x)) {
    y = x > 0;
    return noError;
  }
  if (x < least) {
    y = opaque(std::numeric_limits<T>::min()) * std::numeric_limits<T>::min();
    return underflow;
  }
  // Subnormal results are rounded once, and vanish where subnormal numbers count as zeros.
  y = static_cast<T>(x > 0 ? 1 - normalTail(x) : normalTail(-x)) * 1;
  return noError;
}

}  // namespace

int cdfNorm(double x, double& y) { return evaluate(x, -38.485408335567335, y); }
int cdfNorm(float x, float& y) { return evaluate(x, -14.1701851f, y); }

}  // namespace vecmath
