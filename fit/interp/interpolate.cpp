// The interpolation entries. Sites are worked in blocks: find their cells, locate their pieces, evaluate one
// function after the other. Where the caller has functions of its own, a block is first sorted into the sites
// left of the partition, inside and right of it. Large requests go to the caller's threads.
#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"  // g++ 16 finds it for blocks without sites
#include <limits>

#include "fit/common/shares.hpp"
#include "fit/interp/groups.hpp"
#include "fit/interp/single.hpp"

namespace fit {
namespace {

// Tasks for the threads are whole numbers of blocks, so that no block is split between two
// threads. The last run alone may end in a shorter block.
constexpr std::int64_t taskLength = 5 * blockLength;
constexpr std::int64_t longestSerial = 8 * blockLength;
// The limit itself is excluded: 31 sites are small, 32 are not.
constexpr std::int64_t smallRequest = 32;
// Cells run from 0 to nx, and nx stands for a site right of the partition. So nx itself must fit
// into a narrow integer, not only nx - 1.
constexpr std::int64_t mostNarrowCells = std::numeric_limits<std::int32_t>::max();

// Whether the hint names a layout.
bool layOut(std::int64_t hint, std::int64_t functions, std::int64_t sites, std::int64_t outputs,
            Strides& strides) {
  // Strides are in the order function, site, output. With 2 functions, 3 sites and 2 outputs,
  // output 0 of function 1 at site 1 lands at 6 + 2 = 8 per function, at 6 + 1 = 7 by output, at 2
  // + 4 = 6 by site and at 1 + 4 = 5 by site and output.
  switch (hint) {
    case DFStorageNoHint:
    case DFStoragePerFunction:
    case DFResultsByFunction:
      strides = {sites * outputs, outputs, 1};
      return true;
    case DFResultsByOutput:
      strides = {sites * outputs, 1, sites};
      return true;
    case DFResultsBySite:
      strides = {outputs, functions * outputs, 1};
      return true;
    case DFResultsBySiteOutput:
      strides = {1, functions * outputs, functions};
      return true;
  }
  // Strides are left as they were; interpolate() turns this into DFStatusBadResultHint.
  return false;
}

// One request from setup to results. It keeps a reference to the request, which must therefore
// outlive it; run() is const, so that several threads can work on the same object, each with its
// own range of sites and its own room.
template <class T>
class Interpolation {
 public:
  Interpolation(const Request<T>& request, Kind kind, Method method, const Orders& orders, Strides strides)
      : request_(request),
        strides_(strides),
        functions_(functionCount(request.task)),
        outputs_(orders.outputs()),
        grouped_(request.left.function || request.inside.function || request.right.function),
        small_(request.count < smallRequest && request.task.nx < mostNarrowCells && !request.wideIntegers() &&
               !request.returnsCells() && !request.givesCells()),
        inPlace_(!(request.resultHint & (DFResultsByOutput | DFResultsBySite | DFResultsBySiteOutput))),
        spline_(request.task, kind, orders, grouped_, small_),
        sites_(request.sites, request.count, request.search.siteHint & DFSitesUniform),
        search_(planSearch(request.task, request.search, method)) {
    // The reciprocal must be in place before counts() is asked below, since it gets this
    // parameter.
    if (search_.uniform()) search_.parameter = 1 / spline_.partition().step;
    // Small requests of doubles never put a site that is no number behind the last cell.
    if (search_.method == Method::peak && small_ && sizeof(T) == sizeof(double))
      search_.parameter = std::min(search_.parameter, static_cast<T>(request.task.nx - 1));
    search_.useOrder(sites_.ascending());
    // Counting goes from sites to pieces without a list of cells, so it is ruled out when the
    // caller wants the cells back. It needs both spline_ and search_, hence the assignment here
    // and not in the list above.
    counted_ =
        search_.method == Method::uniform && !request.returnsCells() && spline_.counts(search_.parameter);
  }

