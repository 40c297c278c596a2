// Failures before a number a of successes, which needn't be whole. Small modes invert a table of cumulative
// probabilities. For others, candidates are drawn under a hat that is flat over the concave middle of the
// distribution, falls along a line on both sides of it and then exponentially, and are compared with the
// probability's ratio to that of the mode.
#include "rng/distributions/failures_far_out.hpp"
#include "rng/distributions/inversion.hpp"
#include "rng/distributions/rejection.hpp"

namespace rng {
namespace {

constexpr std::int32_t mostPairs = 1024;
constexpr std::int32_t reach = 64;  // as far from the mode ratios are kept
constexpr double largeMean = 10737418.24;

using Shape = FailuresShape;
// The mode, (a - 1)q / p, decides: with a = 11 and p = 0.1 it is 90 and a table serves, from 100
// on a hat does. An a of at most 1 has its mode at 0, so it gets a table however large the mean
// is.
bool isTable(const Shape& of) {
  return of.a <= 1 || !((of.a - 1) * of.q / of.p >= 100 || of.mean() >= largeMean);
}

// ---- Inversion ----

struct Table {
  // Room for the largest table that isTable lets through: a mode of at most 99 plus the 64 entries
  // that count adds.
  static constexpr std::int32_t most = 163;
  double sums[most];

  static std::int32_t mode(const Shape& of) {
    return static_cast<std::int32_t>(std::max(0.0, (of.a - 1) * of.q / of.p));
  }
  static std::int32_t count(const Shape& of) { return mode(of) + 64; }

  // Starts from the probability of 0 and gets each further one from its neighbour. With a = 2 and
  // p = 0.5 the terms are 0.25, 0.25 and 0.1875, the sums 0.25, 0.5 and 0.6875. Entries from
  // count(of) on stay unset.
  void fill(const Shape& of) {
    double term, sum = 0;
    callKernel(Kernels<double>::powx, slotHA, 1, &of.p, of.a, &term);
    for (std::int32_t k = 0; k < count(of); ++k) {
      sums[k] = sum += term;
      term *= of.stepFrom(k);
    }
  }
  // Compares no more than count(of) entries, as fill leaves the rest unset. A NaN among the kept
  // sums makes the comparison false and so counts as unsound.
  bool isSound(const Shape& of) const {
    Table expected;
    expected.fill(of);
    return std::equal(sums, sums + count(of), expected.sums,
                      [](double x, double y) { return std::abs(x - y) <= 1e-9 * y; });
  }
};

std::int32_t invert(StreamHeader* stream, std::int32_t n, std::int32_t* r, const Table& table,
                    const Shape& of) {
  const std::int32_t count = Table::count(of), mode = Table::mode(of);
  return inRoom<4096>(n, [&](auto room) {
    Beyond<room.most> beyond(of, count, table.sums, n);
    const auto past = [&](double u) { return beyond(u); };
    return count < 128 ? invertSums<128, 2048>(stream, n, r, table.sums, count, mode, past)
                       : invertSums<256, 2048>(stream, n, r, table.sums, count, mode, past);
  });
}

// ---- Rejection ----

// The logarithm of a probability's ratio to that of the mode, from the distance to the mode: the factorials
// themselves would leave too few digits.
class Curve {
 public:
  // Stirling's series divides by its argument and can't take 0, so the origin is at least 1. A
  // mode of 0 is thus measured from 1, and the body then stores the value at 0 in atMode_, which
  // makes the ratio at the mode itself 1 again. That call relies on atMode_ still being 0.
  Curve(const Shape& of, double mode)
      : origin_(std::max(mode, 1.0)),
        all_(of.a - 1 + origin_),
        slope_(__ebodLn(of.q * all_ / origin_)),
        corrections_(correction(origin_) - correction(all_)),
        lnFirstStep_(__ebodLn(of.a * of.q)) {
    if (mode < 1) atMode_ = (*this)(0);
  }

