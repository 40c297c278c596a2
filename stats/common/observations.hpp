// How the statistics read the caller's observations.
#pragma once
#include "stats/task/task.hpp"

namespace stats {

// Value i of variable j, whichever way the matrix lies. Outputs of the same shape are written through it too.
template <class T>
struct Observations {
  T* values;
  std::int64_t p, n;  // variables and observations
  std::int64_t variableStep, observationStep;

  Observations(T* values, std::int64_t p, std::int64_t n, bool rows)
      : values(values), p(p), n(n), variableStep(rows ? n : 1), observationStep(rows ? 1 : p) {}
  T& operator()(std::int64_t j, std::int64_t i) const {
    return values[j * variableStep + i * observationStep];
  }
  // Value i of one variable. Loops that write integers take this copy: these may be the steps above for all
  // that the compiler knows, and would be read again for each value.
  auto variable(std::int64_t j) const {
    return [first = values + j * variableStep, step = observationStep](std::int64_t i) {
      return first[i * step];
    };
  }
};

// Some entries look at the bits of a storage word, rows first, others compare it whole.
enum StorageWord { byBits, exact };

// A matrix of observations that the task holds.
template <class T>
Observations<T> matrixOf(const SSTask& task, int values, int storage, StorageWord word = byBits) {
  return {
      task.values<T>(values), *task.integers(SSParamDimension), *task.integers(SSParamObservationCount),
      word == exact ? *task.integers(storage) == SSStorageRows : (task.word(storage) & SSStorageRows) != 0};
}
template <class T>
Observations<const T> observationsOf(const SSTask& task, StorageWord word = byBits) {
  return matrixOf<const T>(task, SSParamObservations, SSParamObservationStorage, word);
}

// The variables whose results are wanted: all of them, or those with an index that is not 0, of which
// the lower 32 bits count at either width.
class Selection {
 public:
  Selection() = default;
  explicit Selection(const SSTask& task)
      : indices_(task.values<const std::int32_t>(SSParamVariableIndices)), step_(task.integerWidth ? 2 : 1) {}
  bool operator()(std::int64_t j) const { return !indices_ || indices_[j * step_] != 0; }
  // Writes the selected ones of 0 .. p-1 down, and tells how many they are.
  std::int64_t list(std::int64_t p, std::int64_t* variables) const {
    std::int64_t count = 0;
    for (std::int64_t j = 0; j < p; ++j)
      if ((*this)(j)) variables[count++] = j;
    return count;
  }

 private:
  const std::int32_t* indices_ = nullptr;
  int step_ = 1;
};

// 0, or what is wrong with the storage word of a matrix of observations.
inline std::int32_t checkStorage(const SSTask& task, int id, StorageWord word = byBits) {
  if (!task.has(id)) return SSStatusNoStorage;
  const std::int64_t whole = *task.integers(id);
  const bool valid = word == exact ? whole == SSStorageRows || whole == SSStorageColumns
                                   : (task.word(id) & (SSStorageRows | SSStorageColumns)) != 0;
  return valid ? SSStatusOk : SSStatusBadStorage;
}
// 0, or what is wrong with the counts.
inline std::int32_t checkCounts(const SSTask& task) {
  if (*task.integers(SSParamDimension) < 1) return SSStatusBadDimension;
  const CallerIntegers n = task.integers(SSParamObservationCount);
  return n && *n >= 1 ? SSStatusOk : SSStatusBadObservationCount;
}
// The same and the observations, for the entries that look at them last.
inline std::int32_t checkObservations(const SSTask& task) {
  const std::int32_t status = checkCounts(task);
  return status || task.has(SSParamObservations) ? status : std::int32_t{SSStatusNoObservations};
}

}  // namespace stats
