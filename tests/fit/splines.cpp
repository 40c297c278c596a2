// Any constructed spline has the values given, joins as smoothly as its kind promises and keeps its boundary
// conditions; and its bits do not depend on layout and threads.
#include "tests/support/splines.hpp"

#include <algorithm>
#include <cfenv>
#include <cmath>
#include <random>

#include "tests/support/threading.hpp"

namespace {

// One kind of spline with what can be expected of it. someData() makes random input that fits the
// row, construct() computes the coefficients, and Checker tests them against the input with the
// help of the same row.
struct Case {
  const SplineKind* kind;
  // least is the smallest number of breakpoints tried. ic_type carries a mark of the test's own,
  // 0x100, for a list of knots; someData() removes it, so 0x108 reaches the library as 8.
  std::int64_t order, type, ic_type, least;
  std::vector<std::int64_t> conditions;
  int smooth;  // derivatives that are continuous
};
// What the numbers demand can be read from checkEnds(): 1 no knot next to the ends, 2 no curvature
// there, 12, 36, 24 and 48 the four pairings of slope and curvature, 64 a periodic spline.
const std::vector<std::int64_t> atBothEnds = {1, 2, 12, 36, 24, 48, 64};
// A new row is picked up by the tests that loop over the table. Its first condition is also the
// one used for the steep functions in RaiseNoFalseFlags. The spline by curvature promises no
// continuous derivative, as its curvatures are given and the slopes have to follow.
const Case cases[] = {
    {&linear, 2, 0, 0, 2, {0, 64}, 0},
    {&quadratic, 3, 0, 0, 2, {128}, 1},
    {&quadratic, 3, 1, 0x8, 3, {12, 36, 24, 48}, 1},    // knots in the middle
    {&quadratic, 3, 1, 0x108, 3, {12, 36, 24, 48}, 1},  // knots listed
    {&natural, 4, 2, 0, 2, atBothEnds, 2},
    {&byCurvature, 4, 2, 2, 3, atBothEnds, 0},
    {&hermite, 4, 2, 1, 3, atBothEnds, 1},
    {&bessel, 4, 2, 0, 4, atBothEnds, 1},
    {&akima, 4, 2, 0, 5, {1, 2, 12, 36, 24, 48, 64, 0}, 1},
    {&hyman, 4, 2, 0, 4, atBothEnds, 1},
};

// A number with the size of what it was summed from, which tells how exact it can be.
struct Sum {
  double value = 0, size = 0;
  Sum() = default;
  Sum(double x) : value(x), size(std::fabs(x)) {}
  // Sizes add up even where values cancel: 1 and -1 make value 0 with size 2, so the tolerance
  // does not shrink along with the result.
  Sum& operator+=(Sum b) { return value += b.value, size += b.size, *this; }
};

// Evaluates the pieces of one function in double and compares them where they must agree. It holds
// references, so the row, the data and the coefficients have to outlive it.
template <class T>
class Checker {
 public:
  Checker(const Case& c, const SplineData<T>& data, int function, const std::vector<T>& coefficients)
      : case_(c), data_(data), y_(data.y[function]), c_(coefficients), last_(data.nx - 1) {}

  void check() {
    // With knots there are nx pieces, one around each breakpoint, and a piece is tied to one
    // value. Otherwise there are nx - 1, which start at a breakpoint and have to meet the value at
    // their right end too; hence the early ends of both loops.
    const bool knots = case_.type == DFSplineWithKnots;
    for (int i = 0; i <= last_; ++i) {
      if (!knots && i == last_) break;
      same(piece(i, 0, x(i)), y_[i], i, "value");
      if (!knots) same(piece(i, 0, x(i + 1)), y_[i + 1], i, "value at the right end");
    }
    for (int i = 1; i <= last_; ++i) {
      if (!knots && i == last_) break;
      // Pieces i - 1 and i meet at the knot between breakpoints i - 1 and i, or without knots at
      // breakpoint i.
      const double joint = knots ? knot(i) : x(i);
      for (int k = 0; k <= case_.smooth; ++k) same(piece(i - 1, k, joint), piece(i, k, joint), i, "joint");
      if (case_.kind == &byCurvature) {
        // The list holds the inner breakpoints only, so breakpoint 1 has entry 0.
        same(piece(i, 2, joint), data_.ic[i - 1], i, "given curvature");
        same(piece(i - 1, 2, joint), data_.ic[i - 1], i, "given curvature from the left");
      }
    }
    if (case_.kind != &linear) checkEnds();
  }

