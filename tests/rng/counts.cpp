// Counts: binomial, multinomial and Poisson numbers against exact probabilities, on both sides of every
// change of method.
#include <algorithm>
#include <cfenv>
#include <thread>

#include "tests/support/distribution.hpp"

namespace {

constexpr int many = 1000000;

double lnFactorial(double n) { return std::lgamma(n + 1); }
double lnBinomial(double n, double p, double k) {
  return lnFactorial(n) - lnFactorial(k) - lnFactorial(n - k) + k * std::log(p) + (n - k) * std::log1p(-p);
}
double lnPoisson(double mean, double k) { return k * std::log(mean) - mean - lnFactorial(k); }

struct Trials {
  int n;
  double p;
};

}  // namespace

TEST(Binomial, HasItsDistribution) {
  const Trials table[] = {{1, 0.5},       {5, 0.01},       {20, 0.7},     {59, 0.5},   {1000000, 2e-5},
                          {60, 0.5},      {100, 0.4},      {100, 0.6},    {1000, 0.3}, {65535, 0.001},
                          {65536, 0.001}, {1000000, 1e-4}, {1000000, 0.5}};
  for (const auto& [n, p] : table) {
    std::vector<std::int32_t> r(many);
    ASSERT_EQ(_eboiRngBinomial(0, Stream(BrngMT19937, {1}), many, r.data(), n, p), 0);
    const std::string what = "n " + std::to_string(n) + ", p " + std::to_string(p);
    expectShares(
        r, 0, n, [n = n, p = p](double k) { return lnBinomial(n, p, k); }, what.c_str());
  }
}

TEST(Binomial, TakesEveryUniformNumber) {
  std::int32_t r[3];
  ASSERT_EQ(_eboiRngBinomial(0, Chosen::stream({0, 0.5, 1}), 3, r, 20, 0.3), 0);
  EXPECT_EQ(r[0], 0);
  EXPECT_EQ(r[1], 6);
  EXPECT_EQ(r[2], 20);
  // In pairs: the triangle's middle, a tail that never ends, the middle again
  ASSERT_EQ(_eboiRngBinomial(0, Chosen::stream({0.1, 0.5, 0.999, 0}), 2, r, 1000, 0.3), 0);
  EXPECT_EQ(r[0], r[1]);
  EXPECT_NEAR(r[0], 300, 40);
  ASSERT_EQ(_eboiRngBinomial(0, Chosen::stream({}), 1, r, 0, 0.3), 0);
  EXPECT_EQ(r[0], 0);
  EXPECT_EQ(_eboiRngBinomial(0, Chosen::stream({}), 1, r, 5, 0.3), -77);
}

// Once in 30 million, numbers of many trials and a small mean used to lie at 304.
TEST(Binomial, HasThinTails) {
  constexpr int count = 100000, from = 30;
  for (const auto& [n, p] : {Trials{1000000000, 1e-8}, {1000000, 1e-5}}) {
    const auto logarithm = [n = n, p = p](double k) { return lnBinomial(n, p, k); };
    double tail = 0;
    for (int k = 100; k >= from; --k) tail += std::exp(logarithm(k));
    std::vector<double> u(count);  // evenly over the numbers that give `from` or more
    for (int k = 0; k < count; ++k) u[k] = 1 - tail * (k + 0.5) / count;
    std::vector<std::int32_t> r(count);
    ASSERT_EQ(_eboiRngBinomial(0, Chosen::stream(u), count, r.data(), n, p), 0);
    expectShares(
        r, from, n, [&](double k) { return logarithm(k) - std::log(tail); }, std::to_string(n).c_str());
  }
}

// The set-up of such parameters would lead outside of its table.
TEST(Counts, RefuseWhatIsNoProbability) {
  std::int32_t r[10];
  const Stream stream(BrngMT19937, {1});
  for (const double p : {double(NAN), -0.5, 1.5, double(INFINITY)}) {
    r[9] = 1;
    EXPECT_EQ(_eboiRngBinomial(0, stream, 10, r, 0, p), 0);
    EXPECT_EQ(r[9], 0);
    for (const int trials : {10, 1000, 1000000})
      EXPECT_EQ(_eboiRngBinomial(0, stream, 10, r, trials, p), RngStatusBadArgument) << trials << ' ' << p;
    for (const double a : {0.5, 3.0, 300.0})
      EXPECT_EQ(_eboiRngNegbinomial(0, stream, 10, r, a, p), RngStatusBadArgument) << a << ' ' << p;
  }
  EXPECT_EQ(_eboiRngBinomial(0, stream, 10, r, -1000, 0.5), RngStatusBadArgument);
}

