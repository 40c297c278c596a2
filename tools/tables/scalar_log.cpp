// Tables of the scalar logarithm: reciprocals of 1 + j/64 of 12 bits, and minus their logarithms in two
// parts, of which the first has room for adding a multiple of ln 2.
#include "tools/tables/emit.hpp"

int main() {
  head();
  const auto reciprocal = [](int j) { return Real((262144 + (64 + j) / 2) / (64 + j)) / 4096; };
  table<double, 1>("lnReciprocals", 65, [&](int j, double(&r)[1]) { r[0] = reciprocal(j).toDouble(); });
  table<double, 2>("lnOfReciprocals", 65, [&](int j, double(&row)[2]) {
    const Real l = -log(reciprocal(j)), high = l.cut(43);
    row[0] = high.toDouble();
    row[1] = (l - high).toDouble();
  });
}
