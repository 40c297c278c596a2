#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

BENCH(Remainder) {
  bench::compareVectors("float", _arqsRemainder, {-900, 800}, {1, 9}, {{"SLEEF", SLEEF(s, remainderf, _)}});
  bench::compareVectors("double", _arqdRemainder, {-900, 800}, {1, 9}, {{"SLEEF", SLEEF(d, remainderd, _)}});
}
BENCH(Fmod) {
  bench::compareVectors("float", _arqsFmod, {-900, 800}, {1, 9}, {{"SLEEF", SLEEF(s, fmodf, _)}});
  bench::compareVectors("double", _arqdFmod, {-900, 800}, {1, 9}, {{"SLEEF", SLEEF(d, fmodd, _)}});
}
