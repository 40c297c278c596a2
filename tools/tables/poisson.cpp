// How normal numbers x become Poisson ones: by polynomials in x whose values pass k + 1 where the normal
// distribution function is the Poisson one at k. Their coefficients are polynomials in t, how far the mean is
// into its binade.
#include <algorithm>
#include <cmath>
#include <vector>

#include "tools/tables/emit.hpp"

using Number = long double;
using Numbers = std::vector<Number>;

// Least squares: the coefficients of 1, x, x^2, ...
static Numbers fit(int degree, const Numbers& x, const Numbers& y, const Numbers& weight) {
  // Solves the normal equations, so x needs at least degree + 1 distinct points of positive
  // weight; with fewer, a pivot would be zero or mere rounding noise.
  const int n = degree + 1;
  // Each row holds n matrix entries and, in its last column, the right-hand side.
  std::vector<Numbers> a(n, Numbers(n + 1));
  for (std::size_t k = 0; k < x.size(); ++k)
    for (int i = 0; i < n; ++i) {
      for (int j = 0; j < n; ++j) a[i][j] += weight[k] * std::pow(x[k], Number(i + j));
      a[i][n] += weight[k] * std::pow(x[k], Number(i)) * y[k];
    }
  // Each pivot column is cleared above the diagonal as well as below it, which leaves a diagonal
  // matrix and needs no back substitution.
  for (int i = 0; i < n; ++i)  // positive definite, so without a search for pivots
    for (int row = 0; row < n; ++row) {
      const Number factor = a[row][i] / a[i][i];
      // Columns left of i are already zero in the pivot row, so the subtraction can start at i.
      // The pivot row itself must be left out, or it would erase itself.
      for (int j = i; row != i && j <= n; ++j) a[row][j] -= factor * a[i][j];
    }
  Numbers c(n);
  for (int i = 0; i < n; ++i) c[i] = a[i][n] / a[i][i];
  return c;
}

// The normal number that is exceeded with probability q, near x
static Number exceeded(Number q, Number x) {
  // Newton's method on the logarithm of the tail, whose derivative is -density / tail. The
  // logarithm is close to a parabola far out, so steps stay reasonable even for tiny q. The number
  // of rounds is fixed, without a test for convergence; q must be positive.
  for (int i = 0; i < 30; ++i) {
    const Number tail = std::erfc(x * std::sqrt(Number(0.5))) / 2;
    const Number density = std::exp(-x * x / 2) * 0.3989422804014326779L;
    x += std::log(tail / q) * tail / density;
  }
  return x;
}

// The quartic in x for one mean
static Numbers quantiles(Number mean) {
  // Twelve standard deviations and 20 more counts leave out only a negligible part of the
  // distribution, also for means below 1.
  const int last = static_cast<int>(mean + 12 * std::sqrt(mean) + 20);
  Numbers p(last + 1), below(last + 1), above(last + 1), x, y, weight;
  // Through logarithms, since the power of the mean and the factorial could overflow on their own.
  for (int k = 0; k <= last; ++k) p[k] = std::exp(k * std::log(mean) - mean - std::lgamma(Number(k + 1)));
  for (int k = 0; k <= last; ++k) below[k] = p[k] + (k > 0 ? below[k - 1] : 0);
  // Probability of more than k, added from the far end so that small tails keep their relative
  // accuracy; 1 - below[k] would lose it. above[last] stays 0.
  for (int k = last; k-- > 0;) above[k] = p[k + 1] + above[k + 1];
  // Some ten points per standard deviation are enough: a mean of 100 takes every second k, small
  // means take each one.
  const int step = 1 + static_cast<int>(std::sqrt(mean) / 10);
  for (int k = 0; k < last; k += step) {
    const Number tail = std::min(below[k], above[k]);
    if (tail < 1e-14L) continue;
    // The smaller tail is at most about 1/2, where the logarithm vanishes; the 0.1 keeps the root
    // real if rounding takes it slightly beyond.
    const Number size = exceeded(tail, std::sqrt(-2 * std::log(2 * tail) + 0.1L) * 0.9L);
    // By symmetry the lower tail gives a negative x. For mean 1 and k = 0, below is 0.368 and
    // above 0.632, so x is about -0.34 and the polynomial should be 1 there.
    x.push_back(below[k] < above[k] ? -size : size);
    y.push_back(k + 1);
    // Weighted like the normal density, so the fit is closest where x falls most often.
    weight.push_back(std::exp(-size * size / 2));
  }
  return fit(4, x, y, weight);
}

// Samples the quartic's coefficients at 16 means between least and 2 least. The vectors share the
// index i.
struct Binade {
  static constexpr int means = 16;
  Numbers t, weight, mean, root;
  std::vector<Numbers> c;
  explicit Binade(Number least) : weight(means, 1) {
    for (int i = 0; i < means; ++i) {
      // Midpoints of 16 equal parts, from 1/32 to 31/32; for least = 2 the means run from 2.0625
      // to 3.9375.
      t.push_back((i + Number(0.5)) / means);
      mean.push_back(least * (1 + t[i]));
      root.push_back(std::sqrt(mean[i]));
      c.push_back(quantiles(mean[i]));
    }
  }
  // Fits a polynomial in t to value(i), which receives the index of a sample and not its mean.
  Numbers along(int degree, auto value) const {
    Numbers y;
    for (int i = 0; i < means; ++i) y.push_back(value(i));
    return fit(degree, t, y, weight);
  }
};

