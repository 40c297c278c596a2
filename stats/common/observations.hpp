// How the statistics read the caller's observations.
#pragma once
#include "stats/task/task.hpp"

// Value i of variable j, whichever way the matrix lies. Outputs of the same shape are written through it too.
template <class T>
struct Observations {
  T* values;
  std::int64_t variableStep, observationStep;

  Observations(T* values, std::int64_t p, std::int64_t n, bool rows)
      : values(values), variableStep(rows ? n : 1), observationStep(rows ? 1 : p) {}
  T& operator()(std::int64_t j, std::int64_t i) const {
    return values[j * variableStep + i * observationStep];
  }
};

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
inline std::int32_t checkStorage(const SSTask& task, int id) {
  if (!task.has(id)) return SSStatusNoStorage;
  return task.word(id) & (SSStorageRows | SSStorageColumns) ? SSStatusOk : SSStatusBadStorage;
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
