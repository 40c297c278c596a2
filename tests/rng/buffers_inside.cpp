// The buffers that are kept with streams.
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <cstring>
#include <set>
#include <thread>

#include "common/core_library.hpp"
#include "rng/stream/buffers.hpp"
#include "tests/support/stream.hpp"

using Words = std::vector<std::uint32_t>;

namespace {

// Memory for a chunk, each byte set to `fill`. Nothing here frees these blocks: the tests hand
// them to __eboAddChunk and leave them to the stream.
void* allocated(std::uint32_t size, char fill = 0) {
  return std::memset(core::zyn_serv_allocate(size, 128), fill, size);
}

// Follows the list from its head, so the order of the result is that of the list, newest chunk
// first.
Words keys(const StreamHeader* stream) {
  Words r;
  for (const StreamChunk* chunk = stream->chunks; chunk; chunk = chunk->next) r.push_back(chunk->key);
  return r;
}

// Gives 0 both for an identity without an entry and for an entry that nobody refers to, so the
// tests cannot tell the two apart.
int references(const std::uint64_t* identity) {
  GlobRODataTableEntry* entry;
  return __eboFindGlobRODataTableEntry(&entry, identity) == 0 ? entry->references : 0;
}

}  // namespace

// Two kinds with one key would write over each other's ends.
TEST(Buffers, HaveAKeyForEachKind) {
  std::set<std::uint32_t> keys;
  for (const rng::BufferCheck* check = rng::BufferCheck::first; check; check = check->next)
    EXPECT_TRUE(keys.insert(check->key).second) << "the key " << check->key << " stands for two kinds";
  // An empty list of checks would pass the loop unnoticed.
  EXPECT_GE(keys.size(), 3u);
}

TEST(Buffers, AreFoundAndRemovedByKey) {
  const Stream stream(BrngMCG31M1);
  EXPECT_EQ(__eboSearchChunk(stream, 5), nullptr);
  void *const first = allocated(8), *const second = allocated(16), *const other = allocated(4);
  EXPECT_EQ(__eboAddChunk(stream, 2, nullptr, other, 4), 0);
  EXPECT_EQ(__eboAddChunk(stream, 5, nullptr, first, 8), 0);
  EXPECT_EQ(__eboAddChunk(stream, 7, nullptr, allocated(1), 1), 0);
  // The second chunk under key 5 goes in front of the first, so the search meets it first.
  EXPECT_EQ(__eboAddChunk(stream, 5, nullptr, second, 16), 0);
  EXPECT_EQ(__eboSearchChunk(stream, 5), second);
  // Takes out both chunks with key 5. Of 5, 7, 5, 2 in the list, 7 and 2 stay, in their order.
  __eboDeleteChunksById(stream, 5);
  EXPECT_EQ(__eboSearchChunk(stream, 5), nullptr);
  EXPECT_EQ(__eboSearchChunk(stream, 2), other);
  EXPECT_EQ(keys(stream), (Words{7, 2}));
  EXPECT_EQ(__eboGetNumChunks(stream), 2);
}

TEST(Buffers, GoWithCopies) {
  const Stream stream(BrngMCG31M1);
  void* const own = allocated(8, 'x');
  EXPECT_EQ(__eboAddChunk(stream, 2, nullptr, own, 8), 0);
  EXPECT_EQ(__eboAddChunk(stream, 5, nullptr, allocated(3, 'y'), 3), 0);
  // Without an identity, a copy gets memory of its own with the same bytes. Each chunk is again
  // put in front, which turns 5, 2 into 2, 5.
  const Stream copy(stream);
  EXPECT_EQ(keys(copy), (Words{2, 5}));
  EXPECT_NE(__eboSearchChunk(copy, 2), own);
  EXPECT_EQ(std::memcmp(__eboSearchChunk(copy, 2), "xxxxxxxx", 8), 0);
  const Stream other(BrngMCG31M1);
  EXPECT_EQ(__eboAddChunk(other, 9, nullptr, allocated(1), 1), 0);
  // The target's chunk 9 goes away before the source's chunks come in.
  EXPECT_EQ(__eboCopyStreamState(other, stream), 0);
  EXPECT_EQ(keys(other), (Words{2, 5}));
  // Copying a stream onto itself must leave its chunks alone: letting go of the target's chunks
  // first would lose the source's too.
  EXPECT_EQ(__eboCopyStreamState(stream, stream), 0);
  EXPECT_EQ(__eboSearchChunk(stream, 2), own);
}

