// Cells of sites that tell little of one another, by buckets. Only a sorted search has to look at their
// order.
#include "common/widest.hpp"
#include "fit/search/cells.hpp"

namespace fit::cells {
namespace {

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
  std::int64_t halves[count * sizeof(T) / 8], every = -1;
  std::memcpy(halves, &all, sizeof halves);
  for (const std::int64_t half : halves) every &= half;
  return every == -1;
}
template <class T>
[[gnu::always_inline]] inline bool ascendBy(const T* t, std::int64_t n) {
  constexpr int few = 16 / sizeof(T);
  return n > 2 * few ? manyAscend<2 * few>(t, n) : n > few ? manyAscend<few>(t, n) : fewAscend(t, n);
}

template <Known known, class T, class Cell>
void findEach(const Hybrid<T>& hybrid, const T* t, std::int64_t n, Cell* cells) {
  std::int64_t i = 0;
  for (; i + 8 <= n; i += 8) hybrid.template find<8, known>(t + i, cells + i);
  for (; i + 2 <= n; i += 2) hybrid.template find<2, known>(t + i, cells + i);
  if (i < n) hybrid.template find<1, known>(t + i, cells + i);
}

}  // namespace

template <class T>
WIDEST bool ascend(const T* t, std::int64_t n) {
  return ascendBy(t, n);
}

template <class T, class Cell>
WIDEST void findApart(const Search<T>& search, const T* t, std::int64_t n, std::int64_t& bound, Cell* cells) {
  const std::int64_t nx = search.nx;
  const T first = search.x[0], last = search.x[nx - 1];
  const bool sorted = search.method == Method::sorted;
  const Hybrid<T> hybrid(search, sorted ? nx : search.cellOfNaN);
  if (!sorted || n == 0) return findEach<Known::nothing>(hybrid, t, n, cells);

  if ((bound == 0 || search.x[bound - 1] <= t[0]) && ascendBy(t, n)) {
    // What is known of them saves the time that it took to look at their order.
    if (n >= 32 && first <= t[0] && t[n - 1] <= last)
      findEach<Known::inside>(hybrid, t, n, cells);
    else
      findEach<Known::numbers>(hybrid, t, n, cells);
    while (n > 0 && t[n - 1] == last) --n;
    if (n > 0) bound = cells[n - 1];
    return;
  }
  findEach<Known::nothing>(hybrid, t, n, cells);
  for (std::int64_t i = 0; i < n; ++i)  // the last breakpoint keeps its cell and leaves the bound alone
    if (t[i] != last) cells[i] = static_cast<Cell>(bound = std::max<std::int64_t>(bound, cells[i]));
}

template bool ascend(const double*, std::int64_t);
template bool ascend(const float*, std::int64_t);
#define FIND_APART(T, Cell) \
  template void findApart(const Search<T>&, const T*, std::int64_t, std::int64_t&, Cell*);
FIND_APART(double, std::int32_t)
FIND_APART(double, std::int64_t)
FIND_APART(float, std::int32_t)
FIND_APART(float, std::int64_t)

}  // namespace fit::cells
