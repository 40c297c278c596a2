// A smooth curve through a dozen measurements: temperatures over one day, read off between the hours
// measured, with their trend and their mean.
#include <cstdio>

#include "zyn_fit.h"

int main() {
  const double hour[] = {0, 2, 4, 6, 7.5, 9, 11, 13, 15, 18, 21, 24};
  const double degrees[] = {9.1, 8.2, 7.6, 7.9, 10.4, 13.8, 17.9, 20.3, 21.2, 18.0, 12.7, 9.6};
  constexpr int count = 12;
  double pieces[4 * (count - 1)];  // c0 + c1 s + c2 s^2 + c3 s^3 between two measurements

  DFTask* task = nullptr;
  zyn_df_kernel_dNewTask1D(&task, count, hour, DFPartitionNonUniform, 1, degrees, DFStorageRows, 0);
  zyn_df_kernel_dEditPPSpline1D(task, 4, 0, DFBoundaryFreeEnd, nullptr, 0, nullptr, pieces, DFStorageRows);
  int status = zyn_df_kernel_dDFNaturalCubicSpline1D(task, 0, 0, nullptr);
  if (status != DFStatusOk) return 1;

  // Value and slope at some hours. The callbacks and threads that a call can take stay away here.
  const double at[] = {5, 8, 14, 20};
  const int32_t orders[] = {1, 1};
  double curve[4][2];
  status = zyn_df_kernel_dDFInterpolate1D(task, 0, 0, 4, at, DFSitesSorted, 2, orders, nullptr, curve[0],
                                          DFResultsByFunction, nullptr, nullptr, nullptr, nullptr, nullptr,
                                          nullptr, nullptr, nullptr, nullptr, nullptr);
  if (status != DFStatusOk) return 1;
  std::puts("fit: a natural cubic spline through 12 points");
  for (int i = 0; i < 4; ++i)
    std::printf("  %2.0f h   %5.2f degrees, %+.2f an hour\n", at[i], curve[i][0], curve[i][1]);

  const double midnight = 0, nextMidnight = 24;
  double integral;
  status = zyn_df_kernel_dDFIntegrate1D(task, 0, 1, &midnight, 0, &nextMidnight, 0, nullptr, nullptr,
                                        &integral, DFResultsByFunction, nullptr, nullptr, nullptr, nullptr,
                                        nullptr, nullptr, nullptr, nullptr, nullptr);
  if (status != DFStatusOk) return 1;
  std::printf("  mean   %5.2f degrees\n", integral / 24);
  zyn_df_kernel_DeleteTask(&task);
}
