// What distributions take from a stream: how many uniform numbers, and of which type. Users of quasi-random
// streams and of streams of their own numbers go by what the header says of it.
#include <cmath>
#include <functional>

#include "tests/support/stream.hpp"

namespace {

// A generator that counts what it hands out
struct Counting {
  static inline long floats, doubles;
  static inline std::uint64_t state;

  static double next() {
    // The upper 53 of the 64 bits, scaled by 2^-53, give a double from 0 up to 1 - 2^-53 without
    // rounding.
    return static_cast<double>((state = state * 6364136223846793005 + 1) >> 11) * 0x1p-53;
  }
  // The size of T picks the counter. It grows by the n asked for, so numbers that a distribution
  // takes and throws away count as well.
  template <class T>
  static std::int32_t hand(StreamHeader*, std::int32_t n, T* r, T a, T b) {
    (sizeof(T) == 4 ? floats : doubles) += n;
    for (int k = 0; k < n; ++k) r[k] = a + (b - a) * static_cast<T>(next());
    return 0;
  }
  // The counters belong to the type, not to a stream, so they go back to zero with each new
  // stream, and a previous one must be done by then. The state restarts too, which makes the
  // numbers repeatable.
  static Stream stream() {
    // The first and last functions do nothing. A distribution that took whole words instead would
    // leave both counters at 0 and fail.
    static const BrngProperties row{
        sizeof(StreamHeader) + 16,
        1,
        1,
        4,
        32,
        [](std::int32_t, StreamHeader*, std::int32_t, const std::uint32_t*) { return 0; },
        hand<float>,
        hand<double>,
        [](StreamHeader*, std::int32_t, void*) { return 0; }};
    // Static, so that many streams share one entry of the registry, whose room is limited.
    static const int id = __eboRegisterBrng(&row);
    floats = doubles = 0;
    state = 1;
    return Stream(id);
  }
};

constexpr int many = 1000;
// Outside Counting these names are the types to expect; the counters of the same names need the
// prefix.
enum Type { floats, doubles };

void expectTaken(const char* what, double each, Type type, const std::function<int(StreamHeader*)>& draw) {
  EXPECT_EQ(draw(Counting::stream()), 0) << what;
  const long taken = type == floats ? Counting::floats : Counting::doubles;
  // The sum equals the count of the expected type just when the other count is 0.
  EXPECT_EQ(taken, Counting::floats + Counting::doubles) << what << " takes the other type";
  // For 3 each, exactly 3000 must be taken. Zero stands for rejection, where some tries fail and
  // the total is above 1000 but not known beforehand.
  if (each > 0)
    EXPECT_EQ(taken, std::lround(each * many)) << what;
  else
    EXPECT_GT(taken, many) << what;
}

constexpr double rejection = 0;  // more than one each

}  // namespace

TEST(Taken, ByWholeNumbers) {
  std::vector<std::int32_t> r(many);
  // Puts the parameters into the message and passes them on to the call unchanged, always with
  // method 0.
  const auto expectUniform = [&](const char* what, double each, Type type, auto call, auto... parameters) {
    std::string text(what);
    ((text += ' ' + std::to_string(parameters)), ...);
    expectTaken(text.c_str(), each, type,
                [&](StreamHeader* s) { return call(0, s, many, r.data(), parameters...); });
  };
  expectUniform("integers", 1, doubles, _eboiRngUniform, 0, 10);
  // The smallest probability served by floats is tried at 2^-16, about 1.526e-5; the 1.5e-5 below
  // it needs doubles.
  for (const double p : {0.5, 0x1p-16}) {
    expectUniform("Bernoulli", 1, floats, _eboiRngBernoulli, p);
    expectUniform("geometric", 1, floats, _eboiRngGeometric, p);
  }
  expectUniform("Bernoulli", 1, doubles, _eboiRngBernoulli, 1.5e-5);
  expectUniform("geometric", 1, doubles, _eboiRngGeometric, 1.5e-5);

  // The rarer outcome decides: 1000 * 0.02999 = 29.99, and 10^9 * 2e-8 = 20. At 1000 * 0.03 = 30
  // rejection takes over.
  expectUniform("binomial", 1, doubles, _eboiRngBinomial, 1000, 0.02999);
  expectUniform("binomial", 1, doubles, _eboiRngBinomial, 1000000000, 1 - 2e-8);
  expectUniform("binomial", rejection, floats, _eboiRngBinomial, 1000, 0.97);
  expectUniform("binomial", rejection, floats, _eboiRngBinomial, 65535, 0.5);
  expectUniform("binomial", rejection, doubles, _eboiRngBinomial, 65536, 0.5);

  expectUniform("Poisson", 1, doubles, _eboiRngPoisson, 26.99);
  expectUniform("Poisson", rejection, floats, _eboiRngPoisson, 27);
  expectUniform("Poisson", rejection, floats, _eboiRngPoisson, 65535.9);
  expectUniform("Poisson", rejection, doubles, _eboiRngPoisson, 65536);

  expectUniform("negative binomial", 1, doubles, _eboiRngNegbinomial, 1, 1e-9);
  expectUniform("negative binomial", 1, doubles, _eboiRngNegbinomial, 100.9, 0.5);
  expectUniform("negative binomial", rejection, floats, _eboiRngNegbinomial, 101, 0.5);
  expectUniform("negative binomial", rejection, floats, _eboiRngNegbinomial, 65535, 0.5);
  expectUniform("negative binomial", rejection, doubles, _eboiRngNegbinomial, 65536, 0.5);
  expectUniform("negative binomial", rejection, doubles, _eboiRngNegbinomial, 2, 1e-8);

  // Barely above 1 the first parameter already leads to rejection, while exactly 1 takes one
  // number even at 1e-9.
  expectUniform("negative binomial", rejection, doubles, _eboiRngNegbinomial, 1.000001, 4e-8);
  expectUniform("hypergeometric", 1, doubles, _eboiRngHypergeometric, 156, 78, 78);  // 79^2 / 158 = 39.5
  // Here 80^2 / 160 = 40, just enough for rejection.
  expectUniform("hypergeometric", rejection, floats, _eboiRngHypergeometric, 158, 79, 79);
  expectUniform("hypergeometric", rejection, doubles, _eboiRngHypergeometric, 40000000, 20000000, 20000000);

  for (const double mean : {0.5, 50.0, 1e8})
    expectTaken("Poisson, method 1", 1, floats,
                [&](StreamHeader* s) { return _eboiRngPoisson(1, s, many, r.data(), mean); });
  const std::vector<double> means(many, 50);
  expectTaken("Poisson of many means", 1, floats,
              [&](StreamHeader* s) { return _eboiRngPoissonV(0, s, many, r.data(), means.data()); });
}

