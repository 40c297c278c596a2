// Cubic splines through slopes: a derivative at each breakpoint, which depends on a few neighbours only, and
// in each cell the cubic that has the values and the derivatives at its ends.
//
// A Kind tells what the derivatives are:
//
//   minimum                     the fewest breakpoints
//   halo                        the cells at each end whose derivatives look beyond the partition
//   few                         up to how many breakpoints single numbers are faster
//   chunk<T>                    see below
//   order<T>                    how whole chunks add up
//   sameInChunks                whether derivatives are the same there
//   checkConditions             of the boundary and inside
//   derivative(f, i, slopes)    between the ends
//   seam(f, end, m, m1)         at both ends of a periodic function
//
// The terms of c2 and c3 are added in two orders, and neither may be tidied away: callers see them in the
// last bits and compare these with what they have stored. Long work is cut into blocks of 2048 cells. In
// these, whole chunks of cells have one order, and the cells left over at both sides, as all of short work,
// the other. Which cells these are depends on the numbers of breakpoints and functions only, so a spline is
// the same whatever threads there are.
#pragma once
#include "common/threading.hpp"
#include "fit/construct/ends.hpp"
#include "fit/construct/entry.hpp"

namespace fit {

enum class Order { alone, chunk };

inline constexpr std::int64_t parallelValues = 512, groupSize = 4;
inline constexpr std::int64_t blockCells = 2048;  // a multiple of every chunk

struct Chunks {  // the cells from begin to end
  std::int64_t begin, end;
};

// The cubic of a cell from the value y, with the slope s, the reciprocal r of the length and the derivatives
// at both ends.
template <Order order, class V>
void writeCell(auto c, V y, V s, V r, V left, V right) {
  V c2, c3;
  if constexpr (order == Order::alone) {
    c2 = ((3 * s - 2 * left) - right) * r;
    c3 = (((left + right) - 2 * s) * r) * r;
  } else {
    c2 = ((3 * s - right) - 2 * left) * r;
    c3 = (((right - 2 * s) + left) * r) * r;
  }
  storeCells(c, y, left, c2, c3);
}

// A stretch of cells, step by step. The functions of a group share the reciprocals of the lengths, which the
// first one finds.
template <class Kind, class T, bool uniform>
void writeStretch(const Curve<T, uniform>& f, std::int64_t begin, std::int64_t end, Chunks chunks,
                  bool isFirst, Window<T> inverse) {
  const std::int64_t n = f.nx, from = std::max<std::int64_t>(0, begin - Kind::halo),
                     to = std::min(n - 1, end + Kind::halo);
  T room[stretchCells + 8];
  const Window<T> m = {room, begin - 2};
  const auto findSlopes = [=](auto reciprocal) {
    abreast<T>(from, to, [=]<class V>(V, std::int64_t i) {
      store(m + i, (load<V>(f.y + i + 1) - load<V>(f.y + i)) * reciprocal(V{}, i));
    });
  };
  if (isFirst)
    findSlopes([=]<class V>(V, std::int64_t i) {
      const V r = f.template reciprocal<V>(i);
      store(inverse + i, r);
      return r;
    });
  else
    findSlopes([=]<class V>(V, std::int64_t i) { return load<V>(inverse + i); });
  // Where the derivatives beside the ends look for a cell farther out, the slopes are mirrored.
  if (begin == 0) m[-1] = m[1];
  if (to == n - 1) m[n - 1] = m[n - 3];

  constexpr Order inChunks = Kind::template order<T>;
  const std::int64_t first = std::max<std::int64_t>(begin, 1), last = std::min(end + 1, n - 1);
  const Chunks whole = {std::clamp(chunks.begin, begin, end), std::clamp(chunks.end, begin, end)};
  T ofCells[stretchCells + 1], ofChunks[stretchCells + 1];
  const Window<T> d = {ofCells, begin}, inner = {Kind::sameInChunks ? ofCells : ofChunks, begin};
  const auto derive = [=]<Order order>(Window<T> d, std::int64_t begin, std::int64_t end) {
    abreast<T>(begin, end, [=]<class V>(V, std::int64_t i) {
      store(d + i, Kind::template derivative<order, V>(f, i, m));
    });
  };
  if (Kind::sameInChunks || whole.begin == whole.end) {
    derive.template operator()<Order::alone>(d, first, last);
  } else {
    derive.template operator()<inChunks>(inner, whole.begin, whole.end + 1);
    if (begin < whole.begin) derive.template operator()<Order::alone>(d, first, whole.begin + 1);
    if (whole.end < end) derive.template operator()<Order::alone>(d, whole.end, last);
  }
  if (begin == 0) d[0] = endSlope<Kind>(f, End{true, n}, m, d[1]);
  if (end == n - 1) d[n - 1] = endSlope<Kind>(f, End{false, n}, m, d[n - 2]);

  const auto write = [=]<Order order>(Window<T> d, std::int64_t begin, std::int64_t end) {
    abreast<T>(begin, end, [=]<class V>(V, std::int64_t i) {
      const V s = load<V>(m + i), r = load<V>(inverse + i), left = load<V>(d + i), right = load<V>(d + i + 1);
      writeCell<order>(f.c + 4 * i, load<V>(f.y + i), s, r, left, right);
    });
  };
  write.template operator()<Order::alone>(d, begin, whole.begin);
  write.template operator()<inChunks>(inner, whole.begin, whole.end);
  write.template operator()<Order::alone>(d, whole.end, end);
}

// A function of few breakpoints, or several side by side, breakpoint by breakpoint: a vector of neighbours
// would wait until what was just stored in parts can be loaded as a whole. It is not inlined, since it would
// then wait for the preparations of long work.
template <class Kind, bool hasChunks, class T, bool uniform>
[[gnu::noinline]] void writeFew(const Curve<T, uniform>& f, Chunks chunks) {
  constexpr Order inChunks = Kind::template order<Number<T>>;
  constexpr std::int64_t most = lanes<T> == 1 ? Kind::few : fewAbreast<Number<T>>;
  constexpr bool same = Kind::sameInChunks || !hasChunks;
  const std::int64_t n = f.nx;
  if (n < Kind::minimum) __builtin_unreachable();  // else g++ takes some numbers below for unset
  T inverse[most], slopes[most + 2], d[most], ofChunks[most];
  const Window<T> m = {slopes, -1};
  for (std::int64_t i = 0; i < n - 1; ++i) {
    inverse[i] = f.template reciprocal<T>(i);
    m[i] = (f.y[i + 1] - f.y[i]) * inverse[i];
  }
  m[-1] = m[1], m[n - 1] = m[n - 3];

  const auto derive = [&]<Order order>(T* d, std::int64_t begin, std::int64_t end) {
    for (std::int64_t i = begin; i < end; ++i) d[i] = Kind::template derivative<order, T>(f, i, m);
  };
  if constexpr (same) {
    derive.template operator()<Order::alone>(d, 1, n - 1);
  } else {
    derive.template operator()<Order::alone>(d, 1, chunks.begin + 1);
    derive.template operator()<inChunks>(ofChunks, chunks.begin, chunks.end + 1);
    derive.template operator()<Order::alone>(d, chunks.end, n - 1);
  }
  d[0] = endSlope<Kind>(f, End{true, n}, m, d[1]);
  d[n - 1] = endSlope<Kind>(f, End{false, n}, m, d[n - 2]);

  const auto write = [&]<Order order>(const T* d, std::int64_t begin, std::int64_t end) {
    for (std::int64_t i = begin; i < end; ++i)
      writeCell<order>(f.c + 4 * i, f.y[i], m[i], inverse[i], d[i], d[i + 1]);
  };
  if constexpr (!hasChunks) return write.template operator()<Order::alone>(d, 0, n - 1);
  write.template operator()<Order::alone>(d, 0, chunks.begin);
  write.template operator()<inChunks>(same ? d : ofChunks, chunks.begin, chunks.end);
  write.template operator()<Order::alone>(d, chunks.end, n - 1);
}

// Short functions side by side. Returns the first one left.
template <class Kind, class T, bool uniform>
[[gnu::noinline]] std::int64_t writeAbreast(const DFTask& task, std::int64_t j, std::int64_t last,
                                            Chunks chunks) {
  T inverse[fewAbreast<T>];
  const Curve<T, uniform> any(task);
  for (std::int64_t i = 0; i < any.nx - 1; ++i) inverse[i] = any.template reciprocal<T>(i);
  return inLanes<T, uniform>(task, inverse, j, last, [&](const Curve<Vector<T>, uniform>& f) {
    chunks.begin < chunks.end ? writeFew<Kind, true>(f, chunks) : writeFew<Kind, false>(f, chunks);
  });
}

// The cells from begin to end of the functions j to last - 1.
template <class Kind, class T, bool uniform>
void write(const DFTask& task, std::int64_t j, std::int64_t last, std::int64_t begin, std::int64_t end,
           Chunks chunks) {
  if (areAbreast<T>(task, last - j)) {
    j = writeAbreast<Kind, T, uniform>(task, j, last, chunks);
    if (j >= last) return;
  }
  if (task.nx <= Kind::few && task.y_hint != DFStorageColumns) {
    const bool hasChunks = chunks.begin < chunks.end;
    for (; j < last; ++j) {
      const Curve<T, uniform> f(task, j);
      hasChunks ? writeFew<Kind, true>(f, chunks) : writeFew<Kind, false>(f, chunks);
    }
    return;
  }
  // Memory takes a function sooner than parts of several in turn. Values by columns, though, stand beside
  // those of the other functions, which take theirs while they are near. And reciprocals that no other
  // function needs are best overwritten soon.
  const bool inTurn = task.y_hint == DFStorageColumns || last - j == 1;
  const std::int64_t length = inTurn ? stretchCells : end - begin;
  for (; begin < end; begin += length) {
    T room[blockCells + 16];
    const Window<T> inverse = {room, begin - 2};
    for (std::int64_t k = j; k < last; ++k)
      inStretches(Curve<T, uniform>(task, k), begin, std::min(begin + length, end),
                  [&](const Curve<T, uniform>& f, std::int64_t begin, std::int64_t end) {
                    writeStretch<Kind>(f, begin, end, chunks, k == j, inverse);
                  });
  }
}

template <class Kind, class T, bool uniform>
void writeSplines(const DFTask& task, const zyn_threading* services) {
  const std::int64_t cells = task.nx - 1, ny = functionCount(task);
  if (task.nx * ny < parallelValues) return write<Kind, T, uniform>(task, 0, ny, 0, cells, {});
  const std::int64_t blocks = std::max<std::int64_t>(1, ceiling(cells - 2 * Kind::halo, blockCells));
  // Without threads all functions of one block share the reciprocals that the first one finds.
  const std::int64_t group = services || blocks > 1 ? groupSize : ny;
  const std::int64_t tasks = blocks * ceiling(ny, group);
  runTasks(services, tasks, std::min(threadCount(services), tasks), [&](std::int64_t t, std::int64_t) {
    const std::int64_t first = t / blocks * group, block = t % blocks;
    const std::int64_t inner = cells - Kind::halo, begin = block * blockCells + Kind::halo,
                       end = std::min(begin + blockCells, inner);
    write<Kind, T, uniform>(
        task, first, std::min(first + group, ny), block == 0 ? 0 : begin, end == inner ? cells : end,
        {begin, begin + (end - begin) / Kind::template chunk<T> * Kind::template chunk<T>});
  });
}

template <class Kind, class T>
std::int32_t construct(const DFTask* task, const zyn_threading* services) {
  if (!task) return DFStatusNoTask;
  if (task->nx < Kind::minimum) return DFStatusBadNx;
  if (!isStorageHint(task->y_hint)) return DFStatusBadValuesHint;
  if (const std::int32_t status = Kind::checkConditions(*task)) return status;
  if (const std::int32_t status = checkStorage<T>(*task, 4, task->nx - 1)) return status;
  if (task->bc_type == DFBoundaryPeriodic && !isPeriodic<T>(*task)) return DFStatusNotPeriodic;
  isUniform(*task) ? writeSplines<Kind, T, true>(*task, services)
                   : writeSplines<Kind, T, false>(*task, services);
  return DFStatusOk;
}

}  // namespace fit
