// The parallel loop: the caller works on its own tasks, and threads that wait between calls help it.
#include <immintrin.h>
#include <signal.h>

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <cstddef>
#include <cstring>
#include <exception>
#include <mutex>
#include <new>
#include <thread>

#include "core/services.hpp"

namespace {

struct Loop {
  std::int32_t tasks;
  void* context;
  ThreaderBody* body;
  unsigned control = _mm_getcsr();                 // a task gives the same result on every thread
  alignas(64) std::atomic<std::int64_t> next = 0;  // written by all, apart from what all read
  int helpers = 0;

  void work(std::int32_t thread, std::int32_t threads) {
    for (std::int64_t task; (task = next++) < tasks;)
      body(static_cast<std::int32_t>(task), thread, threads, context);
  }
};

class Team {
 public:
  void run(Loop& loop) {
    std::unique_lock guard(lock_);
    if (loop_) {  // a call from within a task, or from another thread meanwhile
      guard.unlock();
      return loop.work(0, 1);
    }
    loop_ = &loop;
    hire(std::min(limit(), loop.tasks) - 1);
    guard.unlock();
    work_.notify_one();
    loop.work(0, members_ + 1);
    guard.lock();
    done_.wait(guard, [&] { return loop.helpers == 0; });
    loop_ = nullptr;
  }

  static std::int32_t limit() {
    static const std::int32_t processors = std::max(1u, std::thread::hardware_concurrency());
    return processors;
  }

 private:
  // As many threads as can be had. Signals are for the application's own, but for those of faults.
  void hire(std::int32_t wanted) {
    sigset_t others, before;
    sigfillset(&others);
    for (const int fault : {SIGSEGV, SIGBUS, SIGFPE, SIGILL}) sigdelset(&others, fault);
    pthread_sigmask(SIG_SETMASK, &others, &before);
    try {
      for (; members_ < wanted; ++members_)
        std::thread([this, number = members_ + 1] { help(number); }).detach();
    } catch (const std::exception&) {  // no more threads, or no memory for them
    }
    pthread_sigmask(SIG_SETMASK, &before, nullptr);
  }

  void help(std::int32_t number) {
    std::unique_lock guard(lock_);
    for (;;) {
      work_.wait(guard, [&] { return loop_ && loop_->next < loop_->tasks; });
      Loop& loop = *loop_;
      ++loop.helpers;
      const std::int32_t threads = members_ + 1;
      guard.unlock();
      work_.notify_one();  // each wakes the next: a short loop does not pay for all of them
      _mm_setcsr(loop.control);
      loop.work(number, threads);
      guard.lock();
      if (--loop.helpers == 0) done_.notify_one();
    }
  }

  std::mutex lock_;
  std::condition_variable work_, done_;
  Loop* loop_ = nullptr;
  std::int32_t members_ = 0;
};

// Never destroyed: the threads wait on it until the process ends. A forked process has none of them and
// begins with a team of its own.
alignas(Team) std::byte place[sizeof(Team)];
Team* team;
void form() { team = new (place) Team; }
[[maybe_unused]] const int formed = (form(), pthread_atfork(nullptr, nullptr, form));

std::int32_t runLoop(std::int32_t tasks, std::int32_t, void* context, ThreaderBody* body) {
  Loop loop{tasks, context, body};
  team->run(loop);
  return 0;
}

}  // namespace

__attribute__((visibility("default"))) void* zyn_serv_load_thread_fun(const char* name) {
  if (std::strcmp(name, "zyn_ebo_serv_threader_for") == 0) {
    ThreaderFor* const service = runLoop;
    return reinterpret_cast<void*>(service);
  }
  if (std::strcmp(name, "zyn_ebo_serv_threader_get_num_threads_limit") == 0) {
    ThreaderLimit* const service = Team::limit;
    return reinterpret_cast<void*>(service);
  }
  return nullptr;
}
