// Floor, logarithm, square root, selection and sorting.
#include <algorithm>
#include <random>

#include "tests/support/accuracy.hpp"
#include "zyn_stats.h"

namespace {

// Holds the scalar routines to exact or nearly exact answers: floor, square root and logarithm by
// bit patterns, equality or error in units in the last place, sorting and selection by agreement
// with std::sort. arrays builds the inputs and expectSorting puts them through the three routines
// of one precision, so doubles and floats meet the same checks. Keys that are NaN have a test of
// their own, which asks only that none is lost.
TEST(StatsScalar, Floor) {
  const double inf = INFINITY;
  const double cases[][2] = {{2.5, 2},
                             {-2.5, -3},
                             {0.3, 0.0},
                             {-0.3, -1},
                             {-0.0, -0.0},
                             {inf, inf},
                             {-inf, -inf},
                             {0x1p53, 0x1p53},
                             {0x1p51 + 0.5, 0x1p51},
                             {-0x1p51 - 0.5, -0x1p51 - 1}};
  // Bits are compared because -0.0 == 0.0 would hide a lost sign.
  for (const auto& [x, floor] : cases) EXPECT_EQ(bits(__ebodFloor(x)), bits(floor)) << x;
  EXPECT_TRUE(std::isnan(__ebodFloor(std::numeric_limits<double>::signaling_NaN())));
}

TEST(StatsScalar, SquareRoot) {
  EXPECT_EQ(__ebodSqrt(2), std::sqrt(2.0));
  EXPECT_EQ(bits(__ebodSqrt(-0.0)), bits(-0.0));
  EXPECT_TRUE(std::isnan(__ebodSqrt(-1)));
}

TEST(StatsScalar, Logarithm) {
  const auto apply = [](int n, const double* x, double* y) { std::transform(x, x + n, y, __ebodLn); };
  const auto exact = [](const Real& x) { return log(x); };
  EXPECT_TRUE(within(
      0.6, worstError<double>(apply, spread(0x1p-1074, std::numeric_limits<double>::max(), 400000), exact)));
  // Near 1 the logarithm passes through zero, so even a tiny absolute error is many units in the
  // last place.
  EXPECT_TRUE(within(0.6, worstError<double>(apply, even(0.9, 1.1, 200000), exact)));
  EXPECT_EQ(bits(__ebodLn(1)), 0u);
  // Zero gives a finite result, the logarithm of the smallest subnormal number: -1074 * ln 2 is
  // about -744.44.
  EXPECT_EQ(__ebodLn(0), -744.4400719213812);
  EXPECT_EQ(__ebosLn(0.3f), static_cast<float>(__ebodLn(0.3f)));
}

// Sorted, reversed, all alike, few values, two runs, random: each around the lengths where the method
// changes.
template <class T>
std::vector<std::vector<T>> arrays() {
  std::mt19937 random(1);
  std::vector<std::vector<T>> all;
  for (const int n : {0, 1, 2, 6, 7, 8, 9, 100, 5000})
    for (int kind = 0; kind < 6; ++kind) {
      std::vector<T> a(n);
      for (int i = 0; i < n; ++i) {
        // The fifth kind rises and then falls: for n = 7 it is 0 1 2 3 3 2 1.
        const int values[] = {i, -i, 3, int(random() % 5), std::min(i, n - i), int(random())};
        a[i] = static_cast<T>(values[kind]);
      }
      all.push_back(a);
    }
  return all;
}

template <class T>
void expectSorting(auto sort, auto sortStep, auto select) {
  std::mt19937 random(2);
  for (const std::vector<T>& a : arrays<T>()) {
    const std::int64_t n = a.size();
    // Keys are whole numbers, so a 0.5 in the gaps that gets moved or overwritten shows up in the
    // comparison.
    std::vector<T> sorted = a, ours = a, spaced(3 * n, T(0.5)), expected = spaced;
    std::sort(sorted.begin(), sorted.end());
    EXPECT_EQ(sort(n, ours.data()), 0);
    EXPECT_EQ(ours, sorted);
    for (std::int64_t i = 0; i < n; ++i) spaced[3 * i] = a[i], expected[3 * i] = sorted[i];
    EXPECT_EQ(sortStep(n, spaced.data(), 3), 0);
    EXPECT_EQ(spaced, expected);
    // An empty array has no rank to select, and random() % n would divide by zero.
    if (n == 0) continue;
    for (const std::int64_t k : {std::int64_t{0}, n / 2, n - 1, std::int64_t(random() % n)}) {
      ours = a;
      EXPECT_EQ(select(n, ours.data(), k), sorted[k]);
      EXPECT_EQ(ours[k], sorted[k]);
      // Selection may leave the other keys in any order; sorting them shows that they are still
      // the same keys.
      std::sort(ours.begin(), ours.end());
      EXPECT_EQ(ours, sorted);
    }
  }
}

TEST(StatsScalar, Sorting) {
  expectSorting<double>(__ebodQSort, __ebodQSortStep, __ebodQSortSelect);
  expectSorting<float>(__ebosQSort, __ebosQSortStep, __ebosQSortSelect);
}

TEST(StatsScalar, SortingSurvivesNaNs) {
  std::mt19937 random(3);
  for (int n = 1; n < 200; ++n) {
    std::vector<double> a(n);
    for (double& x : a) x = random() % 3 ? random() % 10 : NAN;
    const auto nans = std::count_if(a.begin(), a.end(), [](double x) { return std::isnan(x); });
    __ebodQSort(n, a.data());
    __ebodQSortSelect(n, a.data(), n / 2);
    EXPECT_EQ(std::count_if(a.begin(), a.end(), [](double x) { return std::isnan(x); }), nans);
  }
}

}  // namespace
