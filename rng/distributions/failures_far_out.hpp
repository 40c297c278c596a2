// Negative binomial numbers far beyond the mode, by inversion. Where a mean is large and there is no mode to
// speak of, the value that belongs to a uniform number may be millions of terms away: they are summed in
// closed form.
#pragma once
#include <algorithm>
#include <cmath>
#include <cstdint>

namespace rng {

constexpr double largestCount = 2147483520;

// Of the failures before a successes of probability p
struct FailuresShape {
  double a, p, q;
  FailuresShape(double a, double p) : a(a), p(p), q(1 - p) {}
  bool operator==(const FailuresShape&) const = default;
  double mean() const { return a * q / p; }
  // The probability of k + 1 by that of k
  double stepFrom(double k) const { return q * (a + k) / (k + 1); }
};

// Terms from `first` on, summed at once: the differences of consecutive terms follow from each other, and
// those of high order vanish as long as there are few terms for their size.
class Stretch {
 public:
  Stretch(const FailuresShape& of, double first, double term) {
    length = std::max(1.0, std::floor(std::min(first / 128, of.q / of.p / 48)));
    const double rise = of.q * (of.a - 1) - of.p * (first + 1);
    difference_[0] = term;
    difference_[1] = rise * term / (first + 1);
    for (std::int32_t i = 1; i + 1 < order; ++i)
      difference_[i + 1] =
          ((rise - (1 + of.p) * i) * difference_[i] - of.p * i * difference_[i - 1]) * (1 / (first + 1 + i));
  }

  double length;  // in terms
  double sum(double n) const {
    double r = 0;
    for (std::int32_t i = order; i-- > 0;) r = (n - i) * inverse[i + 1] * (difference_[i] + r);
    return r;
  }
  double term(double n) const {
    double r = 0;
    for (std::int32_t i = order; --i > 0;) r = (n - (i - 1)) * inverse[i] * (difference_[i] + r);
    return difference_[0] + r;
  }
  // How many terms have a sum of at most `most`, the last one not counted
  double count(double most) const {
    double n = most / difference_[0];
    for (std::int32_t round = 0; round < 2; ++round)
      n -= (sum(n) - most) / (difference_[0] + n * difference_[1]);
    n = std::floor(std::min(std::max(n, 0.0), length - 1));
    while (n > 0 && sum(n) > most) --n;
    while (n < length - 1 && sum(n + 1) <= most) ++n;
    return n;
  }

 private:
  static constexpr std::int32_t order = 8;
  static constexpr double inverse[] = {0, 1, 1.0 / 2, 1.0 / 3, 1.0 / 4, 1.0 / 5, 1.0 / 6, 1.0 / 7, 1.0 / 8};
  double difference_[order];
};

// The value of u from `from` on, by Newton's method: a few numbers don't pay for the way there. Its sums have
// other last digits than those on the way, and a value must not depend on how it is found: the answer is -1
// where u lies next to a sum.
inline std::int32_t jumpTo(const FailuresShape& of, double from, double u) {
  constexpr double doubt = 1e-11;
  if (of.a > 100) return -1;  // then it isn't far
  const auto correction = [](double x) {
    return (1.0 / 12 - 1 / (360 * x * x)) / x;
  };  // of Stirling's series
  const double a = of.a, lnQ = std::log1p(-of.p), lnScale = a * std::log(of.p) - std::log(std::tgamma(a + 1));
  double x = from - 1;
  for (std::int32_t round = 0; round < 30; ++round) {
    // The sum up to x is (a + x) q / a times the probability of x, times a series.
    const double y = x + 1, all = a + y;
    const double scale = std::exp(lnScale + y * lnQ + (all - 0.5) * std::log1p(a / y) +
                                  a * (std::log(y) - 1) + correction(all) - correction(y));
    double series = 1, term = 1;
    for (double i = 1; term > 1e-17 * series; ++i) series += term *= of.p * (x + a + i) / (a + i);
    const double sum = scale * series, at = scale * a / (of.q * (a + x)), missing = u - sum;
    if (std::abs(missing) <= doubt) return -1;
    if (missing < 0 && missing > doubt - at) return static_cast<std::int32_t>(x);
    if (missing > 0 && (missing < at * of.stepFrom(x) - doubt || x == largestCount))
      return static_cast<std::int32_t>(std::min(x + 1, largestCount));
    // As a function of x^a the sums are nearly straight at first, and then bend down.
    const double next = x * std::exp(std::log1p(std::max(a * missing / (at * x), -0.9)) / a);
    x = missing > 0 ? std::max(std::floor(next), x + 1) : std::min(std::ceil(next), x - 1);
    x = std::clamp(x, from - 1, largestCount);
  }
  return -1;
}

// Values beyond a table of `count` cumulative probabilities. The way there has up to 3500 places. Where not
// all are remembered, the numbers must ascend.
template <std::int32_t most>
class Beyond {
 public:
  Beyond(const FailuresShape& of, std::int32_t count, const double* sums) : of_(of) {
    const double last = sums[count - 1] - sums[count - 2];
    places_[0] = {sums[count - 1], last * of.stepFrom(count - 1), double(count)};
  }

  std::int32_t operator()(double u) {
    Place last = places_[count_ - 1];
    while (u >= last.sum && last.value < largestCount) {
      const Stretch stretch(of_, last.value, last.term);
      const Place next = {last.sum + stretch.sum(stretch.length), stretch.term(stretch.length),
                          last.value + stretch.length};
      if (!(next.sum > last.sum)) return static_cast<std::int32_t>(last.value);
      if (count_ == most) {
        places_[0] = last;
        count_ = 1;
      }
      places_[count_++] = last = next;
    }
    const auto isBelow = [](double u, const Place& place) { return u < place.sum; };
    const Place& at = std::upper_bound(places_ + 1, places_ + count_, u, isBelow)[-1];
    if (at.value >= largestCount) return static_cast<std::int32_t>(largestCount);  // no need to know how far
    const double value = at.value + Stretch(of_, at.value, at.term).count(u - at.sum);
    return static_cast<std::int32_t>(std::min(value, largestCount));
  }

 private:
  struct Place {
    double sum, term, value;  // the sum of all terms before this
  };

  const FailuresShape of_;
  Place places_[most];
  std::int32_t count_ = 1;
};

}  // namespace rng
