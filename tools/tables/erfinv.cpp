// Tables of the inverse error functions. All three are a distance from the middle of the distribution times a
// function that changes little:
//
//   erf^-1(x) = x S(w),   erfc^-1(x) = (1 - x) S(w),   quantile(x) = (2x - 1) sqrt(2) S(w)
//
// where w, from 0 to 1, is the probability on both outer sides, and S(w) = erfc^-1(w) / (1 - w).
#include <algorithm>

#include "tools/inverse_erf.hpp"
#include "tools/tables/emit.hpp"
#include "tools/tables/fit.hpp"

static Real reduced(const Real& w) {
  if (w == 1) return sqrt(Real::pi()) / 2;
  return inverseErfc(w) / (1 - w);
}

// Rows for the pieces of w from 1 down, so many to a binade, with coefficients in the distance of the
// significand from the piece's middle. The first row serves w = 1.
template <class T, int columns, class F>
static void pieces(const char* name, const Real& factor, int toABinade, int degree, F fill) {
  const int binades = sizeof(T) == 4 ? 24 : 53;
  table<T, columns>(name, toABinade * binades + 1, [&](int i, T(&row)[columns]) {
    std::vector<Real> c(degree + 1);
    if (i == 0) {
      c[0] = reduced(1);
    } else {
      const int exponent = -1 - (i - 1) / toABinade;
      const Real width = Real(1) / toABinade, low = 1 + width * (toABinade - 1 - (i - 1) % toABinade);
      c = fit(degree, low, low + width, low + width / 2, 1,
              [&](const Real& m) { return reduced(m.times2(exponent)); });
    }
    for (Real& x : c) x = x * factor;
    std::fill(row, row + columns, 0);
    fill(c, row);
  });
}
template <class T, int degree>
static void plain(const char* name, const Real& factor, int toABinade) {
  pieces<T, degree + 1>(name, factor, toABinade, degree, [](const std::vector<Real>& c, T(&row)[degree + 1]) {
    for (int k = 0; k <= degree; ++k) row[k] = c[k].to<T>();
  });
}
// The first two coefficients in two parts: heads in the first two columns, rests in the next. Half of a
// number's digits make a head; that of the constant is whole in float.
template <class T, int degree, int columns>
static void exact(const char* name, const Real& factor, int toABinade) {
  pieces<T, columns>(name, factor, toABinade, degree, [](const std::vector<Real>& c, T(&row)[columns]) {
    const auto head = [](const Real& x, int digits) {
      return x.grid(digits - 1 - x.exponent()).template to<T>();
    };
    row[0] = sizeof(T) == 4 ? c[0].to<T>() : head(c[0], 26);
    row[1] = c[1].isZero() ? 0 : head(c[1], sizeof(T) == 4 ? 12 : 26);
    row[2] = (c[0] - row[0]).template to<T>();
    row[3] = (c[1] - row[1]).template to<T>();
    for (int k = 2; k <= degree; ++k) row[k + 2] = c[k].to<T>();
  });
}

// Far out erfc^-1(w) = F(y) / y with y = 1 / sqrt(-ln w), by powers of 128 y for each of its units from 4 on.
// The first column is the head of the constant, the second one its rest.
static void tail(const char* name, const Real& factor) {
  table<double, 12>(name, 28, [&](int i, double(&row)[12]) {
    const Real low(i + 4), high(i + 5);
    const auto c = fit(10, low, high, (low + high) / 2, 1, [&](const Real& z) {
      const Real y = z / 128;
      return factor * inverseErfc(exp(-1 / (y * y))) * y;
    });
    row[0] = c[0].grid(25).toDouble();
    row[1] = (c[0] - row[0]).toDouble();
    for (int k = 1; k <= 10; ++k) row[k + 1] = c[k].toDouble();
  });
}

int main() {
  head();
  const Real one(1), root2 = sqrt(Real(2));
  plain<float, 1>("inverseErfFloatEP", one, 16);
  plain<float, 3>("inverseErfFloatLA", one, 8);
  exact<float, 5, 8>("inverseErfFloatHA", one, 8);
  plain<double, 3>("inverseErfDoubleEP", one, 16);
  plain<double, 9>("inverseErfDoubleLA", one, 16);
  exact<double, 9, 12>("inverseErfDoubleHA", one, 16);
  plain<float, 1>("quantileFloatEP", root2, 16);
  plain<float, 3>("quantileFloatLA", root2, 8);
  exact<float, 5, 8>("quantileFloatHA", root2, 8);
  plain<double, 3>("quantileDoubleEP", root2, 16);
  plain<double, 9>("quantileDoubleLA", root2, 16);
  exact<double, 9, 12>("quantileDoubleHA", root2, 16);

  tail("inverseErfcTail", one);
  tail("quantileTail", -root2);
}
