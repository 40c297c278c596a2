// Means and covariances of groups of observations, and those of all groups pooled: the sums of the groups'
// products by the sum of their divisors.
//
// With deviations from the group's mean m, W and W2 the sums of its weights and of their squares, a group has
//
//   covariance = sum of w (x - m)(x - m)' / (W - W2/W).
#include <algorithm>
#include <cmath>

#include "common/threading.hpp"
#include "stats/basic/products.hpp"
#include "stats/common/groups.hpp"
#include "stats/common/symmetric.hpp"

namespace stats {
namespace {

// Takes groups into a running state, with sums in the place of the means.
template <class T>
class Accumulator {
 public:
  Accumulator(const Observations<const T>& x, const T* weights) : x_(x), weights_(weights) {}

  // `piece` is one more state.
  void take(Groups::Members members, const Running<T>& group, const Running<T>& piece, T* scratch) const {
    group.clear(false);
    if (members.count == 0) return;
    constexpr std::int64_t few = 200000;
    const bool isLong = members.count > longestPiece<T>, direct = !isLong && x_.n <= few;
    T* const origin = group.spare;
    bool far = false;
    // Sums of floats often lose digits. The first 16 mostly tell, and add at most an eighth to the time.
    if (sizeof(T) == sizeof(float) && group.products && members.count >= 128) {
      const Groups::Members some{members.first, 16};
      addDirectly(some, group, scratch);
      far = !keepsDigits(some, group, true, origin);
      group.clear(false);
    }
    if (!far) {
      std::fill_n(origin, x_.p, T(0));
      if (isLong)
        addPieces(members, group, piece, scratch, origin);
      else if (direct)
        addDirectly(members, group, scratch);
      else
        addRunning(members, group, scratch);
      if (!direct) multiplyMeans(group);
      if (keepsDigits(members, group, direct, origin)) return;
      group.clear(false);
    }
    addPieces(members, group, piece, scratch, origin);
    for (std::int64_t j = 0; j < x_.p; ++j) group.moments[moment::mean][j] += origin[j];
    multiplyMeans(group);
  }

 private:
  using V = Vector<T>;
  const Observations<const T> x_;
  const T* const weights_;

  T weight(std::int64_t i) const { return weights_ ? weights_[i] : 1; }
  // Some neighbouring variables of an observation. The last one stands in for those past it.
  V load(std::int64_t j, std::int64_t i) const {
    V v;
    for (int lane = 0; lane < lanes<T>; ++lane) v[lane] = x_(std::min(j + lane, x_.p - 1), i);
    return v;
  }
  // step(members, count) for a tile of them after the other. The next ones are fetched meanwhile where they
  // are few among many, which the processor doesn't foresee.
  template <class F>
  void forTiles(Groups::Members members, F step) const {
    const bool scattered = members.count < x_.n / 8 && x_.n * x_.p > 1 << 21;
    const std::int64_t line = x_.variableStep == 1 ? 64 / sizeof(T) : 1;
    for (std::int64_t k = 0, next = tile; k < members.count; k = next, next += tile) {
      for (std::int64_t i = next; scattered && i < std::min(next + tile, members.count); ++i)
        for (std::int64_t j = 0; j < x_.p; j += line) __builtin_prefetch(&x_(j, members.first[i]));
      step(members.first + k, static_cast<int>(std::min<std::int64_t>(tile, members.count - k)));
    }
  }

