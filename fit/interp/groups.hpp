// The sites of a block by region, for the caller's own functions: left of the partition, inside, right of it.
#pragma once
#include "fit/interp/spline.hpp"

namespace fit {

template <class T>
struct Group {
  std::int64_t count = 0;
  std::int64_t slot[blockLength];  // where in the block each site stands
  T t[blockLength];
  std::int64_t cell[blockLength];
};

template <class T>
struct Groups {
  Group<T> left, inside, right;

  // Among sites that are said to ascend, whatever follows an inner site is inside or right, and whatever
  // follows a right one is right.
  Groups(const T* t, std::int64_t n, const Partition<T>& partition, bool sorted) {
    Group<T>* group = &left;
    for (std::int64_t i = 0; i < n; ++i) {
      if (!sorted)
        group = t[i] < partition.first ? &left : t[i] > partition.last ? &right : &inside;
      else if (group != &right && !(group == &left && t[i] < partition.first))
        group = t[i] <= partition.last ? &inside : &right;
      group->slot[group->count] = i;
      group->t[group->count++] = t[i];
    }
    std::fill_n(left.cell, left.count, 0);
    std::fill_n(right.cell, right.count, partition.nx);
  }
};

}  // namespace fit
