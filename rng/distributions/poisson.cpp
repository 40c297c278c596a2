// Poisson numbers of one mean. Method 0 inverts a table of cumulative probabilities for means below 27; from
// there on candidates are drawn under a hat of a triangle, a parallelogram and two exponential tails, and
// compared with the probability's ratio to that of the mode. (PTPE) Method 1 maps normal numbers.
#include "tables/poisson.hpp"

#include <limits>

#include "rng/distributions/inversion.hpp"
#include "rng/distributions/rejection.hpp"

namespace rng {
namespace {

constexpr std::int32_t mostPairs = 1012;
constexpr std::int32_t reach = 32;  // as far from the mode ratios are kept
constexpr double largest = 2147483647;

// The hat. With floats it is kept in the stream, in this order.
template <class Real>
struct PoissonHat {
  // A mean of 0 marks a hat not set up yet, whose other fields are unset and mustn't be read.
  Real mean = 0, mode;
  Real inverse, inverseCube, logarithm;  // of the mode; of its ratio to the mean
  Real p1, p2, p3, p4;                   // areas: the triangle's, and with one further piece each
  Real slope, inverseSlope, inverseP1;
  Real centre, left, right;
  Real leftRate, rightRate, leftLength, rightLength;
  Real atMode;
  Real below[reach], above[reach];  // ratios of probabilities to the mode's

  PoissonHat() = default;
  explicit PoissonHat(double lambda) : mean(static_cast<Real>(lambda)) {
    mode = static_cast<Real>(std::trunc(lambda));
    inverse = 1 / mode;
    inverseCube = inverse * inverse * inverse;
    logarithm = static_cast<Real>(__ebodLn(mode / lambda));
    slope = static_cast<Real>(8.56f / (lambda + 6.83f) + 0.133f);
    // The halves added here and in centre make left and right whole numbers: a mean of 30 gives p1
    // = 9.5, centre = 30.5, left = 21 and right = 40.
    p1 = std::trunc(static_cast<Real>(2.195f * std::sqrt(double(mode)) - 2.2f)) + Real(0.5);
    centre = mode + Real(0.5);
    left = centre - p1;
    right = centre + p1;
    const Real toLeft = static_cast<Real>((lambda - left) / lambda);
    const double toRight = static_cast<Real>((right - lambda) / right);
    leftRate = toLeft * (1 + Real(0.5) * toLeft);
    rightRate = static_cast<Real>(toRight * (0.5 * toRight + 1));
    leftLength = 1 / leftRate;
    rightLength = 1 / rightRate;
    inverseSlope = 1 / slope;
    inverseP1 = 1 / p1;
    p2 = p1 * (1 + 2 * slope);
    p3 = static_cast<Real>(p2 + (8.25 / (lambda + 10.86f) + 0.109f) / leftRate);
    p4 = p3 + slope / rightRate;
    atMode = Real(1 / 12.0) * inverse - mode + centre * logarithm - Real(1 / 360.0) * inverseCube;
    double up = 1, down = 1;
    for (std::int32_t k = 0; k < reach; ++k) {
      // Entry k is for the value k + 1 away from the mode. For a mean of 30.5, below starts with
      // 30 / 30.5 and above with 30.5 / 31. With a mode under 32 the factor mode - k reaches 0,
      // and so the entries for values below 0 are 0.
      below[k] = static_cast<Real>(down *= (mode - k) / lambda);
      above[k] = static_cast<Real>(up *= lambda / (mode + 1.0 + k));
    }
  }
};

template <class Real>
class Rejection {
 public:
  explicit Rejection(const PoissonHat<Real>& hat) : hat_(hat), near_(hat.mode, hat.below, hat.above) {}

  // The triangle lies wholly under the distribution, so its candidates are taken untested. In the
  // other three pieces v becomes a height to be compared, and -1 in x marks a rejection. The minus
  // before rightLength turns that tail outwards, as logarithms of uniforms are negative.
  std::int32_t operator()(auto m, const Real* pairs, std::int32_t* r) const {
    Hat<Real, 4, m.most> sorted;
    sorted.sort(m, pairs, {hat_.p1, hat_.p2, hat_.p3}, hat_.p4);
    auto& [triangle, parallelogram, leftTail, rightTail] = sorted.piece;
    inTriangle(triangle);
    inParallelogram(parallelogram);
    inTail(leftTail, hat_.left, hat_.leftLength, hat_.leftRate, hat_.p2);
    inTail(rightTail, hat_.right, -hat_.rightLength, hat_.rightRate, hat_.p3);
    test(parallelogram);
    test(leftTail);
    test(rightTail);
    return sorted.deliver(m, r, 1);
  }

