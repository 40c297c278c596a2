// Tridiagonal systems, eliminated without pivoting from both ends toward the middle. The halves are mirror
// images of each other: one text serves both, side by side in the lanes of a vector.
//
// In either half, row k has `back` beside its diagonal entry, where row k+1 has `onward`:
//   pivot[k+1] = diagonal[k+1] - onward[k] back[k] / pivot[k].
// A factorization holds the reciprocals of the pivots in place of the diagonal, and has divided `onward` and
// `back` by them.
//
// The time is that of the chain of operations that wait for each other. So several rows are taken a step,
// with what the later ones need of the earlier put into their own formulas.
#include <limits>
#include <type_traits>

#include "core/services.hpp"

#pragma GCC visibility push(default)

namespace {

// Two numbers, one for each half.
template <class T>
struct PairOf;
template <>
struct PairOf<double> {
  typedef double type __attribute__((vector_size(16)));
};
template <>
struct PairOf<float> {
  typedef float type __attribute__((vector_size(8)));
};
template <class T>
using Pair = typename PairOf<std::remove_const_t<T>>::type;

// An array seen from both ends.
template <class T>
struct Mirrored {
  T *first, *last;
  Pair<T> operator[](std::int64_t k) const { return Pair<T>{first[k], last[-k]}; }
  void set(std::int64_t k, auto v) const { first[k] = v[0], last[-k] = v[1]; }
};

template <class T>
struct Matrix {
  std::int64_t n;
  T *dl, *d, *du;
  Mirrored<T> diagonal{d, d + n - 1}, onward{dl, du + n - 2}, back{du, dl + n - 2};
  // The number of rows in a half. One row lies between the halves, or two: `middle` and the one above it.
  std::int64_t half = (n - 1) / 2, middle = n / 2;
  bool two = half < middle;
};

// Returns the number of a row whose pivot is zero, counted from 1, or 0. Calls done(k) when the first k rows
// of the halves are factored. Pivots are double also in float, where the product of four would soon be too
// large: that of a spline over nanoseconds is.
template <class T>
std::int64_t factor(const Matrix<T>& m, auto done) {
  using V = Pair<double>;
  const auto entry = [](const Mirrored<T>& a, std::int64_t k) { return __builtin_convertvector(a[k], V); };
  std::int64_t zeroPivot = 0;
  V loss = {};  // of the next pivot
  const auto keep = [&](std::int64_t k, V inverse) {
    m.diagonal.set(k, inverse);
    m.onward.set(k, entry(m.onward, k) * inverse);
    m.back.set(k, entry(m.back, k) * inverse);
  };
  const auto one = [&](std::int64_t k) {
    const V pivot = entry(m.diagonal, k) - loss, inverse = 1 / pivot;
    if (pivot[0] == 0) zeroPivot = k + 1;
    if (pivot[1] == 0) zeroPivot = m.n - k;
    loss = entry(m.onward, k) * (entry(m.back, k) * inverse);
    keep(k, inverse);
  };
  const auto size = [](V p) { return p < 0 ? -p : p; };
  const auto least = [](V p, V q) { return p < q ? p : q; };
  // By way of the products of the first pivots, which need no division. False when one of these is too small
  // or too large for that.
  const auto four = [&](std::int64_t k) {
    const auto coupling = [&](std::int64_t i) { return entry(m.onward, i) * entry(m.back, i); };
    const V p0 = entry(m.diagonal, k) - loss;
    const V p1 = entry(m.diagonal, k + 1) * p0 - coupling(k);
    const V p2 = entry(m.diagonal, k + 2) * p1 - coupling(k + 1) * p0;
    const V p3 = entry(m.diagonal, k + 3) * p2 - coupling(k + 2) * p1;
    const V i3 = p2 / p3, i0 = 1 / p0, i1 = p0 / p1, i2 = p1 / p2;
    using Limits = std::numeric_limits<double>;  // a subnormal product has lost digits
    const auto fine = (least(least(size(p0), size(p1)), least(size(p2), size(p3))) >= Limits::min()) &
                      (size(p3) <= Limits::max());
    if (!(fine[0] & fine[1])) return false;
    loss = coupling(k + 3) * i3;
    keep(k, i0), keep(k + 1, i1), keep(k + 2, i2), keep(k + 3, i3);
    return true;
  };
  std::int64_t k = 0;
  for (; k + 4 <= m.half; done(k += 4))
    if (!four(k))
      for (int i = 0; i < 4; ++i) one(k + i);
  for (; k < m.half; ++k) one(k);

  const auto between = [&](std::int64_t row, double pivot) {
    if (pivot == 0) zeroPivot = row + 1;
    m.d[row] = static_cast<T>(1 / pivot);
    return 1 / pivot;
  };
  if (m.two) {
    const std::int64_t above = m.middle - 1;
    const double inverse = between(above, m.d[above] - loss[0]);
    loss[0] = m.dl[above] * (m.du[above] * inverse);
    m.dl[above] *= inverse, m.du[above] *= inverse;
  }
  between(m.middle, m.d[m.middle] - loss[0] - loss[1]);
  return zeroPivot;
}

// Some right-hand sides abreast, for the sake of more independent chains. Each comes out as if alone.
template <int count, class T>
class Sides {
 public:
  Sides(const Matrix<const T>& factors, T* b, std::int64_t ldb) : m_(factors) {
    for (int s = 0; s < count; ++s) b_[s] = {b + s * ldb, b + s * ldb + factors.n - 1};
  }

