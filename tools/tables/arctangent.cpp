// The arctangents of multiples of 1/4, in radians and in half turns.
#include "tools/tables/emit.hpp"

int main() {
  head();
  const auto atan = [](int k) { return Real::call(mpfr_atan, Real(k) / 4); };
  table<double, 1>("atanOfQuarters", 32, [&](int k, double(&row)[1]) { row[0] = atan(k).toDouble(); });
  table<double, 1>("atanpiOfQuarters", 32,
                   [&](int k, double(&row)[1]) { row[0] = (atan(k) / Real::pi()).toDouble(); });
}
