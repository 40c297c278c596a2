// One pointer for each thread, with a notice when the thread ends.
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
  void* get() const { return pthread_getspecific(key_); }
  bool set(void* value) const { return pthread_setspecific(key_, value) == 0; }
  void destroy() {
    exists_.store(false, std::memory_order_release);
    pthread_key_delete(key_);
  }

 private:
  pthread_key_t key_ = 0;
  std::atomic<bool> exists_ = false;
};
