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
  Groups(std::int64_t n, std::int64_t count, F groupOf) : count(count), ends_(count + 1), members_(n) {
    if (!*this) return;
    std::int64_t *const ends = ends_.data(), next = 0;
    std::fill_n(ends, count + 1, 0);
    for (std::int64_t i = 0; i < n; ++i) ++ends[groupOf(i) + 1];
    for (std::int64_t g = 0; g <= count; ++g) ends[g] = next += ends[g];
    // Where a group begins is where it ends once all its members are there.
    for (std::int64_t i = 0; i < n; ++i) members_[ends[groupOf(i)]++] = i;
  }
  explicit operator bool() const { return ends_ && members_; }

  Members operator[](std::int64_t g) const {
    const std::int64_t first = g > 0 ? ends_[g - 1] : 0;
    return {members_.data() + first, ends_[g] - first};
  }

 private:
  Buffer<std::int64_t> ends_, members_;
};

}  // namespace stats
