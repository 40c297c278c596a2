// A stretch of a stream of observations, kept in little memory.
//
// The observations collect in a buffer. A full buffer is sorted and halved to a summary: every second value,
// with its rank. Summaries stand on levels like the digits of a binary number. Where one stands already, the
// two are merged and halved, and the result goes on to the next level:
//
//   after t full buffers, level k is taken where bit k of t is set.
//
// All variables of a task get the same number of observations, so that one count tells of all their buffers
// and levels.
#pragma once
#include <algorithm>

#include "common/memory.hpp"
#include "stats/order/radix.hpp"

namespace stats {

// A value with the lowest and the highest rank that it may have, counted from 1, among the observations that
// its summary stands for. Floats are kept as doubles.
struct Ranked {
  double value;
  std::int64_t low, high;
};

// Merges two summaries and keeps every `step`-th entry, beginning with the first. Among equal values those of
// `a` come first. `out` must be neither of the two; its end is returned.
Ranked* merge(const Ranked* a, std::int64_t countA, const Ranked* b, std::int64_t countB, int step,
              Ranked* out);

class Segment {
 public:
  Segment() = default;
  // For `size` observations of each variable, `capacity` of them in the buffer. Tests false without memory.
  Segment(std::int64_t variables, std::int64_t size, std::int64_t capacity);
  explicit operator bool() const { return buffers_ && summaries_; }

  std::int64_t absorbed() const { return absorbed_; }
  std::int64_t room() const { return size_ - absorbed_; }

  // Takes `count` observations of one variable in; advance() does it for the count of all.
  template <class F>
  void absorb(std::int64_t variable, std::int64_t count, F observation) const {
    double* const buffer = this->buffer(variable);
    std::int64_t fill = absorbed_ % capacity_, flushed = absorbed_ / capacity_;
    for (std::int64_t i = 0; i < count; ++i) {
      buffer[fill++] = observation(i);
      if (fill < capacity_) continue;
      flush(variable, flushed++);
      fill = 0;
    }
  }
  void advance(std::int64_t count) { absorbed_ += count; }

  // How many entries the buffer and the summaries of a variable have.
  std::int64_t entries() const;
  // Merges them into `all`, one after the other, and swaps it with `spare` each time; the new end of `all`.
  Ranked* addTo(std::int64_t variable, Ranked*& all, Ranked* end, Ranked*& spare) const;

 private:
  std::int64_t size_ = 0, capacity_ = 0, absorbed_ = 0;
  int levels_ = 0;
  Buffer<double> buffers_;    // for each variable, with as much room again for sorting
  Buffer<Ranked> summaries_;  // for each variable the levels, and two more for carrying

  std::int64_t half() const { return capacity_ / 2; }
  double* buffer(std::int64_t variable) const { return buffers_.data() + variable * 2 * capacity_; }
  Ranked* level(std::int64_t variable, int k) const {
    return summaries_.data() + (variable * (levels_ + 2) + k) * half();
  }
  void flush(std::int64_t variable, std::int64_t flushed) const;
};

}  // namespace stats
