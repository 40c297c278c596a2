// Sweeps a vector function in all three accuracies against MPFR. LA and HA are held to units in the last
// place, EP to a share of the digits.
#pragma once
#include <algorithm>

#include "tests/support/accuracy.hpp"
#include "zyn_vecmath.h"

template <class T>
struct Sweep {
  const char* name;
  void (*la)(int, const T*, T*);
  void (*ha)(int, const T*, T*);
  void (*ep)(int, const T*, T*);
  int (*exact)(mpfr_t, mpfr_srcptr, mpfr_rnd_t);
  T low, high;
  double boundLA, boundHA;
  double digitsEP;  // binary
};

template <class T>
void check(const Sweep<T>& s) {
  SCOPED_TRACE(s.name);
  std::vector<T> x = spread(s.low, s.high, 20000);
  const auto add = [&x](const std::vector<T>& more) { x.insert(x.end(), more.begin(), more.end()); };
  add(even(s.low, s.high, 20000));
  // Subnormal arguments are few, but often have steps and tables of their own.
  using Limits = std::numeric_limits<T>;
  const T smallest = std::max(s.low, Limits::denorm_min()), largest = std::min(s.high, Limits::min());
  if (smallest < largest) add(spread(smallest, largest, 3000));
  std::vector<Real> values;  // what takes the time, once for the three
  for (const T a : x) values.push_back(Real::call(s.exact, Real(static_cast<double>(a))));
  const auto exact = [&] {
    return [&values, i = 0](const Real&) mutable -> const Real& { return values[i++]; };
  };
  EXPECT_TRUE(within(s.boundLA, worstError(s.la, x, exact())));
  EXPECT_TRUE(within(s.boundHA, worstError(s.ha, x, exact())));
  EXPECT_TRUE(within(std::exp2(-s.digitsEP), worstError(s.ep, x, exact(), relativeError<T>)));
}

#define ENTRIES_s(function) _arqs##function##_21, _arqs##function, _arqs##function##_11
#define ENTRIES_d(function) _arqd##function##_50, _arqd##function, _arqd##function##_26
#define ENTRIES_c(function) _arqc##function##_21, _arqc##function, _arqc##function##_11
#define ENTRIES_z(function) _arqz##function##_50, _arqz##function, _arqz##function##_26
