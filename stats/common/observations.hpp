// How the statistics read the caller's observations.
#pragma once
#include "stats/task/task.hpp"

// Value i of variable j, whichever way the matrix lies. Outputs of the same shape are written through it too.
template <class T>
struct Observations {
  T* values;
  std::int64_t variableStep, observationStep;

  // A single variable stands alone in either storage.
  Observations(T* values, std::int64_t p, std::int64_t n, bool rows)
      : values(values), variableStep(rows || p == 1 ? n : 1), observationStep(rows || p == 1 ? 1 : p) {}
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
  bool all() const { return !indices_; }

 private:
  const std::int32_t* indices_ = nullptr;
  int step_ = 1;
};
