// Marked items in a sample without replacement. The smaller class is counted in the smaller of the sample and
// its rest, and the result follows from that. Modes below 40 invert a table of cumulative probabilities; from
// there on candidates are drawn under a hat of a rectangle and two exponential tails, and compared with the
// probability's ratio to that of the mode. (Kachitvichyanukul and Schmeiser's H2PE)
#include <algorithm>
#include <array>

#include "rng/distributions/inversion.hpp"
#include "rng/distributions/rejection.hpp"

namespace rng {
namespace {

constexpr std::int32_t mostPairs = 1024;
constexpr std::int32_t reach = 64;  // as far from the mode ratios are kept

// `drawn` of `population` items, of which `marked` are counted: not more than half of the population each.
struct Folded {
  double population, marked, drawn, most;
  double spare;  // so many more unmarked items there are than are drawn
  std::int32_t offset, sign;

  Folded(std::int32_t l, std::int32_t s, std::int32_t m) : population(l) {
    const bool isRest = l - s <= s, isOther = l - m < m;
    marked = isOther ? l - m : m;
    drawn = isRest ? l - s : s;
    spare = population - marked - drawn;
    most = std::min(marked, drawn);
    offset = !isRest ? (isOther ? s : 0) : isOther ? s - (l - m) : m;
    sign = isRest == isOther ? 1 : -1;
  }

  bool operator==(const Folded&) const = default;

  template <class Real>
  Real mode() const {
    return std::trunc(Real(marked + 1) * Real(drawn + 1) / Real(population + 2));
  }
  // The probability of x + 1 by that of x
  template <class Real>
  Real stepFrom(Real x) const {
    return (Real(marked) - x) * (Real(drawn) - x) / ((x + 1) * (Real(spare) + x + 1));
  }
};

struct Parameters {
  double population = 0, marked = 0, drawn = 0;
  bool operator==(const Parameters&) const = default;
};

// ---- Inversion ----

// Followed by a place for every possible value
struct Table {
  static constexpr std::int32_t most = 127;
  Parameters of;
  double count, mode;
  double sums[1];

  static std::int64_t bytes(const Folded& folded) { return 48 + 8 * static_cast<std::int64_t>(folded.most); }

  // From the mode on to both sides, so that no factorials are needed
  void fill(const Folded& folded) {
    double p[most + 1];
    const auto middle = static_cast<std::int32_t>(mode = folded.mode<float>());
    double sum = p[middle] = 1;
    for (std::int32_t k = middle; k-- > 0;) sum += p[k] = p[k + 1] / folded.stepFrom<double>(k);
    std::int32_t k = middle + 1;
    for (; k < most && k <= folded.most; ++k) {
      p[k] = p[k - 1] * folded.stepFrom<double>(k - 1);
      if (p[k] < 0x1p-52 * sum) break;
      sum += p[k];
    }
    count = k;
    double below = 0, above = 0;
    for (std::int32_t j = 0; j <= middle; ++j) sums[j] = (below += p[j]) / sum;
    for (std::int32_t j = k - 1; j > middle; above += p[j--]) sums[j] = 1 - above / sum;
  }

