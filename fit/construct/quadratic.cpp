// Quadratic splines whose pieces change at the breakpoints. Through both values of a cell y, y', its length h
// and the value v in its middle, with l = h/2:
//
//   c2 = ((y + y') - 2v) / (2 l l),  c1 = ((v - y) - l l c2) / l.
//
// The caller gives v of the first cell, for all functions. Equal slopes where two cells meet give the others:
//
//   v' = h'/4 ((y + 3y') / h + (3y' + y'') / h') - h'/h v.
#include "fit/construct/curve.hpp"
#include "fit/construct/entry.hpp"
#include "fit/construct/quadratic_knots.hpp"

namespace fit {
namespace {

// Cells of a uniform partition need no division when these are known.
template <class T>
struct Factors {
  T curve, slope;
  Factors(T l) : curve(T(0.5) / (l * l)), slope(1 / l) {}
};

// A cell, or as many as V holds, of half the length l, from the values at its ends and v in the middle.
template <bool uniform, class T, class V>
void writeCell(auto c, V y, V y1, V v, V l, Factors<T> factors) {
  const V bend = (y + y1) - 2 * v, c2 = uniform ? bend * factors.curve : T(0.5) * bend / (l * l);
  const V rise = (v - y) - l * l * c2;
  storeCells(c, y, uniform ? rise * factors.slope : rise / l, c2);
}

template <class T, bool uniform>
void write(const Curve<T, uniform>& whole) {
  T middle = whole.bc[0];  // of the next cell
  inStretches(whole, 0, whole.nx - 1, [&](const Curve<T, uniform>& f, std::int64_t begin, std::int64_t end) {
    T rooms[3][stretchCells + 1];
    const Window<T> v{rooms[0], begin}, sum{rooms[1], begin}, ratio{rooms[2], begin};
    const std::int64_t inner = std::min(end, f.nx - 2);  // cells with a next one
    abreast<T>(begin, inner, [=]<class V>(V, std::int64_t i) {
      const V y = load<V>(f.y + i), y1 = load<V>(f.y + i + 1), y2 = load<V>(f.y + i + 2);
      if constexpr (uniform) {
        store(sum + i, T(1.5) * y1 + T(0.25) * (y + y2));
      } else {
        const V h = f.template length<V>(i), h1 = f.template length<V>(i + 1);
        store(sum + i, T(0.25) * h1 * ((y + 3 * y1) / h + (3 * y1 + y2) / h1));
        store(ratio + i, h1 / h);
      }
    });
    for (std::int64_t i = begin; i < end; ++i) {
      v[i] = middle;
      if (i < inner) middle = uniform ? sum[i] - middle : sum[i] - ratio[i] * middle;
    }
    const Factors<T> factors(uniform ? T(0.5) * f.h : 1);
    abreast<T>(begin, end, [=]<class V>(V, std::int64_t i) {
      const V y = load<V>(f.y + i), y1 = load<V>(f.y + i + 1), m = load<V>(v + i);
      writeCell<uniform>(f.c + 3 * i, y, y1, m, T(0.5) * f.template length<V>(i), factors);
    });
  });
}

// Short functions side by side, cell by cell.
template <class T, bool uniform>
void writeInLanes(const Curve<T, uniform>& f) {
  using N = Number<T>;
  const Factors<N> factors(uniform ? N(0.5) * f.h : 1);
  T middle = load<T>(f.bc);
  for (std::int64_t i = 0; i < f.nx - 1; ++i) {
    const T y = f.y[i], y1 = f.y[i + 1], h = f.template length<T>(i);
    writeCell<uniform>(f.c + 3 * i, y, y1, middle, N(0.5) * h, factors);
    if (i == f.nx - 2) break;
    const T y2 = f.y[i + 2];
    if constexpr (uniform) {
      middle = (N(1.5) * y1 + N(0.25) * (y + y2)) - middle;
    } else {
      const T h1 = f.template length<T>(i + 1);
      middle = N(0.25) * h1 * ((y + 3 * y1) / h + (3 * y1 + y2) / h1) - h1 / h * middle;
    }
  }
}

// Returns the first function left.
template <class T, bool uniform>
[[gnu::noinline]] std::int64_t writeAbreast(const DFTask& task) {
  return inLanes<T, uniform>(task, nullptr, 0, task.ny, writeInLanes<Vector<T>, uniform>);
}

template <class T>
std::int32_t constructAtBreakpoints(const DFTask& task) {
  if (task.bc_type != DFBoundaryMidValue) return DFStatusBadBoundaryCondType;
  if (!task.bc) return DFStatusNoBoundaryCond;
  if (const std::int32_t status = checkStorage<T>(task, 3, task.nx - 1)) return status;
  std::int64_t j = 0;
  if (areAbreast<T>(task, task.ny))
    j = isUniform(task) ? writeAbreast<T, true>(task) : writeAbreast<T, false>(task);
  for (; j < functionCount(task); ++j)
    isUniform(task) ? write(Curve<T, true>(task, j)) : write(Curve<T, false>(task, j));
  return DFStatusOk;
}

template <class T>
std::int32_t constructAtKnots(const DFTask& task) {
  if (!(task.ic_type & DFInternalKnots)) return DFStatusBadInternalCondType;
  if (task.bc_type == DFBoundaryNotAKnot || task.bc_type == DFBoundaryFreeEnd ||
      task.bc_type == DFBoundaryPeriodic)
    return DFStatusBadBoundaryCondType;
  if (const std::int32_t status = checkBoundary(task)) return status;
  if (task.nx < 3) return DFStatusBadNx;
  if (const std::int32_t status = checkStorage<T>(task, 3, task.nx)) return status;
  return isUniform(task) ? writeKnotSplines<T, true>(task) : writeKnotSplines<T, false>(task);
}

template <class T>
std::int32_t construct(const DFTask* task) {
  if (!task) return DFStatusNoTask;
  if (!isStorageHint(task->y_hint)) return DFStatusBadValuesHint;
  if (task->type == DFSplineDefault) return constructAtBreakpoints<T>(*task);
  return task->type == DFSplineWithKnots ? constructAtKnots<T>(*task) : DFStatusBadMethod;
}

}  // namespace
}  // namespace fit

using namespace fit;

std::int32_t zyn_df_kernel_dDFQuadraticSpline1D(DFTask* task, std::int64_t, std::int64_t,
                                                const zyn_threading*) {
  return construct<double>(task);
}
std::int32_t zyn_df_kernel_sDFQuadraticSpline1D(DFTask* task, std::int64_t, std::int64_t,
                                                const zyn_threading*) {
  return construct<float>(task);
}
