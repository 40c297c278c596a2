// The cell of a site t among the breakpoints x[0] < ... < x[nx-1] is the number of breakpoints that do not
// exceed it, except that the last breakpoint itself still belongs to cell nx-1. So the cells 0 and nx lie
// outside. Several methods find it, each best for some partitions or sites.
#pragma once
#include <algorithm>

#include "common/room.hpp"
#include "fit/common/lanes.hpp"
#include "fit/task/buckets.hpp"
#include "zyn_fit.h"

namespace fit {

enum class Method { uniform, quasiUniform, sorted, peak, hybrid, callback, uniformCallback, given };

template <class T>
using SearchCallback = std::conditional_t<std::is_same_v<T, double>, dDFSearchCallback, sDFSearchCallback>;

template <class T>
struct Search {
  Method method;
  const T* x;  // the two ends of a uniform partition
  std::int64_t nx;
  // Cells per unit length for the uniform methods and the quasi-uniform one, the peak cell, or the scale of
  // the buckets.
  T parameter;
  const DFBucket* buckets = nullptr;  // without them the hybrid method starts from the whole partition
  T lastBucket = 0;                   // sites are looked up in none beyond
  std::int64_t cellOfNaN = -1;        // in the hybrid method; -1: as its steps have it
  SearchCallback<T>* callback = nullptr;
  void* callbackParameters = nullptr;
  void* libraryParameters = nullptr;

  bool uniform() const { return method == Method::uniform || method == Method::uniformCallback; }
  T last() const { return x[uniform() ? 1 : nx - 1]; }
  // The cells stay the same, but ascending sites are found sooner from one another.
  void useOrder(bool ascending) {
    if (ascending && method == Method::hybrid) method = Method::sorted;
  }
};

namespace cells {

// The first breakpoint above t from `from` on, or nx. The steps double, so that a near one costs least.
template <class T>
std::int64_t climb(const T* x, std::int64_t nx, std::int64_t from, T t) {
  std::int64_t step = 1;
  for (; from + step <= nx && !(x[from + step - 1] > t); step *= 2) from += step;
  std::int64_t end = std::min(from + step - 1, nx);
  while (from < end) {
    const std::int64_t middle = from + (end - from) / 2;
    if (x[middle] > t)
      end = middle;
    else
      from = middle + 1;
  }
  return from;
}

// The first of the breakpoints that lie above t without a gap up to `from`, or `from` when there is none.
template <class T>
std::int64_t descend(const T* x, std::int64_t from, T t) {
  std::int64_t step = 1;
  for (; step <= from && x[from - step] > t; step *= 2) from -= step;
  std::int64_t begin = std::max<std::int64_t>(from - step + 1, 0);
  while (begin < from) {
    const std::int64_t middle = begin + (from - begin) / 2;
    if (x[middle] > t)
      from = middle;
    else
      begin = middle + 1;
  }
  return from;
}

// From any start in 0 .. nx; a NaN keeps it.
template <class T>
std::int64_t walk(const T* x, std::int64_t nx, std::int64_t start, T t) {
  if (t == x[nx - 1]) return nx - 1;
  return start < nx && t >= x[start] ? climb(x, nx, start + 1, t) : descend(x, start, t);
}

// By the distance to the left end alone. Index is wide enough for 2 nx.
template <class Index, class T>
Index scaled(T t, T first, T last, T scale, Index nx) {
  constexpr T limit = static_cast<T>(Index{1} << (8 * sizeof(Index) - 2));
  T distance = (t - first) * scale;
  distance = distance > 0 ? distance : 0;
  distance = distance < limit ? distance : limit;
  const Index cell = std::min<Index>(static_cast<Index>(distance) + 1, nx);
  return t == last ? nx - 1 : first <= t ? cell : 0;
}

template <class Index, class T, class Cell>
void findScaled(const Search<T>& search, const T* t, std::int64_t n, Cell* cells) {
  const T first = search.x[0], last = search.last(), scale = search.parameter;
  const Index nx = static_cast<Index>(search.nx);
  for (std::int64_t i = 0; i < n; ++i) cells[i] = static_cast<Cell>(scaled(t[i], first, last, scale, nx));
}

template <class T, class Cell>
void findUniform(const Search<T>& search, const T* t, std::int64_t n, Cell* cells) {
  // Conversions to 32 bits take half the time.
  if (search.nx <= 1 << 30)
    findScaled<std::int32_t>(search, t, n, cells);
  else
    findScaled<std::int64_t>(search, t, n, cells);
}

template <class T, class Cell>
void findQuasiUniform(const Search<T>& search, const T* t, std::int64_t n, Cell* cells) {
  findUniform(search, t, n, cells);
  for (std::int64_t i = 0; i < n; ++i)
    if (cells[i] != 0) cells[i] = static_cast<Cell>(walk<T>(search.x, search.nx, cells[i], t[i]));
}

template <class T, class Cell>
void findAroundPeak(const Search<T>& search, const T* t, std::int64_t n, Cell* cells) {
  const T peak = search.parameter;
  const std::int64_t start = !(peak > 0)                        ? 0
                             : peak < static_cast<T>(search.nx) ? static_cast<std::int64_t>(peak)
                                                                : search.nx;
  for (std::int64_t i = 0; i < n; ++i) cells[i] = static_cast<Cell>(walk(search.x, search.nx, start, t[i]));
}

// The bucket of a site tells a few breakpoints between which halving finds the cell. Eight sites go
// abreast through as many steps as the widest of their ranges needs: no step depends on a comparison,
// so the processor never guesses wrong.
template <class T>
class Hybrid {
 public:
  explicit Hybrid(const Search<T>& search) : Hybrid(search, search.cellOfNaN) {}
  // With another cell for NaNs. (A changed copy of the search would take as long as several sites.)
  Hybrid(const Search<T>& search, std::int64_t cellOfNaN)
      : x_(search.x),
        buckets_(search.buckets),
        nx_(search.nx),
        first_(x_[0]),
        last_(x_[nx_ - 1]),
        scale_(search.parameter),
        end_(placeOf(last_, first_, scale_, search.lastBucket)),
        ofNaN_(cellOfNaN) {}

