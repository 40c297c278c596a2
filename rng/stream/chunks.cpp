// Buffers that are kept with streams, and the table of the read-only data that several streams share.
//
// A buffer with an identity that stands in the table belongs to the table, which counts the buffers
// that name it and frees the data after the last one. Every other buffer owns its data.
#include <pthread.h>
#include <x86intrin.h>

#include <atomic>
#include <cstring>
#include <iterator>

#include "common/memory.hpp"
#include "rng/stream/buffers.hpp"

namespace rng {
namespace {

struct SharedData : GlobRODataTableEntry {
  std::uint32_t key = 0, size = 0;  // of the buffer that brought the data

  bool isThatOf(const StreamChunk& chunk) const {
    return key == chunk.key && size == chunk.size && std::memcmp(data, chunk.data, size) == 0;
  }
};
SharedData entries[128];
std::int32_t entryCount = 0;
std::int32_t lockWord = 0;

void lock() {
  while (std::atomic_ref(lockWord).exchange(1) != 0) {
  }
}
void unlock() { std::atomic_ref(lockWord).store(0, std::memory_order_release); }
struct Lock {
  Lock() { lock(); }
  ~Lock() { unlock(); }
};
// A forked process has none of the threads that could finish a change of the table.
[[maybe_unused]] const int registered = pthread_atfork(lock, unlock, unlock);

bool isNone(const std::uint64_t* identity) { return identity[0] == 0 && identity[1] == 0; }

// --- With the lock held ---

SharedData* find(const std::uint64_t* identity) {
  for (std::int32_t i = 0; i < entryCount; ++i)
    if (entries[i].identity[0] == identity[0] && entries[i].identity[1] == identity[1]) return &entries[i];
  return nullptr;
}

SharedData* append(const std::uint64_t* identity, void* data, std::uint32_t key = 0, std::uint32_t size = 0) {
  if (entryCount == std::ssize(entries)) return nullptr;
  entries[entryCount] = {{{identity[0], identity[1]}, 1, data}, key, size};
  return &entries[entryCount++];
}

// Answers whether the identity stood in the table.
bool dropReference(const std::uint64_t* identity) {
  bool found = false;
  for (std::int32_t i = 0; i < entryCount; ++i) {
    SharedData& entry = entries[i];
    if (entry.identity[0] != identity[0] || entry.identity[1] != identity[1]) continue;
    found = true;
    if (--entry.references != 0) continue;
    core::zyn_serv_deallocate(entry.data);
    entry = entries[--entryCount];
  }
  return found;
}

// Names the chunk's data in the table, or takes the data that stands there under its identity. An image may
// claim any identity: its data stays its own unless it is the same.
void share(StreamChunk& chunk, bool isLoaded) {
  SharedData* const entry = find(chunk.identity);
  if (entry && (!isLoaded || entry->isThatOf(chunk))) {
    ++entry->references;
    chunk.data = entry->data;
  } else if (!entry && entryCount < std::ssize(entries) - 1) {
    append(chunk.identity, chunk.data, chunk.key, chunk.size);
  } else {
    chunk.identity[0] = chunk.identity[1] = 0;
  }
}

// --- The buffers of a stream ---

bool isShared(const StreamChunk& chunk) {
  if (isNone(chunk.identity)) return false;
  const Lock lock;
  return find(chunk.identity) != nullptr;
}

void release(StreamChunk* chunk) {
  bool shared = false;
  if (!isNone(chunk->identity)) {
    const Lock lock;
    shared = dropReference(chunk->identity);
  }
  if (!shared) core::zyn_serv_deallocate(chunk->data);
  core::zyn_serv_deallocate(chunk);
}

std::int32_t add(StreamHeader* stream, std::uint32_t key, const std::uint64_t* identity, void* data,
                 std::uint32_t size, bool isLoaded) {
  StreamChunk* const chunk = Buffer<StreamChunk>(1).release();
  if (!chunk) return RngStatusNoMemory;
  *chunk = {key, size, data, stream->chunks, {}};
  if (identity && !isNone(identity)) {
    std::memcpy(chunk->identity, identity, sizeof chunk->identity);
    const Lock lock;
    share(*chunk, isLoaded);
  }
  stream->chunks = chunk;
  return 0;
}

}  // namespace

std::int32_t addChunk(StreamHeader* stream, std::uint32_t key, const std::uint64_t* identity,
                      Buffer<char> data, std::uint32_t size, bool isLoaded) {
  if (!data) return RngStatusNoMemory;
  const std::int32_t status = add(stream, key, identity, data.data(), size, isLoaded);
  // The table may have had data under the identity already; then that is used, and this is not.
  if (status == 0 && stream->chunks->data == data.data()) data.release();
  return status;
}

std::int32_t addBuffer(StreamHeader* stream, StreamChunkKey key, std::int64_t bytes, bool isShared) {
  if (bytes > UINT32_MAX) return RngStatusNoMemory;
  Buffer<char> data(bytes);
  if (data) std::memset(data.data(), 0, bytes);
  std::uint64_t identity[2] = {};
  if (isShared) __eboGenerateNewGlobalRODataTableEntryId(identity, data.data());
  return addChunk(stream, key, identity, std::move(data), static_cast<std::uint32_t>(bytes));
}

}  // namespace rng

