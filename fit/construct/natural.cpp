// Natural cubic splines: piecewise cubics with a continuous second derivative. Their slopes d solve
//
//   h_k d_{k-1} + 2 (h_{k-1} + h_k) d_k + h_{k-1} d_{k+1} = 3 (h_{k-1} m_k + h_k m_{k-1})
//
// at the inner breakpoints (divided by h on a uniform partition), with one equation more for the condition at
// each end. One matrix serves all functions.
//
// A periodic function has d_{n-1} = d_0, so its first equation and its last but one reach around the ends.
// Their matrix is T + u v' with T tridiagonal and v = (1, 0 .. 0, 1, 0). With T w = b and T z = u the
// solution is w - z (v'w) / (1 + v'z).
#include <atomic>
#include <new>

#include "common/threading.hpp"
#include "fit/construct/ends.hpp"
#include "fit/construct/natural_closed.hpp"
#include "fit/construct/solved.hpp"

namespace fit {
namespace {

// The chords of a function's cells, by the reciprocals of the lengths that were found once for all functions.
template <class T, bool uniform>
struct Chords {
  Window<const T> y;
  const T* inverse;
  T r;  // of a uniform partition
  // On a uniform partition inverse is not read: fillInnerRows leaves those numbers unset there.
  template <class V>
  V reciprocal(std::int64_t i) const {
    if constexpr (uniform)
      return V{} + r;
    else
      return load<V>(inverse + i);
  }
  template <class V>
  V slope(std::int64_t i) const {
    return (load<V>(y + i + 1) - load<V>(y + i)) * reciprocal<V>(i);
  }
};

// Turns derivatives into coefficients. d holds whole.nx numbers, since cell i takes d[i] and d[i +
// 1]. For x^3 on [0, 2] the chord has the slope m = 4 and the derivatives are 0 and 12, so c2 =
// (12 - 0 - 12) / 2 = 0 and c3 = (0 + 12 - 8) / 4 = 1.
template <class T, bool uniform>
void writeCells(const Curve<T, uniform>& whole, const T* inverse, const T* d) {
  inStretches(whole, 0, whole.nx - 1, [=](const Curve<T, uniform>& f, std::int64_t begin, std::int64_t end) {
    const Chords<T, uniform> chords{f.y, inverse, f.r};
    // This is not rounded as r * r is, so the two can differ in the last bits.
    const T uniformSquare = uniform ? 1 / (f.h * f.h) : 0;
    abreast<T>(begin, end, [=, c = f.c]<class V>(V, std::int64_t i) {
      const V r = chords.template reciprocal<V>(i), m = chords.template slope<V>(i);
      const V left = load<V>(d + i), right = load<V>(d + i + 1);
      const V square = uniform ? V{} + uniformSquare : r * r;
      storeCells(c + 4 * i, load<V>(chords.y + i), left, ((3 * m - 2 * left) - right) * r,
                 ((left + right) - 2 * m) * square);
    });
  });
}

// Either factor() succeeds and write() follows for batches of functions, or writeOnly() does a
// single one in one pass. The room belongs to the caller and must outlive the object.
template <class T, bool uniform>
class NaturalSplines {
 public:
  // The room has this many columns of nx numbers: below, diagonal, above, inverse_ and around_.
  static constexpr std::int64_t shared = 5;

  NaturalSplines(const DFTask& task, T* room)
      : task_(task),
        n_(task.nx),
        periodic_(task.bc_type == DFBoundaryPeriodic),
        matrix_{n_, room, room + n_, room + 2 * n_},
        inverse_(room + 3 * n_),
        around_(room + 4 * n_) {}

  // Works at the first call only.
  bool factor() {
    // After a failure factored_ stays false, so the next call fills and factors the matrix again.
    if (factored_) return true;
    fillMatrix();
    if (!matrix_.factor()) return false;
    if (periodic_) {
      // fillPeriodicRows has put u into around_. Solving in place, which needs the factored
      // matrix, makes it z.
      matrix_.solve(around_, 1, n_);
      aroundFactor_ = 1 / ((around_[n_ - 2] + 1) + around_[0]);
    }
    return factored_ = true;
  }

