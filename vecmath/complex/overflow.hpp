// When an infinite result is reported as an overflow: the functions differ in which arguments excuse it.
#pragma once
#include <cmath>

#include "vecmath/frame/kernel.hpp"

namespace vecmath {

enum class Excuse {
  infinite,   // an argument with an infinite part
  notFinite,  // one with an infinite part or a NaN
  zeroToo     // that, or a part that is zero
};

template <Excuse excuse, class T, class... More>
int overflowStatus(const Complex<T>& r, const Complex<T>& a, const More&... more) {
  const auto excused = [](T part) {
    return excuse == Excuse::infinite ? std::isinf(part)
                                      : !std::isfinite(part) || (excuse == Excuse::zeroToo && part == 0);
  };
  const auto excuses = [&](const Complex<T>& x) { return excused(x.re) || excused(x.im); };
  const bool infinite = std::isinf(r.re) || std::isinf(r.im);
  return infinite && !(excuses(a) || ... || excuses(more)) ? overflow : noError;
}

}  // namespace vecmath
