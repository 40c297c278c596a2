// The logarithms of what is not a positive normal number. A subnormal one is written as 2^k m and m
// multiplied by a short number next to 1/m, whose logarithm stands in a table of 65 rows.
#pragma once
#include <bit>
#include <cmath>
#include <limits>

#include "common/bits.hpp"
#include "tables/explog.hpp"
#include "vecmath/frame/kernel.hpp"

namespace vecmath {

namespace explog {

// Arguments that are not positive normal numbers. log(x) serves the subnormal ones.
template <class T>
int logSpecial(T x, T& y, auto log) {
  if (x < 0) {  // raises a flag for NaNs
    y = opaque(T(0)) / 0;
    return outsideDomain;
  }
  if (x == 0) {
    y = -1 / opaque(T(0));
    return singularity;
  }
  y = std::isnan(x) || std::isinf(x) ? x * x : static_cast<T>(log(x));
  return noError;
}

// A positive number as 2^exponent m.
template <class T>
struct Decomposed {
  static constexpr int fraction = std::numeric_limits<T>::digits - 1;
  T exponent, m;

  explicit Decomposed(T x) {
    constexpr int bias = std::numeric_limits<T>::max_exponent - 1, scaling = 64;
    const bool subnormal = x < std::numeric_limits<T>::min();
    const Bits<T> all = bits(subnormal ? x * T(0x1p64) : x);
    exponent = static_cast<int>(all >> fraction) - bias - (subnormal ? scaling : 0);
    m = std::bit_cast<T>((all & ((Bits<T>{1} << fraction) - 1)) | bits(T(1)));
  }
  // The j that has 1 + j/64 next to m
  int row() const {
    constexpr T shifter = Bits<T>{1} << (fraction - 6);
    return static_cast<int>(bits(m + shifter) - bits(shifter + 1));
  }
  // m to that many binary places
  T upper(int places) const {
    const T shifter = Bits<T>{1} << (fraction - places);
    return (m + shifter) - shifter;
  }
};

// The logarithm of a subnormal number, or of any. The rows hold `centre` times a short reciprocal of 1 + j/64
// and the logarithm of what it leaves of `centre`; the logarithm of 1 + v / centre is v + v horner(v, ...).
template <class T>
T logByShortReciprocal(T x, int places, const T (&rows)[65][3], T centre, T log2High, T log2Low,
                       auto... coefficients) {
  const Decomposed<T> d(x);
  const auto& [reciprocal, high, low] = rows[d.row()];
  const T upper = d.upper(places), v = upper * reciprocal - centre, w = (d.m - upper) * reciprocal;
  const T q = horner(v + w, coefficients...);
  return ((d.exponent * log2High + high) + v) + (v * q + (((d.exponent * log2Low + low) + q * w) + w));
}

// ln x of any positive x
inline double lnDouble(double x) {
  const Decomposed<double> d(x);
  const auto& [reciprocal, high, low] = lnShort[d.row()];
  const double upper = d.upper(31), v = upper * reciprocal - 1, w = (d.m - upper) * reciprocal, u = v + w;
  const double tail = horner(u, -0.5, 0.33333333333334386, -0.25000000000003386, 0.19999999911565072,
                             -0.1666666651884978, 0.1428756883852146, -0.1250214602960357) *
                      u * u;
  return ((d.exponent * 0.6931471805598903 + high) + v) +
         (tail + ((d.exponent * 5.497923018708371e-14 + low) + w));
}

}  // namespace explog

}  // namespace vecmath
