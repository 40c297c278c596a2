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
    const Field c = field(x87), m = field(sse);
    asm volatile("fnstcw %0" : "=m"(control_));
    controlChanged_ = (control_ & c.mask) != c.value;
    if (controlChanged_) {
      const unsigned short wanted = (control_ & ~c.mask) | c.value;
      asm volatile("fnclex\n\tfldcw %0" : : "m"(wanted));
    }
    mxcsr_ = _mm_getcsr();
    mxcsrChanged_ = (mxcsr_ & m.mask) != m.value;
    if (mxcsrChanged_) _mm_setcsr((mxcsr_ & ~m.mask) | m.value);
  }
  ~FpState() {
    if (controlChanged_) asm volatile("fldcw %0" : : "m"(control_));
    if (mxcsrChanged_) _mm_setcsr(mxcsr_ | (_mm_getcsr() & exceptionFlags));
  }
  FpState(const FpState&) = delete;
  FpState& operator=(const FpState&) = delete;

 private:
  static constexpr unsigned exceptionFlags = 0x3F;
  static constexpr unsigned masked = 0x1F80;          // every exception masked, rounding to nearest
  static constexpr unsigned maskedFlushing = 0x9FC0;  // the same, results and arguments flushed to zero
  struct Field {
    unsigned mask, value;  // the bits that matter, and what they must be
  };
  static Field field(X87 x87) {
    if (x87 == X87::masks) return {0x3F, 0x3F};
    return {0xF3F, x87 == X87::precision53 ? 0x23Fu : 0x33Fu};
  }
  static Field field(Sse sse) {
    if (sse == Sse::masks) return {masked, masked};
    const bool flush = sse == Sse::byMode && (vectorMathMode() & 0x3C0000) == 0x280000;
    return {0xFFC0, flush ? maskedFlushing : masked};
  }

  unsigned mxcsr_;
  unsigned short control_;
  bool controlChanged_, mxcsrChanged_;
};
