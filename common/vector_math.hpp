// How the other families call vector math: through the dispatch tables, a fixed slot each, so that the
// calling thread's accuracy has no say; without flushing to zero, and with the thread's mode put back.
#pragma once
#include "zyn_vecmath.h"

enum Slot { slotLA, slotHA, slotEP };

// callKernel(zyn_arq_kernel_dSqrt_ttab, slotHA, n, a, r)
template <class F, class... A>
void callKernel(F* const (&table)[3], Slot slot, A... arguments) {
  const unsigned mode = _arqSetMode(FTZDAZ_OFF);
  table[slot](arguments...);
  _arqSetMode(mode);
}
