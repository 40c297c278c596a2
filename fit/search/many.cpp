// Many sites on a listed partition.
#include "common/widest.hpp"
#include "fit/search/listed.hpp"

namespace fit::cells {
namespace {

// Without AVX vectors of 32 bytes would go through memory.
template <class T>
[[gnu::always_inline]] inline bool areRegularByWide(const T* t, std::int64_t n, std::int64_t ahead) {
  return __builtin_cpu_supports("x86-64-v3") ? areRegular<32 / sizeof(T)>(t, n, ahead)
                                             : areRegular<lanes<Vector<T>>>(t, n, ahead);
}

}  // namespace

template <class T>
WIDEST bool ascend(const T* t, std::int64_t n) {
  return areRegularByWide(t, n, 1);
}

template <class T, class Cell>
WIDEST bool findEights(const Search<T>& search, const T* t, std::int64_t n, Cell* cells) {
  const bool sorted = search.method == Method::sorted;
  const std::int64_t eights = n / 8 * 8;
  const Hybrid<T> hybrid(search);
  const auto find = [&](auto inside) __attribute__((always_inline)) {
    for (std::int64_t i = 0; i < eights; i += 8) hybrid.template find<8, inside>(t + i, cells + i);
  };
  if (n < 32 || sorted) {
    const bool regular = areRegularByWide(t, n, sorted);
    // With many of them, what is known saves the time that it took to look at their order.
    if (n >= 32 && regular && search.x[0] <= t[0] && t[n - 1] <= search.x[search.nx - 1])
      find(std::true_type{});
    else
      find(std::false_type{});
    return regular;
  }
  // Many others need only be numbers, which takes less time to see in passing.
  Integers<Vector<T>> numbers = Vector<T>{} <= Vector<T>{};
  for (std::int64_t i = 0; i < eights; i += 8) {
    hybrid.template find<8>(t + i, cells + i);
    for (int k = 0; k < 8; k += lanes<Vector<T>>)
      numbers &= load<Vector<T>>(t + i + k) == load<Vector<T>>(t + i + k);
  }
  return signs(~numbers) == 0 && areRegularByWide(t + eights, n - eights, 0);
}

// The next sites are in the same cell, or the search goes on from there.
template <class T, class Cell>
void findDense(const Search<T>& search, const T* t, std::int64_t n, std::int64_t& bound, Cell* cells) {
  const T* const x = search.x;
  const std::int64_t nx = search.nx;
  const T last = x[nx - 1];
  std::int64_t cell = bound, i = 0;
  while (i < n && cell < nx) {
    constexpr int abreast = lanes<Vector<T>>;
    while (i + abreast <= n && signs(load<Vector<T>>(t + i) < x[cell]) == (1u << abreast) - 1) {
      std::fill_n(cells + i, abreast, static_cast<Cell>(cell));
      i += abreast;
    }
    if (i == n) break;
    if (t[i] != last && !(x[cell] > t[i])) cell = climb(x, nx, cell + 1, t[i]);
    cells[i] = static_cast<Cell>(t[i] == last ? nx - 1 : cell);
    ++i;
  }
  for (; i < n; ++i) cells[i] = static_cast<Cell>(nx - (t[i] == last));
  bound = cell;
}

template bool ascend(const double*, std::int64_t);
template bool ascend(const float*, std::int64_t);
#define FIND(T, Cell)                                                        \
  template bool findEights(const Search<T>&, const T*, std::int64_t, Cell*); \
  template void findDense(const Search<T>&, const T*, std::int64_t, std::int64_t&, Cell*);
FIND(double, std::int32_t)
FIND(double, std::int64_t)
FIND(float, std::int32_t)
FIND(float, std::int64_t)

}  // namespace fit::cells
