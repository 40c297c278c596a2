// Inversion: a uniform number u becomes the smallest value whose cumulative probability lies above it.
//
// For values below the mode it is enough that the cumulative probability equals u. To search all in one way,
// those sums are made larger by one unit in the last place: they lie above u exactly when they were not
// below.
#pragma once
#include "rng/distributions/frame.hpp"

namespace rng {

// The bits of the sums as integers, which compare like the sums. `size` is a power of 2 above their number;
// what is left of it lies above every u.
template <std::int32_t size>
struct Sums {
  std::int64_t sum[size];

  Sums(const double* sums, std::int32_t count, std::int32_t mode) {
    for (std::int32_t k = 0; k < count; ++k) sum[k] = std::bit_cast<std::int64_t>(sums[k]) + (k < mode);
    std::fill(sum + count, sum + size, std::bit_cast<std::int64_t>(2.0));
  }
};

template <std::int32_t size>
WIDEST void search(const Sums<size>& sums, std::int32_t n, const double* u, std::int32_t* r) {
  for (std::int32_t k = 0; k < n; ++k) {
    const std::int64_t next = std::bit_cast<std::int64_t>(u[k]) + 1;
    std::int64_t below = 0;
#pragma GCC unroll 8
    for (std::int64_t step = size / 2; step != 0; step /= 2)
      below += step & ((sums.sum[below + step - 1] - next) >> 63);  // compilers would branch on a comparison
    r[k] = static_cast<std::int32_t>(below);
  }
}

// The same for one number, which doesn't pay for a copy of the sums.
inline std::int32_t searchOnce(const double* sums, std::int32_t count, std::int32_t mode, double u) {
  const std::int64_t next = std::bit_cast<std::int64_t>(u) + 1;
  const auto isBelow = [&](std::int32_t k) {
    return std::bit_cast<std::int64_t>(sums[k]) + (k < mode) < next;
  };
  std::int32_t below = 0;
  for (std::int32_t left = count; left > 0;) {
    const std::int32_t half = (left + 1) / 2;
    below += -isBelow(below + half - 1) & half;
    left -= half;
  }
  return below;
}

// past(u) is the value of a number beyond all sums. In calls for few numbers it gets them in ascending order.
template <std::int32_t size, std::int32_t block, class Past>
std::int32_t invertSums(StreamHeader* stream, std::int32_t n, std::int32_t* r, const double* table,
                        std::int32_t count, std::int32_t mode, Past past) {
  if (n < 1) return 0;
  if (__builtin_constant_p(n) && n == 1) {
    double u;
    const std::int32_t status = draw(stream, 1, &u);
    if (status < 0) return status;
    r[0] = searchOnce(table, count, mode, u);
    if (r[0] >= count) [[unlikely]]
      r[0] = past(u);
    return status;
  }
  const Sums<size> sums(table, count, mode);
  return inParts<block>(n, [&](std::int64_t start, auto m) {
    double u[m.most];
    const std::int32_t status = draw(stream, m, u);
    if (status < 0) return status;
    std::int32_t* const values = r + start;
    search(sums, m, u, values);
    std::int32_t far[Few::most], farCount = 0;
    for (std::int32_t k = 0; k < m; ++k)
      if (values[k] >= count) [[unlikely]] {
        if constexpr (m.most > Few::most)
          values[k] = past(u[k]);
        else
          far[farCount++] = k;
      }
    std::sort(far, far + farCount, [&](std::int32_t j, std::int32_t k) { return u[j] < u[k]; });
    for (std::int32_t j = 0; j < farCount; ++j) values[far[j]] = past(u[far[j]]);
    return status;
  });
}

}  // namespace rng
