// Successes in a number of trials. Probabilities above 1/2 are reflected. Means below 30 invert a table of
// cumulative probabilities; from there on candidates are drawn under a hat of a triangle, a parallelogram and
// two exponential tails, and compared with the probability's ratio to that of the mode. (Kachitvichyanukul
// and Schmeiser's BTPE)
#include <limits>

#include "rng/distributions/inversion.hpp"
#include "rng/distributions/rejection.hpp"

namespace rng {
namespace {

constexpr std::int32_t mostPairs = 512;
constexpr std::int32_t reach = 32;  // as far from the mode ratios are kept

// Of a probability up to 1/2
struct Folded {
  double p, q;
  explicit Folded(double any) : p(any < 0.5 ? any : 1 - any), q(any < 0.5 ? 1 - any : any) {}
};

float lnOf(float x) { return __ebosLn(x); }
double lnOf(double x) { return __ebodLn(x); }

// Stirling's series for ln x! takes x + 1/2 times a logarithm, and this of x
template <class Real>
Real correction(Real x) {
  const Real w = 1 / x, w2 = w * w;
  return w * (Real(1) / 12 -
              (Real(1) / 360 - (Real(1) / 1260 - (Real(1) / 1680 - Real(1) / 1188 * w2) * w2) * w2) * w2);
}

// The hat. With floats it is kept in the stream, in this order.
template <class Real>
struct BinomialHat {
  Real variance, middle, mode;
  Real p1, p2, p3, p4;  // areas: the triangle's, and with one further piece each
  Real bounds[3];       // the same as shares
  Real centre, left, right;
  Real leftRate, rightRate, leftLength, rightLength;
  Real slope, inverseSlope, inverseP1, inverseVariance, odds;
  Real below[reach], above[reach];  // ratios of probabilities to the mode's

  BinomialHat() = default;
  BinomialHat(std::int32_t trials, double any, std::int32_t known = reach) {
    const double p = Folded(any).p;
    const Real q = static_cast<Real>(1 - p), mean = static_cast<Real>(trials * p);
    variance = mean * q;
    middle = static_cast<Real>(mean + p);
    mode = std::trunc(middle);
    odds = static_cast<Real>(p / q);
    p1 = std::trunc(static_cast<Real>(2.195 * std::sqrt(double(variance)) - 4.6 * q)) + Real(0.5);
    centre = mode + Real(0.5);
    left = centre - p1;
    right = centre + p1;
    slope = static_cast<Real>(0.134 + 20.5 / (mode + 15.3));
    const double toLeft = static_cast<Real>((middle - left) / (middle - p * left));
    const double toRight = (right - middle) / (q * right);
    leftRate = static_cast<Real>(toLeft * (1 + 0.5 * toLeft));
    rightRate = static_cast<Real>(toRight * (1 + 0.5 * toRight));
    leftLength = 1 / leftRate;
    rightLength = 1 / rightRate;
    inverseSlope = 1 / slope;
    inverseP1 = 1 / p1;
    inverseVariance = 1 / variance;
    p2 = p1 * ((1 + slope) + slope);
    p3 = slope * leftLength + p2;
    p4 = slope * rightLength + p3;
    bounds[0] = p1 / p4;
    bounds[1] = p2 / p4;
    bounds[2] = p3 / p4;
    double up = 1, down = 1;
    for (std::int32_t j = 0; j < known; ++j) {
      above[j] = static_cast<Real>(up *= stepTo(trials, mode + Real(j + 1)));
      const Real y = mode - Real(j);
      below[j] = static_cast<Real>(down = y > 0 ? down / stepTo(trials, y) : 0);
    }
  }

  // The probability of y by that of y - 1
  Real stepTo(std::int32_t trials, Real y) const { return (Real(trials) + 1) * odds / y - odds; }
  // What `above` and `below` would have for y
  Real ratio(std::int32_t trials, Real y) const {
    double r = 1;
    for (Real i = mode; i < y;) r *= stepTo(trials, i += 1);
    for (Real i = mode; i > y; i -= 1) r /= stepTo(trials, i);
    return static_cast<Real>(r);
  }
};

template <class Real>
class Rejection {
 public:
  Rejection(const BinomialHat<Real>& hat, std::int32_t trials, std::int32_t known)
      : hat_(hat),
        trials_(trials),
        known_(known),
        failuresAtMode_(Real(trials) + 1 - hat.mode),
        corrections_(correction(hat.mode + 1) + correction(failuresAtMode_)),
        near_(hat.mode, hat.below, hat.above, known) {}

