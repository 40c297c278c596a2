/*
 * Entry points for double and float: each hands the task and the caller's threads to construct
 * with the Bessel kind and returns its status; both integers are ignored.
 */
#include "fit/construct/bessel.hpp"

using namespace fit;

std::int32_t zyn_df_kernel_dDFBesselCubicSpline1D(DFTask* task, std::int64_t, std::int64_t,
                                                  const zyn_threading* threading) {
  return construct<Bessel, double>(task, threading);
}
std::int32_t zyn_df_kernel_sDFBesselCubicSpline1D(DFTask* task, std::int64_t, std::int64_t,
                                                  const zyn_threading* threading) {
  return construct<Bessel, float>(task, threading);
}
