// Aligned memory that is found again. The C library forgets freed blocks that it had aligned, and fresh
// memory comes page by page, which may take ten times as long as all work on it. So a block lies within a
// larger one, and in front of it stands where that begins. There are two kinds:
//
//   small  from the C library without alignment
//   large  mapped by large pages. A few that were freed stand by for all threads, the rest goes back at once
#include <sys/mman.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <iterator>
#include <memory>

#include "core/services.hpp"

namespace {

constexpr std::int64_t unit = 128, largePage = 1 << 21;
constexpr std::int64_t large = 1 << 20;  // the fewest bytes of a large block
// The address sanitizer guards the ends of blocks that it has aligned itself, and what was freed.
#ifdef __SANITIZE_ADDRESS__
constexpr bool sanitized = true;
#else
constexpr bool sanitized = false;
#endif

struct Front {
  void* whole;
  std::uint64_t largePages;  // of a large block with its front; 0 for a small one
};
Front& frontOf(void* block) { return static_cast<Front*>(block)[-1]; }

void* allocateSmall(std::size_t bytes, std::size_t alignment) {
  std::size_t space = alignment + bytes;
  void* const whole = std::malloc(sizeof(Front) + space);
  if (!whole) return nullptr;
  void* block = static_cast<Front*>(whole) + 1;
  std::align(alignment, bytes, block, space);
  frontOf(block) = {whole, 0};
  return block;
}

// Large blocks that stand by, each as the sum of its address and its number of large pages. There is no lock,
// which a forked process might find closed for ever.
std::atomic<std::uint64_t> standby[8];
std::atomic<unsigned> turn;
constexpr std::uint64_t mostPages = 8;  // of one that stands by

void* blockOf(std::uint64_t whole) { return reinterpret_cast<char*>(whole / largePage * largePage) + unit; }

void release(Front front) { munmap(front.whole, front.largePages * largePage); }

// Answers whether there were any.
bool releaseStandby() {
  bool any = false;
  for (auto& place : standby)
    if (const std::uint64_t whole = place.exchange(0)) release(frontOf(blockOf(whole))), any = true;
  return any;
}

void* allocateLarge(std::int64_t bytes) {
  const std::uint64_t pages = (bytes + unit + largePage - 1) / largePage, length = pages * largePage;
  for (auto& place : standby) {
    std::uint64_t whole = place;
    if (whole % largePage >= pages && place.compare_exchange_strong(whole, 0)) return blockOf(whole);
  }
  // One page more than needed, to begin where a large page does.
  void* const space =
      mmap(nullptr, length + largePage, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (space == MAP_FAILED) return releaseStandby() ? allocateLarge(bytes) : nullptr;
  const std::uint64_t before = -reinterpret_cast<std::uintptr_t>(space) % largePage;
  char* const whole = static_cast<char*>(space) + before;
  if (before > 0) munmap(space, before);
  munmap(whole + length, largePage - before);
  madvise(whole, length, MADV_HUGEPAGE);  // only advice: it may fail
  frontOf(whole + unit) = {whole, pages};
  return whole + unit;
}

void deallocateLarge(Front front) {
  if (front.largePages <= mostPages) {
    const std::uint64_t freed = reinterpret_cast<std::uintptr_t>(front.whole) + front.largePages;
    for (auto& place : standby)
      if (std::uint64_t none = 0; place == 0 && place.compare_exchange_strong(none, freed)) return;
    // One after the other makes way: nobody may ever ask for that size again.
    const std::uint64_t other = standby[turn++ % std::size(standby)].exchange(freed);
    if (other == 0) return;
    front = frontOf(blockOf(other));
  }
  release(front);
}

}  // namespace

#pragma GCC visibility push(default)

void* zyn_serv_allocate(std::int64_t bytes, std::int32_t alignment) {
  if (bytes < 0 || bytes > INT64_MAX / 2 || alignment < 1 || (alignment & (alignment - 1)) != 0)
    return nullptr;
  const std::int64_t atLeast = std::max<std::int64_t>(alignment, alignof(Front));
  if constexpr (sanitized) {
    void* block = nullptr;
    return posix_memalign(&block, atLeast, bytes) == 0 ? block : nullptr;
  }
  return bytes < large || alignment > unit ? allocateSmall(bytes, atLeast) : allocateLarge(bytes);
}

void zyn_serv_deallocate(void* block) {
  if (!block || sanitized) return std::free(block);
  const Front front = frontOf(block);
  front.largePages > 0 ? deallocateLarge(front) : std::free(front.whole);
}
