/*
 * Gives callers access to the calling thread's mode, error status and error callback. Both setters
 * return what was there before.
 */
#include <initializer_list>

#include "frame/thread_state.hpp"

#define EXPORT extern "C" __attribute__((visibility("default")))

unsigned makeMode(VectorMathThreadState* state) { return state->mode = 0x1A02; }

EXPORT unsigned _arqGetMode() { return vectorMathMode(); }
EXPORT unsigned _arqSetMode(unsigned mode) {
  const unsigned before = _arqGetMode();
  unsigned after = before;
  // A field that is zero in the new mode keeps its old bits: 0x100 set over 0x1A02 gives 0x102.
  for (const unsigned field : {0xFu, 0xFF00u, 0x3C0000u, 0xF000000u})
    if (mode & field) after = (after & ~field) | (mode & field);
  threadState()->mode = after;
  return before;
}
EXPORT int _arqGetErrStatus() { return threadState()->status; }
using VectorMathErrorCallback = int (*)(struct VectorMathErrorContext*);
EXPORT VectorMathErrorCallback _arqSetErrorCallBack(VectorMathErrorCallback callback) {
  VectorMathThreadState* state = threadState();
  const VectorMathErrorCallback before = state->callback;
  const unsigned mode = _arqGetMode();
  state->callback = callback;
  // reportError calls the callback only while this bit is set.
  _arqSetMode(callback ? mode | 0x1000 : mode & ~0x1000u);
  return before;
}