  // For function 0 alone. It neither sets factored_ nor calls closeAround, so the conditions must
  // not be periodic.
  bool writeOnly(T* d) {
    const Curve<T, uniform> f(task_, 0);
    // This comes before the right side, whose slopes need the reciprocals that fillInnerRows
    // stores.
    fillMatrix();
    fillRightSide(f, d);
    if (!matrix_.factorAndSolve(d)) return false;
    writeCells(f, inverse_, d);
    return true;
  }

  // Needs a successful factor(). d holds count right sides, n_ numbers apart, which the solutions
  // replace. No member changes, so threads may share one factored object if each brings its own d
  // and functions.
  void write(std::int64_t j, std::int64_t count, T* d) const {
    for (std::int64_t k = 0; k < count; ++k) fillRightSide(Curve<T, uniform>(task_, j + k), d + k * n_);
    matrix_.solve(d, count, n_);
    for (std::int64_t k = 0; k < count; ++k) {
      if (periodic_) closeAround(d + k * n_);
      writeCells(Curve<T, uniform>(task_, j + k), inverse_, d + k * n_);
    }
  }

 private:
  void fillMatrix() {
    const Curve<T, uniform> f(task_, 0);
    fillInnerRows(f);
    // The end rows come last, because on a uniform partition the inner fill has also covered the
    // first and last row.
    periodic_ ? fillPeriodicRows(f) : fillEndRows(f);
  }

  // below[k - 1], diagonal[k] and above[k] belong to row k. For x = 0, 1, 3 row 1 is below[0] = 2,
  // diagonal[1] = 2 (3 - 0) = 6, above[1] = 1.
  void fillInnerRows(const Curve<T, uniform>& f) {
    const auto [n, below, diagonal, above] = matrix_;
    if constexpr (uniform) {
      std::fill_n(below, n - 1, T(1)), std::fill_n(diagonal, n, T(4)), std::fill_n(above, n - 1, T(1));
    } else {
      // The loop starts at cell 1, so what cell 0 contributes to the inner rows is stored here.
      inverse_[0] = f.template reciprocal<T>(0), above[1] = f.template length<T>(0);
      abreast<T>(1, n - 1, [=, inverse = inverse_]<class V>(V, std::int64_t i) {
        const V h = f.template length<V>(i);
        // The last step writes above[n - 1], to the right of the matrix but still within a column
        // of n numbers.
        store(inverse + i, 1 / h), store(below + i - 1, h), store(above + i + 1, h);
        store(diagonal + i, (load<V>(f.x + i + 1) - load<V>(f.x + i - 1)) * 2);
      });
    }
  }

  void fillEndRows(const Curve<T, uniform>& f) {
    const auto fill = [&](End end, T& diagonal, T& beside) {
      switch (condition(f.bc_type, end)) {
        case Condition::notAKnot:
          // Equal c3 in the two outer cells, combined with the equation of the breakpoint between
          // them, leaves h_1 d_0 + (h_0 + h_1) d_1 at the left end. Divided by h this is 1 and 2.
          diagonal = uniform ? 1 : f.template length<T>(end.cell(1));
          beside = uniform ? 2 : f.lengthOfTwo(end);
          return;
        case Condition::slope:
          diagonal = 1, beside = 0;
          return;
        default:
          // A second derivative that is given or 0 makes 2 d_0 + d_1 known, and likewise at the
          // right end.
          diagonal = 2, beside = 1;
      }
    };
    fill({true, n_}, matrix_.diagonal[0], matrix_.above[0]);
    fill({false, n_}, matrix_.diagonal[n_ - 1], matrix_.below[n_ - 2]);
  }

  // u v' adds u to the columns 0 and n - 2, so the diagonal has to be smaller by the same amount.
  // On a uniform partition the full entry is 4: 3 stands here and 1 comes from around_. The inner
  // rows must be filled already, as row n - 2 keeps its below from them.
  void fillPeriodicRows(const Curve<T, uniform>& f) {
    const auto weight = [&](std::int64_t cell) { return uniform ? T(1) : f.template length<T>(cell); };
    const T first = weight(0), beforeLast = weight(n_ - 3), last = weight(n_ - 2);
    matrix_.diagonal[0] = first + 2 * last, matrix_.above[0] = last;
    matrix_.diagonal[n_ - 2] = 2 * last + beforeLast, matrix_.above[n_ - 2] = 0;
    // Row n - 1 is cut off from the others and just says d = 0; closeAround puts the repeated
    // derivative there.
    matrix_.below[n_ - 2] = 0, matrix_.diagonal[n_ - 1] = 1;
    std::fill_n(around_, n_, T(0));
    around_[0] = first, around_[n_ - 2] = beforeLast;
  }

