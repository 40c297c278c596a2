// Quantiles and order statistics, a variable a task. Without order statistics nothing is sorted: the values
// next to each quantile are selected from a copy.
#include "common/room.hpp"
#include "common/threading.hpp"
#include "stats/order/select.hpp"
#include "stats/order/sorted.hpp"

namespace stats {
namespace {

// The constructor only picks up pointers and the two wishes; check has to succeed before run,
// since it validates the pointers and sets orderCount_. Results are packed by place among the
// selected variables, not by variable number: with 4 orders, the third selected variable starts at
// results_[8].
template <class T>
class Quantiles {
 public:
  Quantiles(const SSTask& task, std::uint64_t estimates)
      : task_(task),
        quantiles_(estimates & SSEstimateQuantiles),
        sorted_(estimates & SSEstimateOrderStatistics),
        orders_(task.values<const T>(SSParamQuantileOrders)),
        results_(task.values<T>(SSParamQuantiles)) {}

  std::int32_t check(std::uint64_t methods) {
    if (const std::int32_t status = checkStorage(task_, SSParamObservationStorage)) return status;
    if (quantiles_) {
      for (const int id : {SSParamQuantiles, SSParamQuantileOrders, SSParamQuantileOrderCount})
        if (!task_.has(id)) return missingStatus(id);
      orderCount_ = *task_.integers(SSParamQuantileOrderCount);
      // Written so that a NaN order fails as well, since both comparisons with it are false.
      // Position therefore gets only orders from 0 to 1.
      const auto valid = [](T order) { return order >= 0 && order <= 1; };
      if (orderCount_ < 0 || !std::all_of(orders_, orders_ + orderCount_, valid))
        return missingStatus(SSParamQuantileOrderCount);
    }
    if (sorted_) {
      if (!task_.has(SSParamOrderStatistics)) return missingStatus(SSParamOrderStatistics);
      if (const std::int32_t status = checkStorage(task_, SSParamOrderStatisticsStorage)) return status;
    }
    if (!(methods & SSMethodRawMoments)) return SSStatusBadMethod;
    return checkObservations(task_);
  }

  std::int32_t run(const zyn_threading* services) const {
    // orderCount_ stays 0 when no quantiles are wanted, so this covers both a call without any
    // wish and one with an empty list of orders.
    if (!sorted_ && orderCount_ == 0) return SSStatusOk;
    const Observations<const T> x = observationsOf<T>(task_);
    const Room<std::int64_t> variables(x.p);
    if (!variables) return SSStatusNoMemory;
    const std::int64_t count = Selection(task_).list(x.p, variables.data());
    // Sorted values already hold every rank, so quantiles wanted along with order statistics are
    // read from them and need no selection.
    return sorted_ ? fromSorted(x, variables.data(), count, services)
                   : bySelection(x, variables.data(), count, services);
  }

 private:
  const SSTask& task_;
  const bool quantiles_, sorted_;
  const T* const orders_;
  T* const results_;
  std::int64_t orderCount_ = 0;

  std::int64_t threads(const zyn_threading* services, std::int64_t p, std::int64_t room) const {
    return sortingThreads<T>(threadCount(services), p, room, std::int64_t{1} << 30);
  }

  std::int32_t fromSorted(const Observations<const T>& x, const std::int64_t* variables, std::int64_t count,
                          const zyn_threading* services) const {
    const Observations<T> sorted = matrixOf<T>(task_, SSParamOrderStatistics, SSParamOrderStatisticsStorage);
    const std::int64_t room = sortingScratch(sorted, x.n), threads = this->threads(services, x.p, room);
    const Room<T> scratch(threads * room);
    if (!scratch) return SSStatusNoMemory;
    runTasks(services, count, threads, [&](std::int64_t place, std::int64_t thread) {
      // The source is indexed by variable and the target by place, so the sorted values are packed
      // like the quantiles. Each thread sorts in its own stretch of the scratch.
      sortVariable(x, variables[place], sorted, place, x.n, scratch.data() + thread * room);
      // Must follow the sort of this variable, whose sorted values it reads back. It does nothing
      // when only order statistics are wanted.
      for (std::int64_t r = 0; r < orderCount_; ++r) {
        const Position<T> at(orders_[r], x.n);
        results_[place * orderCount_ + r] = at(sorted(place, at.below), sorted(place, at.above));
      }
    });
    return SSStatusOk;
  }

  std::int32_t bySelection(const Observations<const T>& x, const std::int64_t* variables, std::int64_t count,
                           const zyn_threading* services) const {
    const std::int64_t threads = this->threads(services, x.p, x.n);
    const Room<Key<T>> scratch(threads * x.n);
    // Two ranks for each order, for the values on either side of the quantile. orderCount_ is
    // above 0 here, as run returns early otherwise.
    const Room<std::int64_t> ranks(2 * orderCount_);
    if (!scratch || !ranks) return SSStatusNoMemory;
    std::int64_t* end = ranks.data();
    for (std::int64_t r = 0; r < orderCount_; ++r) {
      const Position<T> at(orders_[r], x.n);
      *end++ = at.below;
      *end++ = at.above;
    }
    // The ranks depend only on the orders and n, so one list serves all variables and the threads
    // just read it. Sorting brings equal ranks together for unique to remove: orders 0.75, 0.25,
    // 0.75 give six ranks, of which at most four differ.
    std::sort(ranks.data(), end);
    end = std::unique(ranks.data(), end);
    runTasks(services, count, threads, [&](std::int64_t place, std::int64_t thread) {
      Key<T>* const keys = scratch.data() + thread * x.n;
      const auto value = x.variable(variables[place]);
      // Selection moves its elements about, so it works on keys in the thread's own scratch and
      // leaves the observations as they are.
      for (std::int64_t i = 0, n = x.n; i < n; ++i) keys[i] = keyOf(value(i));
      select(keys, 0, x.n, ranks.data(), end - ranks.data());
      for (std::int64_t r = 0; r < orderCount_; ++r) {
        // Only places in the list of ranks can be relied on to hold their sorted value after
        // select. The same order and n give the same Position as above, so both places read here
        // were in that list.
        const Position<T> at(orders_[r], x.n);
        results_[place * orderCount_ + r] = at(valueOf<T>(keys[at.below]), valueOf<T>(keys[at.above]));
      }
    });
    return SSStatusOk;
  }
};

template <class T>
std::int32_t quantiles(const SSTask* task, std::uint64_t estimates, std::uint64_t methods,
                       const zyn_threading* services) {
  if (!task) return SSStatusNoTask;
  Quantiles<T> quantiles(*task, estimates);
  const std::int32_t status = quantiles.check(methods);
  // run is reached only after a successful check, so a rejected call writes no results.
  return status ? status : quantiles.run(services);
}

}  // namespace
}  // namespace stats

using namespace stats;

std::int32_t _ebodSSQuantiles(SSTask* task, std::uint64_t estimates, std::uint64_t methods,
                              const zyn_threading* services) {
  return quantiles<double>(task, estimates, methods, services);
}
std::int32_t _ebosSSQuantiles(SSTask* task, std::uint64_t estimates, std::uint64_t methods,
                              const zyn_threading* services) {
  return quantiles<float>(task, estimates, methods, services);
}
