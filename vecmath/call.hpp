// How the other families call vector functions: through the dispatch tables, a fixed slot each, so that the
// calling thread's accuracy has no say; without flushing to zero, and with the thread's mode put back.
#pragma once
#include <utility>

#include "vecmath/few.hpp"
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
  static bool are(const vecmath::ControlRegisters& found) {
    return vecmath::FpState::given(found, vecmath::X87::precision64, vecmath::Sse::noFlush);
  }
  explicit PlainRegisters(bool are = PlainRegisters::are({})) { areGiven = are && isFlushingOff(); }
  ~PlainRegisters() { areGiven = false; }
  PlainRegisters(const PlainRegisters&) = delete;
  PlainRegisters& operator=(const PlainRegisters&) = delete;

  [[gnu::tls_model("initial-exec")]] static inline constinit thread_local bool areGiven = false;
};

template <class F>
struct VectorFunction {
  F* const (&table)[3];
  const FewNumbers<F>& few;

  bool servesFew(Slot slot) const { return PlainRegisters::areGiven && table[slot] == few.own[slot]; }
};
template <class F, class T, class... R>
[[gnu::always_inline]] inline void callForOne(const VectorFunction<F>& function, Slot slot, const T* x,
                                              R*... r) {
  const auto byTable = [&](T x) {
    std::array<T, sizeof...(R)> y;
    [&]<std::size_t... k>(std::index_sequence<k...>) {
      callKernel(function.table, slot, 1, static_cast<const T*>(&x), &y[k]...);
    }
    (std::index_sequence_for<R...>());
    return y;
  };
  const auto y = function.servesFew(slot) ? function.few.one[slot](*x) : byTable(*x);
  std::size_t k = 0;
  ((*r = y[k++]), ...);
}
// Where the compiler knows that n is 1, the number needn't pass through memory.
template <class F, class... A>
[[gnu::always_inline]] inline void callKernel(const VectorFunction<F>& function, Slot slot, int n,
                                              A... arguments) {
  if constexpr (requires { function.few.one; })
    if (__builtin_constant_p(n) && n == 1) return callForOne(function, slot, arguments...);
  if (n < 16 && function.servesFew(slot)) return function.few.some[slot](n, arguments...);
  callKernel(function.table, slot, n, arguments...);
}
