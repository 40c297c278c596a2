// One pointer for each thread, with a notice when the thread ends. The library has one such slot: the
// pointer itself lies in the threads' static storage, where reading it costs a single load, and the
// system's key serves for the notice.
#pragma once
#include <pthread.h>

#include <atomic>

class ThreadSlot {
 public:
  bool create(void (*atThreadEnd)(void*)) {
    const bool made = pthread_key_create(&key_, atThreadEnd) == 0;
    exists_.store(made, std::memory_order_release);
    return made;
  }
  bool exists() const { return exists_.load(std::memory_order_acquire); }
  static void* get() { return value_; }
  bool set(void* value) const {
    if (pthread_setspecific(key_, value) != 0) return false;
    value_ = value;
    return true;
  }
  void destroy() {
    exists_.store(false, std::memory_order_release);
    pthread_key_delete(key_);
  }

 private:
  [[gnu::tls_model("initial-exec")]] static inline constinit thread_local void* value_ = nullptr;
  pthread_key_t key_ = 0;
  std::atomic<bool> exists_ = false;
};
