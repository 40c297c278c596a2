// The threading services that a caller would lend: one of real threads, and one that runs the tasks on
// the calling thread in an order that nobody may rely on. Both keep count of what they are asked.
#pragma once
#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <mutex>
#include <numeric>
#include <random>
#include <thread>
#include <vector>

#include "zyn_threading.h"

namespace services {

// The services get no context of the test's, so what it sets and sees are variables.
inline std::int64_t threads = 4;  // the answer of thread_count
struct Call {
  std::int64_t tasks, threads;
};
inline std::vector<Call> calls;  // run_per_thread counts as one task for each thread
inline void record(Call call) {  // tasks may ask for services themselves
  static std::mutex mutex;
  const std::lock_guard lock(mutex);
  calls.push_back(call);
}

inline std::int64_t threadCount() { return threads; }

// Threads that stand by from call to call: to start some takes longer than most of what they are given.
class Team {
 public:
  using Job = std::function<void(std::int64_t thread)>;

  ~Team() {
    change([&] { ended_ = true; });
  }
  // job(thread) on each of as many threads, side by side. False when the team is at work already.
  bool run(std::int64_t count, const Job& job) {
    const std::unique_lock turn(turn_, std::try_to_lock);
    if (!turn) return false;
    while (std::ssize(members_) < count)
      members_.emplace_back([this, index = std::ssize(members_), seen = round_] { serve(index, seen); });
    change([&] { job_ = &job, wanted_ = working_ = count, ++round_; });
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [&] { return working_ == 0; });
    return true;
  }

 private:
  void change(auto step) {
    const std::lock_guard lock(mutex_);
    step();
    changed_.notify_all();
  }
  void serve(std::int64_t index, std::int64_t seen) {
    for (std::unique_lock lock(mutex_);;) {
      changed_.wait(lock, [&] { return ended_ || round_ != seen; });
      if (ended_) return;
      seen = round_;
      if (index >= wanted_) continue;
      lock.unlock();
      (*job_)(index);
      lock.lock();
      if (--working_ == 0) changed_.notify_all();
    }
  }

  std::mutex turn_, mutex_;
  std::condition_variable changed_;
  const Job* job_ = nullptr;
  std::int64_t round_ = 0, wanted_ = 0, working_ = 0;
  bool ended_ = false;
  std::vector<std::jthread> members_;  // joined first
};

inline void sideBySide(std::int64_t count, const Team::Job& job) {
  static Team team;
  if (team.run(count, job)) return;
  std::vector<std::jthread> others;
  for (std::int64_t thread = 0; thread < count; ++thread) others.emplace_back(job, thread);
}

inline std::int64_t runOnThreads(std::int64_t tasks, std::int64_t threads, void* context, zyn_body body) {
  record({tasks, threads});
  std::atomic<std::int64_t> next = 0;
  sideBySide(std::min(threads ? threads : services::threads, tasks), [&](std::int64_t thread) {
    for (std::int64_t task; (task = next++) < tasks;) body(task, thread, threads, context);
  });
  return 0;
}
inline std::int64_t onceOnThreads(std::int64_t threads, void* context, zyn_body body) {
  record({threads, threads});
  sideBySide(threads, [&](std::int64_t thread) { body(thread, thread, threads, context); });
  return 0;
}
inline std::int64_t alone(std::int64_t task, std::int64_t thread, std::int64_t threads, void* context,
                          zyn_body body) {
  static std::mutex mutex;
  const std::lock_guard lock(mutex);
  body(task, thread, threads, context);
  return 0;
}

inline std::int64_t runShuffled(std::int64_t tasks, std::int64_t threads, void* context, zyn_body body) {
  record({tasks, threads});
  static std::mt19937 random;
  std::vector<std::int64_t> order(std::max<std::int64_t>(tasks, 0));
  std::iota(order.begin(), order.end(), 0);
  std::shuffle(order.begin(), order.end(), random);
  for (const std::int64_t task : order)
    body(task, random() % std::max<std::int64_t>(threads, 1), threads, context);
  return 0;
}
inline std::int64_t onceShuffled(std::int64_t threads, void* context, zyn_body body) {
  record({threads, threads});
  for (std::int64_t thread = threads; thread-- > 0;) body(thread, thread, threads, context);
  return 0;
}

inline const zyn_threading parallel = {runOnThreads, runOnThreads, onceOnThreads, alone, threadCount};
inline const zyn_threading shuffled = {runShuffled, runShuffled, onceShuffled, alone, threadCount};

}  // namespace services
