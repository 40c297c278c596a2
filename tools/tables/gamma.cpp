// Gamma around every fourth integer, its logarithm, and the sine of half turns
#include <cmath>

#include "tools/tables/emit.hpp"
#include "tools/tables/fit.hpp"

// Gamma(n + f) for |f| <= 1/2 around integers n from 3 on
static void aroundIntegers() {
  table<long double, 24>("gammaDouble", 47, [](int k, long double(&row)[24]) {
    const Real n(4 * k + 3);
    const auto c = fit(23, n - 0.5, n + 0.5, n, 1, [](const Real& x) { return Real::call(mpfr_gamma, x); });
    for (int i = 0; i < 24; ++i) row[i] = c[i].toLongDouble();
  });
}
// ln Gamma from 1/16 to 256 around 32 points in every binade. Doubles have room for digits that the first two
// coefficients lack, in the halves of the third number.
template <class T, int columns, int degree>
static void logarithms(const char* name) {
  table<double, columns>(name, 12 * 32 + 1, [](int k, double(&row)[columns]) {
    const auto point = [](int k) { return std::ldexp(32 + (k + 32) % 32, (k + 32) / 32 - 10); };
    const Real at(point(k)), low = (at + point(k - 1)) / 2, high = (at + point(k + 1)) / 2;
    const auto lnGamma = [](const Real& x) { return Real::call(mpfr_lngamma, x); };
    std::vector<Real> c;
    if (lnGamma(at).isZero()) {
      c = fit(degree - 1, low, high, at, 1, [&](const Real& x) { return lnGamma(x) / (x - at); });
      c.insert(c.begin(), Real(0));
    } else {
      c = fit(degree, low, high, at, 1, lnGamma);
    }
    for (int i = 0; i <= degree; ++i) row[i < 2 ? i : i + columns - 1 - degree] = c[i].toDouble();
    if (sizeof(T) == 8) {
      const auto half = [](const Real& x) { return std::bit_cast<std::uint64_t>(x.toDouble()) >> 32; };
      row[2] = std::bit_cast<double>(half(c[0] - row[0]) << 32 | half(c[1] - row[1]));
    }
  });
}
// ln(e^x E1(x)) from 1/16 to 741 around 16 points in every binade; the second column is what the first lacks
static void exponentialIntegral() {
  table<double, 10>("expInt1Rows", 217, [](int k, double(&row)[10]) {
    const auto point = [](int k) { return std::ldexp(16 + (k + 16) % 16, (k + 16) / 16 - 9); };
    const Real at(point(k)), low = (at + point(k - 1)) / 2, high = (at + point(k + 1)) / 2;
    const auto c =
        fit(8, low, high, at, 1, [](const Real& x) { return x + log(-Real::call(mpfr_eint, -x)); });
    for (int i = 0; i <= 8; ++i) row[i == 0 ? 0 : i + 1] = c[i].toDouble();
    row[1] = (c[0] - row[0]).toDouble();
  });
}
// sin(pi h) / (pi h) by powers of h²
template <class T, int columns>
static void sine(const char* name) {
  table<T, 1>(name, columns, [](int k, T(&row)[1]) {
    Real c(1);
    for (int i = 1; i <= k; ++i) c = -c * Real::pi() * Real::pi() / (2 * i * (2 * i + 1));
    row[0] = sizeof(T) == 8 ? c.toDouble() : c.toLongDouble();
  });
}
// ln(sin(pi h) / (pi h)) by powers of h², for |h| <= 1/2: the first two coefficients as a short number and
// the rest, then those up to the 16th
static void logarithmOfSine() {
  const Real square = Real::pi() * Real::pi(), first = -square / 6, second = -square * square / 180;
  const auto c = fit(13, 0, Real(1) / 4, 0, 1, [&](const Real& z) {
    const Real angle = Real::pi() * Real::call(mpfr_sqrt, z);
    return (log(Real::call(mpfr_sin, angle) / angle) - first * z - second * z * z) / (z * z * z);
  });
  table<double, 1>("lnSine", 18, [&](int k, double(&row)[1]) {
    if (k >= 4) {
      row[0] = c[k - 4].toDouble();
      return;
    }
    const Real& whole = k < 2 ? first : second;
    const double part = std::bit_cast<double>(std::bit_cast<std::uint64_t>(whole.toDouble()) >> 27 << 27);
    row[0] = k % 2 == 0 ? part : (whole - part).toDouble();
  });
}

int main() {
  head();
  aroundIntegers();
  logarithms<float, 6, 5>("lnGammaFloat");
  logarithms<double, 10, 8>("lnGammaDouble");
  exponentialIntegral();
  sine<double, 8>("sineFloat");
  sine<long double, 12>("sineDouble");
  logarithmOfSine();
}
