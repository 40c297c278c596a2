// Every exponential and logarithm against MPFR over its whole range. LA and HA are held to units in the
// last place, EP to a share of the digits.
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
  const auto exact = [&](const Real& x) { return Real::call(s.exact, x); };
  std::vector<T> x = spread(s.low, s.high, 20000), more = even(s.low, s.high, 20000);
  x.insert(x.end(), more.begin(), more.end());
  EXPECT_TRUE(within(s.boundLA, worstError(s.la, x, exact)));
  EXPECT_TRUE(within(s.boundHA, worstError(s.ha, x, exact)));
  EXPECT_TRUE(within(std::exp2(-s.digitsEP), worstError(s.ep, x, exact, relativeError<T>)));
}

#define ENTRIES_s(function) _arqs##function##_21, _arqs##function, _arqs##function##_11
#define ENTRIES_d(function) _arqd##function##_50, _arqd##function, _arqd##function##_26

TEST(Accuracy, Exponentials) {
  for (const Sweep<float>& s : {
           Sweep<float>{"Exp", ENTRIES_s(Exp), mpfr_exp, -87.3f, 88.7f, 3.2, 0.63, 12.2},
           {"Exp2", ENTRIES_s(Exp2), mpfr_exp2, -126, 127.9f, 0.69, 0.69, 23.5},
           {"Exp10", ENTRIES_s(Exp10), mpfr_exp10, -37.9f, 38.5f, 0.62, 0.62, 23.6},
           {"Expm1", ENTRIES_s(Expm1), mpfr_expm1, -90, 88.7f, 2.9, 0.62, 15.1},
       })
    check(s);
  for (const Sweep<double>& s : {
           Sweep<double>{"Exp", ENTRIES_d(Exp), mpfr_exp, -708.3, 709.7, 3.2, 0.59, 27.9},
           {"Exp2", ENTRIES_d(Exp2), mpfr_exp2, -1022, 1023.9, 0.59, 0.59, 52.7},
           {"Exp10", ENTRIES_d(Exp10), mpfr_exp10, -307.6, 308.2, 0.57, 0.57, 52.8},
           {"Expm1", ENTRIES_d(Expm1), mpfr_expm1, -710, 709.7, 3.0, 0.67, 29.9},
       })
    check(s);
}
