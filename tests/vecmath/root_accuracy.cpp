// The roots against MPFR over the whole range of arguments.
#include "tests/support/sweep.hpp"

constexpr float largestFloat = std::numeric_limits<float>::max();
constexpr double largestDouble = std::numeric_limits<double>::max();

TEST(Accuracy, SquareRoots) {
  // The first row names its type, from which the element type of the list is deduced, so later
  // rows can be bare braces. Inverse roots start at the smallest subnormal number to leave out
  // zero.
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

// Powers that MPFR does not have, rounded more often than once, in 300 digits
int inverseCubeRoot(mpfr_t r, mpfr_srcptr x, mpfr_rnd_t rounding) {
  // The root is rounded to the precision of r before the division, and the value returned
  // describes the rounding of the last step alone.
  mpfr_cbrt(r, x, rounding);
  return mpfr_ui_div(r, 1, r, rounding);
}
int powerOf2Thirds(mpfr_t r, mpfr_srcptr x, mpfr_rnd_t rounding) {
  mpfr_cbrt(r, x, rounding);
  return mpfr_sqr(r, r, rounding);
}
int powerOf3Halves(mpfr_t r, mpfr_srcptr x, mpfr_rnd_t rounding) {
  // x is read again after r is written, so the two must be different variables.
  mpfr_sqrt(r, x, rounding);
  return mpfr_mul(r, r, x, rounding);
}

TEST(Accuracy, OtherRoots) {
  for (const Sweep<float>& s : {
           // Pow3o2 has a narrower range that keeps its results normal and finite: 4.8e25 gives
           // about 3.33e38, just below the largest float.
           Sweep<float>{"Cbrt", ENTRIES_s(Cbrt), mpfr_cbrt, -largestFloat, largestFloat, 3.2, 0.57, 14.9},
           {"InvCbrt", ENTRIES_s(InvCbrt), inverseCubeRoot, 1e-45f, largestFloat, 1.9, 0.57, 14.0},
           {"Pow2o3", ENTRIES_s(Pow2o3), powerOf2Thirds, -largestFloat, largestFloat, 2.4, 0.58, 14.0},
           {"Pow3o2", ENTRIES_s(Pow3o2), powerOf3Halves, 1e-25f, 4.8e25f, 3.0, 1.43, 11.8},
       })
    check(s);
  for (const Sweep<double>& s : {
           // InvCbrt is swept twice, since HA is allowed 1.1 below the normal numbers but 0.6 from
           // 2^-1022 up.
           Sweep<double>{"Cbrt", ENTRIES_d(Cbrt), mpfr_cbrt, -largestDouble, largestDouble, 1.65, 0.57, 51},
           {"InvCbrt", ENTRIES_d(InvCbrt), inverseCubeRoot, 0x1p-1022, largestDouble, 3.8, 0.6, 50},
           {"InvCbrt of subnormals", ENTRIES_d(InvCbrt), inverseCubeRoot, 5e-324, 2e-308, 1.1, 1.1, 51.9},
           {"Pow2o3", ENTRIES_d(Pow2o3), powerOf2Thirds, -largestDouble, largestDouble, 1.8, 0.58, 28.9},
           {"Pow3o2", ENTRIES_d(Pow3o2), powerOf3Halves, 1e-205, 3.1e205, 2.6, 0.63, 34.2},
       })
    check(s);
}
