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

namespace fit {

// For an end that is no knot: h' times the derivative there plus D times d. On a uniform partition all is
// divided by h. (Inlined, since short splines would wait for a call.)
template <class T, bool uniform>
[[gnu::always_inline]] inline T notAKnotSum(const Curve<T, uniform>& f, End end, T m, T m1) {
  if (uniform) return (5 * m + m1) * Number<T>(0.5);
  const T h = f.template length<T>(end.cell(0)), h1 = f.template length<T>(end.cell(1));
  const T both = f.lengthOfTwo(end);
  return (h * h * m1 + (h + 2 * both) * h1 * m) / both;
}

template <class Kind, class T, bool uniform>
T endSlope(const Curve<T, uniform>& f, End end, Window<T> slopes, T d) {
  const T m = slopes[end.cell(0)], m1 = slopes[end.cell(1)];
  switch (condition(f.bc_type, end)) {
    case Condition::notAKnot: {
      const T sum = notAKnotSum(f, end, m, m1);
      if (uniform) return sum - 2 * d;
      return (sum - d * f.lengthOfTwo(end)) / f.template length<T>(end.cell(1));
    }
    case Condition::free:
      return Number<T>(1.5) * m - Number<T>(0.5) * d;
    case Condition::slope:
      return f.given(end);
    case Condition::curvature: {
      const T change = uniform ? f.given(end) / f.r : f.template length<T>(end.cell(0)) * f.given(end);
      return (Number<T>(1.5) * m + Number<T>(end.left ? -0.25 : 0.25) * change) - Number<T>(0.5) * d;
    }
    case Condition::periodic:
      return Kind::seam(f, end, m, m1);
    default:
      return (3 * m - m1) * Number<T>(0.5);
  }
}

}  // namespace fit