TEST(Buffers, AreSharedByIdentity) {
  void* const data = allocated(8, 'x');
  std::uint64_t identity[2];
  EXPECT_EQ(__eboGenerateNewGlobalRODataTableEntryId(identity, data), 0);
  EXPECT_EQ(references(identity), 0);
  // Made outside the block below, so its reference to `another` outlives the block and is still
  // counted at the end.
  const Stream later(BrngMCG31M1);
  const std::uint64_t another[2] = {1, 2};
  {
    const Stream stream(BrngMCG31M1);
    EXPECT_EQ(__eboAddChunk(stream, 9, identity, data, 8), 0);
    // With an identity the copy holds the same pointer and the count goes from 1 to 2.
    const Stream copy(stream);
    EXPECT_EQ(__eboSearchChunk(copy, 9), data);
    EXPECT_EQ(references(identity), 2);
    // Data that comes again under the identity stays the caller's.
    char again[8];
    EXPECT_EQ(__eboAddChunk(copy, 9, identity, again, 8), 0);
    EXPECT_EQ(__eboSearchChunk(copy, 9), data);
    EXPECT_EQ(references(identity), 3);
    EXPECT_EQ(__eboAddChunk(later, 9, another, allocated(1), 1), 0);

    std::vector<std::thread> threads;
    // Each thread carries a copy in its capture and makes 2000 short-lived ones, each of which
    // adds a reference and drops it again. A lost update would leave the count at something other
    // than 3.
    for (int i = 0; i < 4; ++i)
      threads.emplace_back([&, own = Stream(stream)] {
        for (int j = 0; j < 2000; ++j) EXPECT_EQ(__eboSearchChunk(Stream(own), 9), data);
      });
    for (std::thread& thread : threads) thread.join();
    threads.clear();
    EXPECT_EQ(references(identity), 3);
  }
  EXPECT_EQ(references(identity), 0);
  EXPECT_EQ(references(another), 1);
  const std::uint64_t none[2] = {};
  GlobRODataTableEntry* entry;
  EXPECT_EQ(__eboFindGlobRODataTableEntry(&entry, none), RngStatusNotShared);
  EXPECT_EQ(__eboFindGlobRODataTableEntry(&entry, nullptr), RngStatusNotShared);
}

#ifndef __SANITIZE_ADDRESS__  // whose own locks may stay closed in a forked process
// Though other threads may be at work on the table while one forks.
TEST(Buffers, AreSharedInForkedProcesses) {
  const Stream stream(BrngMCG31M1);
  const std::uint64_t identity[2] = {1, 3};
  ASSERT_EQ(__eboAddChunk(stream, 9, identity, allocated(1), 1), 0);
  std::atomic<bool> ends = false;
  std::vector<std::jthread> threads;
  // These threads keep changing the reference count, so that forks fall into the middle of a
  // change.
  for (int i = 0; i < 3; ++i)
    threads.emplace_back([&, own = Stream(stream)] {
      while (!ends) Stream{own};
    });
  int status = 0;
  for (int i = 0; i < 60 && status == 0; ++i) {
    const pid_t child = fork();
    if (child == 0) {
      // Only the forking thread lives on in the child, so a lock held by another one would never
      // open. The alarm then ends the child, and its status is not 0.
      alarm(10);
      Stream{stream};
      // Leaves without running the exit handlers and static destructors inherited from the parent.
      _exit(0);
    }
    waitpid(child, &status, 0);
  }
  // Must come before the threads are destroyed: a jthread joins in its destructor, and these loops
  // look at this flag alone.
  ends = true;
  EXPECT_EQ(status, 0);
}
#endif

TEST(Buffers, StayPrivateWhenTheTableIsFull) {
  const Stream stream(BrngMCG31M1);
  // Needs a table without references from earlier tests. Chunks 1 to 127 are shared; 128 to 130
  // are still added, but with their identity set to 0.
  for (std::uint64_t i = 1; i <= 130; ++i) {
    const std::uint64_t identity[2] = {i, 7};
    ASSERT_EQ(__eboAddChunk(stream, 9, identity, allocated(4), 4), 0);
    EXPECT_EQ(references(identity), i <= 127 ? 1 : 0);
    EXPECT_EQ(static_cast<StreamHeader*>(stream)->chunks->identity[0], i <= 127 ? i : 0);
  }
  const std::uint64_t last[2] = {128, 7}, tooMany[2] = {129, 7};
  GlobRODataTableEntry* entry;
  // Adding chunks left one place free, which a direct call may take. The next identity finds the
  // table full.
  EXPECT_EQ(__eboCreateGlobRODataTableEntry(&entry, last, nullptr), 0);
  EXPECT_EQ(__eboCreateGlobRODataTableEntry(&entry, tooMany, nullptr), RngStatusSharedTableFull);
  StreamChunk chunk = {};
  // Creating the entry counted one reference and this adds another, hence two calls to undo them.
  __eboRegisterGlobRODataReference(&chunk, last);
  EXPECT_EQ(references(last), 2);
  __eboUnregisterGlobRODataReference(last);
  __eboUnregisterGlobRODataReference(last);
  EXPECT_EQ(references(last), 0);
}