  void addDirectly(Groups::Members members, const Running<T>& group, T* scratch) const {
    const Deviations<T> factors(group, x_.p, scratch);
    T *const sums = group.moments[moment::mean], *const products = group.products;
    forTiles(members, [&](const std::int64_t* first, int count) {
      for (std::int64_t j = 0; j < x_.p; j += lanes<T>) {
        V sum;
        ::load(sums + j, sum);
        for (int k = 0; k < count; ++k) {
          const V value = load(j, first[k]), weighted = value * weight(first[k]);
          sum = sum + weighted;
          if (products) factors.store(j, k, weighted, value);
        }
        ::store(sums + j, sum);
      }
      if (products) factors.addProducts(count);
      addWeights(first, count, group);
    });
    const T inverse = 1 / group.weight();
    for (std::int64_t k = 0; products && k < x_.p; ++k) {
      T* const column = products + k * group.size;
      const T mean = inverse * sums[k];
      for (std::int64_t j = 0; j <= k; ++j) column[j] -= sums[j] * mean;
    }
  }

  void addPieces(Groups::Members members, const Running<T>& group, const Running<T>& piece, T* scratch,
                 const T* origin) const {
    for (std::int64_t count; members.count > 0; members.first += count, members.count -= count) {
      count = std::min(members.count, longestPiece<T>);
      piece.clear(false);
      addRunning({members.first, count}, piece, scratch, origin);
      merge(group, piece, false);
    }
  }

  // The usual mean is one weighted sum after the other. It drifts by some last digits, which a steady one of
  // the differences from an origin does not.
  void addRunning(Groups::Members members, const Running<T>& group, T* scratch,
                  const T* origin = nullptr) const {
    while (members.count > 0 && !(weight(*members.first) > 0)) ++members.first, --members.count;
    const Deviations<T> factors(group, x_.p, scratch);
    T* const means = group.moments[moment::mean];
    forTiles(members, [&](const std::int64_t* first, int count) {
      T before[tile], inverse[tile], total = group.weight();
      for (int k = 0; k < count; ++k) {
        before[k] = total;
        total += weight(first[k]);
        inverse[k] = 1 / total;
      }
      for (std::int64_t j = 0; j < x_.p; j += lanes<T>) {
        V mean, start{};
        ::load(means + j, mean);
        if (origin) ::load(origin + j, start);
        for (int k = 0; k < count; ++k) {
          const T w = weight(first[k]), factor = w * before[k] * inverse[k];
          const V value = load(j, first[k]) - start, deviation = value - mean;
          if (group.products) factors.store(j, k, deviation, deviation * factor);
          mean = origin ? mean + deviation * (w * inverse[k]) : (mean * before[k] + value * w) * inverse[k];
        }
        ::store(means + j, mean);
      }
      if (group.products) factors.addProducts(count);
      addWeights(first, count, group);
    });
  }

  void multiplyMeans(const Running<T>& group) const {
    for (std::int64_t j = 0; j < x_.p; ++j) group.moments[moment::mean][j] *= group.weight();
  }

  // False when a mean is so large beside the spread that direct sums have lost digits of it, or that the
  // drift of a running mean shows: it is a good origin then. A variable that never changes gets what belongs
  // to it instead. At these thresholds about five digits of floats are right, and nine of doubles.
  bool keepsDigits(Groups::Members members, const Running<T>& group, bool direct, T* origin) const {
    constexpr bool isDouble = sizeof(T) == sizeof(double);
    const T least = direct ? (isDouble ? 0x1p-20 : 0x1p-4) : (isDouble ? 0x1p-60 : 0x1p-26);
    bool kept = true;
    std::fill_n(origin, x_.p, T(0));
    for (std::int64_t j = 0; group.products && j < x_.p; ++j) {
      T* const column = group.products + j * group.size;
      T& sum = group.moments[moment::mean][j];
      const T mean = sum / group.weight(), value = x_(j, *members.first);
      if (!(column[j] < mean * sum * least)) continue;
      const bool constant = std::all_of(members.first, members.first + members.count,
                                        [=, this](std::int64_t i) { return x_(j, i) == value; });
      origin[j] = constant ? value : mean;
      kept = kept && constant;
      if (!constant) continue;
      sum = value * group.weight();
      std::fill_n(column, j, T(0));
      for (std::int64_t k = j; k < x_.p; ++k) group.products[j + k * group.size] = 0;
    }
    return kept;
  }

