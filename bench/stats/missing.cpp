// Simulated sets for missing values.
#include <cmath>
#include <random>

#include "bench/bench.hpp"
#include "zyn_stats.h"

BENCH(StatsMissing) {
  const struct {
    // With {60, 40} the first 40 variables are complete and about a tenth of the values of the
    // other 20 are missing.
    std::int64_t p, first;  // variables, and the first with missing values
  } cases[] = {{10, 0}, {50, 0}, {60, 40}};
  for (const auto& [p, first] : cases) {
    std::int64_t n = 10000, storage = SSStorageColumns, five = 5, size = 0;
    std::mt19937 random(1);
    std::normal_distribution<double> normal;
    std::vector<double> x(p * n);
    for (std::int64_t i = 0; i < n; ++i) {
      // A part shared by all variables of an observation. With a variance of 1 for it and 1 for
      // each variable's own part, any two variables have a correlation of 0.5.
      const double common = normal(random);
      for (std::int64_t j = 0; j < p; ++j) {
        const bool missing = j >= first && random() % 10 == 0;
        x[i * p + j] = missing ? -NAN : common + normal(random);
        // Five simulated values for each missing one. The total is needed before sets can be
        // allocated, and size / 5.0 gives back the number of missing values.
        size += 5 * missing;
      }
    }
    std::vector<double> params = {0, 0, 0, 5, size / 5.0}, sets(size), marked = x;
    SSTask* task;
    __ebodSSNewTask(&task, &p, &n, &storage, x.data(), nullptr, nullptr, 1);
    __ebodSSEditMissingVals(task, &five, params.data(), nullptr, nullptr, nullptr, nullptr, &size,
                            sets.data(), nullptr, nullptr);
    bench::compare("five sets, 10000 x " + std::to_string(p) + ", from variable " + std::to_string(first),
                   p * n,
                   [&] {
                     // Puts the NaNs back, so that every run starts from the same input. Assigning
                     // a vector of equal size keeps the buffer whose address the task has. The
                     // copy is part of the measured time.
                     x = marked;
                     _ebodSSMissingValues(task, 0, SSMethodMissingValues, nullptr);
                   },
                   {});
    __eboSSDeleteTask(&task);
  }
}
