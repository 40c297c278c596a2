// Integrals of the pieces of one function. Every kind of spline offers
//
//   take(task, j)            chooses the function
//   piece(cell, t)           the piece in which a limit lies
//   same(p, a, b)            from a to b, both in piece p
//   head(p, a)               from a to the right end of piece p
//   addWhole(sum, p, count)  the sum and all of the pieces p, p + 1, ...
//   addTail(sum, p, b)       the sum and the part of piece p from its left end to b
//
// and integral() builds everything else from them. The order of the operations is fixed, so that results
// stay the same to the last bit: it is not for tidying up. It depends on the type and on whether the caller
// has functions of its own that take parts of the integrals (`byParts`).
#pragma once
#include <cmath>

#include "fit/common/knots.hpp"
#include "fit/common/partition.hpp"
#include "fit/common/series.hpp"
#include "fit/integrate/runs.hpp"

namespace fit {

// Integrals are differences of what lies between a breakpoint and the limits. Little of one is left when its
// length is less than this part of the distance: so within an outer piece that begins far away, or at
// infinity, because it is meant to have no end.
template <class T>
bool isLost(T length, T distance) {
  constexpr T part = sizeof(T) == sizeof(double) ? 0x1p-26 : 0x1p-16;
  return !(std::fabs(distance) * part <= std::fabs(length));
}

// c0 + c1 u + c2 u^2 over u = a .. b, in a form that loses nothing when a and b are close.
template <class T>
T quadraticBetween(const T* c, T a, T b) {
  const T sum = a + b;
  return (b - a) * (c[0] + c[1] * T(0.5) * sum + c[2] * T(1.0 / 3) * (sum * sum - a * b));
}

// Polynomials between neighbouring breakpoints; `terms` coefficients each, or as many as the task's order
// says when that is 0.
template <class T, int terms>
class Polynomials {
 public:
  Polynomials(const DFTask& task, bool byParts)
      : x_(task),
        order_(terms ? terms : task.order),
        byParts_(byParts),
        fromBreakpoints_(terms == 0 || (isFloat && terms != 3 && byParts)) {
    const T h = x_.step, square = h * h;
    powers_[0] = h, powers_[1] = square * T(0.5), powers_[2] = h * square * T(1.0 / 3),
    powers_[3] = square * square * T(0.25);
    // The fourth power of 1e10 or 1e-10 leaves the range of floats.
    fromPowers_ = x_.uniform && terms > 0 && (!byParts || (!isFloat && terms == 3)) &&
                  std::isnormal(powers_[std::max(terms, 1) - 1]);
  }
  void take(const DFTask& task, std::int64_t j) { coefficients_ = static_cast<const T*>(task.coeffs[j]); }
  const Partition<T>& partition() const { return x_; }
  std::int64_t piece(std::int64_t cell, T) const { return std::clamp<std::int64_t>(cell, 1, x_.nx - 1) - 1; }

  T same(std::int64_t p, T a, T b) const {
    const T length = b - a, u = offset(p, a);
    if (isLost(length, u)) [[unlikely]]
      return length * value(p, u + T(0.5) * length);
    return between(p, u, offset(p, b));
  }
  T head(std::int64_t p, T a) const {
    return x_.uniform ? between(p, offset(p, a), width(p)) : same(p, a, x_.x[p + 1]);
  }
  T addTail(T sum, std::int64_t p, T b) const {
    return isFloat && terms == 3 && byParts_ ? addQuadratic(sum, p, offset(p, b))
                                             : sum + upTo(p, offset(p, b));
  }
  // Only for eight and more of the common kinds the order is open.
  T addWhole(T sum, std::int64_t p, std::int64_t count) const {
    if constexpr (terms > 0)
      if (count >= 8) {
        const std::int64_t inFours = count / 4 * 4;
        sum += fromPowers_ ? wholeByPowers(p, inFours) : wholeAbreast(p, inFours);
        p += inFours, count -= inFours;
      }
    if constexpr (terms == 0)  // their many divisions abreast, the sum in order
      for (constexpr int n = lanes<Vector<T>>; count >= n; count -= n, p += n) {
        const Vector<T> whole = addPieces(Vector<T>{}, p);
        for (int lane = 0; lane < n; ++lane) sum += whole[lane];
      }
    for (; count > 0; --count, ++p) sum = fromPowers_ ? sum + wholeByPowers(p) : addPieces(sum, p);
    return sum;
  }

 private:
  static constexpr bool isFloat = sizeof(T) == sizeof(float);
  static T share(int e) { return e == 0 ? 1 : e == 1 ? T(0.5) : e == 2 ? T(1.0 / 3) : T(0.25); }

