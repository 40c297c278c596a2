// The core library's tridiagonal solvers for both types. Row k reads
//   below[k-1] x[k-1] + diagonal[k] x[k] + above[k] x[k+1] = b[k].
#pragma once
#include "common/core_library.hpp"

namespace fit {

template <class T>
struct Tridiagonal {
  std::int64_t n;
  T* below;
  T* diagonal;
  T* above;

  // Puts the factors in the matrix's place. False when it is singular.
  bool factor() const {
    std::int64_t info = 0;
    if constexpr (sizeof(T) == sizeof(double))
      core::ddttrfb_4dfl(&n, below, diagonal, above, &info);
    else
      core::sdttrfb_4dfl(&n, below, diagonal, above, &info);
    return info == 0;
  }
  // Both at once for a single right-hand side, with the same result.
  bool factorAndSolve(T* b) const {
    std::int64_t info = 0, one = 1;
    if constexpr (sizeof(T) == sizeof(double))
      core::ddtsvb_4dfl(&n, &one, below, diagonal, above, b, &n, &info);
    else
      core::sdtsvb_4dfl(&n, &one, below, diagonal, above, b, &n, &info);
    return info == 0;
  }
  // Replaces right-hand sides, `step` numbers apart, by the solutions. Only reads the factors.
  void solve(T* b, std::int64_t sides, std::int64_t step) const {
    std::int64_t info = 0;
    if constexpr (sizeof(T) == sizeof(double))
      core::ddttrsb_4dfl("N", &n, &sides, below, diagonal, above, b, &step, &info);
    else
      core::sdttrsb_4dfl("N", &n, &sides, below, diagonal, above, b, &step, &info);
  }
};

}  // namespace fit
