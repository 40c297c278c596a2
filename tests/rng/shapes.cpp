// Gamma, chi-square and beta numbers, on both sides of every switch of method.
#include <limits>
#include <numbers>

#include "tests/support/distribution.hpp"
#include "zyn_stats.h"

namespace {

constexpr int many = 500000;

int gamma(StreamHeader* s, int n, double* r, double alpha, double a = 0, double beta = 1) {
  return _ebodRngGamma(0, s, n, r, alpha, a, beta);
}
int gamma(StreamHeader* s, int n, float* r, float alpha, float a = 0, float beta = 1) {
  return _ebosRngGamma(0, s, n, r, alpha, a, beta);
}
int chiSquare(StreamHeader* s, int n, double* r, int v) { return _ebodRngChiSquare(0, s, n, r, v); }
int chiSquare(StreamHeader* s, int n, float* r, int v) { return _ebosRngChiSquare(0, s, n, r, v); }
int beta(StreamHeader* s, int n, double* r, double p, double q, double a = 0, double scale = 1) {
  return _ebodRngBeta(0, s, n, r, p, q, a, scale);
}
int beta(StreamHeader* s, int n, float* r, float p, float q, float a = 0, float scale = 1) {
  return _ebosRngBeta(0, s, n, r, p, q, a, scale);
}

// The distribution function of beta numbers. In y with x = 1 / (1 + e^(-2 sinh y)) the density falls so fast
// at both ends that sums are as good as integrals.
class BetaFunction {
 public:
  // Works with the logarithms of x and 1 - x, so neither end loses digits. The factor dx/dy is x
  // (1 - x) 2 cosh y, which turns the exponents p - 1 and q - 1 into p and q. Half a step is added
  // before an entry is stored and half after it, so entry k is the integral up to at(k) itself.
  BetaFunction(double p, double q) {
    const double norm = std::lgamma(p) + std::lgamma(q) - std::lgamma(p + q);
    double sum = 0;
    for (int k = 0; k <= steps; ++k) {
      const double y = at(k), z = 2 * std::sinh(y);
      const double lnX = -std::log1p(std::exp(-z)), lnRest = -std::log1p(std::exp(z));
      const double density = std::exp(p * lnX + q * lnRest - norm) * 2 * std::cosh(y);
      sum += density * width / 2;
      cdf_.push_back(sum);
      sum += density * width / 2;
    }
    // The range of y has to hold nearly all of the mass. At y = -6, ln x is about -403: p = 0.2
    // leaves a factor of e^-81 there, but a shape such as 1e-9 would leave almost 1 and fail here.
    EXPECT_NEAR(sum, 1, 1e-6);
  }
  // Inverts the substitution and interpolates between two entries: x = 0.5 gives z = 0 and y = 0,
  // the middle of the table. The smallest x have y below -6, where both clamps settle on the first
  // entry. k stops at steps - 1 because entry k + 1 is read too.
  double operator()(double x) const {
    if (x <= 0 || x >= 1) return x <= 0 ? 0 : 1;
    const double z = std::log(x) - std::log1p(-x), y = std::asinh(z / 2);
    const int k = std::clamp(int((y - at(0)) / width), 0, steps - 1);
    const double t = std::clamp((y - at(k)) / width, 0.0, 1.0);
    return std::clamp(cdf_[k] + t * (cdf_[k + 1] - cdf_[k]), 0.0, 1.0);
  }

 private:
  static constexpr int steps = 20000;
  static constexpr double width = 12.0 / steps;
  static double at(int k) { return -6 + k * width; }
  std::vector<double> cdf_;
};

template <class T>
class Shapes : public testing::Test {};
using Types = testing::Types<double, float>;
TYPED_TEST_SUITE(Shapes, Types);

}  // namespace

// Gamma numbers of scale 2 are chi-square numbers with 2 alpha degrees of freedom, which gives the
// reference. It uses T(alpha) because 0.6 rounded to float is a slightly different shape.
TYPED_TEST(Shapes, OfGammaNumbers) {
  using T = TypeParam;
  std::vector<T> r(many);
  for (const double alpha : {0.1, 0.5999, 0.6, 0.999, 1.0, 1.001, 2.5, 50.0, 1e4}) {
    const Stream stream(BrngMT19937, {11});
    EXPECT_EQ(gamma(stream, many, r.data(), T(alpha), T(0), T(2)), 0);
    expectDistribution(
        r, [=](double x) { return __ebodChi2CDF(2 * double(T(alpha)), x); },
        ("gamma " + std::to_string(alpha)).c_str());
  }
}

