// A robust scale of the sum and of the difference of two variables tells their covariance,
//
//   cov(y, z) = (scale(y + z)^2 - scale(y - z)^2) / 4.
//
// The eigenvectors of all these are directions that outliers hardly turn. Along each of them every
// observation has a distance from a robust location, by a robust scale; those whose squares sum up to less
// than a multiple of the median are members of the start.
#include "stats/robust/start.hpp"

#include <cmath>
#include <limits>

#include "common/widest.hpp"
#include "stats/common/linear_algebra.hpp"
#include "stats/common/sum.hpp"
#include "stats/order/medians.hpp"
#include "stats/robust/distances.hpp"

namespace stats {
namespace {

// Location and scale of a set of values. Those far from the median weigh less, and count no more than a fixed
// distance would.
template <class T>
struct Tau {
  T location, square;  // of the scale, 0 when most values are the same

  T inverseScale() const { return square > 0 ? 1 / std::sqrt(square) : 0; }
};

template <class T>
WIDEST Tau<T> estimateTau(const T* values, std::int64_t n, T center, T spread) {
  const T inverse = spread > 0 ? 1 / spread : 0;
  const auto weight = [=](std::int64_t i) {
    const T u = (values[i] - center) * (inverse / T(4.5)), v = std::max(1 - u * u, T(0));
    return v * v;
  };
  const T weights = sum<T>(n, weight);
  const T shift = sum<T>(n, [=](std::int64_t i) { return weight(i) * (values[i] - center); }) / weights;
  const T location = center + shift;
  const T squares = sum<T>(n, [=](std::int64_t i) {
    const T e = (values[i] - location) * inverse;
    return std::min(e * e, T(9));
  });
  return {location, spread * spread * (squares / n)};
}
template <class T>
Tau<T> estimateTau(const T* values, std::int64_t n, Key<T>* keys) {
  const T center = median<T>(keys, n, [=](std::int64_t i) { return values[i]; });
  const T spread = median<T>(keys, n, [=](std::int64_t i) { return std::fabs(values[i] - center); });
  return estimateTau(values, n, center, spread);
}

template <class T>
class Search {
 public:
  Search(const Observations<const T>& x, const zyn_threading* services, const RobustStart& found)
      : x_(x),
        services_(services),
        found_(found),
        threads_(
            std::min(threadCount(services), std::max<std::int64_t>(1, 10'000'000 / (3 * sizeof(T) * x.n)))),
        standard_(x.p * x.n),
        keys_(threads_ * x.n),
        values_(threads_ * x.n),
        squares_(threads_ * x.n),
        directions_(x.p * x.p) {}
  explicit operator bool() const { return standard_ && keys_ && values_ && squares_ && directions_; }

  std::int32_t run() const {
    standardize();
    if (const std::int32_t status = findDirections()) return status;
    addSquares();
    const T* const squares = squares_.data();
    const T middle = median<T>(keys_.data(), x_.n, [=](std::int64_t i) { return squares[i]; });
    const double p = x_.p;
    const T bound = middle * static_cast<T>(__ebodChi2ICDF(p, 0.9)) / static_cast<T>(__ebodChi2ICDF(p, 0.5));
    for (std::int64_t i = 0; i < x_.n; ++i) found_.members[i] = squares[i] < bound;
    return SSStatusOk;
  }

 private:
  const Observations<const T> x_;
  const zyn_threading* const services_;
  const RobustStart& found_;
  const std::int64_t threads_;
  const Buffer<T> standard_;  // all variables, each over its scale
  const Buffer<Key<T>> keys_;
  const Buffer<T> values_, squares_;  // of each thread
  const Buffer<T> directions_;        // the eigenvectors, by columns

  T* standard(std::int64_t j) const { return standard_.data() + j * x_.n; }
  T* values(std::int64_t thread) const { return values_.data() + thread * x_.n; }
  Tau<T> tau(std::int64_t thread) const {
    return estimateTau(values(thread), x_.n, keys_.data() + thread * x_.n);
  }

