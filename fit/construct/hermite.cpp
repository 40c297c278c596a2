// Hermite splines: the caller gives the derivatives at the inner breakpoints, one list for all functions.
#include "fit/construct/local.hpp"

namespace fit {
namespace {

// The kind that estimates nothing: inner derivatives are read from ic, and the one shared by both
// ends of a periodic function from bc.
struct Hermite {
  static constexpr std::int64_t minimum = 3, halo = 1, few = 32;
  // As many as a vector has lanes: 16 / 8 = 2 for double, 16 / 4 = 4 for float.
  template <class T>
  static constexpr std::int64_t chunk = 16 / sizeof(T);
  template <class T>
  static constexpr Order order = sizeof(T) == sizeof(double) ? Order::chunk : Order::alone;
  static constexpr bool sameInChunks = true;

  static std::int32_t checkConditions(const DFTask& task) {
    if (const std::int32_t status = checkBoundary(task)) return status;
    // checkBoundary lets some types of periodic spline pass without boundary values, but seam
    // reads them here.
    if (task.bc_type == DFBoundaryPeriodic && !task.bc) return DFStatusNoBoundaryCond;
    return task.ic ? DFStatusOk : DFStatusNoInternalCond;
  }

  template <Order, class V, class T, bool uniform>
  static V derivative(const Curve<T, uniform>& f, std::int64_t i, Window<T>) {
    // The list starts at breakpoint 1, so that of breakpoint i is at i - 1; i must be an inner
    // breakpoint.
    return load<V>(f.ic + (i - 1));
  }

  template <class T, bool uniform>
  static T seam(const Curve<T, uniform>& f, End, T, T) {
    // Both ends get the same number, bc[0], whichever End is asked for.
    return load<T>(f.bc);
  }
};

}  // namespace
}  // namespace fit

using namespace fit;

std::int32_t zyn_df_kernel_dDFHermiteCubicSpline1D(DFTask* task, std::int64_t, std::int64_t,
                                                   const zyn_threading* threading) {
  return construct<Hermite, double>(task, threading);
}
std::int32_t zyn_df_kernel_sDFHermiteCubicSpline1D(DFTask* task, std::int64_t, std::int64_t,
                                                   const zyn_threading* threading) {
  return construct<Hermite, float>(task, threading);
}
