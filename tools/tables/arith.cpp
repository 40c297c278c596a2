// Tables of the roots.
#include "tools/tables/emit.hpp"

int main() {
  head();
  // 1/sqrt at 1 + k/32 up to 2, then at 2 + (k - 32)/16 up to 4, in 13 digits: their squares are exact
  table<double, 1>("rsqrtSeeds", 65, [](int k, double(&seed)[1]) {
    const Real x = k <= 32 ? Real(1) + Real(k) / 32 : Real(k) / 16;
    seed[0] = (Real(1) / sqrt(x)).grid(13).toDouble();
  });
}
