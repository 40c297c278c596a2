// What a vector function offers for few numbers, in the slots of its exported table: `some` for those in
// memory, and `one` for a number that stays in registers.
#pragma once
#include <array>

template <class F>
struct FewNumbers {
  F* some[3];
  F* own[3];  // what the exported table has for any number, unless a program puts something else there
};
template <class T>
struct FewNumbers<void(int, const T*, T*)> {
  void (*some[3])(int, const T*, T*);
  void (*own[3])(int, const T*, T*);
  std::array<T, 1> (*one[3])(T);
};
template <class T>
struct FewNumbers<void(int, const T*, T*, T*)> {
  void (*some[3])(int, const T*, T*, T*);
  void (*own[3])(int, const T*, T*, T*);
  std::array<T, 2> (*one[3])(T);
};
