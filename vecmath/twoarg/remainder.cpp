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

// What is left when the integer next to a quotient is taken away; the quotient is small enough.
template <bool nearest, class V>
V restOf(V dividend, V divisor, V quotient) {
  constexpr int direction = nearest ? _MM_FROUND_TO_NEAREST_INT : _MM_FROUND_TO_NEG_INF;
  using T = typename Lanes<V>::Element;
  const V q = rounded<direction>(quotient), high = head(divisor), low = divisor - high;
  const V rest = (dividend - q * high) - q * low;
  if (nearest) return rest - flipSign(masked(abs(rest) > T{0.5} * divisor, divisor), rest);
  return rest + masked(rest < 0, divisor);
}

// Quotients below 2^100, or below 2^51 in one step; other lanes come back marked.
enum class Steps { one, any };
template <bool nearest, Steps steps>
I64 restInSteps(F64 x, F64 y, F64& r) {
  constexpr auto& limit = constant<0x1p26>;
  constexpr double reach = steps == Steps::one ? 0x1p51 : 0x1p100;
  const I64 outside = outsidePositive(abs(y), 0x1p-900, 0x1p900);
  const F64 divisor = select(outside, constant<1.0>, abs(y)), high = head(divisor), low = divisor - high;
  const I64 served = ~(outside < 0) & (abs(x) < reach * divisor);
  F64 rest = masked(served, abs(x)), quotient;
  if constexpr (steps == Steps::one)
    quotient = masked(served, abs(x) / abs(y));  // which `eval` has computed before
  else
    quotient = rest / divisor;
  const auto step = [&](I64 large) {
    const F64 q = masked(large, split(quotient).high);  // an even number, to the nearest
    rest = (rest - q * high) - q * low;
    quotient = rest / divisor;
  };
  if constexpr (steps == Steps::one)
    step(quotient >= limit);
  else
    for (I64 large; signs(large = abs(quotient) >= limit) != 0;) step(large);
  r = flipSign(restOf<nearest>(rest, divisor, quotient) + 0, x);  // a zero has the sign of x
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

  // Large quotients mostly come together: then all vectors side by side take one step more.
  template <class Vectors, int n>
  static unsigned evalAbreast(Vectors (&v)[n]) {
    return [&]<int... j>(std::integer_sequence<int, j...>) {
      if ((signs(eval(v[j].x[0], v[j].x[1], v[j].y[0])) | ...) == 0) [[likely]]
        return 0u;
      return (signs(inSteps<Steps::one>(v[j].x[0], v[j].x[1], v[j].y[0])) | ...);
    }
    (std::make_integer_sequence<int, n>{});
  }
  static auto again(V x, V y, V& r) { return inSteps<Steps::any>(x, y, r); }
  template <Steps steps>
  static Integers<V> inSteps(V x, V y, V& r) {
    if constexpr (isFloat<V>) {
      F64 low, high;
      const I64 left[] = {restInSteps<nearest, steps>(widenLow(x), widenLow(y), low),
                          restInSteps<nearest, steps>(widenHigh(x), widenHigh(y), high)};
      r = narrow(low, high);
      return evenLanes((I32)left[0], (I32)left[1]) | outsidePositive(abs(y), 0x1p-103f, 0x1p127f);
    } else {
      return restInSteps<nearest, steps>(x, y, r);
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
