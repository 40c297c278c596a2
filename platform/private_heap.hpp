// A heap whose remaining blocks are freed with it.
#pragma once
#include <cstddef>
#include <mutex>

class PrivateHeap {
 public:
  PrivateHeap() = default;
  ~PrivateHeap();
  PrivateHeap(const PrivateHeap&) = delete;
  PrivateHeap& operator=(const PrivateHeap&) = delete;
  void* allocate(std::size_t size);  // null when there is no memory
  void release(void* block);

 private:
  struct Block {
    Block *before, *after;
  };
  Block blocks_{&blocks_, &blocks_};
  std::mutex lock_;
};
