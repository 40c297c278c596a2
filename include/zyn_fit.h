/* Data fitting: splines through values on a partition, for float (s) and double (d).

   A task names the breakpoints, the values of one or more functions on them, the spline wanted and
   the storage for its coefficients. All arrays stay the caller's and must outlive the task.

     DFTask* task = NULL;
     zyn_df_kernel_dNewTask1D(&task, nx, x, DFPartitionNoHint, 1, y, DFStorageRows, 0);
     zyn_df_kernel_dEditPPSpline1D(task, 4, 0, DFBoundaryFreeEnd, NULL, 0, NULL, coeffs, DFStorageRows);
     zyn_df_kernel_dDFNaturalCubicSpline1D(task, 0, 0, NULL);
     zyn_df_kernel_DeleteTask(&task);

   A failure is a negative DFStatus. One that leaves no task may leave the pointer as it was: let it begin as
   null, which DeleteTask refuses without harm. Where functions of the caller's take part, a positive answer
   of theirs comes back as the status, so test for status < 0. Sites, limits, orders, cells and results are
   not tested for null. */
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
  DFStatusBadOrder = -1010, /* also: not that of the spline that is to be built */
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
  DFStatusSiteNotFound = -1022,  /* a look-up away from all breakpoints */
  DFStatusLookupOutputs = -1024, /* a look-up gives the value and nothing else */
  DFStatusLookupValue = -1025,
  DFStatusBadDataHint = -1026,
  DFStatusBadResultHint = -1028,
  DFStatusBadIntegralHint = -1034, /* the result hint of an integration */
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

/* The breakpoints ascend strictly, which nobody checks. A new task prepares the cell search from them, so
   they must be there by then. When others take their place in the same array, set the partition hint to
   DFPartitionNonUniform once more. */

/* Where the values and the coefficients of several functions stand. */
enum DFStorageHint {
  DFStorageNoHint = 0,       /* as DFStorageRows */
  DFStorageRows = 16,        /* one block, function after function */
  DFStorageColumns = 32,     /* values only: one block, breakpoint after breakpoint */
  DFStoragePerFunction = 128 /* an array each: the first is given with the task, the others with EditIdxPtr */
};

/* What a spline is, beside its order. Cubic ones also take 2 to 5 and 9; these are the same but for a
   periodic spline that doesn't read its bc: with 2, 4, 5 and 9 it may be missing. */
enum DFSplineType {
  DFSplineDefault = 0,
  DFSplineWithKnots = 1, /* quadratic, with pieces from one knot to the next */
  DFSplineLookup = 6,    /* the values at the breakpoints and nothing between them */
  DFSplineLastValue = 7, /* steps: the value of the last breakpoint */
  DFSplineNextValue = 8  /* steps: the value of the next breakpoint */
};

/* The condition at the two ends: the sum of a value for the left and one for the right, or one of the
   others. bc holds the left and then the right derivative, which all functions of the task share: one with
   others needs a task of its own. Cubic splines need a condition, but for Akima's; linear splines need none,
   quadratic ones of type 0 the last, of type 1 a sum. */
enum DFBoundaryCond {
  DFBoundaryNotAKnot = 1, /* the outer two pieces are one cubic; where cubics go through slopes, the outer one
                             alone goes on through the next value */
  DFBoundaryFreeEnd = 2,
  DFBoundaryFirstLeft = 4,
  DFBoundaryFirstRight = 8,
  DFBoundarySecondLeft = 16,
  DFBoundarySecondRight = 32,
  DFBoundaryPeriodic = 64, /* needs a bc, but only Hermite and default splines read it: bc[0] is the slope
                              or the curvature at both ends */
  DFBoundaryMidValue = 128 /* quadratic splines: bc holds the value in the middle of the first cell */
};

