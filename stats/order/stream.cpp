// Quantiles of observations that come block after block and are not kept.
//
// The stream is cut into segments, each about twice as long as the one before, with buffers that grow with
// the logarithm of their length. All of them are merged when the quantiles are read.
#include <cmath>
#include <new>

#include "common/threading.hpp"
#include "stats/common/observations.hpp"
#include "stats/order/summary.hpp"

namespace stats {

// Lives on the task between calls. Segments fill one after the other: only the last one can have
// room, and the ones before it are read but no longer changed.
struct StreamQuantiles {
  std::int64_t p;
  Buffer<std::int64_t> places;  // of each variable among those that take part; -1 for the others
  std::int64_t variables = 0;   // that take part
  int segments = 0;
  Segment segment[60];  // more than 2^60 observations nobody has
};

namespace {

// Segment k ends when trunc((2^(k+2) - 1) / eps) - trunc(1 / eps) observations have come. The bounds are
// computed in the type of the data, the logarithm in double.
template <class T>
Segment plan(std::int64_t variables, int k, T eps) {
  const T inverse = 1 / eps;
  // Nobody has as many values, nor the memory for their summaries, whose size would overflow.
  if (!(inverse * static_cast<T>(variables) < 0x1p62 / static_cast<double>(std::int64_t{1} << (k + 2))))
    return {};
  // Sizes are differences of neighbouring bounds, so that rounding doesn't add up over the
  // segments. With eps = 0.01 the bounds are 100, 300 and 700: segment 0 takes 200 observations,
  // segment 1 takes 400.
  const auto bound = [&](int power) {
    return static_cast<std::int64_t>(static_cast<T>((std::int64_t{1} << power) - 1) * inverse);
  };
  const std::int64_t size = bound(k + 2) - bound(k + 1);
  // The factor is 1 / ln 2, which makes this log2(size * eps): 1 for the 200 observations above, 2
  // for the 400, and so buffers of about 100 and 200 values.
  const T doublings = static_cast<T>(__ebodLn(double(size) * eps) * 1.4426950408889634);
  // The capacity may come out as 1, as for eps = 1 and k = 0; the constructor of Segment raises it
  // to 2, because a buffer is halved when it is full.
  return {variables, size, static_cast<std::int64_t>(inverse * doublings)};
}

template <class T>
std::int32_t check(const SSTask* task, std::uint64_t methods) {
  if (!task) return SSStatusNoTask;
  const CallerIntegers n = task->integers(SSParamObservationCount);
  // No observations are allowed: such a call can still read the quantiles of what came before.
  if (!n || *n < 0) return SSStatusBadObservationCount;
  if (*n > 0) {
    if (!task->has(SSParamObservations)) return SSStatusNoObservations;
    if (const std::int32_t status = checkStorage(*task, SSParamObservationStorage)) return status;
  }
  for (const int id : {SSParamStreamQuantiles, SSParamStreamQuantileOrders, SSParamStreamQuantileOrderCount})
    if (!task->has(id)) return missingStatus(id);
  const std::int64_t count = *task->integers(SSParamStreamQuantileOrderCount);
  if (count < 0) return missingStatus(SSParamStreamQuantileOrderCount);
  const CallerIntegers parameters = task->integers(SSParamStreamQuantileParamCount);
  if (!parameters) return SSStatusNoStreamQuantileParamCount;
  if (*parameters != 1) return missingStatus(SSParamStreamQuantileParamCount);
  // The comparisons are written so that a NaN fails them, here and for eps below.
  const T* const orders = task->values<const T>(SSParamStreamQuantileOrders);
  if (!std::all_of(orders, orders + count, [](T order) { return order >= 0 && order <= 1; }))
    return missingStatus(SSParamStreamQuantileOrderCount);
  if (!task->has(SSParamStreamQuantileParams)) return missingStatus(SSParamStreamQuantileParams);
  if (!(methods & (SSMethodStreamQuantiles | SSMethodStreamAbsorb))) return SSStatusBadMethod;
  const T eps = *task->values<const T>(SSParamStreamQuantileParams);
  return eps > 0 && eps <= 1 ? SSStatusOk : SSStatusBadStreamError;
}

// The state of the task, made at the first call, which also settles what variables take part.
std::int32_t prepare(SSTask& task) {
  const std::int64_t p = *task.integers(SSParamDimension);
  if (p < 1) return SSStatusBadDimension;
  const Selection selected(task);
  // Later calls must fit the variables settled at the first one, as all share one count of
  // observations. A list of indices may only name variables that take part already; absorb() goes
  // by `places`, not by the list.
  if (StreamQuantiles* const state = task.streamQuantileState) {
    if (state->p != p) return SSStatusBadDimension;
    if (!task.has(SSParamVariableIndices)) return SSStatusOk;
    for (std::int64_t j = 0; j < p; ++j)
      if (selected(j) && state->places[j] < 0) return SSStatusBadIndices;
    return state->variables > 0 ? SSStatusOk : SSStatusBadIndices;
  }
  Buffer<std::int64_t> places(p);
  void* const memory = core::zyn_serv_allocate(sizeof(StreamQuantiles), memoryAlignment);
  // Either allocation can fail, so the state is built and hung on the task only when both are
  // there. A failed first call leaves the task without a state, and the next one starts anew.
  if (!places || !memory) {
    if (memory) core::zyn_serv_deallocate(memory);
    return SSStatusNoMemory;
  }
  StreamQuantiles* const state = new (memory) StreamQuantiles;
  state->p = p;
  state->places = std::move(places);
  // Numbers the participants without gaps: variables 0 and 2 of three give 0, -1, 1. Segments and
  // results have room for participants only and are indexed by these numbers.
  for (std::int64_t j = 0; j < p; ++j) state->places[j] = selected(j) ? state->variables++ : -1;
  task.streamQuantileState = state;
  task.cleanupRoutine = __eboSQuantilesFreeBuffers;
  task.cleanupCount = 1;
  return SSStatusOk;
}

template <class T>
std::int32_t absorb(const SSTask& task, StreamQuantiles& state, const zyn_threading* services) {
  const std::int64_t n = *task.integers(SSParamObservationCount);
  if (n == 0) return SSStatusOk;
  const Observations<const T> x = observationsOf<T>(task);
  // A block is cut where segments end. With eps = 0.01 and 500 observations at the first call, 200
  // fill segment 0, and the other 300 go to segment 1, which keeps room for 100.
  for (std::int64_t first = 0; first < n;) {
    if (state.segments == 0 || state.segment[state.segments - 1].room() == 0) {
      Segment next =
          plan(state.variables, state.segments, *task.values<const T>(SSParamStreamQuantileParams));
      // `segments` grows only once the new one has its memory, so the last segment is usable at
      // any time. Its eps is that of the present call; earlier segments keep their sizes.
      if (!next) return SSStatusNoMemory;
      state.segment[state.segments++] = std::move(next);
    }
    Segment& segment = state.segment[state.segments - 1];
    const std::int64_t count = std::min(n - first, segment.room());
    // Tasks need no locks: each writes only to the buffer and levels of its own variable.
    runTasks(services, state.p, 0, [&](std::int64_t j, std::int64_t) {
      if (state.places[j] < 0) return;
      segment.absorb(state.places[j], count, [&](std::int64_t i) { return x(j, first + i); });
    });
    // Must wait until all variables are done, since each of them derives its fill and its number
    // of full buffers from the old count.
    segment.advance(count);
    first += count;
  }
  return SSStatusOk;
}

// For each order the first value whose rank, halfway between its bounds, comes closest.
template <class T>
std::int32_t read(const SSTask& task, const StreamQuantiles& state) {
  std::int64_t entries = 0, length = 0;
  for (int k = 0; k < state.segments; ++k) {
    entries += state.segment[k].entries();
    length += state.segment[k].absorbed();
  }
  // Nothing has come yet, and the results stay as they are.
  if (entries == 0) return SSStatusOk;
  const Buffer<Ranked> one(entries), other(entries);
  if (!one || !other) return SSStatusNoMemory;
  const std::int64_t count = *task.integers(SSParamStreamQuantileOrderCount);
  const T* const orders = task.values<const T>(SSParamStreamQuantileOrders);
  T* results = task.values<T>(SSParamStreamQuantiles);
  for (std::int64_t variable = 0; variable < state.variables; ++variable) {
    Ranked *all = one.data(), *spare = other.data(), *end = all;
    // addTo() swaps the two arrays as it merges, so `all` is wherever the last merge went. Both
    // have room for the entries of all segments, the most that a merge can write.
    for (int k = 0; k < state.segments; ++k) end = state.segment[k].addTo(variable, all, end, spare);
    for (std::int64_t r = 0; r < count; ++r) {
      const T target = static_cast<T>(length) * orders[r];
      // More than any distance, as ranks and targets lie between 0 and `length`: the first entry
      // is always taken.
      std::int64_t closest = 2 * length;
      for (const Ranked* entry = all; entry < end; ++entry) {
        const T rank = T(0.5) * static_cast<T>(entry->low + entry->high);
        // Distances are cut to whole numbers, and of equal ones the first wins. Of five values
        // with exact ranks and order 0.5, the target is 2.5; rank 2 is 0.5 away, which counts as
        // 0, so the second value is the result.
        const std::int64_t distance = static_cast<std::int64_t>(std::fabs(rank - target));
        if (distance >= closest) continue;
        closest = distance;
        *results = static_cast<T>(entry->value);
      }
      // Results stand variable by variable, `count` for each participant.
      ++results;
    }
  }
  return SSStatusOk;
}

template <class T>
std::int32_t streamQuantiles(SSTask* task, std::uint64_t methods, const zyn_threading* services) {
  if (const std::int32_t status = check<T>(task, methods)) return status;
  if (const std::int32_t status = prepare(*task)) return status;
  StreamQuantiles& state = *task->streamQuantileState;
  if (state.variables == 0) return SSStatusOk;
  const std::int32_t status = absorb<T>(*task, state, services);
  // With SSMethodStreamAbsorb alone the observations are only taken in, and the merging of all
  // segments is saved.
  return status || !(methods & SSMethodStreamQuantiles) ? status : read<T>(*task, state);
}

}  // namespace

}  // namespace stats

using namespace stats;

std::int32_t _ebodSSStreamQuantiles(SSTask* task, std::uint64_t, std::uint64_t methods,
                                    const zyn_threading* services) {
  return streamQuantiles<double>(task, methods, services);
}
std::int32_t _ebosSSStreamQuantiles(SSTask* task, std::uint64_t, std::uint64_t methods,
                                    const zyn_threading* services) {
  return streamQuantiles<float>(task, methods, services);
}

// The state was built by placement new in foreign memory, hence the destructor call before the
// release. The null pointer makes a second call harmless and lets the next stream begin afresh.
void __eboSQuantilesFreeBuffers(SSTask* task) {
  if (!task || !task->streamQuantileState) return;
  task->streamQuantileState->~StreamQuantiles();
  core::zyn_serv_deallocate(task->streamQuantileState);
  task->streamQuantileState = nullptr;
}