 private:
  // A uniform partition stores its two ends; the difference is taken in double so that a float
  // partition gains no extra error here.
  double x(int i) const {
    return data_.uniform() ? data_.x[0] + (double(data_.x[1]) - data_.x[0]) * i / last_ : data_.x[i];
  }
  // Without a list the knot is in the middle of the cell. In a list, entry 0 is the first
  // breakpoint, so entry i lies between breakpoints i - 1 and i.
  double knot(int i) const { return data_.ic.empty() ? (x(i - 1) + x(i)) / 2 : data_.ic[i]; }

  // The k-th derivative of piece i at t.
  Sum piece(int i, int k, double t) const {
    // The size starts with the terms of the sum and is enlarged by what the library cannot avoid,
    // otherwise correct float splines would fail far from 0.
    Sum sum = derivative(i, k, t);
    // The coefficients come from differences of values over powers of the length, and t is rounded itself.
    const int cell = std::min<int>(i, last_ - 1);
    // An error in a value enters the k-th derivative divided by the k-th power of the length. The
    // last piece of a spline with knots has no cell of its own and uses the one before it.
    sum.size += (std::fabs(y_[cell]) + std::fabs(y_[cell + 1])) / std::pow(x(cell + 1) - x(cell), k);
    // Rounding t by a fraction of itself moves the result by that fraction of t times the next
    // derivative.
    sum.size += std::fabs(t) * derivative(i, k + 1, t).size;
    // The distances of knots from breakpoints are differences of positions.
    if (case_.type == DFSplineWithKnots) sum.size *= 1 + std::fabs(t) / (x(cell + 1) - x(cell));
    return sum;
  }
  Sum derivative(int i, int k, double t) const {
    Sum sum;
    for (int p = k; p < case_.order; ++p) {
      // p (p - 1) ... over k factors, for the second derivative of a cube 3 * 2 = 6. Coefficients
      // are stored from the constant up and refer to breakpoint i; at that very place pow(0, 0) is
      // 1 and leaves the constant.
      double factor = 1;
      for (int q = 0; q < k; ++q) factor *= p - q;
      sum += c_[case_.order * i + p] * factor * std::pow(t - x(i), p - k);
    }
    return sum;
  }

  void same(Sum a, Sum b, int i, const char* what) {
    // Plain numbers convert to a Sum whose size is their magnitude. Two numbers of size 1 may
    // differ by 64 epsilons, about 1.4e-14 in double. A NaN fails, since no comparison with it
    // holds.
    const double allowed = 32 * std::numeric_limits<T>::epsilon() * (a.size + b.size);
    EXPECT_LE(std::fabs(a.value - b.value), allowed)
        << case_.kind->name << ", type " << case_.type << ", condition " << data_.bc_type << ", nx "
        << data_.nx << (data_.uniform() ? ", uniform" : "") << ": " << what << " at " << i;
  }

