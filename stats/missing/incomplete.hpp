// Observations with missing values, and the normal distribution that they are taken to have.
#pragma once
#include "common/bits.hpp"
#include "stats/common/groups.hpp"
#include "stats/common/observations.hpp"

namespace stats {

// Negative quiet NaNs mark what is missing.
template <class T>
bool isMissing(T value) {
  constexpr auto marker = sizeof(T) == sizeof(double) ? 0xFFF8000000000000 : 0xFFC00000;
  return (bits(value) & marker) == marker;
}

// A copy of the observations, one after another. Each variable is counted from the mean of its observed
// values and in units of their spread: neither data far from zero nor tiny or huge units then cost digits.
struct Incomplete {
  std::int64_t p, n, missing;  // variables, observations, missing values
  Buffer<double> rows;
  Buffer<double> center, unit;     // of each variable
  bool varies = true;              // every variable has different observed values
  Buffer<std::int64_t> offsets;    // n + 1: where an observation's part of the next begins
  Buffer<std::int64_t> variables;  // of the missing values, observation after observation
  Groups patterns;                 // observations that miss the same variables

  template <class T>
  Incomplete(const Observations<const T>& x, std::int64_t missing);
  explicit operator bool() const { return static_cast<bool>(patterns); }

  double* row(std::int64_t i) const { return rows.data() + i * p; }
  // use(observation, variable, value) for each missing value as it is filled in now, in the caller's units
  template <class F>
  void forMissing(F use) const {
    for (std::int64_t i = 0; i < n; ++i)
      for (std::int64_t k = offsets[i]; k < offsets[i + 1]; ++k) {
        const std::int64_t j = variables[k];
        use(i, j, center[j] + unit[j] * row(i)[j]);
      }
  }
};

struct Normal {
  std::int64_t p;
  Buffer<double> mean, covariance;  // p x p, both triangles

  explicit Normal(std::int64_t p) : p(p), mean(p), covariance(p * p) {}
  explicit operator bool() const { return mean && covariance; }
};

// Fills in missing values by what is known of their observation.
class Completion {
 public:
  explicit Completion(std::int64_t p);
  explicit operator bool() const { return precision_ && factor_ && open_ && deviations_ && part_; }

  // Each missing value gets its expectation and, with a standard normal number for each, a draw. Then the
  // distribution becomes that of the completed data, by the divisor n; without numbers it takes in what the
  // expectations leave open, and so is likelier than before. SSStatusConditionalNotPositive, with the
  // distribution as it was, when its covariance has no inverse.
  std::int32_t run(const Incomplete& data, const double* numbers, Normal& distribution);

 private:
  const std::int64_t p_;
  const Buffer<double> precision_, factor_, open_, deviations_, part_;

  bool invert(const double* covariance);
  void addOpen(const std::int64_t* variables, std::int64_t m, std::int64_t count);
};

}  // namespace stats
