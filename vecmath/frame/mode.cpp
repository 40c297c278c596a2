// The services that set and read the calling thread's mode, error status, callback and interface
// pointer, each under two names.
#include "vecmath/frame/mode.hpp"

#include <utility>

#include "vecmath/frame/environment.hpp"

namespace vecmath {

constinit thread_local VectorMathThreadState threadState = {};

unsigned makeMode() {
  unsigned mode = modeFromEnvironment();
  if ((mode & accuracyField) == 0) mode |= ARQ_HA;
  if ((mode & errorField) == 0) mode |= ARQ_ERRMODE_DEFAULT;
  return threadState.mode = mode;
}

}  // namespace vecmath

using namespace vecmath;

#pragma GCC visibility push(default)

unsigned _arqGetMode() { return vectorMathMode(); }
[[gnu::alias("_arqGetMode")]] unsigned zyn_arq_kernel_GetMode();

// A field of which no bit is given keeps its value, and so does an accuracy that does not exist.
unsigned _arqSetMode(unsigned mode) {
  const unsigned before = vectorMathMode();
  if ((mode & accuracyField) > ARQ_EP) mode &= ~accuracyField;
  unsigned after = before;
  for (const unsigned field : {accuracyField, errorField, flushField, trapField})
    if (mode & field) after = (after & ~field) | (mode & field);
  threadState.mode = after;
  return before;
}
[[gnu::alias("_arqSetMode")]] unsigned zyn_arq_kernel_SetMode(unsigned mode);

// The slot of the dispatch tables that a mode asks for.
int zyn_arq_kernel_GetTTableIndexM(int, unsigned mode) { return static_cast<int>(mode & accuracyField) - 1; }
int zyn_arq_kernel_GetTTableIndex() { return zyn_arq_kernel_GetTTableIndexM(0, vectorMathMode()); }

int _arqGetErrStatus() { return threadState.status; }
[[gnu::alias("_arqGetErrStatus")]] int zyn_arq_kernel_GetErrStatus();
int _arqSetErrStatus(int status) { return std::exchange(threadState.status, status); }
[[gnu::alias("_arqSetErrStatus")]] int zyn_arq_kernel_SetErrStatus(int status);
int _arqClearErrStatus() { return _arqSetErrStatus(0); }
[[gnu::alias("_arqClearErrStatus")]] int zyn_arq_kernel_ClearErrStatus();

VectorMathErrorCallback _arqGetErrorCallBack() { return threadState.callback; }
[[gnu::alias("_arqGetErrorCallBack")]] VectorMathErrorCallback zyn_arq_kernel_GetErrorCallBack();
VectorMathErrorCallback _arqSetErrorCallBack(VectorMathErrorCallback callback) {
  const unsigned mode = vectorMathMode();
  _arqSetMode(callback ? mode | ARQ_ERRMODE_CALLBACK : mode & ~ARQ_ERRMODE_CALLBACK);
  return std::exchange(threadState.callback, callback);
}
[[gnu::alias("_arqSetErrorCallBack")]] VectorMathErrorCallback zyn_arq_kernel_SetErrorCallBack(
    VectorMathErrorCallback callback);
VectorMathErrorCallback _arqClearErrorCallBack() { return _arqSetErrorCallBack(nullptr); }
[[gnu::alias("_arqClearErrorCallBack")]] VectorMathErrorCallback zyn_arq_kernel_ClearErrorCallBack();

const void* _arqSetInterfInputVectorPointer(const void* vector) {
  return threadState.interfaceInput = vector;
}
[[gnu::alias("_arqSetInterfInputVectorPointer")]] const void* zyn_arq_kernel_SetInterfInputVectorPointer(
    const void* vector);

// The processor level that this library is built for: SSE4.2.
int dll_cpu_version() { return 5; }
