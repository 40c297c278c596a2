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
  constexpr auto isZero = [](T part) {  // by its bits: subnormal numbers may be read as zeros
    return std::bit_cast<std::conditional_t<sizeof(T) == 4, std::uint32_t, std::uint64_t>>(part) << 1 == 0;
  };
  const auto excused = [=](T part) {
    return excuse == Excuse::infinite ? std::isinf(part)
                                      : !std::isfinite(part) || (excuse == Excuse::zeroToo && isZero(part));
  };
  const auto excuses = [&](const Complex<T>& x) { return excused(x.re) || excused(x.im); };
  const bool infinite = std::isinf(r.re) || std::isinf(r.im);
  return infinite && !(excuses(a) || ... || excuses(more)) ? overflow : noError;
}

}  // namespace vecmath
