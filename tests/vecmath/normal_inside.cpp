// The routines for single numbers behind CdfNorm and the inverse error functions: they serve every argument,
// though the vector steps leave them only the ends.
#include "tests/support/accuracy.hpp"
#include "tools/inverse_erf.hpp"
#include "vecmath/scalar/cdfnorm.hpp"
#include "vecmath/scalar/erfinv.hpp"

namespace {

template <class T, int (*function)(T, T&)>
void all(int n, const T* x, T* y) {
  for (int i = 0; i < n; ++i) EXPECT_EQ(function(x[i], y[i]), 0) << x[i];
}
Real cdfNorm(const Real& x) { return Real::call(mpfr_erfc, -x / sqrt(Real(2))) / 2; }
Real erfcInv(const Real& x) { return x > 1 ? -inverseErfc(2 - x) : inverseErfc(x); }
Real cdfNormInv(const Real& x) { return -sqrt(Real(2)) * erfcInv(x + x); }

TEST(SingleNumbers, RoundNearlyOnce) {
  EXPECT_TRUE(within(0.505, worstError(all<double, vecmath::cdfNorm>, even(-38.4, 8.5, 1500), cdfNorm)));
  EXPECT_TRUE(within(0.505, worstError(all<double, vecmath::cdfNorm>, spread(-1.0, 1.0, 700), cdfNorm)));
  EXPECT_TRUE(within(0.505, worstError(all<float, vecmath::cdfNorm>, even(-14.1f, 6.0f, 1500), cdfNorm)));
  EXPECT_TRUE(within(0.51, worstError(all<double, vecmath::erfcInv>, spread(0x1p-1074, 1.99, 700), erfcInv)));
  EXPECT_TRUE(
      within(0.51, worstError(all<double, vecmath::cdfNormInv>, spread(0x1p-1074, 0.99, 700), cdfNormInv)));
  EXPECT_TRUE(
      within(0.51, worstError(all<float, vecmath::cdfNormInv>, spread(0x1p-149f, 0.99f, 700), cdfNormInv)));
}

}  // namespace
