// Symmetric matrices as the caller stores them: full, or the upper triangle packed by columns or by rows.
#pragma once
#include <cstdint>

#include "zyn_stats.h"

template <class T>
struct Symmetric {
  T* values;
  std::int64_t p;
  SSMatrixStorage storage;

  // Storage words are read by their bits, and any word has a meaning.
  static SSMatrixStorage decode(std::int32_t word) {
    return word & SSMatrixPackedByRows      ? SSMatrixPackedByRows
           : word & SSMatrixPackedByColumns ? SSMatrixPackedByColumns
                                            : SSMatrixFull;
  }
  // Where element (j, k) stands, for j <= k.
  std::int64_t position(std::int64_t j, std::int64_t k) const {
    switch (storage) {
      case SSMatrixPackedByRows:
        return j * p - j * (j - 1) / 2 + (k - j);
      case SSMatrixPackedByColumns:
        return k * (k + 1) / 2 + j;
      default:
        return j + k * p;
    }
  }
  T operator()(std::int64_t j, std::int64_t k) const { return values[position(j, k)]; }
  void set(std::int64_t j, std::int64_t k, T value) const {
    values[position(j, k)] = value;
    if (storage == SSMatrixFull) values[k + j * p] = value;
  }
};
