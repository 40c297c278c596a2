// The record on which every statistics routine works: the caller's pointers, by parameter id.
#pragma once
#include <cstdint>

#include "common/memory.hpp"
#include "zyn_stats.h"

inline constexpr int ssParamEnd = SSParamSortedObservationStorage + 1;

// Integers of the caller, as wide as the task was made for.
struct CallerIntegers {
  const void* values;
  bool wide;
  explicit operator bool() const { return values != nullptr; }
  std::int64_t operator[](std::int64_t i) const {
    return wide ? static_cast<const std::int64_t*>(values)[i] : static_cast<const std::int32_t*>(values)[i];
  }
  std::int64_t operator*() const { return (*this)[0]; }
};

struct SSTask {
  std::int32_t integerWidth;  // not 0: the caller's integers have 64 bits
  void* parameters[ssParamEnd];

  // The given means of the last call that took any, about which its cross-products are centred, and then the
  // only observation, if there was a single one until then.
  Buffer<double> givenMean;
  std::int64_t givenMeanCount;
  // The summaries of the streaming quantiles, and what frees them; both null until the first block.
  struct StreamQuantiles* streamQuantiles;
  void (*cleanUp)(SSTask* task);

  bool has(int id) const { return parameters[id] != nullptr; }
  template <class T>
  T* values(int id) const {
    return static_cast<T*>(parameters[id]);
  }
  CallerIntegers integers(int id) const { return {parameters[id], integerWidth != 0}; }
  // Most storage words are read by their bits, of which the lower 32 count at either width.
  std::int32_t word(int id) const { return *static_cast<const std::int32_t*>(parameters[id]); }
};

// What an entry answers that needs the parameter when the task has none, and an editor to a null pointer.
std::int32_t missingStatus(int id);
