// Failures before a number of successes, on both sides of every change of method.
#include <cstring>

#include "tests/support/distribution.hpp"

namespace {

constexpr int many = 1000000;

double lnProbability(double a, double p, double k) {
  return lgammal(k + static_cast<long double>(a)) - lgammal(a) - lgammal(k + 1.0L) +
         a * std::log(static_cast<long double>(p)) + k * log1pl(-p);
}

std::vector<std::int32_t> draw(StreamHeader* stream, int n, double a, double p) {
  std::vector<std::int32_t> r(n);
  EXPECT_EQ(_eboiRngNegbinomial(0, stream, n, r.data(), a, p), 0);
  return r;
}

std::string text(double a, double p) {
  return "a " + std::to_string(a) + ", q/p " + std::to_string(1 / p - 1);
}

}  // namespace

TEST(NegativeBinomial, HasItsDistribution) {
  const std::pair<double, double> table[] = {
      {0.5, 0.3},    {1, 0.5},
      {3.7, 0.2},    {0.01, 0.001},
      {100.99, 0.5},  // modes of 99 and 100
      {101, 0.5},    {1e10, 1 - 1.01e-8},
      {5, 0.03},   // 0 used to come thousands of times too often,
      {2, 0.001},  // and these were nonsense, since the hat reached below 0.
      {1.2, 0.001},  {2.3, 0.001},
      {3, 0.01},     {1000, 0.5},
      {1e6, 0.95},   {6, 1e-4},  // means below 65536 and above
      {7, 1e-4},     {1e6, 0.5},
  };
  for (const auto& [a, p] : table)
    expectShares(
        draw(Stream(BrngMT19937, {1}), many, a, p), 0, INT32_MAX,
        [a = a, p = p](double k) { return lnProbability(a, p, k); }, text(a, p).c_str());
}

// Here the values are too many to count each.
TEST(NegativeBinomial, HasItsDistributionForLargeMeans) {
  for (const auto& [a, p] : {std::pair(5.0, 5e-7), {4.0, 2e-7}, {1.5, 1e-7}, {1e9, 0.5}, {1e7, 0.1}}) {
    std::vector<std::int32_t> r = draw(Stream(BrngMT19937, {1}), many, a, p);
    const auto [lowest, highest] = std::minmax_element(r.begin(), r.end());
    const int shift = std::max(0, std::ilogb((*highest - *lowest) / 2000.0));
    for (std::int32_t& x : r) x >>= shift;
    const double size = std::ldexp(1.0, shift);
    expectShares(
        r, 0, INT32_MAX,
        [&, a = a, p = p](double k) { return lnProbability(a, p, (k + 0.5) * size - 0.5) + std::log(size); },
        text(a, p).c_str());
  }
  // As large means go to infinity, the distribution becomes a gamma distribution.
  for (const double a : {0.5, 1.0, 1 + 1e-6}) {
    std::vector<double> r(many);
    const auto counts = draw(Stream(BrngMT19937, {1}), many, a, 4e-8);
    for (int k = 0; k < many; ++k) r[k] = (counts[k] + 0.5) * 4e-8;
    expectDistribution(
        r, [=](double x) { return a < 1 ? std::erf(std::sqrt(x)) : 1 - std::exp(-x); },
        text(a, 4e-8).c_str());
  }
}

// Values beyond the table may be millions of terms away, and are yet those that adding them up would find.
TEST(NegativeBinomial, FindsValuesBeyondTheTable) {
  for (const auto& [a, p] : {std::pair(0.5, 1e-6), {1.0, 1e-5}, {2.5, 0.02}, {0.01, 1e-3}, {90.0, 0.6}}) {
    std::vector<double> u(200);
    for (int k = 0; k < 200; ++k) u[k] = (k + 0.5) / 200;
    u.insert(u.end(), {1 - 1e-4, 1 - 1e-7, 1 - 1e-9});
    const auto r = draw(Chosen::stream(u), u.size(), a, p);
    long double term = powl(p, a), sum = term;
    for (std::size_t i = 0, k = 0; i < u.size(); ++i) {
      for (; sum <= u[i]; sum += term) {
        term *= (1 - static_cast<long double>(p)) * (a + k) / (k + 1);
        ++k;
      }
      // The table's last term is known to 14 digits.
      EXPECT_NEAR(r[i], k, 3e-14 / term + 1e-3) << text(a, p) << ", u " << u[i];
    }
  }
}

