// Long runs of whole pieces. 64 neighbouring pieces make a group, eight groups one of the next level, and so
// on; a run is added up by the largest groups that fit. Piece after piece, it would lose digits. Where many
// pairs of limits share the groups, these are stored; a run has the same bits either way.
#pragma once
#include <algorithm>
#include <cstdint>

namespace fit {

inline constexpr std::int64_t groupPieces = 64, groupFan = 8;

template <class T, class Pieces>
double sumGroup(const Pieces& f, int level, std::int64_t k) {
  if (level == 0) return f.addWhole(T(0), k * groupPieces, groupPieces);
  double sum = 0;
  for (std::int64_t part = 0; part < groupFan; ++part) sum += sumGroup<T>(f, level - 1, k * groupFan + part);
  return sum;
}

// The numbers that storeGroups writes for a function: level after level, lowest first.
inline std::int64_t storedGroups(std::int64_t nx) {
  std::int64_t all = 0;
  for (std::int64_t count = (nx - 1) / groupPieces; count > 0; count /= groupFan) all += count;
  return all;
}
template <class T, class Pieces>
void storeGroups(const Pieces& f, double* stored) {
  std::int64_t count = (f.partition().nx - 1) / groupPieces;
  // The first piece is never whole, so nobody asks for the first group of any level.
  for (std::int64_t k = 1; k < count; ++k) stored[k] = sumGroup<T>(f, 0, k);
  for (; count >= groupFan; count /= groupFan) {
    const double* const parts = stored;
    stored += count;
    for (std::int64_t k = 1; k < count / groupFan; ++k) {
      stored[k] = 0;
      for (std::int64_t part = 0; part < groupFan; ++part) stored[k] += parts[k * groupFan + part];
    }
  }
}

// Whole groups strictly between two pieces, in any order.
inline std::int64_t groupsBetween(std::int64_t p, std::int64_t q) {
  const std::int64_t begin = std::min(p, q) / groupPieces + 1, end = std::max(p, q) / groupPieces;
  return std::max<std::int64_t>(end - begin, 0);
}

// The sum and the pieces p, p + 1, ... `stored` is null where there is none.
template <class T, class Pieces>
T addRun(const Pieces& f, const double* stored, T sum, std::int64_t p, std::int64_t count) {
  std::int64_t begin = (p + groupPieces - 1) / groupPieces, end = (p + count) / groupPieces;
  if (begin >= end) return f.addWhole(sum, p, count);
  const T before = f.addWhole(sum, p, begin * groupPieces - p),
          after = f.addWhole(T(0), end * groupPieces, p + count - end * groupPieces);
  double left = 0, right = 0;
  std::int64_t groups = (f.partition().nx - 1) / groupPieces;
  for (int level = 0; begin < end; ++level, begin /= groupFan, end /= groupFan) {
    const auto group = [&](std::int64_t k) { return stored ? stored[k] : sumGroup<T>(f, level, k); };
    for (; begin < end && begin % groupFan != 0; ++begin) left += group(begin);
    for (; begin < end && end % groupFan != 0; --end) right += group(end - 1);
    if (stored) stored += groups, groups /= groupFan;
  }
  return static_cast<T>(before + (left + right) + after);
}

}  // namespace fit
