// What vector math keeps for each thread.
#pragma once
#include "platform/thread_slot.hpp"
#include "zyn_mode.h"

// The fields of a mode
constexpr unsigned accuracyField = 0xF, errorField = 0xFF00, flushField = 0x3C0000, trapField = 0xF000000;

struct VectorMathThreadState {
  unsigned mode;  // 0: not yet set, computed at the first reading
  int status;     // of the last reported error
  VectorMathErrorCallback callback;
  const void* interfaceInput;  // the start of the caller's whole vector, from which indices count
};

VectorMathThreadState* makeThreadState();
unsigned makeMode(VectorMathThreadState* state);

// The calling thread's record; ends the process when there is no memory for one.
inline VectorMathThreadState* threadState() {
  void* const record = ThreadSlot::get();
  return record ? static_cast<VectorMathThreadState*>(record) : makeThreadState();
}
// Every call of a kernel reads the mode.
inline unsigned vectorMathMode() {
  VectorMathThreadState* const state = threadState();
  return state->mode != 0 ? state->mode : makeMode(state);
}
