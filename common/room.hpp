// Working memory for one call: on the stack when little is needed, else from the core allocator.
#pragma once
#include "common/memory.hpp"

template <class T, std::int64_t small = 1024>
class Room {
 public:
  explicit Room(std::int64_t count) {
    if (count > small) {
      large_ = Buffer<T>(count);
      data_ = large_.data();
    }
  }
  Room(const Room&) = delete;
  explicit operator bool() const { return data_ != nullptr; }
  T* data() const { return data_; }
  T& operator[](std::int64_t i) const { return data_[i]; }

 private:
  alignas(64) T own_[small];  // no vector of it lies across two lines of the cache
  Buffer<T> large_;
  T* data_ = own_;
};