  void standardize() const {
    runTasks(services_, x_.p, threads_, [&](std::int64_t j, std::int64_t thread) {
      T* const variable = standard(j);
      for (std::int64_t i = 0; i < x_.n; ++i) variable[i] = x_(j, i);
      const Tau<T> tau = estimateTau(variable, x_.n, keys_.data() + thread * x_.n);
      const T inverse = tau.inverseScale();
      found_.varies[j] = inverse > 0;
      for (std::int64_t i = 0; i < x_.n; ++i) variable[i] = (variable[i] - tau.location) * inverse;
    });
  }

  // A pair of variables a task: those of column j begin behind the pairs of the columns before.
  std::int32_t findDirections() const {
    const std::int64_t p = x_.p, pairs = p * (p - 1) / 2;
    std::int64_t workSize = p * p + 6 * p + 1, integerSize = 5 * p + 3, info = 0;
    const Buffer<T> correlation(pairs + p), eigenvalues(p), work(workSize);
    const Buffer<std::int64_t> integers(integerSize), columns(pairs);
    if (!correlation || !eigenvalues || !work || !integers || !columns) return SSStatusNoMemory;
    const auto place = [=](std::int64_t k, std::int64_t j) { return k + j * (2 * p - j - 1) / 2; };
    std::int64_t* next = columns.data();
    for (std::int64_t j = 0; j < p; ++j) {
      correlation[place(j, j)] = found_.varies[j];
      next = std::fill_n(next, p - 1 - j, j);
    }
    runTasks(services_, pairs, threads_, [&](std::int64_t pair, std::int64_t thread) {
      const std::int64_t j = columns[pair], k = pair - (place(j, j) - j) + j + 1;
      const T *const y = standard(j), *const z = standard(k);
      T* const v = values(thread);
      for (std::int64_t i = 0; i < x_.n; ++i) v[i] = y[i] + z[i];
      const T together = tau(thread).square;
      for (std::int64_t i = 0; i < x_.n; ++i) v[i] = y[i] - z[i];
      correlation[place(k, j)] = (together - tau(thread).square) * T(0.25);
    });
    LinearAlgebra<T>::spevd("V", "L", &p, correlation.data(), eigenvalues.data(), directions_.data(), &p,
                            work.data(), &workSize, integers.data(), &integerSize, &info);
    return info == 0 ? SSStatusOk : SSStatusNoDirections;
  }

  // Of the distances along all directions, by threads that take some directions each
  void addSquares() const {
    const std::int64_t n = x_.n, p = x_.p;
    // Along the directions of variables without a scale nothing but rounding errors varies.
    const T rounding = 8 * p * std::numeric_limits<T>::epsilon();
    std::fill_n(squares_.data(), threads_ * n, T(0));
    runShares(services_, threads_, p, [&](std::int64_t first, std::int64_t end, std::int64_t thread) {
      T *const v = values(thread), *const squares = squares_.data() + thread * n;
      for (; first < end; ++first) {
        const T* const direction = directions_.data() + first * p;
        std::fill_n(v, n, T(0));
        for (std::int64_t k = 0; k < p; ++k)
          for (std::int64_t i = 0; i < n; ++i) v[i] += standard(k)[i] * direction[k];
        const Tau<T> tau = this->tau(thread);
        if (tau.square < rounding * rounding) continue;
        const T inverse = tau.inverseScale();
        for (std::int64_t i = 0; i < n; ++i) {
          const T d = (v[i] - tau.location) * inverse;
          squares[i] += d * d;
        }
      }
    });
    for (std::int64_t thread = 1; thread < threads_; ++thread)
      for (std::int64_t i = 0; i < n; ++i) squares_[i] += squares_[thread * n + i];
  }
};

}  // namespace

template <class T>
std::int32_t startRobustly(const Observations<const T>& x, const zyn_threading* services,
                           const RobustStart& start) {
  const Search<T> search(x, services, start);
  return search ? search.run() : std::int32_t{SSStatusNoMemory};
}
template std::int32_t startRobustly(const Observations<const double>&, const zyn_threading*,
                                    const RobustStart&);
template std::int32_t startRobustly(const Observations<const float>&, const zyn_threading*,
                                    const RobustStart&);

}  // namespace stats
