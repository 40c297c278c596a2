// Few variables with many observations, one variable after the other. Vectors across so few variables would
// be half empty, and each addition would wait for the one before; here they run along the observations, of
// which number i goes into sum i mod `width`, whatever the storage and the processor.
//
// Sums of powers of the deviations d from some point give everything. About zero they are the raw moments,
// about given means the central sums. In one pass the point is the mean of these observations as the first
// sum tells it, and the sum of d tells how far off that is: they are few enough to be read twice.
#pragma once
#include <cmath>

#include "stats/basic/running.hpp"
#include "stats/common/observations.hpp"

namespace stats {

// n values that stand `step` apart, and their weights if there are any.
template <class T>
struct Series {
  const T* values;
  std::int64_t step, n;
  const T* weights;
};

// sums[k] = sum of w (x - point)^k for k = 1 .. order, with vectors of that many bytes
template <int bytes, int order, class T>
[[gnu::always_inline]] inline void sumPowers(const Series<T> x, T point, T* sums) {
  typedef T V __attribute__((vector_size(bytes)));
  constexpr int width = Running<T>::width, lanes = bytes / sizeof(T), parts = width / lanes;
  V m[order][parts] = {};
  std::int64_t i = 0;
  for (; i + width <= x.n; i += width) {
    __builtin_prefetch(x.values + (i + 16 * width) * x.step);  // a third faster where the cache ends
    for (int part = 0; part < parts; ++part) {
      const std::int64_t first = i + part * lanes;
      V d, w;
      if (x.step == 1)
        std::memcpy(&d, x.values + first, bytes);
      else
        for (int lane = 0; lane < lanes; ++lane) d[lane] = x.values[(first + lane) * x.step];
      if (point != 0) d -= point;
      V power = d;
      if (x.weights) {
        std::memcpy(&w, x.weights + first, bytes);
        power *= w;
      }
      for (int k = 0; k < order; ++k, power *= d) m[k][part] += power;
    }
  }
  T all[order][width];
  std::memcpy(all, m, sizeof all);
  for (; i < x.n; ++i) {
    const T d = x.values[i * x.step] - point;
    T power = x.weights ? d * x.weights[i] : d;
    for (int k = 0; k < order; ++k, power *= d) all[k][i % width] += power;
  }
  for (int k = 0; k < order; ++k) {
    for (int half = width / 2; half > 0; half /= 2)
      for (int lane = 0; lane < half; ++lane) all[k][lane] += all[k][lane + half];
    sums[k + 1] = all[k][0];
  }
}
template <int order, class T>
void sumPowers16(const Series<T>& x, T point, T* sums) {
  sumPowers<16, order>(x, point, sums);
}
template <int order, class T>
[[gnu::target("avx2")]] void sumPowers32(const Series<T>& x, T point, T* sums) {
  sumPowers<32, order>(x, point, sums);
}
template <int order, class T>
[[gnu::target("avx512f")]] void sumPowers64(const Series<T>& x, T point, T* sums) {
  sumPowers<64, order>(x, point, sums);
}
template <int order, class T>
void sumPowers(const Series<T>& x, T point, T* sums) {
  static const auto widest = __builtin_cpu_supports("avx512f") ? sumPowers64<order, T>
                             : __builtin_cpu_supports("avx2")  ? sumPowers32<order, T>
                                                               : sumPowers16<order, T>;
  widest(x, point, sums);
}

template <class T>
class OneByOne {
 public:
  static constexpr std::int64_t longestPiece = 8192;  // stays in the cache between the two readings

  explicit OneByOne(const BasicRequest& request) : method_(request.method) {
    using namespace moment;
    for (int kind = mean; kind < central2; ++kind)
      if (request.wants(kind)) raw_ = kind + 1;
    for (int kind = central2; kind < kinds && method_ != BasicMethod::rawMoments; ++kind)
      if (request.wants(kind)) central_ = kind - central2 + 2;
  }

  // Whether this is the quicker way
  static bool suits(std::int64_t p, std::int64_t n) { return p <= 3 && n >= 200; }

  // Takes observations into a state that has none yet. False, and the state as it was, if sums overflow where
  // the running means of one pass may not.
  bool fold(const Observations<const T>& x, const T* weights, std::int64_t first, std::int64_t end,
            const Running<T>& running) const {
    while (weights && first < end && weights[first] == 0) ++first;
    if (first == end) return true;
    const std::int64_t n = end - first;
    T sums[5] = {0, T(n), T(n)};
    if (weights) {
      weights += first;
      sumPowers<2, T>({weights, 1, n, nullptr}, 0, sums);
    }
    const T weight = running.weight() = sums[1];
    running.squares() = sums[2];
    for (std::int64_t j = 0; j < x.p; ++j) {
      const auto sum = [&](int order, T point) {
        const auto f = order == 1 ? sumPowers<1, T> : order == 2 ? sumPowers<2, T> : sumPowers<4, T>;
        f({&x(j, first), x.observationStep, n, weights}, point, sums);
      };
      const auto moment = [&](int kind) -> T& { return running.moments[kind][j]; };
      const int lowest = method_ == BasicMethod::givenMean ? 2 : 1;
      if (raw_ >= lowest) {
        sum(raw_, 0);
        if (method_ == BasicMethod::onePass && !std::isfinite(sums[raw_])) {
          running.clear(false);
          return false;
        }
        for (int order = lowest; order <= raw_; ++order) moment(order - 1) = sums[order] / weight;
      }
      if (!central_) continue;
      sum(central_, moment(moment::mean));
      if (method_ == BasicMethod::onePass) {
        const T d = sums[1] / weight;
        moment(moment::mean) += d;
        sums[4] -= d * (4 * sums[3] - d * (6 * sums[2] - 3 * d * sums[1]));
        sums[3] -= d * (3 * sums[2] - 2 * d * sums[1]);
        sums[2] -= d * sums[1];
        if (sums[2] * weight < 0) sums[2] = 0;  // what rounding leaves of a variable that does not vary
      }
      for (int order = 2; order <= central_; ++order) moment(order + 2) = sums[order];
    }
    return true;
  }

 private:
  const BasicMethod method_;
  int raw_ = 0, central_ = 0;  // the highest orders wanted
};

}  // namespace stats
