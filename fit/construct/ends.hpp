// The derivative at an end, from the derivative d at the breakpoint beside it, the length h and the slope m
// of the last cell, and h' and m' of the cell before it. With D = h + h':
//
//   not a knot          ((h h m' + (h + 2D) h' m) / D - d D) / h', the slope of the cubic through the last
//                       three points that has the slope d at the middle one
//   second derivative   3/2 m -+ 1/4 h s - 1/2 d, where s is given, or 0 for a free end
//   periodic            the rule of the kind, across the seam
//   no condition        (3m - m') / 2
#pragma once
#include "fit/construct/curve.hpp"

struct End {
  bool left;
  std::int64_t nx;
  // Counted from the end: 0 is the last one.
  std::int64_t cell(std::int64_t k) const { return left ? k : nx - 2 - k; }
  std::int64_t breakpoint(std::int64_t k) const { return left ? k : nx - 1 - k; }
  End other() const { return {!left, nx}; }
};

template <class T, bool uniform>
T notAKnotSlope(const Curve<T, uniform>& f, End end, T m, T m1, T d) {
  if constexpr (uniform) {
    return (5 * m + m1) * T(0.5) - 2 * d;
  } else {
    const T h = f.template length<T>(end.cell(0)), h1 = f.template length<T>(end.cell(1));
    const T both = end.left ? f.x[2] - f.x[0] : f.x[f.nx - 1] - f.x[f.nx - 3];
    return ((h * h * m1 + (h + 2 * both) * h1 * m) / both - d * both) / h1;
  }
}

template <class Kind, class T, bool uniform>
T endSlope(const Curve<T, uniform>& f, End end, Window<T> slopes, T d) {
  const T m = slopes[end.cell(0)], m1 = slopes[end.cell(1)];
  switch (f.bc_type) {
    case DFBoundaryNotAKnot:
      return notAKnotSlope(f, end, m, m1, d);
    case DFBoundaryFreeEnd:
      return T(1.5) * m - T(0.5) * d;
    case DFBoundaryPeriodic:
      return Kind::seam(f, end, m, m1);
    case 0:
      return (3 * m - m1) * T(0.5);
  }
  const T given = f.bc[end.left ? 0 : 1];
  if (f.bc_type & (end.left ? DFBoundaryFirstLeft : DFBoundaryFirstRight)) return given;
  const T change = uniform ? given / f.r : f.template length<T>(end.cell(0)) * given;
  return (T(1.5) * m + T(end.left ? -0.25 : 0.25) * change) - T(0.5) * d;
}
