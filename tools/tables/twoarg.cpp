// The arctangents that the exact angle of a point is measured from.
#include "tools/tables/emit.hpp"

int main() {
  head();
  // atan of the middle of each half of the binades [2^k, 2^(k+1)), k = -3 .. 53, after a row of zeros:
  // 26 digits and the rest
  table<double, 2>("atanNodes", 115, [](int j, double(&row)[2]) {
    const Real angle =
        j == 0 ? Real(0) : Real::call(mpfr_atan, Real(j % 2 ? 1.25 : 1.75).times2((j - 1) / 2 - 3));
    row[0] = j == 0 ? 0 : angle.grid(25 - angle.exponent()).toDouble();
    row[1] = j == 0 ? 0 : (angle - Real(row[0])).toDouble();
  });
}
