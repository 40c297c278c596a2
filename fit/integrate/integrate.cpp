// The integration entries. Pairs of limits are worked in blocks: find the cells of the left limits and of the
// right ones, then integrate one function after the other. The caller's own functions take their parts of an
// integral pair by pair. Large requests go to the caller's threads.
#include <atomic>
#include <mutex>

#include "common/room.hpp"
#include "fit/common/kind.hpp"
#include "fit/common/shares.hpp"
#include "fit/integrate/pieces.hpp"
#include "fit/search/plan.hpp"

namespace fit {
namespace {

// Integrates splines, step functions and a caller's own functions between pairs of limits, through
// one template for both float types. A request is checked first, then a few plain pairs are
// integrated directly, while all others go through Integration. That class turns each block of
// limits into cells and pieces before it writes a result of the block, and keeps sums of whole
// pieces that its threads share once complete. Cells found for the short way are handed on when
// that way declines, so they are not searched twice.
constexpr std::int64_t blockLength = 128;
// Threads first take runs of 1024 pairs, then single blocks of 128 for what is left.
constexpr std::int64_t taskLength = 8 * blockLength;
// The short way takes fewer than 16 pairs, so the arrays of FewCells have room for them, and as
// `few` is below blockLength such a request is a single block.
constexpr std::int64_t few = 16, mostListed = 8;

template <class T>
using IntegrCallback = std::conditional_t<std::is_same_v<T, double>, dDFIntegrCallback, sDFIntegrCallback>;

template <class T>
struct Request {
  // Held by reference, like the limits and results behind the pointers. All of them must outlive
  // the call that works on the request.
  const DFTask& task;
  std::int64_t count;
  const T *leftLimits, *rightLimits;
  SearchRequest<T> leftSearch, rightSearch;
  T* results;
  std::int64_t resultHint;
  Own<IntegrCallback<T>> left, right, inside;  // for one part of an integral each
  const zyn_threading* services;

  // A single callback is enough to send the whole request through integrateByParts, where the
  // parts without one are still integrated from the pieces.
  bool hasCallbacks() const { return left.function || right.function || inside.function; }
  // Decides the layout of the results. With 10 pairs and 3 functions, pair 2 of function 1 is at 1
  // * 10 + 2 = 12 by function and at 2 * 3 + 1 = 7 otherwise.
  bool isByFunction() const {
    return resultHint == DFResultsByFunction || resultHint == DFStoragePerFunction;
  }
  // When this holds no part is integrated from coefficients, so the check of their storage is left
  // out.
  bool callersAlone() const { return left.function && right.function && inside.function; }
};

// From the left limit to the right one, whichever is lower.
template <class Pieces, class T>
T between(const Pieces& f, const double* stored, const Limit<T>& left, const Limit<T>& right) {
  // The pieces are integrated with the lower limit first, so a descending pair is swapped and its
  // sign turned. Equal limits keep their order.
  return right.t >= left.t ? integral(f, stored, left, right) : -integral(f, stored, right, left);
}

struct FewCells {  // of the limits of a few pairs
  std::int64_t left[few], right[few];
};

template <class T, class Pieces>
class Integration {
 public:
  Integration(const Request<T>& request, Method leftMethod, Method rightMethod, const FewCells* known)
      : request_(request),
        task_(request.task),
        functions_(functionCount(task_)),
        byFunction_(request.isByFunction()),
        fewestForThreads_(std::max(fewestForThreads(leftMethod), fewestForThreads(rightMethod))),
        pieces_(task_, request.hasCallbacks()),
        left_(request.leftLimits, request.leftSearch, leftMethod, *this, &leftMark_),
        right_(request.rightLimits, request.rightSearch, rightMethod, *this, &rightMark_),
        known_(known) {}

