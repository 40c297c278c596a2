// Sobol's and Niederreiter's sequences beyond what all generators have in common: dimensions, the caller's
// own data, and several threads.
#include <algorithm>
#include <cstring>
#include <thread>

#include "tests/support/stream.hpp"

using Words = std::vector<std::uint32_t>;

namespace {

Words component(const Words& points, int dimension, int d) {
  Words r;
  for (std::size_t i = d; i < points.size(); i += dimension) r.push_back(points[i]);
  return r;
}

// Direction number k of a component is the difference of points 2^k and 2^k - 1.
Words directionNumbers(const Stream& stream, int dimension) {
  Words r;
  const Words points = stream.words(dimension * 1024);
  for (int d = 0; d < dimension; ++d) {
    const Words own = component(points, dimension, d);
    for (int k = 0; k < 10; ++k) r.push_back(own[(1 << k) - 1] ^ (k > 0 ? own[(1 << k) - 2] : 0));
  }
  return r;
}

}  // namespace

// The first 2^k points, with the missing one of zeros, put one number into each of 2^k equal intervals.
TEST(QuasiRandom, FillEveryDimensionEvenly) {
  const struct { int id, dimension; } cases[] = {{BrngSobol, 40}, {BrngNiederreiter, 2}};
  for (const auto& [id, dimension] : cases) {
    const Words points = Stream(id, {std::uint32_t(dimension)}).words(4095 * dimension);
    for (int d = 0; d < dimension; ++d) {
      Words places = component(points, dimension, d);
      places.push_back(0);
      for (std::uint32_t& place : places) place >>= 20;
      std::sort(places.begin(), places.end());
      for (std::uint32_t i = 0; i < 4096; ++i) ASSERT_EQ(places[i], i) << "dimension " << d;
    }
  }
}

TEST(QuasiRandom, KnownDirectionNumbers) {
  const Words sobol = directionNumbers(Stream(BrngSobol, {40}), 40);
  EXPECT_EQ(Words(&sobol[10], &sobol[14]), (Words{1u << 31, 3u << 30, 5u << 29, 15u << 28}));
  // m = 1, 3, 3, 9, 9, 25, 107, 39 of the last dimension
  EXPECT_EQ(Words(&sobol[390], &sobol[398]),
            (Words{1u << 31, 3u << 30, 3u << 29, 9u << 28, 9u << 27, 25u << 26, 107u << 25, 39u << 24}));
  const Words niederreiter = directionNumbers(Stream(BrngNiederreiter, {318}), 318);
  EXPECT_EQ(Words(&niederreiter[20], &niederreiter[26]),
            (Words{3u << 30, 9u << 28, 7u << 28, 61u << 26, 47u << 26, 109u << 24}));
}

TEST(QuasiRandom, RealNumbersGoWithTheIntegers) {
  for (const int dimension : {1, 3, 17, 40}) {
    const Stream stream(BrngSobol, {std::uint32_t(dimension)});
    const Words words = Stream(stream).words(5000);
    const std::vector<double> doubles = stream.doubles(5000);
    for (int i = 0; i < 5000; ++i) ASSERT_EQ(doubles[i], (words[i] >> 1) * 0x1p-31) << dimension;
  }
}

TEST(QuasiRandom, OneComponentAlone) {
  for (const int id : {BrngSobol, BrngNiederreiter})
    for (const int dimension : {1, 2, 5, 40}) {
      const Stream all(id, {std::uint32_t(dimension)});
      const Words points = Stream(all).words(2000 * dimension);
      for (const int begun : {0, 1, dimension - 1, dimension, 3 * dimension + 2}) {
        const int selected = dimension / 2;
        const Stream one(all);
        one.words(begun);
        ASSERT_EQ(__eboLeapfrogStream(one, selected, 0x7FFFFFFF), 0);
        // The point that is begun counts when this component of it is still to come.
        const int first = begun / dimension + (begun % dimension > selected);
        const Words expected = component(points, dimension, selected);
        Words own = one.words(10);
        const Words further = one.words(1000);
        own.insert(own.end(), further.begin(), further.end());
        EXPECT_TRUE(std::equal(own.begin(), own.end(), expected.begin() + first))
            << dimension << ' ' << begun;

        ASSERT_EQ(__eboLeapfrogStream(one, 0, 0x7FFFFFFF), 0);
        const int next = first + 1010 + (selected != 0);
        EXPECT_EQ(one.words(1)[0], component(points, dimension, 0)[next]);
        EXPECT_EQ(__eboLeapfrogStream(one, dimension, 0x7FFFFFFF), RngStatusNoLeapfrog);
        EXPECT_EQ(__eboLeapfrogStream(one, 0, 2), RngStatusNoLeapfrog);
      }
    }
}