  // Not inlined, or a single number of many trials would take a tenth longer.
  [[gnu::noinline]] std::int32_t operator()(auto m, const Real* pairs, std::int32_t* r) const {
    Hat<Real, 4, m.most> sorted;
    sorted.sort(m, pairs, hat_.bounds);
    auto& [triangle, parallelogram, leftTail, rightTail] = sorted.piece;
    inTriangle(triangle);
    inParallelogram(parallelogram);
    inTail(leftTail, hat_.left, hat_.leftLength, hat_.leftRate, hat_.p2);
    inTail(rightTail, hat_.right, -hat_.rightLength, hat_.rightRate, hat_.p3);
    test(parallelogram);
    test(leftTail);
    test(rightTail);
    return sorted.deliver(m, r);
  }

 private:
  WIDEST void inTriangle(auto& piece) const {
    for (std::int32_t k = 0; k < piece.n; ++k)
      piece.x[k] = std::trunc((hat_.centre - piece.v[k] * hat_.p1) + piece.u[k] * hat_.p4);
  }
  WIDEST void inParallelogram(auto& piece) const {
    for (std::int32_t k = 0; k < piece.n; ++k) {
      const Real x = (piece.u[k] * hat_.p4 - hat_.p1) * hat_.inverseSlope + hat_.left;
      const Real v = (hat_.slope * piece.v[k] + 1) - std::abs(hat_.centre - x) * hat_.inverseP1;
      piece.v[k] = v;
      piece.x[k] = v > 1 ? -1 : std::trunc(x);
    }
  }
  void inTail(auto& piece, Real start, Real length, Real rate, Real area) const {
    if (piece.n == 0) return;
    apply(Kernels<Real>::ln, piece.n, piece.v, piece.x);
    fall(piece, start, length, rate, area);
  }
  WIDEST void fall(auto& piece, Real start, Real length, Real rate, Real area) const {
    for (std::int32_t k = 0; k < piece.n; ++k) {
      const Real x = std::trunc(piece.x[k] * length + start);
      piece.x[k] = x >= 0 && x <= Real(trials_) ? x : -1;
      piece.v[k] *= (piece.u[k] * hat_.p4 - area) * rate;
    }
  }

  template <class Piece>
  void test(Piece& piece) const {
    std::int32_t far[Piece::most];
    std::int32_t count = near_.test(piece, 0, far);
    if (known_ == 0) count = testNear(piece, far, count);
    if (count == 0) return;
    Real lnV[Piece::most];
    for (std::int32_t j = 0; j < count; ++j)  // heights of 0 and less lie below every ratio
      lnV[j] = std::max(piece.v[far[j]], std::numeric_limits<Real>::min());
    apply(Kernels<Real>::ln, count, lnV, lnV);
    for (std::int32_t j = 0; j < count; ++j)
      if (const std::int32_t k = far[j]; !acceptsFar(piece.x[k], piece.v[k], lnV[j])) piece.x[k] = -1;
  }

  // Settles the candidates near the mode where no ratios are known, and leaves the others in the list.
  std::int32_t testNear(auto& piece, std::int32_t* listed, std::int32_t count) const {
    std::int32_t left = 0;
    for (std::int32_t j = 0; j < count; ++j) {
      const std::int32_t k = listed[j];
      if (std::abs(piece.x[k] - hat_.mode) > reach)
        listed[left++] = k;
      else if (piece.v[k] > hat_.ratio(trials_, piece.x[k]))
        piece.x[k] = -1;
    }
    return left;
  }

