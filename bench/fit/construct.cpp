// Construction of splines, per breakpoint, on one thread. GSL has no Bessel, Hermite, Hyman or quadratic
// splines; the nearest kind stands in.
#include <cmath>
#include <cstdio>
#include <memory>

#include "bench/bench.hpp"
#include "zyn_fit.h"

#if __has_include(<gsl/gsl_interp.h>)
#include <gsl/gsl_interp.h>
#endif

namespace {

// The peer that prepares GSL's interpolation of that kind; none where GSL is not installed.
std::vector<bench::Peer> gsl([[maybe_unused]] const std::string& kind, [[maybe_unused]] const double* x,
                             [[maybe_unused]] const double* y, [[maybe_unused]] int nx) {
#if __has_include(<gsl/gsl_interp.h>)
  const gsl_interp_type* type = kind == "akima" ? gsl_interp_akima : gsl_interp_steffen;
  const std::shared_ptr<gsl_interp> interp(gsl_interp_alloc(type, nx), gsl_interp_free);
  return {{type->name, [=] { gsl_interp_init(interp.get(), x, y, nx); }}};
#else
  std::puts("  GSL is not installed");
  return {};
#endif
}

struct Data {
  std::vector<double> x, y, ic, c;
  Data(int nx) : ic(nx + 1, 0.5), c(4 * nx) {
    for (int i = 0; i < nx; ++i)
      x.push_back(i + 0.3 * std::sin(i)), y.push_back(std::sin(0.1 * i) + 0.2 * (i % 3));
  }
};

void compareKind(const char* name, DFConstruct* construct, int order, const char* theirs) {
  for (const int nx : {30, 1000, 100000}) {
    Data data(nx);
    const double bc[] = {0, 0};
    DFTask* task;
    zyn_df_kernel_dNewTask1D(&task, nx, data.x.data(), 0, 1, data.y.data(), 0, 0);
    zyn_df_kernel_dEditPPSpline1D(task, order, 0, DFBoundaryFreeEnd, bc, 1, data.ic.data(), data.c.data(), 0);
    bench::compare(
        std::string(name) + ", " + std::to_string(nx), nx, [&] { construct(task, 0, 0, nullptr); },
        gsl(theirs, data.x.data(), data.y.data(), nx));
    zyn_df_kernel_DeleteTask(&task);
  }
}

}  // namespace

BENCH(FitConstruct) {
  compareKind("Bessel", zyn_df_kernel_dDFBesselCubicSpline1D, 4, "akima");
  compareKind("Hermite", zyn_df_kernel_dDFHermiteCubicSpline1D, 4, "akima");
  compareKind("Akima", zyn_df_kernel_dDFAkimaCubicSpline1D, 4, "akima");
  compareKind("Hyman", zyn_df_kernel_dDFHymanCubicSpline1D, 4, "steffen");
}