  void checkEnds() {
    const int pieces = case_.type == DFSplineWithKnots ? last_ : last_ - 1;
    const auto left = [&](int k) { return piece(0, k, x(0)); };
    const auto right = [&](int k) { return piece(pieces, k, x(last_)); };
    // k and l are the derivatives prescribed at the left and the right end, 1 for a slope and 2
    // for a curvature.
    const auto given = [&](int k, int l) {
      same(left(k), data_.bc[0], 0, "left condition");
      same(right(l), data_.bc[1], last_, "right condition");
    };
    // In these two kinds the derivatives come from equations across the partition; in the others
    // an end can be judged from the values near it.
    const bool global = case_.kind == &natural || case_.kind == &byCurvature;
    switch (data_.bc_type) {
      case 0: {  // the parabola through three values
        // The end slope is (3 * first slope - second slope) / 2; with slopes 1 and 3 it is 0. Both
        // sides are compared doubled, and adding the Sum to itself doubles its size as well.
        Sum twice = left(1);
        twice += left(1);
        return same(twice, 3 * slope(0) - slope(1), 0, "free slope");
      }
      case 1:
        if (data_.nx == 3 && global)  // the three values leave one number free
          return case_.kind == &natural ? same(piece(1, 1, x(1)), 0, 1, "middle slope")
                                        : same(left(3), 0, 0, "c3");
        if (global) {
          // The third derivative does not jump at the first inner breakpoint, so the first two
          // pieces are one cubic; likewise the last two.
          same(left(3), piece(1, 3, x(1)), 0, "no knot left");
          return same(right(3), piece(last_ - 2, 3, x(last_)), last_, "no knot right");
        }
        // For the local kinds the first piece, carried on into the next cell, still meets the
        // third value, and the last piece meets the third from the end.
        same(piece(0, 0, x(2)), y_[2], 0, "no knot left");
        return same(piece(last_ - 1, 0, x(last_ - 2)), y_[last_ - 2], last_, "no knot right");
      case 2:
        same(left(2), 0, 0, "free left end");
        return same(right(2), 0, last_, "free right end");
      case 12:
        return given(1, 1);
      case 36:
        return given(1, 2);
      case 24:
        return given(2, 1);
      case 48:
        return given(2, 2);
      case 64:
        // The periodic form takes one given curvature for both ends, where the other kinds compare
        // the ends with each other.
        if (case_.kind == &byCurvature) {
          same(left(2), data_.bc[0], 0, "curvature at the seam");
          return same(right(2), data_.bc[0], last_, "curvature at the seam");
        }
        same(left(1), right(1), 0, "slope at the seam");
        // With 3 breakpoints just the slopes are compared.
        if (case_.kind == &natural && data_.nx > 3) same(left(2), right(2), 0, "curvature at the seam");
        if (case_.kind == &hermite) same(left(1), data_.bc[0], 0, "slope at the seam");
        return;
      default:
        // Condition 128 gives the value in the middle of the first cell.
        return same(piece(0, 0, (x(0) + x(1)) / 2), data_.bc[0], 0, "middle value");
    }
  }
  double slope(int i) const { return (double(y_[i + 1]) - y_[i]) / (x(i + 1) - x(i)); }