TYPED_TEST(Shapes, OfChiSquareNumbers) {
  using T = TypeParam;
  std::vector<T> r(many);
  for (const int v : {1, 2, 3, 4, 5, 7, 16, 17, 18, 100}) {
    EXPECT_EQ(chiSquare(Stream(BrngMT19937, {11}), many, r.data(), v), 0);
    expectDistribution(
        r, [=](double x) { return __ebodChi2CDF(v, x); }, ("chi-square " + std::to_string(v)).c_str());
  }
  // Zero degrees of freedom are accepted and give 0. The loop left a positive number in r[1], so
  // the call must have written this 0.
  EXPECT_EQ(chiSquare(Stream(BrngMT19937, {11}), 2, r.data(), 0), 0);
  EXPECT_EQ(r[1], 0);
}

TYPED_TEST(Shapes, OfBetaNumbers) {
  using T = TypeParam;
  constexpr struct {
    double p, q;
  } shapes[] = {{0.3, 0.2}, {0.5, 0.5}, {0.5, 0.75},  {0.9, 0.9}, {0.5, 3}, {3, 0.5},  {0.9, 1.1}, {1, 0.3},
                {0.4, 1},   {1, 1},     {1.01, 1.01}, {2, 2},     {3, 1.5}, {200, 30}, {2, 1e5}};
  std::vector<T> r(many);
  for (const auto [p, q] : shapes) {
    EXPECT_EQ(beta(Stream(BrngMT19937, {11}), many, r.data(), T(p), T(q), T(0), T(1)), 0);
    // The status above is checked all the same. For a shape of 0.2 the share within 2^-24 of 1
    // goes with 2^-4.8, about 0.036, and rounding heaps it onto a few values.
    if (sizeof(T) == 4 && std::min(p, q) < 0.5) continue;  // too much lies between the floats next to 1
    const BetaFunction cdf{T(p), T(q)};
    expectDistribution(r, cdf, ("beta " + std::to_string(p) + ' ' + std::to_string(q)).c_str());
  }
}

// Large shapes multiply the errors of logarithms: of the first, numbers used to spread by 7 % too much. For a
// shape that is much larger than q, the distance from 1 times the larger one has a gamma distribution.
TEST(BetaNumbers, AreExactForLargeShapes) {
  std::vector<double> r(100000);
  for (const auto& [p, q] : {std::pair(1e9, 1000), {1e10, 1000}, {1e12, 2}}) {
    EXPECT_EQ(beta(Stream(BrngMT19937, {11}), r.size(), r.data(), p, double(q)), 0);
    // The subtraction is exact for x from 0.5 to 1. With p = 1e12 and q = 2 the factor is 1e12 +
    // 0.5, and doubles just below 1, which are 1.1e-16 apart, still resolve steps of about 1.1e-4.
    for (double& x : r) x = (1 - x) * (p + (q - 1) / 2.0);
    expectDistribution(
        r, [q = q](double x) { return __ebodChi2CDF(2 * q, 2 * x); }, std::to_string(p).c_str());
  }
}

// Nearly all of them are 0 or 1, and all candidates are too small for a number.
TYPED_TEST(Shapes, OfBetaNumbersMayBeTiny) {
  using T = TypeParam;
  std::vector<T> r(many);
  EXPECT_EQ(beta(Stream(BrngMT19937, {11}), many, r.data(), T(1e-9), T(2e-9)), 0);
  // The mean is p / (p + q) = 1/3, in effect the share of ones. Its standard deviation is the root
  // of (2/9) / 500000, about 0.00067, so the tolerance is some 4.5 of them.
  EXPECT_NEAR(std::accumulate(r.begin(), r.end(), 0.0) / many, 1.0 / 3, 0.003);
}

