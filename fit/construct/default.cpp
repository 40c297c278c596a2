// Default cubic splines: the caller gives the second derivatives M at the inner breakpoints, one list for all
// functions. With the length h, r = 1/h and the slope m of a cell whose ends have M and M',
//
//   c0 = y,  c1 = m - (M'/6 + M/3) h,  c2 = M/2,  c3 = (M' - M)/6 r.
//
// The boundary conditions stand in for the M that the first and the last cell lack.
#include "fit/construct/curve.hpp"
#include "fit/construct/entry.hpp"

namespace fit {
namespace {

template <class T>
constexpr T third = T(1) / 3;
template <class T>
constexpr T sixth = T(1) / 6;

template <class T, bool uniform>
void writeInnerCells(const Curve<T, uniform>& f, std::int64_t begin, std::int64_t end) {
  abreast<T>(begin, end, [=]<class V>(V, std::int64_t i) {
    const V h = f.template length<V>(i), r = f.template reciprocal<V>(i), y = load<V>(f.y + i);
    const V left = load<V>(f.ic + i - 1), right = load<V>(f.ic + i);
    const V c1 = (load<V>(f.y + i + 1) - y) * r - (right * sixth<T> + left * third<T>)*h;
    const V c3 = uniform ? (right - left) * (sixth<T> * r) : (right - left) * sixth<T> * r;
    storeCells(f.c + 4 * i, y, c1, T(0.5) * left, c3);
  });
}

// c1 of an end cell of a periodic function, rounded once from double: m - h/6 (M' + 2M), M being the
// second derivative at the left end.
template <class T>
T periodicSlope(T m, T h, double left, double right) {
  return static_cast<T>(m - double(h * sixth<T>) * (2 * left + right));
}

template <class T, bool uniform>
void writeFirstCell(const Curve<T, uniform>& f) {
  const End end{true, f.nx};
  const T h = f.template length<T>(0), r = f.template reciprocal<T>(0), m = (f.values[1] - f.values[0]) * r;
  const T right = f.ic[0], c2Right = T(0.5) * right;
  T c1, c2, c3;
  const auto throughRightValue = [&] { return m - (c3 * h + c2) * h; };
  switch (condition(f.bc_type, end)) {
    case Condition::notAKnot:
      c3 = f.nx > 3 ? f.c[4 + 3] : 0;
      c2 = c2Right - c3 * (3 * h);
      c1 = throughRightValue();
      break;
    case Condition::free:
      c3 = right * sixth<T> * r;
      c2 = 0;
      c1 = m - h * h * c3;
      break;
    case Condition::slope:
      c1 = f.given(end);
      c3 = (c1 - m) * T(0.5) * r * r + T(0.25) * right * r;
      c2 = c2Right - c3 * (3 * h);
      break;
    case Condition::curvature:
      c2 = T(0.5) * f.given(end);
      c3 = (c2Right - c2) * (r * third<T>);
      c1 = throughRightValue();
      break;
    default:  // periodic: one curvature for both ends
      c2 = T(0.5) * f.bc[0];
      c3 = (right - f.bc[0]) * (sixth<T> * r);
      c1 = periodicSlope(m, h, f.bc[0], right);
  }
  storeCells(f.c, f.values[0], c1, c2, c3);
}

template <class T, bool uniform>
void writeLastCell(const Curve<T, uniform>& f) {
  const End end{false, f.nx};
  const std::int64_t last = end.cell(0);
  const T h = f.template length<T>(last), r = f.template reciprocal<T>(last);
  const T m = (f.values[last + 1] - f.values[last]) * r, left = f.ic[last - 1], c2 = T(0.5) * left;
  const auto c3To = [&](T right) { return (right - left) * (r * sixth<T>); };
  T c3;
  switch (condition(f.bc_type, end)) {
    case Condition::notAKnot:
      c3 = f.c[4 * last - 1];
      break;
    case Condition::free:
      c3 = c3To(0);
      break;
    case Condition::slope:
      c3 = ((f.given(end) - m) * r - c2) * (T(0.5) * r);
      break;
    case Condition::curvature:
      c3 = c3To(f.given(end));
      break;
    default:
      c3 = c3To(f.bc[0]);
      storeCells(f.c + 4 * last, f.values[last], periodicSlope(m, h, left, f.bc[0]), c2, c3);
      return;
  }
  storeCells(f.c + 4 * last, f.values[last], m - (c3 * h + c2) * h, c2, c3);
}

// Function after function. Callers rely on it that those before one that is not periodic are complete, and
// that this one has all but its end cells.
template <class T, bool uniform>
std::int32_t write(const DFTask& task) {
  for (std::int64_t j = 0; j < functionCount(task); ++j) {
    const Curve<T, uniform> f(task, j);
    const std::int64_t last = f.nx - 2;
    inStretches(f, 1, last, writeInnerCells<T, uniform>);
    f.c[0] = f.values[0];
    f.c[4 * last] = f.values[last], f.c[4 * last + 2] = T(0.5) * f.ic[last - 1];
    if (f.bc_type == DFBoundaryPeriodic && !isPeriodic<T>(task, j)) return DFStatusNotPeriodic;
    writeFirstCell(f);
    writeLastCell(f);
  }
  return DFStatusOk;
}

template <class T>
std::int32_t construct(const DFTask* task) {
  if (!task) return DFStatusNoTask;
  if (task->nx < 3) return DFStatusBadNx;
  if (!isStorageHint(task->y_hint)) return DFStatusBadValuesHint;
  if (const std::int32_t status = checkBoundary(*task)) return status;
  if (task->bc_type == DFBoundaryPeriodic && !task->bc) return DFStatusNoBoundaryCond;
  if (const std::int32_t status = checkStorage<T>(*task, 4, task->nx - 1)) return status;
  if (!task->ic) return DFStatusNoInternalCond;
  return isUniform(*task) ? write<T, true>(*task) : write<T, false>(*task);
}

}  // namespace
}  // namespace fit

using namespace fit;

std::int32_t zyn_df_kernel_dDFDefaultCubicSpline1D(DFTask* task, std::int64_t, std::int64_t,
                                                   const zyn_threading*) {
  return construct<double>(task);
}
std::int32_t zyn_df_kernel_sDFDefaultCubicSpline1D(DFTask* task, std::int64_t, std::int64_t,
                                                   const zyn_threading*) {
  return construct<float>(task);
}