  bool isSound(const Folded& folded) const {
    return mode == folded.mode<float>() && count > mode && count <= std::min<double>(most, folded.most + 1) &&
           sums[0] >= 0 && std::is_sorted(sums, sums + static_cast<std::int32_t>(count)) &&
           sums[static_cast<std::int32_t>(count) - 1] < 1.01;
  }
};
static_assert(sizeof(Table) == 48);

std::int32_t invert(StreamHeader* stream, std::int32_t n, std::int32_t* r, const Table& table) {
  const auto count = static_cast<std::int32_t>(table.count), mode = static_cast<std::int32_t>(table.mode);
  return invertSums<128, 2048>(stream, n, r, table.sums, count, mode, [=](double) { return count - 1; });
}

// ---- Rejection ----

// Stirling's series, which is good enough from 1 on
double lnFactorial(double k) {
  if (k < 1) return 0;
  const double w = 1 / k;
  return (k + 0.5) * __ebodLn(k) - k + 0.9189385332046728 + w * (1.0 / 12 - 1.0 / 360 * w * w);
}
double lnInverse(const Folded& of, double x) {
  return lnFactorial(x) + lnFactorial(of.marked - x) + lnFactorial(of.drawn - x) + lnFactorial(of.spare + x);
}

// With floats it is kept in the stream, in this order.
template <class Real>
struct SampleHat {
  Real p1, p2, p3;  // areas: the rectangle's, and with one tail each
  Real left, right, centre;
  Real marked, drawn, spare;  // what is left of each at the mode
  Real leftRate, rightRate, leftLength, rightLength, unused = 0;
  double atMode;
  Real below[reach], above[reach];  // ratios of probabilities to the mode's

  explicit SampleHat(const Folded& of) {
    const Real mode = of.mode<Real>(), l = Real(of.population);
    const Real variance = Real(of.drawn) * Real(of.marked) * (l - Real(of.marked)) * (l - Real(of.drawn)) /
                          Real(of.population - 1);
    const Real half = std::trunc(static_cast<Real>(std::sqrt(double(variance)) / l) * Real(1.5)) + Real(0.5);
    centre = mode + Real(0.5);
    left = centre - half;
    right = centre + half;
    marked = Real(of.marked) + Real(0.5) - mode;
    drawn = Real(of.drawn) + Real(0.5) - mode;
    spare = Real(of.spare) + centre;
    atMode = lnInverse(of, mode);
    leftRate = static_cast<Real>(__ebodLn(of.stepFrom<Real>(left - 1)));
    rightRate = static_cast<Real>(-__ebodLn(of.stepFrom<Real>(right - 1)));
    leftLength = 1 / leftRate;
    rightLength = 1 / rightRate;
    p1 = 2 * half;
    p2 = p1 + height(of, std::trunc(left)) * leftLength;
    p3 = p2 + height(of, std::trunc(right) - 1) * rightLength;
    Real up = 1, down = 1;
    for (std::int32_t k = 0; k < reach; ++k) {
      below[k] = down /= of.stepFrom<Real>(mode - Real(k + 1));
      above[k] = up *= of.stepFrom<Real>(mode + Real(k));
    }
  }
  Real height(const Folded& of, Real x) const {
    return accurate(Kernels<Real>::exp, static_cast<Real>(atMode - lnInverse(of, x)));
  }

  // Other builds may have left other last digits.
  bool isSound(const Folded& of) const {
    const SampleHat expected(of);
    const auto isClose = [](auto x, auto y) { return std::abs(x - y) <= 0.01 * std::abs(y); };
    const auto shape = [](const SampleHat& hat) {
      return std::array{hat.p1,        hat.p2,         hat.p3,         hat.left,  hat.right,
                        hat.centre,    hat.marked,     hat.drawn,      hat.spare, hat.leftRate,
                        hat.rightRate, hat.leftLength, hat.rightLength};
    };
    return std::ranges::equal(shape(*this), shape(expected), isClose) &&
           std::ranges::equal(below, expected.below, isClose) &&
           std::ranges::equal(above, expected.above, isClose) && std::abs(atMode - expected.atMode) < 0.01;
  }
};
struct KeptHat {
  Parameters of;
  SampleHat<float> hat;
};
static_assert(sizeof(KeptHat) == 600);

template <class Real>
class Rejection {
 public:
  Rejection(const SampleHat<Real>& hat, const Folded& of)
      : hat_(hat), of_(of), mode_(hat.centre - Real(0.5)), near_(mode_, hat.below, hat.above) {}

