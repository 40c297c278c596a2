// Periodic functions of arguments up to 10^20, or of one such among 64, against themselves with arguments up
// to 100.
#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

namespace {

// R is deduced from the function's type: empty for one result, T where a second array is written,
// as by _arqsSinCos.
template <class T, class... R>
void compareRanges(const char* what, void (*function)(int, const T*, T*, R*...)) {
  constexpr int n = 1000;
  // Both lists go through their ranges in the same scattered order, in steps of 2e17 and of 0.2.
  const std::vector<T> large = bench::Range<T>{-1e20, 1e20}.values(n),
                       small = bench::Range<T>{-100, 100}.values(n);
  std::vector<T> few = small, r(n), q(n);
  // Indices 0, 64, ... 960: 16 of the 1000 elements become large, at most one in a vector of up to
  // 16 lanes.
  for (int i = 0; i < n; i += 64) few[i] = large[i];
  // The closure refers to x without copying it, so x must outlive the comparison, as large, small
  // and few do.
  const auto run = [&](const std::vector<T>& x) {
    return [&] {
      if constexpr (sizeof...(R) == 0)
        function(n, x.data(), r.data());
      else
        function(n, x.data(), r.data(), q.data());
    };
  };
  bench::compare(what, n, run(large), {{"ordinary arguments", run(small)}});
  bench::compare(what + std::string(", one in 64"), n, run(few), {{"ordinary arguments", run(small)}});
}

}  // namespace

BENCH(LargeArguments) {
  compareRanges("Sin, float HA", _arqsSin);
  compareRanges("Sin, float LA", _arqsSin_21);
  compareRanges("Sin, double HA", _arqdSin);
  compareRanges("Sin, double LA", _arqdSin_50);
  compareRanges("Sin, double EP", _arqdSin_26);
  compareRanges("Cos, float HA", _arqsCos);
  compareRanges("Cos, float LA", _arqsCos_21);
  compareRanges("Cos, double HA", _arqdCos);
  compareRanges("Cos, double LA", _arqdCos_50);
  compareRanges("Tan, float HA", _arqsTan);
  compareRanges("Tan, float LA", _arqsTan_21);
  compareRanges("Tan, double HA", _arqdTan);
  compareRanges("Tan, double LA", _arqdTan_50);
  compareRanges("SinCos, float HA", _arqsSinCos);
  compareRanges("SinCos, float LA", _arqsSinCos_21);
  compareRanges("SinCos, double HA", _arqdSinCos);
  compareRanges("SinCos, double LA", _arqdSinCos_50);
}
