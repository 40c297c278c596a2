// Integrals of the pieces of one function. Every kind of spline offers
//
//   piece(cell, t)   the piece in which a limit lies
//   same(p, a, b)    from a to b, both in piece p
//   head(p, a)       from a to the right end of piece p
//   tail(p, b)       from the left end of piece p to b
//   whole(p)         over all of piece p
//
// and integral() builds everything else from them.
#pragma once
#include <cmath>

#include "fit/common/knots.hpp"
#include "fit/common/partition.hpp"
#include "fit/common/series.hpp"

// c0 + c1 u + c2 u^2 over u = a .. b, in a form that loses nothing when a and b are close.
template <class T>
T quadraticBetween(const T* c, T a, T b, T length) {
  const T sum = a + b;
  return length * (c[0] + c[1] * T(0.5) * sum + c[2] * T(1.0 / 3) * (sum * sum - a * b));
}

// Polynomials between neighbouring breakpoints; `terms` coefficients each, or as many as the task's order
// says when that is 0.
template <class T, int terms>
class Polynomials {
 public:
  explicit Polynomials(const DFTask& task) : x_(task), order_(terms ? terms : task.order) {
    if (!x_.uniform) return;
    T power = 1;
    for (int e = 0; e < terms; ++e) wholePowers_[e] = (power *= x_.step) * share(e);
  }
  Polynomials of(const DFTask& task, std::int64_t j) const {
    Polynomials function = *this;
    function.coefficients_ = static_cast<const T*>(task.coeffs[j]);
    return function;
  }
  const Partition<T>& partition() const { return x_; }
  std::int64_t piece(std::int64_t cell, T) const { return std::clamp<std::int64_t>(cell, 1, x_.nx - 1) - 1; }

  T same(std::int64_t p, T a, T b) const { return between(p, offset(p, a), offset(p, b)); }
  T head(std::int64_t p, T a) const { return between(p, offset(p, a), width(p)); }
  T tail(std::int64_t p, T b) const { return upTo(p, offset(p, b)); }
  T whole(std::int64_t p) const {
    if (terms == 0 || !x_.uniform) return upTo(p, width(p));
    const T* const c = coefficients_ + p * terms;
    T sum = 0;
    for (int e = terms - 1; e >= 0; --e) sum += c[e] * wholePowers_[e];
    return sum;
  }

 private:
  static T share(int e) { return e == 0 ? 1 : e == 1 ? T(0.5) : e == 2 ? T(1.0 / 3) : T(0.25); }
  T width(std::int64_t p) const { return x_.uniform ? x_.step : x_.x[p + 1] - x_.x[p]; }
  T offset(std::int64_t p, T t) const {
    if (!x_.uniform) return t - x_.x[p];
    const T left = static_cast<T>(p) * x_.step;
    return terms == 0 ? (t - left) - x_.first : (t - x_.first) - left;
  }
  // From the left end of the piece.
  T upTo(std::int64_t p, T u) const {
    const T* const c = coefficients_ + p * order_;
    T sum = 0;
    for (std::int64_t e = order_ - 1; e >= 0; --e)
      sum = (sum + (terms ? c[e] * share(e) : c[e] / static_cast<T>(e + 1))) * u;
    return sum;
  }
  T between(std::int64_t p, T a, T b) const {
    if constexpr (terms == 3) return quadraticBetween(coefficients_ + 3 * p, a, b, b - a);
    return upTo(p, b) - upTo(p, a);
  }

  Partition<T> x_;
  std::int64_t order_;
  const T* coefficients_ = nullptr;
  T wholePowers_[terms ? terms : 1] = {};  // step^(e+1) / (e+1)
};

// Quadratics around the breakpoints, each from one knot to the next.
template <class T>
class KnotPieces {
 public:
  explicit KnotPieces(const DFTask& task) : x_(task), knots_(task) {}
  KnotPieces of(const DFTask& task, std::int64_t j) const {
    KnotPieces function = *this;
    function.coefficients_ = static_cast<const T*>(task.coeffs[j]);
    return function;
  }
  const Partition<T>& partition() const { return x_; }
  std::int64_t piece(std::int64_t cell, T t) const {
    const std::int64_t inner = std::clamp<std::int64_t>(cell, 1, x_.nx - 1);
    return inner != cell ? (cell < 1 ? 0 : x_.nx - 1) : t < knots_[cell] ? cell - 1 : cell;
  }

  T same(std::int64_t p, T a, T b) const {
    const T from = offset(p, a), to = offset(p, b);
    return quadraticBetween(coefficients_ + 3 * p, from, to, to - from);
  }
  T head(std::int64_t p, T a) const { return same(p, a, knots_[p + 1]); }
  T tail(std::int64_t p, T b) const { return same(p, knots_[p], b); }
  T whole(std::int64_t p) const { return same(p, knots_[p], knots_[p + 1]); }

