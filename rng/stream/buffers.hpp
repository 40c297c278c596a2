// What distributions and generators keep with a stream. It is copied and saved with the stream.
//
// A distribution that goes on from earlier calls has a record:
//
//   struct Spare {
//     static constexpr StreamChunkKey key = chunkDoubleGaussian;
//     double value = -1;
//     bool isSound() const;          whether calls can go on from what a damaged image may have left here
//   };
//   static_assert(sizeof(Spare) == 8);                               saved streams have it so
//   Spare* const spare = keptRecord<Spare>(stream);
//
// That is all: images with such a record are checked by it. Buffers of other shapes have a BufferCheck.
#pragma once
#include <cstring>
#include <new>

#include "rng/stream/stream.hpp"

namespace rng {

// Saved streams hold these keys. Each belongs to buffers of one kind.
enum StreamChunkKey : std::uint32_t {
  chunkFloatGaussian = 1,
  chunkDoubleGaussian = 2,
  chunkPoisson = 3,
  chunkNegativeBinomial = 4,
  chunkBinomial = 5,
  chunkHypergeometric = 6,
  chunkDoubleGamma = 7,
  chunkFloatGamma = 8,
  chunkSobolNumbers = 9,  // read only, and so shared by copies; all others are written to
  chunkNiederreiter = 10,
  chunkSobolPoint = 13
};

// Has every loaded buffer with this key checked: its size before it is read, which may depend on the stream's
// state, and then what it holds.
struct BufferCheck {
  using Fits = bool(const StreamHeader* stream, std::uint32_t size);
  using IsSound = bool(const void* data, std::uint32_t size);
  const StreamChunkKey key;
  Fits* const fits;
  IsSound* const isSound;

  BufferCheck(StreamChunkKey key, Fits* fits, IsSound* isSound = nullptr)
      : key(key), fits(fits), isSound(isSound), next(first) {
    first = this;
  }
  static const BufferCheck* of(std::uint32_t key) {
    const BufferCheck* check = first;
    while (check && check->key != key) check = check->next;
    return check;
  }

  const BufferCheck* const next;
  static inline constinit const BufferCheck* first = nullptr;
};

// As __eboAddChunk, for data that is freed when the stream does not take it. The identity of loaded data
// counts only if no other data has it.
std::int32_t addChunk(StreamHeader* stream, std::uint32_t key, const std::uint64_t* identity,
                      Buffer<char> data, std::uint32_t size, bool isLoaded = false);
// Adds a buffer of zeros, whose data copies of the stream share if `isShared`.
std::int32_t addBuffer(StreamHeader* stream, StreamChunkKey key, std::int64_t bytes, bool isShared = false);

template <class Record>
inline const BufferCheck recordCheck{
    Record::key, [](const StreamHeader*, std::uint32_t size) { return size == sizeof(Record); },
    [](const void* data, std::uint32_t) { return static_cast<const Record*>(data)->isSound(); }};

// The stream's record of this type, made when there is none yet; null when there is no memory for it.
template <class Record>
Record* keptRecord(StreamHeader* stream) {
  static_cast<void>(&recordCheck<Record>);  // naming it is what sets it up when the library is loaded
  if (void* const kept = __eboSearchChunk(stream, Record::key)) return static_cast<Record*>(kept);
  if (addBuffer(stream, Record::key, sizeof(Record)) != 0) return nullptr;
  return new (__eboSearchChunk(stream, Record::key)) Record();
}

}  // namespace rng
