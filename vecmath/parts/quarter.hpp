// Sine and cosine of large doubles for the kernels of lowest accuracy: the argument is reduced by quarters of
// a turn and found again among 64 points of the circle.
#pragma once
#include "vecmath/parts/turn.hpp"

namespace vecmath {

// x = point pi/2 + rest + restLow modulo 2 pi, with |rest| <= pi/4, for |x| >= 2^17. Every bit pattern is
// accepted.
Turn<F64> reduceQuarter(F64 x);

F64 sineByQuarters(F64 x);
F64 cosineByQuarters(F64 x);
void sineAndCosineByQuarters(F64 x, F64& sine, F64& cosine);

}  // namespace vecmath
