// Error and gamma functions and the inverse error functions. Where no vector function exists, one call for
// each element is what users have.
#include <cmath>

#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

#if __has_include(<boost/math/special_functions/erf.hpp>)
#include <boost/math/special_functions/erf.hpp>
#include <boost/math/special_functions/expint.hpp>
// EACH is defined further down, which is enough, because a macro is expanded where it is used. The
// expression is pasted behind the namespace, so it must start with the name of a Boost function
// and may go on with arithmetic, as in erfc_inv(2 * x) * -M_SQRT2. Its variable must be called x,
// the name EACH gives to the current element.
#define BOOST(expression) EACH(boost::math::expression)
#else
// Without Boost the peers of the inverse functions and of ExpInt1 have a null function. The
// argument is dropped unread, so the same lines compile with and without the library.
#define BOOST(expression) nullptr
#endif
// EACH(std::erf(x)): that for every element
#define EACH(expression)                                    \
  [](auto v) {                                              \
    for (unsigned i = 0; i < sizeof v / sizeof v[0]; ++i) { \
      const auto x = v[i];                                  \
      v[i] = expression;                                    \
    }                                                       \
    return v;                                               \
  }

// The two libmvec functions used here also serve CdfNorm, which is erfc(-x / sqrt(2)) / 2: for x =
// 0 that is erfc(0) / 2 = 0.5. Its inverse is -sqrt(2) erfc_inv(2 x), so 0.5 leads back to 0. In
// the float versions the constants are converted to float, or the peer would compute in double.
// The ranges of the inverse functions end just before their poles: -1 and 1 for ErfInv, 0 and 2
// for ErfcInv, 0 and 1 for CdfNormInv.
LIBMVEC(erf)
LIBMVEC(erfc)

// HA among functions of its accuracy, LA and EP among all
#define COMPARE(function, low, high, floatHA, floatLA, doubleHA, doubleLA)           \
  BENCH(function) {                                                                  \
    bench::compareVectors("float HA", _arqs##function, low, high, {floatHA});        \
    bench::compareVectors("float LA", _arqs##function##_21, low, high, {floatLA});   \
    bench::compareVectors("float EP", _arqs##function##_11, low, high, {floatLA});   \
    bench::compareVectors("double HA", _arqd##function, low, high, {doubleHA});      \
    bench::compareVectors("double LA", _arqd##function##_50, low, high, {doubleLA}); \
    bench::compareVectors("double EP", _arqd##function##_26, low, high, {doubleLA}); \
  }
#define PEER(name, function) \
  { name, function }
#define COMPARE_EACH(function, low, high, name, peer) \
  COMPARE(function, low, high, PEER(name, peer), PEER(name, peer), PEER(name, peer), PEER(name, peer))

COMPARE(Erf, -3, 3, PEER("C library", EACH(std::erf(x))), PEER("libmvec", MVEC_s(v_erff)),
        PEER("C library", EACH(std::erf(x))), PEER("libmvec", MVEC_d(v_erf)))
COMPARE(Erfc, -3, 5, PEER("C library", EACH(std::erfc(x))), PEER("libmvec", MVEC_s(v_erfcf)),
        PEER("C library", EACH(std::erfc(x))), PEER("libmvec", MVEC_d(v_erfc)))
COMPARE(CdfNorm, -5, 4, PEER("C library", EACH(std::erfc(x* decltype(x)(-M_SQRT1_2)) / 2)),
        PEER("libmvec", [](auto x) { return MVEC_s(v_erfcf)(x * float(-M_SQRT1_2)) * 0.5f; }),
        PEER("C library", EACH(std::erfc(x* decltype(x)(-M_SQRT1_2)) / 2)),
        PEER("libmvec", [](auto x) { return MVEC_d(v_erfc)(x * -M_SQRT1_2) * 0.5; }))
COMPARE_EACH(ErfInv, -0.999, 0.999, "Boost.Math", BOOST(erf_inv(x)))
COMPARE_EACH(ErfcInv, 0.001, 1.999, "Boost.Math", BOOST(erfc_inv(x)))
COMPARE_EACH(CdfNormInv, 0.001, 0.999, "Boost.Math", BOOST(erfc_inv(2 * x) * -M_SQRT2))
COMPARE_EACH(ExpInt1, 0.01, 10, "Boost.Math", BOOST(expint(1, x)))

// Half of the callers' numbers may be negative, which takes further steps.
#define COMPARE_GAMMA(name, function)                                                                \
  BENCH(name) {                                                                                      \
    const struct {                                                                                   \
      const char *ofFloats, *ofDoubles;                                                              \
      double low, high;                                                                              \
    } ranges[] = {{"float", "double", 0.1, 30}, {"float, negative", "double, negative", -30, -0.1}}; \
    for (const auto& r : ranges) {                                                                   \
      bench::compareVectors(                                                                         \
          r.ofFloats, _arqs##name, r.low, r.high,                                                    \
          {{"C library", EACH(std::function(x))}, {"SLEEF", SLEEF(s, function##f, _u10)}});          \
      bench::compareVectors(                                                                         \
          r.ofDoubles, _arqd##name, r.low, r.high,                                                   \
          {{"C library", EACH(std::function(x))}, {"SLEEF", SLEEF(d, function##d, _u10)}});          \
    }                                                                                                \
  }
COMPARE_GAMMA(LGamma, lgamma)
COMPARE_GAMMA(TGamma, tgamma)
