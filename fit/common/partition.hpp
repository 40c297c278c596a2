// The breakpoints of a task and the sites of a call, listed or evenly spaced.
#pragma once
#include <limits>

#include "fit/task/task.hpp"

namespace fit {

template <class T>
struct Partition {
  explicit Partition(const DFTask& task)
      : x(static_cast<const T*>(task.x)),
        nx(task.nx),
        uniform(task.x_hint & DFPartitionUniform),
        first(x[0]),
        last(x[uniform ? 1 : nx - 1]),
        step(uniform ? (last - first) / static_cast<T>(nx - 1) : 0) {}

  // On a uniform partition the last one may differ from `last` by a rounding.
  T operator[](std::int64_t k) const { return uniform ? static_cast<T>(k) * step + first : x[k]; }
  // From breakpoint k to the next one. Floats can't number more than 2^24 breakpoints: beyond, two neighbours
  // get the same place or lie two steps apart. The width must follow them, or sums over many cells would be
  // off.
  T width(std::int64_t k) const {
    if (!uniform) return x[k + 1] - x[k];
    if (nx <= std::int64_t{1} << std::numeric_limits<T>::digits) return step;
    return (static_cast<T>(k + 1) - static_cast<T>(k)) * step;
  }

  const T* x;
  std::int64_t nx;
  bool uniform;
  T first, last;
  T step;  // 0 unless uniform
};

template <class T>
class Sites {
 public:
  // `given` holds `count` sites, or the first and the last of evenly spaced ones.
  Sites(const T* given, std::int64_t count, bool even) : given_(given), even_(even && count > 0) {
    if (even_) first_ = given[0];
    if (even_ && count > 1) step_ = (given[1] - given[0]) / static_cast<T>(count - 1);
  }
  // The few sites from `begin` on. Where they are not listed they are formed in `room`, by fours, since what
  // is loaded as a vector must have been stored as one: its length is a multiple of four.
  const T* at(std::int64_t begin, std::int64_t count, T* room) const {
    if (!even_) return given_ + begin;
    const auto form = [&, n = static_cast<int>(count + 3) & ~3](auto start) {
      for (int i = 0; i < n; ++i) room[i] = static_cast<T>(start + i) * step_ + first_;
    };
    // 32-bit integers are converted at half the cost; a float could not count as far.
    if (begin < 1 << 30)
      form(static_cast<int>(begin));
    else
      form(static_cast<double>(begin));
    return room;
  }
  // As far as is known. An endless step gives sites that are no numbers.
  bool ascending() const { return even_ && step_ >= 0 && step_ <= std::numeric_limits<T>::max(); }

 private:
  const T* given_;
  bool even_;
  T first_ = 0, step_ = 0;
};

}  // namespace fit
