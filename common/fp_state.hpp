// The floating-point control state of a computing call: exceptions masked, rounding to nearest, and
// on leaving the caller's control bits again, with the exception flags raised meanwhile kept.
//
// The compiler does not know that arithmetic depends on these registers. The function that holds an
// FpState must leave all arithmetic to functions that are never inlined into it.
#pragma once
#include <immintrin.h>

#include "frame/thread_state.hpp"

enum class X87 { masks, precision53, precision64 };  // masks: whatever precision the caller has
enum class Sse { byMode, noFlush, masks };           // masks: the caller's rounding and flushing too

class FpState {
 public:
  FpState(X87 x87, Sse sse) {
    asm volatile("stmxcsr %0" : "=m"(mxcsr_));  // first, since it takes longest
    asm volatile("fnstcw %0" : "=m"(control_));
    constexpr unsigned x87Masked = 0x3F, masked = 0x1F80, flushing = 0x8040;
    // The bits that matter, and what they must be. For SSE, everything masked is also rounding to nearest.
    const unsigned control = x87 == X87::masks ? x87Masked : 0xF00 | x87Masked;
    const unsigned wantedControl = x87Masked | (x87 == X87::precision53   ? 0x200
                                                : x87 == X87::precision64 ? 0x300
                                                                          : 0);
    const unsigned mxcsr = sse == Sse::masks ? masked : 0xFFC0;
    const bool flush = sse == Sse::byMode && (vectorMathMode() & flushField) == FTZDAZ_ON;
    const unsigned wantedMxcsr = flush ? masked | flushing : masked;

    const unsigned wrongControl = (control_ & control) ^ wantedControl;
    const unsigned wrongMxcsr = (mxcsr_ & mxcsr) ^ wantedMxcsr;
    changed_ = (wrongControl | wrongMxcsr) != 0;
    if (!changed_) [[likely]]
      return;
    mxcsrChanged_ = wrongMxcsr != 0;
    if (mxcsrChanged_) _mm_setcsr(mxcsr_ ^ wrongMxcsr);
    if (wrongControl != 0) {
      const unsigned short next = control_ ^ wrongControl;
      unsigned short status;
      asm volatile("fnstsw %0" : "=m"(status));
      if ((status & pending) != 0) asm volatile("fnclex");  // which takes as long as some twenty results
      asm volatile("fldcw %0" : : "m"(next));
    }
  }
  ~FpState() {
    if (!changed_) [[likely]]
      return;
    asm volatile("fldcw %0" : : "m"(control_));
    if (mxcsrChanged_) _mm_setcsr(mxcsr_ | (_mm_getcsr() & exceptionFlags));
  }
  FpState(const FpState&) = delete;
  FpState& operator=(const FpState&) = delete;

 private:
  static constexpr unsigned exceptionFlags = 0x3F;
  static constexpr unsigned pending = 0x80FF;  // all that fnclex clears

  unsigned mxcsr_;
  unsigned short control_;
  bool changed_, mxcsrChanged_;  // either of them; this one
};