// Few numbers do without the table of ratios.
TEST(Binomial, GivesTheSameHoweverARequestIsSplit) {
  for (const auto& [n, p] : {Trials{1000, 0.3}, {1000000, 4e-5}, {1000000, 0.999}, {1000000000, 0.3}}) {
    const Stream whole(BrngMT19937, {1}), split(whole);
    std::vector<std::int32_t> all(100000), parts(all);
    ASSERT_EQ(_eboiRngBinomial(0, whole, all.size(), all.data(), n, p), 0);
    for (std::size_t k = 0, part; k < parts.size(); k += part) {
      part = std::min(1 + k % 5, parts.size() - k);
      ASSERT_EQ(_eboiRngBinomial(0, split, part, &parts[k], n, p), 0);
    }
    EXPECT_EQ(all, parts) << n << ' ' << p;
  }
}

// A single number of new parameters does without the table or the hat that the same call for several makes.
TEST(Counts, AreTheSameWhenParametersChangeAtEachCall) {
  const auto expectTheSame = [](const auto& stream, const auto& draw) {
    const Stream other(stream());
    std::int32_t one, several[4];
    ASSERT_EQ(draw(other, 4, several, 0), 0);
    ASSERT_EQ(draw(other, 1, &one, 1), 0);
    ASSERT_EQ(draw(Stream(stream()), 1, &one, 0), 0);
    EXPECT_EQ(one, several[0]);
  };
  // Next to cumulative probabilities, the last digits of a table decide.
  const auto expectTheSameNextToSums = [&](const auto& logarithm, const auto& draw) {
    double sum = 0;
    for (int k = 0; k < 40; ++k) {
      sum += std::exp(logarithm(k));
      for (int ulps = -40; ulps <= 40; ++ulps)
        expectTheSame([&] { return Chosen::stream({std::clamp(sum + ulps * 0x1p-53, 0.0, 1.0)}); }, draw);
    }
  };
  for (const auto& [n, p] : {Trials{50, 0.3}, {58, 0.5}, {1000000, 2e-5}}) {
    SCOPED_TRACE(std::to_string(n) + " trials");
    expectTheSameNextToSums([&](double k) { return lnBinomial(n, p, k); },
                            [&](const Stream& s, int count, std::int32_t* r, int more) {
                              return _eboiRngBinomial(0, s, count, r, n + more, p);
                            });
  }
  for (const double mean : {0.1, 3.0, 20.5}) {
    SCOPED_TRACE("mean " + std::to_string(mean));
    expectTheSameNextToSums([&](double k) { return lnPoisson(mean, k); },
                            [&](const Stream& s, int count, std::int32_t* r, int more) {
                              return _eboiRngPoisson(0, s, count, r, mean + more);
                            });
  }
  for (std::uint32_t seed = 0; seed < 20000; ++seed)
    expectTheSame([&] { return Stream(BrngPhilox4x32x10, {seed}); },
                  [&](const Stream& s, int count, std::int32_t* r, int more) {
                    return _eboiRngBinomial(0, s, count, r, 70 + seed % 3000 + more, 0.45);
                  });
}

// Numbers depend on their stream alone, even where two probabilities become the same float.
TEST(Binomial, DoesNotDependOnOtherStreams) {
  const std::pair p(0.77767812392037317, 0.77767813092803462);
  std::int32_t r, results[2][4];
  for (const double before : {0.1, p.first}) {
    const Stream stream(BrngMT19937, {233435});
    ASSERT_EQ(_eboiRngBinomial(0, Stream(BrngMT19937, {1}), 1, &r, 49062, before), 0);
    for (int k = 0; k < 4; ++k)
      ASSERT_EQ(_eboiRngBinomial(0, stream, 1, &results[before > 0.5][k], 49062, k % 2 ? p.second : p.first),
                0);
  }
  EXPECT_TRUE(std::ranges::equal(results[0], results[1]));
}

