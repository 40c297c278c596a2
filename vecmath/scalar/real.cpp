/*
 * Computes circular and hyperbolic functions and their inverses in long double, carrying
 * intermediate values as a head and a small tail so that little is lost before the last addition.
 * Sines and cosines reduce the argument to the nearest of 64 points of the circle and add a short
 * series for the rest. The inverse circular functions share one routine for the angle of a point,
 * and the inverse hyperbolic ones end in extLog1p.
 */
#include <bit>

#include "tables/complex.hpp"
#include "vecmath/parts/exact.hpp"
#include "vecmath/parts/turn.hpp"
#include "vecmath/scalar/complex.hpp"

namespace vecmath {

namespace {

using Long = Pair<long double>;

Long table(const long double (&row)[2]) { return {row[0], row[1]}; }

// The sum of two long numbers, |a| >= |b|, rounded once
long double roundedSum(Long a, Long b) {
  const Long high = add(a.high, b.high);
  return high.high + (high.low + (a.low + b.low));
}

// |x| = 2 pi (turns + point / 64) + rest
struct Reduced {
  int point;
  Long rest;
  explicit Reduced(double x) {
    // Below 1/32, less than half the step of 2 pi / 64, the nearest point is 0 and the argument is
    // its own rest.
    if (std::fabs(x) < 0x1p-5) {
      point = 0, rest = {std::fabs(x), 0};
      return;
    }
    const unsigned __int128 fraction = turnFraction(std::bit_cast<std::uint64_t>(std::fabs(x)));
    // Seven bits, then rounded to six: 0.5 is 0.0796 turns, which gives 10, so point 5 and a rest
    // of 0.00913.
    const int nearest = static_cast<int>((fraction >> 121) + 1) >> 1;
    // Just below a full turn `nearest` is 64, whose shift wraps to 0. Read as signed, the
    // difference is then the small negative rest, and the mask below makes the point 0.
    const auto left = static_cast<__int128>(fraction - (static_cast<unsigned __int128>(nearest) << 122));
    constexpr Long twoPi = {0xc90fdaa22168c235p-61L, -0xece675d1fc8f8cbbp-128L};
    const long double upper = static_cast<std::int64_t>(left >> 64) * 0x1p-64L;
    const long double lower = static_cast<std::uint64_t>(left) * 0x1p-128L;
    const Long turn = add(upper, lower), angle = multiply(turn.high, twoPi.high);
    point = nearest & 63, rest = {angle.high, angle.low + (turn.high * twoPi.low + turn.low * twoPi.high)};
  }
  // sin(a + r) = sin a + r cos a + (sin r - r) cos a + (cos r - 1) sin a
  long double sine(int from) const {
    // Sixteen points are a quarter turn, so `from` = 16 turns the sine into the cosine.
    const Long s = table(extSines[(point + from) & 63]), c = table(extSines[(point + from + 16) & 63]);
    const long double r = rest.high, z = r * r;
    const long double sineRest =
        r * z * horner(z, -1 / 6.0L, 1 / 120.0L, -1 / 5040.0L, 1 / 362880.0L, -1 / 39916800.0L);
    const long double cosineRest =
        z * horner(z, -1 / 2.0L, 1 / 24.0L, -1 / 720.0L, 1 / 40320.0L, -1 / 3628800.0L);
    const Long product = multiply(c.high, r), sum = add(s.high, product.high);
    // The tail of the rest enters to first order: it adds rest.low to the sine of r and takes r *
    // rest.low from its cosine.
    const long double small =
        (c.high * (sineRest + rest.low) + s.high * (cosineRest - r * rest.low)) + (s.low + c.low * r);
    return sum.high + (sum.low + (product.low + small));
  }
};

// atan t - t for small t
long double arctangentRest(long double t) {
  const long double z = t * t;
  return t * z *
         horner(z, -1 / 3.0L, 1 / 5.0L, -1 / 7.0L, 1 / 9.0L, -1 / 11.0L, 1 / 13.0L, -1 / 15.0L, 1 / 17.0L);
}

// The angle of the point (x, y) with y >= 0, no NaNs, in two parts
Long angle(long double y, long double x) {
  constexpr Long pi = {0xc90fdaa22168c235p-62L, -0xece675d1fc8f8cbbp-129L};
  // Two infinities count as a diagonal, which gives pi/4 or 3 pi/4.
  if (std::isinf(x) && std::isinf(y)) y = 1, x = std::copysign(1.0L, x);
  const long double width = std::fabs(x), longer = std::fmax(y, width), shorter = std::fmin(y, width);
  // From the axis next to the point
  Long angle = {0, 0};
  // Otherwise the point lies on an axis or at the origin, and the angle stays 0, without 0/0 or a
  // quotient of infinities.
  if (shorter != 0 && !std::isinf(longer)) {
    const long double quotient = shorter / longer;
    const int k = static_cast<int>(quotient * 64 + 0.5L);
    if (k < 4) {
      angle = addSmaller(quotient, arctangentRest(quotient));
    } else {
      const long double c = k / 64.0L;
      const Long halves = split(longer);
      // atan q = atan c + atan((q - c) / (1 + q c)), multiplied through by `longer`. For 3 and 10,
      // k is 19, c is 0.296875 and t is 0.03125 / 10.890625 = 0.00287.
      const long double t = ((shorter - c * halves.high) - c * halves.low) / (longer + c * shorter);
      const Long near = table(extArctangents[k]), sum = add(near.high, t);
      angle = {sum.high, sum.low + (near.low + arctangentRest(t))};
    }
  }
  const auto from = [&](long double quarters) {
    const Long sum = add(quarters * pi.high / 2, -angle.high);
    angle = {sum.high, sum.low + (quarters * pi.low / 2 - angle.low)};
  };
  // The order matters: first back from the y axis, then the reflection for negative x. For y = 2,
  // x = -1 the angle goes 0.4636, 1.1071, 2.0344. The sign bit makes -0 count as negative, so y =
  // 0 gives pi there.
  if (y > width) from(1);
  if (std::signbit(x)) from(2);
  return angle;
}

}  // namespace

SineAndCosine extSinCos(long double x) {
  if (x == 0) return {x, 1};  // common beside an infinity or a NaN
  const double high = static_cast<double>(x);
  if (!std::isfinite(high)) {
    const long double nan = opaque(high) * 0;  // raises the flag for an infinity
    return {nan, nan};
  }
  const auto of = [](double x) {
    const Reduced r(x);
    return SineAndCosine{std::copysign(1.0L, x) * r.sine(0), r.sine(16)};
  };
  const SineAndCosine a = of(high);
  if (high == x) return a;
  // The reduction takes doubles only, so what the conversion left over gets its own sine and
  // cosine, joined by the addition theorems.
  const SineAndCosine b = of(static_cast<double>(x - high));
  return {a.sine * b.cosine + a.cosine * b.sine, a.cosine * b.cosine - a.sine * b.sine};
}
long double extTan(long double x) {
  const auto [sine, cosine] = extSinCos(x);
  return sine / cosine;
}

SineAndCosine extSinhCosh(long double x) {
  if (std::isnan(x)) return {x, x};
  const long double size = std::fabs(x);
  if (x == 0) return {x, 1};
  if (std::isinf(x)) return {x, size};
  // Here e^-size is too small to change the sum, so both results have the same magnitude.
  if (size > 50) {
    const long double half = extExp(std::fmin(size, 11000)) / 2;  // finite, for products with zero
    return {std::copysign(half, x), half};
  }
  Long up, down;
  extExpParts(size, up.high, up.low);
  extExpParts(-size, down.high, down.low);
  const long double cosh = roundedSum(up, down) / 2;
  // For smaller arguments the two exponentials nearly cancel, and the series takes over.
  if (size > 0.3L) return {std::copysign(roundedSum(up, {-down.high, -down.low}) / 2, x), cosh};
  const long double z = x * x;
  return {x + x * z *
                  horner(z, 1 / 6.0L, 1 / 120.0L, 1 / 5040.0L, 1 / 362880.0L, 1 / 39916800.0L,
                         1 / 6227020800.0L, 1 / 1307674368000.0L),
          cosh};
}

long double extAtan2(long double y, long double x) {
  if (std::isunordered(y, x)) return y + x;
  return std::copysign(sum(angle(std::fabs(y), x)), y);
}

namespace {

// The other coordinate sqrt(1 - x^2) of a point on the unit circle, in two parts
Long besides(long double x) {
  // The factored form keeps the digits that 1 - x * x would lose near 1. Beyond 1 the root is NaN,
  // which the callers return.
  const long double root = std::sqrt((1 - x) * (1 + x));
  if (!(root > 0)) return {root, 0};
  const Long a = multiply(x, x), b = multiply(root, root);
  // What 1 - x^2 - root^2 leaves, divided by 2 root, is the correction of the root. The larger
  // square goes first, to cancel without loss.
  const long double error = (1 - std::fmax(a.high, b.high)) - std::fmin(a.high, b.high) - (a.low + b.low);
  return {root, error / (2 * root)};
}

}  // namespace

// On the unit circle an angle changes by as much as the point moves across it.
long double extAsin(long double x) {
  const Long width = besides(x);
  if (std::isnan(width.high)) return width.high;
  const Long a = angle(std::fabs(x), width.high);
  return std::copysign(a.high + (a.low - std::fabs(x) * width.low), x);
}
long double extAcos(long double x) {
  const Long height = besides(x);
  if (std::isnan(height.high)) return height.high;
  const Long a = angle(height.high, x);
  return a.high + (a.low + x * height.low);
}

long double extLog1p(long double x) {
  const long double w = 1 + x;
  if (w == 0 || std::isinf(w)) return extLn(w);
  // The quotient restores, to first order, what rounding 1 + x dropped. It would be NaN for w = 0
  // or infinity, hence the line above.
  return w == 1 ? x : extLn(w) + (x - (w - 1)) / w;
}
long double extAsinh(long double x) {
  if (std::isinf(x)) return x;
  const long double size = std::fabs(x);
  // sqrt(1 + s^2) - 1 is written as s^2 / (1 + sqrt(1 + s^2)) to avoid cancellation: 0.75 gives
  // 0.75 + 0.25, so ln 2.
  return std::copysign(extLog1p(size + size * (size / (1 + std::sqrt(1 + size * size)))), x);
}
long double extAcosh(long double x) {
  const long double more = x - 1;
  // With m = x - 1, x^2 - 1 is m (m + 2), accurate near 1: 1.25 gives 0.25 + 0.75, so ln 2.
  return extLog1p(more + std::sqrt(more * (more + 2)));
}
long double extAtanh(long double x) {
  const long double size = std::fabs(x);
  // Half the logarithm of (1 + s) / (1 - s), which is 1 + 2s / (1 - s): 0.5 gives ln(3) / 2.
  return std::copysign(extLog1p(2 * size / (1 - size)) / 2, x);
}

}  // namespace vecmath
