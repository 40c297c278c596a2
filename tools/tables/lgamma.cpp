// Tables of the logarithm of the gamma function.
#include <cmath>
#include <vector>

#include "tools/tables/emit.hpp"
#include "tools/tables/fit.hpp"

static Real lgamma(const Real& x) {
  Real r;
  int sign;
  mpfr_lgamma(r.get(), &sign, x.get(), MPFR_RNDN);
  return r;
}

template <int count>
static void interpolate(const Real& low, const Real& high, const Real& origin, const Real& scale,
                        long double* coefficients) {
  for (const Real& c : fit(count - 1, low, high, origin, scale, [](const Real& x) { return lgamma(x); }))
    *coefficients++ = c.toLongDouble();
}

// Where lgamma is zero between two numbers at which its signs differ.
static Real zero(Real low, Real high) {
  const bool rises = lgamma(low) < 0;
  for (int i = 0; i < 200; ++i) {
    const Real middle = (low + high) / 2;
    ((lgamma(middle) < 0) == rises ? low : high) = middle;
  }
  return low;
}

int main() {
  head();
  // From 4 to 512: polynomials in x / 2^e - 1 for 2^e <= x < 2^(e+1)
  table<long double, 24>("lgammaOctaves", 7, [](int k, long double(&row)[24]) {
    const Real low(std::ldexp(1, k + 2));
    interpolate<24>(low, low * 2, low, low, row);
  });

  // Between -15 and -2 there are two zeros in each unit interval, one on either side of a minimum. Around
  // each, up to an eighth of the way to the next pole, a polynomial in the distance from it.
  std::vector<Real> zeros;
  for (int i = 0; i < 13; ++i) {
    const Real left(-i - 3), right(-i - 2), tiny = Real(1).times2(-60);
    Real minimum = left + 0.5;  // close enough to it for lgamma to be negative
    zeros.push_back(zero(left + tiny, minimum));
    zeros.push_back(zero(minimum, right - tiny));
  }
  const auto width = [&](int k) {
    const Real pole(-(k / 2) - 3 + k % 2);
    return abs(zeros[k] - pole) / 8;
  };
  table<double, 2>("lgammaZeros", 26, [&](int k, double(&row)[2]) {  // where, and how far around
    row[0] = zeros[k].toDouble();
    row[1] = width(k).toDouble();
  });
  table<long double, 22>("lgammaAtZeros", 26, [&](int k, long double(&row)[22]) {
    const Real centre(zeros[k].toDouble());
    interpolate<22>(centre - width(k), centre + width(k), centre, Real(1), row);
    row[0] = lgamma(centre).toLongDouble();  // next to the zero it is nearly all of the result
  });
}
