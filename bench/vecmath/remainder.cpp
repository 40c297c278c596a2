#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

BENCH(Remainder) {
  bench::compareVectors("float", _arqsRemainder, {-900, 800}, {1, 9}, {{"SLEEF", SLEEF(remainderf4_sse4)}});
  bench::compareVectors("double", _arqdRemainder, {-900, 800}, {1, 9}, {{"SLEEF", SLEEF(remainderd2_sse4)}});
}
BENCH(Fmod) {
  bench::compareVectors("float", _arqsFmod, {-900, 800}, {1, 9}, {{"SLEEF", SLEEF(fmodf4_sse4)}});
  bench::compareVectors("double", _arqdFmod, {-900, 800}, {1, 9}, {{"SLEEF", SLEEF(fmodd2_sse4)}});
}
