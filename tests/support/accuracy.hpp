// Errors in units in the last place, measured against MPFR over ranges of arguments.
#pragma once
#include <dlfcn.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <limits>
#include <string>
#include <vector>

#include "common/bits.hpp"
#include "tools/real.hpp"

#if defined(__SANITIZE_ADDRESS__)
inline constexpr int sweepDivisor = 20;  // sanitizers look for other faults, and are slow
#else
inline constexpr int sweepDivisor = 1;
#endif

// The distance of `computed` from `exact` in units in the last place of T at `exact`; subnormal units
// below the normal range. Infinite where one is finite and the other not.
template <class T>
double ulpError(T computed, const Real& exact) {
  const T rounded = exact.to<T>();
  if (std::isnan(computed) || std::isnan(rounded))
    return std::isnan(computed) && std::isnan(rounded) ? 0 : INFINITY;
  if (std::isinf(computed) || std::isinf(rounded)) return computed == rounded ? 0 : INFINITY;
  if (exact.isZero()) return computed == 0 ? 0 : INFINITY;
  constexpr int digits = std::numeric_limits<T>::digits, lowest = std::numeric_limits<T>::min_exponent - 1;
  const int unit = std::max(exact.exponent(), lowest) - (digits - 1);
  return std::fabs((Real(static_cast<double>(computed)) - exact).times2(-unit).toDouble());
}

// The distance relative to the exact value, for functions that promise a share of their digits. One unit in
// the last place is let off: among subnormal numbers it may be more than that share.
template <class T>
double relativeError(T computed, const Real& exact) {
  const double units = ulpError(computed, exact);
  if (!(units > 1)) return 0;
  return std::fabs(((Real(static_cast<double>(computed)) - exact) / exact).toDouble()) * (1 - 1 / units);
}

// `count` arguments from `low` to `high`, evenly spread over the bit patterns and so over the exponents;
// the range may span zero.
template <class T>
std::vector<T> spread(T low, T high, int count) {
  using U = Bits<T>;
  constexpr U sign = U{1} << (8 * sizeof(T) - 1);
  const auto order = [](T x) {
    const U b = std::bit_cast<U>(x);
    return b & sign ? sign - (b & ~sign) : sign + b;
  };
  const auto value = [](U k) { return std::bit_cast<T>(k >= sign ? k - sign : (sign - k) | sign); };
  count = std::max(count / sweepDivisor, 100);
  const U first = order(low), width = order(high) - first;
  std::vector<T> x(count);
  // An odd stride through the low bits keeps neighbouring arguments from sharing a pattern.
  for (int i = 0; i < count; ++i) {
    const U step = static_cast<U>(static_cast<long double>(width) * i / (count - 1));
    const U jitter = i == 0 || i == count - 1 ? 0 : (0x9E3779B97F4A7C15u * i >> 40) % (width / count + 1);
    x[i] = value(first + std::min<U>(step + jitter, width));
  }
  return x;
}
// The same evenly spaced in value.
template <class T>
std::vector<T> even(T low, T high, int count) {
  count = std::max(count / sweepDivisor, 100);
  std::vector<T> x(count);
  for (int i = 0; i < count; ++i)
    x[i] = static_cast<T>(low + (static_cast<long double>(high) - low) * i / (count - 1));
  return x;
}

// For messages: an exported name tells the accuracy too. The library takes the widest vectors that there are.
template <class T, class F>
std::string nameOf(F* function) {
  Dl_info found;
  const bool isExported = dladdr(reinterpret_cast<void*>(function), &found) != 0 && found.dli_sname;
  const char* const bytes = __builtin_cpu_supports("avx512vl") ? "64"
                            : __builtin_cpu_supports("avx2")   ? "32"
                                                               : "16";
  return std::string(isExported ? found.dli_sname : "a function") +
         (sizeof(T) == sizeof(float) ? " of floats" : " of doubles") + ", on vectors of " + bytes +
         " bytes, ";
}

template <class T>
struct Worst {
  double error = 0;
  T argument = 0, result = 0;
  T second = 0;  // of a function of two arguments
  std::string function = {};
};
// The largest error of a function of one argument. exact(x) gives the true value as a Real.
template <class T, class F>
Worst<T> worstError(void (*function)(int, const T*, T*), const std::vector<T>& x, F exact,
                    double (*errorOf)(T, const Real&) = ulpError<T>) {
  std::vector<T> y(x.size());
  function(static_cast<int>(x.size()), x.data(), y.data());
  Worst<T> worst;
  for (std::size_t i = 0; i < x.size(); ++i)
    if (const double error = errorOf(y[i], exact(Real(static_cast<double>(x[i])))); !(error <= worst.error))
      worst = {error, x[i], y[i]};
  worst.function = nameOf<T>(function);
  return worst;
}

// The same for two arguments, taken in pairs.
template <class T, class F>
Worst<T> worstError(void (*function)(int, const T*, const T*, T*), const std::vector<T>& a,
                    const std::vector<T>& b, F exact, double (*errorOf)(T, const Real&) = ulpError<T>) {
  std::vector<T> r(a.size());
  function(static_cast<int>(a.size()), a.data(), b.data(), r.data());
  Worst<T> worst;
  for (std::size_t i = 0; i < a.size(); ++i) {
    const Real value = exact(Real(static_cast<double>(a[i])), Real(static_cast<double>(b[i])));
    if (const double error = errorOf(r[i], value); !(error <= worst.error)) worst = {error, a[i], r[i], b[i]};
  }
  worst.function = nameOf<T>(function);
  return worst;
}

template <class T>
testing::AssertionResult within(double bound, const Worst<T>& worst) {
  if (worst.error <= bound) return testing::AssertionSuccess();
  char text[200];
  std::snprintf(text, sizeof text,
                "errs by %.4g at %.17g (%a), %.17g (%a), which gave %.17g; allowed are %.4g", worst.error,
                double(worst.argument), double(worst.argument), double(worst.second), double(worst.second),
                double(worst.result), bound);
  return testing::AssertionFailure() << worst.function << text;
}
