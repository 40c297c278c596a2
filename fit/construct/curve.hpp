// One function on its partition, as the constructions see it. V is a number or a vector of neighbouring ones.
// Where T itself is a vector, it holds a number of each of several functions side by side.
#pragma once
#include "fit/common/series.hpp"
#include "fit/construct/cells.hpp"

namespace fit {

// Part of an array: data[0] stands for element `first` of the whole.
template <class T>
struct Window {
  T* data;
  std::int64_t first;
  T* operator+(std::int64_t i) const { return data + (i - first); }
  T& operator[](std::int64_t i) const { return data[i - first]; }
};

// One end of the partition. Cells and breakpoints are counted from it: 0 is the last one.
struct End {
  bool left;
  std::int64_t nx;
  std::int64_t cell(std::int64_t k) const { return left ? k : nx - 2 - k; }
  End other() const { return {!left, nx}; }
};

// What the boundary conditions say about it. A slope or a curvature is given with them.
enum class Condition { none, notAKnot, free, slope, curvature, periodic };
inline Condition condition(std::int64_t bc_type, End end) {
  if (bc_type == 0) return Condition::none;
  if (bc_type == DFBoundaryNotAKnot) return Condition::notAKnot;
  if (bc_type == DFBoundaryFreeEnd) return Condition::free;
  if (bc_type == DFBoundaryPeriodic) return Condition::periodic;
  return bc_type & (end.left ? DFBoundaryFirstLeft : DFBoundaryFirstRight) ? Condition::slope
                                                                           : Condition::curvature;
}

// The length of cell i, or of as many from there on as V holds; h is the step of a uniform partition.
template <class V, bool uniform>
V cellLength(auto x, auto h, std::int64_t i) {
  if constexpr (uniform)
    return V{} + h;
  else
    return load<V>(x + i + 1) - load<V>(x + i);
}

template <class T, bool uniform>
struct Curve {
  static constexpr bool alone = lanes<T> == 1;
  using N = Number<T>;
  using Given = std::conditional_t<alone, const N*, Shared<N>>;

  std::int64_t nx;
  Given x, ic, bc;
  std::int64_t bc_type;
  N h, r;                                      // the step of a uniform partition, and its reciprocal
  Given inverse;                               // of the listed lengths, which functions side by side share
  std::conditional_t<alone, N*, Places<N>> c;  // the coefficients
  Series<T> values;
  Window<const T> y;  // the same side by side, as far as the cells at hand need them

  explicit Curve(const DFTask& task)
      : nx(task.nx),
        x{static_cast<const N*>(task.x)},
        ic{static_cast<const N*>(task.ic)},
        bc{static_cast<const N*>(task.bc)},
        bc_type(task.bc_type),
        h(uniform ? (x[1] - x[0]) / N(nx - 1) : 0),
        r(uniform ? 1 / h : 0) {}
  Curve(const DFTask& task, std::int64_t j) : Curve(task) {
    c = static_cast<T*>(task.coeffs[j]);
    values = series<T>(task, j);
    y = {values.values, 0};
  }

  template <class V>
  V length(std::int64_t i) const {
    return cellLength<V, uniform>(x, h, i);
  }
  template <class V>
  V reciprocal(std::int64_t i) const {
    if constexpr (uniform)
      return V{} + r;
    else if constexpr (!alone)
      return load<V>(inverse + i);
    else
      return 1 / length<V>(i);
  }
  // The length of the two cells at an end.
  T lengthOfTwo(End end) const {
    const Given first = x + (end.left ? 0 : nx - 3);
    return uniform ? T{} + 2 * h : load<T>(first + 2) - load<T>(first);
  }
  T given(End end) const { return load<T>(bc + (end.left ? 0 : 1)); }
  // The slope of any cell, which may lie at the other end of a periodic function.
  T slopeAcross(std::int64_t i) const {
    const T difference = values[i + 1] - values[i];
    return uniform ? difference * r : difference / length<T>(i);
  }
};

// The most breakpoints of functions that are worked side by side
template <class T>
inline constexpr std::int64_t fewAbreast = 16 * lanes<Vector<T>>;
// Whether the functions left are best worked so. More than half of the lanes must be filled; and all of them
// where a function alone would do well, with many breakpoints whose values lie next to each other.
template <class T>
bool areAbreast(const DFTask& task, std::int64_t left) {
  constexpr int n = lanes<Vector<T>>;
  return task.nx <= fewAbreast<T> && left > n / 2 &&
         (left >= n || task.nx <= 24 || task.y_hint == DFStorageColumns);
}

// Calls write(f) for functions side by side, from j on, as long as they are best worked so. The last one also
// takes the lanes left over. `inverse` may be null where nobody asks for reciprocals. Returns the first
// function left.
template <class T, bool uniform, class F>
std::int64_t inLanes(const DFTask& task, const T* inverse, std::int64_t j, std::int64_t last, F&& write) {
  constexpr int n = lanes<Vector<T>>;
  Vector<T> y[fewAbreast<T>];
  Curve<Vector<T>, uniform> f(task);
  f.inverse = {inverse}, f.values = {y, 1}, f.y = {y, 0};
  for (; areAbreast<T>(task, last - j); j += n) {
    Series<T> values[n];
    for (int lane = 0; lane < n; ++lane) {
      const std::int64_t k = std::min(j + lane, last - 1);
      values[lane] = series<T>(task, k), f.c.of[lane] = static_cast<T*>(task.coeffs[k]);
    }
    for (std::int64_t i = 0; i < f.nx; ++i) gather([&](int lane) { return values[lane][i]; }, y[i]);
    write(f);
  }
  return j;
}

// Calls write(f, begin, end) for stretches of the cells from begin to end. Each is short enough for what is
// found about it on the way to stay in the nearest cache. Values with a stride are copied first, those of two
// more cells at both sides too, so that every later step finds neighbours side by side.
inline constexpr std::int64_t stretchCells = 256;
template <class T, bool uniform, class F>
void inStretches(const Curve<T, uniform>& f, std::int64_t begin, std::int64_t end, F&& write) {
  const auto each = [&](auto&& stretch) {
    for (; begin < end; begin += stretchCells) stretch(begin, std::min(begin + stretchCells, end));
  };
  if (f.values.stride == 1) return each([&](std::int64_t from, std::int64_t to) { write(f, from, to); });
  Curve<T, uniform> gathered = f;
  T room[stretchCells + 5];
  each([&](std::int64_t from, std::int64_t to) {
    const std::int64_t first = std::max<std::int64_t>(from - 2, 0), last = std::min(to + 3, f.nx);
    for (std::int64_t i = first; i < last; ++i) room[i - first] = f.values[i];
    gathered.y = {room, first};
    write(gathered, from, to);
  });
}

}  // namespace fit
