/*
 * Reports an error at one element of a vector function. The status goes into the thread's record,
 * a callback may inspect and replace the results, and then the mode decides on errno, a message
 * and a trap. All four element types pass through one context of doubles.
 */
#include "frame/report.hpp"

#include <cerrno>
#include <cstring>

#include "common/core_library.hpp"
#include "common/simd.hpp"
#include "frame/thread_state.hpp"
#include "zyn_vecmath.h"
static double re(double x) { return x; }
static double im(double) { return 0; }
template <class T>
double re(Complex<T> x) {
  return x.re;
}
template <class T>
double im(Complex<T> x) {
  return x.im;
}
template <class T>
void put(T& x, double r, double) {
  x = static_cast<T>(r);
}
template <class T>
void put(Complex<T>& x, double r, double i) {
  x = {static_cast<T>(r), static_cast<T>(i)};
}
// Loads two environments: the first has the flag pending and the chosen traps unmasked, the second
// is the saved one with the flag added. Status 2 gives flag 4, which mode bit 0x2000000 unmasks.
static void raiseX87(const VectorMathErrorContext& c) {
  static constexpr unsigned char flag[] = {0, 1, 4, 8, 16};
  struct {
    unsigned short control, r1, status, r2;
    unsigned rest[5];
  } e, t;
  const unsigned mode = _arqGetMode();
  const unsigned f = c.status >= 1 && c.status <= 4 ? flag[c.status] : 0;
  const unsigned u = (mode >> 24 & 1) | (mode >> 25 & 1) << 2 | (mode >> 26 & 1) << 3 | (mode >> 27 & 1) << 4;
  asm volatile("fnstenv %0" : "=m"(e));
  t = e;
  t.control &= ~u;
  t.status = (t.status & ~0x3F) | f;
  asm volatile("fldenv %0" : : "m"(t));
  // Loading a pending exception doesn't trap by itself; the next waiting instruction does, so it
  // is forced here.
  asm volatile("fwait");
  // With everything masked, the flag stays readable but can't trap again later.
  e.control |= 0x3F;
  e.status |= f;
  asm volatile("fldenv %0" : : "m"(e));
}
template <class T>
void reportError(int status, int index, const char* name, Strided<const T> a1, Strided<const T> a2,
                 Strided<T> r1, Strided<T> r2) {
  const unsigned mode = _arqGetMode();
  if ((mode & 0xFF00) == 0x2000) return;
  VectorMathThreadState* s = threadState();
  s->status = status;
  if ((mode & 0xFF00) == 0x100) return;
  VectorMathErrorContext c{};
  c.status = status;
  // A block that starts 512 elements into the caller's vector turns index 3 into 515.
  c.index = index + (s->interfaceInput ? a1.base - static_cast<const T*>(s->interfaceInput) : 0);
  c.nameLength = strnlen(name, 47);
  std::memcpy(c.name, name, c.nameLength);
  c.argument1 = re(a1[index]);
  c.argument2 = re(a2[index]);
  c.result1 = re(r1[index]);
  c.result2 = re(r2[index]);
  c.argument1Imaginary = im(a1[index]);
  c.argument2Imaginary = im(a2[index]);
  c.result1Imaginary = im(r1[index]);
  c.result2Imaginary = im(r2[index]);
  // A nonzero answer ends the report: no further action, and the results stay unwritten.
  if ((mode & 0x1000) && s->callback && s->callback(&c) != 0) return;
  if (mode & 0x2F00) {
    // Read again, since the callback may have changed the mode.
    const unsigned m = _arqGetMode();
    if (m & 0x200) errno = c.status == 1 ? EDOM : ERANGE;
    if (m & 0x400) core::zyn_serv_print(1, 749 + c.status, 1, c.name);
    if (m & 0x800) raiseX87(c);
  }
  // Where both results are the same element, result1 is written last and stays.
  put(r2[index], c.result2, c.result2Imaginary);
  put(r1[index], c.result1, c.result1Imaginary);
}
#define INSTANCE(T)                                                                                \
  template void reportError(int, int, const char*, Strided<const T>, Strided<const T>, Strided<T>, \
                            Strided<T>);
INSTANCE(float) INSTANCE(double) INSTANCE(Complex<float>) INSTANCE(Complex<double>)
