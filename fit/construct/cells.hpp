// Cubic pieces from values and derivatives at both ends of a cell. With the length h, r = 1/h and the
// slope m of the chord,
//
//   c0 = y,  c1 = d,  c2 = (3m - 2d - d') r,  c3 = (d + d' - 2m) r r.
#pragma once
#include "fit/common/lanes.hpp"

// Four coefficients a cell, cell after cell.
inline void storeCells(double* c, double c0, double c1, double c2, double c3) {
  c[0] = c0, c[1] = c1, c[2] = c2, c[3] = c3;
}
inline void storeCells(float* c, float c0, float c1, float c2, float c3) {
  c[0] = c0, c[1] = c1, c[2] = c2, c[3] = c3;
}
inline void storeCells(double* c, F64 c0, F64 c1, F64 c2, F64 c3) {
  store(c, __builtin_shuffle(c0, c1, I64{0, 2}));
  store(c + 2, __builtin_shuffle(c2, c3, I64{0, 2}));
  store(c + 4, __builtin_shuffle(c0, c1, I64{1, 3}));
  store(c + 6, __builtin_shuffle(c2, c3, I64{1, 3}));
}
inline void storeCells(float* c, F32 c0, F32 c1, F32 c2, F32 c3) {
  const F32 low01 = __builtin_shuffle(c0, c1, I32{0, 4, 1, 5}),
            high01 = __builtin_shuffle(c0, c1, I32{2, 6, 3, 7});
  const F32 low23 = __builtin_shuffle(c2, c3, I32{0, 4, 1, 5}),
            high23 = __builtin_shuffle(c2, c3, I32{2, 6, 3, 7});
  store(c, __builtin_shuffle(low01, low23, I32{0, 1, 4, 5}));
  store(c + 4, __builtin_shuffle(low01, low23, I32{2, 3, 6, 7}));
  store(c + 8, __builtin_shuffle(high01, high23, I32{0, 1, 4, 5}));
  store(c + 12, __builtin_shuffle(high01, high23, I32{2, 3, 6, 7}));
}
