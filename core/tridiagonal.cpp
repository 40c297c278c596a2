// Tridiagonal systems, eliminated without pivoting from both ends toward the middle row. The time of a single
// right-hand side is that of the chain of operations that wait for each other. So two chains run side by
// side, and each takes two rows a step, with what the second needs of the first put into its own formula.
//
// Above the middle, row k of a factorization means
//   y[k+1] -= dl[k] y[k],   x[k] = d[k] y[k] - du[k] x[k+1];
// below it the same upward, with dl and du exchanged. d holds the reciprocals of the pivots.
#include "core/services.hpp"

#pragma GCC visibility push(default)

namespace {

// The number of a row whose pivot is zero, counted from 1, or 0. A right-hand side given along is
// eliminated as `eliminate` below would do it, in the time that the divisions take anyway.
template <class T, class... Side>
std::int64_t factor(std::int64_t n, T* dl, T* d, T* du, Side*... side) {
  if (n <= 0) return 0;
  std::int64_t zeroPivot = 0;
  // `onward` stands in the neighbour's row, `back` in the row's own. Returns what the neighbour's pivot
  // loses.
  const auto eliminate = [&](std::int64_t row, T inverse, T& onward, T& back, T& share) {
    const T loss = onward * back * inverse;
    d[row] = inverse;
    onward *= inverse;
    back *= inverse;
    ((side[row] -= share, share = onward * side[row]), ...);
    return loss;
  };
  const auto one = [&](std::int64_t row, T pivot, T& onward, T& back, T& share) {
    if (pivot == 0) zeroPivot = row + 1;
    return eliminate(row, 1 / pivot, onward, back, share);
  };
  const auto two = [&](std::int64_t row, std::int64_t next, T pivot, T& onward, T& back, T& onwardNext,
                       T& backNext, T& share) {
    const T product = d[next] * pivot - onward * back;  // of both pivots
    if (product == 0) zeroPivot = next + 1;
    one(row, pivot, onward, back, share);
    return eliminate(next, pivot / product, onwardNext, backNext, share);
  };
  const std::int64_t middle = n / 2;
  std::int64_t i = 0, j = n - 1;
  T fromAbove = 0, fromBelow = 0, sideAbove = 0, sideBelow = 0;
  for (; j > middle + 1; i += 2, j -= 2) {
    fromAbove = two(i, i + 1, d[i] - fromAbove, dl[i], du[i], dl[i + 1], du[i + 1], sideAbove);
    fromBelow = two(j, j - 1, d[j] - fromBelow, du[j - 1], dl[j - 1], du[j - 2], dl[j - 2], sideBelow);
  }
  for (; j > middle; --j) fromBelow = one(j, d[j] - fromBelow, du[j - 1], dl[j - 1], sideBelow);
  for (; i < middle; ++i) fromAbove = one(i, d[i] - fromAbove, dl[i], du[i], sideAbove);
  const T pivot = d[middle] - fromAbove - fromBelow;
  if (pivot == 0) zeroPivot = middle + 1;
  d[middle] = 1 / pivot;
  ((side[middle] = (side[middle] - sideAbove - sideBelow) * d[middle]), ...);
  return zeroPivot;
}

// Some right-hand sides abreast, for the sake of more independent chains. Each comes out as if alone.
template <int sides, class T>
void eliminate(std::int64_t n, const T* dl, const T* d, const T* du, T* b, std::int64_t ldb) {
  T fromAbove[sides] = {}, fromBelow[sides] = {};
  const auto each = [&](auto step) {
    for (int s = 0; s < sides; ++s) step(b + s * ldb, fromAbove[s], fromBelow[s]);
  };
  const std::int64_t middle = n / 2;
  std::int64_t i = 0, j = n - 1;
  for (; j > middle; ++i, --j)
    each([&](T* x, T& above, T& below) {
      x[i] -= above;
      above = dl[i] * x[i];
      x[j] -= below;
      below = du[j - 1] * x[j];
    });
  if (i < middle)
    each([&](T* x, T& above, T&) {
      x[i] -= above;
      above = dl[i] * x[i];
    });

  each([&](T* x, T& above, T& below) { x[middle] = (x[middle] - above - below) * d[middle]; });
}

// The other half: from the middle row, which is solved, back to both ends.
template <int sides, class T>
void substitute(std::int64_t n, const T* dl, const T* d, const T* du, T* b, std::int64_t ldb) {
  const std::int64_t middle = n / 2;
  T above[sides], below[sides];
  for (int s = 0; s < sides; ++s) above[s] = below[s] = b[s * ldb + middle];
  const auto each = [&](auto step) {
    for (int s = 0; s < sides; ++s) step(b + s * ldb, above[s], below[s]);
  };
  std::int64_t i = middle - 1, j = middle + 1;
  for (; j + 1 < n; i -= 2, j += 2) {
    const T up = du[i - 1] * du[i], down = dl[j] * dl[j - 1];
    each([&](T* x, T& above, T& below) {
      const T xi = x[i] * d[i], xj = x[j] * d[j];
      x[i] = xi - du[i] * above;
      x[j] = xj - dl[j - 1] * below;
      x[i - 1] = above = (x[i - 1] * d[i - 1] - du[i - 1] * xi) + up * above;
      x[j + 1] = below = (x[j + 1] * d[j + 1] - dl[j] * xj) + down * below;
    });
  }
  for (; j < n; --i, ++j)
    each([&](T* x, T& above, T& below) {
      x[i] = above = x[i] * d[i] - du[i] * above;
      x[j] = below = x[j] * d[j] - dl[j - 1] * below;
    });
  if (i >= 0) each([&](T* x, T& above, T&) { x[i] = x[i] * d[i] - du[i] * above; });
}

template <int sides, class T>
void solve(std::int64_t n, const T* dl, const T* d, const T* du, T* b, std::int64_t ldb) {
  eliminate<sides>(n, dl, d, du, b, ldb);
  substitute<sides>(n, dl, d, du, b, ldb);
}

template <class T>
void solveAll(std::int64_t n, std::int64_t sides, const T* dl, const T* d, const T* du, T* b,
              std::int64_t ldb) {
  if (n <= 0) return;
  for (; sides >= 4; sides -= 4, b += 4 * ldb) solve<4>(n, dl, d, du, b, ldb);
  for (; sides > 0; --sides, b += ldb) solve<1>(n, dl, d, du, b, ldb);
}

template <class T>
void factorAndSolve(std::int64_t n, std::int64_t sides, T* dl, T* d, T* du, T* b, std::int64_t ldb,
                    std::int64_t* info) {
  if (sides == 1 && n > 0) {
    *info = factor(n, dl, d, du, b);
    if (*info == 0) substitute<1>(n, dl, d, du, b, ldb);
    return;
  }
  *info = factor(n, dl, d, du);
  if (*info == 0) solveAll(n, sides, dl, d, du, b, ldb);
}

}  // namespace

