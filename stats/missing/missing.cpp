// Simulated values for missing ones. A first estimate of the distribution, the likeliest one for what is
// observed, starts a chain that draws in turn the missing values by the distribution, and a distribution by
// the completed data.
#include <cmath>
#include <limits>

#include "stats/missing/posterior.hpp"

namespace stats {
namespace {

// Casting a NaN or an out-of-range number to an integer is undefined, so both give the lowest
// integer instead. That value then fails the lower bounds that callers apply: 1e30 iterations
// become the default 50, not a huge count. -2^63 also takes the second branch, which happens to be
// its exact value.
template <class T>
std::int64_t truncated(T value) {
  return std::fabs(value) < T(0x1p63) ? static_cast<std::int64_t>(value)
                                      : std::numeric_limits<std::int64_t>::min();
}

// The caller's five numbers, with defaults in place of unusable ones. `missing` is the number of
// marks found in the data, not given[4], which missingValues compares with it. `sets` has no
// default and is rejected there when below 1.
struct MissingParams {
  std::int64_t iterations, rounds;
  double accuracy;
  std::int64_t sets, missing;

  template <class T>
  MissingParams(const T* given, std::int64_t missing)
      : iterations(truncated(given[0])),
        rounds(truncated(given[1])),
        accuracy(given[2] <= 0 ? T(0.001) : given[2]),
        sets(truncated(given[3])),
        missing(missing) {
    if (iterations < 1) iterations = 50;
    if (rounds < 1) rounds = 30;
  }
};

// A mean and a covariance in the form of estimates, in the caller's units
template <class T>
void load(const Incomplete& data, const T* mean, const T* covariance, Normal& distribution) {
  // The estimates hold p means and then the upper triangle row by row, for p = 2 as c00, c01, c11.
  // Means are shifted and scaled like the rows of `data`, and a covariance is divided by the units
  // of both its variables. Both triangles are filled, since Normal keeps the full matrix.
  const std::int64_t p = data.p;
  for (std::int64_t j = 0; j < p; ++j) {
    distribution.mean[j] = (mean[j] - data.center[j]) / data.unit[j];
    for (std::int64_t k = j; k < p; ++k)
      distribution.covariance[j + k * p] = distribution.covariance[k + j * p] =
          *covariance++ / data.unit[j] / data.unit[k];
  }
}
template <class T>
void store(const Incomplete& data, const Normal& distribution, T* estimates) {
  // The inverse of load, in the same order. It writes p + p(p + 1) / 2 = p(p + 3) / 2 numbers, 9
  // for p = 3.
  const std::int64_t p = data.p;
  for (std::int64_t j = 0; j < p; ++j) *estimates++ = data.center[j] + data.unit[j] * distribution.mean[j];
  for (std::int64_t j = 0; j < p; ++j)
    for (std::int64_t k = j; k < p; ++k)
      *estimates++ = distribution.covariance[j + k * p] * data.unit[j] * data.unit[k];
}

// In the scaled units of Incomplete, mean 0 and variance 1 stand for the observed mean and spread
// of each variable, here without correlation. The identity always has an inverse, so a chain can
// start from it.
void standardize(Normal& distribution) {
  const std::int64_t p = distribution.p;
  std::fill_n(distribution.mean.data(), p, 0.0);
  std::fill_n(distribution.covariance.data(), p * p, 0.0);
  for (std::int64_t j = 0; j < p; ++j) distribution.covariance[j + j * p] = 1;
}

// Improves the distribution until it settles, or as long as its covariance has an inverse.
std::int32_t estimate(const Incomplete& data, const MissingParams& params, Completion& completion,
                      Normal& distribution) {
  const std::int64_t p = data.p;
  const Normal before(p);
  if (!before) return SSStatusNoMemory;
  // Each pass is a step of expectation maximization: without numbers, run fills in expectations
  // and refits the distribution in place, hence the copy to compare with.
  for (std::int64_t k = 0; k < params.iterations; ++k) {
    std::copy_n(distribution.mean.data(), p, before.mean.data());
    std::copy_n(distribution.covariance.data(), p * p, before.covariance.data());
    const std::int32_t status = completion.run(data, nullptr, distribution);
    // This isn't a failure here: run has left the distribution as it was, and impute deals with a
    // missing inverse in its first round.
    if (status == SSStatusConditionalNotPositive) break;
    if (status) return status;
    double change = 0;
    for (std::int64_t j = 0; j < p; ++j)
      change = std::max(change, std::fabs(distribution.mean[j] - before.mean[j]));
    for (std::int64_t j = 0; j < p * p; ++j)
      change = std::max(change, std::fabs(distribution.covariance[j] - before.covariance[j]));
    // The largest absolute change of a mean or covariance counts. Since variables are scaled by
    // their spread, one accuracy suits them whatever the caller's units.
    if (change < params.accuracy) break;
  }
  return SSStatusOk;
}

// Owns the generator for one call of impute. The seeds are fixed, so equal input repeats the same
// draws.
struct Stream {
  StreamHeader* header = nullptr;
  std::int32_t status;

