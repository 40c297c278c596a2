/*
 * Puts a header before each malloc block that links it into a ring through blocks_, so the
 * destructor can free whatever callers never released.
 */
#include "platform/private_heap.hpp"

#include <cstdlib>

void* PrivateHeap::allocate(std::size_t size) {
  auto* block = static_cast<Block*>(std::malloc(sizeof(Block) + size));
  if (!block) return nullptr;
  const std::lock_guard guard(lock_);
  *block = {&blocks_, blocks_.after};
  blocks_.after->before = block;
  blocks_.after = block;
  return block + 1;
}

void PrivateHeap::release(void* memory) {
  Block* block = static_cast<Block*>(memory) - 1;
  {
    // Only the relinking needs the lock; the free runs outside it.
    const std::lock_guard guard(lock_);
    block->before->after = block->after;
    block->after->before = block->before;
  }
  std::free(block);
}

PrivateHeap::~PrivateHeap() {
  while (blocks_.after != &blocks_) release(blocks_.after + 1);
}
