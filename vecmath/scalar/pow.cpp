// x^y of one element: the rules for special values, and finite powers beyond normal numbers.
#include "vecmath/scalar/pow.hpp"

#include <bit>
#include <cmath>
#include <cstdint>
#include <limits>

#include "vecmath/frame/kernel.hpp"

namespace vecmath {

namespace {

enum Parity { fractional, even, odd };
template <class T>  // of a finite or infinite number other than 0
Parity parity(T y) {
  const int exponent = exponentField(y) - exponentBias<T>;
  if (exponent < 0 || exponent > exponentBias<T>) return fractional;
  if (exponent > fractionDigits<T>) return even;
  const auto unit = Bits<T>{1} << (fractionDigits<T> - exponent);
  if (bits(y) & (unit - 1)) return fractional;
  return bits(y) & unit ? odd : even;  // the exponent field of 1 is odd, and stands in for the hidden bit
}

// The NaN of an undefined power, with the invalid flag.
template <class T>
T undefined() {
  const T zero = opaque(T{0});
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
template <PowKind kind, class T>
int vanished(T sign, T& r) {
  const T tiny = opaque(std::numeric_limits<T>::min());
  r = sign * (tiny * tiny);
  return kind == PowKind::powr ? underflow : noError;
}
// `size` is about log2 x; the sum of the exponents of two factors bounds their product.
template <PowKind kind, class T>
int farBeyond(T y, T size, T sign, T& r) {
  return std::signbit(y) == std::signbit(size) ? overflowed<kind>(sign, r) : vanished<kind>(sign, r);
}

// The results too small for normal numbers are rounded once, by the last product.
template <PowKind kind>
int subnormalPower(int magnitude, int whole, float upper, float tail, float sign, float& r) {
  const float value = tail + upper;
  const float tiny = opaque(0x1p-126f), scale = std::bit_cast<float>(((whole + 191) & 0xFF) << 23);
  if (magnitude < -159) return vanished<kind>(sign, r);
  if (magnitude < -136) {
    if constexpr (kind == PowKind::powr) {
      r = (value * scale) * 0x1p-64f + tiny * tiny;
      return underflow;
    }
    r = (value * scale) * (sign * 0x1p-64f) - tiny * tiny;
    return noError;
  }
  const auto [valueHigh, valueMiddle] = split(value);
  const float valueLow = valueMiddle + ((upper - value) + tail);
  if constexpr (kind == PowKind::powr)
    r = (valueHigh * scale) * 0x1p-64f + (valueLow * scale) * 0x1p-64f + tiny * tiny;
  else
    r = sign * ((valueLow * scale + valueHigh * scale) * 0x1p-64f + tiny * tiny);
  return noError;
}

template <PowKind kind>
int subnormalPower(int magnitude, int whole, double upper, double tail, double sign, double& r) {
  const double value = tail + upper;
  if (magnitude < -1084) return vanished<kind>(sign, r);
  const double tiny = opaque(0x1p-1022), scale = powerOfTwo<double>(whole + 200), back = sign * 0x1p-200;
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

// x^y for a positive finite x and a finite y other than 0, times `sign`.
template <PowKind kind, class T>
int finitePower(T x, T y, T sign, T& r) {
  using P = Power<kind, Vector<T>>;
  const P power(Vector<T>{x}, Vector<T>{y});
  if (power.reach[0] >= P::beyond) return farBeyond<kind>(y, power.size[0], sign, r);
  const T value = power.value[0];
  const int whole = static_cast<int>(std::floor(power.multiple[0]));
  const int magnitude = whole + exponentField(value) - exponentBias<T>;
  if (magnitude > exponentBias<T>) return overflowed<kind>(sign, r);
  if (magnitude <= -exponentBias<T>)
    return subnormalPower<kind>(magnitude, whole, power.upper[0], power.tail[0], sign, r);
  r = sign * withExponentField(value, magnitude + exponentBias<T>);
  return noError;
}

// ---- the rules --------------------------------------------------------------------------------------

template <PowKind kind, class T>
int generalPower(T x, T y, T& r) {
  constexpr T infinity = std::numeric_limits<T>::infinity();
  // Quiets NaNs, and makes a zero of a subnormal where the caller wants subnormals read as zeros.
  x *= T{1};
  y *= T{1};
  if (x == 1 || y == 0) {
    r = 1;
    return noError;
  }
  if (std::isnan(x) || std::isnan(y)) {
    r = std::isnan(x) ? x : y;
    return noError;
  }
  const Parity exponent = parity(y);
  const T sign = std::signbit(x) && exponent == odd ? -1 : 1;
  if (x == 0) {
    r = y < 0 ? sign / opaque(T{0}) : sign * 0;
    return y < 0 ? outsideDomain : noError;
  }
  if (x == -1 && (std::isinf(y) || exponent != fractional)) {
    r = sign;
    return noError;
  }
  if (std::isinf(x) || std::isinf(y)) {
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

template <class T>
int positivePower(T x, T y, T& r) {
  constexpr T infinity = std::numeric_limits<T>::infinity();
  // A double base that counts as zero is a zero here; a float one has rules of its own further down.
  if constexpr (std::is_same_v<T, double>) {
    x *= 1;
    y *= 1;
  }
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
  if (x == 1) return answer(std::isfinite(y) ? 1 : undefined<T>());
  if (std::signbit(x)) return answer(undefined<T>(), outsideDomain);
  if (x == infinity && y == 0) return answer(undefined<T>());
  if (std::isnan(y)) return answer(x + y);
  if (y == 0) return answer(1);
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