  // An odd seed has the full period.
  Stream() {
    const std::uint32_t seeds[] = {1, 0x00040000};
    status = __eboNewStreamEx(&header, BrngMCG59, 2, seeds);
  }
  ~Stream() {
    if (header) __eboDeleteStream(&header);
  }
};

// Arrays of the caller, null when they are not to be used
template <class T>
struct MissingArrays {
  const T *initial, *prior;
  T *sets, *estimates;
  std::int64_t setSize = 0, estimateSize = 0;

  std::int32_t read(const SSTask& task, std::int64_t p) {
    const CallerIntegers initials = task.integers(SSParamInitialEstimateCount),
                         priors = task.integers(SSParamPriorCount),
                         setSizes = task.integers(SSParamSimulatedSetCount),
                         estimateSizes = task.integers(SSParamEstimateCount);
    // p means and p(p + 1) / 2 covariances. An initial estimate of another length is ignored
    // rather than reported, and a prior needs two more numbers, its weight and degrees.
    const std::int64_t size = p * (p + 3) / 2;
    initial = initials && *initials == size ? task.values<const T>(SSParamInitialEstimates) : nullptr;
    prior = priors && *priors >= size + 2 ? task.values<const T>(SSParamPrior) : nullptr;
    sets = task.values<T>(SSParamSimulatedSets);
    estimates = estimateSizes ? task.values<T>(SSParamEstimates) : nullptr;
    // The sets and their count must come together or not at all.
    if (sets && !setSizes) return SSStatusNoSimulatedSetCount;
    if (!sets && setSizes) return SSStatusNoSimulatedSets;
    if (sets) setSize = *setSizes;
    if (estimates) estimateSize = *estimateSizes;
    return estimates || setSize != 0 ? SSStatusOk : SSStatusNoMissingValueResults;
  }
  std::int32_t checkSizes(const MissingParams& params, std::int64_t p) {
    const std::int64_t size = p * (p + 3) / 2;
    // Two 64-bit factors can't overflow 128 bits. This check and the next need the parameters, so
    // they run after read.
    if (sets && static_cast<__int128>(params.sets) * params.missing != setSize)
      return SSStatusBadSimulatedSetCount;
    // A count of zero means that no estimates are wanted, and then the sets must be.
    if (estimateSize == 0) estimates = nullptr;
    if (!estimates) return setSize != 0 ? SSStatusOk : SSStatusNoMissingValueResults;
    // There is one estimate per round of each set. For p = 2, 3 sets and 30 rounds, 450 numbers
    // fit: 450 / 5 = 90 = 3 * 30. Dividing by the size keeps a third factor out of the product.
    const bool fits =
        estimateSize % size == 0 && static_cast<__int128>(params.sets) * params.rounds == estimateSize / size;
    return fits ? SSStatusOk : SSStatusBadEstimateCount;
  }
};

// `given` holds p means, the weight, the degrees, and then the packed covariance. Without it the
// mean and covariance stay zero. The caller must test the distribution, as its allocation may have
// failed.
template <class T>
Prior readPrior(const Incomplete& data, const T* given) {
  const std::int64_t p = data.p;
  Prior prior{0, p, Normal(p)};
  Normal& distribution = prior.distribution;
  if (!distribution) return prior;
  std::fill_n(distribution.mean.data(), p, 0.0);
  std::fill_n(distribution.covariance.data(), p * p, 0.0);
  if (!given) return prior;
  prior.weight = given[p] > 0 ? given[p] : 0;
  // At least p, also when the number is NaN or out of range, because truncated then returns the
  // lowest integer.
  prior.degrees = std::max(p, truncated(given[p + 1]));
  load(data, given, given + p + 2, distribution);
  return prior;
}

template <class T>
std::int32_t impute(const Observations<const T>& x, const Observations<T>& output,
                    const MissingParams& params, const MissingArrays<T>& arrays) {
  const std::int64_t p = x.p, n = x.n;
  const Incomplete data(x, params.missing);
  Normal distribution(p);
  Completion completion(p);
  const Posterior posterior(p);
  const Buffer<double> numbers(params.missing);
  if (!data || !distribution || !completion || !posterior || !numbers) return SSStatusNoMemory;
  const Prior prior = readPrior(data, arrays.prior);
  if (!prior.distribution) return SSStatusNoMemory;
  // The variance of equal values would shrink with every round until no digits are left.
  if (!data.varies && !arrays.prior) return SSStatusPosteriorNotPositive;
  const Stream stream;
  if (stream.status) return stream.status;

  standardize(distribution);
  if (arrays.initial) load(data, arrays.initial, arrays.initial + p, distribution);
  if (const std::int32_t status = estimate(data, params, completion, distribution)) return status;
  T *sets = arrays.sets, *estimates = arrays.estimates;
  // One chain runs through all sets: the distribution isn't reset, so a set continues from the
  // last draw of the one before. Each round draws the missing values, refits the distribution to
  // the completed data, and replaces that fit by a draw from the posterior.
  for (std::int64_t set = 0; set < params.sets; ++set) {
    for (std::int64_t round = 0; round < params.rounds; ++round) {
      if (drawNormal(stream.header, data.missing, numbers.data())) return SSStatusNoConditionalNumbers;
      std::int32_t status = completion.run(data, numbers.data(), distribution);
      // An estimate without an inverse can't start the chain. Independent variables can.
      if (status == SSStatusConditionalNotPositive && set == 0 && round == 0) {
        // The failed run changed neither the distribution nor the numbers, so the same numbers
        // serve again. Later rounds have no such fallback and return the status.
        standardize(distribution);
        status = completion.run(data, numbers.data(), distribution);
      }
      if (!status) status = posterior.draw(prior, n, stream.header, distribution);
      if (status) return status;
      if (!estimates) continue;
      store(data, distribution, estimates);
      estimates += p * (p + 3) / 2;
    }
    // A set takes the values of its last round only; the earlier rounds let the chain move away
    // from the previous set.
    if (sets)
      data.forMissing([&](std::int64_t, std::int64_t, double value) { *sets++ = static_cast<T>(value); });
  }
  // Only now, so that a failure leaves the missing values marked.
  data.forMissing(
      [&](std::int64_t i, std::int64_t j, double value) { output(j, i) = static_cast<T>(value); });
  return SSStatusOk;
}

template <class T>
std::int32_t missingValues(const SSTask* task, std::uint64_t methods) {
  if (!task) return SSStatusNoTask;
  const std::int64_t p = *task->integers(SSParamDimension);
  if (p < 1) return SSStatusBadDimension;
  if (checkStorage(*task, SSParamObservationStorage, exact)) return SSStatusBadStorage;
  for (const int id : {SSParamMissingValueParams, SSParamMissingValueParamCount})
    if (!task->has(id)) return missingStatus(id);
  if (*task->integers(SSParamMissingValueParamCount) != 5) return SSStatusBadMissingValueParamCount;
  MissingArrays<T> arrays;
  if (const std::int32_t status = arrays.read(*task, p)) return status;
  if (!(methods & SSMethodMissingValues)) return SSStatusBadMethod;
  if (!task->has(SSParamObservationCount)) return SSStatusBadObservationCount;
  if (!task->has(SSParamObservations)) return SSStatusNoObservations;

  const Observations<const T> x = observationsOf<T>(*task, exact);
  const T* const given = task->values<const T>(SSParamMissingValueParams);
  // A negative observation count is taken as zero, so no marks are found and the check for at
  // least one missing value rejects it.
  const MissingParams params(
      given, std::count_if(x.values, x.values + p * std::max<std::int64_t>(x.n, 0), isMissing<T>));
  // Floats can't tell all counts above 2^24 apart.
  if (std::trunc(given[4]) != static_cast<T>(params.missing)) return SSStatusBadMissingValueCount;
  if (params.sets < 1 || params.missing < 1) return SSStatusBadMissingValueParams;
  if (const std::int32_t status = arrays.checkSizes(params, p)) return status;
  // Input and output are both made from SSParamObservations. impute works on its own scaled copy
  // and writes here last.
  return impute(x, matrixOf<T>(*task, SSParamObservations, SSParamObservationStorage, exact), params, arrays);
}

}  // namespace
}  // namespace stats

using namespace stats;

std::int32_t _ebodSSMissingValues(SSTask* task, std::uint64_t, std::uint64_t methods, const zyn_threading*) {
  return missingValues<double>(task, methods);
}
std::int32_t _ebosSSMissingValues(SSTask* task, std::uint64_t, std::uint64_t methods, const zyn_threading*) {
  return missingValues<float>(task, methods);
}
