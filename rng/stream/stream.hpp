// What generators and distributions know of a stream: the header, and behind it the generator's state.
#pragma once
#include <cstdint>

#include "common/memory.hpp"
#include "zyn_rng.h"

namespace rng {

static_assert(sizeof(StreamHeader) == 16);  // states count on it for their alignment

template <class State>
constexpr std::int32_t streamBytes = sizeof(StreamHeader) + sizeof(State);

template <class State>
State& state(StreamHeader* stream) {
  return *reinterpret_cast<State*>(stream + 1);
}
template <class State>
const State& state(const StreamHeader* stream) {
  return *reinterpret_cast<const State*>(stream + 1);
}
template <class State>
StreamHeader* streamOf(State* state) {
  return reinterpret_cast<StreamHeader*>(state) - 1;
}

// What an id stands for: a row of a registry, and a member of that family.
struct Generator {
  std::int32_t family, member;
  const BrngProperties* registry;

  explicit Generator(std::int32_t id) {
    if (id >= 0x100000) [[likely]] {
      family = (id >> 20) - 1;
      member = id & 0xFFFFF;
      registry = __RegBrngsNew;
    } else {
      std::int32_t row, place;  // whose addresses are given away, unlike those of the members
      registry = __eboGetBrngBaseOffset(id, &row, &place);
      family = row;
      member = place;
    }
  }
  bool valid() const { return __eboIsBrngValid(registry, family, member) == 0; }
  const BrngProperties& row() const { return registry[family]; }
  std::int32_t stateBytes() const { return row().stateSize - std::int32_t{sizeof(StreamHeader)}; }
  std::int32_t allocate(StreamHeader** stream, std::int32_t id) const {
    return __eboAllocateStream(stream, registry, id, family, member);
  }
};

}  // namespace rng
