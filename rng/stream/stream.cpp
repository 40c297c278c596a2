// The life of a stream.
#include "rng/stream/stream.hpp"

#include <cstring>

#include "common/memory.hpp"

using namespace rng;

std::int32_t __eboAllocateStream(StreamHeader** stream, const BrngProperties* registry, std::int32_t id,
                                 std::int32_t family, std::int32_t member) {
  // This has to come first, since the family is used as an index right below.
  if (__eboIsBrngValid(registry, family, member) != 0) return RngStatusBadGenerator;
  const std::int32_t size = registry[family].stateSize;
  void* const memory = core::zyn_serv_allocate(size, memoryAlignment);
  *stream = static_cast<StreamHeader*>(memory);
  if (!memory) return RngStatusNoMemory;
  std::memset(memory, 0, size);  // bytes that a state does not use are saved with it
  (*stream)->id = id;
  (*stream)->flag = 1;
  return 0;
}

std::int32_t __eboNewStreamEx(StreamHeader** stream, std::int32_t id, std::int32_t n,
                              const std::uint32_t* seeds) {
  // The caller's own numbers need more than seeds.
  if (id == BrngIntegers || id == BrngDoubles || id == BrngFloats) return RngStatusBadGenerator;
  const Generator generator(id);
  const std::int32_t status = generator.allocate(stream, id);
  // The row is read only once allocate has accepted the id; with a bad one it could lie outside
  // the table.
  return status != 0 ? status : generator.row().initStream(InitStreamSeed, *stream, n, seeds);
}

std::int32_t __eboDeleteStream(StreamHeader** stream) {
  if (!stream || !*stream) return RngStatusNull;
  __eboDeleteChunks(*stream);
  core::zyn_serv_deallocate(*stream);
  *stream = nullptr;
  return 0;
}

std::int32_t __eboCopyStream(StreamHeader** copy, const StreamHeader* stream) {
  const Generator generator(stream->id);
  const std::int32_t status = generator.allocate(copy, stream->id);
  if (status != 0) return status;
  // This takes the header along, and with it the chunks pointer of the source. It is cleared
  // before __eboCopyChunks, or both streams would point to the same chunks and deleting one would
  // affect the other.
  std::memcpy(static_cast<void*>(*copy), stream, generator.row().stateSize);
  (*copy)->chunks = nullptr;
  return __eboCopyChunks(*copy, stream);
}

std::int32_t __eboCopyStreamState(StreamHeader* to, const StreamHeader* from) {
  // Going on with a single stream would delete the very chunks that are to be copied.
  if (to == from) return 0;
  const BrngProperties &toRow = Generator(to->id).row(), &fromRow = Generator(from->id).row();
  // Rows are compared instead of ids, so an older and a newer id of the same generator match.
  if (toRow.initStream != fromRow.initStream || toRow.stateSize != fromRow.stateSize)
    return RngStatusBadGenerator;
  // Copying starts behind the 16 bytes of the header, so the target keeps its own id and its
  // chunks pointer, which the next call still needs.
  std::memcpy(static_cast<void*>(to + 1), from + 1, Generator(from->id).stateBytes());
  __eboDeleteChunks(to);
  return __eboCopyChunks(to, from);
}

// Every way of splitting goes through the generator's initStream; the method tells it how to read
// n and params.
static std::int32_t split(std::int32_t method, StreamHeader* stream, std::int32_t n, const void* params) {
  return Generator(stream->id).row().initStream(method, stream, n, static_cast<const std::uint32_t*>(params));
}

std::int32_t __eboLeapfrogStream(StreamHeader* stream, std::int32_t k, std::int32_t streams) {
  return streams < 0 ? RngStatusBadStreamCount : split(InitStreamLeapfrog, stream, streams, &k);
}
std::int32_t __eboSkipAheadStream(StreamHeader* stream, std::uint64_t count) {
  // The count travels as two 32-bit words, hence the 2. On a little-endian machine 2^32 + 5
  // arrives as 5, then 1.
  return split(InitStreamSkipAhead, stream, 2, &count);
}
std::int32_t __eboSkipAheadStreamEx(StreamHeader* stream, std::int32_t n, const std::uint64_t* count) {
  // Here n is handed on as given, not doubled for the 64-bit elements.
  return split(InitStreamSkipAheadEx, stream, n, count);
}
