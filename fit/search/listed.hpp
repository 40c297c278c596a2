// Cells on a partition that is listed and has buckets. Few sites are found right here, many by many.cpp.
#pragma once
#include "fit/search/hybrid.hpp"

namespace fit::cells {

// Whether sites are as most are: numbers, and with a sorted search none above the next one. One question
// serves for both, for each site is compared with the one `ahead`, or with itself where `ahead` is 0: so a
// promise that sites ascend costs no time, although those that break it have cells of their own.
template <int count, class T>
[[gnu::always_inline]] inline bool areManyRegular(const T* t, std::int64_t n, std::int64_t ahead) {
  using V = typename Several<T, count>::Type;
  auto all = V{} <= V{};
  const auto step = [&all, ahead ](const T* at) __attribute__((always_inline)) {
    V here, next;
    std::memcpy(&here, at, sizeof here);
    std::memcpy(&next, at + ahead, sizeof next);
    all &= here <= next;
  };
  const T* const last = t + n - ahead - count;
  for (; t < last; t += count) step(t);
  step(last);
  if constexpr (sizeof all == sizeof(std::int64_t)) {
    return std::bit_cast<std::int64_t>(all) == -1;
  } else {
    Integers<Vector<T>> parts[sizeof all / 16], every = Vector<T>{} <= Vector<T>{};
    std::memcpy(parts, &all, sizeof all);
    for (const auto part : parts) every &= part;
    return signs(~every) == 0;
  }
}
template <int most, class T>
[[gnu::always_inline]] inline bool areRegular(const T* t, std::int64_t n, std::int64_t ahead) {
  if constexpr (most == 2) {
    if (n > 2) return areManyRegular<2>(t, n, ahead);
    if (n < 2) return n < 1 || t[0] == t[0];
    return t[0] <= t[ahead] && t[1 - ahead] <= t[1];
  } else {
    return n > most ? areManyRegular<most>(t, n, ahead) : areRegular<most / 2>(t, n, ahead);
  }
}
template <class T>
[[gnu::always_inline]] inline bool areRegular(const T* t, std::int64_t n, bool sorted) {
  return areRegular<lanes<Vector<T>>>(t, n, std::int64_t{sorted});
}

// These are in many.cpp. Whether sites ascend.
template <class T>
bool ascend(const T* t, std::int64_t n);
// By buckets, as many times eight as there are. Returns whether all n sites are regular.
template <class T, class Cell>
bool findEights(const Search<T>& search, const T* t, std::int64_t n, Cell* cells);
// Ascending ones from one another, beginning with the cell `bound`.
template <class T, class Cell>
void findDense(const Search<T>& search, const T* t, std::int64_t n, std::int64_t& bound, Cell* cells);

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

// What eights leave over.
template <class T, class Cell>
[[gnu::noinline]] void findRest(const Search<T>& search, const T* t, std::int64_t n, Cell* cells) {
  Hybrid<T>(search).findFew(t, n, cells);
}

// Whether the ascending sites after cell `bound` lie so close, three in a cell, that each is best found from
// the one before: the processor guesses wrong at each breakpoint that they pass.
template <class T>
bool areDense(const T* x, std::int64_t nx, std::int64_t bound, const T* t, std::int64_t n) {
  return n <= 0 || bound + n / 3 >= nx || !(x[bound + n / 3] <= t[n - 1]);
}

// The same for sites that may begin far behind the cell `start`, which then becomes that of the first one.
template <class T>
bool areDense(const Search<T>& search, std::int64_t& start, const T* t, std::int64_t n) {
  const T* const x = search.x;
  const std::int64_t nx = search.nx;
  if (areDense(x, nx, start, t, n)) return true;
  if (n < 16 || !(t[0] < x[nx - 1] && t[0] <= t[n - 1]) ||
      !((t[n - 1] - t[0]) * nx < (x[nx - 1] - x[0]) * (n / 3)))
    return false;
  std::int64_t first;
  findRest(search, t, 1, &first);
  start = std::max(start, first);
  return areDense(x, nx, start, t, n);
}

// Gives the irregular sites their cells, when the others have theirs. With a sorted search a lower site gets
// the cell of the one before. The last breakpoint keeps its cell and leaves the bound alone.
template <class T, class Cell>
[[gnu::noinline]] void mend(const Search<T>& search, const T* t, std::int64_t n, std::int64_t bound,
                            Cell* cells, std::int64_t ofNaN) {
  for (std::int64_t i = 0; i < n; ++i) cells[i] = t[i] == t[i] ? cells[i] : static_cast<Cell>(ofNaN);
  if (search.method != Method::sorted) return;
  for (std::int64_t i = 0; i < n; ++i)
    if (t[i] != search.last()) cells[i] = static_cast<Cell>(bound = std::max<std::int64_t>(bound, cells[i]));
}

// Whether sites are few enough to be found without a call, which would take a tenth of the time. (But just
// eight of them take least time as such.)
template <class T>
bool areFew(const Search<T>& search, const T* t, std::int64_t n) {
  return n < 8 || (n > 8 && n < 16 && !areDense(search.x, search.nx, 0, t, n));
}
template <class T, class Cell>
[[gnu::always_inline]] inline void findFew(const Search<T>& search, const T* t, std::int64_t n, Cell* cells) {
  const bool regular = areRegular(t, n, search.method == Method::sorted);
  Hybrid<T>(search).findFew(t, n, cells);
  if (!regular) [[unlikely]]
    mend(search, t, n, 0, cells, cellOfNaN(search));
}

template <class T, class Cell>
[[gnu::always_inline]] inline void findListed(const Search<T>& search, const T* t, std::int64_t n,
                                              std::int64_t& bound, Cell* cells) {
  if (n <= 0) return;
  const bool sorted = search.method == Method::sorted;
  const T* const x = search.x;
  const std::int64_t nx = search.nx;
  if (n >= 8) {
    std::int64_t start = sorted || bound == 0 || x[bound - 1] <= t[0] ? bound : 0;
    if (areDense(search, start, t, n) && (sorted || (t[0] <= t[n - 1] && ascend(t, n)))) {
      findDense(search, t, n, start, cells);
      bound = start;
      return;
    }
  }
  const std::int64_t eights = n / 8 * 8;
  const bool regular = eights > 0 ? findEights(search, t, n, cells) : areRegular(t, n, sorted);
  if (n > eights) findRest(search, t + eights, n - eights, cells + eights);
  if (!regular || (sorted && bound > 0 && !(x[bound - 1] <= t[0]))) [[unlikely]]
    mend(search, t, n, bound, cells, cellOfNaN(search));
  while (sorted && n > 0 && t[n - 1] == x[nx - 1]) --n;
  if (n > 0) bound = cells[n - 1];
}

// Sites that no others follow, so that nobody needs a bound.
template <class T, class Cell>
[[gnu::always_inline]] inline void findAlone(const Search<T>& search, const T* t, std::int64_t n,
                                             Cell* cells) {
  std::int64_t bound = 0;
  if (areFew(search, t, n))
    findFew(search, t, n, cells);
  else
    findListed(search, t, n, bound, cells);
}

}  // namespace fit::cells