  // Without callbacks a small request needs neither room nor threads, and runBlocks never touches
  // the null pointer.
  std::int32_t run() const {
    return small_ && !grouped_ ? runBlocks(0, request_.count, nullptr) : runWithRoom();
  }

 private:
  // (Inlined, the room would slow down small requests.)
  [[gnu::noinline]] std::int32_t runWithRoom() const {
    const std::int64_t n = request_.count, tasks = n / taskLength;
    const std::int64_t threads = small_ ? 1 : threadCount(request_.services);
    // Beyond eight blocks there is at least one task of five, so the minimum of threads and tasks
    // below is never 0 when work is shared.
    const bool alone = threads < 2 || n <= longestSerial;
    // For each thread: the results of a block with callbacks.
    const std::int64_t each = grouped_ ? functions_ * std::min(n, blockLength) * outputs_ : 0;
    // Each thread has its own stretch, found by its number times `each`. Two functions with 3
    // outputs at 10 sites need 60 values per thread.
    const Room<T> room(alone ? each : each * std::min(threads, tasks));
    if (!room) return DFStatusNoMemory;
    const auto run = [&](std::int64_t begin, std::int64_t end, std::int64_t thread) {
      return runBlocks(begin, end, room.data() + thread * each);
    };
    if (alone) return run(0, n, 0);

    // Three steps: tasks of five blocks, then single blocks, then what is left on this thread. Of
    // 23 blocks and a few sites, 4 tasks cover 20 blocks, 3 go out singly, and the few sites come
    // last.
    Shares shares{request_.services};
    shares.hand(tasks, taskLength, threads, run);
    // The number of threads is again limited by `tasks`, although there may be more blocks than
    // that, because the room was sized for no more. Exactly one remaining block is not worth
    // handing out and falls to the run below.
    if (shares.failure == DFStatusOk && n - shares.done > blockLength)
      shares.hand((n - shares.done) / blockLength, blockLength, std::min(tasks, threads), run);
    // When nothing is left the range is empty and runBlocks returns DFStatusOk.
    return shares.failure < 0 ? shares.failure : run(shares.done, n, 0);
  }

  // The sites begin .. end - 1 as one run of the search; `own` is room for callbacks.
  std::int32_t runBlocks(std::int64_t begin, std::int64_t end, T* own) const {
    // It lives as long as the run: findCells gets back for each block what it left after the one
    // before. Every range handed to a thread begins again at 0, so ranges do not depend on each
    // other.
    std::int64_t bound = 0;
    // The caller's search hears of a small request even when it is empty.
    if (small_ && !grouped_ && end == 0) return plainBlock(0, 0, bound);
    std::int32_t status = DFStatusOk;
    // A negative status ends the run at once, while a positive one lets it go on and is replaced
    // by that of the next block.
    for (; begin < end && status >= 0; begin += blockLength) {
      const std::int64_t n = std::min(end - begin, blockLength);
      status = grouped_ ? groupedBlock(begin, n, bound, own) : plainBlock(begin, n, bound);
    }
    return status;
  }

  // A block without callbacks: find the cells, locate the pieces, evaluate. When counting is
  // possible the first two are one step.
  std::int32_t plainBlock(std::int64_t begin, std::int64_t n, std::int64_t& bound) const {
    T room[blockLength];
    const T* const t = sites_.at(begin, n, room);
    if (counted_) {
      Located<T> at;
      spline_.locateByCount(t, n, search_.parameter, at);
      evaluate(begin, at, n);
      return DFStatusOk;
    }
    std::int64_t cells[blockLength];
    std::int32_t status = findBlock(t, n, bound, cells, [&](std::int64_t i) { return begin + i; });
    if (status < 0) return status;
    // Cells are handed back before anything is located, so the caller has them even if the block
    // fails afterwards.
    if (request_.returnsCells())
      for (std::int64_t i = 0; i < n; ++i) request_.returnCell(begin + i, cells[i]);

    Located<T> at;
    status = spline_.locate(cells, t, n, at);
    if (status == DFStatusOk) status = spline_.checkOrders();
    if (status < 0) {
      if (inPlace_) std::fill_n(request_.results + begin * outputs_, n * outputs_, T(0));
      return status;
    }
    evaluate(begin, at, n);
    return DFStatusOk;
  }

