// Creation and deletion of tasks, and the arrays that a task owns.
#include "fit/task/task.hpp"

#include <new>

namespace fit {

namespace {

// The first function's array begins at `first`. Unless each has one of its own, the others follow, each
// after `length` rows of `width` elements.
std::int32_t place(const DFTask& task, Slots& slots, std::int64_t count, std::int64_t hint, void* first,
                   std::int64_t length, std::int64_t width) {
  // The distance in bytes from one function's array to the next: 10 rows of 4 doubles give 320.
  std::int64_t step = task.precision ? sizeof(double) : sizeof(float), extent;
  // extent serves only as a check: once it fits, j * step in the loop can't overflow, as j stays
  // below count.
  if (__builtin_mul_overflow(step, length, &step) || __builtin_mul_overflow(step, width, &step) ||
      __builtin_mul_overflow(step, count, &extent) || !slots.reset(count)) {
    // An overflow skips reset, so the slots of an earlier call could still be there.
    slots.drop();
    return DFStatusNoMemory;
  }
  // With an array for each function only slot 0 is known now; the others stay null. The minimum
  // keeps a count of 0 from writing a slot.
  const std::int64_t placed = hint & DFStoragePerFunction ? std::min<std::int64_t>(count, 1) : count;
  for (std::int64_t j = 0; j < placed; ++j) slots.set(j, static_cast<char*>(first) + j * step);
  return DFStatusOk;
}

// The scale is in buckets per unit length: 16 buckets from 0 to 8 give 2, and a site at 3.2 falls
// into bucket 6. x must hold all nx breakpoints, with the last above the first.
template <class T>
void scaleAndFill(DFTask& task) {
  const T* x = static_cast<const T*>(task.x);
  const T scale = static_cast<T>(task.bucket_count) / (x[task.nx - 1] - x[0]);
  task.bucket_scale = scale;
  fillBuckets(x, task.nx, task.bucket_count, scale, task.buckets.data());
}

template <class T>
std::int32_t newTask(DFTask** handle, std::int64_t nx, const T* x, std::int64_t x_hint, std::int64_t ny,
                     const T* y, std::int64_t y_hint, std::uint32_t int_width) {
  if (nx < 2) return DFStatusBadNx;
  if (!x) return DFStatusNoPartition;
  if (!isPartitionHint(x_hint)) return DFStatusBadPartitionHint;
  // No values at all, ny = 0 with a null y, pass both tests.
  if (ny != 0 && !y) return DFStatusNoValues;
  if (ny == 0 && y) return DFStatusBadNy;
  if (!isStorageHint(y_hint)) return DFStatusBadValuesHint;
  if (ny < 0) return DFStatusBadNy;
  if (!handle) return DFStatusNoTask;

  void* memory = core::zyn_serv_allocate(sizeof(DFTask), memoryAlignment);
  *handle = memory ? new (memory) DFTask : nullptr;  // DFTask{} would also clear the room of its arrays
  if (!memory) return DFStatusNoMemory;
  // Should memory run out below, the caller is left with a task that serves only to be deleted.
  DFTask& task = **handle;
  // placeValues and makeBuckets read these fields, so they are set before either call.
  task.precision = sizeof(T) == sizeof(double);
  task.nx = nx;
  task.x = const_cast<T*>(x);
  task.x_hint = x_hint;
  task.ny = ny;
  task.y_hint = y_hint;
  if (y && placeValues(task, const_cast<T*>(y)) != DFStatusOk) {
    task.ny = 0;
    return DFStatusNoMemory;
  }
  task.int_width = int_width != 0;
  task.tag = 4;
  task.dimension = 1;
  // A uniform partition gives only its two ends, so x[nx - 1] would lie outside the array.
  return x_hint == DFPartitionUniform ? DFStatusOk : makeBuckets(task);
}

}  // namespace

std::int32_t placeValues(DFTask& task, void* values) {
  const std::int64_t slots = task.y_hint == DFStorageColumns ? 1 : task.ny;
  return place(task, task.y, slots, task.y_hint, values, task.nx, 1);
}

// The type and the order must be set before this call. With nx = 5, a cubic spline takes 4 * 4 =
// 16 coefficients a function, a quadratic one with knots 5 * 3 = 15.
std::int32_t placeCoefficients(DFTask& task, void* coefficients, std::int64_t hint) {
  const std::int64_t pieces = task.type == DFSplineWithKnots ? task.nx : task.nx - 1;
  return place(task, task.coeffs, task.ny, hint, coefficients, pieces, task.order);
}

std::int32_t makeBuckets(DFTask& task) {
  task.bucket_count = bucketCount(task.nx);
  // One entry more than there are buckets, because a site on the last breakpoint gives k =
  // bucket_count.
  if (!task.buckets.reset(task.bucket_count + 1)) return DFStatusNoMemory;
  task.precision ? scaleAndFill<double>(task) : scaleAndFill<float>(task);
  return DFStatusOk;
}

}  // namespace fit

using namespace fit;

std::int32_t zyn_df_kernel_dNewTask1D(DFTask** handle, std::int64_t nx, const double* x, std::int64_t x_hint,
                                      std::int64_t ny, const double* y, std::int64_t y_hint,
                                      std::uint32_t int_width) {
  return newTask(handle, nx, x, x_hint, ny, y, y_hint, int_width);
}

std::int32_t zyn_df_kernel_sNewTask1D(DFTask** handle, std::int64_t nx, const float* x, std::int64_t x_hint,
                                      std::int64_t ny, const float* y, std::int64_t y_hint,
                                      std::uint32_t int_width) {
  return newTask(handle, nx, x, x_hint, ny, y, y_hint, int_width);
}

// The record was built by placement new, so its destructor is called by hand before the memory
// goes. The null left behind makes a second call return DFStatusNoTask.
std::int32_t zyn_df_kernel_DeleteTask(DFTask** handle) {
  if (!handle || !*handle) return DFStatusNoTask;
  (*handle)->~DFTask();
  core::zyn_serv_deallocate(*handle);
  *handle = nullptr;
  return DFStatusOk;
}
