// The constants follow from the loss that belongs to the weights,
//
//   rho(d) = d^2/2                           for d < M
//            c0 + c2 d^2 + ... + c6 d^6      from M to M + K
//            S = M^2/2 + K (5 K + 16 M)/30   beyond:
//
// its mean over normal data is to be the part b of its supremum S, while M + K stays where the weight ends.
// d^2 is chi-square distributed with p degrees of freedom, so that with G(k) = Gamma((p + k)/2) / Gamma(p/2)
//
//   E[d^k ; u < d <= v] = 2^(k/2) G(k) (F(p+k, v^2) - F(p+k, u^2)).
#include "stats/robust/biweight.hpp"

#include <cmath>
#include <initializer_list>

#include "vecmath/call.hpp"
#include "zyn_stats.h"

namespace stats {
namespace {

class Model {
 public:
  explicit Model(std::int64_t p) : p_(p) {
    for (int k = 0; k <= 6; ++k) gamma_[k] = __ebodLGamma((p_ + k) / 2) - __ebodLGamma(p_ / 2);
    callKernel(zyn_arq_kernel_dExp_ttab, slotHA, 7, gamma_, gamma_);
  }

  double below(double d, int k = 0) const { return __ebodChi2CDF(p_ + k, d * d); }
  double density(double d, int k = 0) const { return __ebodChi2PDF(p_ + k, d * d); }
  double quantile(double part) const { return std::sqrt(__ebodChi2ICDF(p_, part)); }
  double gamma(int k) const { return gamma_[k]; }
  // Of d^k between two distances
  double moment(int k, double from, double to) const {
    return std::exp2(0.5 * k) * gamma_[k] * (below(to, k) - below(from, k));
  }

 private:
  double p_, gamma_[7];
};

double supremum(double m, double k) { return m * m / 2 + k * (5 * k + 16 * m) / 30; }

double meanLoss(const Model& model, double m, double k) {
  const double end = m + k, inside = model.moment(2, 0, m) / 2, m2 = m * m, k2 = k * k, k4 = k2 * k2;
  if (!(k > 0)) return inside + m2 / 2 * (1 - model.below(m));
  const double c[] = {m2 / 2 - m2 * (m2 * m2 - 5 * m2 * k2 + 15 * k4) / (30 * k4),
                      0,
                      0.5 + m2 * m2 / (2 * k4) - m2 / k2,
                      4 * m / (3 * k2) - 4 * m2 * m / (3 * k4),
                      3 * m2 / (2 * k4) - 1 / (2 * k2),
                      -4 * m / (5 * k4),
                      1 / (6 * k4)};
  double between = 0;
  for (const int power : {0, 2, 3, 4, 5, 6}) between += c[power] * model.moment(power, m, end);
  return inside + between + supremum(m, k) * (1 - model.below(end));
}

constexpr int patience = 100;
constexpr double accuracy = 1e-4;

// The distance D at which weights of 1 and 0 have that breakdown point: the root of
// D^2 (1 - F(p, D^2) - b) + p F(p+2, D^2).
double hardRadius(const Model& model, std::int64_t p, double b) {
  const double gamma = 2 * model.gamma(2);
  double d = 2.0 * p;
  for (int tries = 0; tries < patience; ++tries) {
    const double g = d * (1 - model.below(d) - b), value = d * g + gamma * model.below(d, 2);
    const double slope = 2 * g + 2 * d * model.density(d, 2) * gamma - 2 * d * d * d * model.density(d);
    const double next = slope == 0 ? d / 2 : d - value / slope;
    d = next < 0 ? d / 2 : next;
    if (!(std::fabs(value) > accuracy)) break;
  }
  return d;
}

}  // namespace

Biweight fitBiweight(std::int64_t p, double b, double rejection) {
  const Model model(p);
  const double end = model.quantile(1 - rejection), h = 1e-4;
  const Biweight hard{end, 0};
  if (rejection >= 1 - model.below(hardRadius(model, p, b))) return hard;
  // The loss has the largest part of its supremum with M = 0. Of few variables even that is too little.
  if (meanLoss(model, 0, end) < b * supremum(0, end) - accuracy) return hard;
  double m = std::sqrt(static_cast<double>(p)), k = end - m;
  for (int tries = 0; tries < patience; ++tries) {
    const double loss = meanLoss(model, m, k), rest = loss - b * supremum(m, k);
    const double slope =
        (meanLoss(model, m + h, k) - meanLoss(model, m, k + h)) / h - b * (k / 5 + m * 7 / 15);
    const double next = m - rest / slope;
    // With next to no width only rounding errors would be left of the loss, and they could lead anywhere.
    m = end - next < k / 16 || next <= 0 ? (m + end) / 2 : next;
    k = end - m;
    if (std::fabs(rest) <= accuracy) return {m, k};
  }
  return hard;
}

}  // namespace stats