  // `inside`: sites outside of the partition get the cell beside them, one of 1 .. nx-1.
  template <int abreast, bool inside = false, class Cell>
  void find(const T* t, Cell* cells) const {
    const std::int64_t end = inside ? nx_ - 1 : nx_;
    std::int64_t at[abreast], width = buckets_ ? 1 : end;
    for (int i = 0; i < abreast; ++i) {
      const DFBucket range = buckets_ ? buckets_[bucketOf(t[i], first_, scale_, end_)] : DFBucket{0, end};
      at[i] = range.lower;
      width = std::max(width, range.upper - range.lower);
    }
    for (int i = 0; i < abreast; ++i) at[i] = std::min(at[i], end - width);
    while (width > 1) {
      const std::int64_t half = width / 2;
      for (int i = 0; i < abreast; ++i) {  // for one site g++ would else make it a jump now and then
        const bool upper = __builtin_expect_with_probability(x_[at[i] + half] <= t[i], 1, 0.5);
        at[i] += upper ? half : 0;
      }
      width -= half;
    }
    for (int i = 0; i < abreast; ++i) {
      if constexpr (inside) {
        cells[i] = static_cast<Cell>(at[i] + 1);
        continue;
      }
      std::int64_t cell = t[i] < first_ ? 0 : at[i] + 1;
      cell = t[i] >= last_ ? nx_ - (t[i] == last_) : cell;
      if (t[i] != t[i]) [[unlikely]]
        cell = cellOfNaN();
      cells[i] = static_cast<Cell>(cell);
    }
  }

 private:
  // No comparison holds for a NaN, but callers see its cell, and it must stay what it has always been: that
  // of a search which halves the range of the first bucket until few breakpoints are left, going up each time
  // because no breakpoint lies above a NaN, and then counts those that lie at or below it, which are none.
  [[gnu::noinline]] std::int64_t cellOfNaN() const {
    if (ofNaN_ >= 0) return ofNaN_;
    constexpr std::int64_t few = sizeof(T) == sizeof(double) ? 20 : 40;
    std::int64_t lower = 0, upper = buckets_ ? buckets_[0].upper : nx_ - 1;
    while (upper - lower > few) lower = (lower + upper) / 2;
    return upper - lower <= 1 ? upper : lower;
  }

