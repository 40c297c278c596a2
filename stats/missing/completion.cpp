// With P the inverse of the covariance, missing values m of an observation whose others o are known have
//
//   the covariance  P_mm^-1,  and the mean  mean_m - P_mm^-1 P_mo (x_o - mean_o).
//
// The factor R, with P_mm = R R' and nothing below its diagonal, gives both: R'^-1 is the Cholesky factor of
// the covariance, and so a draw is mean_m + R'^-1 (z - R^-1 P_mo (x_o - mean_o)) for standard normal numbers
// z.
#include <cmath>

#include "stats/basic/mean.hpp"
#include "stats/common/linear_algebra.hpp"
#include "stats/missing/incomplete.hpp"

namespace stats {
namespace {

double dot(const double* a, const double* b, std::int64_t n) {
  double sums[4] = {};
  std::int64_t k = 0;
  for (; k + 4 <= n; k += 4)
    for (int lane = 0; lane < 4; ++lane) sums[lane] += a[k + lane] * b[k + lane];
  for (; k < n; ++k) sums[0] += a[k] * b[k];
  return (sums[0] + sums[2]) + (sums[1] + sums[3]);
}

// R of the m variables, by rows; false when there is none.
bool factorize(const double* precision, std::int64_t p, const std::int64_t* variables, std::int64_t m,
               double* r) {
  for (std::int64_t j = m - 1; j >= 0; --j) {
    const auto rest = [&](std::int64_t i) {
      return precision[variables[i] * p + variables[j]] -
             dot(r + i * m + j + 1, r + j * m + j + 1, m - 1 - j);
    };
    const double square = rest(j);
    if (!(square > 0)) return false;
    const double root = std::sqrt(square);
    r[j * m + j] = root;
    for (std::int64_t i = 0; i < j; ++i) r[i * m + j] = rest(i) / root;
  }
  return true;
}

// v becomes R'^-1 v.
void solveTransposed(const double* r, std::int64_t m, double* v) {
  for (std::int64_t a = 0; a < m; ++a) {
    v[a] /= r[a * m + a];
    for (std::int64_t b = a + 1; b < m; ++b) v[b] -= r[a * m + b] * v[a];
  }
}

}  // namespace

Completion::Completion(std::int64_t p)
    : p_(p), precision_(p * p), factor_(p * p), open_(p * p), deviations_(p), part_(p) {}

bool Completion::invert(const double* covariance) {
  std::int64_t info;
  double* const precision = precision_.data();
  std::copy_n(covariance, p_ * p_, precision);
  LinearAlgebra<double>::potrf("U", &p_, precision, &p_, &info);
  if (info == 0) LinearAlgebra<double>::potri("U", &p_, precision, &p_, &info);
  for (std::int64_t k = 0; k < p_; ++k)
    for (std::int64_t j = 0; j < k; ++j) precision[k + j * p_] = precision[j + k * p_];
  return info == 0;
}

std::int32_t Completion::run(const Incomplete& data, const double* numbers, Normal& distribution) {
  if (!invert(distribution.covariance.data())) return SSStatusConditionalNotPositive;
  const double* const mean = distribution.mean.data();
  double *const r = factor_.data(), *const d = deviations_.data(), *const part = part_.data();
  std::fill_n(open_.data(), p_ * p_, 0.0);
  for (std::int64_t g = 0; g < data.patterns.count; ++g) {
    const Groups::Members members = data.patterns[g];
    const std::int64_t first = data.offsets[*members.first], m = data.offsets[*members.first + 1] - first;
    const std::int64_t* const variables = data.variables.data() + first;
    if (m == 0) continue;
    if (!factorize(precision_.data(), p_, variables, m, r)) return SSStatusConditionalNotPositive;
    for (std::int64_t k = 0; k < members.count; ++k) {
      double* const row = data.row(members.first[k]);
      for (std::int64_t j = 0; j < p_; ++j) d[j] = row[j] - mean[j];
      for (std::int64_t a = 0; a < m; ++a) d[variables[a]] = 0;
      for (std::int64_t a = m - 1; a >= 0; --a)
        part[a] = (dot(precision_.data() + variables[a] * p_, d, p_) -
                   dot(r + a * m + a + 1, part + a + 1, m - 1 - a)) /
                  r[a * m + a];
      for (std::int64_t a = 0; a < m; ++a) part[a] = (numbers ? *numbers++ : 0) - part[a];
      solveTransposed(r, m, part);
      for (std::int64_t a = 0; a < m; ++a) row[variables[a]] = mean[variables[a]] + part[a];
    }
    if (!numbers) addOpen(variables, m, members.count);
  }

  const Observations<const double> completed(data.rows.data(), p_, data.n, false);
  if (const std::int32_t status = estimateMean<double>(completed, nullptr, nullptr, distribution.mean.data(),
                                                       distribution.covariance.data()))
    return status;
  for (std::int64_t k = 0; k < p_ * p_; ++k)
    distribution.covariance[k] = (distribution.covariance[k] + open_[k]) / data.n;
  return SSStatusOk;
}

// The covariance that is left to the missing values of `count` observations, column after column
void Completion::addOpen(const std::int64_t* variables, std::int64_t m, std::int64_t count) {
  double *const r = factor_.data(), *const column = part_.data();
  for (std::int64_t b = 0; b < m; ++b) {
    std::fill_n(column, m, 0.0);
    for (std::int64_t a = b; a >= 0; --a)
      column[a] = ((a == b) - dot(r + a * m + a + 1, column + a + 1, b - a)) / r[a * m + a];
    solveTransposed(r, m, column);
    for (std::int64_t a = 0; a < m; ++a) open_[variables[a] + variables[b] * p_] += count * column[a];
  }
}

}  // namespace stats
