// Distributions go on from what a stream has kept for them. What a damaged image brings instead is refused,
// or harmless: draws end, with results that the distribution has.
#include <cmath>
#include <cstring>
#include <random>

#include "tests/support/stream.hpp"

namespace {

constexpr int many = 300;

struct Case {
  const char* name;
  int (*draw)(StreamHeader*, std::int32_t*);
  int least, most;
};

const Case cases[] = {
    {"binomial by table",
     [](StreamHeader* stream, std::int32_t* r) { return _eboiRngBinomial(0, stream, many, r, 50, 0.3); }, 0,
     50},
    {"binomial by rejection",
     [](StreamHeader* stream, std::int32_t* r) { return _eboiRngBinomial(0, stream, many, r, 1000, 0.3); }, 0,
     1000},
    {"Poisson by table",
     [](StreamHeader* stream, std::int32_t* r) { return _eboiRngPoisson(0, stream, many, r, 5); }, 0,
     INT32_MAX},
    {"Poisson by rejection",
     [](StreamHeader* stream, std::int32_t* r) { return _eboiRngPoisson(0, stream, many, r, 50); }, 0,
     INT32_MAX},
    {"Poisson of a large whole mean",
     [](StreamHeader* stream, std::int32_t* r) { return _eboiRngPoisson(0, stream, many, r, 5000); }, 0,
     INT32_MAX},
    {"hypergeometric by table",
     [](StreamHeader* stream, std::int32_t* r) {
       return _eboiRngHypergeometric(0, stream, many, r, 100, 30, 40);
     },
     0, 30},
    {"hypergeometric by rejection",
     [](StreamHeader* stream, std::int32_t* r) {
       return _eboiRngHypergeometric(0, stream, many, r, 10000, 1000, 4000);
     },
     0, 1000},
    {"negative binomial without a mode",
     [](StreamHeader* stream, std::int32_t* r) { return _eboiRngNegbinomial(0, stream, many, r, 0.5, 1e-3); },
     0, 20000},
    {"negative binomial by table",
     [](StreamHeader* stream, std::int32_t* r) { return _eboiRngNegbinomial(0, stream, many, r, 3, 0.2); }, 0,
     200},
    {"negative binomial by rejection",
     [](StreamHeader* stream, std::int32_t* r) { return _eboiRngNegbinomial(0, stream, many, r, 50, 0.1); },
     0, 2000},
    {"negative binomial of huge mean",
     [](StreamHeader* stream, std::int32_t* r) { return _eboiRngNegbinomial(0, stream, many, r, 50, 1e-6); },
     0, 200000000},
};

}  // namespace

TEST(DamagedSetUps, AreRefusedOrHarmless) {
  std::mt19937 random(1);
  for (const Case& distribution : cases) {
    const Stream stream(BrngMCG31M1, {1});
    std::int32_t r[many];
    ASSERT_EQ(distribution.draw(stream, r), 0) << distribution.name;
    std::vector<char> image(__eboGetStreamSize(stream));
    ASSERT_EQ(__eboSaveStreamM(stream, image.data()), 0);
    const std::size_t kept = image.size() - stream.operator StreamHeader*()->chunks->size;
    int loaded = 0;
    for (int i = 0; i < 2000; ++i) {
      std::vector<char> damaged(image);
      if (i > 0) {  // a bit, or a whole number
        const std::size_t at = kept + random() % (image.size() - kept);
        const float numbers[] = {0, -1, 1, 1000, 1e30f, -1e30f, 1e-30f, NAN, INFINITY};
        damaged[at] ^= 1 << random() % 8;
        if (i % 2) std::memcpy(&damaged[at & ~std::size_t{3}], &numbers[random() % std::size(numbers)], 4);
      }
      StreamHeader* other = nullptr;
      if (__eboLoadStreamM(&other, damaged.data()) != 0) continue;
      ++loaded;
      const Stream owner(other);
      if (distribution.draw(owner, r) != 0) continue;
      for (const int x : r)
        ASSERT_TRUE(x >= distribution.least && x <= distribution.most) << distribution.name;
    }
    EXPECT_GT(loaded, 0) << distribution.name;
    EXPECT_LT(loaded, 2000) << distribution.name;
  }
}

// Next to whole means and to a probability of 1/2, set-ups change in steps. Some numbers can only be 0.
TEST(SetUps, LoadForAllParameters) {
  std::mt19937 random(1);
  const auto between = [&](double a, double b) {  // in even proportions
    return std::exp(std::uniform_real_distribution<>(std::log(a), std::log(b))(random));
  };
  const auto expectLoads = [](const char* name, double x, double y, auto draw) {
    const Stream stream(BrngMCG31M1, {1});
    EXPECT_EQ(draw(stream), 0);
    std::vector<char> image(__eboGetStreamSize(stream));
    EXPECT_EQ(__eboSaveStreamM(stream, image.data()), 0);
    StreamHeader* loaded;
    ASSERT_EQ(__eboLoadStreamM(&loaded, image.data()), 0) << name << ' ' << x << ' ' << y;
    __eboDeleteStream(&loaded);
  };
  for (int i = 0; i < 3000; ++i) {
    const bool isWhole = i % 2;
    const double any = between(0.1, 1e5),
                 mean = isWhole ? std::round(any) : std::nextafter(std::ceil(any), 0);
    expectLoads("Poisson", mean, 0, [&](StreamHeader* s) { return _eboiRngPoisson(0, s, 0, nullptr, mean); });
    const int trials = between(1, 1e5);
    const double p = isWhole ? random() % 21 / 20.0 : between(1e-4, 1);
    expectLoads("binomial", trials, p,
                [&](StreamHeader* s) { return _eboiRngBinomial(0, s, 0, nullptr, trials, p); });
    const int population = between(2, 2e9), drawn = random() % population, marked = between(1, population);
    expectLoads("hypergeometric", population, drawn, [&](StreamHeader* s) {
      return _eboiRngHypergeometric(0, s, 0, nullptr, population, drawn, marked);
    });
    const double a = between(0.01, 1e4), q = between(1e-8, 1);
    expectLoads("negative binomial", a, q, [&](StreamHeader* s) {
      return _eboiRngNegbinomial(0, s, 0, nullptr, a, isWhole ? q : 1 - q);
    });
  }
  for (const auto& [a, p] : {std::pair(0.0, 0.5), {3.0, 1.0}})
    expectLoads("negative binomial", a, p,
                [a = a, p = p](StreamHeader* s) { return _eboiRngNegbinomial(0, s, 0, nullptr, a, p); });
}
