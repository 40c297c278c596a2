// A smooth curve through a dozen measurements: temperatures over one day, read off between the hours
// measured.
#include <algorithm>
#include <cstdio>

#include "zyn_fit.h"

int main() {
  const double hour[] = {0, 2, 4, 6, 7.5, 9, 11, 13, 15, 18, 21, 24};
  const double degrees[] = {9.1, 8.2, 7.6, 7.9, 10.4, 13.8, 17.9, 20.3, 21.2, 18.0, 12.7, 9.6};
  constexpr int count = 12;
  double pieces[4 * (count - 1)];  // c0 + c1 s + c2 s^2 + c3 s^3 between two measurements

  DFTask* task;
  zyn_df_kernel_dNewTask1D(&task, count, hour, DFPartitionNonUniform, 1, degrees, DFStorageRows, 0);
  zyn_df_kernel_dEditPPSpline1D(task, 4, 0, DFBoundaryFreeEnd, nullptr, 0, nullptr, pieces, DFStorageRows);
  const int status = zyn_df_kernel_dDFNaturalCubicSpline1D(task, 0, 0, nullptr);
  zyn_df_kernel_DeleteTask(&task);
  if (status != DFStatusOk) return 1;

  std::puts("fit: a natural cubic spline through 12 points");
  for (const double t : {5.0, 8.0, 14.0, 20.0}) {
    const long piece = std::upper_bound(hour, hour + count, t) - hour - 1;
    const double* c = pieces + 4 * piece;
    const double s = t - hour[piece];
    std::printf("  %2.0f h   %.2f degrees\n", t, c[0] + s * (c[1] + s * (c[2] + s * c[3])));
  }
}
