// What generators and distributions know of a stream: the header, and behind it the generator's state.
#pragma once
#include <cstdint>

#include "common/memory.hpp"
#include "zyn_rng.h"

static_assert(sizeof(StreamHeader) == 16);  // states count on it for their alignment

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

  explicit Generator(std::int32_t id) : registry(__eboGetBrngBaseOffset(id, &family, &member)) {}
  bool valid() const { return __eboIsBrngValid(registry, family, member) == 0; }
  const BrngProperties& row() const { return registry[family]; }
  std::int32_t stateBytes() const { return row().stateSize - std::int32_t{sizeof(StreamHeader)}; }
  std::int32_t allocate(StreamHeader** stream, std::int32_t id) const {
    return __eboAllocateStream(stream, registry, id, family, member);
  }
};

// The keys of the buffers that distributions and generators keep with a stream.
enum StreamChunkKey : std::uint32_t {
  chunkFloatGaussian = 1,
  chunkDoubleGaussian = 2,
  chunkPoisson = 3,
  chunkNegativeBinomial = 4,
  chunkBinomial = 5,
  chunkHypergeometric = 6,
  chunkDoubleGamma = 7,
  chunkFloatGamma = 8,
  chunkSobolNumbers = 9,
  chunkNiederreiter = 10,
  chunkSobolPoint = 13
};

// As __eboAddChunk, for data that is freed when the stream does not take it.
std::int32_t addChunk(StreamHeader* stream, std::uint32_t key, const std::uint64_t* identity,
                      Buffer<char> data, std::uint32_t size);
// Adds a buffer of zeros, whose data copies of the stream share if `isShared`.
std::int32_t addBuffer(StreamHeader* stream, StreamChunkKey key, std::int64_t bytes, bool isShared = false);