  void addWeights(const std::int64_t* first, int count, const Running<T>& group) const {
    for (int k = 0; k < count; ++k) {
      const T w = weight(first[k]);
      group.weight() += w;
      group.squares() += w * w;
    }
  }
};

// Writes means and covariances of the selected variables. Means and full matrices keep each variable's place,
// packed matrices are squeezed together.
template <class T>
class Output {
 public:
  explicit Output(const SSTask& task) : p_(*task.integers(SSParamDimension)), variables_(p_), count_(0) {
    if (variables_) count_ = Selection(task).list(p_, variables_.data());
  }
  explicit operator bool() const { return static_cast<bool>(variables_); }

  // Of sums and products
  void mean(const T* sums, T weight, T* means) const {
    const T factor = 1 / weight;
    for (std::int64_t k = 0; k < count_; ++k) means[variables_[k]] = sums[variables_[k]] * factor;
  }
  void covariance(const Running<T>& state, T divisor, T* values, SSMatrixStorage storage) const {
    const bool full = storage == SSMatrixFull;
    const Symmetric<T> matrix{values, full ? p_ : count_, storage};
    const T factor = 1 / divisor;
    for (std::int64_t b = 0; b < count_; ++b)
      for (std::int64_t a = 0; a <= b; ++a) {
        const std::int64_t j = variables_[a], k = variables_[b];
        matrix.set(full ? j : a, full ? k : b, state.products[j + k * state.size] * factor);
      }
  }

 private:
  const std::int64_t p_;
  const Buffer<std::int64_t> variables_;
  std::int64_t count_;
};

// What is wanted: by itself, or with the covariances
struct Wanted {
  bool pooledCovariance, groupCovariance, pooledMean, groupMean;