  const T* x_;
  const DFBucket* buckets_;
  std::int64_t nx_;
  T first_, last_, scale_;
  T end_;  // the place of the last breakpoint, where a caller's own table ends
  std::int64_t ofNaN_;
};

template <bool inside = false, class T, class Cell>
void findHybrid(const Search<T>& search, std::int64_t cellOfNaN, const T* t, std::int64_t n, Cell* cells) {
  const Hybrid<T> hybrid(search, cellOfNaN);
  std::int64_t i = 0;
  for (; i + 8 <= n; i += 8) hybrid.template find<8, inside>(t + i, cells + i);
  for (; i + 2 <= n; i += 2) hybrid.template find<2, inside>(t + i, cells + i);
  if (i < n) hybrid.template find<1, inside>(t + i, cells + i);
}

// Whether 1 to 5 sites ascend. A NaN does not.
template <class T>
[[gnu::always_inline]] inline bool fewAscend(const T* t, std::int64_t n) {
  if (n == 1) return t[0] == t[0];
  return t[0] <= t[1] && t[n - 2] <= t[n - 1] && (n < 4 || (t[1] <= t[2] && t[n - 3] <= t[n - 2]));
}
// Whether any number of them do.
template <class T>
[[gnu::always_inline]] inline bool ascend(const T* t, std::int64_t n) {
  if (n <= 5) return fewAscend(t, n);
  using V = Vector<T>;
  const auto fourSteps = [t](std::int64_t i) {
    auto all = load<V>(t + i) <= load<V>(t + i + 1);
    if (lanes<V> == 2) all &= load<V>(t + i + 2) <= load<V>(t + i + 3);
    return all;
  };
  auto all = fourSteps(n - 5);  // the last ones, some of which the others may repeat
  for (std::int64_t i = 0; i < n - 5; i += 4) all &= fourSteps(i);
  return signs(~all) == 0;
}

// Whether the ascending sites after cell `bound` lie so close that each is best found from the one before.
template <class T>
bool areDense(const T* x, std::int64_t nx, std::int64_t bound, const T* t, std::int64_t n) {
  return n <= 0 || bound + n / 3 >= nx || !(x[bound + n / 3] <= t[n - 1]);
}

// Where sites are dense, the next ones are in the same cell, or the search goes on from there.
template <class T, class Cell>
void findDense(const Search<T>& search, const T* t, std::int64_t n, std::int64_t& bound, Cell* cells) {
  const T* const x = search.x;
  const std::int64_t nx = search.nx;
  const T last = x[nx - 1];
  std::int64_t cell = bound;
  for (std::int64_t i = 0; i < n;) {
    constexpr int abreast = lanes<Vector<T>>;
    while (cell < nx && i + abreast <= n && signs(!(load<Vector<T>>(t + i) < x[cell])) == 0) {
      std::fill_n(cells + i, abreast, static_cast<Cell>(cell));
      i += abreast;
    }
    if (i == n) break;
    if (t[i] != last && cell < nx && !(x[cell] > t[i])) cell = climb(x, nx, cell + 1, t[i]);
    cells[i] = static_cast<Cell>(t[i] == last ? nx - 1 : cell);
    ++i;
  }
  bound = cell;
}

// Sites in ascending order. A lower site gets the cell of the one before.
template <class T, class Cell>
[[gnu::always_inline]] inline void findSorted(const Search<T>& search, const T* t, std::int64_t n,
                                              std::int64_t& bound, Cell* cells) {
  const T* const x = search.x;
  const std::int64_t nx = search.nx;
  const T first = x[0], last = x[nx - 1];
  bool dense = areDense(x, nx, bound, t, n);
  // They may also begin far from the first breakpoint.
  if (!dense && bound == 0 && n >= 32 && t[0] < last && (t[n - 1] - t[0]) * nx < (last - first) * (n / 3)) {
    findHybrid(search, nx, t, 1, &bound);
    dense = areDense(x, nx, bound, t, n);
  }
  if (dense) return findDense(search, t, n, bound, cells);
  // One site tells little of the next: eight are found at a time.
  if ((bound == 0 || x[bound - 1] <= t[0]) && ascend(t, n)) {
    findHybrid<true>(search, nx, t, n, cells);
    // By fours, as the processor can't guess how many lie outside.
    for (std::int64_t i = 0; i < n && t[i] < first;)
      for (const std::int64_t end = std::min(i + 4, n); i < end; ++i) cells[i] -= t[i] < first;
    for (std::int64_t i = n; i > 0 && t[i - 1] > last;)
      for (const std::int64_t end = std::max<std::int64_t>(i - 4, 0); i > end; --i)
        cells[i - 1] += t[i - 1] > last;
    while (n > 0 && t[n - 1] == last) --n;
    if (n > 0) bound = std::max<std::int64_t>(bound, cells[n - 1]);
    return;
  }
  findHybrid(search, nx, t, n, cells);
  for (std::int64_t i = 0; i < n; ++i)  // the last breakpoint keeps its cell and leaves the bound alone
    if (t[i] != last) cells[i] = static_cast<Cell>(bound = std::max<std::int64_t>(bound, cells[i]));
}

// The caller's function gives final cells, or hints from which the search starts. A site on a breakpoint
// may keep the cell that ends there. On a uniform partition hints are of no use.
template <class T>
std::int32_t askCallback(const Search<T>& search, const T* t, std::int64_t n, std::int64_t* cells,
                         std::int32_t* final) {
  const std::int64_t count = n;  // which the callback may overwrite
  const std::int32_t status =
      search.callback(&count, t, cells, final, search.callbackParameters, search.libraryParameters);
  if (status < 0) return status;
  if (status == DFSearchAllFinal) return DFStatusOk;
  const std::int64_t nx = search.nx;
  for (std::int64_t i = 0; i < n; ++i) {
    if (final[i]) continue;
    if (search.uniform()) {
      cells[i] = scaled(t[i], search.x[0], search.x[1], search.parameter, nx);
    } else {
      const std::int64_t hint = std::clamp<std::int64_t>(cells[i], 0, nx);
      cells[i] = hint < nx && t[i] == search.x[hint] ? hint : walk(search.x, nx, hint, t[i]);
    }
  }
  return status;
}

template <class T, class Cell>
std::int32_t findByCallback(const Search<T>& search, const T* t, std::int64_t n, Cell* cells,
                            std::int32_t* final) {
  if constexpr (sizeof(Cell) == sizeof(std::int64_t)) {
    return askCallback(search, t, n, cells, final);
  } else {
    Room<std::int64_t> wide(n);
    if (!wide) return DFStatusNoMemory;
    const std::int32_t status = askCallback(search, t, n, wide.data(), final);
    for (std::int64_t i = 0; status >= 0 && i < n; ++i) cells[i] = static_cast<Cell>(wide.data()[i]);
    return status;
  }
}

}  // namespace cells

// `bound` carries the state of a sorted search from one block of sites to the next and starts at 0; `final`
// has room for a flag of each site when there is a callback. Returns the status of the callback, or 0.
template <class T, class Cell>
std::int32_t findCells(const Search<T>& search, const T* t, std::int64_t n, std::int64_t& bound, Cell* found,
                       std::int32_t* final) {
  switch (search.method) {
    case Method::uniform:
      cells::findUniform(search, t, n, found);
      break;
    case Method::quasiUniform:
      cells::findQuasiUniform(search, t, n, found);
      break;
    case Method::sorted:
      cells::findSorted(search, t, n, bound, found);
      break;
    case Method::peak:
      cells::findAroundPeak(search, t, n, found);
      break;
    case Method::hybrid:
      cells::findHybrid(search, search.cellOfNaN, t, n, found);
      break;
    case Method::callback:
    case Method::uniformCallback:
      return cells::findByCallback(search, t, n, found, final);
    case Method::given:
      break;
  }
  return DFStatusOk;
}

}  // namespace fit