  // Threads get whole blocks only. The calling thread does the rest once they are done, or
  // everything when the request is too small to share.
  std::int32_t run() {
    const std::int64_t n = request_.count, threads = threadCount(request_.services);
    const bool alone = threads < 2 || n < fewestForThreads_;
    // For each thread: what a callback writes, and the sums of a block.
    const std::int64_t each = request_.hasCallbacks() ? (std::min(n, blockLength) + 1) * functions_ : 0;
    // The first row takes what a callback writes, the others one sum for each pair and function.
    // For 300 pairs of 3 functions that is (128 + 1) * 3 = 387 numbers for each thread. Without
    // callbacks nothing is needed.
    const Room<T> room(alone ? each : each * std::min(threads, n / blockLength));
    if (!room) return DFStatusNoMemory;
    // The thread's number selects its part of the room, so callbacks that run at the same time
    // write to different rows.
    const auto run = [&](std::int64_t begin, std::int64_t end, std::int64_t thread) {
      return runBlocks(begin, end, room.data() + thread * each);
    };
    if (alone) return run(0, n, 0);

    Shares shares{request_.services};
    // Long runs are handed out only if there is at least one for each thread. With 10000 pairs and
    // 4 threads there are 9 of them, 9216 pairs. The remaining 784 give 6 blocks, and the last 16
    // pairs stay with the caller.
    if (n / taskLength >= threads) shares.hand(n / taskLength, taskLength, threads, run);
    if (shares.failure == DFStatusOk && shares.done < n)
      shares.hand((n - shares.done) / blockLength, blockLength, threads, run);
    // A negative status from a thread ends the request before the rest is tried. The rest may use
    // the room of thread 0, since no other work is under way.
    return shares.failure < 0 ? shares.failure : run(shares.done, n, 0);
  }

 private:
  struct Side {
    Side(const T* limits, const SearchRequest<T>& request, Method method, const Integration& integration,
         std::int32_t* mark)
        : limits(limits, integration.request_.count, request.siteHint & DFSitesUniform),
          search(planSearch(integration.task_, request, method)) {
      // The step comes from pieces_, which therefore has to be constructed before the sides.
      if (search.uniform()) search.parameter = 1 / integration.pieces_.partition().step;
      // The parameter of the same name hides the member, hence `this`.
      search.useOrder(this->limits.ascending());
      // Points into the Integration itself, and lets a caller's search tell left limits from right
      // ones though both sides share one callback.
      search.libraryParameters = mark;
    }
    Sites<T> limits;
    Search<T> search;
  };

  static std::int64_t fewestForThreads(Method method) {
    // Indexed by the value of Method, so the entries must follow the order of its enumerators and
    // a new method needs one here. The larger number of the two sides counts.
    constexpr std::int64_t fewest[] = {256, 384, 640, 512, 256, 640, 640};
    return fewest[static_cast<int>(method)];
  }

  // Without memory for the sums the results take longer.
  void storeSums() {
    // Several threads may find at once that sums would pay. The first one computes them, and the
    // others wait here and then leave at the next line.
    const std::lock_guard lock(storing_);
    if (stored_) return;
    const std::int64_t each = storedGroups(task_.nx);
    sums_ = Buffer<double>(functions_ * each);
    // A copy, because take() turns it to another function while other threads read pieces_.
    Pieces f = pieces_;
    for (std::int64_t j = 0; sums_ && j < functions_; ++j)
      f.take(task_, j), storeGroups<T>(f, sums_.data() + j * each);
    // Set last. Threads read this pointer without the lock, so it must not be seen before every
    // function's sums are complete.
    stored_ = sums_.data();
  }
  // The pointer is read once, so the test and the use agree even if another thread sets it in
  // between. Null makes the integral do without stored sums.
  const double* storedOf(std::int64_t j) const {
    const double* const stored = stored_;
    return stored ? stored + j * storedGroups(task_.nx) : nullptr;
  }

