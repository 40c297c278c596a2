/*
 * Holds _arqsExp to 0.63 and _arqsExp_21 to 3.2 units in the last place.
 */
#include "tests/support/accuracy.hpp"
#include "zyn_vecmath.h"

TEST(Exp, FloatAccuracy) {
  const auto x = spread(-87.0f, 88.7f, 400000);
  EXPECT_TRUE(within(0.63, worstError(_arqsExp, x, [](const Real& x) { return exp(x); })));
  EXPECT_TRUE(within(3.2, worstError(_arqsExp_21, x, [](const Real& x) { return exp(x); })));
}
