// Functions of two arguments whose results are never rounded, or only once (Fdim): the same kernel
// serves all accuracies.
#include <cmath>
#include <limits>

#include "vecmath/frame/dispatch.hpp"

namespace vecmath {

namespace {

template <class V>
struct CopySign : Kernel {
  static void eval(V x, V y, V& r) { r = flipSign(abs(x), y); }
};

// The bit patterns of a sign count the numbers in order of magnitude: the neighbour is one away.
template <class V>
struct NextAfter : Kernel {
  using T = typename Lanes<V>::Element;
  using Limits = std::numeric_limits<T>;
  static constexpr char name[] = "NextAfter";

  static auto eval(V x, V y, V& r) {
    const auto size = (Integers<V>)abs(x), goal = (Integers<V>)abs(y),
               change = (Integers<V>)x ^ (Integers<V>)y;
    const Integers<V> towardsZero = (change < 0) | (size > goal);
    r = flipSign((V)(size + ((towardsZero | 1) & (change != 0))), x);
    // Away from the ends of the normal numbers a step stays among them.
    return outside(x, 2 * Limits::min(), Limits::max()) | (goal > (Integers<V>)broadcast(Limits::infinity()));
  }

  static int special(T x, T y, T& r) {
    if (std::isunordered(x, y)) {
      r = std::isnan(x) ? x + x : y + y;
      return noError;
    }
    r = y;
    if (x == y) return noError;
    using Bits = std::conditional_t<isFloat<V>, std::int32_t, std::int64_t>;
    const T size = std::fabs(x);
    const bool away = std::signbit(x) == std::signbit(y) && size < std::fabs(y);
    const Bits magnitude = std::bit_cast<Bits>(size);
    if (magnitude == 0)
      r = std::copysign(Limits::denorm_min(), y);
    else
      r = std::copysign(std::bit_cast<T>(magnitude + (away ? 1 : -1)), x);
    if (std::isinf(r)) {
      raise(opaque(Limits::max()) * Limits::max());
      return overflow;
    }
    if (std::bit_cast<Bits>(std::fabs(r)) >= std::bit_cast<Bits>(Limits::min())) return noError;
    raise(opaque(Limits::min()) * Limits::min());
    // Where subnormal numbers count as zeros, a reported float becomes 0 on its way through a double. So does
    // one here that nobody watches.
    if constexpr (isFloat<V>) r *= 1;
    return underflow;
  }
};

// `result`, but the outcome of `settled` in lanes with a NaN. These are common, as the marks of missing data.
// A product with 1 makes signalling ones quiet.
template <class V>
V exceptNaNs(V x, V y, V result, auto settled) {
  const Integers<V> nan = unordered(x, y);
  if (signs(nan) == 0) [[likely]]
    return result;
  return select(nan, masked<V>(nan, settled()) * 1, result);
}

template <class V>
struct Fdim : Kernel {
  static void eval(V x, V y, V& r) {
    r = exceptNaNs(x, y, masked(y < x, x - y), [=] { return select(unordered(y, y), y, x); });
  }
};

// The larger, the smaller: a NaN counts as missing.
template <class V>
V withoutNaNs(V x, V y, V result) {
  return exceptNaNs(x, y, result, [=] { return select(unordered(x, x), y, x); });
}
template <class V>
struct Fmax : Kernel {
  static void eval(V x, V y, V& r) { r = withoutNaNs(x, y, max(x, y)); }
};
template <class V>
struct Fmin : Kernel {
  static void eval(V x, V y, V& r) { r = withoutNaNs(x, y, min(x, y)); }
};
// By magnitude; of x and -x MaxMag takes the positive one, MinMag the negative one.
template <class V>
struct MaxMag : Kernel {
  static void eval(V x, V y, V& r) {
    r = withoutNaNs(x, y, max(select(abs(x) > abs(y), x, y), select(abs(x) < abs(y), y, x)));
  }
};
template <class V>
struct MinMag : Kernel {
  static void eval(V x, V y, V& r) {
    r = withoutNaNs(x, y, min(select(abs(x) < abs(y), x, y), select(abs(x) > abs(y), y, x)));
  }
};

}  // namespace

ARQ_EXPORT_ALL(CopySign, 0.794f, 2.401f)
ARQ_EXPORT_ALL(NextAfter, 3.542f, 7.283f)
ARQ_EXPORT_ALL(Fdim, 2.078f, 4.312f)
ARQ_EXPORT_ALL(Fmax, 1.451f, 2.96f)
ARQ_EXPORT_ALL(Fmin, 1.449f, 2.96f)
ARQ_EXPORT_ALL(MaxMag, 3.066f, 6.015f)
ARQ_EXPORT_ALL(MinMag, 3.066f, 6.017f)

}  // namespace vecmath