  // The pairs begin .. end - 1 as one run of the searches; `own` is room for callbacks.
  std::int32_t runBlocks(std::int64_t begin, std::int64_t end, T* own) {
    // A callback for the inside replaces the pieces there, so sums over them would hardly be used.
    const bool mayStore = !request_.inside.function && task_.nx > 2 * groupPieces;
    // These carry what one block's search learned to the next. Each call has its own, so threads
    // do not disturb each other.
    std::int64_t leftBound = 0, rightBound = 0;
    std::int32_t status = DFStatusOk;
    for (std::int64_t pair = begin; pair < end && status >= 0; pair += blockLength) {
      const std::int64_t n = std::min(end - pair, blockLength);
      Limit<T> left[blockLength], right[blockLength];
      // Both sides are found before anything is integrated, and a negative status from either
      // leaves the block's results untouched.
      status = find(left_, pair, n, leftBound, left);
      if (status >= 0) status = find(right_, pair, n, rightBound, right);
      if (status < 0) break;
      if (mayStore && !stored_) {
        std::int64_t groups = 0;  // that these pairs would have to sum
        // Compares the mean number of groups per pair, times all pairs from here to the end of the
        // request, with the number of groups in the partition. For 128 pairs with 1280 groups,
        // 1000 pairs left and 100 groups in all, 1280 * 1000 exceeds 128 * 100 and the sums are
        // stored. The factors 1.0 make the products floating-point, so they cannot overflow an
        // integer.
        for (std::int64_t i = 0; i < n; ++i) groups += groupsBetween(left[i].piece, right[i].piece);
        // It pays where the pairs left, if they are like these, sum more groups than there are.
        if (1.0 * groups * (request_.count - pair) > 1.0 * n * (task_.nx / groupPieces)) storeSums();
      }
      status = request_.hasCallbacks() ? integrateByParts(pair, n, left, right, own)
                                       : integrate(pair, n, left, right);
    }
    return status;
  }

  // Fills one Limit for each pair with its value, cell and piece. The values are copied, so later
  // steps no longer need the caller's array.
  std::int32_t find(const Side& side, std::int64_t begin, std::int64_t n, std::int64_t& bound,
                    Limit<T>* limits) const {
    T room[blockLength];
    std::int64_t cells[blockLength];
    std::int32_t final[blockLength];
    const T* const t = side.limits.at(begin, n, room);
    const std::int32_t status = known_ ? DFStatusOk : findCells(side.search, t, n, bound, cells, final);
    // Known cells are counted from the first pair of the request. That fits because they exist
    // only for fewer than 16 pairs, where `begin` is 0.
    if (known_) std::copy_n(&side == &left_ ? known_->left : known_->right, n, cells);
    for (std::int64_t i = 0; status >= 0 && i < n; ++i)
      limits[i] = {t[i], cells[i], pieces_.piece(cells[i], t[i])};
    return status;
  }

  T& result(std::int64_t pair, std::int64_t j) const {
    return request_.results[byFunction_ ? j * request_.count + pair : pair * functions_ + j];
  }

  // Goes function by function, so take() is called once for each function and not for each pair.
  // Its copy of the pieces keeps threads from changing one another's function.
  std::int32_t integrate(std::int64_t begin, std::int64_t n, const Limit<T>* left,
                         const Limit<T>* right) const {
    Pieces f = pieces_;
    for (std::int64_t j = 0; j < functions_; ++j) {
      f.take(task_, j);
      const double* const stored = storedOf(j);
      T* results = &result(begin, j);
      // Distance between the results of neighbouring pairs: 1 by function, otherwise the number of
      // functions.
      const std::int64_t step = byFunction_ ? 1 : functions_;
      for (std::int64_t i = 0; i < n; ++i, results += step) *results = between(f, stored, left[i], right[i]);
    }
    return DFStatusOk;
  }

  // The results of a block appear when all of it has succeeded. Callbacks write to the first row of `own`.
  std::int32_t integrateByParts(std::int64_t begin, std::int64_t n, const Limit<T>* left,
                                const Limit<T>* right, T* own) const {
    // The sums must start at zero, as up to three parts are added to each.
    std::fill_n(own, (n + 1) * functions_, T(0));

    std::int32_t status = DFStatusOk;
    T* sums = own + functions_;
    for (std::int64_t i = 0; i < n; ++i, sums += functions_) {
      const bool upwards = right[i].t >= left[i].t;
      // The parts expect ascending limits, so a descending pair is swapped here and its sums
      // change sign below. The status is passed along, so one that is not negative lasts until
      // another callback replaces it.
      status = addParts(upwards ? left[i] : right[i], upwards ? right[i] : left[i], own, sums, status);
      if (status < 0) return status;
      for (std::int64_t j = 0; j < functions_ && !upwards; ++j) sums[j] = -sums[j];
    }
    for (std::int64_t i = 0; i < n; ++i)
      for (std::int64_t j = 0; j < functions_; ++j) result(begin + i, j) = own[(i + 1) * functions_ + j];
    return status;
  }

