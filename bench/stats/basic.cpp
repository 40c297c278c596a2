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
    const auto create = [&](auto newTask, auto editMoments, auto editCovariance) {
      newTask(&task, &this->p, &this->n, &rows, x.data(), nullptr, nullptr, 1);
      editMoments(task, mean.data(), second.data(), nullptr, nullptr, variance.data(), nullptr, nullptr);
      editCovariance(task, nullptr, covariance.data(), &full, nullptr, nullptr);
    };
    if constexpr (sizeof(T) == sizeof(double))
      create(__ebodSSNewTask, __ebodSSEditMoments, __ebodSSEditCovCor);
    else
      create(__ebosSSNewTask, __ebosSSEditMoments, __ebosSSEditCovCor);
  }
  ~Data() { __eboSSDeleteTask(&task); }
  T* row(std::int64_t j) { return &x[j * n]; }
};

constexpr auto variance = SSEstimateMean | SSEstimateCentralMoment2;

template <class T>
void compareVariance(const char* type, SSCompute* basic, std::int64_t p, std::int64_t n, auto theirMean,
                     auto theirVariance) {
  Data<T> d(p, n);
  for (const auto& [name, method] :
       {std::pair{"one pass", SSMethodOnePass}, {"raw moments", SSMethodRawMoments}}) {
    std::vector<Peer> peers;
#ifdef HAVE_GSL
    peers = {{"GSL", [&] {
                for (std::int64_t j = 0; j < p; ++j) {
                  d.mean[j] = theirMean(d.row(j), 1, n);
                  d.variance[j] = theirVariance(d.row(j), 1, n, d.mean[j]);
                }
              }}};
#endif
    bench::compare(
        std::string(type) + ", " + name + ", " + std::to_string(p) + " x " + std::to_string(n), p * n,
        [&] { basic(d.task, variance, method, nullptr); }, peers);
  }
}

// GSL computes a matrix pair by pair; a few of them are enough to see how long it takes.
template <class T>
void compareCovariance(const char* type, SSCompute* basic, auto theirCovariance) {
  constexpr std::int64_t p = 100, n = 100000, pairs = 20;
  Data<T> d(p, n);
  std::vector<Peer> peers;
#ifdef HAVE_GSL
  peers = {{"GSL",
            [&] {
              for (std::int64_t j = 0; j < pairs; ++j)
                d.covariance[j] = theirCovariance(d.row(j), 1, d.row((j * 7 + 3) % p), 1, n);
            },
            2 * pairs / (p * (p + 1.0))}};
#endif
  for (const auto& [name, method] :
       {std::pair{", one pass", SSMethodOnePass}, {", raw moments", SSMethodRawMoments}})
    for (const int threads : {1, 4}) {
      services::threads = threads;
      bench::compare(
          type + std::string(name) + ", " + std::to_string(threads) + " threads", p * n,
          [&] { basic(d.task, SSEstimateCovariance, method, &services::parallel); }, peers);
    }
}

}  // namespace

BENCH(StatsVariance) {
  for (const auto& [p, n] : {std::pair{1, 1000000}, {10, 100000}}) {
    compareVariance<double>("double", _ebodSSBasic, p, n, gsl_stats_mean, gsl_stats_variance_m);
    compareVariance<float>("float", _ebosSSBasic, p, n, gsl_stats_float_mean, gsl_stats_float_variance_m);
  }
}

BENCH(StatsCovariance) {
  compareCovariance<double>("double", _ebodSSBasic, gsl_stats_covariance);
  compareCovariance<float>("float", _ebosSSBasic, gsl_stats_float_covariance);
}