/* What the internal conditions ic hold, for all functions of the task. Knots in the middle of the cells need
   no ic: give the type 0 with the others, and then DFInternalKnots alone by zyn_df_kernel_iEditVal. */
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
  DFParamPartitionHint = 15, /* DFPartitionNonUniform also prepares the cell search anew, from nx and x */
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

/* The whole description of the spline at once. order is the number of coefficients of a piece. Without
   coeffs the storage given before stays.

                          order  type  breakpoints  coefficients of a function
     linear                 2     0    2 or more    2 (nx-1)
     quadratic              3     0    2            3 (nx-1)
     quadratic with knots   3     1    3            3 nx: a piece around each breakpoint, between two knots
     natural cubic          4     0    2, or 3      4 (nx-1); not-a-knot ends take 3 breakpoints
     default, Hermite       4     0    3            4 (nx-1)
     Bessel, Hyman          4     0    4            4 (nx-1)
     Akima                  4     0    5            4 (nx-1)

   Some functions need no construction, only interpolation and integration:

     steps                  0     7    the value of the last breakpoint; with type 8 that of the next one
     look-up                0     6    values at the breakpoints only; no integrals
     higher orders         > 4    0    order (nx-1) coefficients that the caller has written
     the caller's own       0     0    callbacks for all three regions; nothing but the partition is read */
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

/* Cubics with a continuous second derivative. Through three points with not-a-knot ends, the natural one has
   the slope 0 in the middle, even where they lie on a line. The default one takes the second derivative from
   the internal conditions, and its slope jumps at the breakpoints unless they fit the values. */
DFConstruct zyn_df_kernel_dDFNaturalCubicSpline1D, zyn_df_kernel_sDFNaturalCubicSpline1D;
DFConstruct zyn_df_kernel_dDFDefaultCubicSpline1D, zyn_df_kernel_sDFDefaultCubicSpline1D;

/* Cubics through slopes: given as internal conditions (Hermite) or estimated from the neighbours; the
   Hyman spline keeps monotone data monotone, with free ends also in the first and the last cell.

   Two of them depend on the unit of the values. Akima's takes the plain mean of two slopes, as if there were
   no outliers, where neighbouring slopes differ by less than 1e-10, or 1e-6 in float; Hyman's has the slope 0
   where the product of two slopes underflows, as it does for floats near 1e-23. */
DFConstruct zyn_df_kernel_dDFHermiteCubicSpline1D, zyn_df_kernel_sDFHermiteCubicSpline1D;
DFConstruct zyn_df_kernel_dDFBesselCubicSpline1D, zyn_df_kernel_sDFBesselCubicSpline1D;
DFConstruct zyn_df_kernel_dDFAkimaCubicSpline1D, zyn_df_kernel_sDFAkimaCubicSpline1D;
DFConstruct zyn_df_kernel_dDFHymanCubicSpline1D, zyn_df_kernel_sDFHymanCubicSpline1D;

/* ---- Cell search ---- */

/* The cell of a site is the number of breakpoints that do not exceed it: 0 left of the partition, nx right
   of it. The last breakpoint itself belongs to cell nx-1. On a uniform partition rounding may give a site
   beside a breakpoint the neighbouring cell, and one just below the right end even nx. */

enum DFSiteHint {
  DFSitesUniform = 4, /* the first and the last of evenly spaced sites are given */
  DFSitesSorted = 64  /* in ascending order, which nobody checks: others may get the cell of the one before */
};

/* A data hint is an array of five numbers or null. Element 1 tells its kind; for DFDataHintPeak, element 4 is
   the cell around which the sites gather. */
enum DFDataHint { DFDataHintNone = 0, DFDataHintPeak = 1 };

/* The caller's own search. It writes a cell for each of the n sites, and whether that is final; otherwise the
   library corrects it. A negative answer ends the search and is returned; DFSearchAllFinal makes all cells
   final. library_params is null, but from an integration it points to an int32_t, 0 for left limits and 1
   for right ones. */
