#include "core/services.hpp"

#include <sanitizer/asan_interface.h>
#include <sys/mman.h>

#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <cstring>

#pragma GCC visibility push(default)

// Asked for aligned memory, the C library hardly ever finds a freed block again, and fresh memory comes page
// by page, which may take ten times as long as all work on it. So a block lies within a larger one without
// alignment, whose address stands in front of it. The address sanitizer is told that the rest is not to be
// used.
void* zyn_serv_allocate(std::int64_t bytes, std::int32_t alignment) {
  constexpr std::int64_t largePage = 1 << 21;
  if (bytes < 0 || bytes > INT64_MAX / 2 || alignment < 8 || (alignment & (alignment - 1)) != 0)
    return nullptr;
  const bool large = bytes >= largePage / 2;  // what is fresh all the same comes sooner by large pages
  const std::int64_t unit = large ? largePage : alignment;
  const std::int64_t room = large ? (bytes + unit - 1) / unit * unit : bytes;
  char* const whole = static_cast<char*>(std::malloc(room + unit));
  if (!whole) return nullptr;
  char* const block = whole + unit - (reinterpret_cast<std::uintptr_t>(whole) & (unit - 1));
  reinterpret_cast<char**>(block)[-1] = whole;
  if (large) madvise(block, room, MADV_HUGEPAGE);  // only advice: it may fail
  ASAN_POISON_MEMORY_REGION(whole, block - whole);
  ASAN_POISON_MEMORY_REGION(block + bytes, whole + room + unit - (block + bytes));
  return block;
}
void zyn_serv_deallocate(void* block) {
  if (!block) return;
  char** const whole = static_cast<char**>(block) - 1;
  ASAN_UNPOISON_MEMORY_REGION(whole, sizeof *whole);
  std::free(*whole);
}

std::int32_t zyn_serv_memcpy_s(void* to, std::uint64_t size, const void* from, std::uint64_t count) {
  if (count > size) return ERANGE;
  if (count != 0) std::memcpy(to, from, count);
  return 0;
}

void zyn_serv_lock(std::int32_t* word) {
  std::atomic_ref<std::int32_t> lock(*word);
  while (lock.exchange(1, std::memory_order_acquire) != 0) lock.wait(1);
}
void zyn_serv_unlock(std::int32_t* word) {
  std::atomic_ref<std::int32_t> lock(*word);
  lock.store(0, std::memory_order_release);
  lock.notify_one();
}

std::int32_t zyn_serv_getenv(const char* name, char* buffer, std::int32_t size) {
  const char* value = std::getenv(name);
  const std::size_t length = value ? std::strlen(value) : 0;
  if (length == 0 || length >= static_cast<std::size_t>(size)) return 0;
  std::memcpy(buffer, value, length + 1);
  return static_cast<std::int32_t>(length);
}

// Without the routines registered for exit: one of them might call vector math again.
void zyn_serv_exit(std::int32_t code) { std::_Exit(code); }

std::int32_t zyn_serv_cpuispfw() { return 0; }  // there is no 512-bit path to choose
