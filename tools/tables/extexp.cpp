// 2^(k/64) for the extended exponential
#include "tools/tables/emit.hpp"

int main() {
  head();
  table<long double, 1>("exp2By64Extended", 64,
                        [](int k, long double(&row)[1]) { row[0] = exp2(Real(k) / 64).toLongDouble(); });
  // What these numbers lack
  table<long double, 1>("exp2By64ExtendedRest", 64, [](int k, long double(&row)[1]) {
    const Real power = exp2(Real(k) / 64);
    row[0] = (power - power.toLongDouble()).toLongDouble();
  });
}
