// Short calls, where preparations count for more than the work: a spline from its task to its deletion, a few
// values and a few integrals of one.
#include <cmath>
#include <cstdio>
#include <memory>
#include <random>

#include "bench/bench.hpp"
#include "zyn_fit.h"

#if __has_include(<gsl/gsl_interp.h>)
#include <gsl/gsl_interp.h>
#endif

namespace {

// Breakpoints with uneven but always positive steps, their values, and room for the coefficients.
// All tasks made from one object write to the same c.
struct Data {
  std::vector<double> x, y, c;
  explicit Data(int nx) : c(4 * nx) {
    for (int i = 0; i < nx; ++i) x.push_back(i + 0.3 * std::sin(i)), y.push_back(std::sin(0.7 * i));
  }
  // The caller owns the task and has to delete it while this object still exists, since the task
  // is given pointers into its vectors.
  DFTask* newTask() {
    DFTask* task;
    zyn_df_kernel_dNewTask1D(&task, x.size(), x.data(), 0, 1, y.data(), 0, 0);
    zyn_df_kernel_dEditPPSpline1D(task, 4, 0, DFBoundaryFreeEnd, nullptr, 0, nullptr, c.data(), 0);
    return task;
  }
};

// `construct` and `akima` have to name the same kind, as the flag alone chooses GSL's counterpart.
// One element is reported, so the figure is the time of a whole life and not of a breakpoint.
void compareLives(const char* name, int nx, DFConstruct* construct, [[maybe_unused]] bool akima) {
  Data data(nx);
  bench::compare(
      std::string(name) + ", whole life, " + std::to_string(nx), 1,
      [&] {
        // Creation and deletion belong to the measured work here. Each repetition deletes its own
        // task, so none pile up over the many calls.
        DFTask* task = data.newTask();
        construct(task, 0, 0, nullptr);
        zyn_df_kernel_DeleteTask(&task);
      },
      {
#if __has_include(<gsl/gsl_interp.h>)
        {
          "GSL", [&] {
            // The same three stages for GSL: allocate, build, free.
            gsl_interp* interp = gsl_interp_alloc(akima ? gsl_interp_akima : gsl_interp_cspline, nx);
            gsl_interp_init(interp, data.x.data(), data.y.data(), nx);
            gsl_interp_free(interp);
          }
        }
#endif
      });
}

// `n` values, and as many integrals over up to 100 pieces.
void compareFew(int n) {
  // The spline stays at 1,000 breakpoints whatever n is, so only the number of results per call
  // changes.
  constexpr int nx = 1000;
  Data data(nx);
  std::mt19937_64 random(1);
  std::uniform_real_distribution<double> uniform(0, 1);
  std::vector<double> from(n), to(n), results(n);
  // The start is below 899 and the length below 100, which leaves room for the longest integral
  // before the end of the breakpoints, near 999.
  for (int i = 0; i < n; ++i) from[i] = (nx - 101) * uniform(random), to[i] = from[i] + 100 * uniform(random);
  DFTask* task = data.newTask();
  zyn_df_kernel_dDFNaturalCubicSpline1D(task, 0, 0, nullptr);
  // Without GSL both lists stay empty, and compare prints this library's time with no ratio.
  std::vector<bench::Peer> values, integrals;
#if __has_include(<gsl/gsl_interp.h>)
  // Owned by this function and captured by reference below. That suffices because both comparisons
  // finish before it returns.
  const std::shared_ptr<gsl_interp> spline(gsl_interp_alloc(gsl_interp_cspline, nx), gsl_interp_free);
  const std::shared_ptr<gsl_interp_accel> accelerator(gsl_interp_accel_alloc(), gsl_interp_accel_free);
  const double *x = data.x.data(), *y = data.y.data();
  gsl_interp_init(spline.get(), x, y, nx);
  values = {{"GSL", [&] {
               for (int i = 0; i < n; ++i)
                 results[i] = gsl_interp_eval(spline.get(), x, y, from[i], accelerator.get());
             }}};
  integrals = {{"GSL", [&] {
                  for (int i = 0; i < n; ++i)
                    results[i] = gsl_interp_eval_integ(spline.get(), x, y, from[i], to[i], accelerator.get());
                }}};
#else
  std::puts("  GSL is not installed");
#endif
  // The time of a call is divided by n. With n = 1 the preparations show in full, with 10 they are
  // spread over ten values.
  bench::compare(
      "values, " + std::to_string(n), n,
      [&] {
        zyn_df_kernel_dDFInterpolate1D(task, 0, 0, n, from.data(), 0, 0, nullptr, nullptr, results.data(), 0,
                                       nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                                       nullptr, nullptr);
      },
      values);
  // The starting points that served as sites above are now the lower limits.
  bench::compare(
      "integrals, " + std::to_string(n), n,
      [&] {
        zyn_df_kernel_dDFIntegrate1D(task, 0, n, from.data(), 0, to.data(), 0, nullptr, nullptr,
                                     results.data(), 0, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                                     nullptr, nullptr, nullptr);
      },
      integrals);
  zyn_df_kernel_DeleteTask(&task);
}

}  // namespace

// `nx` is kept small so that allocation and checks weigh against the construction itself.
BENCH(FitShortCalls) {
  for (const int nx : {6, 24}) {
    compareLives("Akima cubic", nx, zyn_df_kernel_dDFAkimaCubicSpline1D, true);
    compareLives("natural cubic", nx, zyn_df_kernel_dDFNaturalCubicSpline1D, false);
  }
  for (const int n : {1, 2, 10}) compareFew(n);
}
