#include "core/services.hpp"

#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <utility>

#pragma GCC visibility push(default)

std::int32_t zyn_serv_memcpy_s(void* to, std::uint64_t size, const void* from, std::uint64_t count) {
  if (count > size) return ERANGE;
  if (count != 0) std::memcpy(to, from, count);
  return 0;
}

// A closed lock holds the number of its process: nobody would open what other threads had closed when this
// one was forked.
void zyn_serv_lock(std::int32_t* word) {
  std::atomic_ref<std::int32_t> lock(*word);
  const std::int32_t process = getpid();
  for (std::int32_t found = 0; !lock.compare_exchange_weak(found, process, std::memory_order_acquire);)
    if (found == process) lock.wait(std::exchange(found, 0));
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
