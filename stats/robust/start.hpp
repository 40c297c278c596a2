// Where a robust estimate begins: with the observations that are not far out in any direction.
#pragma once
#include "common/memory.hpp"
#include "common/threading.hpp"
#include "stats/common/observations.hpp"

namespace stats {

struct RobustStart {
  Buffer<std::uint8_t> members;  // 1 for these observations, 0 for the others
  Buffer<std::uint8_t> varies;   // 0 for variables of which most values are the same

  RobustStart(std::int64_t p, std::int64_t n) : members(n), varies(p) {}
  explicit operator bool() const { return members && varies; }
};

template <class T>
std::int32_t startRobustly(const Observations<const T>& x, const zyn_threading* services,
                           const RobustStart& start);

}  // namespace stats
