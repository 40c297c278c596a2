// What tests of distributions compare with: chosen uniform numbers, and exact probabilities.
#pragma once
#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <numeric>

#include "tests/support/stream.hpp"

// A generator that hands out `numbers` again and again and notes what it is asked for.
struct Chosen {
  static inline std::vector<double> numbers;
  static inline std::vector<int> asked;
  static inline std::size_t next;

  template <class T>
  static std::int32_t hand(StreamHeader*, std::int32_t n, T* r, T a, T b) {
    asked.push_back(n);
    if (numbers.empty()) return -77;
    for (int k = 0; k < n; ++k) r[k] = a + (b - a) * static_cast<T>(numbers[next++ % numbers.size()]);
    return 0;
  }
  static std::int32_t init(std::int32_t, StreamHeader*, std::int32_t, const std::uint32_t*) { return 0; }

  static Stream stream(std::vector<double> chosen) {
    static const int id = [] {
      const BrngProperties row{sizeof(StreamHeader) + 16,
                               1,
                               1,
                               4,
                               32,
                               init,
                               hand<float>,
                               hand<double>,
                               [](StreamHeader*, std::int32_t, void*) { return -78; }};
      return __eboRegisterBrng(&row);
    }();
    numbers = std::move(chosen);
    asked.clear();
    next = 0;
    return Stream(id);
  }
};

// The sum of (observed - expected)^2 / expected is exceeded by chance once in a million times.
inline void expectChiSquare(const std::vector<double>& observed, const std::vector<double>& expected,
                            const char* what) {
  double statistic = 0, o = 0, e = 0;
  int cells = -1;
  for (std::size_t k = 0; k < expected.size(); ++k) {  // neighbours are joined until they count
    o += observed[k];
    e += expected[k];
    if (e < 20 && k + 1 < expected.size()) continue;
    if (e > 0) statistic += (o - e) * (o - e) / e;
    cells += e > 0;
    o = e = 0;
  }
  ASSERT_GT(cells, 0) << what;
  EXPECT_LT(statistic, cells + 4.8 * std::sqrt(2.0 * cells) + 15) << what << ", " << cells << " cells";
}

// Results of a continuous distribution, each put through its distribution function.
template <class T>
void expectDistribution(const std::vector<T>& r, const std::function<double(double)>& cdf, const char* what) {
  constexpr int cells = 500;
  std::vector<double> observed(cells), expected(cells, double(r.size()) / cells);
  for (const double x : r) {
    const double u = cdf(x);
    ASSERT_TRUE(u >= 0 && u <= 1) << what << ' ' << x;
    ++observed[std::min(cells - 1, int(u * cells))];
  }
  expectChiSquare(observed, expected, what);
}

// Results of a distribution over integers, with the logarithm of its probabilities on [first, last].
inline void expectShares(const std::vector<std::int32_t>& r, int first, int last,
                         const std::function<double(double)>& logarithm, const char* what) {
  const auto [lowest, highest] = std::minmax_element(r.begin(), r.end());
  ASSERT_GE(*lowest, first) << what;
  ASSERT_LE(*highest, last) << what;
  const int from = std::max<std::int64_t>(first, *lowest - std::int64_t{100}),
            to = std::min<std::int64_t>(last, *highest + std::int64_t{100});
  std::vector<double> observed(to - from + 1), expected(to - from + 1);
  for (const int x : r) ++observed[x - from];
  for (int x = from; x <= to; ++x) expected[x - from] = r.size() * std::exp(logarithm(x));
  expectChiSquare(observed, expected, what);
}
