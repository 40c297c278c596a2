// What is left of x when multiples of y are taken away: in Fmod the quotient is cut to an integer, in
// Remainder it is the nearest one, ties to even. All results are exact.
//
// With q the rounded quotient and y = high + low, r = (x - q high) - q low, where the products are exact
// for q up to half the digits. A quotient that was rounded past its integer is put right by one more y. From
// larger quotients the leading digits are taken off first, 26 at a time.
#include <cmath>

#include "vecmath/frame/dispatch.hpp"
#include "vecmath/parts/exact.hpp"

namespace vecmath {

namespace {

// The rest of a positive dividend whose quotient is small enough
template <bool nearest, class V>
V restOf(V dividend, V divisor, V quotient) {
  constexpr int direction = nearest ? _MM_FROUND_TO_NEAREST_INT : _MM_FROUND_TO_ZERO;
  using T = typename Lanes<V>::Element;
  const V q = rounded<direction>(quotient), high = head(divisor), low = divisor - high;
  const V rest = (dividend - q * high) - q * low;
  if (nearest) return rest - flipSign(masked(abs(rest) > T{0.5} * divisor, divisor), rest);
  return rest + masked(rest < 0, divisor);
}

// Quotients below 2^100; other lanes come back marked.
template <bool nearest>
I64 restInSteps(F64 x, F64 y, F64& r) {
  constexpr auto& limit = constant<0x1p26>;
  const I64 outside = outsidePositive(abs(y), 0x1p-900, 0x1p900);
  const F64 divisor = select(outside, constant<1.0>, abs(y)), high = head(divisor), low = divisor - high;
  const I64 served = ~(outside < 0) & (abs(x) < 0x1p100 * divisor);
  F64 rest = masked(served, abs(x)), quotient = rest / divisor;
  for (I64 large; signs(large = abs(quotient) >= limit) != 0;) {
    const F64 q = masked(large, split(quotient).high);  // an even number, to the nearest
    rest = (rest - q * high) - q * low;
    quotient = rest / divisor;
  }
  rest = flipSign(restOf<nearest>(abs(rest), divisor, abs(quotient)), rest);
  if (!nearest) rest += masked(rest < 0, divisor);
  r = flipSign(rest + 0, x);  // a zero has the sign of x
  return ~served;
}

template <class V, bool nearest>
struct DivisionRest : Kernel {
  static constexpr int abreast = 2;
  using T = typename Lanes<V>::Element;

  static auto eval(V x, V y, V& r) {
    const V dividend = abs(x), divisor = abs(y), quotient = dividend / divisor;
    r = flipSign(restOf<nearest>(dividend, divisor, quotient), x);
    if constexpr (isFloat<V>)
      return ~(quotient < 0x1p12f) | outsidePositive(divisor, 0x1p-103f, 0x1p116f);
    else
      return ~(quotient < 0x1p26) | outsidePositive(divisor, 0x1p-972, 0x1p998);
  }

  static auto again(V x, V y, V& r) {
    if constexpr (isFloat<V>) {
      F64 low, high;
      const I64 left[] = {restInSteps<nearest>(widenLow(x), widenLow(y), low),
                          restInSteps<nearest>(widenHigh(x), widenHigh(y), high)};
      r = narrow(low, high);
      return evenLanes((I32)left[0], (I32)left[1]) | outsidePositive(abs(y), 0x1p-103f, 0x1p127f);
    } else {
      return restInSteps<nearest>(x, y, r);
    }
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
