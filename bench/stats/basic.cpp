// Moments and covariances, against GSL.
#if __has_include(<gsl/gsl_statistics.h>)
#include <gsl/gsl_statistics.h>
#define HAVE_GSL
#endif

#include <random>

#include "bench/bench.hpp"
#include "tests/support/threading.hpp"
#include "zyn_stats.h"

namespace {

using bench::Peer;

template <class T>
constexpr auto byType(auto forDouble, auto forFloat) {
  if constexpr (sizeof(T) == sizeof(double))
    return forDouble;
  else
    return forFloat;
}
template <class T>
const std::string type = byType<T>("double", "float");
template <class T>
constexpr SSCompute* basic = byType<T>(_ebodSSBasic, _ebosSSBasic);

template <class T>
struct Data {
  std::int64_t p, n;
  std::int64_t rows = SSStorageRows;
  std::vector<T> x, mean, second, variance, covariance;
  std::int64_t full = SSMatrixFull;
  SSTask* task;

  Data(std::int64_t p, std::int64_t n)
      : p(p), n(n), x(p * n), mean(p), second(p), variance(p), covariance(p * p) {
    std::mt19937 random(1);
    std::normal_distribution<T> normal(10, 1);
    for (T& value : x) value = normal(random);
    byType<T>(__ebodSSNewTask, __ebosSSNewTask)(&task, &this->p, &this->n, &rows, x.data(), nullptr, nullptr,
                                                1);
    byType<T>(__ebodSSEditMoments, __ebosSSEditMoments)(task, mean.data(), second.data(), nullptr, nullptr,
                                                        variance.data(), nullptr, nullptr);
    byType<T>(__ebodSSEditCovCor, __ebosSSEditCovCor)(task, nullptr, covariance.data(), &full, nullptr,
                                                      nullptr);
  }
  ~Data() { __eboSSDeleteTask(&task); }
  T* row(std::int64_t j) { return &x[j * n]; }
};

#ifdef HAVE_GSL
template <class T>
std::vector<Peer> variancePeers(Data<T>& d) {
  return {{"GSL", [&d] {
             for (std::int64_t j = 0; j < d.p; ++j) {
               d.mean[j] = byType<T>(gsl_stats_mean, gsl_stats_float_mean)(d.row(j), 1, d.n);
               d.variance[j] =
                   byType<T>(gsl_stats_variance_m, gsl_stats_float_variance_m)(d.row(j), 1, d.n, d.mean[j]);
             }
           }}};
}
// GSL computes a matrix pair by pair; a few of them are enough to see how long it takes.
template <class T>
std::vector<Peer> covariancePeers(Data<T>& d) {
  constexpr std::int64_t pairs = 20;
  return {{"GSL",
           [&d] {
             for (std::int64_t j = 0; j < pairs; ++j)
               d.covariance[j] = byType<T>(gsl_stats_covariance, gsl_stats_float_covariance)(
                   d.row(j), 1, d.row((j * 7 + 3) % d.p), 1, d.n);
           },
           2 * pairs / (d.p * (d.p + 1.0))}};
}
#else
std::vector<Peer> variancePeers(auto&) { return {}; }
std::vector<Peer> covariancePeers(auto&) { return {}; }
#endif

constexpr std::pair<const char*, SSMethodMask> methods[] = {{", one pass", SSMethodOnePass},
                                                            {", raw moments", SSMethodRawMoments}};

template <class T>
void compareVariance(std::int64_t p, std::int64_t n) {
  Data<T> d(p, n);
  for (const auto& [name, method] : methods)
    bench::compare(
        type<T> + name + ", " + std::to_string(p) + " x " + std::to_string(n), p * n,
        [&] { basic<T>(d.task, SSEstimateMean | SSEstimateCentralMoment2, method, nullptr); },
        variancePeers(d));
}

template <class T>
void compareCovariance() {
  Data<T> d(100, 100000);
  for (const auto& [name, method] : methods)
    for (const int threads : {1, 4}) {
      services::threads = threads;
      bench::compare(
          type<T> + name + ", " + std::to_string(threads) + " threads", d.p * d.n,
          [&] { basic<T>(d.task, SSEstimateCovariance, method, &services::parallel); }, covariancePeers(d));
    }
}

}  // namespace

BENCH(StatsVariance) {
  for (const auto& [p, n] : {std::pair{1, 1000000}, {10, 100000}}) {
    compareVariance<double>(p, n);
    compareVariance<float>(p, n);
  }
}

BENCH(StatsCovariance) {
  compareCovariance<double>();
  compareCovariance<float>();
}
