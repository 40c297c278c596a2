// Quick selection and quick sort in place, without memory of their own, over elements that have <, > and
// >=. Elements that compare with nothing, as NaNs do, end up anywhere and do no harm.
#pragma once
#include <cstdint>
#include <utility>

namespace stats {

template <class T>
struct Strided {
  T* first;
  std::int64_t stride;
  T& operator[](std::int64_t i) const { return first[i * stride]; }
};

// Around the median of the first, the middle and the last element of l .. r, of which there are at least
// three: what is not above it comes to l .. low, what is not below it to high .. r, and between the two
// stands the median alone.
struct Parts {
  std::int64_t low, high;
};
template <class Sequence>
Parts partition(const Sequence& a, std::int64_t l, std::int64_t r) {
  const auto order = [&](std::int64_t i, std::int64_t k) {
    if (a[i] > a[k]) std::swap(a[i], a[k]);
  };
  std::swap(a[l + (r - l) / 2], a[l + 1]);
  order(l, r);
  order(l + 1, r);
  order(l, l + 1);
  const auto pivot = a[l + 1];
  std::int64_t i = l + 1, j = r;
  for (;;) {
    while (a[++i] < pivot) {
    }
    while (a[--j] > pivot) {
    }
    if (j < i) break;
    std::swap(a[i], a[j]);
  }
  a[l + 1] = a[j];
  a[j] = pivot;
  return {j - 1, i};
}

// The element of rank k, from 0, which then stands at k.
template <class Sequence>
auto quickSelect(const Sequence& a, std::int64_t n, std::int64_t k) {
  std::int64_t l = 0, r = n - 1;
  while (r > l + 1) {
    const Parts parts = partition(a, l, r);
    if (parts.low + 1 >= k) r = parts.low;
    if (parts.low + 1 <= k) l = parts.high;
  }
  if (r == l + 1 && a[l] > a[r]) std::swap(a[l], a[r]);
  return a[k];
}

template <class Sequence>
void insertionSort(const Sequence& a, std::int64_t l, std::int64_t r) {
  for (std::int64_t j = l + 1; j <= r; ++j) {
    const auto moving = a[j];
    std::int64_t i = j - 1;
    for (; i >= l && !(moving >= a[i]); --i) a[i + 1] = a[i];
    a[i + 1] = moving;
  }
}

template <class Sequence>
void quickSort(const Sequence& a, std::int64_t n) {
  struct Range {
    std::int64_t l, r;
  } waiting[64];  // never the smaller part of two, so that log2(n) places are enough
  int count = 0;
  for (Range now{0, n - 1};;) {
    if (now.r - now.l < 7) {
      insertionSort(a, now.l, now.r);
      if (count == 0) return;
      now = waiting[--count];
      continue;
    }
    const Parts parts = partition(a, now.l, now.r);
    const Range lower{now.l, parts.low}, upper{parts.high, now.r};
    const bool upperWaits = upper.r - upper.l >= lower.r - lower.l;
    waiting[count++] = upperWaits ? upper : lower;
    now = upperWaits ? lower : upper;
  }
}

}  // namespace stats
