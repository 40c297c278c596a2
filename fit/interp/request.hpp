// What the caller of an interpolation asks for.
#pragma once
#include "fit/interp/spline.hpp"
#include "fit/search/plan.hpp"

namespace fit {

// Bundles the sites, search settings, derivative flags and output arrays of one interpolation, and
// reads or writes its untyped cell array at the integer width that the task sets.
template <class T>
using InterpCallback = std::conditional_t<std::is_same_v<T, double>, dDFInterpCallback, sDFInterpCallback>;

template <class T>
struct Request {
  // Held by reference, so the task must outlive the request.
  const DFTask& task;
  std::int64_t type, count;
  const T* sites;
  SearchRequest<T> search;
  std::int64_t orderCount;
  // Flags of the same width as the cells, entry k for derivative k; with orderCount 0 none is read
  // and the value alone is computed.
  const void* orders;
  T* results;
  std::int64_t resultHint;
  void* cells;
  Own<InterpCallback<T>> left, inside, right;  // for the sites of one region each
  const zyn_threading* services;

  bool wideIntegers() const { return task.int_width & 1; }
  // Compares the whole type, while returnsCells tests one bit that may be combined with others.
  bool givesCells() const { return type == DFInterpGivenCells; }
  bool returnsCells() const { return type & DFInterpReturnCells; }
  std::int64_t givenCell(std::int64_t i) const {
    return wideIntegers() ? static_cast<const std::int64_t*>(cells)[i]
                          : static_cast<const std::int32_t*>(cells)[i];
  }
  void returnCell(std::int64_t i, std::int64_t cell) const {
    if (wideIntegers())
      static_cast<std::int64_t*>(cells)[i] = cell;
    else
      static_cast<std::int32_t*>(cells)[i] = static_cast<std::int32_t>(cell);
  }
};

}  // namespace fit
