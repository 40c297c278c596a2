// Powers of single elements, for whatever the vectors leave over: infinite and NaN arguments, domain errors,
// and finite powers near or beyond the limits of the format.
#pragma once
#include "vecmath/parts/power.hpp"

namespace vecmath {

// Each writes the result and returns its KernelStatus.
template <PowKind kind>
int powSpecial(float x, float y, float& r);
template <PowKind kind>
int powSpecial(double x, double y, double& r);

}  // namespace vecmath
