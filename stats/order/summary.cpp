/*
 * Turns sorted buffers into summaries with rank bounds and joins them. Segment::absorb() calls
 * flush() for each full buffer, which carries a halved summary up the levels as adding 1 does in a
 * binary number. Reading goes through addTo(), which merges what is left in the buffer and the
 * levels in use into one list. Which levels those are follows from `absorbed_` alone, so used ones
 * are never cleared.
 */
#include "stats/order/summary.hpp"

#include <bit>
#include <utility>

namespace stats {

Ranked* merge(const Ranked* a, std::int64_t countA, const Ranked* b, std::int64_t countB, int step,
              Ranked* out) {
  const Ranked *const endA = a + countA, *const endB = b + countB;
  std::int64_t lowA = 0, lowB = 0;  // of the entries taken last
  int skip = 0;
  const auto take = [&](const Ranked& entry, std::int64_t low, std::int64_t high) {
    if (skip-- > 0) return;
    *out++ = {entry.value, entry.low + low, entry.high + high};
    skip = step - 1;
  };
  while (a != endA && b != endB)
    if (keyOf(a->value) <= keyOf(b->value)) {
      // The last entry taken from b is not behind this one, and the next one is: at least lowB and
      // at most b->high - 1 observations of b come before it. Skipped entries still move lowA and
      // lowB.
      take(*a, lowB, b->high - 1);
      lowA = a++->low;
    } else {
      take(*b, lowA, a->high - 1);
      lowB = b++->low;
    }
  // Behind the other side's last entry
  const std::int64_t highA = countA ? endA[-1].high : 0, highB = countB ? endB[-1].high : 0;
  for (; a != endA; ++a) take(*a, lowB, highB);
  for (; b != endB; ++b) take(*b, lowA, highA);
  return out;
}

Segment::Segment(std::int64_t variables, std::int64_t size, std::int64_t capacity)
    : size_(size),
      capacity_(std::max<std::int64_t>(capacity, 2)),
      levels_(std::bit_width(static_cast<std::uint64_t>(size_ / capacity_))),
      buffers_(variables * 2 * capacity_),
      summaries_(variables * (levels_ + 2) * half()) {}

void Segment::flush(std::int64_t variable, std::int64_t flushed) const {
  double* const values = buffer(variable);
  radixSort(values, values + capacity_, capacity_);
  Ranked *carried = level(variable, levels_), *next = level(variable, levels_ + 1);
  for (std::int64_t i = 0; i < half(); ++i) carried[i] = {values[2 * i], 2 * i + 1, 2 * i + 1};
  int k = 0;
  // After 3 full buffers (binary 11) the new summary merges with levels 0 and 1 and lands on level
  // 2. Two halves at step 2 make one half again.
  for (; flushed >> k & 1; ++k) {
    merge(level(variable, k), half(), carried, half(), 2, next);
    std::swap(carried, next);
  }
  std::copy_n(carried, half(), level(variable, k));
}

std::int64_t Segment::entries() const {
  // With a capacity of 100 and 350 absorbed: 50 in the buffer, and 3 flushes on two levels of 50,
  // together 150.
  return absorbed_ % capacity_ + half() * std::popcount(static_cast<std::uint64_t>(absorbed_ / capacity_));
}

Ranked* Segment::addTo(std::int64_t variable, Ranked*& all, Ranked* end, Ranked*& spare) const {
  const auto add = [&](const Ranked* part, std::int64_t count) {
    end = merge(part, count, all, end - all, 1, spare);
    std::swap(all, spare);
  };
  const std::int64_t fill = absorbed_ % capacity_, flushed = absorbed_ / capacity_;
  if (fill > 0) {
    double* const values = buffer(variable);
    // Sorting the part in place does no harm to later observations, which are appended behind it.
    radixSort(values, values + capacity_, fill);
    Ranked* const part = level(variable, levels_);  // there is room while nothing is carried
    for (std::int64_t i = 0; i < fill; ++i) part[i] = {values[i], i + 1, i + 1};
    add(part, fill);
  }
  for (int k = 0; k < levels_; ++k)
    if (flushed >> k & 1) add(level(variable, k), half());
  return end;
}

}  // namespace stats
