// The cell of a site t among the breakpoints x[0] < ... < x[nx-1] is the number of breakpoints that do not
// exceed it, except that the last breakpoint itself still belongs to cell nx-1. So the cells 0 and nx lie
// outside. Several methods find it, each best for some partitions or sites.
#pragma once
#include "common/room.hpp"
#include "fit/search/listed.hpp"

namespace fit {
namespace cells {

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
