// Where a part is infinite or a NaN the formulas decide as far as they can: what stands before them are the
// cases where a zero meets an infinity, and those where an infinity outweighs a NaN.
#include "vecmath/scalar/complex.hpp"

#include "vecmath/parts/exact.hpp"

namespace vecmath {

namespace {

constexpr long double infinity = std::numeric_limits<long double>::infinity();

// i f(z / i), for the functions of a quarter turn on: sin(iz) = i sinh z and the like
Extended turned(Extended (*f)(Complex<double>), Complex<double> z) {
  const Extended t = f({-z.im, z.re});
  return {t.im, -t.re};
}

// x^2 + y^2 - 1, exactly but for the last rounding
long double squaresLessOne(long double x, long double y) {
  const Pair<long double> a = multiply(x, x), b = multiply(y, y), sum = add(a.high, b.high),
                          rest = add(sum.high, -1.0L);
  return rest.high + (rest.low + (sum.low + (a.low + b.low)));
}

}  // namespace

// ---- Exponential, trigonometric and hyperbolic functions ----

// e^x cos y + i e^x sin y
Extended extCExp(Extended z) {
  const auto [x, y] = z;
  const long double size = std::isfinite(x) ? extExp(std::clamp(x, -12000.0L, 12000.0L))
                           : x == -infinity ? 0
                                            : x;
  if (y == 0) return {size, y};
  if (x == -infinity && !std::isfinite(y)) return {0, std::isinf(y) ? std::copysign(0.0L, y) : 0};
  const auto [sine, cosine] = extSinCos(y);
  if (x == infinity && !std::isfinite(y)) return {x, sine};
  return {size * cosine, size * sine};
}

// cosh x cos y + i sinh x sin y
Extended extCCosh(Complex<double> z) {
  const auto [x, y] = z;
  const auto [sinh, cosh] = extSinhCosh(x);
  const auto [sine, cosine] = extSinCos(y);
  const long double re = std::isinf(x) && !std::isfinite(y) ? cosh : cosh * cosine;
  if (y == 0) return {re, std::isnan(x) ? y : std::copysign(y, x) * std::copysign(1, y)};
  if (x == 0 && !std::isfinite(y)) return {re, std::isnan(y) ? -x : x * std::copysign(1, y)};
  return {re, sinh * sine};
}
// sinh x cos y + i cosh x sin y
Extended extCSinh(Complex<double> z) {
  const auto [x, y] = z;
  const auto [sinh, cosh] = extSinhCosh(x);
  const auto [sine, cosine] = extSinCos(y);
  Extended r = {sinh * cosine, cosh * sine};
  if (!std::isfinite(y) && (x == 0 || std::isinf(x))) r.re = x;
  if (y == 0) r.im = y;
  return r;
}
// (sinh x cosh x + i sin y cos y) / (sinh^2 x + cos^2 y)
Extended extCTanh(Complex<double> z) {
  const auto [x, y] = z;
  if (std::isinf(x) && std::isinf(y)) return {std::copysign(1.0L, x), std::copysign(0.0L, y)};
  const auto [sine, cosine] = extSinCos(y);
  if (std::isinf(x)) return {std::copysign(1.0L, x), std::isnan(y) ? 0 : std::copysign(0.0L, sine * cosine)};
  if (std::isnan(x) && y == 0) return {x, y};
  const auto [sinh, cosh] = extSinhCosh(std::fabs(x) > 2000 ? std::copysign(2000, x) : x);  // 1 long before
  const long double square = sinh * sinh + cosine * cosine;
  return {sinh * cosh / square, sine * cosine / square};
}

Extended extCSin(Complex<double> z) { return turned(extCSinh, z); }
Extended extCTan(Complex<double> z) { return turned(extCTanh, z); }
Extended extCCos(Complex<double> z) { return extCCosh({-z.im, z.re}); }

// ---- Inverse functions ----

namespace {

// Of acos z for x = |re z| and y = |im z|, after Hull, Fairgrieve and Tang: `across` / x is the tangent of
// its real part, `size` the magnitude of its imaginary part. With the distances r and s from -1 and 1 and
// their mean a, these are sqrt(a^2 - x^2) and acosh a, from differences that don't cancel.
struct Inverse {
  long double across, size;
  Inverse(long double x, long double y) {
    const long double right = x + 1, left = x - 1, y2 = y * y;
    const long double r = std::sqrt(right * right + y2), s = std::sqrt(left * left + y2), a = (r + s) / 2;
    const long double overRight = y2 / (r + right);                                   // r - right
    const long double overLeft = left < 0 ? s - left : y == 0 ? 0 : y2 / (s + left);  // s - left
    across = std::sqrt((overRight + overLeft) / 2 * (a + x));
    // a - 1
    const long double more = (overRight + (left < 0 ? y2 / overLeft : s + left)) / 2;
    size = a > 1.5L ? extAcosh(a) : extLog1p(more + std::sqrt(more * (a + 1)));
  }
};

}  // namespace

Extended extCAcos(Complex<double> z) {
  const auto [x, y] = z;
  if (std::isinf(x) || std::isinf(y))
    return {extAtan2(std::fabs(y), x), std::isnan(y) ? infinity : std::copysign(infinity, -y)};
  if (x == 0 && std::isnan(y)) return {extAcos(0), y};
  const Inverse r(std::fabs(x), std::fabs(y));
  return {extAtan2(r.across, x), std::copysign(r.size, -y)};
}
Extended extCAcosh(Complex<double> z) {
  const Extended r = extCAcos(z);
  return {std::fabs(r.im), std::isnan(z.im) ? z.im : std::copysign(r.re, z.im)};
}
Extended extCAsinh(Complex<double> z) {
  const auto [x, y] = z;
  if (y == 0) return {extAsinh(x), y};
  if (std::isinf(x) || std::isinf(y))
    return {std::isnan(x) ? infinity : std::copysign(infinity, x), extAtan2(y, std::fabs(x))};
  const Inverse r(std::fabs(y), std::fabs(x));
  return {std::copysign(r.size, x), extAtan2(y, r.across)};
}
Extended extCAsin(Complex<double> z) { return turned(extCAsinh, z); }

// ln(1 + 4 |x| / ((1 - |x|)^2 + y^2)) / 4, and half the angle of (1 - x^2 - y^2, 2y)
Extended extCAtanh(Complex<double> z) {
  const auto [x, y] = z;
  if (std::isinf(x) || std::isinf(y))
    return {std::isnan(x) ? 0 : std::copysign(0.0L, x), std::isnan(y) ? y : std::copysign(extAsin(1), y)};
  if (y == 0 && std::islessequal(std::fabs(x), 1)) return {extAtanh(x), y};  // NaNs raise no flag
  if (x == 0) return {x, extAtan2(y, 1)};
  const long double size = std::fabs(x), less = 1 - size, height = y;
  const long double re = extLog1p(4 * size / (less * less + height * height)) / 4;
  return {std::copysign(re, x), extAtan2(2 * height, -squaresLessOne(x, y)) / 2};
}
Extended extCAtan(Complex<double> z) { return turned(extCAtanh, z); }

// ---- Logarithms, root and power ----

Extended extCLog(Complex<double> z) {
  const long double x = z.re, y = z.im, square = x * x + y * y, angle = extAtan2(y, x);
  if (std::isinf(x) || std::isinf(y)) return {infinity, angle};
  if (std::fabs(square - 1) > 0.03L) return {extLn(square) / 2, angle};
  return {extLog1p(squaresLessOne(x, y)) / 2, angle};
}
Extended extCLog10(Complex<double> z) {
  constexpr long double log10e = 0.434294481903251827651128918916605082L;
  const Extended r = extCLog(z);
  return {r.re * log10e, r.im * log10e};
}

Extended extCSqrt(Complex<double> z) {
  const long double x = z.re, y = z.im;
  if (std::isinf(y)) return {infinity, y};
  if (std::isinf(x) && std::isnan(y)) return x < 0 ? Extended{y, infinity} : Extended{x, y};
  // The larger part, and the other one from their product y / 2
  const long double larger = std::sqrt((std::sqrt(x * x + y * y) + std::fabs(x)) / 2);
  const long double other = larger == 0 ? y : std::isinf(larger) ? std::copysign(0.0L, y) : y / (2 * larger);
  if (x >= 0 || std::isnan(larger)) return {larger, other};
  return {std::fabs(other), std::copysign(larger, y)};
}

Extended extCPow(Complex<double> a, Complex<double> b) {
  const auto [re, im] = extCLog(a);
  // What no double holds counts as infinite: no phase is known there, but whether the power vanishes is.
  const auto held = [](long double x) {
    return std::fabs(x) > std::numeric_limits<double>::max() ? std::copysign(infinity, x) : x;
  };
  const long double size = b.re * re - b.im * im, phase = held(b.re * im + b.im * re);
  return extCExp({std::isfinite(phase) ? size : held(size), phase});
}

}  // namespace vecmath
