// Medians of all variables, a variable a task.
#pragma once
#include "common/room.hpp"
#include "common/threading.hpp"
#include "stats/common/observations.hpp"
#include "stats/order/select.hpp"

namespace stats {

// Of valuesOf(variable)(observation), for as many of both as x has. 0 or SSStatusNoMemory.
template <class T, class F>
std::int32_t medians(const Observations<const T>& x, const zyn_threading* services, T* results, F valuesOf) {
  const std::int64_t threads = std::min(threadCount(services), x.p);
  const Room<Key<T>> keys(threads * x.n);
  if (!keys) return SSStatusNoMemory;
  runTasks(services, x.p, threads, [&](std::int64_t j, std::int64_t thread) {
    results[j] = median<T>(keys.data() + thread * x.n, x.n, valuesOf(j));
  });
  return SSStatusOk;
}

}  // namespace stats
