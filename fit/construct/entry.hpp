// What every construction tests before it writes anything, in the order in which callers rely on it:
// first the kind's own conditions, then the boundary conditions, last what the task must hold.
#pragma once
#include <cmath>

#include "fit/common/series.hpp"

namespace fit {

inline bool isUniform(const DFTask& task) { return task.x_hint & DFPartitionUniform; }

// Periodic splines of two types ask for boundary values even where their kind does not read them.
inline bool asksForBoundary(std::int64_t type) { return type == DFSplineDefault || type == 3; }

// The conditions that cubic splines take. Derivatives are read from the boundary values.
inline std::int32_t checkBoundary(const DFTask& task) {
  switch (task.bc_type) {
    case DFBoundaryNotAKnot:
    case DFBoundaryFreeEnd:
      return DFStatusOk;
    case DFBoundaryFirstLeft | DFBoundaryFirstRight:
    case DFBoundaryFirstLeft | DFBoundarySecondRight:
    case DFBoundarySecondLeft | DFBoundaryFirstRight:
    case DFBoundarySecondLeft | DFBoundarySecondRight:
      return task.bc ? DFStatusOk : DFStatusNoBoundaryCond;
    case DFBoundaryPeriodic:
      return task.bc || !asksForBoundary(task.type) ? DFStatusOk : DFStatusNoBoundaryCond;
    default:
      return DFStatusBadBoundaryCondType;
  }
}

// Values for every function, and room for its pieces of `order` coefficients each. The task must say the same
// order, by which the coefficients are read later. In a common block the functions lie as far apart as order
// and type said when it was given. Who gives each function storage of its own answers for its size.
template <class T>
std::int32_t checkStorage(const DFTask& task, std::int64_t order, std::int64_t pieces) {
  if (!hasValues(task)) return DFStatusNoValues;
  if (!hasCoefficients(task)) return DFStatusNoCoeffs;
  if (task.order != order) return DFStatusBadOrder;
  if (task.coeff_hint & DFStoragePerFunction) return DFStatusOk;
  for (std::int64_t j = 1; j < functionCount(task); ++j) {
    const auto at = [&](std::int64_t k) { return reinterpret_cast<std::intptr_t>(task.coeffs[k]); };
    if (std::abs(at(j) - at(j - 1)) < order * pieces * std::int64_t{sizeof(T)}) return DFStatusBadOrder;
  }
  return DFStatusOk;
}

// Whether a function ends with the value that it began with, and whether all do.
template <class T>
bool isPeriodic(const DFTask& task, std::int64_t j) {
  const Series<T> y = series<T>(task, j);
  return y[0] == y[task.nx - 1];
}
template <class T>
bool isPeriodic(const DFTask& task) {
  for (std::int64_t j = 0; j < functionCount(task); ++j)
    if (!isPeriodic<T>(task, j)) return false;
  return true;
}

}  // namespace fit
