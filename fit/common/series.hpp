// How the functions of a task are read: a value is found by a pointer and a stride, whatever the layout.
#pragma once
#include <algorithm>

#include "fit/task/task.hpp"

namespace fit {

template <class T>
struct Series {
  const T* values;
  std::int64_t stride;
  T operator[](std::int64_t i) const { return values[i * stride]; }
};

inline std::int64_t ceiling(std::int64_t a, std::int64_t b) { return (a + b - 1) / b; }

// A task without a count of functions is worked as one function.
inline std::int64_t functionCount(const DFTask& task) { return std::max<std::int64_t>(task.ny, 1); }

template <class T>
Series<T> series(const DFTask& task, std::int64_t j) {
  if (task.y_hint == DFStorageColumns) return {static_cast<const T*>(task.y[0]) + j, functionCount(task)};
  return {static_cast<const T*>(task.y[j]), 1};
}

// Whether every function has its values, and its coefficients.
inline bool filled(const Slots& slots, std::int64_t count) {
  for (std::int64_t j = 0; j < count; ++j)
    if (!slots[j]) return false;
  return true;
}
inline bool hasValues(const DFTask& task) {
  return filled(task.y, task.y_hint == DFStorageColumns ? 1 : functionCount(task));
}
inline bool hasCoefficients(const DFTask& task) { return filled(task.coeffs, functionCount(task)); }

}  // namespace fit
