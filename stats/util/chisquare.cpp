// The chi-square distribution with df degrees of freedom, by the incomplete gamma function with a = df/2:
//
//   distribution  P(a, x/2) = 1 - Q(a, x/2)
//
// P by its series below a, Q by a continued fraction above; both have the factor x^a e^-x / Gamma(a).
#include <cmath>
#include <initializer_list>
#include <limits>

#include "vecmath/call.hpp"
#include "zyn_stats.h"

namespace {

constexpr double accuracy = 0x1.203af9ee75615p-50;  // 1e-15
constexpr double smallestLog = -709.7827129;        // of a factor that counts
constexpr double large = 4503599627185248.0, inverseLarge = 2.2204460491251566e-16;

double evaluate(void (*const (&table)[3])(int, const double*, double*), double x) {
  callKernel(table, slotHA, 1, &x, &x);
  return x;
}
double logarithm(double x) { return evaluate(zyn_arq_kernel_dLn_ttab, x); }
double exponential(double x) { return evaluate(zyn_arq_kernel_dExp_ttab, x); }

// x/a - 1 - ln(x/a), nearly d^2/2 for a small distance d = (x - a)/a
double excess(double a, double x) {
  const double d = (x - a) / a;
  if (std::fabs(d) >= 0.5) return d - logarithm(x / a);
  if (std::fabs(d) > 0.05) return d - evaluate(zyn_arq_kernel_dLog1p_ttab, d);
  double sum = 0;
  for (int k = 14; k >= 2; --k) sum = 1.0 / k - d * sum;
  return d * d * sum;
}

// ln(x^a e^-x / Gamma(a)). Its terms grow with a, and their rounding errors with them: from 30 on they are
// replaced by the distance from the peak and what Stirling's formula leaves of Gamma(a).
double logOfFactor(double a, double x) {
  if (a < 30) return logarithm(x) * a - x - __ebodLGamma(a);
  const double inverse = 1 / a, square = inverse * inverse;
  const double rest = inverse * (1.0 / 12 - square * (1.0 / 360 - square * (1.0 / 1260 - square / 1680)));
  return -a * excess(a, x) - rest + 0.5 * logarithm(a / (2 * M_PI));
}
// x^a e^-x / Gamma(a)
double commonFactor(double a, double x) {
  if (std::isinf(x)) return 0;
  const double log = logOfFactor(a, x);
  return log < smallestLog ? 0 : exponential(log);
}

double bySeries(double a, double x, double factor) {
  double r = a, term = 1, sum = 1;
  do {
    r += 1;
    term = term * x / r;
    sum += term;
  } while (term / sum > accuracy);
  return factor * sum / a;
}

double byFraction(double a, double x, double factor) {
  double y = 1 - a, z = x + y + 1, change;
  double p2 = 1, q2 = x, p1 = x + 1, q1 = z * x, answer = p1 / q1;
  for (int n = 1;; ++n) {
    y += 1;
    z += 2;
    const double w = y * n, p = p1 * z - p2 * w, q = q1 * z - q2 * w;
    change = 1;
    if (q != 0) {
      const double r = p / q;
      change = std::fabs((answer - r) / r);
      answer = r;
    }
    p2 = p1, p1 = p, q2 = q1, q1 = q;
    if (std::fabs(p) > large)
      for (double* value : {&p2, &p1, &q2, &q1}) *value *= inverseLarge;
    if (!(change > accuracy)) return answer * factor;
  }
}

// Series and fraction take about 8 sqrt(a) steps. From here on the distribution is so close to a normal one
// of eta = sqrt(2 excess(x/a - 1)) that a few terms in eta and 1/a make up the difference.
constexpr double many = 1e6;

// Q(a, x), or P(a, x) if `side` is -1.
double nearlyNormal(double a, double x, int side) {
  const double exponent = a * excess(a, x);
  if (!(exponent < -smallestLog)) return (x > a) == (side > 0) ? 0 : 1;
  const double eta = std::copysign(std::sqrt(2 * exponent / a), x - a);
  constexpr double first[] = {-1.0 / 3,   1.0 / 12,        -2.0 / 135, 1.0 / 864,
                              1.0 / 2835, -139.0 / 777600, 1.0 / 25515};
  constexpr double second[] = {-1.0 / 540, -1.0 / 288, 1.0 / 378};
  double sum = 0, correction = 0;
  for (int k = 6; k >= 0; --k) sum = sum * eta + first[k];
  for (int k = 2; k >= 0; --k) correction = correction * eta + second[k];
  const double normal =
      0.5 * evaluate(zyn_arq_kernel_dErfc_ttab, std::copysign(std::sqrt(exponent), side * (x - a)));
  return normal + side * exponential(-exponent) / std::sqrt(2 * M_PI * a) * (sum + correction / a);
}

// Q(a, x)
double upper(double a, double x) {
  if (x <= 0 || a <= 0) return 1;
  if (a >= many) return nearlyNormal(a, x, 1);
  const double factor = commonFactor(a, x);
  if (x < 1 || x < a) return factor == 0 ? 1 : 1 - bySeries(a, x, factor);
  return factor == 0 ? 0 : byFraction(a, x, factor);
}

// Finds x with Q(a, x) = q, for 0 < q < 1.
class Inverse {
 public:
  Inverse(double a, double q) : a_(a), q_(q) {}