 private:
  static Real whole(Real x) { return std::trunc(std::min(x, static_cast<Real>(largest))); }

  WIDEST void inTriangle(auto& piece) const {
    // u up to p1 and v up to 1 are independent uniforms, so their combination has a triangular
    // density around centre. For a mean of 30 it runs from 21 to 40.
    for (std::int32_t k = 0; k < piece.n; ++k)
      piece.x[k] = whole(hat_.centre - hat_.p1 * piece.v[k] + piece.u[k]);
  }
  WIDEST void inParallelogram(auto& piece) const {
    for (std::int32_t k = 0; k < piece.n; ++k) {
      // u - p1 lies between 0 and 2 * p1 * slope, so x is uniform from left to right. v starts at
      // the triangle's edge above x and adds up to slope. Above 1, the ratio at the mode, it can't
      // be accepted.
      const Real x = hat_.left + (piece.u[k] - hat_.p1) * hat_.inverseSlope;
      const Real v = 1 + hat_.slope * piece.v[k] - hat_.inverseP1 * std::abs(hat_.centre - x);
      piece.v[k] = v;
      piece.x[k] = v > 1 ? -1 : whole(x);
    }
  }
  void inTail(auto& piece, Real start, Real length, Real rate, Real area) const {
    if (piece.n == 0) return;
    apply(Kernels<Real>::ln, piece.n, piece.v, piece.x);
    fall(piece, start, length, rate, area);
  }
  // The logarithm of a uniform 0 is no candidate: it would lie a hundred lengths out and be accepted.
  WIDEST void fall(auto& piece, Real start, Real length, Real rate, Real area) const {
    for (std::int32_t k = 0; k < piece.n; ++k) {
      piece.x[k] = piece.v[k] > 0 ? whole(start + piece.x[k] * length) : -1;
      piece.v[k] *= rate * (piece.u[k] - area);
    }
  }

  template <class Piece>
  void test(Piece& piece) const {
    std::int32_t far[Piece::most];
    const std::int32_t count = near_.test(piece, 1, far);
    if (count == 0) return;
    if (hat_.mean > 100) return testFar(piece, far, count);
    for (std::int32_t j = 0; j < count; ++j)
      if (const std::int32_t k = far[j]; piece.v[k] > ratioByWalking(piece.x[k], piece.v[k])) piece.x[k] = -1;
  }
  template <class Piece>
  void testFar(Piece& piece, const std::int32_t* far, std::int32_t count) const {
    Real x[Piece::most], lnV[Piece::most], lnRatio[Piece::most];
    for (std::int32_t j = 0; j < count; ++j) {
      x[j] = piece.x[far[j]];
      // v can be 0, and the least positive normal number keeps its logarithm finite.
      lnV[j] = std::max(piece.v[far[j]], std::numeric_limits<Real>::min());
      lnRatio[j] = hat_.mean * (1 / x[j]);
    }
    apply(Kernels<Real>::ln, count, lnV, lnV);
    apply(Kernels<Real>::ln, count, lnRatio, lnRatio);
    compare(count, lnV, lnRatio, x);
    for (std::int32_t j = 0; j < count; ++j) piece.x[far[j]] = x[j];
  }
  WIDEST void compare(std::int32_t n, const Real* lnV, const Real* lnRatio, Real* x) const {
    for (std::int32_t j = 0; j < n; ++j) {
      const Real y = x[j], w = 1 / y;
      const Real bound =
          hat_.atMode + y + (y + Real(0.5)) * lnRatio[j] - Real(1 / 12.0) * w - Real(1 / 360.0) * (w * w * w);
      x[j] = lnV[j] > bound ? -1 : y;
    }
  }
  // Goes on from the last kept ratio, so y must be at least 32 away from the mode: for a mode of
  // 30 and y = 64 it starts at 62 and multiplies by mean / 63 and mean / 64. The ratios shrink on
  // the way, so once v exceeds one the candidate is lost and the walk may stop early.
  Real ratioByWalking(Real y, Real v) const {
    if (y > hat_.mode) {
      Real ratio = hat_.above[reach - 1];
      for (Real j = hat_.mode + reach; j < y && v <= ratio;) ratio *= hat_.mean / (j += 1);
      return ratio;
    }
    Real ratio = hat_.below[reach - 1];
    for (Real j = hat_.mode - reach; j > y && v <= ratio; j -= 1) ratio *= j / hat_.mean;
    return ratio;
  }

