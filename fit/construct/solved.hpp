// Splines whose derivatives solve tridiagonal equations, with one matrix for all functions of a task. A class
// of Splines offers
//
//   shared                 arrays of n numbers that serve all functions
//   factor()               makes the matrix ready; false when it is singular
//   write(j, count, d)     the splines of `count` functions from j on; d has room for n numbers of each
//   writeOnly(d)           the spline of a task's only function, which is not periodic, in place of both
#pragma once
#include "common/room.hpp"
#include "fit/construct/entry.hpp"
#include "fit/construct/tridiagonal.hpp"

namespace fit {

// Four functions are solved together, each as if it were alone.
template <class Splines, class T>
std::int32_t writeAll(const DFTask& task, const auto&... cells) {
  const std::int64_t nx = task.nx, ny = functionCount(task), group = std::min<std::int64_t>(4, ny);
  Room<T> room((Splines::shared + group) * nx);
  if (!room) return DFStatusNoMemory;
  Splines splines(task, cells..., room.data());
  T* const d = room.data() + Splines::shared * nx;
  const bool periodic = task.bc_type == DFBoundaryPeriodic;
  if (ny == 1 && !periodic) return splines.writeOnly(d) ? DFStatusOk : DFStatusSolverFailed;
  if (!splines.factor()) return DFStatusSolverFailed;
  if (periodic && !isPeriodic<T>(task)) return DFStatusNotPeriodic;
  for (std::int64_t j = 0; j < ny; j += group) splines.write(j, std::min(group, ny - j), d);
  return DFStatusOk;
}

}  // namespace fit