  std::int32_t operator()(auto m, const Real* pairs, std::int32_t* r) const {
    Hat<Real, 3, m.most> sorted;
    sorted.sort(m, pairs, {hat_.p1, hat_.p2}, hat_.p3);
    auto& [rectangle, leftTail, rightTail] = sorted.piece;
    for (std::int32_t k = 0; k < rectangle.n; ++k) rectangle.x[k] = std::trunc(hat_.left + rectangle.u[k]);
    inTail(leftTail, hat_.left, hat_.leftLength, hat_.leftRate, hat_.p1);
    inTail(rightTail, hat_.right, -hat_.rightLength, hat_.rightRate, hat_.p2);
    for (auto& piece : sorted.piece) test(piece);
    return sorted.deliver(m, r, 1);
  }

 private:
  void inTail(auto& piece, Real start, Real length, Real rate, Real area) const {
    apply(Kernels<Real>::ln, piece.n, piece.v, piece.x);
    fall(piece, start, length, rate, area);
  }
  // The logarithm of a uniform 0 is no candidate: it would lie a hundred lengths out and be accepted.
  WIDEST void fall(auto& piece, Real start, Real length, Real rate, Real area) const {
    const Real most = Real(of_.most);
    for (std::int32_t k = 0; k < piece.n; ++k) {
      const Real x = std::trunc(start + piece.x[k] * length);
      piece.x[k] = piece.v[k] > 0 && x <= most ? x : -1;
      piece.v[k] *= rate * (piece.u[k] - area);
    }
  }

  template <class Piece>
  void test(Piece& piece) const {
    std::int32_t far[Piece::most];
    const std::int32_t count = near_.test(piece, 1, far);
    if (count > 0) testFar(piece, far, count);
  }
  template <class Piece>
  void testFar(Piece& piece, const std::int32_t* far, std::int32_t count) const {
    Real x[Piece::most], lnV[Piece::most], above[Piece::most], below[Piece::most];
    for (std::int32_t j = 0; j < count; ++j) {
      x[j] = piece.x[far[j]];
      lnV[j] = piece.v[far[j]];
    }
    apply(Kernels<Real>::ln, count, lnV, lnV);
    squeeze(count, x, below, above);
    for (std::int32_t j = 0; j < count; ++j) {
      bool isOut = lnV[j] > above[j];
      if (!isOut & (lnV[j] >= below[j])) [[unlikely]]
        isOut = lnV[j] > hat_.atMode - lnInverse(of_, x[j]);
      piece.x[far[j]] = isOut ? -1 : x[j];
    }
  }

  // Bounds of the ratio's logarithm, which few candidates need exactly. It is a sum of terms x ln(1 + w).
  // Each lies below its series up to w^3, by x w^4 / 4 at most, or by that over 1 + w if w is negative.
  struct Bound {
    Real most = 0, slack = 0;
    void add(Real x, Real w) {
      const Real square = w * w;
      most += x * w * (1 + w * (w * (Real(1) / 3) - Real(0.5)));
      slack += Real(0.25) * x * (square * square) / std::min(1 + w, Real(1));
    }
  };
  WIDEST void squeeze(std::int32_t n, const Real* x, Real* below, Real* above) const {
    const Real mode = mode_, marked = Real(of_.marked) + 1, drawn = Real(of_.drawn) + 1;
    const Real spare = Real(of_.spare) + 1;
    const Real atMode[] = {hat_.centre, hat_.marked, hat_.drawn, hat_.spare};
    for (std::int32_t k = 0; k < n; ++k) {
      const Real y = x[k], distance = y - mode;
      const Real y1 = y + 1, ym = marked - y, yd = drawn - y, ys = spare + y;
      Bound bound, step;
      bound.add(atMode[0], -distance / y1);
      bound.add(atMode[1], distance / ym);
      bound.add(atMode[2], distance / yd);
      bound.add(atMode[3], -distance / ys);
      step.add(1, ym * yd / (y1 * ys) - 1);
      above[k] = bound.most + distance * step.most + mode * step.slack + Real(0.0034);
      below[k] = above[k] - (y + mode) * step.slack - Real(0.0078) - bound.slack;
    }
  }

