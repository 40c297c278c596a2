// The threading services that a caller would lend: one of real threads, and one that runs the tasks on
// the calling thread in an order that nobody may rely on. Both keep count of what they are asked.
#pragma once
#include <algorithm>
#include <atomic>
#include <cstdint>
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

inline std::int64_t runOnThreads(std::int64_t tasks, std::int64_t threads, void* context, zyn_body body) {
  record({tasks, threads});
  std::atomic<std::int64_t> next = 0;
  std::vector<std::jthread> running;
  for (std::int64_t thread = 0; thread < std::min(threads ? threads : services::threads, tasks); ++thread)
    running.emplace_back([=, &next] {
      for (std::int64_t task; (task = next++) < tasks;) body(task, thread, threads, context);
    });
  return 0;
}
inline std::int64_t onceOnThreads(std::int64_t threads, void* context, zyn_body body) {
  record({threads, threads});
  std::vector<std::jthread> running;
  for (std::int64_t thread = 0; thread < threads; ++thread)
    running.emplace_back([=] { body(thread, thread, threads, context); });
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
