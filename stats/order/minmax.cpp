// Minimum and maximum, continued from what their arrays hold. A NaN among the observations never counts, and
// one in an array stays.
#include <algorithm>

#include "common/room.hpp"
#include "stats/common/observations.hpp"

namespace stats {
namespace {

// A comparison with a NaN is false, so extreme stays whichever side holds one. With the operands
// exchanged, a NaN observation would replace it.
template <class T>
void lower(T& extreme, T value) {
  extreme = value < extreme ? value : extreme;
}
template <class T>
void raise(T& extreme, T value) {
  extreme = value > extreme ? value : extreme;
}

// The extremes of each column of `count` rows, which lie one after another.
template <class T>
void scan(const T* __restrict rows, std::int64_t count, std::int64_t columns, T* __restrict low,
          T* __restrict high) {
  for (std::int64_t i = 0; i < count; ++i, rows += columns)
    for (std::int64_t j = 0; j < columns; ++j) lower(low[j], rows[j]), raise(high[j], rows[j]);
}
// The extremes of one long row, taken as many short ones.
template <class T>
void scan(const T* values, std::int64_t n, T& low, T& high) {
  // This makes 16 columns of double or 32 of float. 100 doubles give 6 rows of 16; folding halves
  // of 8, 4, 2 and 1 columns leaves the extremes in the first, and the last 4 values are scanned
  // singly.
  constexpr int columns = 128 / sizeof(T);
  if (n < 2 * columns) return scan(values, n, 1, &low, &high);
  T lows[columns], highs[columns];
  // Each column starts from the incoming extreme, so a NaN there fills them all and survives the
  // folding.
  std::fill_n(lows, columns, low);
  std::fill_n(highs, columns, high);
  scan(values, n / columns, columns, lows, highs);
  for (int half = columns / 2; half > 0; half /= 2)
    for (int j = 0; j < half; ++j) lower(lows[j], lows[j + half]), raise(highs[j], highs[j + half]);
  low = lows[0], high = highs[0];
  scan(values + n / columns * columns, n % columns, 1, &low, &high);
}

template <class T>
std::int32_t minmax(const SSTask* task, std::uint64_t estimates, std::uint64_t methods) {
  if (!task) return SSStatusNoTask;
  if (const std::int32_t status = checkStorage(*task, SSParamObservationStorage)) return status;
  const bool wanted[] = {(estimates & SSEstimateMinimum) != 0, (estimates & SSEstimateMaximum) != 0};
  // Adding k relies on the id of the maximum following that of the minimum, here and in the loops
  // below.
  for (const int k : {0, 1})
    if (wanted[k] && !task->has(SSParamMinimum + k)) return missingStatus(SSParamMinimum + k);
  if (!(methods & (SSMethodRawMoments | SSMethodOnePass))) return SSStatusBadMethod;
  if (!wanted[0] && !wanted[1]) return SSStatusOk;
  // This check comes after the return above, so a call that wants neither extreme doesn't have to
  // pass it.
  if (const std::int32_t status = checkObservations(*task)) return status;

  const Observations<const T> x = observationsOf<T>(*task);
  const std::int64_t p = x.p, n = x.n;
  const Selection selected(*task);
  const Room<T> extremes(2 * p);
  if (!extremes) return SSStatusNoMemory;
  T* const work[] = {extremes.data(), extremes.data() + p};
  // Unwanted or unselected places start from 0 because the caller's array may be absent or is not
  // to be used. Whatever the scans make of them is dropped in the last loop.
  for (const int k : {0, 1})
    for (std::int64_t j = 0; j < p; ++j)
      work[k][j] = wanted[k] && selected(j) ? task->values<T>(SSParamMinimum + k)[j] : T(0);
  // Going by rows passes over all variables, selected or not; only going by columns can leave some
  // out.
  if (x.observationStep != 1)
    scan(x.values, n, p, work[0], work[1]);
  else
    for (std::int64_t j = 0; j < p; ++j)
      if (selected(j)) scan(&x(j, 0), n, work[0][j], work[1][j]);
  for (const int k : {0, 1})
    for (std::int64_t j = 0; j < p; ++j)
      if (wanted[k] && selected(j)) task->values<T>(SSParamMinimum + k)[j] = work[k][j];
  return SSStatusOk;
}

}  // namespace
}  // namespace stats

using namespace stats;

// The threading services are ignored, and the scan runs on the calling thread.
std::int32_t _ebodSSMinmax(SSTask* task, std::uint64_t estimates, std::uint64_t methods,
                           const zyn_threading*) {
  return minmax<double>(task, estimates, methods);
}
std::int32_t _ebosSSMinmax(SSTask* task, std::uint64_t estimates, std::uint64_t methods,
                           const zyn_threading*) {
  return minmax<float>(task, estimates, methods);
}
