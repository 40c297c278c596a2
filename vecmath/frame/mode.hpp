// What vector math keeps for each thread.
#pragma once
#include "zyn_mode.h"

namespace vecmath {

// The fields of a mode
constexpr unsigned accuracyField = 0xF, errorField = 0xFF00, flushField = 0x3C0000, trapField = 0xF000000;

struct VectorMathThreadState {
  unsigned mode;  // 0: not yet set, computed at the first reading
  int status;     // of the last reported error
  VectorMathErrorCallback callback;
  const void* interfaceInput;  // the start of the caller's whole vector, from which indices count
};

// All zero when a thread begins or the library is loaded. In the threads' static storage, reading costs a
// single load, and nothing needs to be freed while other threads may still compute: not when a thread ends,
// not when the library is unloaded or the process exits.
// (Not inline: the objects for wider vectors keep their inline variables to themselves.)
[[gnu::tls_model("initial-exec")]] extern constinit thread_local VectorMathThreadState threadState;

unsigned makeMode();
// Every call of a kernel reads the mode.
inline unsigned vectorMathMode() { return threadState.mode != 0 ? threadState.mode : makeMode(); }
inline bool hasErrorCallback() { return threadState.callback && (vectorMathMode() & ARQ_ERRMODE_CALLBACK); }

}  // namespace vecmath
