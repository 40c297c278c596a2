#include "vecmath/frame/report.hpp"

#include <cerrno>
#include <cstring>

#include "common/core_library.hpp"
#include "common/simd.hpp"
#include "vecmath/frame/mode.hpp"

namespace vecmath {

namespace {

// What follows from a status. An error callback may leave others in the context than kernels give.
struct Reaction {
  int error, message;
  unsigned x87Flag;
  bool values;  // printed after the message
};
Reaction reaction(int status) {
  static constexpr Reaction known[] = {
      {EACCES, 749, 0, false},    // -2
      {EINVAL, 748, 0, false},    // -1
      {0, 0, 0, false},           // no error any more
      {EDOM, 750, 0x01, true},    // outsideDomain
      {ERANGE, 751, 0x04, true},  // singularity
      {ERANGE, 752, 0x08, true},  // overflow
      {ERANGE, 753, 0x10, true},  // underflow
  };
  return status >= -2 && status <= 4 ? known[status + 2] : Reaction{EFAULT, 754, 0, true};
}

template <class T>
void widen(T x, double& re, double&) {
  re = x;
}
template <class T>
void widen(Complex<T> x, double& re, double& im) {
  re = x.re;
  im = x.im;
}
template <class T>
void narrow(double re, double, T& x) {
  x = static_cast<T>(re);
}
template <class T>
void narrow(double re, double im, Complex<T>& x) {
  x = {static_cast<T>(re), static_cast<T>(im)};
}

// The argument or result that a function with only one of them shows twice, or a zero, says nothing.
bool tells(double second, double first) {
  return std::memcmp(&second, &first, sizeof first) != 0 && second != 0;
}

void printReport(const VectorMathErrorContext& c, const Reaction& r) {
  if (r.message == 0) return;
  if (r.message == 748)
    core::zyn_serv_print(1, r.message, 2, c.name, c.index);
  else
    core::zyn_serv_print(1, r.message, 1, c.name);
  if (!r.values) return;
  const bool argument = tells(c.argument2, c.argument1), result = tells(c.result2, c.result1);
  int number = argument ? result ? 763 : 760 : result ? 757 : 755;
  const auto line = [&](double value) { core::zyn_serv_print(1, number++, 2, c.index, value); };
  line(c.argument1);
  if (argument) line(c.argument2);
  line(c.result1);
  if (result) line(c.result2);
}

// Raises the flag in the x87 unit, which traps where the mode asks for it; all is masked afterwards.
void raiseX87(unsigned flag, unsigned mode) {
  struct {
    unsigned short control, gap1, status, gap2;
    unsigned rest[5];
  } before, raised;
  const unsigned traps = mode >> 24;  // invalid, division by zero, overflow, underflow
  const unsigned unmasked = (traps & 1) | (traps & 0xE) << 1;
  // Nothing to do where the flag is up already and no exception traps: the environment takes 100 ns to load.
  unsigned short state;
  asm volatile("fnstsw %0" : "=a"(state));
  if ((state & flag) == flag && (unmasked & flag) == 0) return;
  asm volatile("fnstenv %0" : "=m"(before));
  raised = before;
  raised.control &= ~unmasked;
  raised.status = (raised.status & ~0x3F) | flag;
  before.control |= 0x3F;
  before.status |= flag;
  asm volatile("fldenv %0\n\tfldenv %1" : : "m"(raised), "m"(before));  // the second one traps
}

// What a program can find out afterwards
void react(const Reaction& r, unsigned mode) {
  if (mode & ARQ_ERRMODE_ERRNO) errno = r.error;
  if (mode & ARQ_ERRMODE_EXCEPT) raiseX87(r.x87Flag, mode);
}

}  // namespace

template <class T>
bool reportError(int status, int index, const char* name, Strided<const T> argument1,
                 Strided<const T> argument2, Strided<T> result1, Strided<T> result2) {
  unsigned mode = vectorMathMode();
  if ((mode & errorField) == ARQ_ERRMODE_NOERR) return true;
  threadState.status = status;
  if ((mode & errorField) == ARQ_ERRMODE_IGNORE) return true;
  const bool callsBack = hasErrorCallback();
  if (!callsBack && !(mode & ARQ_ERRMODE_STDERR)) {
    react(reaction(status), mode);
    return (mode & trapField) == 0;
  }

  VectorMathErrorContext c = {};
  c.status = status;
  c.index = index;
  if (threadState.interfaceInput)
    c.index += argument1.base - static_cast<const T*>(threadState.interfaceInput);
  c.nameLength = strnlen(name, 47);
  std::memcpy(c.name, name, c.nameLength);
  widen(argument1[index], c.argument1, c.argument1Imaginary);
  widen(argument2[index], c.argument2, c.argument2Imaginary);
  widen(result1[index], c.result1, c.result1Imaginary);
  widen(result2[index], c.result2, c.result2Imaginary);
  if (callsBack && threadState.callback(&c) != 0) return false;

  if (mode & errorField & ~ARQ_ERRMODE_CALLBACK) {
    mode = vectorMathMode();  // the callback may have changed it
    const Reaction r = reaction(c.status);
    if (mode & ARQ_ERRMODE_STDERR) printReport(c, r);
    react(r, mode);
  }
  narrow(c.result2, c.result2Imaginary, result2[index]);
  narrow(c.result1, c.result1Imaginary, result1[index]);
  return false;
}

#define REPORT_ERROR(T)                                                                            \
  template bool reportError(int, int, const char*, Strided<const T>, Strided<const T>, Strided<T>, \
                            Strided<T>);
REPORT_ERROR(float)
REPORT_ERROR(double)
REPORT_ERROR(Complex<float>)
REPORT_ERROR(Complex<double>)

}  // namespace vecmath
