// A summary-statistics task with arrays of its own, the same for float and double.
#pragma once
#include <gtest/gtest.h>

#include <limits>
#include <map>
#include <vector>

#include "tests/support/registers.hpp"
#include "zyn_stats.h"

template <class T>
class StatsTask {
 public:
  static constexpr bool isDouble = sizeof(T) == sizeof(double);
  static constexpr T untouched = -12345;  // what result arrays hold at first

  std::int64_t p, n, storage;
  std::vector<T> x, weights;
  // To be set before the first use of the task
  std::vector<std::int64_t> indices;
  std::int32_t integerWidth = 1;  // 0: the library sees 32 bits of each integer

  // x(j, i) is value i of variable j
  template <class F>
  StatsTask(std::int64_t p, std::int64_t n, std::int64_t storage, F value)
      : p(p), n(n), storage(storage), x(p * n) {
    for (std::int64_t j = 0; j < p; ++j)
      for (std::int64_t i = 0; i < n; ++i) (*this)(j, i) = value(j, i);
  }
  StatsTask(const StatsTask&) = delete;
  ~StatsTask() { __eboSSDeleteTask(&task_); }

  T& operator()(std::int64_t j, std::int64_t i) {
    return x[storage == SSStorageRows ? j * n + i : i * p + j];
  }

  SSTask* task() {
    if (task_) return task_;
    const auto data = [](auto& v) { return v.empty() ? nullptr : v.data(); };
    narrowIndices_.assign(indices.begin(), indices.end());
    const void* const selection = integerWidth ? data(indices) : static_cast<void*>(data(narrowIndices_));
    int status;
    if constexpr (isDouble)
      status = __ebodSSNewTask(&task_, &p, &n, &storage, x.data(), data(weights), selection, integerWidth);
    else
      status = __ebosSSNewTask(&task_, &p, &n, &storage, x.data(), data(weights), selection, integerWidth);
    EXPECT_EQ(status, 0);
    return task_;
  }

  // The array of a parameter, made at the first call: one value for each variable unless told otherwise.
  std::vector<T>& operator[](int id) { return array(id, p); }
  std::vector<T>& array(int id, std::int64_t size) {
    const auto [place, fresh] = arrays_.try_emplace(id, size, untouched);
    if (fresh) {
      EXPECT_EQ(__ebodSSEditTask(task(), id, reinterpret_cast<double*>(place->second.data())), 0);
    }
    return place->second;
  }
  // The integer of a parameter
  std::int64_t& integer(int id) {
    const auto [place, fresh] = integers_.try_emplace(id, 0);
    if (fresh) {
      EXPECT_EQ(__eboiSSEditTask(task(), id, &place->second), 0);
    }
    return place->second;
  }

  int call(SSCompute* forDouble, SSCompute* forFloat, std::uint64_t estimates, std::uint64_t method,
           const zyn_threading* services = nullptr) {
    SSTask* const mine = task();
    return cleanly([&] { return (isDouble ? forDouble : forFloat)(mine, estimates, method, services); });
  }
  int basic(std::uint64_t estimates, std::uint64_t method, const zyn_threading* services = nullptr) {
    return call(_ebodSSBasic, _ebosSSBasic, estimates, method, services);
  }

 private:
  SSTask* task_ = nullptr;
  std::vector<std::int32_t> narrowIndices_;
  std::map<int, std::vector<T>> arrays_;
  std::map<int, std::int64_t> integers_;
};
