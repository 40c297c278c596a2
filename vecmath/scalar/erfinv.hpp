// The inverse error functions of single numbers, for every argument. They return a KernelStatus.
#pragma once

namespace vecmath {

int erfInv(double x, double& y);
int erfcInv(double x, double& y);
int cdfNormInv(double x, double& y);
int erfInv(float x, float& y);
int erfcInv(float x, float& y);
int cdfNormInv(float x, float& y);

}  // namespace vecmath