typedef int32_t dDFSearchCallback(const int64_t* n, const double* sites, int64_t* cells, int32_t* is_final,
                                  void* params, void* library_params);
typedef int32_t sDFSearchCallback(const int64_t* n, const float* sites, int64_t* cells, int32_t* is_final,
                                  void* params, void* library_params);
enum { DFSearchAllFinal = 1000 };

/* cells holds 32-bit or 64-bit integers, by the task's int_width. The second argument is reserved. */
int32_t zyn_df_kernel_dDFSearch1D(const DFTask* task, int64_t reserved, int64_t n, const double* sites,
                                  int64_t site_hint, const double* data_hint, void* cells,
                                  dDFSearchCallback* callback, void* params, const zyn_threading* threading);
int32_t zyn_df_kernel_sDFSearch1D(const DFTask* task, int64_t reserved, int64_t n, const float* sites,
                                  int64_t site_hint, const float* data_hint, void* cells,
                                  sDFSearchCallback* callback, void* params, const zyn_threading* threading);

/* ---- Interpolation ---- */

/* What happens to the cells of the sites; 0 for nothing. */
enum DFInterpType {
  DFInterpReturnCells = 2,
  DFInterpGivenCells = 4 /* they are not searched */
};

/* How results are nested, outermost first. S outputs belong to a site and function: the value and the
   derivatives asked for, in ascending order. */
enum DFResultHint {
  DFResultsByFunction = 16,   /* function, site, output; also when the hint is 0 */
  DFResultsByOutput = 32,     /* function, output, site */
  DFResultsBySite = 256,      /* site, function, output */
  DFResultsBySiteOutput = 512 /* site, output, function */
};

/* The caller's own interpolation of some sites: the results of all functions, nested as
   DFResultsByFunction. pieces tells the polynomial that the library would take for each site. A negative
   answer ends the call and is returned. */
typedef int32_t dDFInterpCallback(const int64_t* n, const int64_t* pieces, const double* sites,
                                  double* results, void* params, void* library_params);
typedef int32_t sDFInterpCallback(const int64_t* n, const int64_t* pieces, const float* sites, float* results,
                                  void* params, void* library_params);

/* The functions of a task, and their derivatives, at n sites. Element k of orders is 1 where the derivative
   of order k is wanted, 0 where not; without any, the value. orders and cells hold 32-bit or 64-bit integers,
   by the task's int_width. Outside the partition the first and the last polynomial go on. A callback, where
   given, takes the sites left of the partition, right of it, or inside. The third argument is reserved. */
int32_t zyn_df_kernel_dDFInterpolate1D(const DFTask* task, int64_t type, int64_t reserved, int64_t n,
                                       const double* sites, int64_t site_hint, int64_t order_count,
                                       const void* orders, const double* data_hint, double* results,
                                       int64_t result_hint, void* cells, dDFInterpCallback* left,
                                       void* left_params, dDFInterpCallback* right, void* right_params,
                                       dDFInterpCallback* inside, void* inside_params,
                                       dDFSearchCallback* search, void* search_params,
                                       const zyn_threading* threading);
int32_t zyn_df_kernel_sDFInterpolate1D(const DFTask* task, int64_t type, int64_t reserved, int64_t n,
                                       const float* sites, int64_t site_hint, int64_t order_count,
                                       const void* orders, const float* data_hint, float* results,
                                       int64_t result_hint, void* cells, sDFInterpCallback* left,
                                       void* left_params, sDFInterpCallback* right, void* right_params,
                                       sDFInterpCallback* inside, void* inside_params,
                                       sDFSearchCallback* search, void* search_params,
                                       const zyn_threading* threading);

/* ---- Integration ---- */

/* The caller's own integrals of all functions from the left limit to the right one, which is never lower. n
   is 1. A negative answer ends the call and is returned. */