  const Case& case_;
  const SplineData<T>& data_;
  const std::vector<T>& y_;
  const std::vector<T>& c_;
  const int last_;
};

// One generator with a fixed seed for the whole file: the data of a test depends on what has been
// drawn before it, so a test run by itself sees other numbers.
std::mt19937 random_(11);
template <class T>
T real(T low, T high) {
  return std::uniform_real_distribution<T>(low, high)(random_);
}

// Draws input that the library must accept for the row and condition. Uniform partitions keep just
// two ends, about a quarter per breakpoint apart; others grow by steps of 0.25 to 1, so they
// ascend and no cell is tiny.
template <class T>
SplineData<T> someData(const Case& c, std::int64_t bc_type, std::int64_t nx, bool uniform, int ny) {
  SplineData<T> data;
  data.nx = nx, data.order = c.order, data.type = c.type, data.bc_type = bc_type;
  data.ic_type = c.ic_type & 0xff;
  data.bc = {real<T>(-1, 1), real<T>(-1, 1)};
  if (uniform) {
    data.x = {real<T>(-1, 0), T(0.25) * nx};
  } else {
    data.x = {real<T>(-1, 1)};
    while (std::ssize(data.x) < nx) data.x.push_back(data.x.back() + real<T>(0.25, 1));
  }
  const auto x = [&](int i) {
    return uniform ? data.x[0] + (data.x[1] - data.x[0]) * i / (nx - 1) : data.x[i];
  };
  // One slope or curvature for each inner breakpoint, nx - 2 in all.
  if (c.ic_type == 1 || c.ic_type == 2)
    for (int i = 1; i < nx - 1; ++i) data.ic.push_back(real<T>(-1, 1));
  // The list has nx + 1 entries: both ends of the partition and one knot per cell, at 30 to 70
  // percent of it.
  if (c.ic_type & 0x100) {
    data.ic = {x(0)};
    for (int i = 1; i < nx; ++i) data.ic.push_back(x(i - 1) + (x(i) - x(i - 1)) * real<T>(0.3, 0.7));
    // The stored end is taken and not the computed one, which rounding could move off it.
    data.ic.push_back(uniform ? data.x[1] : x(nx - 1));
  }
  for (int j = 0; j < ny; ++j) {
    auto& y = data.y.emplace_back();
    for (int i = 0; i < nx; ++i) y.push_back(real<T>(-1, 1));
    // A periodic spline needs equal values at both ends.
    if (bc_type == 64) y.back() = y.front();
  }
  return data;
}

template <class T>
struct Splines : testing::Test {};
using Types = testing::Types<float, double>;
TYPED_TEST_SUITE(Splines, Types);

TYPED_TEST(Splines, KeepWhatTheyPromise) {
  using T = TypeParam;
  for (const Case& c : cases)
    for (const std::int64_t bc_type : c.conditions)
      for (const std::int64_t nx : {c.least, c.least + 1, c.least + 2, std::int64_t{11}, std::int64_t{700}})
        for (const bool uniform : {false, true}) {
          // A condition on the neighbouring knot needs a third breakpoint, and with two
          // breakpoints both forms of partition consist of the same two numbers.
          if ((nx == 2 && bc_type == 1) || (uniform && nx == 2)) continue;
          SplineData<T> data = someData<T>(c, bc_type, nx, uniform, nx > 100 ? 6 : 3);
          // The run without threads is checked mathematically and then serves as the pattern for
          // the others.
          const auto alone = data.construct(*c.kind);
          ASSERT_EQ(alone.status, 0) << c.kind->name << " " << bc_type;
          for (std::size_t j = 0; j < data.y.size(); ++j)
            Checker<T>(c, data, j, alone.coefficients[j]).check();
          // Later combinations would mostly repeat the message, so the first one with a failure
          // ends the test.
          if (testing::Test::HasFailure()) return;

          for (const std::int64_t layout : {DFStorageColumns, DFStoragePerFunction}) {
            data.layout = layout;
            const auto again = data.construct(
                *c.kind, layout == DFStorageColumns ? &services::shuffled : &services::parallel);
            ASSERT_EQ(again.status, 0);
            // Comparing bytes is stricter than ==, which takes 0 and -0 for equal.
            for (std::size_t j = 0; j < data.y.size(); ++j)
              ASSERT_EQ(std::memcmp(again.coefficients[j].data(), alone.coefficients[j].data(),
                                    sizeof(T) * alone.coefficients[j].size()),
                        0)
                  << c.kind->name << ", condition " << bc_type << ", nx " << nx << ", layout " << layout;
          }
        }
}

// Programs may have exceptions unmasked. Times in nanoseconds are large numbers, whose products floats cannot
// hold.
TYPED_TEST(Splines, RaiseNoFalseFlags) {
  using T = TypeParam;
  for (const Case& c : cases)
    for (const std::int64_t bc_type : c.conditions)
      for (const T scale : {T(1e-7), T(1), T(3e9), T(1e12)})
        for (const bool uniform : {false, true}) {
          if (c.ic_type & 0x100) continue;  // whose ends would have to fit after rounding
          SplineData<T> data = someData<T>(c, bc_type, 700, uniform, 2);
          for (T& x : data.x) x *= scale;
          // The flags are sticky, and making the data may have set some; they are cleared right
          // before the call so that they tell about it alone.
          std::feclearexcept(FE_ALL_EXCEPT);
          ASSERT_EQ(data.construct(*c.kind).status, 0) << c.kind->name << " " << bc_type;
          EXPECT_FALSE(std::fetestexcept(FE_OVERFLOW | FE_INVALID | FE_DIVBYZERO))
              << c.kind->name << ", condition " << bc_type << ", lengths " << scale << ", uniform "
              << uniform;
        }
  // Steep functions beside flat ones, with slopes whose squares are just in range.
  for (const Case& c : cases)
    for (const std::int64_t nx : {12, 700}) {
      SplineData<T> data = someData<T>(c, c.conditions[0], nx, false, 4);
      // Functions 0 and 2 are flat, 1 is steep and 3 ordinary, so that functions handled side by
      // side differ widely.
      for (const int j : {0, 2}) std::ranges::fill(data.y[j], T(0));
      // 1e146 squared is 1e292, and for float 1e16 squared is 1e32; both leave room for slopes a
      // few times larger.
      for (T& y : data.y[1]) y *= sizeof(T) == sizeof(double) ? T(1e146) : T(1e16);
      std::feclearexcept(FE_ALL_EXCEPT);
      ASSERT_EQ(data.construct(*c.kind).status, 0) << c.kind->name;
      EXPECT_FALSE(std::fetestexcept(FE_OVERFLOW | FE_INVALID | FE_DIVBYZERO)) << c.kind->name << " " << nx;
      if (c.kind != &akima) continue;
      // Slopes whose squares nobody needs: numbers as tiny would take many times as long.
      for (auto& y : data.y) std::ranges::fill(y, T(0)), y[5] = sizeof(T) == sizeof(double) ? 1e-160 : 1e-22;
      std::feclearexcept(FE_ALL_EXCEPT);
      data.construct(*c.kind);
      // 1e-160 squared would be 1e-320, below the normal doubles, and 1e-22 squared is below the
      // normal floats; forming such a square would set the flag.
      EXPECT_FALSE(std::fetestexcept(FE_UNDERFLOW)) << nx;
    }
}

// A few values are divided by the lengths of their cells, many are multiplied by the reciprocals.
TYPED_TEST(Splines, LinearSlopesToTheLastBit) {
  using T = TypeParam;
  for (const int nx : {127, 128}) {
    const SplineData<T> data = someData<T>(cases[0], 0, nx, false, 1);
    const std::vector<T> c = data.construct(linear).coefficients[0];
    for (int i = 0; i < nx - 1; ++i) {
      const T difference = data.y[0][i + 1] - data.y[0][i], length = data.x[i + 1] - data.x[i];
      // The two ways round once or twice and can differ in the last bit, so the limit of 128
      // breakpoints is part of the result. The locals are of type T to round just as the library
      // does.
      EXPECT_EQ(c[2 * i + 1], nx < 128 ? difference / length : difference * (1 / length)) << nx << ": " << i;
    }
  }
}

TYPED_TEST(Splines, KnotsLieInTheirCells) {
  using T = TypeParam;
  const int refused = DFStatusNoInternalCond, onlyDouble = sizeof(T) == sizeof(double) ? refused : 0;
  const T nan = NAN, onward = std::nextafter(T(4), T(5));
  // For breakpoints 0 to 4. On a listed partition the end knots must equal the ends exactly; a
  // uniform one computes its breakpoints and tolerates a rounding, so the number after 4 passes
  // and 4.001 does not. 1e-6 is within that allowance for float but not for double. An inner knot
  // on a breakpoint is refused, a NaN inside is let through. Type 12 gives two knots, which may
  // not lie on the ends.
  const struct {
    std::int64_t ic_type;
    std::vector<T> knots;
    int listed, uniform;  // the status on either partition
  } cases[] = {
      {8, {0, 0.5, 1.5, 2.5, 3.5, 4}, 0, 0},
      {8, {T(1e-6), 0.5, 1.5, 2.5, 3.5, 4}, refused, onlyDouble},
      {8, {0, 0.5, 1.5, 2.5, 3.5, onward}, refused, 0},
      {8, {0, 0.5, 1.5, 2.5, 3.5, T(4.001)}, refused, refused},
      {8, {nan, 0.5, 1.5, 2.5, 3.5, nan}, refused, 0},
      {8, {0, 0.5, nan, 2.5, 3.5, 4}, 0, 0},
      {8, {0, 0.5, 1, 2.5, 3.5, 4}, refused, refused},
      {8, {0, 0.5, 2, 2.5, 3.5, 4}, refused, refused},
      {12, {0.5, 3.5}, 0, 0},
      {12, {0, 3.5}, refused, refused},
      {12, {0.5, 4}, refused, refused},
  };
  SplineData<T> data;
  data.nx = 5, data.order = 3, data.type = 1, data.bc_type = 12, data.bc = {0, 0}, data.y = {{1, 2, 3, 2, 1}};
  for (const auto& c : cases) {
    data.ic_type = c.ic_type, data.ic = c.knots;
    data.x = {0, 1, 2, 3, 4};
    EXPECT_EQ(data.construct(quadratic).status, c.listed) << &c - cases;
    data.x = {0, 4};
    EXPECT_EQ(data.construct(quadratic).status, c.uniform) << &c - cases;
  }

  constexpr int nx = 106;  // the roundings of so many steps lead beside the end
  // The 105 steps have length 100 and the knots lie at 50, 150 up to 10450. The reciprocal of 105
  // is not exact in binary, so a computed end can miss 10500, and the given end knot must be
  // accepted all the same.
  data.nx = nx, data.ic_type = 8, data.x = {0, 10500}, data.y = {std::vector<T>(nx, 1)}, data.ic = {0};
  for (int i = 1; i < nx; ++i) data.ic.push_back(100 * i - 50);
  data.ic.push_back(10500);
  EXPECT_EQ(data.construct(quadratic).status, 0);
}

// Threads have a matrix each, or share it when it is so large. Neither shows in the splines.
TEST(NaturalSplines, AreTheSameOnThreads) {
  for (const int nx : {1000, 250000}) {
    SplineData<double> data;
    data.nx = nx, data.x = {0, double(nx)}, data.bc_type = DFBoundaryPeriodic, data.bc = {0, 0};
    data.y.resize(2);
    for (auto& y : data.y) {
      for (int i = 0; i < nx; ++i) y.push_back(real<double>(-1, 1));
      y.back() = y.front();
    }
    EXPECT_EQ(data.construct(natural, &services::parallel).coefficients,
              data.construct(natural).coefficients);
  }
}

// Partitions that do not ascend may leave the derivatives without a solution.
TEST(SingularSplines, AreReported) {
  SplineData<double> flat, back;
  // Every cell of the first has length 0, and the second turns back, giving a cell of length -1.
  flat.nx = 700, flat.x.assign(700, 1), flat.bc_type = 2;
  back.nx = 3, back.x = {0, 1, 0}, back.order = 3, back.type = 1, back.ic_type = 8;
  back.bc_type = 12, back.bc = {0, 0};
  for (const int ny : {1, 2}) {
    flat.y.assign(ny, std::vector<double>(700, 1.0)), back.y.assign(ny, {1, 2, 3});
    for (const auto& result :
         {flat.construct(natural), flat.construct(natural, &services::parallel), back.construct(quadratic)}) {
      EXPECT_EQ(result.status, DFStatusSolverFailed);
      // A failure must not leave half a result behind, whether one function or two were asked for
      // and with threads too.
      EXPECT_TRUE(result.untouched);
    }
  }
}

// Far from 0 a float holds few digits of the distance from a breakpoint to its knot. Which ones they are
// depends on the order of the differences: the first breakpoints, by eights, are rounded before.
TEST(KnotSplines, DistancesFarFromZero) {
  constexpr int nx = 35, eights = 32;
  SplineData<float> data;
  data.nx = nx, data.order = 3, data.type = 1, data.ic_type = 8, data.bc_type = 12, data.bc = {0, 0};
  data.x = {100000, 100026};
  // Formed in float, by the reciprocal and in this order, because the distances below have to
  // carry the same roundings as the library's. Near 100000 floats are 1/128 apart, while half a
  // cell is about 0.38, so a distance has only some 49 steps.
  const float h = (data.x[1] - data.x[0]) * (1 / float(nx - 1));
  data.y = {{}};
  for (int i = 0; i < nx; ++i) data.y[0].push_back(real<float>(-1, 1));
  const std::vector<float> c = data.construct(quadratic).coefficients[0];
  const auto left = [&](int i) {  // from breakpoint i to the knot after it
    const float knot = (i + 0.5F) * h + data.x[0], breakpoint = i * h + data.x[0];
    // In the first 32 the difference is taken between two positions already rounded near 100000;
    // after them the start is subtracted from the knot first, which keeps more digits of i * h.
    return double(i < eights ? knot - breakpoint : (knot - data.x[0]) - i * h);
  };
  const auto right = [&](int i) { return double(((i + 1) * h + data.x[0]) - ((i + 0.5F) * h + data.x[0])); };
  const auto slope = [&](int i) { return double(c[3 * i + 1]); };
  const auto rise = [&](int i) { return double(data.y[0][i + 1] - data.y[0][i]); };
  // Equal values and slopes at both knots, with the curvatures eliminated, leave one equation
  // between three neighbouring slopes and two rises. A distance that is off by a single step
  // changes its terms by about 2 percent, which 1e-5 does not hide. The end breakpoints follow
  // their boundary conditions instead.
  for (int i = 1; i < nx - 1; ++i) {  // pieces join smoothly at the knots around breakpoint i
    const double a = 0.5 / left(i), b = 0.5 / right(i - 1);
    EXPECT_NEAR(
        left(i - 1) * b * (slope(i - 1) + slope(i)) + 2 * slope(i) + right(i) * a * (slope(i) + slope(i + 1)),
        2 * (rise(i - 1) * b + rise(i) * a), 1e-5)
        << i;
  }
}

}  // namespace
