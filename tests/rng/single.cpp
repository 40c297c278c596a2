// Distributions over integers that take one uniform number each, and the generators' bits.
#include "tests/support/distribution.hpp"

namespace {
constexpr int many = 1000000;
}

TEST(Integers, StayBelowTheEnd) {
  std::vector<std::int32_t> r(many);
  EXPECT_EQ(_eboiRngUniform(0, Stream(BrngSFMT19937, {1}), many, r.data(), -3, 4), 0);
  // The end 4 is excluded, which leaves the seven values from -3 to 3. The function gives the
  // logarithm of a value's probability, here ln(1/7).
  expectShares(
      r, -3, 3, [](double) { return -std::log(7.0); }, "integers");
  // In double, the sum of the end and a little less than its distance is the end.
  const Stream stream = Chosen::stream({0, 1});
  // INT32_MIN plus the full distance of 2^32 - 1 would be INT32_MAX, the excluded end, so the
  // number 1 has to be held one below it. In the range from 0 to 1 the same rule leaves only 0.
  EXPECT_EQ(_eboiRngUniform(0, stream, 2, r.data(), INT32_MIN, INT32_MAX), 0);
  EXPECT_EQ(r[0], INT32_MIN);
  EXPECT_EQ(r[1], INT32_MAX - 1);
  EXPECT_EQ(_eboiRngUniform(0, stream, 2, r.data(), 0, 1), 0);
  EXPECT_EQ(r[1], 0);
}

TEST(Bits, AreTheGeneratorsWords) {
  for (const int id : {BrngMT19937, BrngMT2203, BrngSFMT19937, BrngPhilox4x32x10}) {
    const Stream stream(id, {1});
    const auto words = Stream(stream).words(3000);
    std::vector<std::uint32_t> narrow(3000), wide(3000);
    EXPECT_EQ(_eboiRngUniformBits32(0, Stream(stream), 3000, narrow.data()), 0);
    // 1500 numbers of 64 bits fill the 3000 words of wide, each from two successive words of the
    // generator with the earlier one in the low half.
    EXPECT_EQ(_eboiRngUniformBits64(0, Stream(stream), 1500, reinterpret_cast<std::uint64_t*>(wide.data())),
              0);
    EXPECT_EQ(narrow, words) << id;
    EXPECT_EQ(wide, words) << id;
  }
  const Stream mcg59(BrngMCG59, {1});
  std::vector<std::uint64_t> raw(5000);
  std::vector<std::uint32_t> narrow(5000), wide(5000);
  EXPECT_EQ(_eboiRngUniformBits(0, Stream(mcg59), 5000, raw.data()), 0);
  EXPECT_EQ(_eboiRngUniformBits32(0, Stream(mcg59), 5000, narrow.data()), 0);
  EXPECT_EQ(_eboiRngUniformBits64(0, Stream(mcg59), 2500, reinterpret_cast<std::uint64_t*>(wide.data())), 0);
  // The generator's numbers have 59 bits, and a shift by 27 keeps the upper 32 of them.
  for (int k = 0; k < 5000; ++k) ASSERT_EQ(narrow[k], std::uint32_t(raw[k] >> 27));
  EXPECT_EQ(narrow, wide);
}

TEST(Bits, AreRefusedWhereTheyAreNotRandom) {
  for (const int id : {BrngMCG31M1, BrngR250, BrngMRG32K3A, BrngWichmannHill, BrngSobol, BrngNiederreiter}) {
    const Stream stream(id, {1}), copy(stream);
    std::uint64_t r[2];
    EXPECT_EQ(_eboiRngUniformBits64(0, stream, 2, r), RngStatusNoUniformBits) << id;
    EXPECT_EQ(_eboiRngUniformBits32(0, stream, 2, reinterpret_cast<std::uint32_t*>(r)), -1014) << id;
    // A refused call must not have taken numbers, so the stream still agrees with its untouched
    // copy.
    EXPECT_EQ(stream.doubles(1), copy.doubles(1)) << id;
  }
}

TEST(Bernoulli, HasItsProbability) {
  for (const double p : {0.0, 1e-5, 0.1, 0.5, 1 - 1e-5, 1.0}) {
    std::vector<std::int32_t> r(many);
    EXPECT_EQ(_eboiRngBernoulli(0, Stream(BrngMT19937, {1}), many, r.data(), p), 0);
    const double ones = std::count(r.begin(), r.end(), 1);
    EXPECT_EQ(ones + std::count(r.begin(), r.end(), 0), many);
    // Five standard deviations: 2500 for p = 0.5, about 16 for p = 1e-5. For p = 0 and p = 1 the
    // tolerance is 0, and the count has to be exact.
    EXPECT_NEAR(ones, many * p, 5 * std::sqrt(many * p * (1 - p))) << p;
  }
  std::int32_t r[3];
  EXPECT_EQ(_eboiRngBernoulli(0, Chosen::stream({0, 0.5, 1}), 3, r, 0.5), 0);
  // The results are read as binary digits 1, 0, 0: a number must lie strictly below p to give 1,
  // so 0.5 itself gives 0. With p = 1 even the number 1 has to give 1.
  EXPECT_EQ(r[0] * 4 + r[1] * 2 + r[2], 4);
  EXPECT_EQ(_eboiRngBernoulli(0, Chosen::stream({0, 0.5, 1}), 3, r, 1), 0);
  EXPECT_EQ(r[2], 1);
}

TEST(Geometric, HasItsDistribution) {
  std::vector<std::int32_t> r(many);
  for (const double p : {1e-3, 0.1, 0.5, 0.9}) {
    EXPECT_EQ(_eboiRngGeometric(0, Stream(BrngMT19937, {1}), many, r.data(), p), 0);
    // A value k means k failures before the first success, with probability (1 - p)^k p.
    expectShares(
        r, 0, INT32_MAX, [=](double k) { return k * std::log1p(-p) + std::log(p); }, "geometric");
  }
  EXPECT_EQ(_eboiRngGeometric(0, Stream(BrngMT19937, {1}), many, r.data(), 1), 0);
  EXPECT_EQ(*std::max_element(r.begin(), r.end()), 0);
}

// Numbers next to 1 lie too far apart in float: most small values would never come.
TEST(Geometric, IsFineForSmallProbabilities) {
  std::vector<std::int32_t> r(many);
  EXPECT_EQ(_eboiRngGeometric(0, Stream(BrngMT19937, {1}), many, r.data(), 1e-8), 0);
  // Floats just below 1 are 6e-8 apart, which for p = 1e-8 would make steps of about 6 between
  // small results. Odd values and one remainder of 6 must therefore come as often as chance has
  // it, within some five standard deviations.
  EXPECT_NEAR(std::count_if(r.begin(), r.end(), [](int x) { return x % 2 != 0; }), many / 2, 2500);
  EXPECT_NEAR(std::count_if(r.begin(), r.end(), [](int x) { return x % 6 == 1; }), many / 6, 2000);
  EXPECT_EQ(_eboiRngGeometric(0, Chosen::stream({0, 0.5}), 2, r.data(), 1e-8), 0);
  // The logarithm of 0 is infinite, and the result is held at 2^31 - 128, the largest float that
  // fits. For 0.5, ln 0.5 / ln(1 - p) is 69314717.7, cut to an integer; dividing by -p instead
  // would give 69314718.
  EXPECT_EQ(r[0], 2147483520);
  EXPECT_EQ(r[1], 69314717);
}