typedef int32_t dDFIntegrCallback(const int64_t* n, const int64_t* left_cells, const double* left_limits,
                                  const int64_t* right_cells, const double* right_limits, double* results,
                                  void* params, void* library_params);
typedef int32_t sDFIntegrCallback(const int64_t* n, const int64_t* left_cells, const float* left_limits,
                                  const int64_t* right_cells, const float* right_limits, float* results,
                                  void* params, void* library_params);

/* The integrals of the functions of a task between n pairs of limits. Each side has its hints, as the sites
   of an interpolation have. The results are nested limits first, then functions, when result_hint is 0 or
   DFResultsByOutput, and functions first when it is DFResultsByFunction. A callback, where given, takes the
   part of an integral left of the partition, right of it, or inside. The second argument is reserved. */
int32_t zyn_df_kernel_dDFIntegrate1D(const DFTask* task, int64_t reserved, int64_t n,
                                     const double* left_limits, int64_t left_hint, const double* right_limits,
                                     int64_t right_hint, const double* left_data_hint,
                                     const double* right_data_hint, double* results, int64_t result_hint,
                                     dDFIntegrCallback* left, void* left_params, dDFIntegrCallback* right,
                                     void* right_params, dDFIntegrCallback* inside, void* inside_params,
                                     dDFSearchCallback* search, void* search_params,
                                     const zyn_threading* threading);
int32_t zyn_df_kernel_sDFIntegrate1D(const DFTask* task, int64_t reserved, int64_t n,
                                     const float* left_limits, int64_t left_hint, const float* right_limits,
                                     int64_t right_hint, const float* left_data_hint,
                                     const float* right_data_hint, float* results, int64_t result_hint,
                                     sDFIntegrCallback* left, void* left_params, sDFIntegrCallback* right,
                                     void* right_params, sDFIntegrCallback* inside, void* inside_params,
                                     sDFSearchCallback* search, void* search_params,
                                     const zyn_threading* threading);

/* ---- Cell search without a task ---- */

/* The single methods differ in what `parameter` is:
     Uniform, UniUserDef   cells per unit length; x holds the two ends
     QuasiUniform          cells per unit length on average
     Peak                  the cell around which the sites gather
     Hybrid                buckets per unit length
   Sorted reads in `bound` the cell from which to search upwards, and leaves there the last one found. The
   UserDef methods ask the callback. The names tell the width of the cells; 64Pack is for fewer than 2^31
   breakpoints. The plain names write 32 bits when flags is 2, otherwise 64.

   Hybrid searches are faster with buckets, a table of yours, and do without when it is null. B buckets cut
   the range of the partition into equal parts, and the parameter is B / (x[nx-1] - x[0]). The table has B + 1
   entries, and entry k serves the sites t with

     k = (int64_t)((t - x[0]) * parameter), computed in the type of the breakpoints. */
typedef struct DFBucket {
  int64_t lower, upper; /* x[lower] is at or below all sites of the bucket, x[upper] above or the last one */
} DFBucket;

#define DF_SEARCHER(Name, T, Callback, Bound, Cell)                                                      \
  typedef int32_t Name(int64_t nx, const T* x, int64_t n, const T* sites, Bound* bound, T parameter,     \
                       const void* reserved, int64_t bucket_count, const DFBucket* buckets, Cell* cells, \
                       int32_t flags, Callback* callback, void* params, void* library_params,            \
                       int32_t* is_final)
DF_SEARCHER(dDFSearcher32, double, dDFSearchCallback, int32_t, int32_t);
DF_SEARCHER(dDFSearcher64, double, dDFSearchCallback, int64_t, int64_t);
DF_SEARCHER(dDFSearcher, double, dDFSearchCallback, int64_t, void);
DF_SEARCHER(sDFSearcher32, float, sDFSearchCallback, int32_t, int32_t);
DF_SEARCHER(sDFSearcher64, float, sDFSearchCallback, int64_t, int64_t);
DF_SEARCHER(sDFSearcher, float, sDFSearchCallback, int64_t, void);
#undef DF_SEARCHER