  double find() {
    if (newton()) return x_;
    if (above_ == large) expand();
    halve();
    return x_;
  }

 private:
  const double a_, q_;
  double x_;
  // The x looked for lies between these two, and q between the values there, for Q falls.
  double below_ = 0, qBelow_ = 1, above_ = large, qAbove_ = 0;

  // From the cube of a number that is close to normally distributed. Gives up when it leaves the bounds.
  bool newton() {
    const double d = 1.0 / 9 / a_, deviation = evaluate(zyn_arq_kernel_dSqrt_ttab, d);
    const double normal = q_ < 1 ? evaluate(zyn_arq_kernel_dErfInv_ttab, q_) : 0;  // 1 is a singularity
    const double root = 1 - d - normal * deviation;
    x_ = a_ * root * root * root;
    for (int i = 0; i < 10; ++i) {
      if (!(x_ > below_ && x_ <= above_)) return false;
      const double q = upper(a_, x_);
      if (q < qAbove_ || q > qBelow_) return false;
      if (q < q_)
        above_ = x_, qAbove_ = q;
      else
        below_ = x_, qBelow_ = q;
      const double log = logOfFactor(a_, x_) - logarithm(x_);
      if (log < smallestLog) return false;
      const double step = (q - q_) / -exponential(log);
      if (std::fabs(step / x_) < accuracy) return true;
      x_ -= step;
    }
    return false;
  }

  void expand() {
    if (!(x_ > 0)) x_ = 1;
    for (double step = 0.0625; above_ == large; step *= 2) {
      x_ *= 1 + step;
      const double q = upper(a_, x_);
      if (q < q_) above_ = x_, qAbove_ = q;
    }
  }

  // Cuts where q divides the values at the bounds; ever closer to one bound when it is always the other that
  // moves.
  void halve() {
    constexpr double enough = 5 * accuracy;
    double part = 0.5;
    int runs = 0;  // how often the lower bound has moved in turn, or minus that for the upper
    for (int i = 0; i < 400; ++i) {
      x_ = below_ + part * (above_ - below_);
      const double q = upper(a_, x_);
      if (std::fabs((above_ - below_) / (above_ + below_)) < enough) return;
      if (std::fabs((q - q_) / q_) < enough || x_ <= 0) return;
      const bool raise = q >= q_;
      (raise ? below_ : above_) = x_;
      (raise ? qBelow_ : qAbove_) = q;
      const int before = raise ? runs : -runs;
      part = before < 0   ? 0.5
             : before > 1 ? (raise ? (part + 1) / 2 : part / 2)
                          : (q_ - qAbove_) / (qBelow_ - qAbove_);
      runs = (before < 0 ? 0 : runs) + (raise ? 1 : -1);
    }
  }
};

}  // namespace

double __ebodChi2CDF(double df, double x) {
  const double a = 0.5 * df, h = 0.5 * x;
  if (h <= 0 || a <= 0) return 0;
  if (a >= many) return nearlyNormal(a, h, -1);
  if (h > 1 && h > a) return 1 - upper(a, h);
  const double factor = commonFactor(a, h);
  return factor == 0 ? 0 : bySeries(a, h, factor);
}

double __ebodChi2PDF(double df, double x) {
  constexpr double ln2 = 0.6931471805999999;  // to ten digits
  if (!(x > 0) || std::isinf(x) || std::isinf(df)) return 0;
  const double a = 0.5 * df;
  if (a >= 30) return exponential(logOfFactor(a, 0.5 * x) - logarithm(x));
  return exponential((a - 1) * logarithm(x) - 0.5 * x - a * ln2 - __ebodLGamma(a));
}

double __ebodChi2ICDF(double df, double p) {
  if (!(df > 0 && p >= 0 && p <= 1)) return std::numeric_limits<double>::quiet_NaN();
  if (p == 0 || 0.5 * df == 0) return 0;
  if (p == 1 || std::isinf(df)) return std::numeric_limits<double>::infinity();
  return 2 * Inverse(0.5 * df, 1 - p).find();
}
