// Gamma(n + f) for |f| <= 1/2 around integers n from 3 on, and the sine of half turns
#include "tools/tables/emit.hpp"
#include "tools/tables/fit.hpp"

static Real gamma(const Real& x) { return Real::call(mpfr_gamma, x); }

template <class T, int columns>
static void rows(const char* name, int count, int distance) {
  table<T, columns>(name, count, [&](int k, T(&row)[columns]) {
    const Real n(distance * k + 3);
    const auto c = fit(columns - 1, n - 0.5, n + 0.5, n, 1, gamma);
    for (int i = 0; i < columns; ++i) row[i] = sizeof(T) == 8 ? c[i].toDouble() : c[i].toLongDouble();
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
  sine<double, 8>("sineFloat");
  sine<long double, 12>("sineDouble");
}
