// Means and covariances as likely as the data make them.
#pragma once
#include "stats/missing/incomplete.hpp"
#include "zyn_rng.h"

namespace stats {

// Standard normal numbers. 0 or the negative status of the stream.
std::int32_t drawNormal(StreamHeader* stream, std::int64_t count, double* numbers);

// What is known before: a mean, as if from `weight` observations, and a covariance by its sum of products and
// its degrees of freedom.
struct Prior {
  double weight = 0;
  std::int64_t degrees;
  Normal distribution;
};

class Posterior {
 public:
  explicit Posterior(std::int64_t p);
  explicit operator bool() const { return factor_ && bartlett_ && numbers_; }

  // Draws another distribution in place of that of n completed observations. 0 or a negative status.
  std::int32_t draw(const Prior& prior, std::int64_t n, StreamHeader* stream, Normal& distribution) const;

 private:
  const std::int64_t p_;
  const Buffer<double> factor_, bartlett_, numbers_;
};

}  // namespace stats
