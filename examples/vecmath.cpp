// e^x of a whole vector, in high accuracy and in the fastest form.
#include <cstdio>

#include "zyn_vecmath.h"

int main() {
  const float x[] = {-1, 0, 0.5f, 1, 2};
  float exact[5], fast[5];
  _arqsExp(5, x, exact);
  _arqsExp_11(5, x, fast);
  std::puts("vecmath: e^x in high accuracy (HA) and in the fastest form (EP)");
  for (int i = 0; i < 5; ++i) std::printf("  x = %4.1f   HA %.7f   EP %.7f\n", x[i], exact[i], fast[i]);
}
