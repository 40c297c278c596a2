// Cells of a million sites among 10,000 breakpoints, on one thread.
#include <algorithm>
#include <random>

#include "bench/bench.hpp"
#include "zyn_fit.h"

namespace {

// `sorted` and `evenSites` choose the site hint, and evenSites takes precedence. The hint about
// the partition also decides how the breakpoints are laid out.
void compareSearch(const char* name, std::int64_t partitionHint, bool sorted, bool evenSites = false) {
  constexpr int nx = 10000, n = 1000000;
  std::mt19937_64 random(1);
  std::uniform_real_distribution<double> uniform(0, nx);
  std::vector<double> x(nx), t(n);
  // Random breakpoints, once sorted, have very uneven gaps.
  for (double& v : x) v = uniform(random);
  std::sort(x.begin(), x.end());
  for (double& v : t) v = uniform(random);
  if (sorted) std::sort(t.begin(), t.end());
  // Copied before the loop below overwrites x. The loop then spaces the breakpoints evenly between
  // the same two ends.
  const double ends[] = {x.front(), x.back()};
  if (partitionHint)
    for (int i = 0; i < nx; ++i) x[i] = ends[0] + i * (ends[1] - ends[0]) / (nx - 1);

  DFTask* task;
  // No function values are given, and their number is 0, because a search needs nothing but the
  // breakpoints.
  zyn_df_kernel_dNewTask1D(&task, nx, partitionHint == DFPartitionUniform ? ends : x.data(), partitionHint, 0,
                           nullptr, 0, 0);
  std::vector<std::int32_t> cells(n), theirs(n);
  // Taken after the sort, so for sorted sites these are the least and the greatest.
  const double sitesEnds[] = {t.front(), t.back()};
  bench::compare(name, n,
                 [&] {
                   zyn_df_kernel_dDFSearch1D(task, 0, n, evenSites ? sitesEnds : t.data(),
                                             evenSites ? DFSitesUniform
                                             : sorted  ? DFSitesSorted
                                                       : 0,
                                             nullptr, cells.data(), nullptr, nullptr, nullptr);
                 },
                 {{"std::upper_bound", [&] {
                     // The result is the number of breakpoints not above the site. With
                     // breakpoints 1, 3, 5 a site at 3 gives 2, one below 1 gives 0 and one above
                     // 5 gives 3.
                     for (int i = 0; i < n; ++i)
                       theirs[i] = std::upper_bound(x.begin(), x.end(), t[i]) - x.begin();
                     // Nothing else reads these cells, and the search is inlined from a header, so
                     // the compiler could otherwise drop the loop.
                     bench::keep(theirs.data());
                   }}});
  zyn_df_kernel_DeleteTask(&task);
}

BENCH(FitSearch) {
  compareSearch("random sites", DFPartitionNoHint, false);
  compareSearch("sorted sites", DFPartitionNoHint, true);
  compareSearch("evenly spaced sites", DFPartitionNoHint, true, true);
  compareSearch("quasi-uniform partition", DFPartitionQuasiUniform, false);
  compareSearch("uniform partition", DFPartitionUniform, false);
}

}  // namespace
