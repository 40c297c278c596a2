// The record on which every data-fitting routine works. Only creation, editors and deletion write it.
#pragma once
#include <cstdint>

#include "common/memory.hpp"
#include "fit/task/buckets.hpp"
#include "zyn_fit.h"

namespace fit {

// An array that a task owns. Short ones stand in the record itself: creating a task for a few breakpoints
// would else take several times as long as its spline.
template <class T, std::int64_t few>
class Owned {
 public:
  Owned() {}  // leaves the room as it is
  Owned(const Owned&) = delete;
  // `count` elements, not initialised; false, and none, when there is no memory for them.
  bool reset(std::int64_t count) {
    const bool fits = count >= 0 && count <= few;
    large_ = fits ? Buffer<T>() : Buffer<T>(count);
    data_ = fits ? room_ : large_.data();
    return data_;
  }
  void drop() { large_ = {}, data_ = nullptr; }
  explicit operator bool() const { return data_; }
  T* data() const { return data_; }
  T& operator[](std::int64_t i) const { return data_[i]; }

 private:
  T* data_ = nullptr;
  Buffer<T> large_;
  T room_[few];
};

// Pointers into the caller's storage, one for each function; null where none was given.
class Slots {
 public:
  // `count` empty slots; false, and none, when there is no memory for them.
  bool reset(std::int64_t count) {
    count_ = slots_.reset(count) ? count : 0;
    std::fill_n(slots_.data(), count_, nullptr);
    return static_cast<bool>(slots_);
  }
  void drop() { slots_.drop(), count_ = 0; }
  std::int64_t count() const { return count_; }
  bool holds(std::int64_t j) const { return j >= 0 && j < count_; }
  void* operator[](std::int64_t j) const { return holds(j) ? slots_[j] : nullptr; }
  void set(std::int64_t j, void* p) { slots_[j] = p; }

 private:
  Owned<void*, 4> slots_;
  std::int64_t count_ = 0;
};

}  // namespace fit

struct DFTask {
  std::uint32_t int_width = 0;  // 0: the caller's integers have 32 bits, 1: 64 bits
  std::uint8_t tag = 0;
  std::int32_t precision = 0;  // 0: float, 1: double
  std::int32_t dimension = 0;  // 1; 0 when memory ran out during creation
  std::int64_t nx = 0;
  void* x = nullptr;  // only the two ends when x_hint is DFPartitionUniform
  std::int64_t x_hint = 0;
  std::int64_t ny = 0;
  fit::Slots y;  // a single slot when y_hint is DFStorageColumns
  std::int64_t y_hint = 0;
  std::int64_t order = 0;
  std::int64_t type = 0;
  std::int64_t ic_type = 0;
  void* ic = nullptr;
  std::int64_t bc_type = 0;
  void* bc = nullptr;
  fit::Slots coeffs;
  std::int64_t coeff_hint = 0;
  std::int64_t user_flag = 0;
  // The search table of the partition. There is none on a uniform partition, nor when x or nx changed
  // since it was made: the cell search then starts from the whole partition.
  std::int64_t bucket_count = 0;
  fit::Owned<DFBucket, 17> buckets;
  double bucket_scale = 0;  // a float task keeps a float in it
};

namespace fit {

inline bool isPolynomial(std::int64_t type) { return (type >= 0 && type <= 5) || type == 9; }
inline bool isPartitionHint(std::int64_t hint) { return hint == 0 || hint == 1 || hint == 2 || hint == 4; }
inline bool isStorageHint(std::int64_t hint) {
  return hint == DFStorageNoHint || hint == DFStorageRows || hint == DFStorageColumns ||
         hint == DFStoragePerFunction;
}

// The arrays that a task owns, made from what it holds at the moment. 0 or DFStatusNoMemory.
std::int32_t placeValues(DFTask& task, void* values);
std::int32_t placeCoefficients(DFTask& task, void* coefficients, std::int64_t hint);
std::int32_t makeBuckets(DFTask& task);

}  // namespace fit