void ddttrfb_4dfl(Size n, double* dl, double* d, double* du, std::int64_t* info) {
  *info = factor(*n, dl, d, du);
}
void sdttrfb_4dfl(Size n, float* dl, float* d, float* du, std::int64_t* info) {
  *info = factor(*n, dl, d, du);
}
void ddttrsb_4dfl(Letter, Size n, Size sides, const double* dl, const double* d, const double* du, double* b,
                  Size ldb, std::int64_t* info) {
  solveAll(*n, *sides, dl, d, du, b, *ldb);
  *info = 0;
}
void sdttrsb_4dfl(Letter, Size n, Size sides, const float* dl, const float* d, const float* du, float* b,
                  Size ldb, std::int64_t* info) {
  solveAll(*n, *sides, dl, d, du, b, *ldb);
  *info = 0;
}
void ddtsvb_4dfl(Size n, Size sides, double* dl, double* d, double* du, double* b, Size ldb,
                 std::int64_t* info) {
  factorAndSolve(*n, *sides, dl, d, du, b, *ldb, info);
}
void sdtsvb_4dfl(Size n, Size sides, float* dl, float* d, float* du, float* b, Size ldb, std::int64_t* info) {
  factorAndSolve(*n, *sides, dl, d, du, b, *ldb, info);
}
