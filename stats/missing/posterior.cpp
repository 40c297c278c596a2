// With a prior of weight t, mean m0, d degrees of freedom and products S, and completed data of n
// observations with mean m and products nV,
//
//   covariance ~ inverse Wishart, of d + n degrees of freedom and the products
//                S + n V + (n t / (n + t)) (m - m0)(m - m0)' = L L',
//   mean       ~ normal, about (n m + t m0) / (n + t) with that covariance over n + t.
//
// A factor U with U'U ~ Wishart has normal numbers above its diagonal and roots of sums of squares of them on
// it. L U^-1 then is a factor of the covariance.
#include "stats/missing/posterior.hpp"

#include <cmath>

#include "stats/common/linear_algebra.hpp"
#include "stats/common/sum.hpp"

namespace stats {
namespace {

constexpr std::int64_t batch = 1024;

// The root of the sum of squares of so many numbers
std::int32_t drawRoot(StreamHeader* stream, std::int64_t count, double* numbers, double& root) {
  double total = 0;
  for (std::int64_t now; count > 0; count -= now) {
    now = std::min(count, batch);
    if (const std::int32_t status = drawNormal(stream, now, numbers)) return status;
    total += sum<double>(now, [=](std::int64_t i) { return numbers[i] * numbers[i]; });
  }
  root = std::sqrt(total);
  return SSStatusOk;
}

}  // namespace

std::int32_t drawNormal(StreamHeader* stream, std::int64_t count, double* numbers) {
  constexpr std::int32_t byInverse = 2;
  for (std::int64_t now; count > 0; count -= now, numbers += now) {
    now = std::min<std::int64_t>(count, 1 << 30);
    if (const std::int32_t status = _ebodRngGaussian(byInverse, stream, now, numbers, 0, 1)) return status;
  }
  return SSStatusOk;
}

Posterior::Posterior(std::int64_t p)
    : p_(p), factor_(p * p), bartlett_(p * p), numbers_(std::max({batch, p, p * (p - 1) / 2})) {}

std::int32_t Posterior::draw(const Prior& prior, std::int64_t n, StreamHeader* stream,
                             Normal& distribution) const {
  using Algebra = LinearAlgebra<double>;
  double *const mean = distribution.mean.data(), *const covariance = distribution.covariance.data();
  double *const factor = factor_.data(), *const bartlett = bartlett_.data(), *const numbers = numbers_.data();
  const double total = n + prior.weight, shared = n * prior.weight / total;
  for (std::int64_t k = 0; k < p_; ++k)
    for (std::int64_t j = 0; j < p_; ++j) {
      const double* const before = prior.distribution.mean.data();
      factor[j + k * p_] = prior.distribution.covariance[j + k * p_] + n * covariance[j + k * p_] +
                           shared * (mean[j] - before[j]) * (mean[k] - before[k]);
    }
  for (std::int64_t j = 0; j < p_; ++j)
    mean[j] = (n * mean[j] + prior.weight * prior.distribution.mean[j]) / total;

  std::fill_n(bartlett, p_ * p_, 0.0);
  for (std::int64_t j = 0; j < p_; ++j)
    if (drawRoot(stream, prior.degrees + n - j, numbers, bartlett[j + j * p_]))
      return SSStatusNoPosteriorNumbers;
  if (drawNormal(stream, p_ * (p_ - 1) / 2, numbers)) return SSStatusNoPosteriorNumbers;
  for (std::int64_t k = 1, next = 0; k < p_; ++k)
    for (std::int64_t j = 0; j < k; ++j) bartlett[j + k * p_] = numbers[next++];
  if (drawNormal(stream, p_, numbers)) return SSStatusNoPosteriorNumbers;

  std::int64_t info;
  Algebra::potrf("L", &p_, factor, &p_, &info);
  if (info != 0) return SSStatusPosteriorNotPositive;
  for (std::int64_t k = 1; k < p_; ++k) std::fill_n(factor + k * p_, k, 0.0);
  Algebra::trtri("U", "N", &p_, bartlett, &p_, &info);
  if (info != 0) return SSStatusPosteriorNotInverted;
  const double one = 1, zero = 0, scale = 1 / std::sqrt(total);
  const std::int64_t step = 1;
  Algebra::trmm("R", "U", "N", "N", &p_, &p_, &one, bartlett, &p_, factor, &p_);
  Algebra::gemv("N", &p_, &p_, &scale, factor, &p_, numbers, &step, &one, mean, &step);
  Algebra::syrk("U", "N", &p_, &p_, &one, factor, &p_, &zero, covariance, &p_);
  for (std::int64_t k = 0; k < p_; ++k)
    for (std::int64_t j = 0; j < k; ++j) covariance[k + j * p_] = covariance[j + k * p_];
  return SSStatusOk;
}

}  // namespace stats
