// Sums of many terms.
#pragma once
#include <algorithm>
#include <cstdint>

namespace stats {

// Of term(0) .. term(n-1), in sixteen sums side by side, and in pieces, so that floats keep their digits.
template <class T, class F>
T sum(std::int64_t n, F term) {
  constexpr int lanes = 16, piece = 4096;
  T total = 0;
  if (n < lanes) {
    for (std::int64_t i = 0; i < n; ++i) total += term(i);
    return total;
  }
  for (std::int64_t first = 0; first < n; first += piece) {
    const std::int64_t end = std::min(first + piece, n);
    T sums[lanes] = {};
    std::int64_t i = first;
    for (; i + lanes <= end; i += lanes)
      for (int lane = 0; lane < lanes; ++lane) sums[lane] += term(i + lane);
    for (; i < end; ++i) sums[0] += term(i);
    for (int half = lanes / 2; half > 0; half /= 2)
      for (int lane = 0; lane < half; ++lane) sums[lane] += sums[lane + half];
    total += sums[0];
  }
  return total;
}

}  // namespace stats
