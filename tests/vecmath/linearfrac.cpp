/*
 * Checks a vector function that computes (scaleA * x + shiftA) / (scaleB * y + shiftB). A constant
 * for float and one for double pair the plain entry with the one that takes increments, and
 * templates run the same expectations on both. They cover ordinary fractions, extreme
 * denominators, vectors that may be null and subnormal numbers; the last test changes the mode and
 * has to switch flushing off again.
 */
#include <immintrin.h>

#include "tests/support/two_arguments.hpp"

namespace {

template <class T>
struct Entries {
  void (*unit)(int, const T*, const T*, T, T, T, T, T*);
  void (*strided)(int, const T*, int, const T*, int, T, T, T, T, T*, int);
};
constexpr Entries<float> floats = {_arqsLinearFrac, _arqsLinearFracI};
constexpr Entries<double> doubles = {_arqdLinearFrac, _arqdLinearFracI};

template <class T>
void expectFractions(const Entries<T>& f) {
  const auto [x, y] = randomWithin<T>(9, 1000);
  const int n = x.size();
  std::vector<T> r(n), strided(2 * n);
  f.unit(n, x.data(), y.data(), 2, 3, -5, 7, r.data());
  // The pointer names the element used first, so with an increment of -1 it starts at y[n - 1].
  // Results go to even places, hence the 2 * n elements.
  f.strided(n, x.data(), 1, y.data() + n - 1, -1, 2, 3, -5, 7, strided.data(), 2);  // y backwards
  for (int i = 0; i < n; ++i) {
    ASSERT_EQ(r[i], (2 * x[i] + 3) / (-5 * y[i] + 7)) << x[i] << ", " << y[i];
    ASSERT_EQ(strided[2 * i], (2 * x[i] + 3) / (-5 * y[n - 1 - i] + 7));
  }
}
TEST(LinearFrac, Fractions) {
  expectFractions(floats);
  expectFractions(doubles);
}

// What a division by an estimate of the reciprocal would get wrong
template <class T>
void expectExtremeDenominators(const Entries<T>& f, T ofZero) {
  using Limits = std::numeric_limits<T>;
  const T tiny = Limits::denorm_min(), most = Limits::max(), infinity = Limits::infinity();
  // 1 / tiny overflows and 1 / most is subnormal, so a product with the reciprocal would miss the
  // results 3 and 1.
  for (const auto& c : std::vector<Listed<T>>{{1, infinity, 0},
                                              {-3, -infinity, 0},
                                              {3 * tiny, tiny, 3},
                                              {most, most, 1},
                                              {most / 4, -most / 2, T{-0.5}},
                                              {1, 0, ofZero}}) {
    T r;
    f.unit(1, &c.x, &c.y, 1, 0, 1, 0, &r);
    EXPECT_TRUE(std::isnan(c.result) ? std::isnan(r) : r == c.result) << c.x << " / " << c.y << " gave " << r;
  }
}
TEST(LinearFrac, ExtremeDenominators) {
  expectExtremeDenominators<float>(floats, NAN);
  expectExtremeDenominators<double>(doubles, INFINITY);
}

// Without increments a vector with a scale of 0 is not read; with increments it counts.
template <class T>
void expectUnread(const Entries<T>& f) {
  const T x[] = {1.5, 2.5, -4}, nothing[] = {INFINITY, NAN, INFINITY};
  T r[3];
  // With a scale of 0 for y the denominator is -4 alone: (2 * 1.5 + 1) / -4 = -1.
  f.unit(3, x, nullptr, 2, 1, 0, -4, r);
  EXPECT_EQ(std::vector<T>(r, r + 3), (std::vector<T>{-1, -1.5, 1.75}));
  f.unit(3, nullptr, x, 0, 6, 2, 1, r);
  EXPECT_EQ(std::vector<T>(r, r + 3), (std::vector<T>{1.5, 1, 6 / T{-7}}));
  // The denominator has to stay -0: adding 0 * y for a positive y would make it +0 and turn the
  // infinities around.
  f.unit(3, x, nullptr, 1, 0, 0, -T{0}, r);
  EXPECT_EQ(std::vector<T>(r, r + 3), (std::vector<T>{-INFINITY, -INFINITY, INFINITY}));
  // 0 * INFINITY and 0 * NAN are NaN. The result increment of 0 puts the three results on r[0],
  // and whichever comes last is NaN.
  f.strided(3, x, 1, nothing, 1, 2, 1, 0, 4, r, 0);
  EXPECT_TRUE(std::isnan(r[0]));
}
TEST(LinearFrac, UnreadVectors) {
  expectUnread(floats);
  expectUnread(doubles);
}

// Whether subnormal numbers count as zeros is a matter of the mode for floats; for doubles they never do.
// What the caller has set for himself is of no account.
template <class T>
T tinyFraction(const Entries<T>& f, T x, T y, T scaleB) {
  T r;
  const unsigned before = _mm_getcsr();
  // Sets flush-to-zero and denormals-are-zero in the processor's control register. The old value
  // returns before the caller compares, because with these bits set 1e-40f would equal 0.
  _mm_setcsr(before | 0x8040);
  f.unit(1, &x, &y, 1, 0, scaleB, 1, &r);
  _mm_setcsr(before);
  return r;
}
TEST(LinearFrac, SubnormalNumbers) {
  EXPECT_EQ(tinyFraction(floats, 1e-40f, 0.0f, 1.0f), 1e-40f);
  // 2^-1060 is subnormal; taken as zero it would give 1 instead of about 1 - 8.1e-12.
  EXPECT_EQ(tinyFraction(doubles, 1.0, 1e308, 0x1p-1060), 1 / (1e308 * 0x1p-1060 + 1));
  _arqSetMode(FTZDAZ_ON);
  EXPECT_EQ(tinyFraction(floats, 1e-40f, 0.0f, 1.0f), 0);
  EXPECT_EQ(tinyFraction(doubles, 1e-310, 0.0, 1.0), 1e-310);
  _arqSetMode(FTZDAZ_OFF);
}

}  // namespace
