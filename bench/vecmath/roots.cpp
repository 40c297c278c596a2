#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

using Floats = std::vector<bench::VectorPeer<float>>;
using Doubles = std::vector<bench::VectorPeer<double>>;

#define COMPARE(function, low, high, floatHA, floatLower, doubleHA, doubleLower)      \
  BENCH(function) {                                                                   \
    bench::compareVectors("float HA", _arqs##function, low, high, floatHA);           \
    bench::compareVectors("float LA", _arqs##function##_21, low, high, floatLower);   \
    bench::compareVectors("float EP", _arqs##function##_11, low, high, floatLower);   \
    bench::compareVectors("double HA", _arqd##function, low, high, doubleHA);         \
    bench::compareVectors("double LA", _arqd##function##_50, low, high, doubleLower); \
    bench::compareVectors("double EP", _arqd##function##_26, low, high, doubleLower); \
  }

COMPARE(Inv, 1, 1000, Floats{}, Floats{}, Doubles{}, Doubles{})
COMPARE(Sqrt, 1, 1000, (Floats{{"SLEEF", SLEEF(sqrtf4_u05sse4)}}), (Floats{{"SLEEF", SLEEF(sqrtf4_u35sse4)}}),
        (Doubles{{"SLEEF", SLEEF(sqrtd2_u05sse4)}}), (Doubles{{"SLEEF", SLEEF(sqrtd2_u35sse4)}}))
COMPARE(InvSqrt, 1, 1000, (Floats{{"SLEEF", SLEEF_THEN(sqrtf4_u05sse4, 1 / y)}}),
        (Floats{{"SLEEF", SLEEF_THEN(sqrtf4_u35sse4, 1 / y)}}),
        (Doubles{{"SLEEF", SLEEF_THEN(sqrtd2_u05sse4, 1 / y)}}),
        (Doubles{{"SLEEF", SLEEF_THEN(sqrtd2_u35sse4, 1 / y)}}))

extern "C" __m128 _ZGVbN4v_cbrtf(__m128);
extern "C" __m128d _ZGVbN2v_cbrt(__m128d);
COMPARE(Cbrt, 1, 1000, (Floats{{"libmvec", _ZGVbN4v_cbrtf}, {"SLEEF", SLEEF(cbrtf4_u10sse4)}}),
        (Floats{{"libmvec", _ZGVbN4v_cbrtf}, {"SLEEF", SLEEF(cbrtf4_u35sse4)}}),
        (Doubles{{"libmvec", _ZGVbN2v_cbrt}, {"SLEEF", SLEEF(cbrtd2_u10sse4)}}),
        (Doubles{{"libmvec", _ZGVbN2v_cbrt}, {"SLEEF", SLEEF(cbrtd2_u35sse4)}}))
COMPARE(InvCbrt, 1, 1000, (Floats{{"SLEEF", SLEEF_THEN(cbrtf4_u10sse4, 1 / y)}}),
        (Floats{{"SLEEF", SLEEF_THEN(cbrtf4_u35sse4, 1 / y)}}),
        (Doubles{{"SLEEF", SLEEF_THEN(cbrtd2_u10sse4, 1 / y)}}),
        (Doubles{{"SLEEF", SLEEF_THEN(cbrtd2_u35sse4, 1 / y)}}))
COMPARE(Pow2o3, 1, 1000, (Floats{{"SLEEF", SLEEF_THEN(cbrtf4_u10sse4, y* y)}}),
        (Floats{{"SLEEF", SLEEF_THEN(cbrtf4_u35sse4, y* y)}}),
        (Doubles{{"SLEEF", SLEEF_THEN(cbrtd2_u10sse4, y* y)}}),
        (Doubles{{"SLEEF", SLEEF_THEN(cbrtd2_u35sse4, y* y)}}))
COMPARE(Pow3o2, 1, 1000, (Floats{{"SLEEF", SLEEF_THEN(sqrtf4_u05sse4, x* y)}}),
        (Floats{{"SLEEF", SLEEF_THEN(sqrtf4_u35sse4, x* y)}}),
        (Doubles{{"SLEEF", SLEEF_THEN(sqrtd2_u05sse4, x* y)}}),
        (Doubles{{"SLEEF", SLEEF_THEN(sqrtd2_u35sse4, x* y)}}))
