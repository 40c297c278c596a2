// Observations by group, those of each in their order.
#pragma once
#include <algorithm>
#include <utility>

#include "common/memory.hpp"

namespace stats {

class Groups {
 public:
  struct Members {
    const std::int64_t* first;
    std::int64_t count;
  };

  std::int64_t count = 0;

  Groups() = default;
  // groupOf(observation) is 0 .. count-1. Tests false without memory.
  template <class F>
  Groups(std::int64_t n, std::int64_t count, F groupOf) : count(count), memory_(count + 1 + n) {
    if (!*this) return;
    std::int64_t *const ends = memory_.data(), *const members = ends + count + 1, next = 0;
    std::fill_n(ends, count + 1, 0);
    for (std::int64_t i = 0; i < n; ++i) ++ends[groupOf(i) + 1];
    for (std::int64_t g = 0; g <= count; ++g) ends[g] = next += ends[g];
    // Where a group begins is where it ends once all its members are there.
    for (std::int64_t i = 0; i < n; ++i) members[ends[groupOf(i)]++] = i;
  }
  explicit operator bool() const { return static_cast<bool>(memory_); }

  Members operator[](std::int64_t g) const {
    const std::int64_t first = g > 0 ? memory_[g - 1] : 0;
    return {memory_.data() + count + 1 + first, memory_[g] - first};
  }

 private:
  Buffer<std::int64_t> memory_;  // where each group ends, then the members
};

}  // namespace stats
