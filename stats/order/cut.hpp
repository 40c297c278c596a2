// Keys in two parts, for selection.
#pragma once
#include <cstdint>

namespace stats {

// Elements l .. r-1 in two parts, of which the first holds those that `before` accepts; the start of the
// second. Every element moves, and a comparison decides only how far an index goes, which leaves the
// processor nothing to mispredict.
template <class K, class F>
std::int64_t cut(K* elements, std::int64_t l, std::int64_t r, F before) {
  std::int64_t middle = l;
  for (std::int64_t i = l; i < r; ++i) {
    const K element = elements[i];
    elements[i] = elements[middle];
    elements[middle] = element;
    middle += before(element);
  }
  return middle;
}

// The same with those below a bound first, many at a time where the processor can.
std::int64_t cutBelow(std::uint64_t* keys, std::int64_t l, std::int64_t r, std::uint64_t bound);
std::int64_t cutBelow(std::uint32_t* keys, std::int64_t l, std::int64_t r, std::uint32_t bound);

}  // namespace stats