using namespace rng;

std::int32_t __eboAddChunk(StreamHeader* stream, std::uint32_t key, const std::uint64_t* identity, void* data,
                           std::uint32_t size) {
  return add(stream, key, identity, data, size, false);
}

void* __eboSearchChunk(const StreamHeader* stream, std::uint32_t key) {
  for (const StreamChunk* chunk = stream->chunks; chunk; chunk = chunk->next)
    if (chunk->key == key) return chunk->data;
  return nullptr;
}

std::int32_t __eboGetNumChunks(const StreamHeader* stream) {
  std::int32_t count = 0;
  for (const StreamChunk* chunk = stream->chunks; chunk; chunk = chunk->next) ++count;
  return count;
}

void __eboDeleteChunksById(StreamHeader* stream, std::uint32_t key) {
  for (StreamChunk** link = &stream->chunks; StreamChunk* const chunk = *link;) {
    if (chunk->key != key) {
      link = &chunk->next;
    } else {
      *link = chunk->next;
      release(chunk);
    }
  }
}

void __eboDeleteChunks(StreamHeader* stream) {
  while (StreamChunk* const chunk = stream->chunks) {
    stream->chunks = chunk->next;
    release(chunk);
  }
}

std::int32_t __eboCopyChunks(StreamHeader* to, const StreamHeader* from) {
  for (const StreamChunk* chunk = from->chunks; chunk; chunk = chunk->next) {
    std::int32_t status;
    if (isShared(*chunk)) {
      status = __eboAddChunk(to, chunk->key, chunk->identity, chunk->data, chunk->size);
    } else {
      Buffer<char> copy(chunk->size);
      if (copy) core::zyn_serv_memcpy_s(copy.data(), chunk->size, chunk->data, chunk->size);
      status = addChunk(to, chunk->key, chunk->identity, std::move(copy), chunk->size);
    }
    if (status != 0) {
      __eboDeleteChunks(to);
      return status;
    }
  }
  return 0;
}

// --- The table by itself ---

std::int32_t __eboFindGlobRODataTableEntry(GlobRODataTableEntry** entry, const std::uint64_t* identity) {
  if (!identity || isNone(identity)) return RngStatusNotShared;
  const Lock lock;
  GlobRODataTableEntry* const found = find(identity);
  if (!found) return RngStatusNotShared;
  *entry = found;
  return 0;
}

std::int32_t __eboCreateGlobRODataTableEntry(GlobRODataTableEntry** entry, const std::uint64_t* identity,
                                             void* data) {
  const Lock lock;
  GlobRODataTableEntry* const made = append(identity, data);
  if (!made) return RngStatusSharedTableFull;
  *entry = made;
  return 0;
}

void __eboRegisterGlobRODataReference(StreamChunk* chunk, const std::uint64_t* identity) {
  const Lock lock;
  if (GlobRODataTableEntry* const entry = find(identity)) {
    ++entry->references;
    chunk->data = entry->data;
  }
}

void __eboUnregisterGlobRODataReference(const std::uint64_t* identity) {
  const Lock lock;
  dropReference(identity);
}

std::int32_t __eboGenerateNewGlobalRODataTableEntryId(std::uint64_t* identity, void* data) {
  identity[1] = reinterpret_cast<std::uintptr_t>(data);
  const Lock lock;
  do identity[0] = __rdtsc();
  while (find(identity));
  return 0;
}
