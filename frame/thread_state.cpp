#include "frame/thread_state.hpp"

#include <cstdlib>
#include <new>

#include "common/core_library.hpp"
#include "platform/private_heap.hpp"
#include "platform/thread_slot.hpp"

static constinit ThreadSlot slot;
static std::atomic<PrivateHeap*> heap;
static int slotLock, heapLock;
static bool processEnds;

enum Reason { processDetach, processAttach, threadAttach, threadDetach };
static int libraryLoadHandler(Reason reason, bool ending);

static void threadEnds(void*) {
  libraryLoadHandler(threadDetach, false);
}

static VectorMathThreadState* makeRecord() {
  if (!heap) {
    core::zyn_serv_lock(&heapLock);
    if (!heap) heap = new (std::nothrow) PrivateHeap;
    core::zyn_serv_unlock(&heapLock);
  }
  if (!heap) return nullptr;
  void* memory = heap.load()->allocate(sizeof(VectorMathThreadState));
  if (!memory) return nullptr;
  if (!slot.exists() || !slot.set(memory)) {
    heap.load()->release(memory);
    return nullptr;
  }
  return new (memory) VectorMathThreadState{};
}

static bool ensureSlot() {
  core::zyn_serv_lock(&slotLock);
  const bool exists = slot.exists() || slot.create(threadEnds);
  core::zyn_serv_unlock(&slotLock);
  return exists;
}

VectorMathThreadState* makeThreadState() {
  // exit() runs this routine before the library's destructor, dlclose() after it; registered from here
  // because the routines registered while a program starts up run too late.
  static const int registered = std::atexit([] { processEnds = true; });
  (void)registered;
  if (!slot.exists() && !ensureSlot()) core::zyn_serv_print(1, 773, 0);
  if (auto* record = makeRecord()) return record;
  core::zyn_serv_print(1, 773, 0);
  core::zyn_serv_exit(3);
  __builtin_unreachable();
}

static void freeRecord() {
  if (!slot.exists()) return;
  if (void* record = slot.get()) {
    heap.load()->release(record);
    slot.set(nullptr);
  }
}

static int libraryLoadHandler(Reason reason, bool ending) {
  if (reason == processAttach) {
    if (!ensureSlot() || !makeRecord()) {
      core::zyn_serv_print(1, 773, 0);
      return 0;
    }
  } else if (reason == threadDetach) {
    freeRecord();
  } else if (reason == processDetach && !ending) {
    freeRecord();
    if (slot.exists()) slot.destroy();
    delete heap.exchange(nullptr);
  }
  return 1;
}
[[gnu::constructor]] static void attach() { libraryLoadHandler(processAttach, false); }
[[gnu::destructor]] static void detach() { libraryLoadHandler(processDetach, processEnds); }
