// What vector math keeps for each thread.
#pragma once
#include "zyn_vecmath.h"

struct VectorMathThreadState {
  unsigned mode;  // 0: not yet set, computed at the first reading
  int status;     // of the last reported error
  VectorMathErrorCallback callback;
  const void* interfaceInput;  // the start of the caller's whole vector, from which indices count
};

// The calling thread's record; ends the process when there is no memory for one.
VectorMathThreadState* threadState();
