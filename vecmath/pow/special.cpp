// x^y of one element: first the rules for special values, then x^y = 2^(y log2 x) in pairs of numbers.
//
// The logarithm multiplies the significand by three short reciprocals from small tables, so that the
// product lies close to 1 / ln 2 and a polynomial of degree 4 finishes it. 40 bits in float, 100 in double.
#include "vecmath/pow/special.hpp"

#include <bit>
#include <cmath>
#include <cstdint>
#include <limits>

#include "tables/pow.hpp"
#include "vecmath/frame/kernel.hpp"
#include "vecmath/parts/binary.hpp"

namespace vecmath {

namespace {

enum Parity { fractional, even, odd };
// Finds the bit of y that is worth 1 and looks at it and those below. With 23 fraction bits, 3 =
// 0x40400000 has exponent 1, so the unit is bit 22: it is set with nothing below, hence odd. 2.5 =
// 0x40200000 has bit 21 set, hence fractional.
template <class T>  // of a finite or infinite number other than 0
Parity parity(T y) {
  const int exponent = exponentField(y) - exponentBias<T>;
  // An infinity exceeds the bias and counts as fractional, which gives it a positive sign.
  // generalPower must therefore settle infinite exponents before it rejects negative bases with
  // fractional ones.
  if (exponent < 0 || exponent > exponentBias<T>) return fractional;
  // From here on the lowest fraction bit is worth at least 2, and the shift below would be
  // negative.
  if (exponent > fractionDigits<T>) return even;
  const auto unit = Bits<T>{1} << (fractionDigits<T> - exponent);
  if (bits(y) & (unit - 1)) return fractional;
  return bits(y) & unit ? odd : even;  // the exponent field of 1 is odd, and stands in for the hidden bit
}

// The NaN of an undefined power, with the invalid flag.
template <class T>
T undefined() {
  const T zero = opaque(T{0});
  // The sign of the NaN from 0/0 is not fixed by the standard, so it is set here.
  return std::copysign(zero / zero, T{-1});
}

// ---- finite powers ----------------------------------------------------------------------------------

// Results beyond the range. Products, because they raise the flags.
template <PowKind kind, class T>
int overflowed(T sign, T& r) {
  const T huge = opaque(std::numeric_limits<T>::max());
  r = sign * (huge * huge);
  return kind == PowKind::powx ? noError : overflow;
}
// The counterpart of overflowed for results that round to zero. Here powr alone reports a status,
// while there powx alone does not.
template <PowKind kind, class T>
int vanished(T sign, T& r) {
  const T tiny = opaque(std::numeric_limits<T>::min());
  r = sign * (tiny * tiny);
  return kind == PowKind::powr ? underflow : noError;
}
// y log2 x so small that the result is 1.
template <class T>
int unchanged(T sign, T& r) {
  // The addend is lost in rounding to nearest, but it makes the sum inexact, and so raises that
  // flag.
  r = sign * (1 + opaque(std::numeric_limits<T>::min()));
  return noError;
}
// `size` is about log2 x; the sum of the exponents of two factors bounds their product.
template <PowKind kind, class T>
int farBeyond(T y, T size, T sign, T& r) {
  // Equal signs make y log2 x positive, so the power is huge; otherwise it is tiny.
  return std::signbit(y) == std::signbit(size) ? overflowed<kind>(sign, r) : vanished<kind>(sign, r);
}

// x^y for a positive finite x and a finite y other than 0, times `sign`.
template <PowKind kind>
int finitePower(float x, float y, float sign, float& r) {
  // log2 x = exponent + three table values + log2(1 + rest / target)
  int scaling = 0;
  // A subnormal has no hidden bit, so its exponent and significand can't be read from the fields.
  // It is made normal first, and the 64 is taken off the logarithm.
  if (exponentField(x) == 0) {
    x *= 0x1p64f;
    scaling = -64;
  }
  const float m = withExponentField(x, 127);
  // 0x3F380000 is 0.71875, so x from there up to 1.4375 gets exponent 0, and 1.5 gets 1. Bases
  // just below 1 thus need no large exponent and table value that cancel.
  const float exponent = (static_cast<std::int32_t>(bits(x) - 0x3F380000) >> 23) + scaling;
  // Rounds the top fraction bits to an index from 0 to 8. Index 4 begins at m = 1.4375, just where
  // the exponent above steps up, so a change to either cut needs the other and the table changed
  // too.
  const int i1 = ((bits(m) & 0x780000) + 0x80000) >> 20;
  // Each error is what its sum lost in rounding; all three return in `lows`.
  const float sum1 = log1Float[i1][0] + exponent, error1 = (exponent - sum1) + log1Float[i1][0];
  const float m1 = m * reciprocal1Float[i1];
  // The mask drops the two highest fraction bits, which works only because m1 already lies near
  // the target. The third index relies on m2 in the same way.
  const int i2 = ((bits(m1) & 0x1E0000) + 0x20000) >> 18;
  const float sum2 = log2Float[i2][0] + sum1, error2 = (sum1 - sum2) + log2Float[i2][0];
  const float m2 = m1 * reciprocal2Float[i2];
  const int i3 = ((bits(m2) & 0x7C000) + 0x4000) >> 15;
  const float sum3 = log3Float[i3][0] + sum2, error3 = (sum2 - sum3) + log3Float[i3][0];
  const float m3 = m2 * reciprocal3Float[i3];
  const float reciprocals = (reciprocal1Float[i1] * reciprocal2Float[i2]) * reciprocal3Float[i3];

  // The target is close to 1 / ln 2, where log2 has a slope near 1: log2(1 + rest / target) is
  // about 1.000894 rest. So rest itself joins the sum, and the polynomial adds only the remainder,
  // beginning with 0.000894.
  const float rest = m3 - 1.44140625f;
  // What m3 lost in its three roundings, against the product of m with all reciprocals.
  const float restLow = lostInProduct(split(reciprocals), split(m), m3);
  const float size = rest + sum3, sizeLow = (sum3 - size) + rest;

  // Both fields carry the bias 127. A sum of 265 means a product of at least 2^11, far outside the
  // range; 192 means one below 2^-60, whose power rounds to 1. What passes is below 2^12, which
  // the shifter below can hold.
  const int reach = exponentField(size) + exponentField(y);
  if (reach >= 265) return farBeyond<kind>(y, size, sign, r);
  if (reach <= 192) return unchanged(sign, r);

  const float w = rest + restLow;
  const float correction = w * horner(w, 0.000894120487f, -0.347193629f, 0.160581246f, -0.0835545138f);
  const float lows =
      (log3Float[i3][1] + (log2Float[i2][1] + (log1Float[i1][1] + (error3 + (error1 + error2))))) +
      (restLow + sizeLow);
  const float corrected = size + correction, correctedLow = (size - corrected) + correction;
  const float log = lows + corrected, logLow = (corrected - log) + lows;

  // y log2 x = a multiple of 1/128 and a small rest
  constexpr float shifter = 98304;
  // At 98304 = 1.5 * 2^16 the last bit of a float is worth 1/128, so adding it rounds to that
  // multiple and leaves the count in the low bits. For 3.3 the count is 422 = 3 * 128 + 38, and
  // small is 0.003125.
  const auto [yHigh, yLow] = split(y);
  const auto [logHigh, logMiddle] = split(log);
  float shifted, small;
  if constexpr (kind == PowKind::powr) {
    shifted = shifter + yHigh * logHigh;
    const float low = ((yHigh * logMiddle + logMiddle * yLow) + logHigh * yLow) + (logLow + correctedLow) * y;
    small = (yHigh * logHigh - (shifted - shifter)) + low;
  } else {
    // Here the middle terms take part in choosing the multiple, unlike in powr, where they go into
    // small. What their sum with the high product loses is put back in low.
    const float middle = yHigh * logMiddle + logHigh * yLow, product = yHigh * logHigh + middle;
    const float low =
        (logMiddle * yLow + (middle + (yHigh * logHigh - product))) + (logLow + correctedLow) * y;
    shifted = product + shifter;
    small = (product - (shifted - shifter)) + low;
  }

  // 2^(whole + j/128 + small)
  const auto [upper, lower] = exp2Float[bits(shifted) & 127];
  // The left shift drops the sign, the exponent and the top fraction bit of the shifter. The right
  // one then extends the sign of the count and divides it by 128, rounding down, so that j is not
  // negative.
  const int whole = static_cast<std::int32_t>(bits(shifted) << 10) >> 17;
  const float tail = (small * horner(small, 0.693147182f, 0.240226507f, 0.0555041097f)) * upper + lower;
  const float value = tail + upper;
  // The field of value has to count: with j = 0 and a negative small, value lies just below 1 and
  // the result one binade under 2^whole.
  const int magnitude = whole + exponentField(value) - 127;
  if (magnitude >= 128) return overflowed<kind>(sign, r);
  if (magnitude >= -126) {
    r = sign * withExponentField(value, magnitude + 127);
    return noError;
  }
  // A subnormal result is rounded once, by the last product.
  const float tiny = opaque(0x1p-126f), scale = std::bit_cast<float>(((whole + 191) & 0xFF) << 23);
  if (magnitude < -159) return vanished<kind>(sign, r);
  // At most 13 bits of such a result remain, so value serves without its low part. The powr branch
  // omits the sign, since positivePower passes 1.
  if (magnitude < -136) {
    if constexpr (kind == PowKind::powr) {
      r = (value * scale) * 0x1p-64f + tiny * tiny;
      return underflow;
    }
    r = (value * scale) * (sign * 0x1p-64f) - tiny * tiny;
    return noError;
  }
  const auto [valueHigh, valueMiddle] = split(value);
  // The lower half of value, together with what value lost when tail was added to upper.
  const float valueLow = valueMiddle + ((upper - value) + tail);
  if constexpr (kind == PowKind::powr)
    r = (valueHigh * scale) * 0x1p-64f + (valueLow * scale) * 0x1p-64f + tiny * tiny;
  else
    r = sign * ((valueLow * scale + valueHigh * scale) * 0x1p-64f + tiny * tiny);
  return noError;
}

// The sign, the exponent and the first 20 fraction bits, enough to choose the exponent and the
// table entries in 32-bit arithmetic.
std::uint32_t highWord(double x) { return bits(x) >> 32; }

// Takes the same course as the float version, with finer tables, longer polynomials and a target
// nearer to 1 / ln 2.
template <PowKind kind>
int finitePower(double x, double y, double sign, double& r) {
  int scaling = 0;
  if (exponentField(x) == 0) {
    x *= 0x1p200;
    scaling = -200;
  }
  const double m = withExponentField(x, 1023);
  // The cut is at 0.7421875, or m = 1.484375, which is also where i1 becomes 16. So 0.75 gets
  // exponent 0 and 1.5 gets 1.
  const double exponent = (static_cast<std::int32_t>(highWord(x) - 0x3FE7C000) >> 20) + scaling;
  const int i1 = ((highWord(m) & 0xFC000) + 0x4000) >> 15;
  const double m1 = reciprocal1Double[i1] * m;
  const int i2 = ((highWord(m1) & 0xFC00) + 0x400) >> 11;
  const double m2 = m1 * reciprocal2Double[i2];
  const int i3 = ((highWord(m2) & 0xFF0) + 0x10) >> 5;
  const double m3 = m2 * reciprocal3Double[i3];
  const double reciprocals = (reciprocal1Double[i1] * reciprocal2Double[i2]) * reciprocal3Double[i3];

  const double rest = m3 - 0x1.715474p0;
  const double restLow = lostInProduct(split(reciprocals), split(m), m3);
  const double sum = ((exponent + log1Double[i1][0]) + log2Double[i2][0]) + log3Double[i3][0];  // exact
  const double size = sum + rest, sizeLow = (sum - size) + rest;

  // The same bounds as in float, 2^11 and 2^-60, with a bias of 1023 in each field.
  const int reach = exponentField(size) + exponentField(y);
  if (reach >= 2057) return farBeyond<kind>(y, size, sign, r);
  if (reach <= 1984) return unchanged(sign, r);

  const double w = rest + restLow;
  const double correction = w * horner(w, 0x1.9c3a6966457e8p-24, -0x1.62e4346694107p-2, 0x1.47fd462b6dee1p-3,
                                       -0x1.550472a9012d8p-4);
  const double lows = (log1Double[i1][1] + (log2Double[i2][1] + log3Double[i3][1])) + (restLow + sizeLow);
  const double corrected = size + correction, correctedLow = (size - corrected) + correction;
  const double log = lows + corrected, logLow = ((corrected - log) + lows) + correctedLow;

  // The last bit at 1.5 * 2^45 is worth 1/128, and the low 32 bits hold the signed count by
  // themselves. For -0.25 steps is -32: whole = -1 and j = 96, that is -1 + 0.75.
  constexpr double shifter = 0x1.8p45;
  const auto [yHigh, yLow] = split(y);
  const auto [logHigh, logMiddle] = split(log);
  const double product = yHigh * logHigh;
  const double productLow = ((yHigh * logMiddle + logMiddle * yLow) + logHigh * yLow) + logLow * y;
  const double shifted = shifter + product, small = (product - (shifted - shifter)) + productLow;

  const std::int32_t steps = static_cast<std::int32_t>(bits(shifted));
  const auto [upper, lower] = exp2Double[steps & 127];
  const int whole = steps >> 7;
  const double p = small * horner(small, 0x1.62e42fefa39efp-1, 0x1.ebfbdff82c58fp-3, 0x1.c6b08d704a0c0p-5,
                                  0x1.3b2ab6fba4e77p-7, 0x1.5d87fe78a6731p-10);
  const double tail = p * upper + lower, value = tail + upper;
  const int magnitude = whole + exponentField(value) - 1023;
  if (magnitude >= 1024) return overflowed<kind>(sign, r);
  if (magnitude >= -1022) {
    r = sign * withExponentField(value, magnitude + 1023);
    return noError;
  }
  if (magnitude < -1084) return vanished<kind>(sign, r);
  const double tiny = opaque(0x1p-1022), scale = powerOfTwo<double>(whole + 200), back = sign * 0x1p-200;
  // At most 42 bits are left here, fewer than value has, so its low part is not needed.
  if (magnitude < -1032) {
    r = back * (value * scale) - tiny * tiny;
    return kind == PowKind::powr ? underflow : noError;
  }
  const double valueHigh = split(value).high, valueLow = (value - valueHigh) + (tail + (upper - value));
  if constexpr (kind == PowKind::pow)
    r = back * (valueLow * scale + valueHigh * scale) + tiny * tiny;
  else
    r = ((valueHigh * scale) * back + (valueLow * scale) * back) + tiny * tiny;
  return noError;
}

// ---- the rules --------------------------------------------------------------------------------------

template <PowKind kind, class T>
int generalPower(T x, T y, T& r) {
  constexpr T infinity = std::numeric_limits<T>::infinity();
  // Quiets NaNs, and makes a zero of a subnormal where the caller wants subnormals read as zeros.
  x *= T{1};
  y *= T{1};
  // This must precede the test for NaNs, since 1^NaN and NaN^0 are 1.
  if (x == 1 || y == 0) {
    r = 1;
    return noError;
  }
  if (std::isnan(x) || std::isnan(y)) {
    r = std::isnan(x) ? x : y;
    return noError;
  }
  // y is neither NaN nor 0 by now, as parity requires.
  const Parity exponent = parity(y);
  const T sign = std::signbit(x) && exponent == odd ? -1 : 1;
  if (x == 0) {
    // The division gives an infinity with the sign of the power and raises the flag: (-0)^-3 is
    // -inf, (-0)^-2 is +inf.
    r = y < 0 ? sign / opaque(T{0}) : sign * 0;
    return y < 0 ? outsideDomain : noError;
  }
  // Without this rule (-1)^inf would come out as 0 below. It also keeps a base of magnitude 1,
  // whose logarithm is 0, away from finitePower.
  if (x == -1 && (std::isinf(y) || exponent != fractional)) {
    r = sign;
    return noError;
  }
  if (std::isinf(x) || std::isinf(y)) {
    // True where the magnitude tends to infinity: for 0.5^-inf both comparisons are false, hence
    // equal, and the result is inf.
    const bool grows = (std::fabs(x) > 1) == (y > 0);
    r = sign * (grows ? infinity : 0);
    return noError;
  }
  if (x < 0 && exponent == fractional) {
    r = undefined<T>();
    return outsideDomain;
  }
  return finitePower<kind>(std::fabs(x), y, sign, r);
}

// The order of the rules matters: several later ones count on the cases already answered. Most
// undefined powers return noError, and only a negative base or a zero found by comparison gives
// outsideDomain.
template <class T>
int positivePower(T x, T y, T& r) {
  constexpr T infinity = std::numeric_limits<T>::infinity();
  // A double base that counts as zero is a zero here; a float one has rules of its own further down.
  if constexpr (std::is_same_v<T, double>) {
    x *= 1;
    y *= 1;
  }
  // Tested by the bits, with the sign shifted out, so that -0 counts and a float subnormal does
  // not, even where comparisons read it as zero.
  const bool zero = (bits(x) << 1) == 0;
  const auto answer = [&r](T value, int status = noError) {
    r = value;
    return status;
  };
  if (std::isnan(x)) return answer(undefined<T>());
  if (zero && !std::isnan(y)) {
    if ((bits(y) << 1) == 0) return answer(undefined<T>());
    return answer(std::signbit(y) ? 1 / opaque(T{0}) : 0);
  }
  // Placed before the rule for a NaN exponent, so 1^NaN is undefined here, unlike in generalPower.
  if (x == 1) return answer(std::isfinite(y) ? 1 : undefined<T>());
  if (std::signbit(x)) return answer(undefined<T>(), outsideDomain);
  if (x == infinity && y == 0) return answer(undefined<T>());
  if (std::isnan(y)) return answer(x + y);
  if (y == 0) return answer(1);
  // Reached by a float subnormal that compares equal to 0; unlike a true zero, it is reported when
  // y is negative.
  if (x == 0) return y < 0 ? answer(1 / opaque(T{0}), outsideDomain) : answer(0);
  if (std::isinf(x) || std::isinf(y)) return answer((x > 1) == (y > 0) ? infinity : 0);
  return finitePower<PowKind::powr>(x, y, T{1}, r);
}

}  // namespace

template <>
int powSpecial<PowKind::pow>(float x, float y, float& r) {
  return generalPower<PowKind::pow>(x, y, r);
}
template <>
int powSpecial<PowKind::powr>(float x, float y, float& r) {
  return positivePower(x, y, r);
}
template <>
int powSpecial<PowKind::powx>(float x, float y, float& r) {
  // The double routine has range to spare, so a power such as 2^200 is finite there and becomes
  // infinite only in the conversion to float. The status stays noError, as for other overflows of
  // powx.
  double wide;
  const int status = generalPower<PowKind::powx>(static_cast<double>(x), static_cast<double>(y), wide);
  r = static_cast<float>(wide);
  return status;
}
template <>
int powSpecial<PowKind::pow>(double x, double y, double& r) {
  return generalPower<PowKind::pow>(x, y, r);
}
template <>
int powSpecial<PowKind::powr>(double x, double y, double& r) {
  return positivePower(x, y, r);
}
template <>
int powSpecial<PowKind::powx>(double x, double y, double& r) {
  return generalPower<PowKind::powx>(x, y, r);
}

}  // namespace vecmath