TYPED_TEST(Shapes, ComeFromChosenNumbers) {
  using T = TypeParam;
  const double relative = sizeof(T) == 8 ? 1e-7 : 2e-6;  // fast doubles have half of their digits
  const auto expectResult = [=](auto make, std::vector<double> numbers, double expected, const char* what) {
    T r = -1;
    EXPECT_EQ(make(Chosen::stream(numbers), &r), 0) << what;
    EXPECT_NEAR(r, expected, expected * relative) << what;
  };
  const auto gammaOf = [](double alpha) {
    return [=](StreamHeader* s, T* r) { return gamma(s, 1, r, T(alpha)); };
  };
  // A normal number by Box and Muller: 0.4 gives the radius 1.354, and 0.1, the third number of
  // the stream, the angle of 36 degrees, together 0.796. With d = 2.167 the cube below turns it
  // into 3.56.
  const double normal = std::sqrt(-2 * std::log(0.4)) * std::sin(2 * std::numbers::pi * 0.1),
               d = 2.5 - 1.0 / 3;
  expectResult(gammaOf(2.5), {0.4, 0.2, 0.1, 0.3}, d * std::pow(1 + normal / std::sqrt(9 * d), 3), "above 1");
  expectResult(gammaOf(0.75), {0.4, 0.1}, std::pow(-std::log(0.4), 4.0 / 3), "Weibull");
  // The first number picks the branch. 0.25 gives 0.25^(1 / alpha) = 0.25^2. For 0.75 the
  // remaining 0.25 is divided by alpha, and its -ln 0.5 = 0.693 leads to (0.5 + 0.5 * 0.693)^2,
  // about 0.717.
  expectResult(gammaOf(0.5), {0.25, 0.9}, 0.0625, "small shape, near");
  expectResult(gammaOf(0.5), {0.75, 0.5}, std::pow(0.5 - 0.5 * std::log(0.5), 2), "small shape, far");
  expectResult([](StreamHeader* s, T* r) { return chiSquare(s, 1, r, 4); }, {0.25, 0.5}, -2 * std::log(0.125),
               "chi-square");

  const auto betaOf = [](double p, double q) {
    return [=](StreamHeader* s, T* r) { return beta(s, 1, r, T(p), T(q)); };
  };
  expectResult(betaOf(0.5, 0.5), {0.25, 0.5}, 0.2, "Johnk");
  // The first number picks a half and is stretched over it: 0.25 / 0.5 = 0.5, raised to 1 / 0.875
  // = 8/7. That gives 0.226 on the left and the same distance from 1 on the right.
  expectResult(betaOf(0.875, 0.875), {0.25, 0.5}, 0.5 * std::pow(0.5, 8.0 / 7), "both below 1, left");
  expectResult(betaOf(0.875, 0.875), {0.75, 0.5}, 1 - 0.5 * std::pow(0.5, 8.0 / 7), "both below 1, right");
  // The range is parted at t = (1 - p) / (1 - p + q) = 0.5 / 3.5, and share, about 0.576, belongs
  // to the left part. So 0.25 falls left and gives 0.027, while 0.75 falls right and gives 0.281.
  const double t = 1.0 / 7, share = 3 * t / (0.5 * std::pow(1 - t, 3) + 3 * t);
  expectResult(betaOf(0.5, 3), {0.25, 0.5}, t * std::pow(0.25 / share, 2), "one below 1, left");
  expectResult(betaOf(0.5, 3), {0.75, 0.125}, 1 - (1 - t) * std::cbrt(0.25 / (1 - share)),
               "one below 1, right");
  const double w = 3 * std::pow(3, 0.7453559924999299);
  expectResult(betaOf(3, 1.5), {0.75, 0.125}, w / (1.5 + w), "Cheng");
  expectResult(betaOf(1, 3), {0.125}, 0.5, "p = 1");
  expectResult(betaOf(3, 1), {0.125}, 0.5, "q = 1");

  std::vector<T> r(600);
  const Stream stream = Chosen::stream({0.25, 0.5});
  EXPECT_EQ(beta(stream, 600, r.data(), T(0.5), T(0.5)), 0);
  EXPECT_EQ(gamma(stream, 600, r.data(), T(0.5)), 0);
  EXPECT_EQ(chiSquare(stream, 600, r.data(), 4), 0);
  // Each result takes two numbers and no candidate is rejected, so 600 results need 1200 numbers,
  // asked for as 1024 and 176.
  EXPECT_EQ(Chosen::asked, (std::vector<int>{1024, 176, 1024, 176, 1024, 176}));
  // Without numbers the stream fails with -77, which has to come back to the caller whatever the
  // shape.
  Chosen::numbers.clear();
  for (const double shape : {0.5, 0.7, 1.0, 2.0}) {
    EXPECT_EQ(gamma(stream, 5, r.data(), T(shape)), -77);
    EXPECT_EQ(beta(stream, 5, r.data(), T(shape), T(0.5)), -77);
  }
}

// Set-ups are remembered from call to call.
TYPED_TEST(Shapes, TakeTurns) {
  using T = TypeParam;
  constexpr int n = 200;
  const T shapes[] = {T(0.3), T(0.5), T(0.7), T(0.9), T(2), T(3)};
  std::vector<Stream> streams;
  std::vector<T> all, turns;
  for (const T p : shapes)
    for (const T q : shapes) {
      // The copy makes the long runs, so the stream kept in the vector is still at its start for
      // the single calls.
      const Stream stream(streams.emplace_back(BrngMT19937, std::initializer_list<std::uint32_t>{1}));
      all.resize(all.size() + 2 * n);
      EXPECT_EQ(beta(stream, n, &all.end()[-2 * n], p, q), 0);
      EXPECT_EQ(gamma(stream, n, &all.end()[-n], p), 0);
    }
  turns.resize(all.size());
  // Each call has other shapes than the one before it. The kind is the outermost loop because a
  // stream must give its 200 beta numbers before the gamma numbers, as its copy did. Stream 7,
  // with p = q = 0.5, starts at 14 * 200 = 2800 in turns.
  for (int gammas = 0; gammas < 2; ++gammas)
    for (int k = 0; k < n; ++k)
      for (std::size_t i = 0; i < streams.size(); ++i) {
        T* const r = &turns[(2 * i + gammas) * n + k];
        const T p = shapes[i / 6], q = shapes[i % 6];
        EXPECT_EQ(gammas ? gamma(streams[i], 1, r, p) : beta(streams[i], 1, r, p, q), 0);
      }
  EXPECT_EQ(all, turns);
}

