// The medians of many series, by one call for the whole matrix. It shares the rows out among the threads that
// it is lent, here those of OpenMP.
#include <omp.h>

#include <algorithm>
#include <cstdio>
#include <random>
#include <vector>

#include "zyn_stats.h"

// Each thread takes the next task as soon as it is free, so tasks of unequal length still balance.
// A count of 0 or less means as many threads as OpenMP would use.
static int64_t runTasks(int64_t tasks, int64_t threads, void* context, zyn_body body) {
#pragma omp parallel for schedule(dynamic) num_threads(threads > 0 ? int(threads) : omp_get_max_threads())
  for (int64_t task = 0; task < tasks; ++task) body(task, omp_get_thread_num(), threads, context);
  return 0;
}
// The body gets the loop index as its thread number, so each number from 0 to threads - 1 comes
// exactly once, even if OpenMP grants fewer threads.
static int64_t runPerThread(int64_t threads, void* context, zyn_body body) {
#pragma omp parallel for schedule(static, 1) num_threads(int(threads))
  for (int64_t thread = 0; thread < threads; ++thread) body(thread, thread, threads, context);
  return 0;
}
// One body at a time. The unnamed critical section shares its lock with all other unnamed ones in
// the program, so a body must not enter one itself.
static int64_t runAlone(int64_t task, int64_t thread, int64_t threads, void* context, zyn_body body) {
#pragma omp critical
  body(task, thread, threads, context);
  return 0;
}
static int64_t threadCount() { return omp_get_max_threads(); }
// Filled by position, so the order matters; runTasks serves the first two entries.
static const zyn_threading openMP = {runTasks, runTasks, runPerThread, runAlone, threadCount};

int main() {
  const int64_t rows = 1000, length = 10000, storage = SSStorageRows, one = 1;
  const double half = 0.5;
  std::vector<double> x(rows * length), medians(rows);
  std::mt19937 random(1);
  std::normal_distribution<double> series(20, 3);
  for (double& value : x) value = series(random);

  SSTask* task = nullptr;
  __ebodSSNewTask(&task, &rows, &length, &storage, x.data(), nullptr, nullptr, 1);
  __ebodSSEditQuantiles(task, &one, &half, medians.data(), nullptr, nullptr);
  const int status = _ebodSSQuantiles(task, SSEstimateQuantiles, SSMethodRawMoments, &openMP);
  __eboSSDeleteTask(&task);
  if (status != SSStatusOk) return 1;
  // These are iterators into `medians`, which must stay as it is until they are printed.
  const auto [least, largest] = std::minmax_element(medians.begin(), medians.end());
  std::printf("threads: medians of %d series on %d threads, from %.2f to %.2f\n", int(rows),
              omp_get_max_threads(), *least, *largest);
}