  double operator()(double x) const {
    const double distance = fromOrigin(x);
    return from(x, std::log1p(distance / all_), std::log1p(distance / origin_));
  }
  // The same for many
  void evaluate(auto n, const double* x, double* r) const {
    double all[n.most], near[n.most];
    divide(n, x, all, near);
    callKernel(zyn_arq_kernel_dLog1p_ttab, slotHA, n, all, all);
    callKernel(zyn_arq_kernel_dLog1p_ttab, slotHA, n, near, near);
    combine(n, x, all, near, r);
  }

 private:
  WIDEST void divide(std::int32_t n, const double* x, double* all, double* near) const {
    // Writes through `all` or `near` could change the members of *this as far as the language
    // knows, since all are doubles. The local copy can't be reached that way, so its values
    // needn't be loaded again for each k.
    const Curve curve = *this;
    for (std::int32_t k = 0; k < n; ++k) {
      const double distance = curve.fromOrigin(x[k]);
      all[k] = distance / curve.all_;
      near[k] = distance / curve.origin_;
    }
  }
  WIDEST void combine(std::int32_t n, const double* x, const double* all, const double* near,
                      double* r) const {
    const Curve curve = *this;
    for (std::int32_t k = 0; k < n; ++k) r[k] = curve.from(x[k], all[k], near[k]);
  }
  double from(double x, double lnAll, double ln) const {
    const double distance = fromOrigin(x), y = origin_ + distance, all = all_ + distance;
    // An x of 0 has been treated as 1 up to here. The step from 0 to 1, a ratio of a * q, is
    // therefore taken off again.
    return distance * slope_ + (all + 0.5) * lnAll - (y + 0.5) * ln + correction(all) - correction(y) +
           corrections_ - (x < 1 ? lnFirstStep_ : 0) - atMode_;
  }
  double fromOrigin(double x) const { return std::max(x, 1.0) - origin_; }
  // Of Stirling's series
  static double correction(double x) {
    // Comes to 1 / (12x) - 1 / (360x^3) + 1 / (1260x^5). At x = 1, where it is least accurate
    // here, that is 0.08135 instead of 0.08106.
    const double w = 1 / x, w2 = w * w;
    return w * (1.0 / 12 - w2 * (1.0 / 360 - w2 * (1.0 / 1260)));
  }

  // The order matters: members are initialised as declared, and all_, slope_ and corrections_ read
  // those before them.
  double origin_, all_, slope_, corrections_, lnFirstStep_, atMode_ = 0;
};

// Kept in the stream in this order
template <class Real>
struct FailuresHat {
  Real mode;
  Real bounds[4], whole;  // shares of the area: the middle, lines right and left, tails right and left
  Real below[reach], above[reach];  // ratios of probabilities to the mode's
  Real atMode;
  Real width, start;
  struct {
    Real slope, atZero;
  } chordRight, chordLeft;  // below the middle
  struct Line {
    Real scale, shift, start, length, height;
    Real slope, atZero;  // of the tangent below it
  } right, left;
  struct Tail {
    Real length, start, height;
  } rightTail, leftTail;

  static Real middle(const Shape& of) { return static_cast<Real>(Real(of.a - 1) * Real(of.q) / of.p); }

