// Tables of the exponentials and logarithms.
#include "tools/tables/emit.hpp"

int main() {
  head();
  // 2^(j/128) as a float and the rest
  table<float, 2>("exp2By128", 128, [](int j, float(&row)[2]) {
    const Real power = exp2(Real(j) / 128);
    row[0] = power.toFloat();
    row[1] = (power - row[0]).toFloat();
  });
  // 2^(j/64) as a double and the rest relative to it
  table<double, 2>("exp2By64", 64, [](int j, double(&row)[2]) {
    const Real power = exp2(Real(j) / 64);
    row[0] = power.toDouble();
    row[1] = ((power - row[0]) / row[0]).toDouble();
  });
}