  // Goes on with the elimination until fewer than two of the first `end` rows of the halves are left.
  [[gnu::always_inline]] void eliminate(std::int64_t end) {
    State at = at_;
    for (; at.row + 2 <= end; at.row += 2) {
      const Pair<T> onward = m_.onward[at.row], both = onward * at.onward;
      for (int s = 0; s < count; ++s) {
        const Pair<T> here = b_[s][at.row], next = b_[s][at.row + 1];
        b_[s].set(at.row, here - at.onward * at.x[s]);
        b_[s].set(at.row + 1, at.x[s] = (next - onward * here) + both * at.x[s]);
      }
      at.onward = m_.onward[at.row + 1];
    }
    at_ = at;
  }

  void solve() {
    eliminate(m_.half);
    if (at_.row < m_.half) {
      for (int s = 0; s < count; ++s) b_[s].set(at_.row, at_.x[s] = b_[s][at_.row] - at_.onward * at_.x[s]);
      at_.onward = m_.onward[at_.row];
    }
    solveBetween();
    substitute();
  }

 private:
  void solveBetween() {
    const std::int64_t middle = m_.middle, above = middle - 1;
    for (int s = 0; s < count; ++s) {
      T* const y = b_[s].first;
      Pair<T> share = at_.onward * at_.x[s];
      if (m_.two) y[above] -= share[0], share[0] = m_.dl[above] * y[above];
      y[middle] = (y[middle] - share[0] - share[1]) * m_.d[middle];
      if (m_.two) y[above] = y[above] * m_.d[above] - m_.du[above] * y[middle];
      at_.x[s] = Pair<T>{y[m_.half], y[middle]};
    }
  }
  // From there back to both ends.
  void substitute() {
    State at = at_;
    std::int64_t k = m_.half - 1;
    for (; k >= 1; k -= 2) {
      const Pair<T> back = m_.back[k], next = m_.back[k - 1], both = back * next;
      const Pair<T> inverse = m_.diagonal[k], nextInverse = m_.diagonal[k - 1];
      for (int s = 0; s < count; ++s) {
        const Pair<T> here = b_[s][k] * inverse;
        b_[s].set(k, here - back * at.x[s]);
        b_[s].set(k - 1, at.x[s] = (b_[s][k - 1] * nextInverse - next * here) + both * at.x[s]);
      }
    }
    if (k == 0)
      for (int s = 0; s < count; ++s) b_[s].set(0, b_[s][0] * m_.diagonal[0] - m_.back[0] * at.x[s]);
  }

  // Kept apart, because the loops hold a copy of it in registers.
  struct State {
    std::int64_t row = 0;                // the next one to eliminate
    Pair<T> x[count] = {}, onward = {};  // in the row before; later the unknowns found last
  };
  const Matrix<const T>& m_;
  Mirrored<T> b_[count];
  State at_;
};

template <class T>
std::int64_t factor(std::int64_t n, T* dl, T* d, T* du) {
  return n > 0 ? factor(Matrix<T>{n, dl, d, du}, [](std::int64_t) {}) : 0;
}

template <class T>
void solve(std::int64_t n, std::int64_t sides, const T* dl, const T* d, const T* du, T* b, std::int64_t ldb) {
  if (n <= 0) return;
  const Matrix<const T> factors{n, dl, d, du};
  for (; sides >= 4; sides -= 4, b += 4 * ldb) Sides<4, T>(factors, b, ldb).solve();
  for (; sides > 0; --sides, b += ldb) Sides<1, T>(factors, b, ldb).solve();
}

// A single side is eliminated in the time that the divisions take anyway.
template <class T>
std::int64_t factorAndSolve(std::int64_t n, std::int64_t sides, T* dl, T* d, T* du, T* b, std::int64_t ldb) {
  if (sides == 1 && n > 0) {
    const Matrix<const T> factors{n, dl, d, du};
    Sides<1, T> side(factors, b, ldb);
    const std::int64_t info = factor(Matrix<T>{n, dl, d, du}, [&](std::int64_t end) { side.eliminate(end); });
    if (info == 0) side.solve();
    return info;
  }
  const std::int64_t info = factor(n, dl, d, du);
  if (info == 0) solve(n, sides, dl, d, du, b, ldb);
  return info;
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
  solve(*n, *sides, dl, d, du, b, *ldb);
  *info = 0;
}
void sdttrsb_4dfl(Letter, Size n, Size sides, const float* dl, const float* d, const float* du, float* b,
                  Size ldb, std::int64_t* info) {
  solve(*n, *sides, dl, d, du, b, *ldb);
  *info = 0;
}
void ddtsvb_4dfl(Size n, Size sides, double* dl, double* d, double* du, double* b, Size ldb,
                 std::int64_t* info) {
  *info = factorAndSolve(*n, *sides, dl, d, du, b, *ldb);
}
void sdtsvb_4dfl(Size n, Size sides, float* dl, float* d, float* du, float* b, Size ldb, std::int64_t* info) {
  *info = factorAndSolve(*n, *sides, dl, d, du, b, *ldb);
}