 private:
  T offset(std::int64_t p, T t) const {
    return x_.uniform ? (t - x_.first) - static_cast<T>(p) * x_.step : t - x_.x[p];
  }
  Partition<T> x_;
  Knots<T> knots_;
  const T* coefficients_ = nullptr;
};

// The value of a breakpoint up to the next one, or from the last one on. Piece p ends at breakpoint
// p + 1 - shift.
template <class T>
class Steps {
 public:
  explicit Steps(const DFTask& task) : x_(task), shift_(task.type == 8) {}
  Steps of(const DFTask& task, std::int64_t j) const {
    Steps function = *this;
    function.values_ = series<T>(task, j);
    return function;
  }
  const Partition<T>& partition() const { return x_; }
  std::int64_t piece(std::int64_t cell, T t) const {
    cell = std::clamp<std::int64_t>(cell, 0, x_.nx);
    if (cell == 0 || cell == x_.nx || !shift_) return std::max<std::int64_t>(cell - 1, 0);
    return t == x_[cell - 1] && t != x_[x_.nx - 1] ? cell - 1 : cell;
  }

  T same(std::int64_t p, T a, T b) const { return values_[p] * (b - a); }
  T head(std::int64_t p, T a) const { return values_[p] * toBreakpoint(p + 1 - shift_, a); }
  T tail(std::int64_t p, T b) const { return values_[p] * -toBreakpoint(p - shift_, b); }
  double whole(std::int64_t p) const {
    const T length = x_.uniform ? x_.step : x_.x[p + 1 - shift_] - x_.x[p - shift_];
    return static_cast<double>(values_[p]) * length;
  }

 private:
  T toBreakpoint(std::int64_t k, T t) const {
    return x_.uniform ? static_cast<T>(k) * x_.step + (x_.first - t) : x_.x[k] - t;
  }
  Partition<T> x_;
  std::int64_t shift_;
  Series<T> values_ = {};
};

template <class T>
struct Limit {
  T t;
  std::int64_t cell, piece;
};

// Whole pieces from `begin` to before `end`: in four sums that the processor forms abreast, and in double
// also for floats, since there may be many.
template <class Pieces>
double wholePieces(const Pieces& pieces, std::int64_t begin, std::int64_t end) {
  double sums[4] = {};
  std::int64_t p = begin;
  for (; p + 4 <= end; p += 4)
    for (int k = 0; k < 4; ++k) sums[k] += pieces.whole(p + k);
  double sum = (sums[0] + sums[1]) + (sums[2] + sums[3]);
  for (; p < end; ++p) sum += pieces.whole(p);
  return sum;
}

// From the lower limit to the upper one. On a uniform partition rounding may put the lower one into the
// higher piece when both are close to a breakpoint.
template <class Pieces, class T>
T integral(const Pieces& pieces, const Limit<T>& lower, const Limit<T>& upper) {
  if (lower.piece >= upper.piece) return pieces.same(upper.piece, lower.t, upper.t);
  const double inner = wholePieces(pieces, lower.piece + 1, upper.piece);
  return static_cast<T>(pieces.head(lower.piece, lower.t) + inner + pieces.tail(upper.piece, upper.t));
}

// Sums between two peaks around which the limits gather, so that only the rest is left to add: over the
// pieces from `begin` to before `end`, and over one more on each side.
struct PeakSums {
  std::int64_t begin = 0, end = 0;
  double inner = 0, outer = 0;
};

template <class Pieces, class T>
T integral(const Pieces& pieces, const Limit<T>& lower, const Limit<T>& upper, const PeakSums& peaks) {
  const std::int64_t low = lower.piece, high = upper.piece, begin = peaks.begin, end = peaks.end;
  const bool around = low < begin && high >= end;
  const bool near = std::abs(low - begin) + std::abs(high - end) <= end - begin;
  if (low >= high || !(around || near)) return integral(pieces, lower, upper);
  double sum;
  if (low < begin - 1 && high > end) {
    sum = peaks.outer + wholePieces(pieces, low + 1, begin - 1) + wholePieces(pieces, end + 1, high);
    return static_cast<T>(sum + pieces.head(low, lower.t) + pieces.tail(high, upper.t));
  }
  sum = peaks.inner;
  if (low < begin)
    sum += pieces.head(low, lower.t) + wholePieces(pieces, low + 1, begin);
  else
    sum -= pieces.tail(low, lower.t) + wholePieces(pieces, begin, low);
  if (high >= end)
    sum += wholePieces(pieces, end, high) + pieces.tail(high, upper.t);
  else
    sum -= wholePieces(pieces, high + 1, end) + pieces.head(high, upper.t);
  return static_cast<T>(sum);
}