  const PoissonHat<Real>& hat_;
  const NearMode<Real, reach> near_;
};

// The cumulative probabilities of 0 to 15 beyond the mode
struct Table {
  // Below a mean of 27 the mode is at most 26, so count() is at most 42 and fits. A mean of 0 also
  // stands for a table not filled yet.
  double mean = 0, sums[44] = {};

  Table() = default;
  explicit Table(double lambda) : mean(lambda) {
    double p = accurate(Kernels<double>::exp, -lambda);
    sums[0] = p;
    for (std::int32_t k = 1; k < count(); ++k) sums[k] = sums[k - 1] + (p *= lambda / k);
  }
  std::int32_t mode() const { return mean > 0 ? static_cast<std::int32_t>(mean) : 0; }
  std::int32_t count() const { return mode() + 16; }

  // The value that u would find in the table of `lambda`, without one; -1 beyond its end
  static std::int32_t walk(double lambda, double u) {
    const std::int32_t mode = static_cast<std::int32_t>(lambda);
    double p = accurate(Kernels<double>::exp, -lambda), sum = p;
    // Adds in the same order as the constructor, so that both round alike. Below the mode a sum
    // equal to u ends the search, from the mode on the sum must exceed u.
    for (std::int32_t k = 0; k < mode + 16; sum += p *= lambda / ++k)
      if (k < mode ? sum >= u : sum > u) return k;
    return -1;
  }
};

// Of the means that the last calls had, one below 27 and one from there on
struct Kept {
  static constexpr StreamChunkKey key = chunkPoisson;
  PoissonHat<float> hat;
  Table table;

  bool isSound() const { return hatIsSound() && tableIsSound(); }