  const SampleHat<Real>& hat_;
  const Folded of_;
  const Real mode_;
  const NearMode<Real, reach> near_;
};

template <class Real>
std::int32_t reject(StreamHeader* stream, std::int32_t n, std::int32_t* r, const SampleHat<Real>& hat,
                    const Folded& of) {
  return n < 1 ? 0 : untilAccepted<Real, mostPairs>(stream, n, r, Rejection<Real>(hat, of));
}

// ---- Set-ups of the last parameters ----

bool isTable(const Folded& of) { return of.mode<float>() < 40; }

const BufferCheck check{
    chunkHypergeometric, [](const StreamHeader*, std::uint32_t size) { return size >= sizeof(Table); },
    [](const void* data, std::uint32_t size) {
      const auto& [l, m, s] = *static_cast<const Parameters*>(data);
      if (!(0 < s && s < l && 0 < m && m < l && l <= INT32_MAX)) return false;
      const Folded of(static_cast<std::int32_t>(l), static_cast<std::int32_t>(s),
                      static_cast<std::int32_t>(m));
      return isTable(of) ? size == Table::bytes(of) && static_cast<const Table*>(data)->isSound(of)
                         : size == sizeof(KeptHat) && static_cast<const KeptHat*>(data)->hat.isSound(of);
    }};

// fill(data) for other parameters than the last call's; null when there is no memory for it
template <class Kept, class Fill>
const Kept* kept(StreamHeader* stream, const Parameters& of, std::int64_t bytes, Fill fill) {
  auto* data = static_cast<Kept*>(__eboSearchChunk(stream, chunkHypergeometric));
  if (data && data->of == of) return data;
  __eboDeleteChunksById(stream, chunkHypergeometric);
  if (addBuffer(stream, chunkHypergeometric, bytes) != 0) return nullptr;
  data = static_cast<Kept*>(__eboSearchChunk(stream, chunkHypergeometric));
  fill(data);
  data->of = of;
  return data;
}

std::int32_t generate(StreamHeader* stream, std::int32_t n, std::int32_t* r, const Folded& of,
                      const Parameters& parameters) {
  if (isTable(of)) {
    const auto* const table =
        kept<Table>(stream, parameters, Table::bytes(of), [&](Table* table) { table->fill(of); });
    return table ? invert(stream, n, r, *table) : RngStatusNoMemory;
  }
  // Floats no longer tell the values apart well enough.
  if (of.mode<float>() >= 0x1p22f)
    return withRemembered<SampleHat<double>>(
        of, [&](const SampleHat<double>& hat) { return reject(stream, n, r, hat, of); });
  const auto* const hat = kept<KeptHat>(stream, parameters, sizeof(KeptHat),
                                        [&](KeptHat* hat) { new (&hat->hat) SampleHat<float>(of); });
  return hat ? reject(stream, n, r, hat->hat, of) : RngStatusNoMemory;
}

}  // namespace
}  // namespace rng

using namespace rng;

std::int32_t _eboiRngHypergeometric(std::int32_t, StreamHeader* stream, std::int32_t n, std::int32_t* r,
                                    std::int32_t l, std::int32_t s, std::int32_t m) {
  if (!(0 <= s && s <= l && 0 <= m && m <= l)) return RngStatusBadArgument;
  const Folded of(l, s, m);
  std::int32_t status = 0;
  if (of.most > 0)
    status = quietly(answerSingularity<float>, n, [&](std::int32_t n) {
      return generate(stream, n, r, of, {double(l), double(m), double(s)});
    });
  else
    std::fill_n(r, std::max(n, 0), 0);
  for (std::int32_t k = 0; k < n && status >= 0; ++k) r[k] = of.offset + of.sign * r[k];
  return status;
}
