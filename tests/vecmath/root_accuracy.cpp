// The roots against MPFR over the whole range of arguments.
#include "tests/support/sweep.hpp"

constexpr float largestFloat = std::numeric_limits<float>::max();
constexpr double largestDouble = std::numeric_limits<double>::max();

TEST(Accuracy, SquareRoots) {
  for (const Sweep<float>& s : {
           Sweep<float>{"Sqrt", ENTRIES_s(Sqrt), mpfr_sqrt, 0, largestFloat, 2.5, 0.83, 11.8},
           {"InvSqrt", ENTRIES_s(InvSqrt), mpfr_rec_sqrt, 1e-45f, largestFloat, 2.9, 1.06, 21.3},
       })
    check(s);
  for (const Sweep<double>& s : {
           Sweep<double>{"Sqrt", ENTRIES_d(Sqrt), mpfr_sqrt, 0, largestDouble, 2.5, 0.59, 34.7},
           {"InvSqrt", ENTRIES_d(InvSqrt), mpfr_rec_sqrt, 5e-324, largestDouble, 2.0, 0.59, 50.9},
       })
    check(s);
}
