// Sums of powers of few observations, read once: of the observations themselves, and of their deviations from
// given means.
#pragma once
#include "stats/basic/source.hpp"

namespace stats {

// Raw moments up to order `raw` and, if `central` is not 0, central sums up to that order about given means,
// which stand where the first raw moment would. Each power is the one before times its base. The state has
// its weights, and zeros otherwise. A call for each tile would take a tenth of the time that short data take.
template <int raw, int central, class T>
[[gnu::flatten]] void foldPowers(const Observations<const T>& x, const T* weights, std::int64_t first,
                                 std::int64_t end, const Running<T>& running) {
  using V = Vector<T>;
  constexpr int firstRaw = central ? 2 : 1;
  for (std::int64_t next; first < end; first = next) {
    next = std::min(first + tile, end);
    forStrips<V, (raw + central > 2 ? 2 : 4)>(  // enough sums that don't wait for each other
        x, [&](const auto& strip, std::int64_t j, auto count) __attribute__((always_inline)) {
          // Of the tile: floats keep more digits than in one long sum.
          V sums[kinds][count] = {}, mean[count] = {};
          for (int k = 0; central && k < count; ++k)
            load(running.moments[moment::mean] + j + k * lanes<T>, mean[k]);
// Two at a time: a shorter loop takes up to half as long again in some places of memory.
#pragma GCC unroll 2
          for (std::int64_t i = first; i < next; ++i)
            for (int k = 0; k < count; ++k) {
              V v;
              strip.load(i, k, v);
              const V d = v - mean[k];
              const T w = weights ? weights[i] : 1;
              V power = v * w;
              for (int order = 1; order <= raw; ++order, power = power * v)
                if (order >= firstRaw) sums[order - 1][k] += power;
              power = d * w;
              for (int order = 2; order <= central; ++order) sums[order + 2][k] += power = power * d;
            }
          const auto add = [&](int kind) {
            for (int k = 0; k < count; ++k) {
              T* const place = running.moments[kind] + j + k * lanes<T>;
              V sum;
              load(place, sum);
              store(place, sum + sums[kind][k]);
            }
          };
          for (int order = firstRaw; order <= raw; ++order) add(order - 1);
          for (int order = 2; order <= central; ++order) add(order + 2);
        });
  }
  const T inverse = 1 / running.weight();
  for (int order = firstRaw; order <= raw; ++order)
    for (std::int64_t j = 0; j < running.size; ++j) running.moments[order - 1][j] *= inverse;
}

}  // namespace stats