  // For y = x^2 at 0, 1, 3 the slopes are 1 and 4, so b[1] = (1 * 4 + 2 * 1) * 3 = 18. The
  // derivatives 0, 2, 6 fit the row 2, 6, 1: 0 + 12 + 6 = 18.
  void fillRightSide(const Curve<T, uniform>& whole, T* b) const {
    inStretches(
        whole, 1, n_ - 1,
        [=, inverse = inverse_](const Curve<T, uniform>& f, std::int64_t begin, std::int64_t end) {
          const Chords<T, uniform> chords{f.y, inverse, f.r};
          abreast<T>(begin, end, [=, x = f.x]<class V>(V, std::int64_t k) {
            if constexpr (uniform) {
              store(b + k, (load<V>(chords.y + k + 1) - load<V>(chords.y + k - 1)) * (3 * chords.r));
            } else {
              const V here = load<V>(x + k), before = here - load<V>(x + k - 1),
                      after = load<V>(x + k + 1) - here;
              store(b + k,
                    (before * chords.template slope<V>(k) + after * chords.template slope<V>(k - 1)) * 3);
            }
          });
        });
    b[0] = endValue(whole, {true, n_});
    b[n_ - 1] = endValue(whole, {false, n_});
  }

  // The right side that belongs to the row which fillEndRows or fillPeriodicRows made for this
  // end; both must choose by the same condition.
  T endValue(const Curve<T, uniform>& f, End end) const {
    const auto slope = [&](std::int64_t i) {
      return (f.values[i + 1] - f.values[i]) * (uniform ? f.r : inverse_[i]);
    };
    const T h = f.template length<T>(end.cell(0)), m = slope(end.cell(0));
    switch (condition(f.bc_type, end)) {
      case Condition::notAKnot:
        return notAKnotSum(f, end, m, slope(end.cell(1)));
      case Condition::slope:
        return f.given(end);
      case Condition::curvature:
        // From c2 = (3 m - 2 d_0 - d_1) / h, which is half the second derivative at the left end.
        // At the right end the sign turns.
        return 3 * m + T(end.left ? -0.5 : 0.5) * f.given(end) * h;
      case Condition::periodic: {
        if (!end.left) return 0;
        // The breakpoint before the first is number n - 2, since the values at 0 and n - 1 are
        // equal.
        if (uniform) return (f.values[1] - f.values[f.nx - 2]) * (3 * f.r);
        const std::int64_t last = f.nx - 2;
        return (m * f.template length<T>(last) + slope(last) * h) * 3;
      }
      default:
        return 3 * m;
    }
  }

  void closeAround(T* d) const {
    // Found before the loop, which changes both d[0] and d[n_ - 2].
    const T share = (d[n_ - 2] + d[0]) * aroundFactor_;
    for (std::int64_t i = 0; i < n_ - 1; ++i) d[i] -= around_[i] * share;
    d[n_ - 1] = d[0];
  }

