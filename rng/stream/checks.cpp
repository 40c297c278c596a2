/*
 * Picks the checks that a stream's state and buffers have to pass. A state's check is found
 * through the initStream routine of the stream's generator, a buffer's through its key as an index
 * into a table. Where no check is entered, the answer is that all is well.
 */
#include "rng/stream/checks.hpp"

#include <iterator>

#include "rng/stream/buffers.hpp"

namespace rng {

bool stateIsSound(const StreamHeader* stream) {
  // The routine that makes a state tells what it must look like.
  static constexpr struct {
    decltype(BrngProperties::initStream) initStream;
    StateCheck* isSound;
  } checks[] = {
      {__eboBRngMCG31M1InitStream, isSoundMCG31M1},
      {__eboBRngR250InitStream, isSoundR250},
      {__eboBRngMRG32K3AInitStream, isSoundMRG32K3A},
      {__eboBRngMCG59InitStream, isSoundMCG59},
      {__eboBRngWHInitStream, isSoundWH},
      {__eboBRngSobolInitStream, isSoundSobol},
      {__eboBRngNiederrInitStream, isSoundNiederr},
      {__eboBRngMT19937InitStream, isSoundMT19937},
      {__eboBRngMT2203InitStream, isSoundMT2203},
      {__eboBRngSFMT19937InitStream, isSoundSFMT19937},
      {__eboBRngARS5InitStream, isSoundARS5},
      {__eboBRngPHILOX4X32X10InitStream, isSoundPhilox},
  };
  for (const auto& check : checks)
    if (Generator(stream->id).row().initStream == check.initStream) return check.isSound(stream);
  // Generators whose routine is not listed pass unchecked.
  return true;
}

static struct {
  BufferCheck::Fits* fits;
  BufferCheck::IsSound* isSound;
} bufferChecks[chunkSobolPoint + 1];  // by key

BufferCheck::BufferCheck(StreamChunkKey key, Fits* fits, IsSound* isSound) {
  bufferChecks[key] = {fits, isSound};
}

// The key may be any number, so it is compared with the table's 14 places before it is used as an
// index. Key 14 and above pass without a look at the table.
bool bufferFits(const StreamHeader* stream, std::uint32_t key, std::uint32_t size) {
  return key >= std::size(bufferChecks) || !bufferChecks[key].fits || bufferChecks[key].fits(stream, size);
}
bool bufferIsSound(std::uint32_t key, const void* data, std::uint32_t size) {
  return key >= std::size(bufferChecks) || !bufferChecks[key].isSound ||
         bufferChecks[key].isSound(data, size);
}

}  // namespace rng
