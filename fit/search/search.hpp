// What the methods of cell search are told.
#pragma once
#include "fit/common/lanes.hpp"
#include "fit/task/buckets.hpp"
#include "zyn_fit.h"

namespace fit {

enum class Method { uniform, quasiUniform, sorted, peak, hybrid, callback, uniformCallback, given };
constexpr bool byBuckets(Method method) { return method == Method::hybrid || method == Method::sorted; }

template <class T>
using SearchCallback = std::conditional_t<std::is_same_v<T, double>, dDFSearchCallback, sDFSearchCallback>;

template <class T>
struct Search {
  Method method;
  const T* x;  // the two ends of a uniform partition
  std::int64_t nx;
  // Cells per unit length for the uniform methods and the quasi-uniform one, the peak cell, or the scale of
  // the buckets.
  T parameter;
  const DFBucket* buckets = nullptr;  // without them the hybrid method starts from the whole partition
  T lastBucket = 0;                   // sites are looked up in none beyond
  std::int64_t cellOfNaN = -1;        // in the hybrid method; -1: as its steps have it
  SearchCallback<T>* callback = nullptr;
  void* callbackParameters = nullptr;
  void* libraryParameters = nullptr;

  bool uniform() const { return method == Method::uniform || method == Method::uniformCallback; }
  T last() const { return x[uniform() ? 1 : nx - 1]; }
  // The cells stay the same, but ascending sites are found sooner from one another.
  void useOrder(bool ascending) {
    if (ascending && method == Method::hybrid) method = Method::sorted;
  }
};

}  // namespace fit
