#include <initializer_list>

#include "frame/thread_state.hpp"

#define EXPORT extern "C" __attribute__((visibility("default")))

EXPORT unsigned _arqGetMode() {
  VectorMathThreadState* state = threadState();
  if (state->mode == 0) state->mode = 0x1A02;
  return state->mode;
}
EXPORT unsigned _arqSetMode(unsigned mode) {
  const unsigned before = _arqGetMode();
  unsigned after = before;
  for (const unsigned field : {0xFu, 0xFF00u, 0x3C0000u, 0xF000000u})
    if (mode & field) after = (after & ~field) | (mode & field);
  threadState()->mode = after;
  return before;
}
EXPORT int _arqGetErrStatus() { return threadState()->status; }
EXPORT VectorMathErrorCallback _arqSetErrorCallBack(VectorMathErrorCallback callback) {
  VectorMathThreadState* state = threadState();
  const VectorMathErrorCallback before = state->callback;
  const unsigned mode = _arqGetMode();
  state->callback = callback;
  _arqSetMode(callback ? mode | 0x1000 : mode & ~0x1000u);
  return before;
}
