// Integrals of a natural cubic spline of 1,000 breakpoints between 10,000 pairs of limits, on one thread.
#include <cstdio>
#include <memory>
#include <random>

#include "bench/bench.hpp"
#include "zyn_fit.h"

#if __has_include(<gsl/gsl_interp.h>)
#include <gsl/gsl_interp.h>
#endif

namespace {

constexpr int nx = 1000, n = 10000;

// GSL's spline through the same points, with its accelerator.
std::vector<bench::Peer> gsl([[maybe_unused]] const std::vector<double>& x,
                             [[maybe_unused]] const std::vector<double>& y,
                             [[maybe_unused]] const std::vector<double>& from,
                             [[maybe_unused]] const std::vector<double>& to,
                             [[maybe_unused]] std::vector<double>& results) {
#if __has_include(<gsl/gsl_interp.h>)
  // The closure below holds copies of both shared pointers, so spline and accelerator live as long
  // as the peer does, beyond the return of this function.
  const std::shared_ptr<gsl_interp> spline(gsl_interp_alloc(gsl_interp_cspline, nx), gsl_interp_free);
  // It remembers the interval found last and tries that first, so its use depends on how close
  // successive limits lie.
  const std::shared_ptr<gsl_interp_accel> accelerator(gsl_interp_accel_alloc(), gsl_interp_accel_free);
  gsl_interp_init(spline.get(), x.data(), y.data(), nx);
  // The pointers are captured by value, the vectors by reference. The caller has to keep the
  // vectors alive until the comparison is over.
  return {{"GSL", [=, &x, &y, &from, &to, &results] {
             for (int i = 0; i < n; ++i)
               results[i] =
                   gsl_interp_eval_integ(spline.get(), x.data(), y.data(), from[i], to[i], accelerator.get());
           }}};
#else
  std::puts("  GSL is not installed");
  return {};
#endif
}

// Over `length` pieces each.
void compareIntegrals(const char* name, double length, std::int64_t partitionHint) {
  // A fixed seed gives every run and every case the same sequence to draw from.
  std::mt19937_64 random(1);
  std::uniform_real_distribution<double> uniform(0, 1);
  std::vector<double> x(nx), y(nx), from(n), to(n), results(n), theirs(n), c(4 * nx);
  // The breakpoints are the integers 0 to 999. Being evenly spaced, they can be given either in
  // full or by their two ends, with the same spline as the result.
  for (int i = 0; i < nx; ++i) x[i] = i, y[i] = uniform(random);
  // Room for the length is taken off first, so that both limits stay between the first and last
  // breakpoint. With length 100, `from` is below 899 and `to` below 999.
  for (int i = 0; i < n; ++i) from[i] = (nx - 1 - length) * uniform(random), to[i] = from[i] + length;
  const double ends[] = {x[0], x[nx - 1]};
  DFTask* task;
  // With the uniform hint only the two ends are passed in place of the 1,000 breakpoints.
  zyn_df_kernel_dNewTask1D(&task, nx, partitionHint == DFPartitionUniform ? ends : x.data(), partitionHint, 1,
                           y.data(), 0, 0);
  zyn_df_kernel_dEditPPSpline1D(task, 4, 0, DFBoundaryFreeEnd, nullptr, 0, nullptr, c.data(), 0);
  // The coefficients have to be there before the first integral. Building them here keeps their
  // cost out of the timing.
  zyn_df_kernel_dDFNaturalCubicSpline1D(task, 0, 0, nullptr);
  bench::compare(
      name, n,
      [&] {
        zyn_df_kernel_dDFIntegrate1D(task, 0, n, from.data(), 0, to.data(), 0, nullptr, nullptr,
                                     results.data(), 0, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                                     nullptr, nullptr, nullptr);
      },
      gsl(x, y, from, to, theirs));
  zyn_df_kernel_DeleteTask(&task);
}

// A length of 0.5 touches at most two pieces, as from 3.7 to 4.2. A length of 100 usually touches
// 101, as from 3.7 to 103.7.
BENCH(FitIntegrate) {
  compareIntegrals("within a piece or two", 0.5, DFPartitionNoHint);
  compareIntegrals("over 100 pieces", 100, DFPartitionNoHint);
  compareIntegrals("over 100 pieces, uniform", 100, DFPartitionUniform);
}

}  // namespace
