// Reports of special values, as the calling thread's mode asks for them.
#pragma once

namespace vecmath {

// A caller's vector; the increment is 1 in the unit-stride form. Places are 64 bits wide: a long
// vector with a large increment passes 2^31 elements.
template <class T>
struct Strided {
  T* base;
  long increment = 1;
  T& operator[](long i) const { return base[i * increment]; }
};
template <class T>
Strided(T*, long = 1) -> Strided<T>;

// `index` is the element's number in the call. A kernel with one argument or result passes it twice. Answers
// whether one report does for all elements with this status, since nobody wants to hear of each.
template <class T>
bool reportError(int status, int index, const char* name, Strided<const T> argument1,
                 Strided<const T> argument2, Strided<T> result1, Strided<T> result2);

}  // namespace vecmath
