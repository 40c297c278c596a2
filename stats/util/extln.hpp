#pragma once

// The natural logarithm in the 64 bits of the x87 unit, when it works in them. The error is below two units
// in the last place, of 1/2 for smaller results; next to 1 it is below one unit of the result. ln 0 is
// -infinity and raises the flag for a division by zero; below 0 it is a NaN.
long double extLn(long double x);
