// The floating-point control state of a computing call: exceptions masked, rounding to nearest, and
// on leaving the caller's control bits again, with the exception flags raised meanwhile kept.
//
// The compiler does not know that arithmetic depends on these registers. The function that holds an
// FpState must leave all arithmetic to functions that are never inlined into it.
#pragma once
#include <immintrin.h>

#include "vecmath/frame/mode.hpp"

namespace vecmath {

// What a call needs. `asFound` leaves the caller's settings as they are, and only masks exceptions: those of
// the x87 unit are precision and rounding, the others rounding and the treatment of subnormal numbers.
enum class X87 { asFound, precision53, precision64 };
enum class Sse { byMode, noFlush, asFound };

// The flags of the exceptions that tell of a wrong result: invalid operations, divisions by zero, overflows.
// It begins with those that the caller has already. drop() takes back what was raised since, for results that
// nobody uses, and keep() makes what is raised by then stay.
struct Exceptions {
  unsigned mxcsr;
  Exceptions() { asm volatile("stmxcsr %0" : "=m"(mxcsr)); }
  void drop() const { _mm_setcsr((_mm_getcsr() & ~wrongResults) | (mxcsr & wrongResults)); }
  void keep() { mxcsr |= _mm_getcsr() & wrongResults; }

 private:
  static constexpr unsigned wrongResults = _MM_EXCEPT_INVALID | _MM_EXCEPT_DIV_ZERO | _MM_EXCEPT_OVERFLOW;
};

// The control registers as a call finds them, first the one that takes longest
struct ControlRegisters : Exceptions {
  unsigned short control;
  ControlRegisters() { asm volatile("fnstcw %0" : "=m"(control)); }
  bool directedRounding() const { return (mxcsr & 0x6000) != 0; }
};

class FpState {
 public:
  // Whether they are as they must be. Nearly all callers have them so, and a call need not hold a state then.
  static bool given(const ControlRegisters& found, X87 x87, Sse sse) {
    const Difference wrong = difference(found, x87, sse);
    return wrong.control == 0 && wrong.mxcsr == 0;
  }

  FpState(const ControlRegisters& found, X87 x87, Sse sse)
      : found_(found), wrong_(difference(found, x87, sse)) {
    if (wrong_.mxcsr != 0) _mm_setcsr(found_.mxcsr ^ wrong_.mxcsr);
    if (wrong_.control != 0) {
      // The status comes before `next` is stored. The other way round fldcw was seen to take 400 cycles.
      unsigned short status;
      asm volatile("fnstsw %0" : "=m"(status));
      const unsigned short next = found_.control ^ wrong_.control;
      if ((status & pending) != 0) asm volatile("fnclex");  // which takes as long as some twenty results
      asm volatile("fldcw %0" : : "m"(next));
    }
  }
  ~FpState() {
    if (wrong_.control != 0) {
      // What was raised meanwhile would trap at the caller's next x87 instruction.
      if ((found_.control & x87Masked) != x87Masked) asm volatile("fnclex");
      asm volatile("fldcw %0" : : "m"(found_.control));
    }
    if (wrong_.mxcsr != 0) _mm_setcsr(found_.mxcsr | (_mm_getcsr() & exceptionFlags));
  }
  FpState(const FpState&) = delete;
  FpState& operator=(const FpState&) = delete;

 private:
  static constexpr unsigned exceptionFlags = 0x3F, x87Masked = 0x3F;
  static constexpr unsigned pending = 0x80FF;  // all that fnclex clears

  struct Difference {
    unsigned mxcsr, control;
  };

  // The bits that a call needs otherwise
  static Difference difference(const ControlRegisters& found, X87 x87, Sse sse) {
    constexpr unsigned masked = 0x1F80, flushing = 0x8040;
    // The bits that matter, and what they must be. For SSE, everything masked is also rounding to nearest.
    const unsigned control = x87 == X87::asFound ? x87Masked : 0xF00 | x87Masked;
    const unsigned wantedControl = x87Masked | (x87 == X87::precision53   ? 0x200
                                                : x87 == X87::precision64 ? 0x300
                                                                          : 0);
    const unsigned mxcsr = sse == Sse::asFound ? masked : 0xFFC0;
    const bool flush = sse == Sse::byMode && (vectorMathMode() & flushField) == FTZDAZ_ON;
    const unsigned wantedMxcsr = flush ? masked | flushing : masked;
    return {(found.mxcsr & mxcsr) ^ wantedMxcsr, (found.control & control) ^ wantedControl};
  }

  const ControlRegisters& found_;
  const Difference wrong_;
};

}  // namespace vecmath
