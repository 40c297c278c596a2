// Functions that several families need with the 64 bits of the x87 unit. They don't set its precision: the
// threads of Linux begin with 64 bits, and a caller that can't rely on it sets them first.
#pragma once

// ln x. The error is below two units in the last place, of 1/2 for smaller results; next to 1 it is below one
// unit of the result. ln 0 is -infinity and raises the flag for a division by zero; below 0 it is a NaN.
long double extLn(long double x);

// e^(x + low), for a low part below the digits of x. The error is below 0.6 units in the last place.
long double extExp(long double x, long double low = 0);
// e^x = high + low to some 70 binary digits. The low part is up to a hundredth of the high one.
void extExpParts(long double x, long double& high, long double& low);

// ln |Gamma(x)|, rounded to a double at the end, in which it errs by less than 0.51 units in the last place.
// It is +infinity at 0 and at the negative integers.
double lnGamma(double x);
float lnGamma(float x);  // within 0.9 units