  explicit FailuresHat(const Shape& of) {
    // The curvature changes sign at w - 0.5 - root and w - 0.5 + root. For a = 101 and p = 0.5, w
    // is 100 and root 14.15, so that xr becomes 114 and xl 85.
    const double w = middle(of), m = std::trunc(w), root = std::sqrt(w / of.p + 0.25);
    const Curve curve(of, m);
    const auto ratio = [&](double x) { return accurate(Kernels<double>::exp, curve(x)); };
    mode = static_cast<Real>(m);
    atMode = static_cast<Real>((m + 0.5) * __ebodLn(of.q * (of.a - 1 + m) / std::max(m, 1.0)) +
                               (of.a - 1) * __ebodLn(of.a - 1 + m));
    double up = 1, down = 1;
    for (std::int32_t k = 0; k < reach; ++k) {
      above[k] = static_cast<Real>(up *= of.stepFrom(m + k));
      // Values under 0 get a ratio of 0: with a mode of 3, entries 0 to 2 stand for 2, 1 and 0,
      // and from entry 3 on `down` stays 0.
      below[k] = static_cast<Real>(down = m > k ? down / of.stepFrom(m - k - 1) : 0);
    }

    // The middle ends where the distribution turns convex, the lines where its tangents there reach 0.
    const double xr = std::ceil(w - 0.5 + root), endRight = xr + 1 / (1 - of.stepFrom(xr));
    const double kr = std::trunc(endRight), lnRight = __ebodLn(of.stepFrom(kr));
    const double atRight = ratio(xr), nextRight = ratio(kr - 1), dr = endRight - xr;
    // A candidate is cut to a whole number, so the tail must not fall below the probability of kr
    // before the end of its cell, kr + 1. Hence the extra 1 in the exponent. On the left the
    // lowest point of a cell is its start, and no such shift is needed.
    const double topRight = ratio(kr) * accurate(Kernels<double>::exp, lnRight * (endRight - 1 - kr));
    // On the left all this may lie below 0. Then the middle starts there.
    double xl = std::trunc(w - 0.5 - root), endLeft = 0;
    if (xl >= 1) endLeft = xl + 1 - 1 / (1 - 1 / of.stepFrom(xl - 1));
    double atLeft = 0, nextLeft = 0, lnLeft = 1, topLeft = 0;
    const bool hasLeft = endLeft >= 1;
    if (hasLeft) {
      const double kl = std::trunc(endLeft);
      lnLeft = __ebodLn(of.stepFrom(kl - 1));
      atLeft = ratio(xl);
      nextLeft = ratio(kl + 1);
      topLeft = ratio(kl) * accurate(Kernels<double>::exp, lnLeft * (endLeft - kl));
    } else {
      // With xl at -1 the middle starts at 0 and dl is 0. topLeft is still 0 and lnLeft 1, so both
      // areas on the left come to 0 without a division by 0.
      xl = -1;
      endLeft = 0;
    }
    const double dl = xl + 1 - endLeft;

    const double areas[] = {xr - (xl + 1), (0.5 * atRight + nextRight) * dr, (0.5 * atLeft + nextLeft) * dl,
                            -topRight / lnRight, topLeft / lnLeft};
    const double total = areas[0] + areas[1] + areas[2] + areas[3] + areas[4];
    double sum = 0, t[4];
    // t takes the bounds as rounded to Real, so that the widths, scales and heights below fit the
    // very limits by which candidates are sorted.
    for (std::int32_t k = 0; k < 4; ++k) t[k] = bounds[k] = static_cast<Real>((sum += areas[k]) / total);
    whole = 1;

    const auto set = [](Real& r, double x) { r = static_cast<Real>(x); };
    set(width, areas[0] / t[0]);
    set(start, xl + 1);
    // Chords under the concave middle, as functions of the uncut x. On the right, cutting moves x
    // towards the mode, so the chord may start with 1 at m. On the left it moves x away by up to
    // 1, so the chord is shifted to reach 1 at m + 1. Without a left part the bound is -1, below
    // any v.
    const double fall = -(1 - atRight) / (xr - m), rise = (1 - atLeft) / (m - xl);
    set(chordRight.slope, fall);
    set(chordRight.atZero, 1 - fall * m);
    set(chordLeft.slope, hasLeft ? rise : 0);
    set(chordLeft.atZero, hasLeft ? 1 - (m + 1) * rise : -1);
    // u between from and to becomes a square between (next / at)^2 and (1 + next / at)^2. Its root
    // s has a density that grows linearly, and start - length * s runs from `end` to the edge of
    // the middle. The left line passes a negative length to run the other way.
    const auto line = [&](Line& r, double from, double to, double at, double next, double end,
                          double length) {
      const double s = next / at, scale = (1 + 2 * s) / (to - from);
      set(r.scale, scale);
      set(r.shift, s * s - scale * from);
      set(r.start, s * length + end);
      set(r.length, length);
      set(r.height, at);
      set(r.slope, -at / length);
      set(r.atZero, at * end / length);
    };
    line(right, t[0], t[1], atRight, nextRight, endRight, dr);
    left = {};
    if (hasLeft) line(left, t[1], t[2], atLeft, nextLeft, endLeft, -dl);
    const auto tail = [&](Tail& r, double logarithm, double end, double top, double share) {
      set(r.length, 1 / logarithm);
      set(r.start, end);
      set(r.height, top / share);
    };
    tail(rightTail, lnRight, endRight, topRight, t[3] - t[2]);
    // A start of -1 and no length turn a candidate that lands here after all into one below 0,
    // which `fall` rejects.
    leftTail = {0, -1, 0};
    if (hasLeft) tail(leftTail, lnLeft, endLeft, topLeft, 1 - t[3]);
  }

