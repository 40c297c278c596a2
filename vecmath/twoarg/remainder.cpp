// What is left of x when multiples of y are taken away: in Fmod the quotient is cut to an integer, in
// Remainder it is the nearest one, ties to even. All results are exact.
//
// With q the rounded quotient and y = high + low, r = (x - q high) - q low, where the products are exact
// for q up to half the digits. A quotient that was rounded past its integer is put right by one more y.
#include <cmath>

#include "vecmath/frame/dispatch.hpp"
#include "vecmath/parts/exact.hpp"

namespace vecmath {

namespace {

template <class V, bool nearest>
struct DivisionRest : Kernel {
  static constexpr int abreast = 2;
  using T = typename Lanes<V>::Element;

  static auto eval(V x, V y, V& r) {
    constexpr int direction = nearest ? _MM_FROUND_TO_NEAREST_INT : _MM_FROUND_TO_ZERO;
    const V dividend = abs(x), divisor = abs(y), quotient = dividend / divisor,
            q = rounded<direction>(quotient);
    const V high = head(divisor), low = divisor - high;
    V rest = (dividend - q * high) - q * low;
    if (nearest)
      rest -= flipSign(masked(abs(rest) > T{0.5} * divisor, divisor), rest);
    else
      rest += masked(rest < 0, divisor);
    r = flipSign(rest, x);
    if constexpr (isFloat<V>)
      return ~(quotient < 0x1p12f) | outsidePositive(divisor, 0x1p-103f, 0x1p116f);
    else
      return ~(quotient < 0x1p26) | outsidePositive(divisor, 0x1p-972, 0x1p998);
  }

  // The x87 unit takes up to 63 digits of the quotient at a time and keeps the rest exact. It sees
  // subnormal numbers also where they count as zeros.
  static int special(T x, T y, T& r) {
    if (std::isunordered(x, y)) {
      r = std::isnan(x) ? x * 1 : y * 1;
      return noError;
    }
    long double rest = x;
    const long double divisor = y;
    if (divisor == 0 || std::isinf(x)) {
      const T zero = opaque(T{0});
      r = zero / zero;
      return !nearest ? singularity : divisor == 0 ? outsideDomain : noError;
    }
    unsigned short status;
    do {
      if (nearest)
        asm("fprem1\n\tfnstsw %1" : "+t"(rest), "=a"(status) : "u"(divisor));
      else
        asm("fprem\n\tfnstsw %1" : "+t"(rest), "=a"(status) : "u"(divisor));
    } while (status & 0x400);  // more digits to come
    r = rest;
    return noError;
  }
};
template <class V>
struct Remainder : DivisionRest<V, true> {
  static constexpr char name[] = "Remainder";
};
template <class V>
struct Fmod : DivisionRest<V, false> {
  static constexpr char name[] = "Fmod";
};

}  // namespace

ARQ_EXPORT_ALL(Remainder, 5.951f, 12.059f)
ARQ_EXPORT_ALL(Fmod, 6.292f, 12.628f)

}  // namespace vecmath