  explicit Wanted(std::uint64_t estimates)
      : pooledCovariance(estimates & SSEstimatePooledCovariance),
        groupCovariance(estimates & SSEstimateGroupCovariance),
        pooledMean(pooledCovariance || estimates & SSEstimatePooledMean),
        groupMean(groupCovariance || estimates & SSEstimateGroupMean) {}
  bool products() const { return pooledCovariance || groupCovariance; }
};

std::int32_t check(const SSTask* task, const Wanted& wanted, std::uint64_t methods) {
  if (!task) return SSStatusNoTask;
  if (const std::int32_t status = checkStorage(*task, SSParamObservationStorage)) return status;
  if (!task->has(SSParamGroupIndices)) return SSStatusNoGroupIndices;
  if (wanted.pooledMean && !task->has(SSParamPooledMean)) return missingStatus(SSParamPooledMean);
  if (wanted.pooledCovariance)
    for (const int id : {SSParamPooledCovarianceStorage, SSParamPooledCovariance})
      if (!task->has(id)) return missingStatus(id);
  if (wanted.groupMean && !task->has(SSParamGroupCovarianceIndices)) return SSStatusNoGroupIndices;
  if (wanted.groupMean && !task->has(SSParamGroupMeans)) return missingStatus(SSParamGroupMeans);
  if (wanted.groupCovariance)
    for (const int id : {SSParamGroupCovarianceStorage, SSParamGroupCovariances})
      if (!task->has(id)) return missingStatus(id);
  if (!(methods & SSMethodPooledCovariance)) return SSStatusBadMethod;
  if (*task->integers(SSParamDimension) < 1) return SSStatusBadDimension;
  if (!task->has(SSParamObservationCount)) return SSStatusBadObservationCount;
  return task->has(SSParamObservations) ? SSStatusOk : SSStatusNoObservations;
}

template <class T>
std::int32_t pooledCovariance(const SSTask* task, std::uint64_t estimates, std::uint64_t methods,
                              const zyn_threading* services) {
  const Wanted wanted(estimates);
  if (const std::int32_t status = check(task, wanted, methods)) return status;
  const Observations<const T> x = observationsOf<T>(*task);
  const CallerIntegers groupOf = task->integers(SSParamGroupIndices);
  std::int64_t last = 0;
  for (std::int64_t i = 0; i < x.n; ++i) {
    if (groupOf[i] < 0) return SSStatusBadGroupIndices;
    last = std::max(last, groupOf[i]);
  }
  if (last > std::int64_t{1} << 60) return SSStatusNoMemory;  // for a count of each group
  const Groups groups(x.n, last + 1, [&](std::int64_t i) { return groupOf[i]; });

  // Results of the groups that are wanted stand one after another.
  const CallerIntegers chosen = task->integers(SSParamGroupCovarianceIndices);
  const Buffer<std::int64_t> ranks(groups.count);
  const Output<T> output(*task);
  const std::int64_t threads = x.p <= 10 ? 1 : threadCount(services), pooled = 2 * threads;
  // For each thread a group and a piece of it, and then what is pooled
  const States<T> states(pooled + 1, x.p, wanted.products() ? pooled + 1 : 0, Deviations<T>::scratch(x.p));
  if (!groups || !ranks || !output || !states) return SSStatusNoMemory;
  std::int64_t rank = 0;
  for (std::int64_t g = 0; chosen && g < groups.count; ++g) {
    if (chosen[g] != 0 && chosen[g] != 1) return SSStatusBadGroupIndices;
    ranks[g] = chosen[g] ? rank++ : -1;
  }

  const Accumulator<T> accumulator(x, task->values<const T>(SSParamWeights));
  const Running<T> all = states[pooled];
  T divisors = 0;
  const auto storage = [&](int id) { return matrixStorage(task->word(id)); };
  runMergingTasks(services, groups.count, threads, [&](std::int64_t g, std::int64_t thread, auto alone) {
    const Running<T> group = states[thread];
    accumulator.take(groups[g], group, states[threads + thread], states.scratch(thread));
    const T *const sums = group.moments[moment::mean], weight = group.weight(),
                   divisor = weight - group.squares() / weight;
    if (wanted.groupMean && ranks[g] >= 0)
      output.mean(sums, weight, task->values<T>(SSParamGroupMeans) + ranks[g] * x.p);
    if (wanted.groupCovariance && ranks[g] >= 0) {
      const SSMatrixStorage form = storage(SSParamGroupCovarianceStorage);
      const std::int64_t size = Symmetric<T>{nullptr, x.p, form}.size();
      output.covariance(group, divisor, task->values<T>(SSParamGroupCovariances) + ranks[g] * size, form);
    }
    if (!wanted.pooledMean || weight == 0) return;  // a number that no observation has
    alone([&] {
      for (std::int64_t j = 0; j < x.p; ++j) all.moments[moment::mean][j] += sums[j];
      for (std::int64_t k = 0; wanted.pooledCovariance && k < x.p; ++k)
        for (std::int64_t j = 0; j <= k; ++j)
          all.products[j + k * all.size] += group.products[j + k * all.size];
      all.weight() += weight;
      divisors += divisor;
    });
  });
  if (wanted.pooledMean)
    output.mean(all.moments[moment::mean], all.weight(), task->values<T>(SSParamPooledMean));
  if (wanted.pooledCovariance)
    output.covariance(all, divisors, task->values<T>(SSParamPooledCovariance),
                      storage(SSParamPooledCovarianceStorage));
  return SSStatusOk;
}

}  // namespace
}  // namespace stats

using namespace stats;

std::int32_t _ebodSSPooledCovariance(SSTask* task, std::uint64_t estimates, std::uint64_t methods,
                                     const zyn_threading* services) {
  return pooledCovariance<double>(task, estimates, methods, services);
}
std::int32_t _ebosSSPooledCovariance(SSTask* task, std::uint64_t estimates, std::uint64_t methods,
                                     const zyn_threading* services) {
  return pooledCovariance<float>(task, estimates, methods, services);
}