dDFSearcher zyn_df_kernel_dDFUniformSearch1D, zyn_df_kernel_dDFQuasiUniformSearch1D,
    zyn_df_kernel_dDFSortedSearch1D, zyn_df_kernel_dDFPeakSearch1D, zyn_df_kernel_dDFHybridSearch1D,
    zyn_df_kernel_dDFUserDefSearch1D, zyn_df_kernel_dDFUniUserDefSearch1D;
dDFSearcher32 zyn_df_kernel_dDFUniformSearch1D32, zyn_df_kernel_dDFQuasiUniformSearch1D32,
    zyn_df_kernel_dDFSortedSearch1D32, zyn_df_kernel_dDFPeakSearch1D32, zyn_df_kernel_dDFHybridSearch1D32,
    zyn_df_kernel_dDFUserDefSearch1D32, zyn_df_kernel_dDFUniUserDefSearch1D32;
dDFSearcher64 zyn_df_kernel_dDFUniformSearch1D64, zyn_df_kernel_dDFQuasiUniformSearch1D64,
    zyn_df_kernel_dDFSortedSearch1D64, zyn_df_kernel_dDFPeakSearch1D64, zyn_df_kernel_dDFHybridSearch1D64,
    zyn_df_kernel_dDFUserDefSearch1D64, zyn_df_kernel_dDFUniUserDefSearch1D64;
dDFSearcher64 zyn_df_kernel_dDFUniformSearch1D64Pack, zyn_df_kernel_dDFQuasiUniformSearch1D64Pack,
    zyn_df_kernel_dDFSortedSearch1D64Pack, zyn_df_kernel_dDFPeakSearch1D64Pack,
    zyn_df_kernel_dDFHybridSearch1D64Pack, zyn_df_kernel_dDFUserDefSearch1D64Pack,
    zyn_df_kernel_dDFUniUserDefSearch1D64Pack;
sDFSearcher zyn_df_kernel_sDFUniformSearch1D, zyn_df_kernel_sDFQuasiUniformSearch1D,
    zyn_df_kernel_sDFSortedSearch1D, zyn_df_kernel_sDFPeakSearch1D, zyn_df_kernel_sDFHybridSearch1D,
    zyn_df_kernel_sDFUserDefSearch1D, zyn_df_kernel_sDFUniUserDefSearch1D;
sDFSearcher32 zyn_df_kernel_sDFUniformSearch1D32, zyn_df_kernel_sDFQuasiUniformSearch1D32,
    zyn_df_kernel_sDFSortedSearch1D32, zyn_df_kernel_sDFPeakSearch1D32, zyn_df_kernel_sDFHybridSearch1D32,
    zyn_df_kernel_sDFUserDefSearch1D32, zyn_df_kernel_sDFUniUserDefSearch1D32;
sDFSearcher64 zyn_df_kernel_sDFUniformSearch1D64, zyn_df_kernel_sDFQuasiUniformSearch1D64,
    zyn_df_kernel_sDFSortedSearch1D64, zyn_df_kernel_sDFPeakSearch1D64, zyn_df_kernel_sDFHybridSearch1D64,
    zyn_df_kernel_sDFUserDefSearch1D64, zyn_df_kernel_sDFUniUserDefSearch1D64;
sDFSearcher64 zyn_df_kernel_sDFUniformSearch1D64Pack, zyn_df_kernel_sDFQuasiUniformSearch1D64Pack,
    zyn_df_kernel_sDFSortedSearch1D64Pack, zyn_df_kernel_sDFPeakSearch1D64Pack,
    zyn_df_kernel_sDFHybridSearch1D64Pack, zyn_df_kernel_sDFUserDefSearch1D64Pack,
    zyn_df_kernel_sDFUniUserDefSearch1D64Pack;

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
