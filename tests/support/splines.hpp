// Functions on a partition as tests want to write them down, handed to the library in any layout.
#pragma once
#include <gtest/gtest.h>

#include <bit>
#include <cstdint>
#include <cstring>
#include <vector>

#include "tests/support/accuracy.hpp"
#include "tests/support/registers.hpp"
#include "zyn_fit.h"

// The exported names by type.
template <class T>
struct FitCalls;
// Lets test templates reach the entry for T through one name. The primary template is only
// declared, so another type fails to compile.
template <>
struct FitCalls<double> {
  static constexpr auto newTask = zyn_df_kernel_dNewTask1D;
  static constexpr auto editSpline = zyn_df_kernel_dEditPPSpline1D;
  static constexpr auto editSlot = zyn_df_kernel_dEditIdxPtr;
  static constexpr auto search = zyn_df_kernel_dDFSearch1D;
  static constexpr auto interpolate = zyn_df_kernel_dDFInterpolate1D;
  static constexpr auto integrate = zyn_df_kernel_dDFIntegrate1D;
};
template <>
struct FitCalls<float> {
  static constexpr auto newTask = zyn_df_kernel_sNewTask1D;
  static constexpr auto editSpline = zyn_df_kernel_sEditPPSpline1D;
  static constexpr auto editSlot = zyn_df_kernel_sEditIdxPtr;
  static constexpr auto search = zyn_df_kernel_sDFSearch1D;
  static constexpr auto interpolate = zyn_df_kernel_sDFInterpolate1D;
  static constexpr auto integrate = zyn_df_kernel_sDFIntegrate1D;
};

// Pairs the double and float constructors of one kind, so that a test can loop over kinds and
// choose the type by of<T>().
struct SplineKind {
  const char* name;
  DFConstruct *ofDoubles, *ofFloats;
  template <class T>
  DFConstruct* of() const {
    return sizeof(T) == sizeof(double) ? ofDoubles : ofFloats;
  }
};
// SPLINE_KIND(akima, AkimaCubic) defines akima with the name "AkimaCubic" and the entries for
// AkimaCubicSpline1D in both types.
#define SPLINE_KIND(name, Name)                                             \
  inline const SplineKind name = {#Name, zyn_df_kernel_dDF##Name##Spline1D, \
                                  zyn_df_kernel_sDF##Name##Spline1D};
SPLINE_KIND(linear, Linear)
SPLINE_KIND(quadratic, Quadratic)
SPLINE_KIND(natural, NaturalCubic)
SPLINE_KIND(byCurvature, DefaultCubic)
SPLINE_KIND(hermite, HermiteCubic)
SPLINE_KIND(bessel, BesselCubic)
SPLINE_KIND(akima, AkimaCubic)
SPLINE_KIND(hyman, HymanCubic)
#undef SPLINE_KIND

template <class T>
struct SplineData {
  // Kept apart from x.size(), which is 2 for a uniform partition. Each function in y needs at
  // least nx values.
  std::int64_t nx = 0;
  std::vector<T> x;               // nx breakpoints, or the two ends of a uniform partition
  std::vector<std::vector<T>> y;  // by function
  std::int64_t layout = DFStorageRows;
  std::int64_t order = 4, type = 2, bc_type = DFBoundaryNotAKnot, ic_type = 0;
  // Left empty, they reach the library as null pointers.
  std::vector<T> bc, ic;

  // With nx = 2 the two values are simply the two breakpoints, so the partition is not treated as
  // uniform.
  bool uniform() const { return x.size() == 2 && nx > 2; }

  struct Result {
    int status;
    std::vector<std::vector<T>> coefficients;  // by function
    bool untouched;                            // nothing was written
  };
  // Every array has exactly the length that the library may use, so that the sanitizers see any step aside.
  Result construct(const SplineKind& kind, const zyn_threading* services = nullptr) const {
    using Calls = FitCalls<T>;
    // Coefficients of one function: type 1 has a piece for each breakpoint, the others one for
    // each interval. For nx = 5, order 4 gives 16, while order 3 with type 1 gives 15.
    const std::int64_t ny = y.size(), length = order * (type == 1 ? nx : nx - 1);
    const bool columns = layout == DFStorageColumns, apart = layout == DFStoragePerFunction;
    std::vector<T> block(columns || !apart ? nx * ny : 0);
    // With nx = 3 and ny = 2, y[1][0] lands at index 1 by columns and at index 3 by rows.
    for (std::int64_t j = 0; j < ny && !apart; ++j)
      for (std::int64_t i = 0; i < nx; ++i) block[columns ? i * ny + j : j * nx + i] = y[j][i];
    // Arithmetic yields quiet NaNs, so even a NaN that the library computes and stores differs
    // from this pattern.
    const T blank = std::numeric_limits<T>::signaling_NaN();
    std::vector<std::vector<T>> rooms(apart ? ny : 1, std::vector<T>(apart ? length : length * ny, blank));

    DFTask* task;
    EXPECT_EQ(Calls::newTask(&task, nx, x.data(), uniform() ? DFPartitionUniform : 0, ny,
                             apart ? y[0].data() : block.data(), layout, 0),
              0);
    EXPECT_EQ(Calls::editSpline(task, order, type, bc_type, bc.empty() ? nullptr : bc.data(), !ic.empty(),
                                ic.empty() ? nullptr : ic.data(), rooms[0].data(), apart ? layout : 0),
              0);
    // editSpline was told only 0 or 1 for the internal conditions; this passes on the actual type.
    EXPECT_EQ(zyn_df_kernel_iEditVal(task, DFParamInternalCondType, ic_type), 0);
    // Function 0 got its arrays in the two calls above, so only the others need their own
    // pointers.
    for (std::int64_t j = 1; j < ny && apart; ++j) {
      Calls::editSlot(task, DFParamValues, j, const_cast<T*>(y[j].data()));
      Calls::editSlot(task, DFParamCoeffs, j, rooms[j].data());
    }
    // The status is returned rather than expected to be 0, so tests can also look at failures.
    // Only the construction runs inside the register check.
    Result result = {cleanly([&] { return kind.template of<T>()(task, 0, 0, services); }), {}, true};
    zyn_df_kernel_DeleteTask(&task);

    for (std::int64_t j = 0; j < ny; ++j) {
      // In the shared room each function's coefficients are contiguous, even when its values went
      // in by columns.
      const T* from = apart ? rooms[j].data() : rooms[0].data() + j * length;
      result.coefficients.emplace_back(from, from + length);
    }
    for (const auto& room : rooms)
      for (const T c : room)
        if (std::memcmp(&c, &blank, sizeof c) != 0) result.untouched = false;
    return result;
  }
};