// Few numbers are found by another way than many. It must not show, not even where one value ends: there the
// last digits of a sum decide.
TEST(NegativeBinomial, FindsTheSameValuesOneByOne) {
  constexpr int count = 500;
  for (const auto& [a, p] : {std::pair(0.01, 1e-3), {0.5, 1e-5}, {0.5, 1e-8}, {1.0, 1e-5}, {2.0, 0.012}}) {
    std::vector<double> low(count), high(count);
    for (int k = 0; k < count; ++k) high[k] = (1 + (low[k] = (k + 0.5) / count)) / 2;
    const auto last = draw(Chosen::stream(low), count, a, p);
    for (int round = 0; round < 60; ++round) {
      std::vector<double> middle(count);
      for (int k = 0; k < count; ++k) middle[k] = (low[k] + high[k]) / 2;
      const auto values = draw(Chosen::stream(middle), count, a, p);
      for (int k = 0; k < count; ++k) (values[k] > last[k] ? high : low)[k] = middle[k];
    }
    std::vector<double> u;
    for (int k = 0; k < count; ++k)
      for (const double distance : {0.0, 1e-15, 1e-13, 1e-11}) {
        u.push_back(low[k] - distance);
        u.push_back(high[k] + distance);
      }
    const auto all = draw(Chosen::stream(u), u.size(), a, p);
    const Stream one = Chosen::stream(u);
    for (std::size_t k = 0; k < u.size(); ++k)
      ASSERT_EQ(draw(one, 1, a, p)[0], all[k]) << text(a, p) << ", u " << u[k];
  }
}

TEST(NegativeBinomial, TakesEveryUniformNumber) {
  EXPECT_EQ(draw(Chosen::stream({0, 1}), 2, 2, 0.5)[0], 0);
  EXPECT_LT(draw(Chosen::stream({0, 1}), 2, 2, 0.5)[1], 80);
  // Zeros in the tails, then the middle
  for (const double p : {0.3, 1e-4, 1e-7})
    for (const double tail : {0.9, 0.9999})
      for (const int x : draw(Chosen::stream({tail, 0, 0.3, 0.1}), 4, 50, p))
        EXPECT_NEAR(x * p, 50 * (1 - p), 12);
  std::int32_t r;
  EXPECT_EQ(_eboiRngNegbinomial(0, Chosen::stream({}), 1, &r, 2, 0.5), -77);
  EXPECT_EQ(_eboiRngNegbinomial(0, Chosen::stream({}), 1, &r, 200, 0.5), -77);
}

TEST(NegativeBinomial, KeepsItsSetUp) {
  const Stream used(BrngMT19937, {1});
  for (const auto& [a, p] : {std::pair(2.0, 0.5), {200.0, 0.5}, {200.0, 0.4}, {200.0, 1e-6}, {3.0, 0.5}}) {
    draw(used, 0, a, p);
    EXPECT_EQ(draw(Stream(used), 1000, a, p), draw(Stream(BrngMT19937, {1}), 1000, a, p));
    ASSERT_EQ(__eboGetNumChunks(used), 1);
    ASSERT_EQ(static_cast<StreamHeader*>(used)->chunks->size, 1328u);

    std::vector<char> image(__eboGetStreamSize(used));
    ASSERT_EQ(__eboSaveStreamM(used, image.data()), 0);
    StreamHeader* loaded;
    ASSERT_EQ(__eboLoadStreamM(&loaded, image.data()), 0);
    EXPECT_EQ(draw(Stream(loaded), 1000, a, p), draw(Stream(used), 1000, a, p));
    for (const int at : {0, 8, 16, 24}) {
      std::vector<char> damaged = image;
      const double nonsense = -1e30;
      std::memcpy(&damaged[damaged.size() - 1328 + at], &nonsense, sizeof nonsense);
      EXPECT_EQ(__eboLoadStreamM(&loaded, damaged.data()), RngStatusBadMemoryImage)
          << text(a, p) << " at " << at;
    }
  }
}
