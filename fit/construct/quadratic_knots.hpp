// Quadratic splines whose pieces change at knots t between the breakpoints. Piece k is centred on breakpoint
// k, y + d (x - x_k) + c (x - x_k)^2. In the cell of length h from x_k to x_{k+1}, knot t has R = t - x_k to
// its left and B = x_{k+1} - t to its right, and the slope there is (2 dy - R d - B d') / h. Equal values and
// slopes at the two knots around an inner breakpoint give, with w the length of both its cells,
//
//   R_{j-1} b d_{j-1} + (R_{j-1} b + 2 + B_j a) d_j + B_j a d_{j+1} = 2 (dy_{j-1} b + dy_j a),
//   a = h_{j-1} / w / R_j,  b = h_j / w / B_{j-1}.
//
// A slope given at an end is moved to the right side; a curvature gives one equation more.
#pragma once
#include "fit/common/knots.hpp"
#include "fit/construct/curve.hpp"
#include "fit/construct/solved.hpp"

namespace fit {

// The cells of a partition and the knots in them.
template <class T, bool uniform>
struct KnottedCells {
  std::int64_t nx;
  const T* x;
  T h;  // of a uniform partition
  Knots<T> knots;

  explicit KnottedCells(const DFTask& task)
      : nx(task.nx),
        x(static_cast<const T*>(task.x)),
        h((x[1] - x[0]) * (1 / T(nx - 1))),
        knots(task, true) {}

  template <class V>
  V breakpoint(std::int64_t i) const {
    if constexpr (uniform)
      return countFrom<V>(i) * h + x[0];
    else
      return load<V>(x + i);
  }
  template <class V>
  V length(std::int64_t i) const {
    return cellLength<V, uniform>(x, h, i);
  }
  template <class V>
  V left(std::int64_t i) const {
    const V t = knots.template at<V>(i + 1);
    const V fromBreakpoint = t - breakpoint<V>(i);
    if constexpr (!uniform) return fromBreakpoint;
    const V fromStart = (t - x[0]) - countFrom<V>(i) * h;
    // Far from 0 the order of these differences reaches the leading digits of a float, so it is part of the
    // result for every breakpoint.
    if constexpr (sizeof(T) == sizeof(float))
      return select(countFrom<V>(i) < T(nx / 8 * 8), fromBreakpoint, fromStart);
    return fromStart;
  }
  template <class V>
  V right(std::int64_t i) const {
    return breakpoint<V>(i + 1) - knots.template at<V>(i + 1);
  }
};

// Whether the given knots lie inside their cells, and those at the ends on the ends.
template <class T, bool uniform>
bool knotsFit(const DFTask& task, const KnottedCells<T, uniform>& cells) {
  const T* const ic = static_cast<const T*>(task.ic);
  if (!ic) return true;
  const T first = cells.x[0], last = cells.template breakpoint<T>(cells.nx - 1);
  if ((task.ic_type & DFInternalKnotEnds) == DFInternalKnotEnds) {
    if (first >= ic[0] || ic[1] >= last) return false;
  } else if constexpr (uniform) {
    constexpr T tolerance = sizeof(T) == sizeof(double) ? 0x1p-40 : 0x1p-12;
    if (std::fabs(ic[0] - first) > tolerance) return false;
    // Far from 0 the roundings of the step exceed that already where the knot is the given end itself.
    if (ic[cells.nx] != cells.x[1] &&
        std::fabs((ic[cells.nx] - T(cells.nx - 1) * cells.h) - first) > tolerance)
      return false;
  } else {
    if (!(ic[0] - first == 0 && ic[cells.nx] - last == 0)) return false;
  }
  for (std::int64_t k = 1; k < cells.nx; ++k) {
    const T t = cells.knots[k];
    if (cells.template breakpoint<T>(k - 1) >= t || t >= cells.template breakpoint<T>(k)) return false;
  }
  return true;
}

template <class T, bool uniform>
class KnotSplines {
 public:
  static constexpr std::int64_t shared = 5;

  KnotSplines(const DFTask& task, const KnottedCells<T, uniform>& cells, T* room)
      : task_(task),
        cells_(cells),
        n_(task.nx),
        slopeLeft_(condition(task.bc_type, {true, n_}) == Condition::slope),
        slopeRight_(condition(task.bc_type, {false, n_}) == Condition::slope),
        a_(room),
        b_(room + n_) {
    T* const below = room + 2 * n_;
    T* const diagonal = room + 3 * n_;
    T* const above = room + 4 * n_;
    abreast<T>(1, n_ - 1, [=, a = a_, b = b_]<class V>(V, std::int64_t j) {
      const V before = cells.template length<V>(j - 1), after = cells.template length<V>(j);
      const V both = uniform ? before + after : load<V>(cells.x + j + 1) - load<V>(cells.x + j - 1);
      const V aj = before / cells.template left<V>(j), bj = after / cells.template right<V>(j - 1);
      const V toLeft = cells.template left<V>(j - 1) * bj, toRight = cells.template right<V>(j) * aj;
      store(a + j, aj), store(b + j, bj);
      store(below + j - 1, toLeft), store(diagonal + j, (toLeft + 2 * both) + toRight),
          store(above + j, toRight);
    });
    const std::int64_t last = n_ - 2;
    const T firstShare = right(0) / length(0), lastShare = right(last) / length(last);
    diagonal[0] = 2 - firstShare, above[0] = firstShare;
    below[last] = 1 - lastShare, diagonal[n_ - 1] = 1 + lastShare;
    // A given slope is no unknown.
    besideLeft_ = below[0], besideRight_ = above[last];
    const std::int64_t skipped = slopeLeft_;
    matrix_ = {n_ - slopeLeft_ - slopeRight_, below + skipped, diagonal + skipped, above + skipped};
  }

