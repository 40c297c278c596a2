/*
 * Times reciprocals, roots and powers built on roots, for arguments from 1 to 1000. The peers are
 * composed with THEN, which computes a root y of x and then an expression in x and y. Each COMPARE
 * line defines one benchmark and fills a Peers from the lists that SQUARE_ROOTS or CUBE_ROOTS
 * expands to.
 */
#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

LIBMVEC(cbrt)

namespace {

// Filled by position: the macros below must keep to the order float HA, float LA, double HA,
// double LA.
struct Peers {  // as accurate as HA, and as LA
  std::vector<bench::VectorPeer<float>> floatHA, floatLA;
  std::vector<bench::VectorPeer<double>> doubleHA, doubleLA;
};

}  // namespace

// Variadic, since braces do not hide the commas of the lists from the preprocessor. EP shares the
// peers of LA.
#define COMPARE(function, ...)                                                         \
  BENCH(function) {                                                                    \
    const Peers peers = {__VA_ARGS__};                                                 \
    bench::compareVectors("float HA", _arqs##function, 1, 1000, peers.floatHA);        \
    bench::compareVectors("float LA", _arqs##function##_21, 1, 1000, peers.floatLA);   \
    bench::compareVectors("float EP", _arqs##function##_11, 1, 1000, peers.floatLA);   \
    bench::compareVectors("double HA", _arqd##function, 1, 1000, peers.doubleHA);      \
    bench::compareVectors("double LA", _arqd##function##_50, 1, 1000, peers.doubleLA); \
    bench::compareVectors("double EP", _arqd##function##_26, 1, 1000, peers.doubleLA); \
  }
#define SQUARE_ROOTS(expression)                                                                      \
  {{"instruction", THEN(sqrt, expression)}, {"SLEEF", SLEEF_THEN(s, sqrtf, _u05, expression)}},       \
      {{"instruction", THEN(sqrt, expression)}, {"SLEEF", SLEEF_THEN(s, sqrtf, _u35, expression)}},   \
      {{"instruction", THEN(sqrt, expression)}, {"SLEEF", SLEEF_THEN(d, sqrtd, _u05, expression)}}, { \
    {"instruction", THEN(sqrt, expression)}, { "SLEEF", SLEEF_THEN(d, sqrtd, _u35, expression) }      \
  }
// libmvec's cube root stands in both the HA and the LA list; only SLEEF's form changes.
#define CUBE_ROOTS(expression)                                                                              \
  {{"libmvec", THEN(MVEC_s(v_cbrtf), expression)}, {"SLEEF", SLEEF_THEN(s, cbrtf, _u10, expression)}},      \
      {{"libmvec", THEN(MVEC_s(v_cbrtf), expression)}, {"SLEEF", SLEEF_THEN(s, cbrtf, _u35, expression)}},  \
      {{"libmvec", THEN(MVEC_d(v_cbrt), expression)}, {"SLEEF", SLEEF_THEN(d, cbrtd, _u10, expression)}}, { \
    {"libmvec", THEN(MVEC_d(v_cbrt), expression)}, { "SLEEF", SLEEF_THEN(d, cbrtd, _u35, expression) }      \
  }

// Inv passes no lists, so it runs without peers. For x = 64, Pow3o2 has x * y = 64 * 8 = 512 and
// Pow2o3 has y * y = 4 * 4 = 16.
COMPARE(Inv)
COMPARE(Sqrt, SQUARE_ROOTS(y))
COMPARE(InvSqrt, SQUARE_ROOTS(1 / y))
COMPARE(Pow3o2, SQUARE_ROOTS(x* y))
COMPARE(Cbrt, CUBE_ROOTS(y))
COMPARE(InvCbrt, CUBE_ROOTS(1 / y))
COMPARE(Pow2o3, CUBE_ROOTS(y* y))