TEST(QuasiRandom, EndAfterTheLastPoint) {
  const Stream stream(BrngSobol, {1});
  ASSERT_EQ(__eboSkipAheadStream(stream, 0xFFFFFFFE), RngStatusNoSkipAhead);
  ASSERT_EQ(__eboSkipAheadStream(stream, 0xFFFFFFFF - 11), 0);
  double r[11] = {7};
  EXPECT_EQ(_ebodRngUniform(0, stream, 11, r, 0, 1), RngStatusPeriodElapsed);
  EXPECT_EQ(r[0], 7);
  EXPECT_EQ(_ebodRngUniform(0, stream, 10, r, 0, 1), 0);
  EXPECT_EQ(_ebodRngUniform(0, stream, 1, r, 0, 1), RngStatusPeriodElapsed);
  // Another component is selected for the next point.
  const Stream two(BrngSobol, {2});
  ASSERT_EQ(__eboSkipAheadStream(two, 2 * std::uint64_t{0xFFFFFFFD} - 1), 0);
  EXPECT_EQ(two.words(1).size(), 1u);
  for (const int component : {0, 1}) EXPECT_EQ(__eboLeapfrogStream(two, component, 0x7FFFFFFF), 0);
  EXPECT_EQ(__eboLeapfrogStream(two, 0, 0x7FFFFFFF), RngStatusPeriodElapsed);
}

TEST(QuasiRandom, CallersOwnData) {
  // The first words of a request, then a dimension's direction numbers for comparison.
  const Words sobol = directionNumbers(Stream(BrngSobol, {40}), 40);
  const auto builtIn = [&](int d) { return Words(&sobol[10 * d], &sobol[10 * d] + 10); };
  const auto joined = [](Words a, const Words& b) { return a.insert(a.end(), b.begin(), b.end()), a; };
  const struct {
    const char* what;
    int id;
    Words seeds, expected;
  } cases[] = {
      {"polynomials, in another order",
       BrngSobol,
       {3, 1, 1, 3, 7},
       joined(joined(builtIn(0), builtIn(1)), builtIn(2))},
      {"initial numbers", BrngSobol, {2, 1, 2, 1, 1}, joined(builtIn(0), builtIn(1))},
      {"both", BrngSobol, {2, 1, 3, 11, 4, 1, 3, 7, 99}, joined(builtIn(0), builtIn(3))},
      {"both, from dimension 0",
       BrngSobol,
       {2, 1, 11, 3, 13, 3, 1, 99, 99, 1, 1, 5},
       joined(builtIn(1), builtIn(4))},
      {"one word short", BrngSobol, {2, 1, 11, 3, 13, 3, 1, 99, 99, 1, 1}, joined(builtIn(0), builtIn(1))},
      {"rows shorter than the degree", BrngSobol, {2, 1, 3, 11, 2, 1, 3, 7}, joined(builtIn(0), builtIn(1))},
      {"a product beyond 32 bits",
       BrngSobol,
       {2, 1, 11, 3, 3, 0x7FFFFFFF, 1, 1},
       joined(builtIn(0), builtIn(1))},
      {"polynomials of degree 0", BrngSobol, {2, 1, 11, 1, 3, 1, 1, 1}, joined(builtIn(0), builtIn(1))},
      {"too many dimensions for the kind", BrngSobol, joined({41, 1, 1}, Words(40, 3)), builtIn(0)},
      {"unknown kind", BrngSobol, {2, 1, 5, 3, 3, 3, 3}, joined(builtIn(0), builtIn(1))},
      {"polynomials", BrngNiederreiter, {2, 1, 1, 3, 2}, joined(builtIn(1), builtIn(0))},
      {"polynomials, one word short", BrngNiederreiter, {2, 1, 1, 3}, joined(builtIn(0), builtIn(1))},
      {"polynomials of degree 0", BrngNiederreiter, {1, 1, 1, 1}, builtIn(0)},
  };
  for (const auto& [what, id, seeds, expected] : cases)
    EXPECT_EQ(directionNumbers(Stream(id, seeds), expected.size() / 10), expected) << what;

  StreamHeader* stream;
  const Words tooLong = {3, 1, 1, 3, 1023};
  EXPECT_EQ(__eboNewStreamEx(&stream, BrngSobol, 5, tooLong.data()), RngStatusBadArgument);
  EXPECT_EQ(__eboDeleteStream(&stream), 0);
}

