// The normal distribution function of a single number, whatever it is; returns a KernelStatus
#pragma once

namespace vecmath {

int cdfNorm(double x, double& y);
int cdfNorm(float x, float& y);

}  // namespace vecmath