// The last set-up for large numbers is remembered from call to call.
using Draw = int (*)(StreamHeader* s, int n, std::int32_t* r, int which);
constexpr Draw ofLargeNumbers[] = {
    [](auto* s, int n, auto* r, int which) { return _eboiRngPoisson(0, s, n, r, 1e6 + which); },
    [](auto* s, int n, auto* r, int which) { return _eboiRngNegbinomial(0, s, n, r, 50 + which, 1e-4); },
    [](auto* s, int n, auto* r, int which) {
      constexpr std::int32_t half = 50000000;
      return _eboiRngHypergeometric(0, s, n, r, 2 * half, half, half / 5 << which);
    }};
TEST(Counts, TakeTurns) {
  constexpr std::int32_t n = 200;
  for (const Draw draw : ofLargeNumbers) {
    const Stream streams[] = {Stream(BrngMT19937, {1}), Stream(BrngMT19937, {2})};
    std::int32_t all[2][n], turns[2][n];
    for (const int which : {0, 1}) ASSERT_EQ(draw(Stream(streams[which]), n, all[which], which), 0);
    for (int k = 0; k < n; ++k)
      for (const int which : {0, 1}) ASSERT_EQ(draw(streams[which], 1, &turns[which][k], which), 0);
    EXPECT_TRUE(std::ranges::equal(all[0], turns[0]) && std::ranges::equal(all[1], turns[1]));
  }
}

// It is gone when later destructors of the thread draw.
TEST(Counts, MayBeDrawnWhileAThreadEnds) {
  struct Late {
    const Stream stream{BrngMT19937, {1}};
    ~Late() { drawAll(); }
    void drawAll() const {
      std::int32_t r;
      for (const Draw draw : ofLargeNumbers)
        for (const int which : {0, 1}) EXPECT_EQ(draw(stream, 1, &r, which), 0);
    }
  };
  std::thread([] {
    static thread_local const Late late;
    late.drawAll();
  }).join();
}

// It must last while it is used: a stream's callback may draw such numbers too.
TEST(Counts, MayBeDrawnByCallbacks) {
  static Draw also;
  static double u;
  const auto refill = [](StreamHeader*, std::int32_t* size, double* buffer, std::int32_t* wanted,
                         std::int32_t*, std::int32_t* start) {
    std::int32_t r;
    if (also) also(Stream(BrngMT19937, {1}), 1, &r, 1);
    for (int i = 0; i < *wanted; ++i) buffer[(*start + i) % *size] = u = std::fmod(u + 0.6180339887, 1);
    return *wanted;
  };
  for (const Draw draw : ofLargeNumbers) {
    std::int32_t results[2][100];
    for (const bool nested : {false, true}) {
      double buffer[8];
      StreamHeader* made = nullptr;
      ASSERT_EQ(__ebodNewAbstractStream(&made, 8, buffer, 0, 1, refill), 0);
      u = 0;
      also = nested ? draw : nullptr;
      ASSERT_EQ(draw(Stream(made), 100, results[nested], 0), 0);
    }
    EXPECT_TRUE(std::ranges::equal(results[0], results[1]));
  }
}

// Callers may have exceptions trap. The mode is 31, nearer to 0 than the ratios reach.
TEST(Binomial, DividesByNoZero) {
  std::int32_t r;
  std::feclearexcept(FE_ALL_EXCEPT);
  ASSERT_EQ(_eboiRngBinomial(0, Stream(BrngMT19937, {1}), 1, &r, 100, 0.31), 0);
  EXPECT_EQ(std::fetestexcept(FE_DIVBYZERO | FE_INVALID), 0);
}

// Both methods keep their set-up in one place, and one knows its parameters only as floats.
TEST(Binomial, KeepsSetUpsApart) {
  const double above = 0.4838709677419355, below = 0.4838709533214569;  // means of 30 and a little less
  for (const auto& [first, second] : {std::pair(above, below), {below, above}}) {
    const Stream used(BrngMT19937, {1}), fresh(used);
    std::vector<std::int32_t> r(1000), expected(1000);
    ASSERT_EQ(_eboiRngBinomial(0, used, 0, r.data(), 62, first), 0);
    ASSERT_EQ(_eboiRngBinomial(0, used, 1000, r.data(), 62, second), 0);
    ASSERT_EQ(_eboiRngBinomial(0, fresh, 1000, expected.data(), 62, second), 0);
    EXPECT_EQ(r, expected);
  }
}

