// Work of numbered elements handed to the caller's threads in equal shares, as far as they go.
#pragma once
#include <atomic>

#include "common/threading.hpp"

namespace fit {

struct Shares {
  const zyn_threading* services;
  std::int64_t done = 0;     // elements so far
  std::int32_t failure = 0;  // the last negative status of a share

  // run(begin, end, thread) does `length` elements; the next share begins where this one ends.
  void hand(std::int64_t shares, std::int64_t length, std::int64_t threads, auto run) {
    runTasks(services, shares, std::min(shares, threads), [&](std::int64_t share, std::int64_t thread) {
      const std::int64_t begin = done + share * length;
      const std::int32_t status = run(begin, begin + length, thread);
      if (status < 0) std::atomic_ref(failure).store(status, std::memory_order_relaxed);
    });
    done += shares * length;
  }
};

}  // namespace fit