  // All of piece p, or of as many from there on as V holds.
  template <class V>
  V addPieces(V sum, std::int64_t p) const {
    V w;
    if (!x_.uniform)
      w = load<V>(x_.x + p + 1) - load<V>(x_.x + p);
    else
      gather([&](int lane) { return fromBreakpoints_ ? x_.width(p + lane) : width(p + lane); }, w);
    if constexpr (isFloat && terms == 3)
      return addQuadratic(sum, p, w);
    else
      return sum + upTo(p, w);
  }
  // `count` pieces, a multiple of four, in as many sums.
  T wholeAbreast(std::int64_t p, std::int64_t count) const {
    using V = std::conditional_t<isFloat && terms == 3, T, Vector<T>>;
    V sums[4 / lanes<V>] = {};
    for (; count > 0; count -= 4)
      for (V& sum : sums) sum = addPieces(sum, p), p += lanes<V>;
    return total(sums);
  }

  // Pieces of one width, whose powers are known.
  T wholeByPowers(std::int64_t p) const {
    const T* const c = coefficients_ + p * terms;
    if (isFloat && terms == 4)
      return (c[0] * powers_[0] + c[1] * powers_[1]) + (c[2] * powers_[2] + c[3] * powers_[3]);
    T whole = 0;
    for (int e = terms - 1; e >= 0; --e) whole += c[e] * powers_[e];
    return whole;
  }
  // In the coefficients of four pieces, one after the other, each stands where it stood four pieces before.
  T wholeByPowers(std::int64_t p, std::int64_t count) const {
    using V = Vector<T>;
    constexpr int n = lanes<V>, vectors = 4 * terms / n;
    V powers[vectors], sums[vectors] = {};
    for (int k = 0; k < vectors; ++k)
      gather([&](int lane) { return powers_[(k * n + lane) % terms]; }, powers[k]);
    const T* c = coefficients_ + p * terms;
    const auto addFour = [&] {
      for (int k = 0; k < vectors; ++k, c += n) sums[k] += load<V>(c) * powers[k];
    };
    // A loop as short as that of floats may take a quarter longer, depending on where it lies in memory.
    for (; isFloat && count > 4; count -= 8) addFour(), addFour();
    for (; count > 0; count -= 4) addFour();
    return total(sums);
  }

  template <class V, std::size_t count>
  static T total(V (&sums)[count]) {
    for (std::size_t n = count; n > 1; n = (n + 1) / 2)  // in pairs, which wait less for each other
      for (std::size_t k = 0; k < n / 2; ++k) sums[k] += sums[k + (n + 1) / 2];
    T parts[lanes<V>], whole = 0;
    std::memcpy(parts, sums, sizeof parts);
    for (const T part : parts) whole += part;
    return whole;
  }
  // Whole quadratics of floats are added in double.
  T addQuadratic(T sum, std::int64_t p, T w) const {
    const T* const c = coefficients_ + 3 * p;
    const T line = c[1] * T(0.5) * w + c[0];
    const double curve = static_cast<double>(c[2] * T(1.0 / 3)) * (w * w);
    return static_cast<T>(sum + w * (line + curve));
  }

  T width(std::int64_t p) const {
    if (!x_.uniform) return x_.x[p + 1] - x_.x[p];
    if (!fromBreakpoints_) return x_.step;
    return ((static_cast<T>(p + 1) * x_.step - static_cast<T>(p) * x_.step) + x_.first) - x_.first;
  }
  T offset(std::int64_t p, T t) const {
    if (!x_.uniform) return t - x_.x[p];
    const T left = static_cast<T>(p) * x_.step;
    return fromBreakpoints_ ? (t - left) - x_.first : (t - x_.first) - left;
  }
  // From the left end of the piece, or of as many from there on as V holds.
  template <class V>
  V upTo(std::int64_t p, V u) const {
    const std::int64_t order = terms ? terms : order_;
    const T* const first = coefficients_ + p * order;
    V sum{}, c;
    for (std::int64_t e = order - 1; e >= 0; --e) {
      gather([&](int lane) { return first[lane * order + e]; }, c);
      sum = (sum + (terms ? c * share(e) : c / static_cast<T>(e + 1))) * u;
    }
    return sum;
  }
  T value(std::int64_t p, T u) const {
    const std::int64_t order = terms ? terms : order_;
    T sum = 0;
    for (std::int64_t e = order - 1; e >= 0; --e) sum = sum * u + coefficients_[p * order + e];
    return sum;
  }
  T between(std::int64_t p, T a, T b) const {
    if constexpr (terms == 3) return quadraticBetween(coefficients_ + 3 * p, a, b);
    return upTo(p, b) - upTo(p, a);
  }

