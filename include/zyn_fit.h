/* Data fitting: splines through values on a partition, for float (s) and double (d).

   A task names the breakpoints, the values of one or more functions on them, the spline wanted and
   the storage for its coefficients. All arrays stay the caller's and must outlive the task.

     DFTask* task;
     zyn_df_kernel_dNewTask1D(&task, nx, x, DFPartitionNoHint, 1, y, DFStorageRows, 0);
     zyn_df_kernel_dEditPPSpline1D(task, 4, 0, DFBoundaryFreeEnd, NULL, 0, NULL, coeffs, DFStorageRows);
     zyn_df_kernel_dDFNaturalCubicSpline1D(task, 0, 0, NULL);
     zyn_df_kernel_DeleteTask(&task);

   Every routine returns 0 or a negative DFStatus. */
#pragma once
#include <stdint.h>

#include "zyn_threading.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

typedef struct DFTask DFTask;

enum DFStatus {
  DFStatusOk = 0,
  DFStatusNoTask = -1000,
  DFStatusNoMemory = -1001,
  DFStatusBadMethod = -1002,
  DFStatusBadNx = -1004,
  DFStatusNoPartition = -1005,
  DFStatusBadPartitionHint = -1006,
  DFStatusBadNy = -1007,
  DFStatusNoValues = -1008,
  DFStatusBadValuesHint = -1009,
  DFStatusBadOrder = -1010, /* also: too low for the spline, whose coefficients would overlap */
  DFStatusBadType = -1011,
  DFStatusBadInternalCondType = -1012,
  DFStatusNoInternalCond = -1013, /* also: a knot outside its cell */
  DFStatusBadBoundaryCondType = -1014,
  DFStatusNoBoundaryCond = -1015,
  DFStatusNoCoeffs = -1016,
  DFStatusBadCoeffsHint = -1017,
  DFStatusNotPeriodic = -1018, /* the first and the last value differ */
  DFStatusBadParam = -1019,
  DFStatusBadIndex = -1020,
  DFStatusBadUserFlag = -1036,
  DFStatusNoOutput = -1037,
  DFStatusSolverFailed = -1500
};

/* ---- The task ---- */

enum DFPartitionHint {
  DFPartitionNoHint = 0,
  DFPartitionNonUniform = 1,
  DFPartitionQuasiUniform = 2,
  DFPartitionUniform = 4 /* x holds the two ends only */
};

/* Where the values and the coefficients of several functions stand. */
enum DFStorageHint {
  DFStorageNoHint = 0,       /* as DFStorageRows */
  DFStorageRows = 16,        /* one block, function after function */
  DFStorageColumns = 32,     /* values only: one block, breakpoint after breakpoint */
  DFStoragePerFunction = 128 /* an array each: the first is given with the task, the others with EditIdxPtr */
};

/* The condition at the two ends: the sum of a value for the left and one for the right, or one of the
   others. bc holds the left and then the right derivative. */
enum DFBoundaryCond {
  DFBoundaryNotAKnot = 1,
  DFBoundaryFreeEnd = 2,
  DFBoundaryFirstLeft = 4,
  DFBoundaryFirstRight = 8,
  DFBoundarySecondLeft = 16,
  DFBoundarySecondRight = 32,
  DFBoundaryPeriodic = 64,
  DFBoundaryMidValue = 128 /* quadratic splines: bc holds the value in the middle of the first cell */
};

/* What the internal conditions ic hold. */
enum DFInternalCond {
  DFInternalDerivatives = 1, /* nx-2 slopes or curvatures at the inner breakpoints, as the kind reads them */
  DFInternalKnots = 8,       /* nx+1 knots: the two ends, and one inside each cell */
  DFInternalKnotEnds = 12    /* the first and the last of evenly spaced knots, one inside each cell */
};

/* What the editors and queries reach. */
enum DFParamId {
  DFParamPartition = 1,
  DFParamValues = 2,
  DFParamInternalCond = 3,
  DFParamBoundaryCond = 4,
  DFParamCoeffs = 5,
  DFParamNx = 14,
  DFParamPartitionHint = 15, /* DFPartitionNonUniform also prepares the cell search anew */
  DFParamNy = 16,
  DFParamValuesHint = 17,
  DFParamOrder = 18,
  DFParamType = 19,
  DFParamInternalCondType = 20,
  DFParamBoundaryCondType = 21,
  DFParamCoeffsHint = 22,
  DFParamUserFlag = 23
};