  // The pieces are located once and serve all functions. Only the start of the results moves, by
  // function and by the first site of the block.
  void evaluate(std::int64_t begin, const Located<T>& at, std::int64_t n) const {
    for (std::int64_t j = 0; j < functions_; ++j)
      spline_.evaluate(j, at, n, request_.results + j * strides_.function + begin * strides_.site, strides_);
  }

  // The results of a block stay apart until all of it has succeeded, unless their place is that of the
  // callbacks' own results: then each group's appear at once, and zeros for what a failure leaves out.
  std::int32_t groupedBlock(std::int64_t begin, std::int64_t n, std::int64_t& bound, T* own) const {
    T siteRoom[blockLength];
    const T* const t = sites_.at(begin, n, siteRoom);
    if (inPlace_)
      for (std::int64_t j = 0; j < functions_; ++j)
        std::fill_n(request_.results + j * strides_.function + begin * outputs_, n * outputs_, T(0));

    // Only the sorted method lets the grouping rely on ascending sites; otherwise each site is
    // compared with both ends.
    Groups<T> groups(t, n, spline_.partition(), search_.method == Method::sorted);
    // The room is cut into three by the sizes of the groups, which add up to n. With 2 functions,
    // 1 output and groups of 3, 5 and 2 sites they begin at 0, 6 and 16 and end at 20.
    T* const ofLeft = own;
    T* const ofInside = ofLeft + functions_ * groups.left.count * outputs_;
    T* const ofRight = ofInside + functions_ * groups.inside.count * outputs_;

    // The left group needs no search, its cells being 0 already. It is answered first, so a
    // failure here ends the block before any search.
    std::int32_t status = answer(begin, groups.left, request_.left, ofLeft, DFStatusOk);
    if (status < 0) return status;
    // Only inner sites are searched. Their numbers within the group are not those of the request,
    // so cells given by the caller are looked up through `slot`.
    if (Group<T>& inside = groups.inside; inside.count > 0) {
      const std::int32_t found = findBlock(inside.t, inside.count, bound, inside.cell,
                                           [&](std::int64_t i) { return begin + inside.slot[i]; });
      if (found < 0) return found;
    }
    // This has to stay ahead of the clamping below: the caller gets the cell as it was found,
    // perhaps nx, while the evaluation works with nx - 1 at most.
    if (request_.returnsCells())
      for (const Group<T>* group : {&groups.left, &groups.inside, &groups.right})
        for (std::int64_t i = 0; i < group->count; ++i)
          request_.returnCell(begin + group->slot[i], group->cell[i]);
    // Rounding may have put a site just below the right end outside.
    for (std::int64_t i = 0; i < groups.inside.count; ++i)
      groups.inside.cell[i] = std::clamp<std::int64_t>(groups.inside.cell[i], 1, request_.task.nx - 1);
    // The status is passed along so that an empty group does not wipe out that of the group before
    // it.
    status = answer(begin, groups.inside, request_.inside, ofInside, status);
    if (status >= 0) status = answer(begin, groups.right, request_.right, ofRight, status);
    // In place, answer() has already copied each group. Otherwise a failure returns here with none
    // of the block's results written.
    if (status < 0 || inPlace_) return status;

    place(begin, groups.left, ofLeft);
    place(begin, groups.inside, ofInside);
    place(begin, groups.right, ofRight);
    return status;
  }

