#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

extern "C" __m128 _ZGVbN4v_cbrtf(__m128);
extern "C" __m128d _ZGVbN2v_cbrt(__m128d);

namespace {

struct Peers {  // as accurate as HA, and as LA
  std::vector<bench::VectorPeer<float>> floatHA, floatLA;
  std::vector<bench::VectorPeer<double>> doubleHA, doubleLA;
};

}  // namespace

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
#define SQUARE_ROOTS(expression)                                                                            \
  {{"SLEEF", SLEEF_THEN(sqrtf4_u05sse4, expression)}}, {{"SLEEF", SLEEF_THEN(sqrtf4_u35sse4, expression)}}, \
      {{"SLEEF", SLEEF_THEN(sqrtd2_u05sse4, expression)}}, {                                                \
    { "SLEEF", SLEEF_THEN(sqrtd2_u35sse4, expression) }                                                     \
  }
#define CUBE_ROOTS(expression)                                                                             \
  {{"libmvec", THEN(_ZGVbN4v_cbrtf, expression)}, {"SLEEF", SLEEF_THEN(cbrtf4_u10sse4, expression)}},      \
      {{"libmvec", THEN(_ZGVbN4v_cbrtf, expression)}, {"SLEEF", SLEEF_THEN(cbrtf4_u35sse4, expression)}},  \
      {{"libmvec", THEN(_ZGVbN2v_cbrt, expression)}, {"SLEEF", SLEEF_THEN(cbrtd2_u10sse4, expression)}}, { \
    {"libmvec", THEN(_ZGVbN2v_cbrt, expression)}, { "SLEEF", SLEEF_THEN(cbrtd2_u35sse4, expression) }      \
  }

COMPARE(Inv)
COMPARE(Sqrt, SQUARE_ROOTS(y))
COMPARE(InvSqrt, SQUARE_ROOTS(1 / y))
COMPARE(Pow3o2, SQUARE_ROOTS(x* y))
COMPARE(Cbrt, CUBE_ROOTS(y))
COMPARE(InvCbrt, CUBE_ROOTS(1 / y))
COMPARE(Pow2o3, CUBE_ROOTS(y* y))
