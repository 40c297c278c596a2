// How many of a number of trials fall into each category. Independent Poisson numbers of a slightly smaller
// total come close to it; the trials that are then missing are drawn one by one. (Davis)
#include "rng/distributions/frame.hpp"

namespace rng {
namespace {

bool areProbabilities(std::int32_t k, const double* p) {
  double sum = 0;
  for (std::int32_t i = 0; i < k; ++i) {
    if (!(p[i] >= 0)) return false;
    sum += p[i];
  }
  return sum >= 0.999 && sum <= 1.001;
}

// Counts `trials` of them in `row`, each by one uniform number.
std::int32_t drawOneByOne(StreamHeader* stream, std::int32_t trials, std::int32_t* row, std::int32_t k,
                          const double* sums) {
  // Numbers beyond all sums count in the last category that has a probability.
  const std::int32_t last = std::lower_bound(sums, sums + k, sums[k - 1]) - sums;
  const std::int32_t first = std::upper_bound(sums, sums + k, 0.0) - sums;
  constexpr std::int32_t block = 1024;
  return inParts(trials, block, [=](std::int64_t, std::int32_t m) {
    double u[block];
    const std::int32_t status = draw(stream, m, u);
    for (std::int32_t i = 0; status >= 0 && i < m; ++i)
      ++row[std::clamp(static_cast<std::int32_t>(std::lower_bound(sums, sums + k, u[i]) - sums), first,
                       last)];
    return status;
  });
}

std::int32_t drawRow(StreamHeader* stream, std::int32_t* row, std::int32_t trials, std::int32_t k,
                     const double* means, const double* sums) {
  if (k >= 16 * std::int64_t{trials}) {
    std::fill_n(row, k, 0);
    return drawOneByOne(stream, trials, row, k, sums);
  }
  std::int64_t drawn;
  do {
    const std::int32_t status = _eboiRngPoissonV(0, stream, k, row, means);
    if (status < 0) return status;
    drawn = 0;
    for (std::int32_t i = 0; i < k; ++i) drawn += row[i];
  } while (drawn > trials);
  std::int32_t missing = static_cast<std::int32_t>(trials - drawn);
  // Many that are missing are such a row again.
  if (missing > 100 && missing > 4 * std::int64_t{k}) {
    const Buffer<std::int32_t> more(k);
    const Buffer<double> fewer(k);
    if (!more || !fewer) return RngStatusNoMemory;
    const double root = std::sqrt(double(missing));
    const double total = root >= k ? missing - k : missing - root - std::sqrt(k - root);
    double before = 0;
    for (std::int32_t i = 0; i < k; ++i) {
      fewer[i] = total * (sums[i] - before);
      before = sums[i];
    }
    const std::int32_t status = drawRow(stream, more.data(), missing, k, fewer.data(), sums);
    for (std::int32_t i = 0; i < k && status >= 0; ++i) row[i] += more[i];
    return status;
  }
  return drawOneByOne(stream, missing, row, k, sums);
}

}  // namespace
}  // namespace rng

using namespace rng;

std::int32_t _eboiRngMultinomial(std::int32_t, StreamHeader* stream, std::int32_t n, std::int32_t* r,
                                 std::int32_t trials, std::int32_t k, const double* p) {
  if (trials == 0) {
    std::fill_n(r, std::max<std::int64_t>(0, std::int64_t{n} * k), 0);
    return 0;
  }
  if (k <= 0 || !areProbabilities(k, p)) return RngStatusBadProbabilities;
  if (k == 1) {
    std::fill_n(r, std::max(n, 0), trials);
    return 0;
  }
  const Buffer<double> scratch(2 * std::int64_t{k});
  if (!scratch) return RngStatusNoMemory;
  double *const means = scratch.data(), *const sums = means + k;
  const double root = std::sqrt(double(trials));
  const double total = root >= k ? trials - k : trials - root - std::sqrt(k - root);
  double sum = 0;
  for (std::int32_t i = 0; i < k; ++i) {
    means[i] = total * p[i];
    sums[i] = sum += p[i];
  }
  std::int32_t status = 0;
  for (std::int32_t j = 0; j < n && status >= 0; ++j)
    status = drawRow(stream, r + std::int64_t{j} * k, trials, k, means, sums);
  return status;
}
