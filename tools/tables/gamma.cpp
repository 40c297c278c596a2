// Gamma(n + f) for |f| <= 1/2 around integers n from 3 on, and the sine of half turns
#include <cmath>

#include "tools/tables/emit.hpp"
#include "tools/tables/fit.hpp"

static Real gammaOf(const Real& x) { return Real::call(mpfr_gamma, x); }

template <class T, int columns>
static void rows(const char* name, int count, int distance) {
  table<T, columns>(name, count, [&](int k, T(&row)[columns]) {
    const Real n(distance * k + 3);
    const auto c = fit(columns - 1, n - 0.5, n + 0.5, n, 1, gammaOf);
    for (int i = 0; i < columns; ++i) row[i] = sizeof(T) == 8 ? c[i].toDouble() : c[i].toLongDouble();
  });
}
// ln Gamma on every quarter of a binade from 7/8 to 512, and the point that the powers count from: a zero
// where there is one, which keeps it exact
static void logarithms() {
  table<double, 12>("lnGammaFloat", 37, [](int k, double(&row)[12]) {
    const int quarter = k + 3;
    const Real width(std::ldexp(0.25, quarter / 4 - 1)), low = (4 + quarter % 4) * width, high = low + width;
    const bool atOne = k < 2, atTwo = k == 4 || k == 5;
    const Real from = atOne ? Real(1) : atTwo ? Real(2) : (low + high) / 2;
    const auto lnGamma = [](const Real& x) { return Real::call(mpfr_lngamma, x); };
    std::vector<Real> c;
    if (atOne || atTwo) {
      c = fit(9, low, high, from, 1, [&](const Real& x) { return lnGamma(x) / (x - from); });
      c.insert(c.begin(), Real(0));
    } else {
      c = fit(10, low, high, from, 1, lnGamma);
    }
    for (int i = 0; i < 11; ++i) row[i] = c[i].toDouble();
    row[11] = from.toDouble();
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

int main() {
  head();
  rows<double, 14>("gammaFloat", 64, 1);
  rows<long double, 24>("gammaDouble", 47, 4);
  logarithms();
  sine<double, 8>("sineFloat");
  sine<long double, 12>("sineDouble");
}