  // index(i) tells where the cell of site i stands in the caller's array.
  std::int32_t findBlock(const T* t, std::int64_t n, std::int64_t& bound, std::int64_t* cells,
                         auto index) const {
    // Given cells are taken as they are, without a search.
    if (request_.givesCells()) {
      for (std::int64_t i = 0; i < n; ++i) cells[i] = request_.givenCell(index(i));
      return DFStatusOk;
    }
    std::int32_t final[blockLength];
    if (search_.callback) std::fill_n(cells, n, 0);
    return findCells(search_, t, n, bound, cells, final);
  }

  // The results of a group, by the caller's function if there is one. Returns its status; that of the group
  // before when this one is empty.
  std::int32_t answer(std::int64_t begin, const Group<T>& group, const Own<InterpCallback<T>>& own,
                      T* results, std::int32_t before) const {
    // Must come before the look at cell[0] below, which an empty group never sets.
    const std::int64_t n = group.count;
    if (n == 0) return before;
    Located<T> at;
    std::int32_t status = DFStatusOk;
    // One cell tells the whole group: inner cells were clamped to at most nx - 1, so nx means the
    // right group.
    if (group.cell[0] == request_.task.nx && !readsValues(spline_.kind()))
      spline_.locateRight(group.t, n, at);
    else
      status = spline_.locate(group.cell, group.t, n, at);
    if (status < 0) return status;
    // The caller's function gets pieces rather than cells, and the address of a copy of the count.
    // Orders are checked only on the other branch, where the spline itself evaluates.
    if (own.function) {
      const std::int64_t count = n;
      status = own.function(&count, at.piece, group.t, results, own.parameters, nullptr);
    } else {
      status = spline_.checkOrders();
      if (status < 0) return status;
      // Function after function without gaps, the order in which place() reads. With 3 sites and 2
      // outputs, function 1 begins at 6.
      for (std::int64_t j = 0; j < functions_; ++j)
        spline_.evaluate(j, at, n, results + j * n * outputs_, {0, outputs_, 1});
    }
    if (inPlace_) place(begin, group, results);
    return status;
  }

  // Puts the closely packed results of a group where the layout wants them. The nesting of the
  // loops is the order of the source, function, site, output, and must match what answer() and the
  // callbacks write.
  void place(std::int64_t begin, const Group<T>& group, const T* results) const {
    for (std::int64_t j = 0; j < functions_; ++j)
      for (std::int64_t i = 0; i < group.count; ++i)
        for (std::int64_t k = 0; k < outputs_; ++k)
          request_.results[j * strides_.function + (begin + group.slot[i]) * strides_.site +
                           k * strides_.output] = *results++;
  }