// Half of a pair of candidates is left for the next call, whatever its shape.
TYPED_TEST(Shapes, OfGammaNumbersShareCandidates) {
  using T = TypeParam;
  const Stream whole(BrngPhilox4x32x10, {5}), split(whole);
  std::vector<T> all(3000), parts(3000);
  EXPECT_EQ(gamma(whole, 3000, all.data(), T(2.5)), 0);
  // The lengths 1, 3, 7 up to 1023 are odd, so that calls end within a pair; a last call takes the
  // remaining 964.
  for (int k = 0, n = 1; k < 3000; k += n, n = 2 * n + 1) {
    n = std::min(n, 3000 - k);
    EXPECT_EQ(gamma(split, n, &parts[k], T(2.5)), 0);
  }
  EXPECT_EQ(all, parts);

  const Stream stream = Chosen::stream({0.4, 0.5, 0.3, 0.6});
  T r[2];
  EXPECT_EQ(gamma(stream, 1, r, T(5)), 0);
  EXPECT_EQ(gamma(stream, 1, r, T(0.7)), 0);  // which takes its own numbers
  // Takes the candidate that shape 5 left over, so nothing more is asked for.
  EXPECT_EQ(gamma(stream, 1, r, T(1.5)), 0);
  EXPECT_EQ(Chosen::asked, (std::vector<int>{4, 2}));
}

TYPED_TEST(Shapes, StayInTheirRange) {
  using T = TypeParam;
  const T last = 1 - std::numeric_limits<T>::epsilon() / 2;
  T r[64];
  for (const T p : {T(0.2), T(0.5), T(0.9), T(1), T(3)}) {
    for (const T q : {T(0.2), T(0.75), T(1), T(2)}) {
      EXPECT_EQ(beta(Chosen::stream({0, 0.5, last, 0.3, 0.2, 0, 0.6, 0.1}), 64, r, p, q, T(-3), T(0.1)), 0);
      for (const T x : r) EXPECT_TRUE(x >= -3 && x <= T(-3) + T(0.1)) << p << ' ' << q << ' ' << x;
    }
    EXPECT_EQ(gamma(Chosen::stream({0, 0.5, last, 0.3, 0.2, 0, 0.6, 0.1}), 64, r, p, T(2), T(1)), 0);
    for (const T x : r) EXPECT_TRUE(x >= 2 && std::isfinite(x)) << p << ' ' << x;
  }
  // A candidate from a damaged image is rejected, however far it lies.
  const T far = std::numeric_limits<T>::infinity();
  // far - far is NaN, for which every ordered comparison is false, so a rejection written the
  // wrong way round would let it through. 1e30 is finite, but its cube overflows in float.
  for (const T normal : {far, -far, far - far, T(1e30)}) {
    const Stream stream(BrngMT19937, {1});
    // Draws nothing, but makes the stream set up the chunk that is searched for next.
    EXPECT_EQ(gamma(stream, 0, r, T(2)), 0);
    T* const spare = static_cast<T*>(__eboSearchChunk(stream, sizeof(T) == 8 ? 7 : 8));
    ASSERT_NE(spare, nullptr);
    spare[0] = 0;
    spare[1] = normal;
    EXPECT_EQ(gamma(stream, 1, r, T(2)), 0);
    EXPECT_TRUE(r[0] > 0 && r[0] < 100) << normal << ' ' << r[0];
  }
  const T none = std::numeric_limits<T>::quiet_NaN();
  EXPECT_EQ(gamma(Stream(BrngMT19937, {1}), 64, r, none), RngStatusBadArgument);
}

// With the shapes exchanged, the same numbers are measured from the other end.
TYPED_TEST(Shapes, OfBetaNumbersMirror) {
  using T = TypeParam;
  T r[100], mirrored[100];
  EXPECT_EQ(beta(Stream(BrngMT19937, {1}), 100, r, T(0.5), T(3)), 0);
  EXPECT_EQ(beta(Stream(BrngMT19937, {1}), 100, mirrored, T(3), T(0.5)), 0);
  // The comparison is exact, so the exchanged call must find the same number and subtract it from
  // 1 as its last step.
  for (int k = 0; k < 100; ++k) EXPECT_EQ(mirrored[k], 1 - r[k]);
}
