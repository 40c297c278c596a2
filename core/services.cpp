#include "core/services.hpp"

#include <sys/mman.h>

#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <cstring>

#pragma GCC visibility push(default)

void* zyn_serv_allocate(std::int64_t bytes, std::int32_t alignment) {
  // Fresh memory comes page by page, which may take ten times as long as all work on it. So large blocks get
  // large pages. The C library keeps smaller ones for the next call, provided that they are whole pages:
  // otherwise the alignment makes it ask the system again.
  constexpr std::int64_t page = 1 << 12, largePage = 1 << 21, fewestPages = 1 << 17;
  if (bytes < 0 || bytes > INT64_MAX - largePage) return nullptr;
  const bool large = bytes >= largePage / 2;
  const std::int64_t unit = large ? largePage : bytes >= fewestPages ? page : 1;
  bytes = (bytes + unit - 1) / unit * unit;
  void* block = nullptr;
  if (posix_memalign(&block, large ? largePage : alignment, bytes) != 0) return nullptr;
  if (large) madvise(block, bytes, MADV_HUGEPAGE);  // only advice: it may fail
  return block;
}
void zyn_serv_deallocate(void* block) { std::free(block); }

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
