// One function on its partition, as the cubic splines through slopes see it. V is a number or a vector of
// neighbouring ones.
#pragma once
#include "fit/common/series.hpp"
#include "fit/construct/cells.hpp"

// Part of an array: data[0] stands for element `first` of the whole.
template <class T>
struct Window {
  T* data;
  std::int64_t first;
  T* operator+(std::int64_t i) const { return data + (i - first); }
  T& operator[](std::int64_t i) const { return data[i - first]; }
};

template <class T, bool uniform>
struct Curve {
  std::int64_t nx;
  const T *x, *ic, *bc;
  std::int64_t bc_type;
  T h, r;  // the step of a uniform partition, and its reciprocal
  T* c;    // the coefficients, four a cell
  Series<T> values;
  Window<const T> y;  // the same side by side, as far as the cells at hand need them

  Curve(const DFTask& task, std::int64_t j)
      : nx(task.nx),
        x(static_cast<const T*>(task.x)),
        ic(static_cast<const T*>(task.ic)),
        bc(static_cast<const T*>(task.bc)),
        bc_type(task.bc_type),
        h((x[1] - x[0]) / T(nx - 1)),
        r(1 / h),
        c(static_cast<T*>(task.coeffs[j])),
        values(series<T>(task, j)),
        y{values.values, 0} {}

  // Values with a stride are copied once, so that every later step finds neighbours side by side.
  void gather(std::int64_t begin, std::int64_t end, T* room) {
    if (values.stride == 1) return;
    for (std::int64_t i = begin; i < end; ++i) room[i - begin] = values[i];
    y = {room, begin};
  }

  template <class V>
  V length(std::int64_t i) const {
    if constexpr (uniform)
      return V{} + h;
    else
      return load<V>(x + i + 1) - load<V>(x + i);
  }
  template <class V>
  V reciprocal(std::int64_t i) const {
    if constexpr (uniform)
      return V{} + r;
    else
      return 1 / length<V>(i);
  }
  // The slope of any cell, which may lie at the other end of a periodic function.
  T slopeAcross(std::int64_t i) const {
    const T difference = values[i + 1] - values[i];
    return uniform ? difference * r : difference / length<T>(i);
  }
};
