// Symmetric matrices as the caller stores them: full, or the upper triangle packed by columns or by rows.
#pragma once
#include <cmath>
#include <cstdint>

#include "stats/task/task.hpp"

namespace stats {

// Most storage words are read by their bits, and any word has a meaning.
inline SSMatrixStorage matrixStorage(std::int32_t word) {
  return word & SSMatrixPackedByRows      ? SSMatrixPackedByRows
         : word & SSMatrixPackedByColumns ? SSMatrixPackedByColumns
                                          : SSMatrixFull;
}
// 0, or what is wrong with a storage word that an entry compares whole.
inline std::int32_t checkMatrixStorage(const SSTask& task, int id) {
  const CallerIntegers word = task.integers(id);
  if (!word) return SSStatusNoStorage;
  return *word >= SSMatrixFull && *word <= SSMatrixPackedByRows ? SSStatusOk : SSStatusBadStorage;
}

template <class T>
struct Symmetric {
  T* values;
  std::int64_t p;
  SSMatrixStorage storage;

  // How many values it has.
  std::int64_t size() const { return storage == SSMatrixFull ? p * p : p * (p + 1) / 2; }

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

// A matrix that the task holds, of as many variables as the task has.
template <class T>
Symmetric<T> symmetricOf(const SSTask& task, int values, int storage) {
  return {task.values<T>(values), *task.integers(SSParamDimension), matrixStorage(task.word(storage))};
}

// sqrt(a b) of two variances, also where their product has no place in T.
template <class T>
double rootOfProduct(T a, T b) {
  const T product = a * b;
  return std::isnormal(product) ? std::sqrt(double(product)) : std::sqrt(double(a)) * std::sqrt(double(b));
}

}  // namespace stats
