// Construction of splines, per breakpoint, on one thread. GSL has no Bessel, Hermite, Hyman or quadratic
// splines; the nearest kind stands in.
#include <omp.h>

#include <cmath>
#include <cstdint>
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
  // Any other string, "cspline" among them, selects the cubic spline.
  const gsl_interp_type* type = kind == "akima"     ? gsl_interp_akima
                                : kind == "steffen" ? gsl_interp_steffen
                                                    : gsl_interp_cspline;
  // std::function copies its closure, and compare copies the peers, so the workspace has to be
  // shared. The last copy to go frees it.
  const std::shared_ptr<gsl_interp> interp(gsl_interp_alloc(type, nx), gsl_interp_free);
  // The peer carries GSL's own name for the type, so the output shows which kind stood in. x and y
  // are kept as bare pointers: the arrays must outlive the peer.
  return {{type->name, [=] { gsl_interp_init(interp.get(), x, y, nx); }}};
#else
  std::puts("  GSL is not installed");
  return {};
#endif
}

// The input and output arrays of one size. Neighbouring breakpoints lie at least 1 - 0.3 * 0.96,
// about 0.71, apart, so x increases strictly although the steps are uneven. c has room for four
// coefficients per breakpoint, enough for the cubic kinds and more than the lower orders need.
struct Data {
  std::vector<double> x, y, ic, c;
  Data(int nx) : ic(nx + 1, 0.5), c(4 * nx) {
    // For i = 2 this gives x = 2 + 0.3 * 0.909 = 2.273 and y = 0.199 + 0.4 = 0.599.
    for (int i = 0; i < nx; ++i)
      x.push_back(i + 0.3 * std::sin(i)), y.push_back(std::sin(0.1 * i) + 0.2 * (i % 3));
  }
};

// One row of the table in FitConstruct. The integers go to the task unchanged, and `theirs` is the
// string that gsl() turns into a type.
struct Kind {
  const char* name;
  DFConstruct* construct;
  std::int64_t order, type, bc_type, ic_type;
  const char* theirs;
};

// The task is made and edited once for each size, outside the timing. The measured call then
// builds the same spline into the same coefficients again and again.
void compareKind(const Kind& kind) {
  for (const int nx : {30, 1000, 100000}) {
    Data data(nx);
    const double bc[] = {0, 0};
    DFTask* task;
    zyn_df_kernel_dNewTask1D(&task, nx, data.x.data(), 0, 1, data.y.data(), 0, 0);
    // No internal conditions are passed here. Their type and, where needed, their array follow as
    // separate edits.
    zyn_df_kernel_dEditPPSpline1D(task, kind.order, kind.type, kind.bc_type, bc, 0, nullptr, data.c.data(),
                                  0);
    zyn_df_kernel_iEditVal(task, DFParamInternalCondType, kind.ic_type);
    // Only the rows with type 1, the default and Hermite cubics, are given the array of 0.5.
    if (kind.ic_type == 1) zyn_df_kernel_dEditPtr(task, DFParamInternalCond, data.ic.data());
    bench::compare(
        std::string(kind.name) + ", " + std::to_string(nx), nx, [&] { kind.construct(task, 0, 0, nullptr); },
        gsl(kind.theirs, data.x.data(), data.y.data(), nx));
    zyn_df_kernel_DeleteTask(&task);
  }
}

// What most callers have to lend: the threads of OpenMP, which stand by between calls.
std::int64_t runTasks(std::int64_t tasks, std::int64_t threads, void* context, zyn_body body) {
#pragma omp parallel for num_threads(threads)
  // The loop ends with OpenMP's implicit barrier, so all tasks are done when this returns. The
  // thread number passed on lies between 0 and threads - 1.
  for (std::int64_t task = 0; task < tasks; ++task) body(task, omp_get_thread_num(), threads, context);
  return 0;
}
// The last callback takes no arguments, so the thread count has to be part of its type. That makes
// lent<2> and lent<4> two constants, each with a lambda that captures nothing and so converts to a
// plain function pointer.
template <int threads>
const zyn_threading lent = {runTasks, runTasks, nullptr, nullptr, [] { return std::int64_t{threads}; }};

}  // namespace