// The same direction numbers give the same points, wherever a stream keeps them and however many threads
// work on a request.
TEST(QuasiRandom, ManyDimensions) {
  const int wide = 700, few = 300;  // Niederreiter streams keep 318 dimensions in their state
  const Words numbers = [&] {
    Words r;
    std::uint32_t x = 1;
    for (int i = 0; i < 32 * wide; ++i) r.push_back(x = x * 1664525 + 1013904223);
    return r;
  }();
  const auto own = [&](int id, std::uint32_t dimension) {
    Words seeds = {dimension, 1, 4};
    seeds.insert(seeds.end(), numbers.begin(), numbers.begin() + 32 * dimension);
    return Stream(id, seeds);
  };
  const int points = 300;  // enough work for several threads with `wide` dimensions, but not with `few`
  const Stream sobol = own(BrngSobol, wide), niederreiter = own(BrngNiederreiter, wide);
  const Words all = Stream(sobol).words(wide * points);
  EXPECT_EQ(Stream(niederreiter).words(wide * points), all);
  const Words narrow = own(BrngNiederreiter, few).words(few * points);
  EXPECT_EQ(own(BrngSobol, few).words(few * points), narrow);
  for (int i = 0; i < points; ++i)
    ASSERT_TRUE(std::equal(&narrow[i * few], &narrow[i * few] + few, &all[i * wide])) << i;

  for (const Stream* whole : {&sobol, &niederreiter}) {
    const Stream split(*whole), skipped(*whole);
    Words parts;
    for (const int length : {5, 3, 1000, wide * 280, 77}) {
      const Words part = split.words(length);
      parts.insert(parts.end(), part.begin(), part.end());
    }
    EXPECT_TRUE(std::equal(parts.begin(), parts.end(), all.begin()));
    EXPECT_EQ(__eboSkipAheadStream(skipped, 100001), 0);
    EXPECT_EQ(skipped.words(500), Words(&all[100001], &all[100501]));
    // Real numbers have 31 bits of a word, or all 32 where several threads could work on them.
    const std::vector<double> doubles = Stream(*whole).doubles(wide * points);
    for (int i = 0; i < wide * points; ++i)
      ASSERT_TRUE(doubles[i] == (all[i] >> 1) * 0x1p-31 || doubles[i] == all[i] * 0x1p-32) << i;
  }
}

// Threads take ranges of points, and of more than 1024 dimensions also parts of them.
TEST(QuasiRandom, ThreadsGiveTheSamePoints) {
  for (const int id : {BrngSobol, BrngNiederreiter})
    for (const std::uint32_t dimension : {700u, 2500u}) {
      Words own = {dimension, 1, QRNG_KIND_DIRECTION_NUMBERS};
      for (std::uint32_t i = 0, x = 1; i < 32 * dimension; ++i) own.push_back(x = x * 1664525 + 1013904223);
      const Stream whole(id, own);
      whole.words(dimension * 5 + 3);
      const Stream split(whole);
      const int n = 5 << 20, most = 1 << 20;
      const Words all = whole.words(n);
      for (int from = 0; from < n; from += most) {
        const Words part = split.words(std::min(most, n - from));
        ASSERT_TRUE(std::equal(part.begin(), part.end(), all.begin() + from)) << dimension << ", " << from;
      }
      EXPECT_EQ(whole.words(3 * dimension), split.words(3 * dimension));
    }
}

// The real numbers of a request show whether several threads could work on it: only then have they all 32
// bits of their words.
TEST(QuasiRandom, LargeRequestsAreShared) {
  std::vector<float> r(64 * 131072);
  const auto isShared = [&r](std::uint32_t dimension, int points) {
    Words seeds = {dimension, 1, 4};
    seeds.resize(3 + 32 * dimension, 1);  // the first point's words are all 1
    EXPECT_EQ(_ebosRngUniform(0, Stream(BrngSobol, seeds), dimension * points, r.data(), 0, 1), 0);
    return r[0] != 0;
  };
  const bool hasThreads = std::thread::hardware_concurrency() > 1;
  const struct {
    int dimension, points;
  } smallest[] = {{64, 131072}, {250, 8192}, {500, 256}, {1000, 64},
                  {2000, 32},   {4000, 8},   {16000, 2}, {32000, 1}};
  for (const auto& [dimension, points] : smallest) {
    EXPECT_EQ(isShared(dimension, points), hasThreads) << dimension;
    EXPECT_FALSE(isShared(dimension - 1, points)) << dimension;
    EXPECT_FALSE(points > 1 && isShared(dimension, points - 1)) << dimension;
  }
}

// As a copy is left that ran out of memory: with the dimensions of its source, without their data.
TEST(QuasiRandom, WithoutItsBuffersAStreamRefuses) {
  for (const auto& [id, dimension] : {std::pair(BrngSobol, 2000u), std::pair(BrngNiederreiter, 30000u)}) {
    Words own = {dimension, 1, QRNG_KIND_DIRECTION_NUMBERS};
    own.resize(3 + 32 * dimension, 0x12345678);
    const Stream copy{Stream(id, own)};
    __eboDeleteChunks(copy);
    std::vector<double> r(2 * dimension);
    EXPECT_EQ(_ebodRngUniform(0, copy, 2 * dimension, r.data(), 0, 1), RngStatusNoMemory);
    EXPECT_EQ(__eboSkipAheadStream(copy, 5), RngStatusNoMemory);
    EXPECT_EQ(__eboLeapfrogStream(copy, dimension - 1, 0x7FFFFFFF), RngStatusNoMemory);
    const Stream again(copy);
    EXPECT_EQ(_ebodRngUniform(0, again, 5, r.data(), 0, 1), RngStatusNoMemory);
  }
}
