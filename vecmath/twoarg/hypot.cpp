// sqrt(x² + y²) without overflow or underflow on the way; see shared/hypot_core.hpp.
#include "vecmath/dispatch.hpp"
#include "vecmath/shared/hypot_core.hpp"

int hypotSpecial(double x, double y, double& r) {
  if (std::isinf(x) || std::isinf(y)) {
    r = INFINITY;
    return noError;
  }
  x = std::fabs(x), y = std::fabs(y);
  if (!(x + y > 0)) {  // zeros and NaNs
    r = x + y;
    return noError;
  }
  // Squares from scaled numbers, their sum in two parts as on the vectors, and one correction of the root.
  struct Halves {
    double head, tail;  // 26 digits each
    Halves(double v) : head(v * 0x8000001p0 - (v * 0x8000001p0 - v)), tail(v - head) {}
  };
  const auto exponent = [](double v) { return std::bit_cast<std::int64_t>(v) >> 52; };
  const double largest = x > y ? x : y, least = x > y ? y : x;
  const double scale = largest > 0x1p500 ? 0x1p-600 : largest < 0x1p-500 ? 0x1p700 : 1;
  const double larger = largest * scale, smaller = least * scale;
  const Halves a = larger;
  Halves b = smaller;
  if (exponent(larger) - exponent(smaller) > 6) b.head = 0, b.tail = smaller;
  const double high = a.head * a.head + b.head * b.head;
  const double low = (a.tail * (larger + a.head) + smaller * b.tail) + b.head * b.tail;
  const double root = sqrt(F64{high + low})[0];
  const Halves s = root;
  const double error = (((high - s.head * s.head) - 2 * s.head * s.tail) - s.tail * s.tail) + low;
  r = (root + error * (0.5 / root)) / scale;
  return noError;
}

namespace {

template <class V>
struct Hypot : Kernel {
  using T = typename Lanes<V>::Element;
  static constexpr const char* name = isFloat<V> ? "vsHypot" : "vdHypot";
  static int special(T x, T y, T& r) { return hypotSpecial(x, y, r); }
};
template <class V>
struct HypotHA : Hypot<V> {
  static auto eval(V x, V y, V& r) { return hypotHA(x, y, r); }
};
template <class V>
struct HypotLA : Hypot<V> {
  static auto eval(V x, V y, V& r) { return hypotLA(x, y, r); }
};
template <class V>
struct HypotEP : Hypot<V> {
  static auto eval(V x, V y, V& r) { return hypotEP(x, y, r); }
};

}  // namespace

ARQ_EXPORT(s, Hypot, HypotLA<F32>, HypotHA<F32>, HypotEP<F32>, 3.872f, 8.976f, 1.963f)
ARQ_EXPORT(d, Hypot, HypotLA<F64>, HypotHA<F64>, HypotEP<F64>, 11.108f, 22.723f, 9.026f)
