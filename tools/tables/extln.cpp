// Tables of the logarithm in extended precision.
#include <cmath>

#include "tools/tables/emit.hpp"

int main() {
  head();
  // A reciprocal of 1 + (k + 1/2)/256 with 11 fractional bits, and minus its logarithm, the first part with
  // 40 bits
  const auto reciprocal = [](int k) { return std::nearbyint(0x1p20 / (512 + 2 * k + 1)) / 2048; };
  table<double, 1>("extLnReciprocals", 256, [&](int k, double(&r)[1]) { r[0] = reciprocal(k); });
  table<double, 2>("extLnOfReciprocals", 256, [&](int k, double(&row)[2]) {
    const Real l = -log(Real(reciprocal(k)));
    row[0] = l.grid(39 - l.exponent()).toDouble();
    row[1] = (l - row[0]).toDouble();
  });
}