TEST(Taken, ByContinuousNumbers) {
  std::vector<double> r(many);
  std::vector<float> f(many);
  // Runs the double and the float version with the same parameters; each must take numbers of its
  // own type.
  const auto expectUniform = [&](const char* what, double each, auto ofDoubles, auto ofFloats, int method,
                                 auto... parameters) {
    std::string text(what);
    ((text += ' ' + std::to_string(parameters)), ...);
    expectTaken(text.c_str(), each, doubles,
                [&](StreamHeader* s) { return ofDoubles(method, s, many, r.data(), parameters...); });
    expectTaken(text.c_str(), each, floats,
                [&](StreamHeader* s) { return ofFloats(method, s, many, f.data(), parameters...); });
  };
// Builds both function names from one word. The first of the remaining arguments is the method.
#define EXPECT_TAKEN(each, name, ...) expectUniform(#name, each, _ebodRng##name, _ebosRng##name, __VA_ARGS__)
  EXPECT_TAKEN(1, Uniform, 0, 1, 2);
  EXPECT_TAKEN(2, Gaussian, 0, 0, 1);
  EXPECT_TAKEN(1, Gaussian, 1, 0, 1);
  EXPECT_TAKEN(1, Gaussian, 2, 0, 1);
  EXPECT_TAKEN(1, Exponential, 0, 0, 1);
  EXPECT_TAKEN(1, Gumbel, 0, 0, 1);
  EXPECT_TAKEN(2, Laplace, 0, 0, 1);
  EXPECT_TAKEN(1, Rayleigh, 0, 0, 1);
  EXPECT_TAKEN(1, Weibull, 0, 2, 0, 1);
  EXPECT_TAKEN(1, Cauchy, 0, 0, 1);
  EXPECT_TAKEN(1, Lognormal, 1, 0, 1, 0, 1);
  EXPECT_TAKEN(1, Gamma, 0, 1, 0, 1);
  EXPECT_TAKEN(rejection, Gamma, 0, 2, 0, 1);
  EXPECT_TAKEN(1, ChiSquare, 0, 1);
  EXPECT_TAKEN(3, ChiSquare, 0, 3);
  EXPECT_TAKEN(1, ChiSquare, 0, 2);
  // Even degrees of freedom take half as many numbers, 16 / 2 = 8, whereas 3 take all three.
  EXPECT_TAKEN(8, ChiSquare, 0, 16);
  EXPECT_TAKEN(1, Beta, 0, 1, 5, 0, 1);
  EXPECT_TAKEN(1, Beta, 0, 0.5, 1, 0, 1);
  EXPECT_TAKEN(rejection, Beta, 0, 2, 3, 0, 1);
#undef EXPECT_TAKEN
  // The macro does not fit here, since this float version takes doubles.
  expectTaken("float beta 4096", rejection, doubles,
              [&](StreamHeader* s) { return _ebosRngBeta(0, s, many, f.data(), 4096, 2, 0, 1); });
}