  // Splits an integral at the ends of the partition. Cell 0 or less lies before the first
  // breakpoint, nx or more behind the last. With breakpoints 0 to 4 and limits -1 and 6, the parts
  // are -1 to 0, 4 to 6 and 0 to 4, in this order. Limits on the same outer side give one part
  // only, since min and max then keep the nearer limit.
  std::int32_t addParts(const Limit<T>& lower, const Limit<T>& upper, T* own, T* sums,
                        std::int32_t status) const {
    const std::int64_t nx = task_.nx;
    const T first = pieces_.partition().first, last = pieces_.partition()[nx - 1];
    if (lower.cell <= 0)
      status = addPart(request_.left, lower, {std::min(upper.t, first), 0, lower.piece}, own, sums, status);
    if (status >= 0 && upper.cell >= nx)
      status = addPart(request_.right, {std::max(lower.t, last), nx, upper.piece}, upper, own, sums, status);
    if (status >= 0 && lower.cell < nx && upper.cell > 0) {
      const T end = std::min(upper.t, last);
      // A limit beyond the end has a piece that belongs outside, so the inside part takes the
      // piece of the last cell at the last breakpoint instead. The cell passed on is still that of
      // the original limit.
      const std::int64_t endPiece = upper.cell < nx ? upper.piece : pieces_.piece(nx - 1, end);
      status = addPart(request_.inside, {std::max(lower.t, first), lower.cell, lower.piece},
                       {end, upper.cell, endPiece}, own, sums, status);
    }
    return status;
  }

  // Returns the status of the callback, or the one before when there is none.
  std::int32_t addPart(const Own<IntegrCallback<T>>& integrator, const Limit<T>& lower, const Limit<T>& upper,
                       T* own, T* sums, std::int32_t status) const {
    // The callback is asked for a single pair and writes one number for each function to `own`.
    // They are added only if its status is not negative.
    if (integrator.function) {
      const std::int64_t one = 1;
      const T begin = std::min(lower.t, upper.t);  // a uniform partition's last breakpoint has a rounding
      status = integrator.function(&one, &lower.cell, &begin, &upper.cell, &upper.t, own,
                                   integrator.parameters, nullptr);
      for (std::int64_t j = 0; status >= 0 && j < functions_; ++j) sums[j] += own[j];
    } else {
      Pieces f = pieces_;
      // The running sum goes in as the starting value, so the integral continues it.
      for (std::int64_t j = 0; j < functions_; ++j)
        f.take(task_, j), sums[j] = integral(f, storedOf(j), lower, upper, sums[j]);
    }
    return status;
  }

