// The derivatives of a natural cubic spline through two or three points. They solve the same equations as
// those of longer ones, but for three points without knots, which leave one derivative free: it is 0 in the
// middle. The order of the sums is part of the result.
#pragma once
#include "fit/construct/curve.hpp"

namespace fit {

// m is the slope of the only cell; bc[0] belongs to the left end and bc[1] to the right. Branches
// on uniform differ in rounding, not in the formula.
template <class T, bool uniform>
void twoPointDerivatives(const Curve<T, uniform>& f, T m, T* d) {
  constexpr T half = 0.5, quarter = 0.25, sixth = T(1) / 6, oneAndHalf = 1.5;
  const T span = f.x[1] - f.x[0];
  switch (f.bc_type) {
    case DFBoundaryFreeEnd:
      d[0] = d[1] = m;
      return;
    case DFBoundaryFirstLeft | DFBoundaryFirstRight:
      d[0] = f.bc[0], d[1] = f.bc[1];
      return;
    case DFBoundaryFirstLeft | DFBoundarySecondRight: {
      // From d_0 + 2 d_1 = 3 m + h s / 2 with the second derivative s. For x^3 on [0, 2], m = 4, s
      // = 12 and d_0 = 0 give 6 + 6 - 0 = 12.
      const T bend = span * f.bc[1] * quarter;
      d[0] = f.bc[0];
      d[1] = uniform ? (oneAndHalf * m - half * d[0]) + bend : (oneAndHalf * m + bend) - half * d[0];
      return;
    }
    case DFBoundarySecondLeft | DFBoundaryFirstRight:
      d[1] = f.bc[1];
      d[0] = (oneAndHalf * m - span * quarter * f.bc[0]) - half * d[1];
      return;
    case DFBoundarySecondLeft | DFBoundarySecondRight: {
      // Both end equations solved together. For x^3 on [0, 2] the second derivatives are 0 and 12,
      // so left = 12, right = 24, and d becomes 4 - 4 = 0 and 4 + 8 = 12.
      const T left = 2 * f.bc[0] + f.bc[1], right = 2 * f.bc[1] + f.bc[0];
      d[0] = m - (uniform ? left * (span * sixth) : left * sixth * span);
      d[1] = m + (uniform ? right * (span * sixth) : right * sixth * span);
      return;
    }
    default:  // periodic
      // Equal values at both ends make the chord flat, and the constant is the periodic spline.
      d[0] = d[1] = 0;
  }
}

// m0 and m1 are the slopes of the two cells. Each case is the system of three equations solved by
// hand.
template <class T, bool uniform>
void threePointDerivatives(const Curve<T, uniform>& f, T m0, T m1, T* d) {
  constexpr T half = 0.5, quarter = 0.25, sixth = T(1) / 6, oneAndHalf = 1.5;
  constexpr bool isDouble = sizeof(T) == sizeof(double);
  const T h0 = f.template length<T>(0), h1 = f.template length<T>(1), span = f.lengthOfTwo({true, 3});
  switch (f.bc_type) {
    case DFBoundaryNotAKnot:
      // With y = 0, 1, 4 at 0, 1, 2 the slopes are 1 and 3, and d = 4, 0, 8. Both cells then have
      // c3 = 2, as the condition wants.
      d[1] = 0;
      if (uniform) {  // rounded once
        // The constants are doubles, so for float the whole sum is done in double and the cast
        // rounds it.
        d[0] = static_cast<T>(0.5 * (5.0 * m0 + m1));
        d[2] = static_cast<T>(0.5 * (m0 + 5.0 * m1));
      } else {
        // Both types compute the same products, but multiply in different orders, which shows in
        // the last bits.
        const T far0 = isDouble ? m1 * h0 * h0 : h0 * h0 * m1;
        const T near1 = isDouble ? m1 * (2 * span + h1) * h0 : h0 * (h1 + 2 * span) * m1;
        d[0] = (far0 + (h0 + 2 * span) * h1 * m0) / (h1 * span);
        d[2] = (near1 + h1 * h1 * m0) / (h0 * span);
      }
      return;
    case DFBoundaryFreeEnd:
      // The middle comes first, since both ends are derived from it.
      d[1] = uniform ? (m1 + m0) * half : (h0 * m1 + h1 * m0) / span;
      d[0] = oneAndHalf * m0 - half * d[1];
      d[2] = oneAndHalf * m1 - half * d[1];
      return;
    case DFBoundaryFirstLeft | DFBoundaryFirstRight:
      d[0] = f.bc[0], d[2] = f.bc[1];
      d[1] = uniform ? T(0.75) * (m1 + m0) - (d[0] + d[2]) * quarter
                     : ((m1 * h0 + m0 * h1) * oneAndHalf - (h0 * d[2] + h1 * d[0]) * half) / span;
      return;
    case DFBoundaryFirstLeft | DFBoundarySecondRight: {
      // Eliminating d[2] leaves q as the divisor of d[1], which is 7 h on a uniform partition. For
      // x^3 at 0, 1, 2 with left = 0 and curvature = 12, d[1] = (21 - 6 + 6) / 7 = 3 and d[2] =
      // (24 + 60) / 7 = 12.
      const T left = f.bc[0], curvature = f.bc[1], q = 3 * h0 + 4 * h1, p = m1 * (3 * h0);
      d[0] = left;
      if (uniform) {
        d[1] = (((3 * m1 - 2 * left) - half * h0 * curvature) + 6 * m0) / 7;
        d[2] = ((2 * h0 * curvature + left) + 3 * (3 * m1 - m0)) / 7;
      } else {
        d[1] = (((-(2 * left) - half * h0 * curvature) + 6 * m0) * h1 + p) / q;
        d[2] = ((((span * curvature + left) + 6 * m1) - 3 * m0) * h1 + p) / q;
      }
      return;
    }
    case DFBoundarySecondLeft | DFBoundaryFirstRight: {
      // The case above seen from the other side: the cells change places and the curvature changes
      // its sign.
      const T curvature = f.bc[0], right = f.bc[1], q = 3 * h1 + 4 * h0, p = m0 * (3 * h1);
      d[2] = right;
      if (uniform) {
        d[1] = (((6 * m1 + half * h0 * curvature) + 3 * m0) - 2 * right) / 7;
        d[0] = (right - (2 * h0 * curvature + 3 * (m1 - 3 * m0))) / 7;
      } else {
        d[1] = (((6 * m1 + h1 * (half * curvature)) - 2 * right) * h0 + p) / q;
        d[0] = (p - ((3 * m1 - 6 * m0) + (span * curvature - right)) * h0) / q;
      }
      return;
    }
    case DFBoundarySecondLeft | DFBoundarySecondRight: {
      // For x^3 at 0, 1, 2 bend = (0 - 12) / 6 = -2, so d[1] = (1 + 7 - 2) / 2 = 3, from which the
      // ends follow as 0 and 12.
      const T left = f.bc[0], right = f.bc[1], bend = h1 * sixth * (left - right);
      d[1] = uniform ? ((m0 + m1) + bend) * half : ((bend + m1) * h0 + h1 * m0) / span;
      d[0] = uniform ? (oneAndHalf * m0 - h0 * quarter * left) - half * d[1]
                     : (oneAndHalf * m0 - half * d[1]) - h0 * (quarter * left);
      d[2] = (oneAndHalf * m1 - half * d[1]) + h1 * quarter * right;
      return;
    }
    default:  // periodic
      // With two cells each breakpoint has the other as its neighbour on both sides. Both
      // equations then have the same right side, so the derivatives are equal.
      d[0] = d[1] = d[2] = uniform ? (m0 + m1) * half : (m0 * h1 + m1 * h0) / (h1 + h0);
  }
}

}  // namespace fit
