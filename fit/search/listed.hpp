// Cells on a partition that is listed and has buckets. Few sites are found right here, many by apart.cpp, and
// those that ascend through few cells one from another. A promise that sites ascend should cost no time: to
// look whether they do takes about as long as to ask them for NaNs, which then needs no more asking.
#pragma once
#include "fit/search/hybrid.hpp"

namespace fit::cells {

// Whether more than `count` sites ascend. A NaN does not.
template <int count, class T>
[[gnu::always_inline]] inline bool manyAscend(const T* t, std::int64_t n) {
  using V = typename Several<T, count>::Type;
  auto all = V{} <= V{};
  const auto step = [&all](const T* at) __attribute__((always_inline)) {
    V here, next;
    std::memcpy(&here, at, sizeof here);
    std::memcpy(&next, at + 1, sizeof next);
    all &= here <= next;
  };
  const T* const last = t + n - 1 - count;
  for (; t < last; t += count) step(t);
  step(last);
  Integers<Vector<T>> parts[sizeof all / 16], every = Vector<T>{} <= Vector<T>{};
  std::memcpy(parts, &all, sizeof all);
  for (const auto part : parts) every &= part;
  return signs(~every) == 0;
}
// The same for any number.
template <class T>
[[gnu::always_inline]] inline bool ascendHere(const T* t, std::int64_t n) {
  constexpr int count = lanes<Vector<T>>;
  if (n < 2) return n < 1 || t[0] == t[0];
  if (n < 4) return t[0] <= t[1] && t[n - 2] <= t[n - 1];
  return n > count ? manyAscend<count>(t, n) : t[0] <= t[1] && t[1] <= t[2] && t[2] <= t[3];
}

// These are in apart.cpp, compiled for several widths of vectors.
// Whether sites ascend.
template <class T>
bool ascend(const T* t, std::int64_t n);
// By buckets, as many times eight as there are.
template <class T, class Cell>
void findEights(const Search<T>& search, const T* t, std::int64_t n, Cell* cells);
// The same if all n ascend. Returns whether they do.
template <class T, class Cell>
bool findAscendingEights(const Search<T>& search, const T* t, std::int64_t n, Cell* cells);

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

// Whether the ascending sites after cell `bound` lie so close that each is best found from the one before.
template <class T>
bool areDense(const T* x, std::int64_t nx, std::int64_t bound, const T* t, std::int64_t n) {
  return n <= 0 || bound + n / 3 >= nx || !(x[bound + n / 3] <= t[n - 1]);
}

// The next ones are in the same cell, or the search goes on from there.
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

// What eights leave over.
template <class T, class Cell>
[[gnu::noinline]] void findRest(const Search<T>& search, const T* t, std::int64_t n, Cell* cells,
                                bool numbers = false) {
  Hybrid<T>(search).findFew(t, n, cells, numbers);
}

// With a sorted search a lower site gets the cell of the one before. The last breakpoint keeps its cell and
// leaves the bound alone.
template <class T, class Cell>
[[gnu::noinline]] void findUnsorted(const Search<T>& search, const T* t, std::int64_t n, std::int64_t& bound,
                                    Cell* cells) {
  const std::int64_t eights = n / 8 * 8;
  findEights(search, t, eights, cells);
  findRest(search, t + eights, n - eights, cells + eights);
  for (std::int64_t i = 0; i < n; ++i)
    if (t[i] != search.last()) cells[i] = static_cast<Cell>(bound = std::max<std::int64_t>(bound, cells[i]));
}
// What find() finds if the sites ascend. It returns whether they do. (Where g++ 12 finds this written out,
// some of the short searches around it take a tenth longer.)
template <class T, class Cell>
[[gnu::always_inline]] inline void findSorted(const Search<T>& search, const T* t, std::int64_t n,
                                              std::int64_t& bound, Cell* cells, auto find) {
  if ((bound != 0 && !(search.x[bound - 1] <= t[0])) || !find())
    return findUnsorted(search, t, n, bound, cells);
  while (n > 0 && t[n - 1] == search.x[search.nx - 1]) --n;
  if (n > 0) bound = cells[n - 1];
}

// Whether sites are few enough to be found without a call, which would take a tenth of the time. (But just
// eight of them take least time as such.)
template <class T>
bool areFew(const Search<T>& search, const T* t, std::int64_t n) {
  return n < 8 || (n > 8 && n < 16 && !areDense(search.x, search.nx, 0, t, n));
}
template <class T, class Cell>
[[gnu::always_inline]] inline void findFew(const Search<T>& search, const T* t, std::int64_t n,
                                           std::int64_t& bound, Cell* cells) {
  if (n <= 0) return;
  if (search.method != Method::sorted) return Hybrid<T>(search).findFew(t, n, cells);
  findSorted(
      search, t, n, bound, cells, [ =, &search ]() __attribute__((always_inline)) {
        if (!ascendHere(t, n)) return false;
        Hybrid<T>(search).findFew(t, n, cells, true);
        return true;
      });
}

template <class T, class Cell>
[[gnu::always_inline]] inline void findListed(const Search<T>& search, const T* t, std::int64_t n,
                                              std::int64_t& bound, Cell* cells) {
  if (n <= 0) return;
  const bool sorted = search.method == Method::sorted;
  if (n == 1 && !sorted) return Hybrid<T>(search).template find<1>(t, cells);  // without a call
  const T* const x = search.x;
  const std::int64_t nx = search.nx;
  if (n >= 8) {
    std::int64_t start = sorted || bound == 0 || x[bound - 1] <= t[0] ? bound : 0;
    bool dense = areDense(x, nx, start, t, n);
    // They may also begin far from the first breakpoint.
    if (!dense && start == 0 && n >= 32 && t[0] < x[nx - 1] && t[0] <= t[n - 1] &&
        (t[n - 1] - t[0]) * nx < (x[nx - 1] - x[0]) * (n / 3)) {
      findRest(search, t, 1, &start);
      dense = areDense(x, nx, start, t, n);
    }
    if (dense && (sorted || ascend(t, n))) {
      findDense(search, t, n, start, cells);
      bound = start;
      return;
    }
  }
  const std::int64_t eights = n / 8 * 8;
  const auto findOthers = [=, &search](bool numbers) {
    if (n > eights) findRest(search, t + eights, n - eights, cells + eights, numbers);
  };
  if (sorted) {
    findSorted(search, t, n, bound, cells, [=, &search] {
      const bool inOrder = eights > 0 ? findAscendingEights(search, t, n, cells) : ascendHere(t, n);
      if (inOrder) findOthers(true);
      return inOrder;
    });
  } else {
    if (eights > 0) findEights(search, t, n, cells);
    findOthers(false);
  }
}

}  // namespace fit::cells
