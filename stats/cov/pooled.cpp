// Means and covariances of groups of observations, and those of all groups pooled: the sums of the groups'
// products by the sum of their divisors.
//
// With deviations from the group's mean m, W and W2 the sums of its weights and of their squares, a group has
//
//   covariance = sum of w (x - m)(x - m)' / (W - W2/W).
#include <algorithm>
#include <cmath>

#include "common/room.hpp"
#include "common/threading.hpp"
#include "stats/basic/products.hpp"
#include "stats/common/groups.hpp"
#include "stats/common/symmetric.hpp"

namespace stats {
namespace {

// Adds a multiple of some values to the first k + 1 of a column, or a few more.
template <class T>
void addMultiple(const T* values, T factor, std::int64_t k, T* column) {
  for (std::int64_t j = 0; j <= k; j += lanes<T>) {
    Vector<T> value, sum;
    ::load(values + j, value);
    ::load(column + j, sum);
    ::store(column + j, sum + value * factor);
  }
}

// Takes groups into a running state, with sums in the place of the means.
template <class T>
class Accumulator {
 public:
  Accumulator(const Observations<const T>& x, const T* weights) : x_(x), weights_(weights) {}

  // `piece` is one more state.
  void take(Groups::Members members, const Running<T>& group, const Running<T>& piece, T* scratch) const {
    if (members.count == 0) return group.clear(false);
    fetchTile(members, 0);
    constexpr std::int64_t few = 200000;
    const bool isLong = members.count > longestPiece<T>, direct = !isLong && x_.n <= few;
    T *const origin = group.spare, *const means = group.moments[moment::mean];
    const auto add = [&] {
      if (isLong) return addPieces(members, group, piece, scratch);
      // To clear the other moments, too, takes as long as an observation.
      std::fill_n(group.weights, 2, T(0));
      std::fill_n(means, group.size, T(0));
      if (group.products) std::fill_n(group.products, group.size * group.size, T(0));
      direct ? addDirectly(members, group, scratch) : addRunning(members, group, scratch, false);
    };
    std::fill_n(origin, group.size, T(0));
    if (group.products) findOrigin(members, origin);
    // The first values may say too little. If a variance then is less than this part of the mean's square,
    // less than five digits of floats are right, or nine of doubles, and the sums are taken anew.
    const T least = sizeof(T) == sizeof(float) ? farPart : direct ? T(0x1p-20) : T(0x1p-40);
    add();
    const bool allSeen = members.count <= seen && !weights_;
    if (group.products && !allSeen && moveOrigin(group, direct, least)) add();
    for (std::int64_t j = 0; j < x_.p; ++j)
      means[j] = (direct ? means[j] : means[j] * group.weight()) + origin[j] * group.weight();
  }

 private:
  using V = Vector<T>;
  struct Strip : ScatteredStrip<V, T, 1> {
    using ScatteredStrip<V, T, 1>::ScatteredStrip;
    V operator()(std::int64_t i) const {
      V v;
      this->load(i, 0, v);
      return v;
    }
  };
  const Observations<const T> x_;
  const T* const weights_;

  T weight(std::int64_t i) const { return weights_ ? weights_[i] : 1; }
  // The processor doesn't foresee which observations are next where they are few among many. (g++ drops calls
  // of a function that does nothing else.)
  [[gnu::always_inline]] void fetchTile(Groups::Members members, std::int64_t first) const {
    if (members.count >= x_.n / 8 || x_.n * x_.p <= 1 << 21) return;
    const std::int64_t line = x_.variableStep == 1 ? 64 / sizeof(T) : 1;
    for (std::int64_t i = first; i < std::min(first + tile, members.count); ++i)
      for (std::int64_t j = 0; j < x_.p; j += line) __builtin_prefetch(&x_(j, members.first[i]));
  }
  // step(members, count) for a tile of them after the other
  template <class F>
  void forTiles(Groups::Members members, F step) const {
    for (std::int64_t k = 0, next = tile; k < members.count; k = next, next += tile) {
      fetchTile(members, next);
      step(members.first + k, static_cast<int>(std::min<std::int64_t>(tile, members.count - k)));
    }
  }

  void addDirectly(Groups::Members members, const Running<T>& group, T* scratch) const {
    const Deviations<T> factors(group, x_.p, scratch);
    T *const sums = group.moments[moment::mean], *const products = group.products;
    forTiles(members, [&](const std::int64_t* first, int count) {
      if (products && x_.p <= 4) {
        x_.p <= 2 ? addFew<2>(first, count, group) : addFew<4>(first, count, group);
        return addWeights(first, count, group);
      }
      for (std::int64_t j = 0; j < x_.p; j += lanes<T>) {
        const Strip values(x_, j);
        V sum, origin;
        ::load(sums + j, sum);
        ::load(group.spare + j, origin);
        for (int k = 0; k < count; ++k) {
          const V value = values(first[k]) - origin, weighted = value * weight(first[k]);
          sum = sum + weighted;
          if (products) factors.store(j, k, weighted, value);
        }
        ::store(sums + j, sum);
      }
      if (products) factors.addProducts(count);
      addWeights(first, count, group);
    });
    const T inverse = 1 / group.weight();
    for (std::int64_t k = 0; products && k < x_.p; ++k)
      addMultiple(sums, -(inverse * sums[k]), k, products + k * group.size);
  }

