// Value and first derivative of a natural cubic spline of 10,000 breakpoints at a million sites, on one
// thread.
#include <algorithm>
#include <cstdio>
#include <memory>
#include <random>

#include "bench/bench.hpp"
#include "zyn_fit.h"

#if __has_include(<gsl/gsl_interp.h>)
#include <gsl/gsl_interp.h>
#endif

namespace {

constexpr int nx = 10000, n = 1000000;

// GSL's spline through the same points, with its accelerator.
std::vector<bench::Peer> gsl([[maybe_unused]] const std::vector<double>& x,
                             [[maybe_unused]] const std::vector<double>& y,
                             [[maybe_unused]] const std::vector<double>& t,
                             [[maybe_unused]] std::vector<double>& results) {
#if __has_include(<gsl/gsl_interp.h>)
  // Shared, because the peer is copied and outlives this function. The copies in the closure keep
  // both objects alive.
  const std::shared_ptr<gsl_interp> spline(gsl_interp_alloc(gsl_interp_cspline, nx), gsl_interp_free);
  const std::shared_ptr<gsl_interp_accel> accelerator(gsl_interp_accel_alloc(), gsl_interp_accel_free);
  gsl_interp_init(spline.get(), x.data(), y.data(), nx);
  // Only the vectors are held by reference, so they must still exist when the peer runs.
  return {{"GSL", [=, &x, &y, &t, &results] {
             for (int i = 0; i < n; ++i) {
               // Value and derivative of site i go to 2i and 2i + 1, hence the 2n results. The
               // second call finds the accelerator already at the right interval.
               results[2 * i] = gsl_interp_eval(spline.get(), x.data(), y.data(), t[i], accelerator.get());
               results[2 * i + 1] =
                   gsl_interp_eval_deriv(spline.get(), x.data(), y.data(), t[i], accelerator.get());
             }
           }}};
#else
  std::puts("  GSL is not installed");
  return {};
#endif
}

// A site hint of 0 means sites in random order. The spline is built before the timing starts, so
// that only the evaluation counts.
void compareSites(const char* name, std::int64_t partitionHint, std::int64_t siteHint) {
  std::mt19937_64 random(1);
  std::uniform_real_distribution<double> uniform(0, 1);
  std::vector<double> x(nx), y(nx), t(n), results(2 * n), theirs(2 * n), c(4 * nx);
  // The offset is below 1, so each breakpoint stays within its own unit and the order holds. For
  // the uniform partition it is 0 and x[i] is just i.
  for (int i = 0; i < nx; ++i)
    x[i] = i + (partitionHint == DFPartitionUniform ? 0 : uniform(random)), y[i] = uniform(random);
  for (double& v : t) v = x[0] + (x[nx - 1] - x[0]) * uniform(random);
  if (siteHint) std::sort(t.begin(), t.end());
  // Replaces the drawn sites. The step is the width divided by n, not n - 1, so the last site
  // falls one step short of the last breakpoint: on the uniform partition the step is 0.009999 and
  // the last site 9998.990001.
  if (siteHint == DFSitesUniform)
    for (int i = 0; i < n; ++i) t[i] = x[0] + i * ((x[nx - 1] - x[0]) / n);

  // The site ends must be read after the sites are final. They are what the library gets in place
  // of the whole array when the sites are uniform.
  const double ends[] = {x[0], x[nx - 1]}, siteEnds[] = {t[0], t[n - 1]};
  DFTask* task;
  zyn_df_kernel_dNewTask1D(&task, nx, partitionHint == DFPartitionUniform ? ends : x.data(), partitionHint, 1,
                           y.data(), 0, 0);
  zyn_df_kernel_dEditPPSpline1D(task, 4, 0, DFBoundaryFreeEnd, nullptr, 0, nullptr, c.data(), 0);
  zyn_df_kernel_dDFNaturalCubicSpline1D(task, 0, 0, nullptr);
  // Two entries, matching the 2 passed with them: the value and the first derivative are both
  // asked for, as in the GSL peer.
  const std::int32_t orders[] = {1, 1};
  bench::compare(
      name, n,
      [&] {
        zyn_df_kernel_dDFInterpolate1D(task, 0, 0, n, siteHint == DFSitesUniform ? siteEnds : t.data(),
                                       siteHint, 2, orders, nullptr, results.data(), DFResultsByFunction,
                                       nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                                       nullptr, nullptr);
      },
      gsl(x, y, t, theirs));
  zyn_df_kernel_DeleteTask(&task);
}

// The first three cases vary the sites on an uneven partition, the last two use an even one, so
// that the gain from each hint can be read off by itself.
BENCH(FitInterpolate) {
  compareSites("random sites", DFPartitionNoHint, 0);
  compareSites("sorted sites", DFPartitionNoHint, DFSitesSorted);
  compareSites("evenly spaced sites", DFPartitionNoHint, DFSitesUniform);
  compareSites("uniform partition", DFPartitionUniform, 0);
  compareSites("uniform partition, even sites", DFPartitionUniform, DFSitesUniform);
}

}  // namespace