TEST(Poisson, HasItsDistribution) {
  std::vector<std::int32_t> r(many);
  for (const double mean : {1e-3, 0.7, 5.0, 26.99, 27.0, 50.0, 100.0, 101.0, 1000.0, 65535.0, 65536.0, 1e6}) {
    ASSERT_EQ(_eboiRngPoisson(0, Stream(BrngMT19937, {1}), many, r.data(), mean), 0);
    expectShares(
        r, 0, INT32_MAX, [=](double k) { return lnPoisson(mean, k); }, std::to_string(mean).c_str());
  }
}

// Next to a whole mean, the hat used to lie below the distribution on the right: from 47 on, numbers of the
// first mean were 1.5 % too rare.
TEST(Poisson, HasItsTailsBelowWholeMeans) {
  for (const auto& [mean, from] : {std::pair(36.99, 47), {99.99, 117}}) {
    double tail = 0;
    for (int k = 4 * from; k >= from; --k) tail += std::exp(lnPoisson(mean, k));
    const Stream stream(BrngMT19937, {1});
    std::vector<std::int32_t> r(many);
    double inTail = 0, all = 0;
    for (int times = 0; times < 20; ++times, all += many) {
      ASSERT_EQ(_eboiRngPoisson(0, stream, many, r.data(), mean), 0);
      inTail += std::count_if(r.begin(), r.end(), [from = from](int x) { return x >= from; });
    }
    expectChiSquare({all - inTail, inTail}, {all * (1 - tail), all * tail}, std::to_string(mean).c_str());
  }
}

namespace {

// Half the sum of all differences from the exact probabilities, of which `noise` is chance
void expectClose(const std::vector<std::int32_t>& r, double mean, double most) {
  std::map<int, double> shares;
  for (const int x : r) shares[x] += 1.0 / r.size();
  double distance = 0, chance = 0;
  for (const auto& [k, share] : shares) {
    const double p = std::exp(lnPoisson(mean, k));
    distance += std::abs(share - p) / 2;
    chance += 0.4 * std::sqrt(p / r.size());
  }
  EXPECT_LT(distance, most + 1.2 * chance) << mean;
}

}  // namespace

TEST(Poisson, ComesCloseFromNormalNumbers) {
  std::vector<std::int32_t> r(4 * many);
  for (const double mean : {0.3, 0.999, 1.0, 1.9, 2.1, 3.9, 6.0, 12.0, 25.0, 50.0, 99.0, 100.0, 5000.0}) {
    ASSERT_EQ(_eboiRngPoisson(1, Stream(BrngMT19937, {1}), r.size(), r.data(), mean), 0);
    expectClose(r, mean, 1e-3);
  }
  // Floats would give even numbers only.
  ASSERT_EQ(_eboiRngPoisson(1, Stream(BrngMT19937, {1}), 1000, r.data(), 1e8), 0);
  EXPECT_NEAR(std::count_if(r.begin(), r.begin() + 1000, [](int x) { return x % 2 != 0; }), 500, 80);
}

TEST(Poisson, ComesCloseWithVaryingMeans) {
  const std::vector<double> means = {0, 0.01, 0.06, 0.07, 0.2, 0.4, 0.7, 1.5, 3, 6, 12, 100, 1000, 9000};
  constexpr int rows = 1000000;
  std::vector<double> mean(rows * means.size());
  for (std::size_t k = 0; k < mean.size(); ++k) mean[k] = means[k % means.size()];
  std::vector<std::int32_t> r(mean.size()), column(rows);
  ASSERT_EQ(_eboiRngPoissonV(0, Stream(BrngMT19937, {1}), r.size(), r.data(), mean.data()), 0);
  for (std::size_t i = 0; i < means.size(); ++i) {
    for (int k = 0; k < rows; ++k) column[k] = r[k * means.size() + i];
    if (means[i] == 0)
      EXPECT_EQ(*std::max_element(column.begin(), column.end()), 0);
    else
      expectClose(column, means[i], 1.5e-3);
  }
}