  // For so few variables that all sums stay in registers
  template <int most>
  void addFew(const std::int64_t* first, int count, const Running<T>& group) const {
    constexpr int parts = (most + lanes<T> - 1) / lanes<T>;
    V origin[parts], sum[parts], products[most][parts];
    const auto each = [&](auto use) {
      for (int part = 0; part < parts; ++part) {
        use(group.moments[moment::mean] + part * lanes<T>, sum[part]);
        for (int k = part * lanes<T>; k < most; ++k)
          use(group.products + k * group.size + part * lanes<T>, products[k][part]);
      }
    };
    each([](const T* from, V& to) { ::load(from, to); });
    for (int part = 0; part < parts; ++part) ::load(group.spare + part * lanes<T>, origin[part]);
    const ScatteredStrip<V, T, parts> values(x_, 0);
    for (int i = 0; i < count; ++i) {
      V value[parts], weighted[parts];
      for (int part = 0; part < parts; ++part) {
        values.load(first[i], part, value[part]);
        value[part] -= origin[part];
        weighted[part] = value[part] * weight(first[i]);
        sum[part] += weighted[part];
      }
      for (int k = 0; k < most; ++k)
        for (int part = 0; part <= k / lanes<T>; ++part)
          products[k][part] += value[part] * weighted[k / lanes<T>][k % lanes<T>];
    }
    each([](T* to, const V& from) { ::store(to, from); });
  }

  void addPieces(Groups::Members members, const Running<T>& group, const Running<T>& piece,
                 T* scratch) const {
    group.clear(false);
    std::copy_n(group.spare, group.size, piece.spare);
    for (std::int64_t count; members.count > 0; members.first += count, members.count -= count) {
      count = std::min(members.count, longestPiece<T>);
      piece.clear(false);
      addRunning({members.first, count}, piece, scratch, true);
      merge(group, piece, false);
    }
  }

  // The usual mean is one weighted sum after the other. It drifts by some last digits, which a steady one
  // does not.
  void addRunning(Groups::Members members, const Running<T>& group, T* scratch, bool steady) const {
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
        const Strip values(x_, j);
        V mean, origin;
        ::load(means + j, mean);
        ::load(group.spare + j, origin);
        for (int k = 0; k < count; ++k) {
          const T w = weight(first[k]), factor = w * before[k] * inverse[k];
          const V value = values(first[k]) - origin, deviation = value - mean;
          if (group.products) factors.store(j, k, deviation, deviation * factor);
          mean = steady ? mean + deviation * (w * inverse[k]) : (mean * before[k] + value * w) * inverse[k];
        }
        ::store(means + j, mean);
      }
      if (group.products) factors.addProducts(count);
      addWeights(first, count, group);
    });
  }

  // Sums lose digits where values are far from zero beside their spread. Such variables, whose variance is
  // only a part of the mean's square, are taken about the mean of the first values, which is the value itself
  // where it never changes, and all others about zero.
  static constexpr T farPart = 0x1p-4;
  static constexpr std::int64_t seen = sizeof(T) == sizeof(float) ? 16 : 8;  // of the first values
  void findOrigin(Groups::Members members, T* origin) const {
    const int count = std::min(members.count, seen);
    const T part = T(1) / count;
    for (std::int64_t j = 0; j < x_.p; j += lanes<T>) {
      const Strip values(x_, j);
      const V first = values(members.first[0]);
      V sum{}, squares{};
      for (int k = 1; k < count; ++k) {
        const V d = values(members.first[k]) - first;
        sum += d;
        squares += d * d;
      }
      const V mean = first + sum * part, variance = (squares - sum * sum * part) * part;
      ::store(origin + j, variance < mean * mean * farPart ? mean : V{});
    }
    for (std::int64_t j = 0; members.count > seen && j < x_.p; ++j) {
      const T value = x_(j, members.first[0]);
      if (value == 0 || origin[j] != value) continue;
      // All the same so far: the next other value tells.
      const auto end = members.first + members.count,
                 other = std::find_if(members.first + seen, end,
                                      [&](std::int64_t i) { return x_(j, i) != value; });
      const T d = other != end ? x_(j, *other) - value : 0;
      if (!(d * d < value * value * farPart)) origin[j] = 0;
    }
  }
  // Goes to the mean of all where the first values have said too little: whether the sums must be taken anew.
  bool moveOrigin(const Running<T>& group, bool direct, T least) const {
    const T weight = group.weight(), inverse = 1 / weight;
    bool moved = false;
    for (std::int64_t j = 0; j < x_.p; ++j) {
      const T found = group.moments[moment::mean][j], mean = direct ? found * inverse : found;
      if (!(group.products[j + j * group.size] < mean * mean * weight * least)) continue;
      group.spare[j] += mean;
      moved = true;
    }
    return moved;
  }

  void addWeights(const std::int64_t* first, int count, const Running<T>& group) const {
    if (!weights_) {
      group.weight() += count;
      group.squares() += count;
      return;
    }
    for (int k = 0; k < count; ++k) {
      const T w = weights_[first[k]];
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
  const Room<std::int64_t> variables_;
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
  const Room<std::int64_t> ranks(groups.count);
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

  for (std::int64_t t = 0; t < threads && wanted.products(); ++t)
    Deviations<T>(states[t], x.p, states.scratch(t)).clearSpare(x.n);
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
        addMultiple(group.products + k * all.size, T(1), k, all.products + k * all.size);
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