  // The order of these members matters: the sides are constructed from the request, the task, the
  // pieces and the marks, which must all come before them.
  const Request<T>& request_;
  const DFTask& task_;
  std::int64_t functions_;
  bool byFunction_;
  std::int64_t fewestForThreads_;
  Pieces pieces_;
  std::int32_t leftMark_ = 0, rightMark_ = 1;  // which limits a caller's search is asked for
  Side left_, right_;
  const FewCells* known_;  // null unless they have been found before
  std::mutex storing_;
  Buffer<double> sums_;                          // of whole pieces, function after function
  std::atomic<const double*> stored_ = nullptr;  // they, once complete
};

// Not inlined, since few would wait for what it prepares.
template <class Pieces, class T>
[[gnu::noinline]] std::int32_t integrateMany(const Request<T>& request, Method left, Method right,
                                             const FewCells* known) {
  // The object lasts for this one expression, and the stored sums go with it.
  return Integration<T, Pieces>(request, left, right, known).run();
}

template <class T>
[[gnu::noinline]] void findLimits(const Request<T>& request, const SearchRequest<T>& side, Method method,
                                  const T* limits, std::int64_t* cells) {
  cells::findAlone(planSearch(request.task, side, method), limits, request.count, cells);
}

// Requires fewer than `few` pairs, as nothing here checks the size of `found`.
template <class T>
void findFew(const Request<T>& request, Method left, Method right, FewCells& found) {
  const T *const lefts = request.leftLimits, *const rights = request.rightLimits;
  const std::int64_t n = request.count;
  // One or two take least time in pairs.
  if (n <= 2 && cells::areRegular(lefts, n, left == Method::sorted) &&
      cells::areRegular(rights, n, right == Method::sorted)) {
    // One plan, made from the left side's request, serves both limits of a pair whatever methods
    // were chosen.
    const cells::Hybrid<T> hybrid(planSearch(request.task, request.leftSearch, Method::hybrid));
    for (std::int64_t i = 0; i < n; ++i) {
      const T limits[] = {lefts[i], rights[i]};
      std::int64_t cells[2];
      hybrid.template find<2>(limits, cells);
      found.left[i] = cells[0], found.right[i] = cells[1];
    }
  } else {
    findLimits(request, request.leftSearch, left, lefts, found.left);
    findLimits(request, request.rightSearch, right, rights, found.right);
  }
}

// Few integrals, without any preparation. False, and nothing done, where stored sums would pay.
template <class Pieces, class T>
bool integrateFew(const Request<T>& request, const FewCells& cells) {
  const DFTask& task = request.task;
  Pieces f(task, false);
  // Keeps a reference to `f`, whose piece() is asked again each time a limit is needed.
  const auto limit = [&f](T t, std::int64_t cell) -> Limit<T> { return {t, cell, f.piece(cell, t)}; };
  // These read the caller's arrays anew for every function. Results written for one function would
  // change the limits of the next if the arrays overlapped, so only requests whose arrays are
  // apart may come here.
  const auto left = [&](std::int64_t i) { return limit(request.leftLimits[i], cells.left[i]); };
  const auto right = [&](std::int64_t i) { return limit(request.rightLimits[i], cells.right[i]); };
  if (task.nx > 2 * groupPieces) {
    std::int64_t groups = 0;
    for (std::int64_t i = 0; i < request.count; ++i) groups += groupsBetween(left(i).piece, right(i).piece);
    // Decided before the first result is written, so the request can still go the long way
    // unchanged.
    if (groups > task.nx / groupPieces) return false;
  }
  const auto integrate = [&](auto functions) {
    const std::int64_t n = request.count;
    // For a single function both layouts coincide. With the constant 1 this is known at compile
    // time and the step becomes 1.
    const bool byFunction = functions == 1 || request.isByFunction();
    const std::int64_t step = byFunction ? 1 : functions;
    for (std::int64_t j = 0; j < functions; ++j) {
      f.take(task, j);
      T* const results = request.results + (byFunction ? j * n : j);
      for (std::int64_t i = 0; i < n; ++i) results[i * step] = between(f, nullptr, left(i), right(i));
    }
  };
  // A constant saves a tenth of the time.
  functionCount(task) == 1 ? integrate(std::integral_constant<int, 1>{}) : integrate(functionCount(task));
  return true;
}

// Few evenly spaced limits take less time when they are listed first. (Even two: the second may miss the one
// that was given by a rounding.) Not inlined, since others would wait for it.
template <class T>
[[gnu::noinline]] void listLimits(Request<T>& request, T (&rooms)[2][mostListed]) {
  const auto list = [&](const T*& limits, std::int64_t& hint, T* room) {
    // Clearing the hint makes the limits count as an ordinary list from here on, which is what
    // lets integrate() take the short way afterwards.
    limits = Sites<T>(limits, request.count, hint & DFSitesUniform).at(0, request.count, room), hint = 0;
  };
  list(request.leftLimits, request.leftSearch.siteHint, rooms[0]);
  list(request.rightLimits, request.rightSearch.siteHint, rooms[1]);
}

// The checks come in a fixed order and return the first failure, before any result is written.
template <class T>
std::int32_t integrate(Request<T>&& request) {
  const DFTask& task = request.task;
  Kind kind;
  Method left, right;
  // Told whether the callbacks cover everything, since then the task's own pieces are not used.
  if (std::int32_t status = kindOf(task, request.callersAlone(), kind); status < 0) return status;
  if (kind == Kind::lookup) return DFStatusBadType;
  if (std::int32_t status = chooseMethod(task, request.leftSearch, left); status < 0) return status;
  if (std::int32_t status = chooseMethod(task, request.rightSearch, right); status < 0) return status;
  switch (request.resultHint) {
    case DFStorageNoHint:
    case DFResultsByOutput:
    case DFResultsByFunction:
    case DFStoragePerFunction:
      break;
    default:
      return DFStatusBadIntegralHint;
  }
  if (!request.callersAlone())
    if (std::int32_t status = checkStorage(task, kind); status < 0) return status;
  // A negative count is treated as no pairs at all.
  request.count = std::max<std::int64_t>(request.count, 0);

  // Declared here because the request may point into it until the last result is written.
  T rooms[2][mostListed];
  if ((request.leftSearch.siteHint | request.rightSearch.siteHint) & DFSitesUniform &&
      request.count <= mostListed) [[unlikely]]
    listLimits(request, rooms);

  // Results that take the place of limits are written when all limits of a block have been read.
  const auto isApart = [&, end = request.results + request.count * functionCount(task)](const T* limits) {
    // Ranges that only touch are apart. With 10 pairs and 2 functions the results take 20 places,
    // and limits that begin at the 21st do not overlap them.
    return end <= limits || limits + request.count <= request.results;
  };
  // Evaluated after listLimits, so up to 8 evenly spaced limits may qualify too. Callbacks are
  // excluded because integrateFew does not split an integral into parts.
  const bool isFew = request.count > 0 && request.count < few &&
                     !((request.leftSearch.siteHint | request.rightSearch.siteHint) & DFSitesUniform) &&
                     !request.hasCallbacks() && byBuckets(left) && byBuckets(right) &&
                     isApart(request.leftLimits) && isApart(request.rightLimits);
  // Left unset unless isFew holds, and passed on only then.
  FewCells cells;
  if (isFew) findFew(request, left, right, cells);
  // The argument only carries the type of the pieces, so none are constructed before the way is
  // chosen.
  const auto run = [&]<class Pieces>(std::type_identity<Pieces>) {
    // When integrateFew declines, the long way takes over with the cells already found.
    if (isFew && integrateFew<Pieces>(request, cells)) return std::int32_t{DFStatusOk};
    return integrateMany<Pieces>(request, left, right, isFew ? &cells : nullptr);
  };
  // The number is that of the coefficients of a piece, one more than its degree: 2 for linear, 4
  // for cubic.
  switch (kind) {
    case Kind::linear:
      return run(std::type_identity<Polynomials<T, 2>>{});
    case Kind::quadratic:
      return run(std::type_identity<Polynomials<T, 3>>{});
    case Kind::cubic:
      return run(std::type_identity<Polynomials<T, 4>>{});
    case Kind::knots:
      return run(std::type_identity<KnotPieces<T>>{});
    case Kind::general:
      return run(std::type_identity<Polynomials<T, 0>>{});
    default:
      return run(std::type_identity<Steps<T>>{});
  }
}

}  // namespace
}  // namespace fit