  bool isSound(const Shape& of) const {
    const FailuresHat expected(of);
    return isBetween<Real>(*this, expected, expected);
  }
};

template <class Real>
class Rejection {
 public:
  Rejection(const FailuresHat<Real>& hat, const Shape& of)
      : hat_(hat), curve_(of, hat.mode), near_(hat.mode, hat.below, hat.above) {}

  // Each piece turns its u and v into a candidate x and a height v on the scale of the ratios, and
  // -1 in x marks a rejected one. The names must follow the order in which the bounds add up the
  // areas.
  std::int32_t operator()(auto m, const Real* pairs, std::int32_t* r) const {
    Hat<Real, 5, m.most> sorted;
    sorted.sort(m, pairs, hat_.bounds);
    auto& [middle, right, left, rightTail, leftTail] = sorted.piece;
    inMiddle(middle);
    onLine(right, hat_.right);
    onLine(left, hat_.left);
    inTail(rightTail, hat_.rightTail, hat_.bounds[2]);
    inTail(leftTail, hat_.leftTail, hat_.bounds[3]);
    for (auto& piece : sorted.piece) test(piece);
    return sorted.deliver(m, r);
  }

 private:
  using Line = typename FailuresHat<Real>::Line;
  using Tail = typename FailuresHat<Real>::Tail;

  static Real whole(Real x) { return std::trunc(std::min(x, static_cast<Real>(largestCount))); }

  // What places the candidates also turns u into lower bounds of their ratios, so that most need no closer
  // look.
  WIDEST void inMiddle(auto& piece) const {
    const Real width = hat_.width, start = hat_.start, middle = hat_.mode + Real(0.5);
    const auto right = hat_.chordRight, left = hat_.chordLeft;
    for (std::int32_t k = 0; k < piece.n; ++k) piece.x[k] = width * piece.u[k] + start;
    for (std::int32_t k = 0; k < piece.n; ++k) {
      const Real isRight = piece.x[k] > middle ? 1 : 0, isLeft = 1 - isRight;  // no branch that way
      piece.u[k] = (isRight * right.slope + isLeft * left.slope) * piece.x[k] +
                   (isRight * right.atZero + isLeft * left.atZero);
    }
    for (std::int32_t k = 0; k < piece.n; ++k) piece.x[k] = whole(piece.x[k]);
  }
  WIDEST void onLine(auto& piece, const Line& line) const {
    for (std::int32_t k = 0; k < piece.n; ++k) piece.x[k] = line.scale * piece.u[k] + line.shift;
    roots(piece.n, piece.x);
    // s is proportional to the height of the line at x, so v times s * height is uniform below it.
    // x holds s until the last statement overwrites it.
    for (std::int32_t k = 0; k < piece.n; ++k) {
      const Real s = piece.x[k], x = line.start - line.length * s;
      piece.v[k] *= s * line.height;
      piece.u[k] = line.slope * x + line.atZero;
      piece.x[k] = whole(x);
    }
  }
  void inTail(auto& piece, const Tail& tail, Real from) const {
    apply(Kernels<Real>::ln, piece.n, piece.v, piece.x);
    fall(piece, tail, from);
  }
  // The logarithm of a uniform 0 is no candidate: it would lie a hundred lengths out.
  WIDEST void fall(auto& piece, const Tail& tail, Real from) const {
    for (std::int32_t k = 0; k < piece.n; ++k) {
      const Real x = piece.x[k] * tail.length + tail.start;
      piece.x[k] = piece.v[k] > 0 && x >= 0 ? whole(x) : -1;
      piece.v[k] *= (piece.u[k] - from) * tail.height;
      piece.u[k] = -1;
    }
  }

