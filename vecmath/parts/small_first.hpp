// Kernels with a shorter way for arguments of ordinary size.
#pragma once
#include <utility>

#include "vecmath/frame/kernel.hpp"

namespace vecmath {

namespace explog {

// `Base` gives
//   evaluate<small>(x)   the function; `small` promises that no lane is large, and saves steps
//   large(x)             the lanes with other arguments
//   outside(x)           the lanes for `special`, which are large too
template <class Base>
struct SmallFirst : Base {
  using V = typename Base::Vector;
  static auto eval(V x, V& y) {
    y = Base::template evaluate<false>(x);
    return Base::outside(x);
  }
  template <class Vectors, int n>
  static unsigned evalAbreast(Vectors (&v)[n]) {
    return [&]<int... j>(std::integer_sequence<int, j...>) {
      if ((signs(Base::large(v[j].x[0])) | ...) == 0) [[likely]] {
        ((v[j].y[0] = Base::template evaluate<true>(v[j].x[0])), ...);
        return 0u;
      }
      return (signs(eval(v[j].x[0], v[j].y[0])) | ...);
    }
    (std::make_integer_sequence<int, n>{});
  }
};

}  // namespace explog

}  // namespace vecmath
