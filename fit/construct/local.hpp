// Cubic splines through slopes: a derivative at each breakpoint, which depends on a few neighbours only, and
// in each cell the cubic that has the values and the derivatives at its ends.
//
// A Kind tells what the derivatives are:
//
//   minimum                     the fewest breakpoints
//   halo                        the cells at each end whose derivatives look beyond the partition
//   chunk<T>                    see below
//   order<T>                    how whole chunks add up
//   checkConditions             of the boundary and inside
//   derivative(f, i, slopes)    between the ends
//   seam(f, end, m, m1)         at both ends of a periodic function
//
// Long work is cut into tasks of 2048 cells of 4 functions. In these, whole chunks of cells add up c2 and c3
// in another order than cells done alone. Which cells these are depends on the numbers of breakpoints and
// functions only, so the last bits of a spline are the same whatever threads there are.
#pragma once
#include "common/threading.hpp"
#include "fit/construct/ends.hpp"
#include "fit/construct/entry.hpp"

namespace fit {

enum class Order { alone, chunk };

inline constexpr std::int64_t parallelValues = 512, groupSize = 4;
inline constexpr std::int64_t blockCells = 2048;  // a multiple of every chunk

template <class Kind, Order order, class T, bool uniform>
void writeStretch(const Curve<T, uniform>& f, std::int64_t begin, std::int64_t end) {
  const std::int64_t n = f.nx, first = std::max<std::int64_t>(0, begin - Kind::halo),
                     last = std::min(n - 1, end + Kind::halo);
  T room[3][stretchCells + 8];
  const Window<T> r = {room[0], begin - 2}, m = {room[1], begin - 2}, d = {room[2], begin};

  abreast<T>(first, last, [=]<class V>(V, std::int64_t i) {
    const V inverse = f.template reciprocal<V>(i);
    store(r + i, inverse);
    store(m + i, (load<V>(f.y + i + 1) - load<V>(f.y + i)) * inverse);
  });
  // Where the derivatives beside the ends look for a cell farther out, the slopes are mirrored.
  if (begin <= 1) m[-1] = m[1];
  if (last == n - 1) m[n - 1] = m[n - 3];

  abreast<T>(std::max<std::int64_t>(begin, 1), std::min(end + 1, n - 1),
             [=]<class V>(V, std::int64_t i) { store(d + i, Kind::template derivative<order, V>(f, i, m)); });
  if (begin == 0) d[0] = endSlope<Kind>(f, End{true, n}, m, d[1]);
  if (end == n - 1) d[n - 1] = endSlope<Kind>(f, End{false, n}, m, d[n - 2]);

  abreast<T>(begin, end, [=]<class V>(V, std::int64_t i) {
    const V s = load<V>(m + i), inverse = load<V>(r + i), left = load<V>(d + i), right = load<V>(d + i + 1);
    V c2, c3;
    if constexpr (order == Order::alone) {
      c2 = ((3 * s - 2 * left) - right) * inverse;
      c3 = (((left + right) - 2 * s) * inverse) * inverse;
    } else {
      c2 = ((3 * s - right) - 2 * left) * inverse;
      c3 = (((right - 2 * s) + left) * inverse) * inverse;
    }
    storeCells(f.c + 4 * i, load<V>(f.y + i), left, c2, c3);
  });
}

template <class Kind, Order order, class T, bool uniform>
void write(const Curve<T, uniform>& f, std::int64_t begin, std::int64_t end) {
  inStretches(f, begin, end, [](const auto&... stretch) { writeStretch<Kind, order>(stretch...); });
}

template <class Kind, class T, bool uniform>
void writeBlock(const Curve<T, uniform>& f, std::int64_t block) {
  const std::int64_t inner = f.nx - 1 - Kind::halo, begin = block * blockCells + Kind::halo;
  const std::int64_t end = std::min(begin + blockCells, inner);
  const std::int64_t chunks = begin + (end - begin) / Kind::template chunk<T> * Kind::template chunk<T>;
  if (block == 0) write<Kind, Order::alone>(f, 0, begin);
  write<Kind, Kind::template order<T>>(f, begin, chunks);
  write<Kind, Order::alone>(f, chunks, end == inner ? f.nx - 1 : end);
}

template <class Kind, class T, bool uniform>
void writeSplines(const DFTask& task, const zyn_threading* services) {
  const std::int64_t nx = task.nx, ny = functionCount(task);
  if (nx * ny < parallelValues) {
    for (std::int64_t j = 0; j < ny; ++j) write<Kind, Order::alone>(Curve<T, uniform>(task, j), 0, nx - 1);
    return;
  }
  const std::int64_t blocks = std::max<std::int64_t>(1, ceiling(nx - 1 - 2 * Kind::halo, blockCells));
  const std::int64_t tasks = blocks * ceiling(ny, groupSize);
  runTasks(services, tasks, std::min(threadCount(services), tasks), [&](std::int64_t t, std::int64_t) {
    const std::int64_t first = t / blocks * groupSize;
    for (std::int64_t j = first; j < std::min(first + groupSize, ny); ++j)
      writeBlock<Kind>(Curve<T, uniform>(task, j), t % blocks);
  });
}

template <class Kind, class T>
std::int32_t construct(const DFTask* task, const zyn_threading* services) {
  if (!task) return DFStatusNoTask;
  if (task->nx < Kind::minimum) return DFStatusBadNx;
  if (!isStorageHint(task->y_hint)) return DFStatusBadValuesHint;
  if (const std::int32_t status = Kind::checkConditions(*task)) return status;
  if (const std::int32_t status = checkStorage<T>(*task, 4 * (task->nx - 1))) return status;
  if (task->bc_type == DFBoundaryPeriodic && !isPeriodic<T>(*task)) return DFStatusNotPeriodic;
  isUniform(*task) ? writeSplines<Kind, T, true>(*task, services)
                   : writeSplines<Kind, T, false>(*task, services);
  return DFStatusOk;
}

}  // namespace fit
