// Poisson numbers that have a mean each, from one normal number each: polynomials for means from 1/16 on,
// and below that a walk along the cumulative probabilities.
#include "rng/distributions/frame.hpp"
#include "tables/poisson.hpp"

namespace rng {
namespace {

constexpr std::int32_t block = 2048;
constexpr double least = 0.0625;

// Four polynomials of t for the powers of x
double powers(const double* row, double t, double x) {
  double sum = 0;
  for (std::int32_t power = 4; power > 0; --power) {
    const double* const c = row + 4 * power;
    sum = c[0] + t * (c[1] + t * (c[2] + t * c[3])) + x * sum;
  }
  return x * sum;
}

inline std::int32_t fromNormal(double x, double mean) {
  constexpr std::int32_t last = std::size(poissonVaryingRows) - 1;
  const std::uint64_t bits = std::bit_cast<std::uint64_t>(mean);
  const double* const row = poissonVaryingRows[std::min(static_cast<std::int32_t>(bits >> 52) - 1019, last)];
  const double t = std::bit_cast<double>((bits & 0xFFFFFFFFFFFFF) | 0x3FF0000000000000) - 1;
  const double y =
      1 + mean + row[0] + row[1] * t + powers(row, t, x) * (std::sqrt(mean) + row[2] + row[3] * t);
  return y < INT32_MAX ? static_cast<std::int32_t>(std::max(y, 0.0)) : INT32_MAX;
}

// `between` is the probability between -x and x, uniform as x is normal.
std::int32_t fromUniform(float between, double mean) {
  const double u = std::abs(double(between)) *
                   (((0.16669916415448055 * mean + 0.49999555884885266) * mean + 1.000000235204182) * mean +
                    0.9999999978976929);
  std::int32_t k = 0;
  for (double sum = 1, term = 1; static_cast<float>(sum) < u && k < 11; sum += term) term *= mean / ++k;
  return k;
}

}  // namespace
}  // namespace rng

using namespace rng;

std::int32_t _eboiRngPoissonV(std::int32_t, StreamHeader* stream, std::int32_t n, std::int32_t* r,
                              const double* mean) {
  return inParts<block>(n, [&](std::int64_t start, auto m) {
    float x[m.most], small[m.most];
    const std::int32_t status = _ebosRngGaussian(2, stream, m, x, 0, 1);
    if (status < 0) return status;
    const double* const means = mean + start;
    std::int32_t* const values = r + start;
    std::int32_t smalls = 0;
    for (std::int32_t k = 0; k < m; ++k) {
      small[smalls] = x[k] * 0.70710677f;
      smalls += !(means[k] >= least);
    }
    if (smalls > 0) callKernel(zyn_arq_kernel_sErf_ttab, slotLA, smalls, small, small);
    const float* next = small;
    for (std::int32_t k = 0; k < m; ++k)
      values[k] = means[k] >= least ? fromNormal(x[k], means[k]) : fromUniform(*next++, means[k]);
    return status;
  });
}
