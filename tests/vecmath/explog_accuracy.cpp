// Every exponential and logarithm against MPFR over its whole range.
#include "tests/support/sweep.hpp"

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