 private:
  bool hatIsSound() const {
    if (hat.mean == 0) return true;
    // hat.mean is a float, but the hat was computed from a double that may lie to either side of
    // it. So the fields are held against the hats of the two neighbouring floats. 65536 itself
    // passes, as 65535.9999 rounds to it.
    return hat.mean >= 27 && hat.mean <= 65536 &&
           isBetween<float>(hat, PoissonHat<float>(std::nextafter(hat.mean, 0.0f)),
                            PoissonHat<float>(std::nextafter(hat.mean, 1e9f)));
  }
  bool tableIsSound() const {
    if (table.mean == 0) return true;
    // From a mean of 29 on the constructor would write past sums. Means of 27 and more are
    // therefore replaced by 0, and the check then fails on the mean itself.
    const Table expected(table.mean < 27 ? table.mean : 0);
    return isBetween<double>(table, expected, expected);
  }
};
static_assert(sizeof(Kept) == 696);

std::int32_t byTable(StreamHeader* stream, std::int32_t n, std::int32_t* r, double lambda, Table& table) {
  const auto past = [&](double u) {
    std::int32_t k = table.count() - 1;
    double sum = table.sums[k], p = sum - table.sums[k - 1];
    // p is the last term, got back as a difference of sums. The loop also ends when sum stops
    // growing, since for a u very close to 1 rounding may keep sum from ever exceeding it.
    for (double before = -1; u >= sum && sum > before;) {
      before = sum;
      sum += p *= lambda / ++k;
    }
    return k;
  };
  // An empty record has mean 0 as well, so a lambda of 0 can't be told from it and is tabulated
  // each time.
  if (table.mean != lambda || lambda == 0) {
    // This path draws and writes a single number, so it is right only if pays turns down no n but
    // 1. When walk finds nothing, the table has to be made before past reads its end. The same u
    // serves again, so one number is drawn either way.
    if (lambda > 0 && !pays<Table>(n, lambda)) {
      double u;
      const std::int32_t status = draw(stream, 1, &u);
      if (status < 0 || (r[0] = Table::walk(lambda, u)) >= 0) return status;
      table = Table(lambda);
      r[0] = past(u);
      return status;
    }
    table = Table(lambda);
  }
  return invertSums<64, 2024>(stream, n, r, table.sums, table.count(), table.mode(), past);
}

template <class Real>
std::int32_t reject(StreamHeader* stream, std::int32_t n, std::int32_t* r, const PoissonHat<Real>& hat) {
  return n < 1 ? 0 : untilAccepted<Real, mostPairs>(stream, n, r, Rejection<Real>(hat));
}

std::int32_t exactly(StreamHeader* stream, std::int32_t n, std::int32_t* r, double lambda) {
  return quietly(answerSingularity<float>, n, [=](std::int32_t n) -> std::int32_t {
    Kept* const kept = keptRecord<Kept>(stream);
    if (!kept) return RngStatusNoMemory;
    if (!(lambda >= 27)) return byTable(stream, n, r, lambda, kept->table);
    // Floats no longer tell the values apart well enough.
    if (lambda >= 65536)
      return withRemembered<PoissonHat<double>>(
          lambda, [=](const PoissonHat<double>& hat) { return reject(stream, n, r, hat); });
    // Compares a float with a double: a lambda that no float holds exactly, such as 30.1, differs
    // and is set up anew with each call.
    if (kept->hat.mean != lambda) kept->hat = PoissonHat<float>(lambda);
    return reject(stream, n, r, kept->hat);
  });
}

// ---- From normal numbers ----

// r = what `map` makes of n normal or uniform numbers, cut to a whole number that is not negative
template <class Draw, class Map>
std::int32_t mapped(std::int32_t n, std::int32_t* r, Draw drawn, Map map) {
  constexpr std::int32_t block = 1024;
  return inParts(n, block, [&](std::int64_t start, std::int32_t m) {
    float x[block];
    const std::int32_t status = drawn(m, x);
    if (status < 0) return status;
    for (std::int32_t k = 0; k < m; ++k) {
      const auto y = map(x[k]);
      // The limits are applied before the cast, which is undefined outside the range: 3.9 becomes
      // 3, -0.3 becomes 0, and NaN becomes INT32_MAX as it fails the comparison.
      r[start + k] = y < largest ? static_cast<std::int32_t>(y > 0 ? y : 0) : INT32_MAX;
    }
    return status;
  });
}

double polynomial(double t, const double* c, std::int32_t count) {
  double y = c[count - 1];
  for (std::int32_t k = count - 1; k-- > 0;) y = c[k] + t * y;
  return y;
}

std::int32_t ofSmallMean(StreamHeader* stream, std::int32_t n, std::int32_t* r, double lambda) {
  // Of e^lambda up to 1
  static constexpr double exponential[] = {0.9999999978976929,    1.000000235204182,    0.49999555884885266,
                                           0.16669916415448055,   0.0415487961378904,   0.008565930750590653,
                                           0.0011369805324212754, 0.0003351641595394528};
  float sums[11];
  double term = 1, sum = 1;
  sums[0] = 1;
  // u is drawn up to e^lambda, which saves dividing each term by it. For lambda = 0.5 the sums are
  // 1, 1.5, 1.625 and so on, and u = 1.55 exceeds two of them, which makes the number 2.
  for (std::int32_t k = 1; k < 11; ++k) sums[k] = static_cast<float>(sum += term *= lambda / k);
  const float end = static_cast<float>(polynomial(lambda, exponential, 8));
  return mapped(
      n, r, [=](std::int32_t m, float* u) { return draw(stream, m, u, 0, end); },
      [&](float u) {
        std::int32_t k = 0;
        for (const float s : sums) k += u > s;
        return k;
      });
}

std::int32_t ofMiddleMean(StreamHeader* stream, std::int32_t n, std::int32_t* r, double lambda) {
  const float mean = static_cast<float>(lambda);
  const std::int32_t binade = std::min(std::ilogb(mean), 6);
  // Splits mean into a power of two and a fraction: 40 is 1.25 * 2^5, so row 5 is evaluated at t =
  // 0.25. A row holds 3 coefficients for the shift and then 4 for each entry of c.
  const double t = std::ldexp(double(mean), -binade) - 1;
  const double* const row = poissonRows[binade];
  const float shift = static_cast<float>(1 + polynomial(t, row, 3));
  float c[5];
  for (std::int32_t k = 0; k < 5; ++k) c[k] = static_cast<float>(polynomial(t, row + 3 + 4 * k, 4));
  return mapped(
      n, r, [=](std::int32_t m, float* x) { return _ebosRngGaussian(2, stream, m, x, 0, 1); },
      [=](float x) { return shift + c[0] * x * (c[1] + x * (c[2] + x * (c[3] + c[4] * x))); });
}

std::int32_t ofLargeMean(StreamHeader* stream, std::int32_t n, std::int32_t* r, double lambda) {
  // Fitted to the quantiles in powers of 1 / lambda: the distribution function errs by some 1e-4.
  const double m = 1 / lambda;
  const double meanShift[] = {-0.6666957198, -0.01941020862, -0.001288719308, 0.001645153709};
  const double varianceShift[] = {-0.05580667628, -0.000975814817, -0.005534854444, 0.00519830812};
  const double first[] = {
      0, 0.00774710541609, -0.443911391797447, 2.29098262740971, -3.85841212878712, 2.02847035732762};
  const double second[] = {
      0, 0.168577008904505, 0.0472242348292688, -0.228162379800275, 0.358642226989579, -0.185436433294704};
  const double third[] = {0,
                          -0.0001145865551857,
                          -0.0126559989233446,
                          0.0232257954288354,
                          -0.0291113093667918,
                          0.014389264627966};
  // The shift of about -2/3, the 1 added in the maps below and the 1/6 or so that g2 * d * d gives
  // on average leave lambda + 1/2. Cutting to a whole number takes that half off on average.
  const double mean = lambda + polynomial(m, meanShift, 4);
  const double deviation = std::sqrt(lambda + polynomial(m, varianceShift, 4));
  const double g1 = polynomial(m, first, 6), g2 = polynomial(m, second, 6), g3 = polynomial(m, third, 6);
  const auto map = [=](auto d, auto g1, auto g2, auto g3) { return d * (g1 + d * (g2 + d * g3)); };
  if (lambda >= 0x1p22)  // where floats no longer hold every whole number
    return mapped(
        n, r, [=](std::int32_t m, float* x) { return _ebosRngGaussian(2, stream, m, x, 0, 1); },
        [=](float x) {
          const double d = deviation * x;
          return mean + d + 1 + map(d, g1, g2, g3);
        });
  // The normal numbers are drawn with these two values already applied, so the map must subtract
  // the same floatMean to get the deviation back.
  const float floatMean = static_cast<float>(mean), floatDeviation = static_cast<float>(deviation);
  return mapped(
      n, r,
      [=](std::int32_t m, float* x) { return _ebosRngGaussian(2, stream, m, x, floatMean, floatDeviation); },
      [=](float x) { return x + 1 + map(x - floatMean, float(g1), float(g2), float(g3)); });
}

std::int32_t byNormal(StreamHeader* stream, std::int32_t n, std::int32_t* r, double lambda) {
  return quietly(n, [=](std::int32_t n) {
    return !(lambda >= 1) ? ofSmallMean(stream, n, r, lambda)
           : lambda < 100 ? ofMiddleMean(stream, n, r, lambda)
                          : ofLargeMean(stream, n, r, lambda);
  });
}

}  // namespace
}  // namespace rng

std::int32_t _eboiRngPoisson(std::int32_t method, StreamHeader* stream, std::int32_t n, std::int32_t* r,
                             double lambda) {
  // The accuracy bit is cleared, so it has no influence on the choice of method.
  switch (method & ~RNG_ACCURATE_BIT) {
    case 0:
      return rng::exactly(stream, n, r, lambda);
    case 1:
      return rng::byNormal(stream, n, r, lambda);
    default:
      return RngStatusBadArgument;
  }
}