// In a tail the logarithm of 0 makes a candidate far out, which must be refused.
TEST(Poisson, HasNoOutliersFromZeros) {
  std::int32_t r[2];
  ASSERT_EQ(_eboiRngPoisson(0, Chosen::stream({0.999, 0, 0.2, 0.5, 0.2, 0.5}), 2, r, 50), 0);
  EXPECT_NEAR(r[0], 50, 25);
  EXPECT_NEAR(r[1], 50, 25);
  EXPECT_EQ(_eboiRngPoisson(0, Chosen::stream({0.5}), 2, r, 0), 0);
  EXPECT_EQ(r[0], 0);
  EXPECT_EQ(_eboiRngPoisson(2, Chosen::stream({0.5}), 2, r, 5), RngStatusBadArgument);
  EXPECT_EQ(_eboiRngPoisson(RNG_ACCURATE_BIT | 1, Chosen::stream({0.5}), 2, r, 5), 0);
}

TEST(Multinomial, CountsAllTrials) {
  const double p[] = {0.1, 0, 0.4, 0.2, 0.3};
  for (const int trials : {1, 10, 100, 5000}) {
    constexpr int rows = 200000;
    std::vector<std::int32_t> r(5 * rows), column(rows);
    ASSERT_EQ(_eboiRngMultinomial(0, Stream(BrngMT19937, {1}), rows, r.data(), trials, 5, p), 0);
    for (int k = 0; k < rows; ++k) ASSERT_EQ(std::accumulate(&r[5 * k], &r[5 * k] + 5, 0), trials);
    for (const int i : {0, 2, 4}) {
      for (int k = 0; k < rows; ++k) column[k] = r[5 * k + i];
      expectShares(
          column, 0, trials, [&](double k) { return lnBinomial(trials, p[i], k); }, "multinomial");
    }
    for (int k = 0; k < rows; ++k) ASSERT_EQ(r[5 * k + 1], 0);
  }
}

TEST(Multinomial, DrawsFewTrialsOneByOne) {
  std::vector<double> p(40, 0.025);
  p[0] = p[39] = 0;
  p[1] = p[38] = 0.05 - 4e-4;
  std::vector<std::int32_t> r(80);
  ASSERT_EQ(_eboiRngMultinomial(0, Chosen::stream({0, 1, 0.5, 0.5}), 2, r.data(), 2, 40, p.data()), 0);
  EXPECT_EQ(r[1], 1);
  EXPECT_EQ(r[38], 1);
  EXPECT_EQ(*std::max_element(r.begin() + 40, r.end()), 2);
}

// Rows of many trials used to draw some ten thousand of them one by one, or to go on for ever where the
// probabilities add up to a little more than 1.
TEST(Multinomial, CountsManyTrialsAtOnce) {
  for (const double excess : {0.0, 0.0005, -0.0005}) {
    const double p[] = {0.1, 0.2, 0.3, 0.4 + excess};
    for (const int trials : {100000000, 2000000000}) {
      constexpr int rows = 20000;
      std::vector<std::int32_t> r(4 * rows);
      ASSERT_EQ(_eboiRngMultinomial(0, Stream(BrngMT19937, {1}), rows, r.data(), trials, 4, p), 0);
      std::vector<double> z;  // of the first category, in deviations from its mean
      const double share = p[0] / (1 + excess), deviation = std::sqrt(trials * share * (1 - share));
      for (int k = 0; k < rows; ++k) {
        ASSERT_EQ(std::accumulate(&r[4 * k], &r[4 * k] + 4, std::int64_t{0}), trials);
        z.push_back((r[4 * k] - trials * share) / deviation);
      }
      expectDistribution(
          z, [](double x) { return 0.5 * std::erfc(-x / std::sqrt(2.0)); },
          (std::to_string(trials) + " trials, excess " + std::to_string(excess)).c_str());
    }
  }
}

TEST(Multinomial, RefusesWhatAreNoProbabilities) {
  std::int32_t r[2];
  const Stream stream(BrngMT19937, {1});
  for (const auto& [a, b] : {std::pair(0.5, 0.498), {0.5, 0.502}, {-0.1, 1.1}, {NAN, 1.0}}) {
    const double p[] = {a, b};
    EXPECT_EQ(_eboiRngMultinomial(0, stream, 1, r, 3, 2, p), RngStatusBadProbabilities) << a;
  }
  const double p[] = {0.5, 0.4995};
  EXPECT_EQ(_eboiRngMultinomial(0, stream, 1, r, 3, 0, p), RngStatusBadProbabilities);
  EXPECT_EQ(_eboiRngMultinomial(0, stream, 1, r, 3, 2, p), 0);
  EXPECT_EQ(r[0] + r[1], 3);
}
