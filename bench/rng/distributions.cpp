// Filling an array with numbers of a distribution, by one call or by calls for one number or ten, against the
// standard library with its fastest engine and against GSL.
#pragma GCC optimize("O3")  // the best for the peers, which live in headers
#if __has_include(<gsl/gsl_randist.h>)
#include <gsl/gsl_randist.h>
// Wraps an expression in a lambda that captures nothing and so converts to the function pointer
// compare takes. The expression refers to the generator as g. Each use of the macro is a lambda of
// its own and so has its own generator, allocated on the first call and then kept for the rest of
// the process, so successive calls continue one sequence. Results are double whatever type this
// library fills.
#define GSL(call)                                                 \
  [](double* r, int n) {                                          \
    static const gsl_rng* const g = gsl_rng_alloc(gsl_rng_taus2); \
    for (int k = 0; k < n; ++k) r[k] = call;                      \
  }
#else
// A null pointer tells compare to leave the GSL peer out.
#define GSL(call) nullptr
#endif

#include <random>
#include <vector>

#include "bench/bench.hpp"
#include "zyn_rng.h"

namespace {

template <class T>
bench::Peer standard(const char* name, std::vector<T>& r, auto engine, auto distribution) {
  // Engine and distribution are held by value, so each peer draws from its own sequence, and the
  // lambda is mutable because both change with use. The array is held by reference and must
  // outlive the peer.
  return {name, [&r, engine, distribution]() mutable {
            auto local = engine;  // which the compiler knows better than a captured one
            for (T& x : r) x = distribution(local);
            // Writing the state back lets the next call go on where this one stopped. Without it
            // every repetition would produce the same numbers. The distribution is used in place,
            // so anything it has saved up also carries over.
            engine = local;
            bench::keep(r.data());
          }};
}

// Numbers per measured run. It has to be a multiple of the `atOnce` values in use, which are 1, 10
// and the size itself, or the last call would write past the end of the array.
constexpr int size = 10000;

// `distributions` is the standard library's, if it has it.
template <class T, int atOnce = size>
void compare(const std::string& name, void (*ours)(StreamHeader*, int, T*), void (*gsl)(double*, int),
             auto... distributions) {
  const unsigned seed = 1;
  std::vector<T> r(size);
  StreamHeader* stream;
  // If no stream can be made, the case is skipped without a line of output.
  if (__eboNewStreamEx(&stream, BrngMT19937, 1, &seed) != 0) return;
  // The fold adds three peers, one for each engine, for every distribution passed. With one
  // distribution that makes three, and with none the fold is empty and only GSL can remain.
  std::vector<bench::Peer> peers;
  (peers.insert(peers.end(), {standard("mt19937", r, std::mt19937(), distributions),
                              standard("mt19937_64", r, std::mt19937_64(), distributions),
                              standard("minstd_rand", r, std::minstd_rand(), distributions)}),
   ...);
  // GSL's lambda writes doubles, so it needs a buffer of its own even where T is float or an
  // integer.
  std::vector<double> doubles(size);
  if (gsl)
    peers.push_back({"GSL", [&] {
                       gsl(doubles.data(), size);
                       bench::keep(doubles.data());
                     }});
  // Qualified, because the plain name would find the template in this file.
  bench::compare(
      name, size,
      [&] {
        // With atOnce = 10 this makes 1,000 calls, at k = 0, 10, up to 9990. With the default
        // there is a single call for all 10,000. Either way the whole array is filled, so the time
        // per number is comparable.
        for (int k = 0; k < size; k += atOnce) ours(stream, atOnce, &r[k]);
        bench::keep(r.data());
      },
      peers);
  // Only now, since the measured function uses the stream until compare returns.
  __eboDeleteStream(&stream);
}

// One number a call, and ten
template <class T>
void compareFew(const std::string& name, void (*ours)(StreamHeader*, int, T*), void (*gsl)(double*, int),
                auto... distributions) {
  // Only this library's calls get shorter. The peers produce one number at a time anyway and still
  // fill the whole array.
  compare<T, 1>(name + ", one", ours, gsl, distributions...);
  compare<T, 10>(name + ", ten", ours, gsl, distributions...);
}

}  // namespace

