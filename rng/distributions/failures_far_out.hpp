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

// A value, its probability, and the sum of those before it
struct Place {
  double sum, term, value;
};

// Places without the way there: sums from the series of the incomplete beta function, and gamma functions
// from Stirling's. Values from 64 on are good to 1e-13, for probabilities p below 0.1.
class DirectSums {
 public:
  // `first` is the probability of 0.
  DirectSums(const FailuresShape& of, double first)
      : of_(of), lnQ_(std::log1p(-of.p)), scale_(first / std::tgamma(of.a + 1)) {}

  Place place(double k) const {
    const double a = of_.a, all = a + k;
    const double lnGammas = (all - 0.5) * std::log1p(a / k) + (a - 1) * std::log(k) - a;
    const double scale = scale_ * std::exp(k * lnQ_ + lnGammas + correction(all) - correction(k));
    double series = 1, term = 1;
    for (double i = 0; term > 1e-16 * series; ++i) series += term *= of_.p * (all + i) / (a + 1 + i);
    return {scale * k * series, scale * a, k};
  }

  // The logarithm of the ratio of u's value to that of a place, as if the powers a of the values were
  // exponentially distributed. They nearly are.
  double growth(const Place& from, double u) const {
    const double share = std::min(of_.p * (u - from.sum) / from.term, 0.99);
    return std::log1p(std::max(std::log1p(-share) * of_.a / (lnQ_ * from.value), -0.9)) / of_.a;
  }

 private:
  static double correction(double x) { return (1.0 / 12 - 1 / (360 * x * x)) / x; }

  const FailuresShape of_;
  const double lnQ_, scale_;
};

// Values beyond a table of `count` cumulative probabilities, for a call of n numbers. The way there has up to
// 3500 places. Where not all are remembered, the numbers must ascend.
template <std::int32_t most>
class Beyond {
 public:
  Beyond(const FailuresShape& of, std::int32_t count, const double* sums, std::int32_t n)
      : of_(of), first_(sums[0]), jumps_(n <= 100 && of.p < 0.1) {  // else the way pays, or isn't long
    const double last = sums[count - 1] - sums[count - 2];
    places_[0] = {sums[count - 1], last * of.stepFrom(count - 1), double(count)};
  }

  std::int32_t operator()(double u) {
    Place last = places_[count_ - 1];
    if (jumps_ && u >= last.sum && u < 1) {
      const std::int32_t value = jump(last, u);
      if (value >= 0) return value;
    }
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
  // The value of u, or -1 where it is near, or next to a sum: those on the way have other last digits, in any
  // rounding up to 4e-13 away, and how a value is found must not show.
  std::int32_t jump(Place at, double u) const {
    constexpr double doubt = 1e-12;
    const DirectSums sums(of_, first_);
    double growth = sums.growth(at, u);
    if (!(growth > 0.1)) return -1;
    for (std::int32_t round = 0; round < 10; ++round) {
      at = sums.place(std::min(std::floor(at.value * std::exp(growth)), largestCount));
      const double above = u - at.sum, below = at.value < largestCount ? at.term - above : 1;
      const double inside = std::min(above, below);
      if (inside > doubt) return static_cast<std::int32_t>(at.value);
      if (inside > -doubt) return -1;
      growth = sums.growth(at, u);
    }
    return -1;
  }

  const FailuresShape of_;
  const double first_;
  const bool jumps_;
  Place places_[most];
  std::int32_t count_ = 1;
};

}  // namespace rng
