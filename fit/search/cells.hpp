// The cell of a site t among the breakpoints x[0] < ... < x[nx-1] is the number of breakpoints that do not
// exceed it, except that the last breakpoint itself still belongs to cell nx-1. So the cells 0 and nx lie
// outside. Several methods find it, each best for some partitions or sites.
#pragma once
#include "common/room.hpp"
#include "fit/search/hybrid.hpp"

namespace fit {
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

// Whether 1 to 5 sites ascend. A NaN does not.
template <class T>
[[gnu::always_inline]] inline bool fewAscend(const T* t, std::int64_t n) {
  if (n == 1) return t[0] == t[0];
  return t[0] <= t[1] && t[n - 2] <= t[n - 1] && (n < 4 || (t[1] <= t[2] && t[n - 3] <= t[n - 2]));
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

// Both are in apart.cpp, compiled for several widths of vectors.
// Whether 8 and more sites ascend. A NaN does not.
template <class T>
bool ascend(const T* t, std::int64_t n);
// By buckets. With a sorted search a lower site gets the cell of the one before.
template <class T, class Cell>
void findApart(const Search<T>& search, const T* t, std::int64_t n, std::int64_t& bound, Cell* cells);

// Many sites that ascend through few cells are found one from another, whether the caller has promised their
// order or not.
template <class T, class Cell>
[[gnu::always_inline]] inline void findListed(const Search<T>& search, const T* t, std::int64_t n,
                                              std::int64_t& bound, Cell* cells) {
  const T* const x = search.x;
  const std::int64_t nx = search.nx;
  const bool sorted = search.method == Method::sorted;
  if (n >= (sorted ? 6 : 8)) {
    std::int64_t start = sorted || bound == 0 || x[bound - 1] <= t[0] ? bound : 0;
    bool dense = areDense(x, nx, start, t, n);
    // They may also begin far from the first breakpoint.
    if (!dense && start == 0 && n >= 32 && t[0] < x[nx - 1] && t[0] <= t[n - 1] &&
        (t[n - 1] - t[0]) * nx < (x[nx - 1] - x[0]) * (n / 3)) {
      std::int64_t before = 0;
      findApart(search, t, 1, before, &start);
      dense = areDense(x, nx, start, t, n);
    }
    if (dense && (sorted || ascend(t, n))) {
      findDense(search, t, n, start, cells);
      bound = start;
      return;
    }
  }
  if (n == 1 && !sorted) return Hybrid<T>(search).template find<1>(t, cells);  // without a call
  findApart(search, t, n, bound, cells);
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
    case Method::hybrid:
      cells::findListed(search, t, n, bound, found);
      break;
    case Method::peak:
      cells::findAroundPeak(search, t, n, found);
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
