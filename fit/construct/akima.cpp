// Akima splines: the derivative is the mean of the slopes at both sides, each weighted by how little the
// slopes change at the other side. It is the plain mean where they change nowhere.
#include <limits>

#include "fit/construct/local.hpp"

namespace fit {
namespace {

struct Akima {
  static constexpr std::int64_t minimum = 5, halo = 2, few = 16;
  template <class T>
  static constexpr std::int64_t chunk = 8;
  template <class T>
  static constexpr Order order = Order::chunk;
  static constexpr bool sameInChunks = false;

  static std::int32_t checkConditions(const DFTask& task) {
    return task.bc_type == 0 ? DFStatusOk : checkBoundary(task);
  }

  template <Order order, class V, class T, bool uniform>
  static V derivative(const Curve<T, uniform>&, std::int64_t i, Window<T> m) {
    const V m0 = load<V>(m + i - 2), m1 = load<V>(m + i - 1), m2 = load<V>(m + i), m3 = load<V>(m + i + 1);
    return weighted<order, Number<T>>(abs(m3 - m2), m1, abs(m1 - m0), m2);
  }

  template <class T, bool uniform>
  static T seam(const Curve<T, uniform>& f, End end, T m, T m1) {
    const T across = f.slopeAcross(end.other().cell(0)), across1 = f.slopeAcross(end.other().cell(1));
    return weighted<Order::alone, Number<T>>(abs(m1 - m), across, abs(across - across1), m);
  }

 private:
  // The sum of the weights to divide by; below it the plain mean is taken.
  template <class T>
  static constexpr T least = sizeof(T) == sizeof(double) ? 1e-10 : 1e-6;

  static bool any(bool which) { return which; }
  static bool any(auto which) { return signs(which) != 0; }

  template <Order order, class T, class V>
  static V weighted(V a, V left, V b, V right) {
    // Beyond, products of weights and slopes may leave the range of the type.
    constexpr T large = sizeof(T) == sizeof(double) ? 0x1p480 : 0x1p50;
    if (any((a + b) + abs(left + right) > large)) [[unlikely]]
      return scaledMean<order, T>(a, left, b, right);
    return mean<order, T>(a, left, b, right);
  }

  // Weights and slopes are scaled by powers of two, which keeps every digit.
  template <Order order, class T, class V>
  [[gnu::noinline, gnu::cold]] static V scaledMean(V a, V left, V b, V right) {
    constexpr bool isDouble = sizeof(T) == sizeof(double);
    constexpr T ofWeights = isDouble ? 0x1p-900 : 0x1p-96, ofSlopes = isDouble ? 0x1p-126 : 0x1p-34;
    const V plain = mean<order, T>(a, left, b, right);
    a *= ofWeights, b *= ofWeights;
    // Beside a steep lane there may be a flat one, without weights. A division by a NaN raises no flag.
    const V sum = select(a + b == 0, V{} + std::numeric_limits<T>::quiet_NaN(), a + b);
    const V scaled = (a * (left * ofSlopes) + b * (right * ofSlopes)) / sum / ofSlopes;
    return select(abs(plain) <= std::numeric_limits<T>::max(), plain,
                  select(scaled == scaled, scaled, plain));
  }

  template <Order order, class T, class V>
  static V mean(V a, V left, V b, V right) {
    // The plain mean has weights of 1.
    const auto choose = [&](auto plain) {
      const V one = V{} + 1, ofLeft = select(plain, one, a), ofRight = select(plain, one, b);
      return (ofLeft * left + ofRight * right) / (ofLeft + ofRight);
    };
    // The choice differs for a NaN, and in double for exactly the least sum.
    if constexpr (order == Order::chunk) return choose(!(a + b > least<T>));
    return choose(sizeof(T) == sizeof(double) ? a + b < least<T> : a + b <= least<T>);
  }
};

}  // namespace
}  // namespace fit

using namespace fit;

std::int32_t zyn_df_kernel_dDFAkimaCubicSpline1D(DFTask* task, std::int64_t, std::int64_t,
                                                 const zyn_threading* threading) {
  return construct<Akima, double>(task, threading);
}
std::int32_t zyn_df_kernel_sDFAkimaCubicSpline1D(DFTask* task, std::int64_t, std::int64_t,
                                                 const zyn_threading* threading) {
  return construct<Akima, float>(task, threading);
}