// The third column rises with the degree: 2 for linear, 3 for quadratic, 4 for cubic. Each row
// yields three lines of output, one for each size in compareKind.
BENCH(FitConstruct) {
  const Kind kinds[] = {
      {"linear", zyn_df_kernel_dDFLinearSpline1D, 2, 0, 0, 0, "cspline"},
      {"quadratic", zyn_df_kernel_dDFQuadraticSpline1D, 3, 0, DFBoundaryMidValue, 0, "cspline"},
      {"quadratic with knots", zyn_df_kernel_dDFQuadraticSpline1D, 3, 1, 12, 8, "cspline"},
      {"natural cubic", zyn_df_kernel_dDFNaturalCubicSpline1D, 4, 2, DFBoundaryFreeEnd, 0, "cspline"},
      {"default cubic", zyn_df_kernel_dDFDefaultCubicSpline1D, 4, 0, DFBoundaryFreeEnd, 1, "cspline"},
      {"Hermite cubic", zyn_df_kernel_dDFHermiteCubicSpline1D, 4, 0, DFBoundaryFreeEnd, 1, "akima"},
      {"Bessel cubic", zyn_df_kernel_dDFBesselCubicSpline1D, 4, 0, DFBoundaryFreeEnd, 0, "akima"},
      {"Akima cubic", zyn_df_kernel_dDFAkimaCubicSpline1D, 4, 0, DFBoundaryFreeEnd, 0, "akima"},
      {"Hyman cubic", zyn_df_kernel_dDFHymanCubicSpline1D, 4, 0, DFBoundaryFreeEnd, 0, "steffen"},
  };
  for (const Kind& kind : kinds) compareKind(kind);
}

// Many functions on one partition: the caller's threads beside one. Each has coefficients of its own, so that
// these stay near the cores that write them.
BENCH(FitConstructThreads) {
  constexpr int nx = 1000, ny = 400;
  Data data(nx);
  std::vector<double> y, c[2];
  // The same 1,000 values 400 times, one function after the other.
  for (int j = 0; j < ny; ++j) y.insert(y.end(), data.y.begin(), data.y.end());
  DFTask* tasks[2];
  for (int i = 0; i < 2; ++i) {
    // Sized before the task receives the pointer, since a later resize could move the buffer. Each
    // of the two holds 1.6 million doubles.
    c[i].resize(4 * nx * ny);
    zyn_df_kernel_dNewTask1D(&tasks[i], nx, data.x.data(), 0, ny, y.data(), 0, 0);
    zyn_df_kernel_dEditPPSpline1D(tasks[i], 4, 2, DFBoundaryFreeEnd, nullptr, 0, nullptr, c[i].data(), 0);
  }
  const std::pair<const char*, DFConstruct*> kinds[] = {
      {"natural cubic", zyn_df_kernel_dDFNaturalCubicSpline1D},
      {"Akima cubic", zyn_df_kernel_dDFAkimaCubicSpline1D}};
  const std::pair<const char*, const zyn_threading*> services[] = {{", 2 threads", &lent<2>},
                                                                   {", 4 threads", &lent<4>}};
  // The peer is the same construction without a threading service, so the ratio is the speed-up:
  // 1.8 means that the threads finish in 1/1.8 of the time of one.
  for (const auto& [kind, construct] : kinds)
    for (const auto& [threads, service] : services)
      bench::compare(std::string(kind) + threads, nx * ny, [&] { construct(tasks[0], 0, 0, service); },
                     {{"one thread", [&] { construct(tasks[1], 0, 0, nullptr); }}});
  for (DFTask* task : tasks) zyn_df_kernel_DeleteTask(&task);
}
