// The bucket of a site tells a few breakpoints between which halving finds the cell. Several sites go abreast
// through as many steps as the widest of their ranges needs: no step depends on a comparison, so the
// processor never guesses wrong.
#pragma once
#include <algorithm>

#include "fit/search/search.hpp"

namespace fit::cells {

template <class Number, int count>
struct Several {
  typedef Number Type __attribute__((vector_size(count * sizeof(Number))));
};

// Calls find(count, i) for the sites i .. i + count - 1 of n, with constant counts up to 4: few calls, since
// the processor may guess wrong once in each.
[[gnu::always_inline]] inline void inFours(std::int64_t n, auto find) {
  std::int64_t i = 0;
  for (; i + 4 <= n; i += 4) find(std::integral_constant<int, 4>{}, i);
  if (n - i == 1)
    find(std::integral_constant<int, 1>{}, i);
  else if (n - i == 2)
    find(std::integral_constant<int, 2>{}, i);
  else if (n - i == 3)
    find(std::integral_constant<int, 3>{}, i);
}

// No comparison holds for a NaN, but callers see its cell, and it must stay what it has always been: that of
// a search which halves the range of the first bucket until few breakpoints are left, going up each time
// because no breakpoint lies above a NaN, and then counts those that lie at or below it, which are none.
template <class T>
std::int64_t cellOfNaN(const Search<T>& search) {
  if (search.method == Method::sorted) return search.nx;
  if (search.cellOfNaN >= 0) return search.cellOfNaN;
  constexpr std::int64_t few = sizeof(T) == sizeof(double) ? 20 : 40;
  std::int64_t lower = 0, upper = search.buckets ? search.buckets[0].upper : search.nx - 1;
  while (upper - lower > few) lower = (lower + upper) / 2;
  return upper - lower <= 1 ? upper : lower;
}

template <class T>
class Hybrid {
  using V = Vector<T>;

 public:
  [[gnu::always_inline]] explicit Hybrid(const Search<T>& search)
      : x_(search.x),
        buckets_(search.buckets),
        nx_(search.nx),
        first_(x_[0]),
        last_(x_[nx_ - 1]),
        scale_(search.parameter),
        lastBucket_(search.lastBucket) {}

  // The sites may be known to lie within the partition.
  template <int abreast, bool inside = false, class Cell>
  [[gnu::always_inline]] void find(const T* t, Cell* cells) const {
    std::int64_t piece[abreast];
    findPieces<abreast>(t, piece);
    if constexpr (abreast >= 4) {
      using Cells = typename Several<std::int64_t, lanes<V>>::Type;
      for (int i = 0; i < abreast; i += lanes<V>) {  // stored as they will be loaded
        const V site = load<V>(t + i);
        Cells cell;
        for (int lane = 0; lane < lanes<V>; ++lane) cell[lane] = piece[i + lane];
        cell += 1;
        if (!inside) cell += __builtin_convertvector((site < first_) - (site > last_), Cells);
        const auto stored = __builtin_convertvector(cell, typename Several<Cell, lanes<V>>::Type);
        std::memcpy(cells + i, &stored, sizeof stored);
      }
    } else {
      for (int i = 0; i < abreast; ++i)
        cells[i] = static_cast<Cell>(piece[i] + 1 + (inside ? 0 : (t[i] > last_) - (t[i] < first_)));
    }
  }

  template <class Cell>
  [[gnu::always_inline]] void findFew(const T* t, std::int64_t n, Cell* cells) const {
    inFours(
        n, [ =, this ](auto count, std::int64_t i)
               __attribute__((always_inline)) { find<count>(t + i, cells + i); });
  }

  // The same less one, within 0 .. nx-2: the pieces of a spline that serve the sites.
  template <int abreast>
  [[gnu::always_inline]] void findPieces(const T* t, std::int64_t* at) const {
    const std::int64_t end = nx_ - 1;
    std::int64_t width = end;
    if (buckets_) {
      std::int64_t bucket[abreast];
      if constexpr (abreast >= 4) {
        for (int i = 0; i < abreast; i += lanes<V>) {
          const V place = min(max((load<V>(t + i) - first_) * scale_, V{}), broadcast(lastBucket_));
          for (int lane = 0; lane < lanes<V>; ++lane)
            bucket[i + lane] = static_cast<std::int64_t>(place[lane]);
        }
      } else {
        for (int i = 0; i < abreast; ++i) bucket[i] = bucketOf(t[i], first_, scale_, lastBucket_);
      }
      std::int64_t widths = 0;  // as many digits as the widest one, so as many steps
      for (int i = 0; i < abreast; ++i) {
        const DFBucket range = buckets_[bucket[i]];
        at[i] = range.lower, widths |= range.upper - range.lower - 1;
      }
      width = widths + 1;
      if (abreast > 1) {
        width = std::min(width, end);
        for (int i = 0; i < abreast; ++i) at[i] = std::min(at[i], end - width);
      }
    } else {
      std::fill_n(at, abreast, 0);
    }
    while (width > 1) {
      const std::int64_t half = width / 2;
      for (int i = 0; i < abreast; ++i) {  // for one site g++ would else make it a jump now and then
        const bool upper = __builtin_expect_with_probability(x_[at[i] + half] <= t[i], 1, 0.5);
        at[i] += upper ? half : 0;
      }
      width -= half;
    }
  }

 private:
  const T* x_;
  const DFBucket* buckets_;
  std::int64_t nx_;
  T first_, last_, scale_, lastBucket_;
};

}  // namespace fit::cells
