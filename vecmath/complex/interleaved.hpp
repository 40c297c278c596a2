// Complex numbers as they lie in memory, for functions that treat both parts alike: taking the parts asunder
// would cost as much as the work.
#pragma once
#include "common/simd.hpp"

namespace vecmath {

template <class V>
struct Interleaved {
  using Element = Complex<typename Lanes<V>::Element>;
  V parts;

  friend void load(const Element* p, Interleaved& v) { load(&p->re, v.parts); }
  friend void store(Element* p, const Interleaved& v) { store(&p->re, v.parts); }
  friend void load(const Element* p, int count, Interleaved& v) {
    v.parts = loadFirst(&p->re, 2 * count, packed<V>([&](int) -> auto& { return p[count - 1]; }));
  }
  friend void store(Element* p, int count, const Interleaved& v) { store(&p->re, 2 * count, v.parts); }
};

// A mask of parts: an element is marked where one of its parts is.
template <class I>
struct EitherPart {
  I parts;
  friend unsigned signs(EitherPart mask) {
    if constexpr (sizeof(I{}[0]) == 4) {
      return signs((I64)mask.parts | (I64)mask.parts << 32);
    } else {
      unsigned bits = signs(mask.parts);
      if (bits == 0) [[likely]]
        return 0;
      bits |= bits >> 1;
      return (bits & 1) | (bits & 4) >> 1 | (bits & 16) >> 2 | (bits & 64) >> 3;
    }
  }
};

}  // namespace vecmath

template <class V>
struct Lanes<vecmath::Interleaved<V>> {
  using Element = typename vecmath::Interleaved<V>::Element;
  static constexpr int count = Lanes<V>::count / 2;
};
