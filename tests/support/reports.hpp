// What the error callback hears of, and numbers compared to the bit.
#pragma once
#include <cmath>
#include <ostream>
#include <string>

#include "common/bits.hpp"
#include "zyn_vecmath.h"

enum Status {
  none,
  outsideDomain = ARQ_OUTSIDE_DOMAIN,
  singularity = ARQ_SINGULARITY,
  overflow = ARQ_OVERFLOW,
  underflow = ARQ_UNDERFLOW
};
inline std::string reported;  // the names and statuses of reports, such as "vsExp3"
inline int noteReport(VectorMathErrorContext* context) {
  reported += context->name + std::to_string(context->status);
  return 0;
}

inline char typeLetter(float) { return 's'; }
inline char typeLetter(double) { return 'd'; }
inline char typeLetter(zyn_complex8) { return 'c'; }
inline char typeLetter(zyn_complex16) { return 'z'; }
// The report of a function or of one of its entries, "Exp" or "_arqsExp_21"; none if the status is 0
template <class T>
std::string reportOf(std::string function, int status) {
  if (status == 0) return "";
  if (function.starts_with("_arq")) function = function.substr(5, function.find('_', 5) - 5);
  return std::string("v") + typeLetter(T{}) + function + std::to_string(status);
}

// x, or x + ix
template <class T>
T number(float x) {
  if constexpr (std::is_floating_point_v<T>)
    return x;
  else
    return {x, x};
}
// To the bit, but any NaN will do for a NaN
template <class T>
bool same(T a, T b) {
  return bits(a) == bits(b) || (std::isnan(a) && std::isnan(b));
}
inline bool same(zyn_complex8 a, zyn_complex8 b) { return same(a.re, b.re) && same(a.im, b.im); }
inline bool same(zyn_complex16 a, zyn_complex16 b) { return same(a.re, b.re) && same(a.im, b.im); }

inline std::ostream& operator<<(std::ostream& out, zyn_complex16 z) {
  return out << "(" << z.re << ", " << z.im << ")";
}
inline std::ostream& operator<<(std::ostream& out, zyn_complex8 z) {
  return out << zyn_complex16{z.re, z.im};
}
