/*
 * Times Remainder and Fmod in both precisions against SLEEF, first with moderate dividends, then
 * with the same ones times 1e7. Divisors start at 1, so none is zero.
 */
#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

// Quotients up to a thousand, and up to some billions, which take more steps
#define COMPARE(function, name)                                                                   \
  BENCH(function) {                                                                               \
    for (const float size : {1.0f, 1e7f}) {                                                       \
      const std::string large = size > 1 ? ", large" : "";                                        \
      bench::compareVectors("float" + large, _arqs##function, {-900 * size, 800 * size}, {1, 9},  \
                            {{"SLEEF", SLEEF(s, name##f, _)}});                                   \
      bench::compareVectors("double" + large, _arqd##function, {-900 * size, 800 * size}, {1, 9}, \
                            {{"SLEEF", SLEEF(d, name##d, _)}});                                   \
    }                                                                                             \
  }
// Dividends from -900 to 800 over at least 1 give quotients up to 900, or 9e9 when large.
COMPARE(Remainder, remainder)
COMPARE(Fmod, fmod)