// The expression has to use the names s, n and r for stream, count and output. Whatever status the
// call returns is dropped.
#define OURS(T, call) [](StreamHeader* s, int n, T* r) { call; }

// The shapes lie on both sides of 1, where the density changes its form: below 1 it grows without
// bound towards 0. The scale is 1 throughout, which the standard library takes by default.
BENCH(GammaNumbers) {
  compare<double>("gamma 2.5, double", OURS(double, _ebodRngGamma(0, s, n, r, 2.5, 0, 1)),
                  GSL(gsl_ran_gamma(g, 2.5, 1)), std::gamma_distribution<double>(2.5));
  // The peers differ in precision here: the standard library works in float, GSL still in double.
  compare<float>("gamma 2.5, float", OURS(float, _ebosRngGamma(0, s, n, r, 2.5, 0, 1)),
                 GSL(gsl_ran_gamma(g, 2.5, 1)), std::gamma_distribution<float>(2.5));
  compare<double>("gamma 0.7, double", OURS(double, _ebodRngGamma(0, s, n, r, 0.7, 0, 1)),
                  GSL(gsl_ran_gamma(g, 0.7, 1)), std::gamma_distribution<double>(0.7));
  // 0.7 has no exact float, so the literals carry the suffix. 2.5 above is exact and needs none.
  compare<float>("gamma 0.7, float", OURS(float, _ebosRngGamma(0, s, n, r, 0.7f, 0, 1)),
                 GSL(gsl_ran_gamma(g, 0.7, 1)), std::gamma_distribution<float>(0.7f));
  compare<double>("gamma 0.3, double", OURS(double, _ebodRngGamma(0, s, n, r, 0.3, 0, 1)),
                  GSL(gsl_ran_gamma(g, 0.3, 1)), std::gamma_distribution<double>(0.3));
  compare<float>("gamma 0.3, float", OURS(float, _ebosRngGamma(0, s, n, r, 0.3f, 0, 1)),
                 GSL(gsl_ran_gamma(g, 0.3, 1)), std::gamma_distribution<float>(0.3f));
}
// Chi-square with k degrees of freedom is a gamma distribution of shape k/2 and scale 2, so these
// cases amount to shapes 1.5 and 4.
BENCH(ChiSquareNumbers) {
  compare<double>("chi-square 3, double", OURS(double, _ebodRngChiSquare(0, s, n, r, 3)),
                  GSL(gsl_ran_chisq(g, 3)), std::chi_squared_distribution<double>(3));
  compare<double>("chi-square 8, double", OURS(double, _ebodRngChiSquare(0, s, n, r, 8)),
                  GSL(gsl_ran_chisq(g, 8)), std::chi_squared_distribution<double>(8));
  compare<float>("chi-square 8, float", OURS(float, _ebosRngChiSquare(0, s, n, r, 8)),
                 GSL(gsl_ran_chisq(g, 8)), std::chi_squared_distribution<float>(8));
}
// The standard library has no beta distribution, so GSL is the only peer and the ratio is against
// it alone. The parameters cover both below 1, one on each side, and both above 1.
BENCH(BetaNumbers) {
  compare<double>("beta 0.5 0.5, double", OURS(double, _ebodRngBeta(0, s, n, r, 0.5, 0.5, 0, 1)),
                  GSL(gsl_ran_beta(g, 0.5, 0.5)));
  compare<double>("beta 0.9 0.9, double", OURS(double, _ebodRngBeta(0, s, n, r, 0.9, 0.9, 0, 1)),
                  GSL(gsl_ran_beta(g, 0.9, 0.9)));
  compare<double>("beta 0.5 3, double", OURS(double, _ebodRngBeta(0, s, n, r, 0.5, 3, 0, 1)),
                  GSL(gsl_ran_beta(g, 0.5, 3)));
  compare<double>("beta 2 3, double", OURS(double, _ebodRngBeta(0, s, n, r, 2, 3, 0, 1)),
                  GSL(gsl_ran_beta(g, 2, 3)));
  compare<float>("beta 2 3, float", OURS(float, _ebosRngBeta(0, s, n, r, 2, 3, 0, 1)),
                 GSL(gsl_ran_beta(g, 2, 3)));
}
// Location 0 and scale 1 are used where a distribution has them, which are also the defaults of
// the standard library's classes.
BENCH(ContinuousNumbers) {
  compare<double>("exponential, double", OURS(double, _ebodRngExponential(0, s, n, r, 0, 1)),
                  GSL(gsl_ran_exponential(g, 1)), std::exponential_distribution<double>());
  compare<float>("exponential, float", OURS(float, _ebosRngExponential(0, s, n, r, 0, 1)),
                 GSL(gsl_ran_exponential(g, 1)), std::exponential_distribution<float>());
  // The number in the name is the method, the first argument of the call. The three Gaussian
  // methods meet the same peers, so their lines can be compared with each other. GSL takes part
  // with its ziggurat variant, not with its plain Gaussian function.
  compare<double>("Gaussian 0, double", OURS(double, _ebodRngGaussian(0, s, n, r, 0, 1)),
                  GSL(gsl_ran_gaussian_ziggurat(g, 1)), std::normal_distribution<double>());
  compare<float>("Gaussian 0, float", OURS(float, _ebosRngGaussian(0, s, n, r, 0, 1)),
                 GSL(gsl_ran_gaussian_ziggurat(g, 1)), std::normal_distribution<float>());
  compare<double>("Gaussian 1, double", OURS(double, _ebodRngGaussian(1, s, n, r, 0, 1)),
                  GSL(gsl_ran_gaussian_ziggurat(g, 1)), std::normal_distribution<double>());
  compare<float>("Gaussian 1, float", OURS(float, _ebosRngGaussian(1, s, n, r, 0, 1)),
                 GSL(gsl_ran_gaussian_ziggurat(g, 1)), std::normal_distribution<float>());
  compare<double>("Gaussian 2, double", OURS(double, _ebodRngGaussian(2, s, n, r, 0, 1)),
                  GSL(gsl_ran_gaussian_ziggurat(g, 1)), std::normal_distribution<double>());
  compare<float>("Gaussian 2, float", OURS(float, _ebosRngGaussian(2, s, n, r, 0, 1)),
                 GSL(gsl_ran_gaussian_ziggurat(g, 1)), std::normal_distribution<float>());
  // Laplace and Rayleigh have no class in the standard library, so they too run against GSL alone.
  compare<double>("Laplace, double", OURS(double, _ebodRngLaplace(0, s, n, r, 0, 1)),
                  GSL(gsl_ran_laplace(g, 1)));
  compare<double>("Rayleigh, double", OURS(double, _ebodRngRayleigh(0, s, n, r, 0, 1)),
                  GSL(gsl_ran_rayleigh(g, 1)));
  // GSL takes the scale first and the shape second, so its arguments are 1, 2.5 where the standard
  // library starts with the shape.
  compare<double>("Weibull, double", OURS(double, _ebodRngWeibull(0, s, n, r, 2.5, 0, 1)),
                  GSL(gsl_ran_weibull(g, 1, 2.5)), std::weibull_distribution<double>(2.5));
  compare<double>("Cauchy, double", OURS(double, _ebodRngCauchy(0, s, n, r, 0, 1)), GSL(gsl_ran_cauchy(g, 1)),
                  std::cauchy_distribution<double>());
  compare<double>("lognormal, double", OURS(double, _ebodRngLognormal(0, s, n, r, 0, 1, 0, 1)),
                  GSL(gsl_ran_lognormal(g, 0, 1)), std::lognormal_distribution<double>());
}
// Whole numbers, stored as 32-bit integers for this library and the standard one. GSL's results
// are converted to double by its lambda.
BENCH(Counts) {
  using Int = std::int32_t;
  // All three cover 0 to 999, but the bounds are written differently: the standard library
  // includes its upper bound, so it gets 999, while GSL takes the count of values.
  compare<Int>("integers below 1000", OURS(Int, _eboiRngUniform(0, s, n, r, 0, 1000)),
               GSL(gsl_rng_uniform_int(g, 1000)), std::uniform_int_distribution<Int>(0, 999));
  // The standard distribution yields bool, which becomes 0 or 1 on assignment to the array.
  compare<Int>("Bernoulli 0.3", OURS(Int, _eboiRngBernoulli(0, s, n, r, 0.3)), GSL(gsl_ran_bernoulli(g, 0.3)),
               std::bernoulli_distribution(0.3));
  // GSL counts the trials up to the first success and so starts at 1, the standard library counts
  // the failures before it and starts at 0. The values differ by one.
  compare<Int>("geometric 0.1", OURS(Int, _eboiRngGeometric(0, s, n, r, 0.1)), GSL(gsl_ran_geometric(g, 0.1)),
               std::geometric_distribution<Int>(0.1));
  compare<Int>("Poisson 5", OURS(Int, _eboiRngPoisson(0, s, n, r, 5)), GSL(gsl_ran_poisson(g, 5)),
               std::poisson_distribution<Int>(5));
  compare<Int>("Poisson 50", OURS(Int, _eboiRngPoisson(0, s, n, r, 50)), GSL(gsl_ran_poisson(g, 50)),
               std::poisson_distribution<Int>(50));
  // The same mean and peers as the line before, with only the method changed.
  compare<Int>("Poisson 50, method 1", OURS(Int, _eboiRngPoisson(1, s, n, r, 50)),
               GSL(gsl_ran_poisson(g, 50)), std::poisson_distribution<Int>(50));
  // GSL expects the probability before the number of trials, the others the reverse.
  compare<Int>("binomial 20 0.3", OURS(Int, _eboiRngBinomial(0, s, n, r, 20, 0.3)),
               GSL(gsl_ran_binomial(g, 0.3, 20)), std::binomial_distribution<Int>(20, 0.3));
  compare<Int>("binomial 1000 0.3", OURS(Int, _eboiRngBinomial(0, s, n, r, 1000, 0.3)),
               GSL(gsl_ran_binomial(g, 0.3, 1000)), std::binomial_distribution<Int>(1000, 0.3));
  // GSL takes the two groups separately and the sample last. A population of 100 with 40 marked
  // therefore becomes 40 and 60, with 30 drawn. The larger case follows the same pattern: 4000,
  // 6000 and 1000.
  compare<Int>("hypergeometric 100 30 40", OURS(Int, _eboiRngHypergeometric(0, s, n, r, 100, 30, 40)),
               GSL(gsl_ran_hypergeometric(g, 40, 60, 30)));
  compare<Int>("hypergeometric 10000 1000 4000",
               OURS(Int, _eboiRngHypergeometric(0, s, n, r, 10000, 1000, 4000)),
               GSL(gsl_ran_hypergeometric(g, 4000, 6000, 1000)));
  // Here too GSL wants the probability first. The mean number of failures is 3 * 0.8 / 0.2 = 12,
  // and in the next case 50 * 0.9 / 0.1 = 450.
  compare<Int>("negative binomial 3 0.2", OURS(Int, _eboiRngNegbinomial(0, s, n, r, 3, 0.2)),
               GSL(gsl_ran_negative_binomial(g, 0.2, 3)), std::negative_binomial_distribution<Int>(3, 0.2));
  compare<Int>("negative binomial 50 0.1", OURS(Int, _eboiRngNegbinomial(0, s, n, r, 50, 0.1)),
               GSL(gsl_ran_negative_binomial(g, 0.1, 50)), std::negative_binomial_distribution<Int>(50, 0.1));
}
// Each entry prints two lines, one for single numbers and one for tens. Set beside the lines for
// full arrays above, they show what a call costs before its first number.
BENCH(FewNumbers) {
  using Int = std::int32_t;
  // All three sides use the unit interval, which is the standard library's default.
  compareFew<double>("uniform", OURS(double, _ebodRngUniform(0, s, n, r, 0, 1)), GSL(gsl_rng_uniform(g)),
                     std::uniform_real_distribution<double>());
  compareFew<double>("exponential", OURS(double, _ebodRngExponential(0, s, n, r, 0, 1)),
                     GSL(gsl_ran_exponential(g, 1)), std::exponential_distribution<double>());
  compareFew<double>("Gaussian, method 0", OURS(double, _ebodRngGaussian(0, s, n, r, 0, 1)),
                     GSL(gsl_ran_gaussian_ziggurat(g, 1)), std::normal_distribution<double>());
  compareFew<double>("Gaussian, method 2", OURS(double, _ebodRngGaussian(2, s, n, r, 0, 1)),
                     GSL(gsl_ran_gaussian_ziggurat(g, 1)), std::normal_distribution<double>());
  compareFew<double>("gamma 2.5", OURS(double, _ebodRngGamma(0, s, n, r, 2.5, 0, 1)),
                     GSL(gsl_ran_gamma(g, 2.5, 1)), std::gamma_distribution<double>(2.5));
  compareFew<double>("beta 2 3", OURS(double, _ebodRngBeta(0, s, n, r, 2, 3, 0, 1)),
                     GSL(gsl_ran_beta(g, 2, 3)));
  compareFew<double>("Cauchy", OURS(double, _ebodRngCauchy(0, s, n, r, 0, 1)), GSL(gsl_ran_cauchy(g, 1)),
                     std::cauchy_distribution<double>());
  compareFew<Int>("integers below 1000", OURS(Int, _eboiRngUniform(0, s, n, r, 0, 1000)),
                  GSL(gsl_rng_uniform_int(g, 1000)), std::uniform_int_distribution<Int>(0, 999));
  compareFew<Int>("Poisson 5", OURS(Int, _eboiRngPoisson(0, s, n, r, 5)), GSL(gsl_ran_poisson(g, 5)),
                  std::poisson_distribution<Int>(5));
  compareFew<Int>("Poisson 50", OURS(Int, _eboiRngPoisson(0, s, n, r, 50)), GSL(gsl_ran_poisson(g, 50)),
                  std::poisson_distribution<Int>(50));
  compareFew<Int>("binomial 20 0.3", OURS(Int, _eboiRngBinomial(0, s, n, r, 20, 0.3)),
                  GSL(gsl_ran_binomial(g, 0.3, 20)), std::binomial_distribution<Int>(20, 0.3));
  compareFew<Int>("binomial 1000 0.3", OURS(Int, _eboiRngBinomial(0, s, n, r, 1000, 0.3)),
                  GSL(gsl_ran_binomial(g, 0.3, 1000)), std::binomial_distribution<Int>(1000, 0.3));
  // With one success asked for this is a geometric distribution, and so small a probability makes
  // the counts large: the mean is 0.999 / 0.001 = 999.
  compareFew<Int>("negative binomial 1 0.001", OURS(Int, _eboiRngNegbinomial(0, s, n, r, 1, 0.001)),
                  GSL(gsl_ran_negative_binomial(g, 0.001, 1)),
                  std::negative_binomial_distribution<Int>(1, 0.001));
}
