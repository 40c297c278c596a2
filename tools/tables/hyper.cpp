// Tables of the hyperbolic functions. The rows that are listed stay as they are, since last digits of results
// depend on them; the others are fitted.
#include <algorithm>
#include <array>
#include <limits>
#include <map>

#include "common/bits.hpp"
#include "tools/tables/emit.hpp"
#include "tools/tables/fit.hpp"

static Real cosh(const Real& x) { return Real::call(mpfr_cosh, x); }
static Real sinh(const Real& x) { return Real::call(mpfr_sinh, x); }
static Real tanh(const Real& x) { return Real::call(mpfr_tanh, x); }

template <class T, int columns>
using Known = std::map<int, std::array<T, columns>>;
template <class T, int columns, class F>
static void table(const char* name, int rows, const Known<T, columns>& known, F fill) {
  table<T, columns>(name, rows, [&](int j, T(&row)[columns]) {
    if (const auto found = known.find(j); found != known.end())
      std::copy(found->second.begin(), found->second.end(), row);
    else
      fill(j, row);
  });
}

// Cubics for f around the points j ln 2 / 16. As f is its own second derivative, its value is nearly twice
// the third coefficient, and the first holds only what that lacks. Rows before `less` are for f(x) - x.
template <class F>
static void cubics(const char* name, const Known<float, 4>& known, int less, F f) {
  table<float, 4>(name, 256, known, [&](int j, float(&row)[4]) {
    const Real step = Real::ln2() / 16, at = step * j;
    const auto c = fit(3, at - step / 2, at + step / 2, at, 1,
                       [&](const Real& x) { return j < less ? f(x) - x : f(x); });
    for (int k = 1; k < 4; ++k) row[k] = c[k].toFloat();
    row[0] = (j < less ? c[0] : c[0] - 2 * Real(row[2])).toFloat();
  });
}

// What tanh x has beyond x, and from the point 1 on beyond 1, by polynomials around points: x is one where x
// + `start` has few digits, `perBinade` times between powers of two. At 0 the first two coefficients vanish.
template <class T, int degree>
static void tanhAroundPoints(const char* name, int rows, int perBinade, double start) {
  table<T, 8>(name, rows, [=](int k, T(&row)[8]) {
    const auto point = [=](int k) {
      constexpr int digits = std::numeric_limits<T>::digits - 1;
      const auto step = (Bits<T>{1} << digits) / perBinade;
      return Real(std::bit_cast<T>(bits(T(start)) + k * step)) - start;
    };
    const Real low = (point(k) + point(k - 1)) / 2, high = (point(k) + point(k + 1)) / 2;
    const bool below1 = point(k) < 1;
    const Real at = sizeof(T) == 4 && k > 0 ? (low + high) / 2 : point(k);
    std::vector<Real> c;
    if (k == 0) {
      c = fit(degree - 2, 0, high, 0, 1, [](const Real& x) { return (tanh(x) - x) / (x * x); });
      c.insert(c.begin(), 2, Real(0));
    } else {
      c = fit(degree, low, high, at, 1, [&](const Real& x) { return tanh(x) - (below1 ? x : Real(1)); });
    }
    for (int i = 0; i <= degree; ++i) row[i] = c[i].template to<T>();
    if (at == 19.5) row[0] = -0x1p-53;  // so LA, without the rest, gives the last number below 1
    const T rest = (c[0] - Real(row[0])).template to<T>();
    if constexpr (sizeof(T) == 4) {
      row[6] = at.toFloat();
      row[7] = rest;
    } else {  // the last coefficient needs few digits
      row[7] = std::bit_cast<double>(bits(row[7]) >> 32 << 32 | bits(rest) >> 32);
    }
  });
}

int main() {
  head();
  const auto power = [](int j, int steps) { return exp2(Real(j) / steps) / 2; };

  cubics("coshCubics",
         {{0, {0x1.99ffd8p-15f, 0x1.c6b542p-24f, 0x1.fff998p-2f, 0x1.d93306p-10f}},
          {1, {-0x1.480946p-15f, 0x1.63009cp-5f, 0x1.004012p-1f, 0x1.d93c46p-8f}},
          {16, {-0x1.9a0314p-15f, 0x1.8p-1f, 0x1.400334p-1f, 0x1.0001p-3f}},
          {240, {-0x1.480076p-1f, 0x1p14f, 0x1.00029p13f, 0x1.55556ap11f}},
          {255, {-0x1.39f742p0f, 0x1.ea4afap14f, 0x1.ea4fe2p13f, 0x1.46e432p12f}}},
         0, cosh);
  cubics("sinhCubics",
         {{0, {0, 0x1.00a85cp-45f, -0x1.82407cp-36f, 0x1.55565cp-3f}},
          {1, {0x1.c6bb6cp-17f, 0x1.ec10c4p-11f, 0x1.630354p-6f, 0x1.559ab4p-3f}},
          {31, {0x1.c44cecp-2f, 0x1.0bb5acp0f, 0x1.c8e156p-1f, 0x1.5cf992p-2f}},
          {32, {-0x1.33825p-14f, 0x1.1p1f, 0x1.e004cep-1f, 0x1.6aac16p-2f}},
          {240, {-0x1.480476p-1f, 0x1p14f, 0x1.00029p13f, 0x1.5557eap11f}},
          {255, {-0x1.39f84ep0f, 0x1.ea4afap14f, 0x1.ea4fe2p13f, 0x1.46e4dap12f}}},
         32, sinh);

  // Halves of 2^(j/N) and 2^(-j/N), with rests or as a difference
  table<double, 2>("coshPowers", 256, [&](int j, double(&row)[2]) {
    row[0] = power(j, 256).toDouble();
    row[1] = power(-j, 256).toDouble();
  });
  table<double, 4>("coshPowersInParts", 128, [&](int j, double(&row)[4]) {
    row[0] = power(j, 128).toDouble();
    row[1] = (power(j, 128) - row[0]).toDouble();
    row[2] = power(-j, 128).toDouble();
    row[3] = 0;
  });
  table<double, 2>("sinhPowers", 128, [&](int j, double(&row)[2]) {
    row[0] = (power(j, 128) - power(-j, 128)).toDouble();
    row[1] = power(-j, 128).toDouble();
  });
  table<double, 4>("sinhPowersInParts", 16, [&](int j, double(&row)[4]) {
    row[0] = power(j, 16).toDouble();
    row[1] = (power(j, 16) - row[0]).toDouble();
    row[2] = power(-j, 16).toDouble();
    row[3] = (power(-j, 16) - row[2]).toDouble();
  });

  tanhAroundPoints<float, 5>("tanhFloat", 32, 8, 0.75);
  tanhAroundPoints<double, 7>("tanhDouble", 217, 64, 2);
}
