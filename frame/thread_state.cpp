// The life of the threads' records: they lie in a heap of the library's own, made when the library is
// loaded or a thread first needs one, and freed when the thread ends or the library is unloaded.
#include "frame/thread_state.hpp"

#include <cstdint>
#include <cstdlib>
#include <new>

#include "common/core_library.hpp"
#include "platform/private_heap.hpp"

namespace {

constinit ThreadSlot slot;
constinit std::atomic<PrivateHeap*> heap = nullptr;
constinit std::int32_t slotLock = 0, heapLock = 0;  // locks of the core library
constinit bool processEnds = false;

void freeRecord() {
  if (!slot.get()) return;
  heap.load()->release(slot.get());
  slot.set(nullptr);
}

bool ensureSlot() {
  core::zyn_serv_lock(&slotLock);
  const bool exists = slot.exists() || slot.create([](void*) { freeRecord(); });
  core::zyn_serv_unlock(&slotLock);
  return exists;
}

bool ensureHeap() {
  if (heap) return true;
  core::zyn_serv_lock(&heapLock);
  if (!heap) heap = new (std::nothrow) PrivateHeap;
  core::zyn_serv_unlock(&heapLock);
  return heap;
}

VectorMathThreadState* makeRecord() {
  void* const memory = ensureHeap() ? heap.load()->allocate(sizeof(VectorMathThreadState)) : nullptr;
  if (!memory) return nullptr;
  if (slot.exists() && slot.set(memory)) return new (memory) VectorMathThreadState{};
  heap.load()->release(memory);
  return nullptr;
}

void printNoMemory() { core::zyn_serv_print(1, 773, 0); }

// A library can't refuse to be loaded. What fails here is tried again at the first use.
[[gnu::constructor]] void libraryLoaded() {
  if (!ensureSlot() || !makeRecord()) printNoMemory();
}

// Nothing may be released while the process ends: other threads may still compute.
[[gnu::destructor]] void libraryUnloaded() {
  if (processEnds) return;
  freeRecord();
  if (slot.exists()) slot.destroy();
  delete heap.exchange(nullptr);
}

}  // namespace

VectorMathThreadState* makeThreadState() {
  // exit() runs this routine before the library's destructor, dlclose() after it. It is registered here
  // because the routines registered while a program starts up run too late.
  [[maybe_unused]] static const int registered = std::atexit([] { processEnds = true; });
  if (!slot.exists() && !ensureSlot()) printNoMemory();
  if (VectorMathThreadState* const record = makeRecord()) return record;
  printNoMemory();
  core::zyn_serv_exit(3);
  __builtin_unreachable();
}