  bool acceptsFar(Real y, Real v, Real lnV) const {
    const Real distance = std::abs(y - hat_.mode);
    if (distance >= Real(0.5) * hat_.variance - 1) return v <= ratioByWalking(y, v);
    const Real w = hat_.inverseVariance;
    const Real rho = distance * w * (((distance / 3 + Real(0.625)) * distance + Real(1) / 6) * w + Real(0.5));
    const Real normal = -(distance * w) * (distance * Real(0.5));
    if (lnV < normal - rho) return true;
    if (lnV > normal + rho) return false;
    const Real successes = y + 1, failures = Real(trials_) + 1 - y;
    const Real bound = corrections_ + correction(successes) + correction(failures) +
                       (Real(trials_) + Real(0.5) - hat_.mode) * lnOf(failuresAtMode_ / failures) +
                       hat_.centre * lnOf((hat_.mode + 1) / successes) +
                       (y - hat_.mode) * lnOf(failures / successes * hat_.odds);
    return lnV <= bound;
  }
  Real ratioByWalking(Real y, Real v) const {
    const bool isAbove = y > hat_.mode;
    Real i = hat_.mode + Real(isAbove ? reach : -reach);
    Real ratio = known_ == 0 ? hat_.ratio(trials_, i) : (isAbove ? hat_.above : hat_.below)[reach - 1];
    while (i < y && v <= ratio) ratio *= hat_.stepTo(trials_, i += 1);
    for (; i > y && v <= ratio; i -= 1) ratio /= hat_.stepTo(trials_, i);
    return ratio;
  }

  const BinomialHat<Real>& hat_;
  const std::int32_t trials_, known_;
  const Real failuresAtMode_, corrections_;
  const NearMode<Real, reach> near_;
};

template <class Real>
std::int32_t reject(StreamHeader* stream, std::int32_t n, std::int32_t* r, const BinomialHat<Real>& hat,
                    std::int32_t trials, std::int32_t known = reach) {
  if (n < 1) return 0;
  return untilAccepted<Real, mostPairs>(stream, n, r, Rejection<Real>(hat, trials, known));
}

struct Table {
  static constexpr std::int32_t most = 62;
  double a, odds;  // the probability of y by that of y - 1 is a / y - odds
  double sums[most] = {};

  static std::int32_t count(std::int32_t trials, double q) {
    return std::min(most, static_cast<std::int32_t>(trials * (1 - q)) + 32);
  }
  Table() = default;
  Table(std::int32_t trials, const Folded& of) : a((trials + 1.0) * (of.p / of.q)), odds(of.p / of.q) {
    const std::int32_t k = count(trials, of.q);
    double p[most + 1];
    p[0] = std::exp(trials * std::log1p(-of.p));
    for (std::int32_t j = 1; j < k; ++j) p[j] = j > trials ? 0 : p[j - 1] * (a / j - odds);
    p[k] = 0;
    for (std::int32_t j = k; j-- > 0;) p[j] += p[j + 1];  // from the small ones on
    for (std::int32_t j = 0; j < k; ++j) sums[j] = p[0] - p[j + 1];
  }
  // The value of a number beyond all `count` sums
  std::int32_t past(double u, std::int32_t trials, std::int32_t count) const {
    double sum = sums[count - 1], p = sum - sums[count - 2];
    std::int32_t y = count - 1;
    while (y < trials && sum <= u && p > 0) sum += p *= a / ++y - odds;
    return std::min(y, trials);
  }
};

// The set-up that was made last
struct Kept {
  static constexpr StreamChunkKey key = chunkBinomial;
  double trials = 0, p = 0;
  union {
    Table table;
    struct : BinomialHat<float> {
      double exactP;  // p is a float then
    } hat;
    char room[528];
  };
  Kept() : room() {}

