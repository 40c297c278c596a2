// Marked items in samples, on both sides of every change of method.
#include <cstring>

#include "tests/support/distribution.hpp"

namespace {

constexpr int many = 1000000;

struct Sample {
  int population, drawn, marked;
  int least() const { return std::max(0, drawn - (population - marked)); }
  int most() const { return std::min(drawn, marked); }
};
std::ostream& operator<<(std::ostream& out, const Sample& s) {
  return out << s.drawn << " of " << s.population << ", marked " << s.marked;
}

// The logarithms reach 5e10, so that doubles would leave too few digits.
double lnProbability(const Sample& s, double k) {
  const auto lnFactorial = [](long double n) { return lgammal(n + 1); };
  const auto lnChoices = [=](long double n, long double k) {
    return lnFactorial(n) - lnFactorial(k) - lnFactorial(n - k);
  };
  return lnChoices(s.marked, k) + lnChoices(s.population - s.marked, s.drawn - k) -
         lnChoices(s.population, s.drawn);
}

std::vector<std::int32_t> draw(const StreamHeader* stream, int n, const Sample& s) {
  std::vector<std::int32_t> r(n);
  EXPECT_EQ(_eboiRngHypergeometric(0, const_cast<StreamHeader*>(stream), n, r.data(), s.population, s.drawn,
                                   s.marked),
            0);
  return r;
}

std::vector<char> save(const StreamHeader* stream) {
  std::vector<char> image(__eboGetStreamSize(stream));
  EXPECT_EQ(__eboSaveStreamM(stream, image.data()), 0);
  return image;
}

}  // namespace

TEST(Hypergeometric, HasItsDistribution) {
  const Sample table[] = {
      {2, 1, 1},
      {10, 3, 4},
      {10, 7, 4},
      {10, 3, 6},
      {10, 7, 6},  // every way to fold
      {1000000, 2000, 1000},
      {156, 78, 78},  // modes 39 and 40
      {160, 80, 80},
      {300, 100, 120},
      {300, 200, 120},
      {300, 100, 180},
      {300, 200, 180},
      {100000, 1000, 50000},
      {64000, 16000, 32000},
      {64004, 16001, 32002},
      {2000000000, 300000, 300000},
      {100000000, 30000000, 10000000},  // modes of 3 million, and of 5, which floats don't tell apart
      {100000000, 50000000, 10000000},
      {2147483647, 1000000000, 1100000000},
  };
  for (const Sample& s : table) {
    std::ostringstream what;
    what << s;
    expectShares(
        draw(Stream(BrngMT19937, {1}), many, s), s.least(), s.most(),
        [&](double k) { return lnProbability(s, k); }, what.str().c_str());
  }
}

TEST(Hypergeometric, HasOneValueAtTheEnds) {
  const Stream stream = Chosen::stream({});
  for (const auto& [sample, value] : {std::pair<Sample, int>({50, 20, 0}, 0),
                                      {{50, 20, 50}, 20},
                                      {{50, 0, 20}, 0},
                                      {{50, 50, 20}, 20},
                                      {{0, 0, 0}, 0}})
    EXPECT_EQ(draw(stream, 3, sample), std::vector<std::int32_t>(3, value)) << sample;
  EXPECT_EQ(__eboGetNumChunks(stream), 0);
  std::int32_t r;
  EXPECT_EQ(_eboiRngHypergeometric(0, stream, 1, &r, 50, 20, 20), -77);
  EXPECT_EQ(_eboiRngHypergeometric(0, stream, 1, &r, 500, 200, 200), -77);
}

TEST(Hypergeometric, RefusesWhatIsNoSample) {
  const Stream stream(BrngMT19937, {1});
  std::int32_t r;
  for (const auto& [population, drawn, marked] : {Sample{INT32_MIN, 1000, 1000},
                                                  {INT32_MIN + 1000, 5000, 5000},
                                                  {50, 51, 20},
                                                  {50, 20, 51},
                                                  {50, -1, 20}})
    EXPECT_EQ(_eboiRngHypergeometric(0, stream, 1, &r, population, drawn, marked), RngStatusBadArgument)
        << population;
}

// In a tail the logarithm of 0 makes a candidate far out, which must be refused.
TEST(Hypergeometric, HasNoOutliersFromZeros) {
  for (const Sample& s :
       {Sample{1000, 200, 400}, {1000000, 200000, 400000}, {200000000, 80000000, 100000000}}) {
    const double mean = double(s.drawn) * s.marked / s.population;
    for (const double tail : {0.999, 0.7})
      for (const int x : draw(Chosen::stream({tail, 0, 0.3, 0.5}), 4, s))
        EXPECT_NEAR(x, mean, 3 * std::sqrt(mean)) << s;
  }
}

TEST(Hypergeometric, KeepsOneSetUp) {
  const Stream used(BrngMT19937, {1});
  const Sample samples[] = {{50, 20, 20}, {50, 20, 20}, {50, 21, 20}, {500, 200, 200}, {500, 200, 201}};
  const int sizes[] = {48 + 8 * 20, 48 + 8 * 20, 48 + 8 * 20, 600, 600};
  for (std::size_t k = 0; k < std::size(samples); ++k) {
    draw(used, 0, samples[k]);
    ASSERT_EQ(__eboGetNumChunks(used), 1);
    EXPECT_EQ(static_cast<StreamHeader*>(used)->chunks->size, sizes[k]);
    EXPECT_EQ(draw(Stream(used), 100, samples[k]), draw(Stream(BrngMT19937, {1}), 100, samples[k]));
  }
}

TEST(Hypergeometric, RefusesDamagedSetUps) {
  for (const Sample& s : {Sample{50, 20, 20}, {500, 200, 200}}) {
    const Stream stream(BrngMCG31M1, {1});
    draw(stream, 0, s);
    const std::vector<char> image = save(stream);
    const std::size_t data = image.size() - static_cast<StreamHeader*>(stream)->chunks->size;
    StreamHeader* loaded;
    ASSERT_EQ(__eboLoadStreamM(&loaded, image.data()), 0);
    EXPECT_EQ(draw(Stream(loaded), 100, s), draw(stream, 100, s));
    for (const int at : {0, 8, 16, 24, 32, 40}) {
      std::vector<char> damaged = image;
      const double nonsense = -1e30;
      std::memcpy(&damaged[data + at], &nonsense, sizeof nonsense);
      EXPECT_EQ(__eboLoadStreamM(&loaded, damaged.data()), RngStatusBadMemoryImage) << s << " at " << at;
    }
  }
}
