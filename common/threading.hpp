// The caller's threading services with C++ bodies: any callable, no context records.
#pragma once
#include <algorithm>
#include <cstdint>
#include <type_traits>

#include "zyn_threading.h"

// At least 1, also for a missing table.
inline std::int64_t threadCount(const zyn_threading* services) {
  return services ? std::max<std::int64_t>(1, static_cast<std::int32_t>(services->thread_count())) : 1;
}

// body(task, thread) for every task
template <class F>
void runTasks(const zyn_threading* services, std::int64_t tasks, std::int64_t threads, F&& body) {
  if (!services) {
    for (std::int64_t task = 0; task < tasks; ++task) body(task, std::int64_t{0});
    return;
  }
  services->run_tasks(tasks, threads, &body,
                      [](std::int64_t task, std::int64_t thread, std::int64_t, void* f) {
                        (*static_cast<std::remove_reference_t<F>*>(f))(task, thread);
                      });
}

// body(thread) once on each thread
template <class F>
void runPerThread(const zyn_threading* services, std::int64_t threads, F&& body) {
  if (!services) {
    for (std::int64_t thread = 0; thread < threads; ++thread) body(thread);
    return;
  }
  services->run_per_thread(threads, &body, [](std::int64_t thread, std::int64_t, std::int64_t, void* f) {
    (*static_cast<std::remove_reference_t<F>*>(f))(thread);
  });
}

// body(task, thread, alone) for every task, where alone(f) calls f() while no other body is within such a
// call
template <class F>
void runMergingTasks(const zyn_threading* services, std::int64_t tasks, std::int64_t threads, F&& body) {
  if (!services) {
    for (std::int64_t task = 0; task < tasks; ++task) body(task, std::int64_t{0}, [](auto&& f) { f(); });
    return;
  }
  struct Context {
    const zyn_threading* services;
    std::remove_reference_t<F>* body;
  } context{services, &body};
  services->run_merging_tasks(tasks, threads, &context,
                              [](std::int64_t task, std::int64_t thread, std::int64_t third, void* context) {
                                const auto& [services, body] = *static_cast<Context*>(context);
                                (*body)(task, thread, [&, services = services](auto&& f) {
                                  using G = std::remove_reference_t<decltype(f)>;
                                  services->run_alone(task, thread, third, &f,
                                                      [](std::int64_t, std::int64_t, std::int64_t, void* f) {
                                                        (*static_cast<G*>(f))();
                                                      });
                                });
                              });
}