  bool isSound() const {
    if (trials == 0) return true;
    const std::int32_t whole = trials > 0 && trials < INT32_MAX ? static_cast<std::int32_t>(trials) : 0;
    if (whole != trials || !(p >= 0 && p <= 1)) return false;
    const double mean = whole * Folded(p).p;
    if (const Table expected(whole, Folded(p)); mean < 30 && isBetween<double>(table, expected, expected))
      return true;
    const float rounded = static_cast<float>(p);
    if (!(mean > 29.9 && whole < 65536)) return false;
    // The hat was made of a double that this float rounds, so it lies between the float's hat and that of one
    // of its neighbours. Not between those of both: probabilities are folded at 1/2.
    const BinomialHat<float> expected(whole, rounded);
    const BinomialHat<float>& loaded = hat;
    return isBetween<float>(loaded, BinomialHat<float>(whole, std::nextafter(rounded, 0.0f)), expected) ||
           isBetween<float>(loaded, expected, BinomialHat<float>(whole, std::nextafter(rounded, 1.0f)));
  }
};
static_assert(sizeof(Kept) == 544);

// One number without a table. The sums on the way are as good as the table's but for the last digits: a
// number that is next to one of them gets the table after all, since its value must not depend on how it is
// made.
std::int32_t invertOnce(StreamHeader* stream, std::int32_t* r, std::int32_t trials, const Folded& of) {
  constexpr double doubt = 1e-12;
  double u;
  const std::int32_t status = draw(stream, 1, &u);
  if (status < 0) return status;
  const double odds = of.p / of.q, a = (trials + 1.0) * odds;
  double p = std::exp(trials * std::log1p(-of.p)), sum = p;
  std::int32_t y = 0;
  while (u > sum + doubt && y < trials) sum += p *= a / ++y - odds;
  if (u >= sum - doubt) {
    const Table table(trials, of);
    const std::int32_t count = Table::count(trials, of.q);
    y = searchOnce(table.sums, count, static_cast<std::int32_t>(trials * of.p), u);
    if (y >= count) y = table.past(u, trials, count);
  }
  r[0] = y;
  return status;
}

std::int32_t invert(StreamHeader* stream, std::int32_t n, std::int32_t* r, std::int32_t trials, double p,
                    Kept& kept) {
  const Folded of(p);
  const double odds = of.p / of.q;
  const std::int32_t count = Table::count(trials, of.q), mode = static_cast<std::int32_t>(trials * of.p);
  // The record may hold a hat in place of the table, for a probability that became this one when it was
  // rounded to float.
  if (kept.trials != trials || kept.p != p || kept.table.odds != odds ||
      kept.table.a != (trials + 1.0) * odds) {
    if (!pays<Kept>(n, trials, p)) return invertOnce(stream, r, trials, of);
    kept.table = Table(trials, of);
    kept.trials = trials;
    kept.p = p;
  }
  const auto past = [&](double u) { return kept.table.past(u, trials, count); };
  return make(n, [&](std::int32_t n) {
    return invertSums<64, 1024>(stream, n, r, kept.table.sums, count, mode, past);
  });
}

std::int32_t reject(StreamHeader* stream, std::int32_t n, std::int32_t* r, std::int32_t trials, double p,
                    Kept& kept) {
  // Floats no longer tell the values apart well enough. All the ratios take longer than a few numbers.
  const std::int32_t known = n < 4 ? 0 : reach;
  if (trials >= 65536) return reject(stream, n, r, BinomialHat<double>(trials, p, known), trials, known);
  // The record may hold a table, or the hat of another probability that becomes the same float. That would
  // serve, but for calls that make a hat of their own: numbers must not depend on which of them do.
  const float roundedP = static_cast<float>(p);
  if (kept.trials != trials || kept.p != roundedP || kept.hat.exactP != p) {
    if (!pays<Kept>(n, trials, p))
      return makeOne(
          [&](std::int32_t n) { return reject(stream, n, r, BinomialHat<float>(trials, p, 0), trials, 0); });
    kept.hat = {BinomialHat<float>(trials, p), p};
    kept.trials = trials;
    kept.p = roundedP;
  }
  return make(n, [&](std::int32_t n) { return reject(stream, n, r, kept.hat, trials); });
}

}  // namespace
}  // namespace rng

using namespace rng;

std::int32_t _eboiRngBinomial(std::int32_t, StreamHeader* stream, std::int32_t n, std::int32_t* r,
                              std::int32_t trials, double p) {
  if (trials == 0) {
    std::fill_n(r, std::max(n, 0), 0);
    return 0;
  }
  if (trials < 0 || !(p >= 0 && p <= 1)) return RngStatusBadArgument;
  Kept* const kept = keptRecord<Kept>(stream);
  if (!kept) return RngStatusNoMemory;
  const double mean = trials * Folded(p).p;
  const std::int32_t status =
      mean >= 30 ? reject(stream, n, r, trials, p, *kept) : invert(stream, n, r, trials, p, *kept);
  if (status >= 0 && !(p < 0.5))
    for (std::int32_t k = 0; k < n; ++k) r[k] = trials - r[k];
  return status;
}