/* int_width: 0 when the integers that the library writes for the caller have 32 bits, 1 for 64. */
int32_t zyn_df_kernel_dNewTask1D(DFTask** task, int64_t nx, const double* x, int64_t x_hint, int64_t ny,
                                 const double* y, int64_t y_hint, uint32_t int_width);
int32_t zyn_df_kernel_sNewTask1D(DFTask** task, int64_t nx, const float* x, int64_t x_hint, int64_t ny,
                                 const float* y, int64_t y_hint, uint32_t int_width);
int32_t zyn_df_kernel_DeleteTask(DFTask** task);

/* The whole description of the spline at once. order is the number of coefficients of a piece; type is 1
   for quadratic splines that change at knots between the breakpoints, otherwise 0. Without coeffs the
   storage given before stays. */
int32_t zyn_df_kernel_dEditPPSpline1D(DFTask* task, int64_t order, int64_t type, int64_t bc_type,
                                      const double* bc, int64_t ic_type, const double* ic, double* coeffs,
                                      int64_t coeff_hint);
int32_t zyn_df_kernel_sEditPPSpline1D(DFTask* task, int64_t order, int64_t type, int64_t bc_type,
                                      const float* bc, int64_t ic_type, const float* ic, float* coeffs,
                                      int64_t coeff_hint);

/* One parameter. New values and coefficients are laid out by the hints, the order and the counts that
   the task has at that moment. The Idx forms reach the array of a single function. */
int32_t zyn_df_kernel_dEditPtr(DFTask* task, int64_t id, double* value);
int32_t zyn_df_kernel_sEditPtr(DFTask* task, int64_t id, float* value);
int32_t zyn_df_kernel_dEditIdxPtr(DFTask* task, int64_t id, int64_t index, double* value);
int32_t zyn_df_kernel_sEditIdxPtr(DFTask* task, int64_t id, int64_t index, float* value);
int32_t zyn_df_kernel_iEditVal(DFTask* task, int64_t id, int64_t value);

int32_t zyn_df_kernel_dQueryPtr(DFTask* task, int64_t id, double** value);
int32_t zyn_df_kernel_sQueryPtr(DFTask* task, int64_t id, float** value);
int32_t zyn_df_kernel_dQueryIdxPtr(DFTask* task, int64_t id, int64_t index, double** value);
int32_t zyn_df_kernel_sQueryIdxPtr(DFTask* task, int64_t id, int64_t index, float** value);
int32_t zyn_df_kernel_iQueryVal(DFTask* task, int64_t id, void* value); /* 4 or 8 bytes, by int_width */

/* ---- Construction ---- */

/* Writes the coefficients: piece i of a function is c0 + c1 s + c2 s^2 + c3 s^3 with s = t - x[i], and its
   coefficients stand together, piece after piece. The second argument is reserved; method is 0. */
typedef int32_t DFConstruct(DFTask* task, int64_t reserved, int64_t method, const zyn_threading* threading);

DFConstruct zyn_df_kernel_dDFLinearSpline1D, zyn_df_kernel_sDFLinearSpline1D;
DFConstruct zyn_df_kernel_dDFQuadraticSpline1D, zyn_df_kernel_sDFQuadraticSpline1D;

/* Cubics with a continuous second derivative. The default one takes it from the internal conditions. */
DFConstruct zyn_df_kernel_dDFNaturalCubicSpline1D, zyn_df_kernel_sDFNaturalCubicSpline1D;
DFConstruct zyn_df_kernel_dDFDefaultCubicSpline1D, zyn_df_kernel_sDFDefaultCubicSpline1D;

/* Cubics through slopes: given as internal conditions (Hermite) or estimated from the neighbours; the
   Hyman spline keeps monotone data monotone. */
DFConstruct zyn_df_kernel_dDFHermiteCubicSpline1D, zyn_df_kernel_sDFHermiteCubicSpline1D;
DFConstruct zyn_df_kernel_dDFBesselCubicSpline1D, zyn_df_kernel_sDFBesselCubicSpline1D;
DFConstruct zyn_df_kernel_dDFAkimaCubicSpline1D, zyn_df_kernel_sDFAkimaCubicSpline1D;
DFConstruct zyn_df_kernel_dDFHymanCubicSpline1D, zyn_df_kernel_sDFHymanCubicSpline1D;

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