// There is no check of the bounds: at plus the size of c must not exceed columns.
template <int columns>
static void fill(double (&row)[columns], int at, const Numbers& c) {
  for (const Number x : c) row[at++] = static_cast<double>(x);
}

int main() {
  head();
  // Means from 1 to 128: 1 + mean's shift, scale, and the four factors of the powers of x
  table<double, 24>("poissonRows", 7, [](int j, double(&row)[24]) {
    constexpr double first[24] = {
        0.3143729428652824,      1.015123349264915,       -0.006246652997537985,  0.9711065623988068,
        0.5117157189089607,      -0.11711961214564409,    0.028472158793336155,   1.0171848839992388,
        -0.030353770824460752,   0.02797080675500926,     -0.010623213385151037,  0.16893135639046306,
        -0.07601757634143234,    0.04020720095040557,     -0.011961995858650482,  -0.009520153647901866,
        0.0042758382585435725,   -0.0012224386934191562,  -7.947766494845137e-05, 0.0006652999767150992,
        -0.00021907840343628367, -2.1396848865931814e-05, 7.23943669224374e-05};
    constexpr double last[24] = {
        63.33302522379214,       64.00028580064881,       -0.00016341620657214163, 7.996634761264932,
        3.995914463202816,       -0.941568357083261,      0.2869108637799111,      1.0000061404489988,
        -2.2339221662951182e-05, -1.2971235215015078e-05, 8.280912251359021e-05,   0.02085124157127577,
        -0.010350315108694694,   0.006917997936347151,    -0.003027632136445016,   -0.00021969226545454605,
        0.0002372922276763593,   -0.0002187917330833385,  0.00011229279835933101,  9.193627784234833e-06,
        -1.1242210678989836e-05, 1.0135485231664079e-05,  -5.299027868492783e-06};
    // Clears the computed rows too, whose last column is not filled below.
    for (int k = 0; k < 24; ++k) row[k] = j == 0 ? first[k] : j == 6 ? last[k] : 0;
    if (j == 0 || j == 6) return;
    const Binade binade(std::ldexp(Number(1), j));
    // A cubic that stands in for the root of the mean.
    const Numbers scale = binade.along(3, [&](int i) { return binade.root[i]; });
    fill(row, 0, binade.along(2, [&](int i) { return binade.c[i][0] - 1; }));
    fill(row, 3, scale);
    for (int power = 1; power <= 4; ++power)
      fill(row, 3 + 4 * power, binade.along(3, [&](int i) {
        const Number t = binade.t[i];
        // Divided by the fitted scale and not by the true root, so that multiplying by the same
        // scale cancels its error.
        return binade.c[i][power] / (scale[0] + t * (scale[1] + t * (scale[2] + t * scale[3])));
      }));
  });
  // Means from 1/16 on, one row for all from 8192 on: shift of 1 + mean and of its root, and the factors
  table<double, 20>("poissonVaryingRows", 18, [](int j, double(&row)[20]) {
    constexpr double first[20] = {
        -0.7784668838132114,   0.029461530258082718,   -0.06517070906207373,  0.0036449873888969348,
        1.6205362989562542,    -0.46699528871421164,   0.23304269836518293,   -0.07922767895873659,
        0.5930275870746857,    -0.34760651856416375,   0.28535078668918984,   -0.09676892212962193,
        -0.01824465021393026,  0.017711836753638327,   -0.026868714436064506, 0.008095052737288775,
        0.0006098103914128319, -0.0012341802068427158, 0.0022642616243167724, -0.0006192578274675482};
    constexpr double last[20] = {-0.6666820010897254,
                                 0,
                                 -0.0007703976275531421,
                                 0,
                                 1.0000018477147035,
                                 0,
                                 0,
                                 0,
                                 0.0005292644082678417,
                                 0,
                                 0,
                                 0,
                                 -2.9979684774583143e-07,
                                 0,
                                 0,
                                 0,
                                 2.0756382616430046e-10,
                                 0,
                                 0,
                                 0};
    // In computed rows columns 2 and 3 stay zero, so the root gets no shift there.
    for (int k = 0; k < 20; ++k) row[k] = j == 0 ? first[k] : j == 17 ? last[k] : 0;
    if (j == 0 || j == 17) return;
    // Row 1 starts at 1/8 and row 16 at 4096.
    const Binade binade(std::ldexp(Number(1), j - 4));
    // Without the mean only a small, slowly varying shift remains, for which a straight line will
    // do.
    fill(row, 0, binade.along(1, [&](int i) { return binade.c[i][0] - 1 - binade.mean[i]; }));
    // Here the divisor is the true root, unlike in the first table. The four cubics end exactly at
    // column 19.
    for (int power = 1; power <= 4; ++power)
      fill(row, 4 * power, binade.along(3, [&](int i) { return binade.c[i][power] / binade.root[i]; }));
  });
}
