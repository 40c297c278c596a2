// Moments and covariances, against plain loops and GSL.
#if __has_include(<gsl/gsl_statistics.h>)
#include <gsl/gsl_statistics.h>
#define HAVE_GSL
#endif

#include <random>

#include "bench/bench.hpp"
#include "bench/stats/plain.hpp"
#include "tests/support/threading.hpp"
#include "zyn_stats.h"

namespace {

using bench::Peer;

// Picks one of two values by the size of T. The branch is taken at compile time, so the two may
// have different types, as the double and float versions of a library function do.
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
SSCompute* const basic = byType<T>(_ebodSSBasic, _ebosSSBasic);

// A set of p variables with n observations each, the arrays for the results, and a task that is
// bound to them. The task is given addresses of members and of the vectors' buffers, so an object
// must stay where it was built and no vector may be resized; the functions below take it by
// reference.
template <class T>
struct Data {
  std::int64_t p, n;
  // Wide enough for the task, which is given its address; an SSStorage would not do.
  std::int64_t storage;
  std::vector<T> x, mean, second, variance, covariance;
  std::int64_t full = SSMatrixFull;
  SSTask* task;

  // The parameters p and n hide the members of the same names. The task gets this->p and this->n,
  // since the parameters are gone once the constructor returns. A fixed seed gives the same
  // numbers in every run.
  Data(std::int64_t p, std::int64_t n, SSStorage storage = SSStorageRows)
      : p(p), n(n), storage(storage), x(p * n), mean(p), second(p), variance(p), covariance(p * p) {
    std::mt19937 random(1);
    std::normal_distribution<T> normal(10, 1);
    for (T& value : x) value = normal(random);
    byType<T>(__ebodSSNewTask, __ebosSSNewTask)(&task, &this->p, &this->n, &this->storage, x.data(), nullptr,
                                                nullptr, 1);
    byType<T>(__ebodSSEditMoments, __ebosSSEditMoments)(task, mean.data(), second.data(), nullptr, nullptr,
                                                        variance.data(), nullptr, nullptr);
    byType<T>(__ebodSSEditCovCor, __ebosSSEditCovCor)(task, nullptr, covariance.data(), &full, nullptr,
                                                      nullptr);
  }
  ~Data() { __eboSSDeleteTask(&task); }
};

// GSL wants the values of a variable together, or apart by a step, and computes a matrix pair by pair: a few
// of them are enough to see how long it takes.
template <class T>
std::vector<Peer> variancePeers(Data<T>& d) {
  // Copied into the lambdas, because they run after this function has returned. They refer to d,
  // which must therefore live until the comparison is over.
  const bool rows = d.storage == SSStorageRows;
  return {{"plain loop",
           [&d, rows] { plain::variances(d.x.data(), d.p, d.n, rows, d.mean.data(), d.variance.data()); }},
#ifdef HAVE_GSL
          {"GSL",
           [&d, rows] {
             // In rows the values of variable j start at j n and are adjacent; in columns they
             // start at j and lie p apart.
             const std::int64_t step = rows ? 1 : d.p;
             for (std::int64_t j = 0; j < d.p; ++j) {
               const T* const x = &d.x[rows ? j * d.n : j];
               d.mean[j] = byType<T>(gsl_stats_mean, gsl_stats_float_mean)(x, step, d.n);
               // Takes the mean just computed instead of finding it again, and divides by n - 1 as
               // the plain loop does.
               d.variance[j] =
                   byType<T>(gsl_stats_variance_m, gsl_stats_float_variance_m)(x, step, d.n, d.mean[j]);
             }
           }}
#endif
  };
}
// The last member of the GSL peer is the share of the matrix it computes. Of the p (p + 1) / 2
// pairs it does at most 20: for p = 100 that is 20 of 5050, about 0.004, and for p = 1 it is the
// whole.
template <class T>
std::vector<Peer> covariancePeers(Data<T>& d) {
  const bool rows = d.storage == SSStorageRows;
  return {
      {"plain loop",
       [&d, rows] { plain::covariances(d.x.data(), d.p, d.n, rows, d.mean.data(), d.covariance.data()); }},
#ifdef HAVE_GSL
      {"GSL",
       [&d, rows] {
         const std::int64_t step = rows ? 1 : d.p, next = rows ? d.n : 1;
         // Variable j is paired with (7 j + 3) mod p, which spreads the partners: for p = 100 they
         // are 3, 10, 17 and so on. The results are only stored, in the first places of the
         // matrix.
         for (std::int64_t j = 0; j < std::min<std::int64_t>(d.p, 20); ++j)
           d.covariance[j] = byType<T>(gsl_stats_covariance, gsl_stats_float_covariance)(
               &d.x[j * next], step, &d.x[(j * 7 + 3) % d.p * next], step, d.n);
       },
       2 * std::min<double>(d.p, 20) / (d.p * (d.p + 1.0))}
#endif
  };
}

constexpr std::pair<const char*, SSMethodMask> methods[] = {{", one pass", SSMethodOnePass},
                                                            {", raw moments", SSMethodRawMoments}};

template <class T>
std::string name(const Data<T>& d, const char* method) {
  return type<T> + method + ", " + std::to_string(d.p) + " x " + std::to_string(d.n) +
         (d.storage == SSStorageRows ? ", rows" : ", columns");
}

// About a million values whatever p is, so that times for different shapes can be compared: p = 3
// gives 333333 observations.
template <class T>
void compareVariance(std::int64_t p, SSStorage storage) {
  Data<T> d(p, 1000000 / p, storage);
  // The mask is copied into the lambda under its own name. Both methods write to the same arrays
  // of d, as the peers do.
  for (const auto& [method, mask] : methods)
    bench::compare(
        name(d, method), d.p * d.n,
        [&, mask = mask] { basic<T>(d.task, SSEstimateMean | SSEstimateCentralMoment2, mask, nullptr); },
        variancePeers(d));
}

template <class T>
void compareCovariance(std::int64_t p, SSStorage storage) {
  Data<T> d(p, 1000000 / p, storage);
  for (const int threads : {1, 4}) {
    // Of the sizes below, only p = 100 is also run on four threads.
    if (threads > 1 && p < 100) continue;
    // A setting shared by the whole program, so it is made anew before each comparison and must
    // precede the call that uses services::parallel.
    services::threads = threads;
    bench::compare(
        name(d, threads > 1 ? ", 4 threads" : ""), d.p * d.n,
        [&] { basic<T>(d.task, SSEstimateCovariance, SSMethodOnePass, &services::parallel); },
        covariancePeers(d));
  }
}

}  // namespace

BENCH(StatsVariance) {
  for (const std::int64_t p : {1, 2, 3, 10, 100})
    for (const SSStorage storage : {SSStorageRows, SSStorageColumns}) {
      compareVariance<double>(p, storage);
      compareVariance<float>(p, storage);
    }
}

BENCH(StatsCovariance) {
  for (const std::int64_t p : {1, 2, 3, 10, 100})
    for (const SSStorage storage : {SSStorageRows, SSStorageColumns}) {
      compareCovariance<double>(p, storage);
      compareCovariance<float>(p, storage);
    }
}
