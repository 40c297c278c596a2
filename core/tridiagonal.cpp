// Tridiagonal systems, eliminated without pivoting from both ends toward the middle row: two chains
// of dependent operations run side by side, which halves the time of a single right-hand side.
//
// Above the middle, row k of a factorization means
//   y[k+1] -= dl[k] y[k],   x[k] = d[k] y[k] - du[k] x[k+1];
// below it the same upward, with dl and du exchanged. d holds the reciprocals of the pivots.
#include "core/services.hpp"

#pragma GCC visibility push(default)

namespace {

// The number of a row whose pivot is zero, counted from 1, or 0.
template <class T>
std::int64_t factor(std::int64_t n, T* dl, T* d, T* du) {
  if (n <= 0) return 0;
  std::int64_t zeroPivot = 0;
  const auto invert = [&](std::int64_t row) {
    if (d[row] == 0) zeroPivot = row + 1;
    return d[row] = 1 / d[row];
  };
  // `onward` stands in the neighbour's row, `back` in the eliminated one.
  const auto eliminate = [&](std::int64_t row, std::int64_t neighbour, T& onward, T& back) {
    const T inverse = invert(row);
    onward *= inverse;
    d[neighbour] -= onward * back;
    back *= inverse;
  };
  const std::int64_t middle = n / 2;
  for (std::int64_t above = 0, below = n - 1; above < middle; ++above, --below) {
    eliminate(above, above + 1, dl[above], du[above]);
    if (below > middle) eliminate(below, below - 1, du[below - 1], dl[below - 1]);
  }
  invert(middle);
  return zeroPivot;
}

// Some right-hand sides abreast, for the sake of more independent chains. Each comes out as alone.
template <int sides, class T>
void solve(std::int64_t n, const T* dl, const T* d, const T* du, T* b, std::int64_t ldb) {
  const std::int64_t middle = n / 2;
  T upper[sides], lower[sides];  // the chains' latest elements
  const auto each = [&](auto step) {
    for (int s = 0; s < sides; ++s) step(b + s * ldb, upper[s], lower[s]);
  };
  each([&](T* x, T& u, T& l) { u = x[0], l = x[n - 1]; });
  for (std::int64_t i = 1, j = n - 2; i < middle; ++i, --j)
    each([&](T* x, T& u, T& l) {
      x[i] = u = x[i] - dl[i - 1] * u;
      x[j] = l = x[j] - du[j] * l;
    });
  each([&](T* x, T& u, T& l) {
    T y = x[middle];
    if (middle > 0) y -= dl[middle - 1] * u;
    if (n % 2 != 0 && middle > 0) y -= du[middle] * l;
    x[middle] = u = l = y * d[middle];
  });
  std::int64_t i = middle - 1, j = middle + 1;
  if (n % 2 == 0) {
    each([&](T* x, T& u, T&) { x[i] = u = x[i] * d[i] - du[i] * u; });
    --i;
  }
  for (; i >= 0; --i, ++j)
    each([&](T* x, T& u, T& l) {
      x[i] = u = x[i] * d[i] - du[i] * u;
      x[j] = l = x[j] * d[j] - dl[j - 1] * l;
    });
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
