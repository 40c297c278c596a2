// Powers of single elements, for whatever the vectors leave over: infinite and NaN arguments, domain errors,
// and finite powers near or beyond the limits of the format.
#pragma once

namespace vecmath {

// pow and powx take every base; powr is e^(y ln x), which a negative base does not have, and whose limits
// 0^0, inf^0 and 1^inf are undefined. powx reports domain errors only, pow also overflow, powr both ends.
enum class PowKind { pow, powr, powx };

// Each writes the result and returns its KernelStatus.
template <PowKind kind>
int powSpecial(float x, float y, float& r);
template <PowKind kind>
int powSpecial(double x, double y, double& r);

}  // namespace vecmath
