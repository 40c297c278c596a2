// Tables of the roots.
#include <limits>

#include "tools/tables/emit.hpp"

static Real cbrt(const Real& x) { return Real::call(mpfr_cbrt, x); }

// The middle of each 32nd of [1, 2)
static Real middle(int interval) { return Real(65 + 2 * interval) / 64; }

// The reciprocals of the middles, for fractions that are counted in units of their last digit
template <class T>
void reciprocals(const char* name, auto round) {
  table<T, 1>(name, 32, [&](int i, T(&row)[1]) {
    row[0] = round(Real(1) / middle(i)).times2(1 - std::numeric_limits<T>::digits).template to<T>();
  });
}

// A function's values in two parts at the middles times 2^k, for `exponents` neighbouring k from `first` on.
// The first part is cut or rounded to T's digits.
template <class T>
void values(const char* name, auto function, int first, int exponents, auto round) {
  table<T, 2>(name, 32 * exponents, [&](int i, T(&row)[2]) {
    const Real value = function(middle(i % 32).times2(first + i / 32));
    row[0] = round(value).template to<T>();
    row[1] = (value - Real(double(row[0]))).template to<T>();
    // This one lies almost halfway between two doubles. The farther one has always been in use.
    if (row[1] == -0x1.b570206a812d5p-55) row[1] = -0x1.b570206a812d6p-55;
  });
}

template <int digits>
Real cut(const Real& x) {
  return x.cut(digits - 1 - x.exponent());
}
static Real nearest(const Real& x) { return x; }

int main() {
  head();
  const auto inverse = [](const Real& x) { return Real(1) / cbrt(x); };
  const auto square = [](const Real& x) { return cbrt(x) * cbrt(x); };
  const auto power = [](const Real& x) { return x * sqrt(x); };
  reciprocals<float>("reciprocalsFloat", nearest);
  reciprocals<float>("reciprocalsCut", cut<24>);
  reciprocals<double>("reciprocalsDouble", nearest);
  // The lowest three exponents where the function rises, the highest three where it falls.
  values<float>("cbrtFloat", cbrt, -127, 3, cut<24>);
  values<double>("cbrtDouble", cbrt, -1023, 3, cut<53>);
  values<float>("invCbrtFloat", inverse, 128, 3, cut<24>);
  values<double>("invCbrtDouble", inverse, 1023, 3, cut<53>);
  values<float>("pow2o3Float", square, -127, 3, nearest);
  values<double>("pow2o3Double", square, -1023, 3, nearest);
  values<float>("pow3o2Float", power, -1, 2, nearest);
  values<double>("pow3o2Double", power, -1, 2, nearest);

  // 1/sqrt at 1 + k/32 up to 2, then at 2 + (k - 32)/16 up to 4, in 13 digits: their squares are exact
  table<double, 1>("rsqrtSeeds", 65, [](int k, double(&seed)[1]) {
    const Real x = k <= 32 ? Real(1) + Real(k) / 32 : Real(k) / 16;
    seed[0] = (Real(1) / sqrt(x)).grid(13).toDouble();
  });
  // Cube roots from below, in 8 digits: the reciprocal at the lower ends of 32nds
  table<double, 1>("cbrtSeeds", 32, [&](int i, double(&seed)[1]) {
    seed[0] = inverse(Real(1) + Real(i) / 32).cut(8).toDouble();
  });
  // cbrt(2^r) in two parts, the first short enough for exact products
  table<double, 2>("cbrtOfPowers", 3, [](int r, double(&row)[2]) {
    const Real root = cbrt(Real(1).times2(r));
    row[0] = cut<26>(root).toDouble();
    row[1] = (root - row[0]).toDouble();
  });
  // x^(-1/3) at the 32nds from 1 to 8, in 8 digits: their cubes are exact
  table<double, 1>("invCbrtSeeds", 97, [&](int i, double(&seed)[1]) {
    seed[0] = inverse((Real(1) + Real(i % 32) / 32).times2(i / 32)).grid(8).toDouble();
  });
}
