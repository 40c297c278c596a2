// Splines with small integers for coefficients, whose values at multiples of 1/4 have no roundings: a task,
// and the same mathematics written down plainly.
#pragma once
#include <algorithm>
#include <cmath>
#include <random>

#include "tests/support/splines.hpp"

// Sets up a library task from small integer coefficients and computes the same values, derivatives
// and integrals in plain code for comparison. The constructor fills the breakpoints, function
// values and coefficients and hands them to the task. After that, piece decides which coefficients
// or which step value apply at a site, and both operator() and integral rely on it, so the rules
// for ties and for sites outside the partition stand in one place.
struct ExactKind {
  const char* name;
  std::int64_t order, type;
  bool centred() const { return order == 3 && type == 1; }  // pieces around the breakpoints
  bool steps() const { return order == 0; }
};
// The order is the number of coefficients of a piece, one more than its degree; steps have none
// and take their values from y.
inline const ExactKind exactKinds[] = {
    {"linear", 2, 0},  {"quadratic", 3, 0},      {"cubic", 4, 0},           {"quadratic with knots", 3, 1},
    {"order 6", 6, 0}, {"step from left", 0, 8}, {"step from right", 0, 7},
};

template <class T>
class ExactSpline {
 public:
  ExactSpline(const ExactKind& kind, bool uniform, std::int64_t functions, std::uint32_t wide = 0)
      : kind(kind), functions(functions) {
    // All breakpoints are multiples of 1/2, so the midpoints between them are multiples of 1/4 and
    // exact as well.
    x = uniform ? std::vector<T>{0, 0.5, 1, 1.5, 2, 2.5, 3, 3.5, 4}
                : std::vector<T>{-1, 0, 0.5, 2, 2.5, 4, 5};
    ends = {x.front(), x.back()};
    const std::int64_t nx = x.size();
    std::mt19937 random(5);
    y.resize(nx * functions);
    // Room for nx pieces, though only centred kinds use the last one.
    c.resize(nx * functions * std::max<std::int64_t>(kind.order, 1));
    for (T& v : y) v = T(random() % 100);
    // Converted before 3 is subtracted, as the unsigned remainder would wrap below zero; the range
    // is -3 to 3.
    for (T& v : c) v = T(random() % 7) - 3;
    EXPECT_EQ(
        FitCalls<T>::newTask(&task, nx, uniform ? ends.data() : x.data(), uniform ? DFPartitionUniform : 0,
                             functions, y.data(), DFStorageRows, wide),
        0);
    EXPECT_EQ(FitCalls<T>::editSpline(task, kind.order, kind.type, 0, nullptr, 0, nullptr,
                                      kind.steps() ? nullptr : c.data(), 0),
              0);
  }
  // A copy would delete the same task a second time.
  ExactSpline(const ExactSpline&) = delete;
  ~ExactSpline() { zyn_df_kernel_DeleteTask(&task); }

  std::int64_t cell(T t) const {
    // Counts the breakpoints up to t: 0 left of them all, nx right of them all. The last
    // breakpoint itself still belongs to cell nx - 1.
    return t == x.back() ? x.size() - 1 : std::upper_bound(x.begin(), x.end(), t) - x.begin();
  }
  // The piece of a site, or the breakpoint whose value a step takes.
  std::int64_t piece(T t) const {
    // Sites outside are clamped to the first or last interval, whose polynomial is continued
    // there.
    const std::int64_t last = x.size() - 1, left = std::clamp<std::int64_t>(cell(t) - 1, 0, last - 1);
    // A midpoint goes to the breakpoint on its right: 1.25 between 0.5 and 2 uses the piece around
    // 2.
    if (kind.centred()) return left + (t >= (x[left] + x[left + 1]) / 2);
    if (kind.type == 8)
      return std::min<std::int64_t>(std::lower_bound(x.begin(), x.end(), t) - x.begin(), last);
    if (kind.type == 7) return t >= x.back() ? last : left;
    return left;
  }
  // Derivative k of function j.
  T operator()(std::int64_t j, T t, int k) const {
    const std::int64_t p = piece(t), pieces = x.size() - !kind.centred();
    if (kind.steps()) return k == 0 ? y[j * x.size() + p] : 0;
    T sum = 0;
    // Horner's scheme on the derivative: for order 4 and k = 2 the factors are 6 and 2, giving 6
    // c3 d + 2 c2 with d = t - x[p]. If k reaches the order, the loop does not run and the sum is
    // 0.
    for (std::int64_t power = kind.order - 1; power >= k; --power) {
      T factor = 1;
      for (int i = 0; i < k; ++i) factor *= T(power - i);
      sum = sum * (t - x[p]) + factor * c[(j * pieces + p) * kind.order + power];
    }
    return sum;
  }

  // From a to b >= a, and how large its terms are, which its roundings go with.
  struct Integral {
    long double value = 0, size = 0;
  };
  Integral integral(std::int64_t j, T a, T b) const {
    std::vector<T> cuts = {a, b};
    for (std::size_t i = 0; i < x.size(); ++i) {
      // Cuts outside [a, b] collapse onto an end, and the empty sections they make add nothing to
      // the value.
      cuts.push_back(std::clamp(x[i], a, b));
      if (i > 0) cuts.push_back(std::clamp((x[i - 1] + x[i]) / 2, a, b));
    }
    std::sort(cuts.begin(), cuts.end());
    const std::int64_t pieces = x.size() - !kind.centred();
    Integral sum;
    for (std::size_t i = 1; i < cuts.size(); ++i) {
      const long double from = cuts[i - 1], to = cuts[i];
      // The middle of a section avoids the ties at its ends, so one piece holds for all of it.
      const std::int64_t p = piece(static_cast<T>((from + to) / 2));
      if (kind.steps()) {
        sum.value += y[j * x.size() + p] * (to - from);
        // The values of y are never negative, so they need no fabs.
        sum.size += y[j * x.size() + p] * (std::fabs(to) + std::fabs(from));
      }
      long double upper = 1, lower = 1;
      for (std::int64_t e = 0; e < kind.order; ++e) {
        const long double factor = c[(j * pieces + p) * kind.order + e] / (e + 1.0L);
        // At step e these are the powers e + 1 of the distances from x[p], as the antiderivative
        // of c d^e is c d^(e+1) / (e + 1).
        upper *= to - x[p], lower *= from - x[p];
        sum.value += factor * (upper - lower);
        sum.size += std::fabs(factor) * (std::fabs(upper) + std::fabs(lower));
      }
    }
    return sum;
  }

  const ExactKind kind;
  std::int64_t functions;
  std::vector<T> x, ends, y, c;
  DFTask* task;
};