  Partition<T> x_;
  std::int64_t order_;
  const T* coefficients_ = nullptr;
  bool byParts_, fromBreakpoints_, fromPowers_;
  T powers_[4];  // step^(e+1) / (e+1)
};

// Quadratics around the breakpoints, each from one knot to the next.
template <class T>
class KnotPieces {
 public:
  KnotPieces(const DFTask& task, bool) : x_(task), knots_(task) {}
  void take(const DFTask& task, std::int64_t j) { coefficients_ = static_cast<const T*>(task.coeffs[j]); }
  const Partition<T>& partition() const { return x_; }
  std::int64_t piece(std::int64_t cell, T t) const {
    const std::int64_t inner = std::clamp<std::int64_t>(cell, 1, x_.nx - 1);
    return inner != cell ? (cell < 1 ? 0 : x_.nx - 1) : t < knots_[cell] ? cell - 1 : cell;
  }

  T same(std::int64_t p, T a, T b) const {
    return quadraticBetween(coefficients_ + 3 * p, offset(p, a), offset(p, b));
  }
  T head(std::int64_t p, T a) const { return same(p, a, knots_[p + 1]); }
  T addTail(T sum, std::int64_t p, T b) const { return sum + same(p, knots_[p], b); }
  T addWhole(T sum, std::int64_t p, std::int64_t count) const {
    for (; count > 0; --count, ++p) sum += same(p, knots_[p], knots_[p + 1]);
    return sum;
  }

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
  Steps(const DFTask& task, bool byParts)
      : x_(task),
        shift_(task.type == DFSplineNextValue),
        byParts_(byParts),
        fromOrigin_(x_.uniform && !byParts),
        inPairs_(fromOrigin_ && sizeof(T) == sizeof(double) && task.y_hint != DFStorageColumns) {}
  void take(const DFTask& task, std::int64_t j) { values_ = series<T>(task, j); }
  const Partition<T>& partition() const { return x_; }
  std::int64_t piece(std::int64_t cell, T t) const {
    cell = std::clamp<std::int64_t>(cell, 0, x_.nx);
    if (cell == 0 || cell == x_.nx || !shift_) return std::max<std::int64_t>(cell - 1, 0);
    return t == x_[cell - 1] && t != x_[x_.nx - 1] ? cell - 1 : cell;
  }

  T same(std::int64_t p, T a, T b) const {
    if (fromOrigin_ || (byParts_ && shift_)) return values_[p] * (b - a);
    const T u = a - x_[p];
    if (isLost(b - a, u)) [[unlikely]]
      return values_[p] * (b - a);
    return values_[p] * ((b - x_[p]) - u);
  }
  T head(std::int64_t p, T a) const {
    if (fromOrigin_) return values_[p] * (static_cast<T>(p + 1 - shift_) * x_.step + (x_.first - a));
    if (shift_) return values_[p] * (x_[p] - a);
    return x_.uniform ? values_[p] * (width(p) - (a - x_[p])) : same(p, a, x_[p + 1]);
  }
  T addTail(T sum, std::int64_t p, T b) const {
    const std::int64_t left = p - shift_;
    if (byParts_) return add(sum, p, b - x_[left]);
    return sum + values_[p] * (fromOrigin_ ? (b - x_.first) - static_cast<T>(left) * x_.step : b - x_[left]);
  }
  T addWhole(T sum, std::int64_t p, std::int64_t count) const {
    for (; inPairs_ && count >= 2; count -= 2, p += 2) sum += (values_[p] + values_[p + 1]) * x_.step;
    for (; count > 0; --count, ++p) sum = add(sum, p, width(p));
    return sum;
  }

 private:
  // In double also for floats.
  T add(T sum, std::int64_t p, T length) const {
    return static_cast<T>(sum + static_cast<double>(values_[p]) * length);
  }
  T width(std::int64_t p) const { return x_.width(p - shift_); }

  Partition<T> x_;
  std::int64_t shift_;
  bool byParts_;
  bool fromOrigin_;  // lengths come from distances to the left end
  bool inPairs_;
  Series<T> values_ = {};
};

template <class T>
struct Limit {
  T t;
  std::int64_t cell, piece;
};

// From the lower limit to the upper one, added to `sum`. On a uniform partition rounding may put the lower
// one into the higher piece when both are close to a breakpoint. `stored` are the groups of f, or null.
template <class Pieces, class T>
T integral(const Pieces& f, const double* stored, const Limit<T>& lower, const Limit<T>& upper, T sum = 0) {
  if (lower.piece >= upper.piece) return f.same(upper.piece, lower.t, upper.t) + sum;
  sum = f.head(lower.piece, lower.t) + sum;
  return f.addTail(addRun(f, stored, sum, lower.piece + 1, upper.piece - lower.piece - 1), upper.piece,
                   upper.t);
}

}  // namespace fit
