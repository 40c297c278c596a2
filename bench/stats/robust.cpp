// Robust estimates on one thread and on four.
#include <random>

#include "bench/bench.hpp"
#include "tests/support/threading.hpp"
#include "zyn_stats.h"

namespace {

// Times each estimate on one thread against the same call on four, so the ratio of the two is the
// gain from threads.
void compareRobust(std::int64_t p, std::int64_t n) {
  std::mt19937 random(1);
  std::normal_distribution<double> normal;
  std::vector<double> x(p * n), mean(p), covariance(p * p), weights(n);
  // Every tenth observation is shifted by 10 in all its variables, ten times the standard
  // deviation of the rest. That gives the estimates real outliers: 1000 of 10000.
  for (std::int64_t i = 0; i < n; ++i)
    for (std::int64_t j = 0; j < p; ++j) x[j * n + i] = normal(random) + (i % 10 ? 0 : 10);
  const std::int64_t rows = SSStorageRows, full = SSMatrixFull;
  SSTask* task;
  __ebodSSNewTask(&task, &p, &n, &rows, x.data(), nullptr, nullptr, 1);
  __ebodSSEditRCov(task, &full, nullptr, nullptr, mean.data(), covariance.data());
  // All results are bound to the task before the first run. Their vectors and the two constants
  // above must live until the task is deleted.
  __ebodSSEditOutDetect(task, nullptr, nullptr, weights.data());
  const std::string size = std::to_string(n) + " x " + std::to_string(p);
  const struct {
    const char* name;
    SSCompute* entry;
    SSMethodMask method;
  } entries[] = {{"covariance, ", _ebodSSRobustCovariance, SSMethodRobustCovariance},
                 {"outliers, ", _ebodSSOutliersDetection, SSMethodOutliersDetection}};
  for (const auto& [name, entry, method] : entries)
    bench::compare(name + size + ", 1 thread", p * n, [=] { entry(task, 0, method, nullptr); },
                   {{"4 threads", [=] {
                       // Set inside the peer, because the setting is global. The run on one thread
                       // passes no threading functions and does not depend on it.
                       services::threads = 4;
                       entry(task, 0, method, &services::parallel);
                     }}});
  __eboSSDeleteTask(&task);
}

}  // namespace

// From the first size, the second has three times the variables and the third ten times the
// observations, which shows how the time grows with each.
BENCH(StatsRobust) {
  compareRobust(10, 10000);
  compareRobust(30, 10000);
  compareRobust(10, 100000);
}
