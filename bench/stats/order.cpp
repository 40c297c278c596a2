// Sorting, quantiles and extremes, against the C++ standard library and GSL.
#if __has_include(<gsl/gsl_rstat.h>)
#include <gsl/gsl_rstat.h>
#define HAVE_GSL
#endif

#include <algorithm>
#include <random>

#include "bench/bench.hpp"
#include "zyn_stats.h"

namespace {

// Runs the four computations on one task for a million normal values. The library's functions come
// as arguments because those for double and float have different names and types; T must match
// them.
template <class T>
void compareOrder(const char* type, auto newTask, auto editQuantiles, auto editTask, SSCompute* sort,
                  SSCompute* quantiles, SSCompute* minmax) {
  constexpr std::int64_t one = 1, n = 1000000, rows = SSStorageRows, three = 3;
  std::vector<T> x(n), sorted(n);
  std::mt19937 random(1);
  std::normal_distribution<T> normal(10, 1);
  for (T& value : x) value = normal(random);
  // The median comes first, so that a count of one asks for it alone and a count of three for all
  // of them. The task is given addresses of these locals, which therefore stay in place until it
  // is deleted.
  T orders[] = {0.5, 0.05, 0.95}, results[3], low = 0, high = 0;
  SSTask* task;
  newTask(&task, &one, &n, &rows, x.data(), nullptr, nullptr, 1);
  editTask(task, SSParamSortedObservations, sorted.data());
  editTask(task, SSParamMinimum, &low);
  editTask(task, SSParamMaximum, &high);
  __eboiSSEditTask(task, SSParamSortedObservationStorage, &rows);

  const std::string name = type;
  // Wraps a peer that works in place. Without a fresh copy its second run would find the data
  // already sorted or partitioned and look too fast. The time of the copy counts for the peer. The
  // work is captured by value, since the wrapper is called after this lambda has returned.
  const auto copied = [&](auto work) {
    return [&, work] {
      sorted = x;
      work();
    };
  };
  // Leaves at the given place the element a full sort would put there: 0.5 of a million is index
  // 500000.
  const auto nth = [&](T order) {
    std::nth_element(sorted.begin(), sorted.begin() + std::int64_t(order * n), sorted.end());
  };
  bench::compare(name + " sort", n, [&] { sort(task, 0, SSMethodSort, nullptr); },
                 {{"std::sort", copied([&] { std::sort(sorted.begin(), sorted.end()); })}});
  editQuantiles(task, &one, orders, results, nullptr, nullptr);
  bench::compare(name + " median", n, [&] { quantiles(task, SSEstimateQuantiles, 1, nullptr); },
                 {{"std::nth_element", copied([&] { nth(0.5); })}});
  // The peer makes three passes over the whole array; the later ones start from what the median's
  // pass has partitioned.
  editQuantiles(task, &three, nullptr, nullptr, nullptr, nullptr);
  bench::compare(name + " three quantiles", n, [&] { quantiles(task, SSEstimateQuantiles, 1, nullptr); },
                 {{"std::nth_element", copied([&] { nth(0.5), nth(0.05), nth(0.95); })}});
  // Neither side changes x, so no copy is needed. The peer's result is handed to keep, or the
  // compiler could drop the search.
  bench::compare(
      name + " extremes", n, [&] { minmax(task, SSEstimateMinimum | SSEstimateMaximum, 1, nullptr); },
      {{"std::minmax_element", [&] { bench::keep(&*std::minmax_element(x.begin(), x.end()).first); }}});
  __eboSSDeleteTask(&task);
}

}  // namespace

BENCH(StatsOrder) {
  compareOrder<double>("double", __ebodSSNewTask, __ebodSSEditQuantiles, __ebodSSEditTask, _ebodSSSort,
                       _ebodSSQuantiles, _ebodSSMinmax);
  compareOrder<float>("float", __ebosSSNewTask, __ebosSSEditQuantiles, __ebosSSEditTask, _ebosSSSort,
                      _ebosSSQuantiles, _ebosSSMinmax);
}

// GSL follows one quantile without a bound of its error; here all of them are known to 0.1 %.
BENCH(StatsStream) {
  std::int64_t one = 1, n = 1000000, rows = SSStorageRows;
  std::vector<double> x(n);
  std::mt19937 random(1);
  std::normal_distribution<double> normal(10, 1);
  for (double& value : x) value = normal(random);
  // The error is a share of the number of observations: 0.001 is the 0.1 % named above.
  const double median = 0.5, error = 0.001;
  double result;
  SSTask* task;
  __ebodSSNewTask(&task, &one, &n, &rows, x.data(), nullptr, nullptr, 1);
  __ebodSSEditStreamQuantiles(task, &one, &median, &result, &one, &error);
  std::vector<bench::Peer> peers;
#ifdef HAVE_GSL
  // One workspace for all runs: each adds another million values to the same estimate. GSL keeps a
  // few markers instead of the values, so the work for one value does not grow with their number.
  gsl_rstat_quantile_workspace* const quantile = gsl_rstat_quantile_alloc(median);
  peers = {{"GSL", [&] {
              for (const double value : x) gsl_rstat_quantile_add(value, quantile);
            }}};
#endif
  bench::compare(
      "double, blocks of a million", n,
      [&] { _ebodSSStreamQuantiles(task, 0, SSMethodStreamQuantiles, nullptr); }, peers);
#ifdef HAVE_GSL
  // Only after the comparison, since the peer's lambda uses the workspace.
  gsl_rstat_quantile_free(quantile);
#endif
  __eboSSDeleteTask(&task);
}