using namespace fit;

// The null check must come before the task is bound to a reference. One search callback serves
// both sides, each with its own hint and data hint. The unnamed argument is not used.
std::int32_t zyn_df_kernel_dDFIntegrate1D(
    const DFTask* task, std::int64_t, std::int64_t n, const double* left_limits, std::int64_t left_hint,
    const double* right_limits, std::int64_t right_hint, const double* left_data_hint,
    const double* right_data_hint, double* results, std::int64_t result_hint, dDFIntegrCallback* left,
    void* left_params, dDFIntegrCallback* right, void* right_params, dDFIntegrCallback* inside,
    void* inside_params, dDFSearchCallback* search, void* search_params, const zyn_threading* threading) {
  if (!task) return DFStatusNoTask;
  return integrate(
      Request<double>(*task, n, left_limits, right_limits, {left_hint, left_data_hint, search, search_params},
                      {right_hint, right_data_hint, search, search_params}, results, result_hint,
                      {left, left_params}, {right, right_params}, {inside, inside_params}, threading));
}

// As for double, with the float callbacks and limits.
std::int32_t zyn_df_kernel_sDFIntegrate1D(
    const DFTask* task, std::int64_t, std::int64_t n, const float* left_limits, std::int64_t left_hint,
    const float* right_limits, std::int64_t right_hint, const float* left_data_hint,
    const float* right_data_hint, float* results, std::int64_t result_hint, sDFIntegrCallback* left,
    void* left_params, sDFIntegrCallback* right, void* right_params, sDFIntegrCallback* inside,
    void* inside_params, sDFSearchCallback* search, void* search_params, const zyn_threading* threading) {
  if (!task) return DFStatusNoTask;
  return integrate(
      Request<float>(*task, n, left_limits, right_limits, {left_hint, left_data_hint, search, search_params},
                     {right_hint, right_data_hint, search, search_params}, results, result_hint,
                     {left, left_params}, {right, right_params}, {inside, inside_params}, threading));
}
