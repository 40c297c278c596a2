// The Bessel estimate: the slope at a breakpoint of the parabola through it and its two neighbours.
#pragma once
#include "fit/construct/local.hpp"

namespace fit {

struct Bessel {
  static constexpr std::int64_t minimum = 4, halo = 1, few = 32;
  template <class T>
  static constexpr std::int64_t chunk = 8;
  template <class T>
  static constexpr Order order = Order::chunk;
  static constexpr bool sameInChunks = true;
  static std::int32_t checkConditions(const DFTask& task) { return checkBoundary(task); }

  template <Order, class V, class T, bool uniform>
  static V derivative(const Curve<T, uniform>& f, std::int64_t i, Window<T> m) {
    if constexpr (uniform)
      return (load<V>(f.y + i + 1) - load<V>(f.y + i - 1)) * (Number<T>(0.5) * f.r);
    else
      return (f.template length<V>(i) * load<V>(m + i - 1) + f.template length<V>(i - 1) * load<V>(m + i)) /
             (load<V>(f.x + i + 1) - load<V>(f.x + (i - 1)));
  }

  // The two ends are one breakpoint, with the last cell before it and the first one after it.
  template <class T, bool uniform>
  static T seam(const Curve<T, uniform>& f, End end, T m, T) {
    if constexpr (uniform) {
      const auto& y = f.values;
      return (((y[1] - y[0]) + y[f.nx - 1]) - y[f.nx - 2]) * Number<T>(0.5) * f.r;
    } else {
      const std::int64_t across = end.other().cell(0);
      const T h = f.template length<T>(end.cell(0)), h1 = f.template length<T>(across);
      return (m * h1 + f.slopeAcross(across) * h) / (h + h1);
    }
  }
};

}  // namespace fit