  const DFTask& task_;
  const std::int64_t n_;
  const bool periodic_;
  const Tridiagonal<T> matrix_;
  T* const inverse_;  // the reciprocals of the lengths
  T* const around_;   // z, with its factor 1 / (1 + v'z)
  T aroundFactor_;
  bool factored_ = false;
};

// For two or three breakpoints, where there is no system to solve; the arrays hold no more.
template <class T, bool uniform>
void writeClosed(const Curve<T, uniform>& f) {
  T inverse[2], m[2], d[3];
  for (std::int64_t i = 0; i < f.nx - 1; ++i) {
    inverse[i] = f.template reciprocal<T>(i);
    m[i] = (f.values[i + 1] - f.values[i]) * inverse[i];
  }
  f.nx == 2 ? twoPointDerivatives(f, m[0], d) : threePointDerivatives(f, m[0], m[1], d);
  writeCells(f, inverse, d);
}

// Threads take the functions one by one; one that does not close leaves the others their splines. Each thread
// factors a matrix of its own, which takes far less time than to fetch it from another core, unless the
// matrices would push the functions out of the caches.
template <class T, bool uniform>
std::int32_t writeOnThreads(const DFTask& task, const zyn_threading* services, std::int64_t threads) {
  using Splines = NaturalSplines<T, uniform>;
  constexpr std::int64_t mostBytes = 1 << 24;
  const std::int64_t nx = task.nx, size = Splines::shared * nx;
  // With doubles and 8 threads the limit is 2^24 / 8 / 8 = 262144 numbers, so up to 52428
  // breakpoints each thread has its own matrix.
  const std::int64_t matrices = size <= mostBytes / std::int64_t{sizeof(T)} / threads ? threads : 1;
  // A gap keeps the threads out of each other's cache lines.
  const std::int64_t column = nx + 32, step = column + (matrices == 1 ? 0 : size);
  // Thread k finds its matrix at k * step and its right side size numbers later. For nx = 1000
  // thread 1 has them at 6032 and 11032. With a single matrix the right sides follow it one after
  // the other.
  const Buffer<T> room(size + threads * step);
  const Buffer<Splines> splines(matrices);
  if (!room || !splines) return DFStatusNoMemory;
  for (std::int64_t k = 0; k < matrices; ++k) new (&splines[k]) Splines(task, room.data() + k * step);
  // A shared matrix is factored before the threads start. Their own calls of factor() then only
  // read factored_.
  if (matrices == 1 && !splines[0].factor()) return DFStatusSolverFailed;
  // Tasks store nothing but failures, so a later success cannot hide one. If both kinds occur, the
  // last store wins.
  std::atomic<std::int32_t> status = DFStatusOk;
  runTasks(services, functionCount(task), threads, [&](std::int64_t j, std::int64_t thread) {
    Splines& own = splines[std::min(thread, matrices - 1)];
    if (!own.factor())
      status = DFStatusSolverFailed;
    else if (task.bc_type == DFBoundaryPeriodic && !isPeriodic<T>(task, j))
      status = DFStatusNotPeriodic;
    else
      own.write(j, 1, room.data() + size + thread * step);
  });
  return status;
}

template <class T, bool uniform>
std::int32_t write(const DFTask& task, const zyn_threading* services) {
  const std::int64_t nx = task.nx, ny = functionCount(task);
  // The equations below take at least four breakpoints: with three, the first cell would also be
  // the one before the last.
  if (nx <= 3) {
    for (std::int64_t j = 0; j < ny; ++j) writeClosed(Curve<T, uniform>(task, j));
    return DFStatusOk;
  }
  const std::int64_t threads = std::min(threadCount(services), ny);
  // With 400 breakpoints, 4 threads are not used but 8 are. A single function never goes to
  // threads, because threads is at most ny.
  return threads > 1 && nx >= 300 && (nx >= 600 || threads >= 8)
             ? writeOnThreads<T, uniform>(task, services, threads)
             : writeAll<NaturalSplines<T, uniform>, T>(task);
}

template <class T>
std::int32_t construct(const DFTask* task, std::int64_t method, const zyn_threading* services) {
  if (method != 0) return DFStatusBadMethod;
  if (!task) return DFStatusNoTask;
  // Without a second cell there is no knot to drop, and twoPointDerivatives would take this
  // condition for a periodic one.
  if (task->nx < 2 || (task->nx == 2 && task->bc_type == DFBoundaryNotAKnot)) return DFStatusBadNx;
  if (!isStorageHint(task->y_hint)) return DFStatusBadValuesHint;
  if (const std::int32_t status = checkBoundary(*task)) return status;
  // Four coefficients for each of the nx - 1 cells.
  if (const std::int32_t status = checkStorage<T>(*task, 4, task->nx - 1)) return status;
  return isUniform(*task) ? write<T, true>(*task, services) : write<T, false>(*task, services);
}

}  // namespace
}  // namespace fit

using namespace fit;

std::int32_t zyn_df_kernel_dDFNaturalCubicSpline1D(DFTask* task, std::int64_t, std::int64_t method,
                                                   const zyn_threading* threading) {
  return construct<double>(task, method, threading);
}
std::int32_t zyn_df_kernel_sDFNaturalCubicSpline1D(DFTask* task, std::int64_t, std::int64_t method,
                                                   const zyn_threading* threading) {
  return construct<float>(task, method, threading);
}
