// Memory from the core library's allocator, in one owning type.
#pragma once
#include <cstdint>
#include <type_traits>
#include <utility>

#include "common/core_library.hpp"

inline constexpr int memoryAlignment = 128;

// `count` elements, not initialised; tests false when there was no memory for them. A `count` of 0
// still gives a block, a negative or absurd one does not.
template <class T>
class Buffer {
  static_assert(std::is_trivially_copyable_v<T>);

 public:
  Buffer() = default;
  explicit Buffer(std::int64_t count) {
    std::int64_t bytes;
    if (count >= 0 && !__builtin_mul_overflow(count, std::int64_t{sizeof(T)}, &bytes))
      data_ = static_cast<T*>(core::zyn_serv_allocate(bytes, memoryAlignment));
  }
  Buffer(Buffer&& other) noexcept : data_(other.release()) {}
  Buffer& operator=(Buffer&& other) noexcept {
    std::swap(data_, other.data_);
    return *this;
  }
  ~Buffer() {
    if (data_) core::zyn_serv_deallocate(data_);
  }
  explicit operator bool() const { return data_ != nullptr; }
  T* data() const { return data_; }
  T& operator[](std::int64_t i) const { return data_[i]; }
  T* release() { return std::exchange(data_, nullptr); }

 private:
  T* data_ = nullptr;
};
