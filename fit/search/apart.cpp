// The order of many sites, and the cells of those that tell little of one another.
#include "common/widest.hpp"
#include "fit/search/listed.hpp"

namespace fit::cells {
namespace {

template <class T>
[[gnu::always_inline]] inline bool ascendByWide(const T* t, std::int64_t n) {
  constexpr int count = 32 / sizeof(T);
  return n > count ? manyAscend<count>(t, n) : ascendHere(t, n);
}

}  // namespace

template <class T>
WIDEST bool ascend(const T* t, std::int64_t n) {
  return ascendByWide(t, n);
}

template <class T, class Cell>
WIDEST void findEights(const Search<T>& search, const T* t, std::int64_t n, Cell* cells) {
  const Hybrid<T> hybrid(search);
  for (std::int64_t i = 0; i + 8 <= n; i += 8) hybrid.template find<8>(t + i, cells + i);
}

template <class T, class Cell>
WIDEST bool findAscendingEights(const Search<T>& search, const T* t, std::int64_t n, Cell* cells) {
  if (!ascendByWide(t, n)) return false;
  // What is known of them saves the time that it took to look at their order.
  const Hybrid<T> hybrid(search);
  if (n >= 32 && search.x[0] <= t[0] && t[n - 1] <= search.x[search.nx - 1])
    for (std::int64_t i = 0; i + 8 <= n; i += 8) hybrid.template find<8, true>(t + i, cells + i);
  else
    for (std::int64_t i = 0; i + 8 <= n; i += 8) hybrid.template find<8>(t + i, cells + i, true);
  return true;
}

template bool ascend(const double*, std::int64_t);
template bool ascend(const float*, std::int64_t);
#define FIND_EIGHTS(T, Cell)                                                 \
  template void findEights(const Search<T>&, const T*, std::int64_t, Cell*); \
  template bool findAscendingEights(const Search<T>&, const T*, std::int64_t, Cell*);
FIND_EIGHTS(double, std::int32_t)
FIND_EIGHTS(double, std::int64_t)
FIND_EIGHTS(float, std::int32_t)
FIND_EIGHTS(float, std::int64_t)

}  // namespace fit::cells