  template <class Piece>
  void test(Piece& piece) const {
    std::int32_t unclear[Piece::most];
    const std::int32_t count = near_.template test<true>(piece, 0, unclear);
    if (count > 0) testFar(piece, unclear, count);
  }
  template <class Piece>
  void testFar(Piece& piece, const std::int32_t* unclear, std::int32_t count) const {
    double lnV[Piece::most], x[Piece::most], bound[Piece::most];
    for (std::int32_t j = 0; j < count; ++j) {
      lnV[j] = piece.v[unclear[j]];
      x[j] = piece.x[unclear[j]];
    }
    apply(Kernels<double>::ln, count, lnV, lnV);
    curve_.evaluate(UpTo<Piece::most>(count), x, bound);
    for (std::int32_t j = 0; j < count; ++j)
      piece.x[unclear[j]] = lnV[j] > bound[j] ? -1 : static_cast<Real>(x[j]);
  }

  const FailuresHat<Real>& hat_;
  const Curve curve_;
  const NearMode<Real, reach> near_;
};

template <class Real>
std::int32_t reject(StreamHeader* stream, std::int32_t n, std::int32_t* r, const FailuresHat<Real>& hat,
                    const Shape& of) {
  return n < 1 ? 0 : untilAccepted<Real, mostPairs>(stream, n, r, Rejection<Real>(hat, of));
}

// ---- The choice among them ----

// The set-up of the last parameters. These also tell which member of the union it is.
struct Kept {
  static constexpr StreamChunkKey key = chunkNegativeBinomial;
  // Both 0 mean that nothing is kept yet. No valid call can leave that behind, as p must be above
  // 0.
  double a = 0, p = 0;
  union {
    Table table;
    FailuresHat<float> hat;
    FailuresHat<double> wideHat;
    char room[1312];
  };
  Kept() : room() {}

  bool isSound() const {
    if (a == 0 && p == 0) return true;
    const Shape of(a, p);
    if (!(a >= 0 && p > 0 && p <= 1)) return false;
    // Must choose as generate does, or the bytes would be read as the wrong member of the union.
    return isTable(of) ? table.isSound(of) : of.mean() >= largeMean ? wideHat.isSound(of) : hat.isSound(of);
  }

  template <class Fill>
  void renew(const Shape& of, Fill fill) {
    if (a == of.a && p == of.p) return;
    fill();
    a = of.a;
    p = of.p;
  }
};
static_assert(sizeof(Kept) == 1328);

std::int32_t generate(StreamHeader* stream, std::int32_t n, std::int32_t* r, const Shape& of, Kept& kept) {
  if (isTable(of)) {
    kept.renew(of, [&] { kept.table.fill(of); });
    return invert(stream, n, r, kept.table, of);
  }
  const Answering answering(answerSingularity<float>);
  const double mean = of.mean();
  if (mean >= largeMean) {
    kept.renew(of, [&] { kept.wideHat = FailuresHat<double>(of); });
    return reject(stream, n, r, kept.wideHat, of);
  }
  // Floats no longer tell the values apart well enough.
  if (mean >= 65536)
    return withRemembered<FailuresHat<double>>(
        of, [&](const FailuresHat<double>& hat) { return reject(stream, n, r, hat, of); });
  kept.renew(of, [&] { kept.hat = FailuresHat<float>(of); });
  return reject(stream, n, r, kept.hat, of);
}

}  // namespace
}  // namespace rng

using namespace rng;

std::int32_t _eboiRngNegbinomial(std::int32_t, StreamHeader* stream, std::int32_t n, std::int32_t* r,
                                 double a, double p) {
  // Written with ! so that a NaN in a or p is turned down too. A p of 1 is allowed: no failure can
  // then occur, and the numbers are all 0.
  if (!(a >= 0 && p > 0 && p <= 1)) return RngStatusBadArgument;
  Kept* const kept = keptRecord<Kept>(stream);
  if (!kept) return RngStatusNoMemory;
  return quietly(n, [=](std::int32_t n) { return generate(stream, n, r, Shape(a, p), *kept); });
}
