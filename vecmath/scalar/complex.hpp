// Real and complex functions of single numbers in extended precision, for the few arguments that vectors
// leave aside, infinities above all, and for callers with another rounding than to nearest. They take any
// argument. The x87 unit must be set to 64 digits.
#pragma once
#include <cmath>
#include <limits>

#include "common/bits.hpp"
#include "common/simd.hpp"
#include "vecmath/scalar/extended.hpp"

namespace vecmath {

// ---- Real functions. Their errors stand beside them, in units of the last of 64 digits. ----

struct SineAndCosine {
  long double sine, cosine;
};
SineAndCosine extSinCos(long double x);              // 0.6
SineAndCosine extSinhCosh(long double x);            // 0.7
long double extTan(long double x);                   // 1.7
long double extAtan2(long double y, long double x);  // 1.2
long double extLog1p(long double x);                 // 2.5
long double extAsin(long double x);                  // 1.1
long double extAcos(long double x);                  // 1.1
long double extAsinh(long double x);                 // 4
long double extAcosh(long double x);                 // 4
long double extAtanh(long double x);                 // 3

// ---- Complex functions ----

using Extended = Complex<long double>;
Extended extCExp(Extended z);
Extended extCSin(Complex<double> z);
Extended extCCos(Complex<double> z);
Extended extCTan(Complex<double> z);
Extended extCSinh(Complex<double> z);
Extended extCCosh(Complex<double> z);
Extended extCTanh(Complex<double> z);
Extended extCAsin(Complex<double> z);
Extended extCAcos(Complex<double> z);
Extended extCAtan(Complex<double> z);
Extended extCAsinh(Complex<double> z);
Extended extCAcosh(Complex<double> z);
Extended extCAtanh(Complex<double> z);
Extended extCLog(Complex<double> z);
Extended extCLog10(Complex<double> z);
Extended extCSqrt(Complex<double> z);
Extended extCPow(Complex<double> a, Complex<double> b);

// The x87 unit knows nothing of the control register that vectors obey. So numbers pass through vector
// arithmetic on their way there and back: subnormal ones may count as zeros, NaNs become quiet, floats are
// rounded as the caller wants.
template <class T>
Complex<T> asRead(Complex<T> z) {
  return {opaque(z.re) * 1, opaque(z.im) * 1};
}
// It also keeps its exception flags to itself: those of overflow and underflow are raised again where vector
// arithmetic has them.
template <class T>
Complex<T> rounded(Extended z) {
  using Limits = std::numeric_limits<T>;
  const auto digits = [](T x) { return bits(std::fabs(x)); };  // comparing NaNs would raise a flag
  const auto part = [=](long double x) {
    const T r = static_cast<T>(opaque(static_cast<double>(x)) * 1);
    if (std::isinf(r) && !std::isinf(x)) raise(opaque(Limits::max()) * Limits::max());
    if (x != 0 && digits(r) < digits(Limits::min())) raise(opaque(Limits::min()) * Limits::min());
    return r;
  };
  return {part(z.re), part(z.im)};
}

}  // namespace vecmath