  bool factor() { return matrix_.factor(); }
  void write(std::int64_t j, std::int64_t count, T* d) const {
    for (std::int64_t k = 0; k < count; ++k) fillRightSide(Curve<T, uniform>(task_, j + k), d + k * n_);
    matrix_.solve(d + slopeLeft_, count, n_);
    for (std::int64_t k = 0; k < count; ++k) writePieces(Curve<T, uniform>(task_, j + k), d + k * n_);
  }
  bool writeOnly(T* d) {
    const Curve<T, uniform> f(task_, 0);
    fillRightSide(f, d);
    if (!matrix_.factorAndSolve(d + slopeLeft_)) return false;
    writePieces(f, d);
    return true;
  }

 private:
  T length(std::int64_t i) const { return cells_.template length<T>(i); }
  T left(std::int64_t i) const { return cells_.template left<T>(i); }
  T right(std::int64_t i) const { return cells_.template right<T>(i); }

  void fillRightSide(const Curve<T, uniform>& whole, T* d) const {
    inStretches(whole, 1, n_ - 1,
                [=, a = a_, b = b_](const Curve<T, uniform>& f, std::int64_t begin, std::int64_t end) {
                  abreast<T>(begin, end, [=, y = f.y]<class V>(V, std::int64_t j) {
                    const V here = load<V>(y + j), before = here - load<V>(y + j - 1),
                            after = load<V>(y + j + 1) - here;
                    store(d + j, (before * load<V>(b + j) + after * load<V>(a + j)) * 2);
                  });
                });
    const std::int64_t last = n_ - 2;
    const auto dy = [&](std::int64_t i) { return whole.values[i + 1] - whole.values[i]; };
    if (slopeLeft_)
      d[0] = whole.bc[0], d[1] -= besideLeft_ * d[0];
    else
      d[0] = 2 * dy(0) / length(0) - left(0) * whole.bc[0];
    if (slopeRight_)
      d[n_ - 1] = whole.bc[1], d[last] -= besideRight_ * d[n_ - 1];
    else
      d[n_ - 1] = 2 * dy(last) / length(last) + right(last) * whole.bc[1];
  }

  void writePieces(const Curve<T, uniform>& whole, const T* d) const {
    const KnottedCells<T, uniform> cells = cells_;
    inStretches(whole, 0, n_ - 2, [=](const Curve<T, uniform>& f, std::int64_t begin, std::int64_t end) {
      abreast<T>(begin, end, [=, y = f.y, c = f.c]<class V>(V, std::int64_t k) {
        const V here = load<V>(y + k), dy = load<V>(y + k + 1) - here;
        const V slope = load<V>(d + k), next = load<V>(d + k + 1);
        const V h = cells.template length<V>(k), toKnot = cells.template left<V>(k);
        storeCells(c + 3 * k, here, slope,
                   ((next - slope) * toKnot + (2 * dy - h * (next + slope))) / (2 * h * toKnot));
      });
    });
    // No knot follows the last breakpoint: from the piece before, over the knot between them.
    for (std::int64_t k = n_ - 2; k < n_; ++k) {
      const T h = length(k - 1), beyond = right(k - 1), dy = whole.values[k] - whole.values[k - 1];
      const T bend = (dy - T(0.5) * h * (d[k - 1] + d[k])) / (beyond * (beyond - h));
      storeCells(whole.c + 3 * k, whole.values[k], d[k], whole.c[3 * k - 1] + bend);
    }
  }

  const DFTask& task_;
  const KnottedCells<T, uniform> cells_;
  const std::int64_t n_;
  const bool slopeLeft_, slopeRight_;  // given
  T* const a_;
  T* const b_;
  Tridiagonal<T> matrix_;
  T besideLeft_, besideRight_;  // join the given slopes to their neighbours
};

template <class T, bool uniform>
std::int32_t writeKnotSplines(const DFTask& task) {
  const KnottedCells<T, uniform> cells(task);
  if (!knotsFit(task, cells)) return DFStatusNoInternalCond;
  return writeAll<KnotSplines<T, uniform>, T>(task, cells);
}

}  // namespace fit