  const Request<T>& request_;
  Strides strides_;
  std::int64_t functions_, outputs_;
  // These are declared ahead of spline_ because members are initialised in this order and the
  // spline's constructor takes grouped_ and small_.
  bool grouped_, small_, inPlace_, counted_;
  Spline<T> spline_;
  Sites<T> sites_;
  Search<T> search_;
};

// Checks the request, then picks the shortest way that can serve it: a single site, a few sites,
// or blocks. The order of the checks decides which status a request with several errors gets.
template <class T>
std::int32_t interpolate(Request<T>&& request) {
  const DFTask& task = request.task;
  // With a function for each region the spline never evaluates anything, so the stored
  // coefficients need no check.
  const bool callersAlone = request.left.function && request.right.function && request.inside.function;
  Kind kind;
  Method method = Method::given;
  if (std::int32_t status = kindOf(task, callersAlone, kind); status < 0) return status;
  if (!request.givesCells())
    if (std::int32_t status = chooseMethod(task, request.search, method); status < 0) return status;
  // A negative count becomes an empty request before it reaches any size or loop.
  request.count = std::max<std::int64_t>(request.count, 0);

  // Found here but reported late: on the general path a bad result hint takes precedence over it,
  // while the path for single sites returns it directly.
  const std::int32_t storage = callersAlone ? DFStatusOk : checkStorage(task, kind);
  if (isSingle(request, kind)) return storage < 0 ? storage : interpolateSingle(request, kind, method);

  const Orders orders(task, request.orderCount, request.orders);
  Strides strides{};
  if (!layOut(request.resultHint, functionCount(task), request.count, orders.outputs(), strides))
    return DFStatusBadResultHint;
  if (storage < 0) return storage;
  // Few evenly spaced sites take less time when they are listed first.
  constexpr std::int64_t mostListed = 16;
  // Declared outside the branch because request.sites may point into it until the function
  // returns.
  T room[mostListed];
  if (request.search.siteHint & DFSitesUniform && request.count <= mostListed) [[unlikely]] {
    const Sites<T> sites(request.sites, request.count, true);
    // The hint is cleared together with the change of the sites: from here on they are an explicit
    // list, and reading them as evenly spaced would be wrong.
    request.sites = sites.at(0, request.count, room), request.search.siteHint = 0;
    if (sites.ascending() && method == Method::hybrid) method = Method::sorted;
  }
  if (isFew(request, kind, method, orders)) {
    // Generic so that one function arrives as a compile-time constant and any other number as a
    // plain integer.
    const auto serve = [&](auto functions) {
      return orders.end() == 1 ? valuesAtFew(request, kind, method, strides, functions)
                               : derivativesAtFew(request, kind, method, orders, strides, functions);
    };
    const std::int64_t functions = functionCount(task);
    return functions == 1 ? serve(std::integral_constant<int, 1>{}) : serve(functions);
  }
  // Only cells that cross the interface are limited by the caller's integers; inside, they have 64
  // bits.
  const bool exchangesCells = request.returnsCells() || request.givesCells();
  if (exchangesCells && !request.wideIntegers() && task.nx > mostNarrowCells) return DFStatusBadNx;
  return Interpolation<T>(request, kind, method, orders, strides).run();
}

}  // namespace
}  // namespace fit

using namespace fit;

std::int32_t zyn_df_kernel_dDFInterpolate1D(
    const DFTask* task, std::int64_t type, std::int64_t, std::int64_t n, const double* sites,
    std::int64_t site_hint, std::int64_t order_count, const void* orders, const double* data_hint,
    double* results, std::int64_t result_hint, void* cells, dDFInterpCallback* left, void* left_params,
    dDFInterpCallback* right, void* right_params, dDFInterpCallback* inside, void* inside_params,
    dDFSearchCallback* search, void* search_params, const zyn_threading* threading) {
  // Before the dereference below, so a null task ends in a status.
  if (!task) return DFStatusNoTask;
  // The callbacks change places here: the entry lists left, right, inside, but Request takes left,
  // inside, right. All three have the same type, so the compiler would not notice a mix-up.
  return interpolate(Request<double>(*task, type, n, sites, {site_hint, data_hint, search, search_params},
                                     order_count, orders, results, result_hint, cells, {left, left_params},
                                     {inside, inside_params}, {right, right_params}, threading));
}

// The same as the entry for doubles in everything but the type, including the order of the
// callbacks; a change to one belongs in both.
std::int32_t zyn_df_kernel_sDFInterpolate1D(
    const DFTask* task, std::int64_t type, std::int64_t, std::int64_t n, const float* sites,
    std::int64_t site_hint, std::int64_t order_count, const void* orders, const float* data_hint,
    float* results, std::int64_t result_hint, void* cells, sDFInterpCallback* left, void* left_params,
    sDFInterpCallback* right, void* right_params, sDFInterpCallback* inside, void* inside_params,
    sDFSearchCallback* search, void* search_params, const zyn_threading* threading) {
  if (!task) return DFStatusNoTask;
  return interpolate(Request<float>(*task, type, n, sites, {site_hint, data_hint, search, search_params},
                                    order_count, orders, results, result_hint, cells, {left, left_params},
                                    {inside, inside_params}, {right, right_params}, threading));
}
