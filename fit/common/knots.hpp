// The knots of a quadratic spline of type 1. Its pieces are centred on the breakpoints and change at
// knots between them: knot k, for k = 1 .. nx-1, lies inside the cell from breakpoint k-1 to k, and
// piece k runs from knot k to knot k+1. The internal conditions give the knots in one of these forms:
//
//   none      the middle of each cell
//   two ends  the first and the last knot, the others evenly spaced between them
//   a list    entry k holds knot k, for k = 0 .. nx, with the ends of the partition as knots 0 and nx;
//             coefficients that the caller made may also come with the nx-1 inner knots alone
//
// Construction, interpolation and integration all read them here, so that they agree on every knot.
#pragma once
#include "fit/common/lanes.hpp"
#include "fit/task/task.hpp"

namespace fit {

template <class T>
class Knots {
 public:
  // A list is taken as a construction needs it, with the ends, or in either form.
  explicit Knots(const DFTask& task, bool withEnds = false) {
    const T* const x = static_cast<const T*>(task.x);
    const T* const given = static_cast<const T*>(task.ic);
    const bool uniform = task.x_hint & DFPartitionUniform;
    const T step = (x[1] - x[0]) * (T(1) / T(task.nx - 1));  // of a uniform partition
    if (!given && uniform) {
      first_ = x[0], step_ = step, origin_ = 0.5;
    } else if (!given) {
      breakpoints_ = x;
    } else if ((task.ic_type & DFInternalKnotEnds) == DFInternalKnotEnds) {
      const bool single = task.nx == 2;
      first_ = given[single], step_ = single ? 0 : (given[1] - given[0]) / T(task.nx - 2), origin_ = 1;
    } else {
      // Entry 1 lies in the first cell, or in the second when the list leaves out the ends.
      list_ = given;
      leftOut_ = withEnds ? 0 : task.nx == 2 ? given[0] > x[0] : given[1] >= (uniform ? step + x[0] : x[1]);
    }
  }

  T operator[](std::int64_t k) const { return at<T>(k); }
  // Knot k, or as many from there on as V holds.
  template <class V>
  V at(std::int64_t k) const {
    if (list_) return load<V>(list_ + k - leftOut_);
    if (breakpoints_) return (load<V>(breakpoints_ + k - 1) + load<V>(breakpoints_ + k)) * T(0.5);
    return countFrom<V>(k - origin_) * step_ + first_;
  }

 private:
  const T* list_ = nullptr;
  const T* breakpoints_ = nullptr;
  std::int64_t leftOut_ = 0;
  T first_ = 0, step_ = 0;
  double origin_ = 0;
};

}  // namespace fit
