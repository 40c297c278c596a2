// How the other families call vector functions: through the dispatch tables, a fixed slot each, so that the
// calling thread's accuracy has no say; without flushing to zero, and with the thread's mode put back.
#pragma once
#include "vecmath/frame/control_registers.hpp"
#include "zyn_vecmath.h"

enum Slot { slotLA, slotHA, slotEP };

inline bool isFlushingOff() { return (vecmath::vectorMathMode() & vecmath::flushField) == FTZDAZ_OFF; }

// callKernel(zyn_arq_kernel_dSqrt_ttab, slotHA, n, a, r)
template <class F, class... A>
void callKernel(F* const (&table)[3], Slot slot, A... arguments) {
  if (isFlushingOff()) return table[slot](arguments...);
  const unsigned mode = _arqSetMode(FTZDAZ_OFF);
  table[slot](arguments...);
  _arqSetMode(mode);
}

// ---- Few numbers ----

// To look at the control registers and to fill the widest vectors takes longer than to compute a few numbers.
// So the registers are looked at once for several calls:
//
//   const PlainRegisters plain;
//   callKernel(VectorFunction{zyn_arq_kernel_dLn_ttab, few_dLn}, slotEP, n, a, r)
class PlainRegisters {
 public:
  explicit PlainRegisters(const vecmath::ControlRegisters& found = {}) {
    areGiven =
        isFlushingOff() && vecmath::FpState::given(found, vecmath::X87::precision64, vecmath::Sse::noFlush);
  }
  ~PlainRegisters() { areGiven = before_; }
  PlainRegisters(const PlainRegisters&) = delete;
  PlainRegisters& operator=(const PlainRegisters&) = delete;

  [[gnu::tls_model("initial-exec")]] static inline constinit thread_local bool areGiven = false;

 private:
  const bool before_ = areGiven;
};

// A function's exported table, and that for few numbers
template <class F>
struct VectorFunction {
  F* const (&table)[3];
  F* const (&few)[3];
};
template <class F, class... A>
[[gnu::always_inline]] inline void callKernel(const VectorFunction<F>& function, Slot slot, int n,
                                              A... arguments) {
  if (n < 16 && PlainRegisters::areGiven) return function.few[slot](n, arguments...);
  callKernel(function.table, slot, n, arguments...);
}
