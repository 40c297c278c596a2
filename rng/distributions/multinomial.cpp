// How many of a number of trials fall into each category. Independent Poisson numbers of a slightly smaller
// total come close to it; the trials that are missing after some rounds are drawn one by one. (Davis)
#include <numeric>

#include "common/room.hpp"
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

// Counts `trials` of them in `row`, each by one uniform number. Not inline: its numbers would stay on the
// stack beside those of the Poisson routine.
[[gnu::noinline]] std::int32_t drawOneByOne(StreamHeader* stream, std::int32_t trials, std::int32_t* row,
                                            std::int32_t k, const double* sums) {
  // Numbers beyond all sums count in the last category that has a probability.
  const std::int32_t last = std::lower_bound(sums, sums + k, sums[k - 1]) - sums;
  const std::int32_t first = std::upper_bound(sums, sums + k, 0.0) - sums;
  constexpr std::int32_t block = 1024;
  return inParts(trials, block, [&](std::int64_t, std::int32_t m) {
    double u[block];
    const std::int32_t status = draw(stream, m, u);
    for (std::int32_t i = 0; status >= 0 && i < m; ++i)
      ++row[std::clamp(static_cast<std::int32_t>(std::lower_bound(sums, sums + k, u[i]) - sums), first,
                       last)];
    return status;
  });
}

// `more` and `means` are room for a number of each category.
std::int32_t drawRow(StreamHeader* stream, std::int32_t* row, std::int32_t trials, std::int32_t k,
                     const double* p, const double* sums, std::int32_t* more, double* means) {
  std::fill_n(row, k, 0);
  bool areMany = k < 16 * std::int64_t{trials};
  while (areMany) {
    const double root = std::sqrt(double(trials));
    const double total = root >= k ? trials - k : trials - root - std::sqrt(k - root);
    // The probabilities may add up to a little more than 1. As they are, no row might ever be small enough.
    const double scale = total / sums[k - 1];
    for (std::int32_t i = 0; i < k; ++i) means[i] = scale * p[i];
    std::int64_t drawn;
    do {
      const std::int32_t status = _eboiRngPoissonV(0, stream, k, more, means);
      if (status < 0) return status;
      drawn = std::accumulate(more, more + k, std::int64_t{0});
    } while (drawn > trials);
    for (std::int32_t i = 0; i < k; ++i) row[i] += more[i];
    // The trials that are missing are such a row again, unless they are few.
    trials -= static_cast<std::int32_t>(drawn);
    areMany = trials > 100 && trials > 4 * std::int64_t{k};
  }
  return drawOneByOne(stream, trials, row, k, sums);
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
  const Room<double, 256> scratch(2 * std::int64_t{k});  // small ones, since threads may have small stacks
  const Room<std::int32_t, 256> more(k);
  if (!scratch || !more) return RngStatusNoMemory;
  double *const means = scratch.data(), *const sums = means + k;
  std::partial_sum(p, p + k, sums);
  std::int32_t status = 0;
  for (std::int32_t j = 0; j < n && status >= 0; ++j)
    status = drawRow(stream, r + std::int64_t{j} * k, trials, k, p, sums, more.data(), means);
  return status;
}
