// The search entries: blocks of sites on the calling thread, or shares of them on the caller's threads.
#include <limits>

#include "common/threading.hpp"
#include "fit/common/partition.hpp"
#include "fit/search/plan.hpp"

namespace fit {
namespace {

constexpr std::int64_t blockLength = 128;
constexpr std::int64_t smallRequest = 32;  // fewer sites never leave the calling thread

// The sites begin .. end - 1 as one run. The callback is asked for whole blocks, and then for the rest, be it
// empty. What it wrote for a block on which it failed stays here.
template <class T, class Cell>
std::int32_t searchRun(const Search<T>& search, const Sites<T>& sites, std::int64_t begin, std::int64_t end,
                       Cell* cells) {
  T room[blockLength];
  std::int64_t answers[blockLength];
  std::int32_t final[blockLength];
  for (std::int64_t bound = 0;; begin += blockLength) {
    const std::int64_t count = std::min(end - begin, blockLength);
    const T* const t = sites.at(begin, count, room);
    std::int32_t status = DFStatusOk;
    if (search.callback) {
      status = findCells(search, t, count, bound, answers, final);
      if (status >= 0) std::copy_n(answers, count, cells + begin);
    } else {
      findCells(search, t, count, bound, cells + begin, final);
    }
    if (status < 0 || count < blockLength) return status;
  }
}

struct Split {
  std::int64_t tasks = 0, share = 0;  // sites of each task
};

// Where threads pay, by method. The sites that the tasks leave over are the calling thread's.
template <class T>
Split splitSites(Method method, std::int64_t n, std::int64_t nx, std::int64_t threads) {
  constexpr bool isDouble = sizeof(T) == sizeof(double);
  if (threads < 2) return {};
  bool pays = false;
  switch (method) {
    case Method::uniform:
      pays = n > 1000;
      break;
    case Method::quasiUniform:
      pays = n > 300 || (n > 150 && (nx >= 600 || (nx >= 40 && threads >= 4)));
      break;
    case Method::sorted:
      pays = n > 3000;
      break;
    case Method::peak:
      pays = n > 1200 || nx > 1200;
      break;
    case Method::hybrid: {
      const std::int64_t length = isDouble ? 128 : 32, blocks = n / length;
      if (nx <= (isDouble ? 8 : 32)) return {};
      if (n <= (threads == 2 ? 300 : threads <= 4 ? 600 : 1200)) return {};
      return {std::min(blocks, threads), blocks / threads * length};
    }
    default:  // callbacks are asked one after the other
      break;
  }
  return pays ? Split{threads, n / threads} : Split{};
}

template <class T, class Cell>
std::int32_t searchAll(Search<T>& search, const Sites<T>& sites, std::int64_t n, Cell* cells,
                       const zyn_threading* services) {
  const Split split =
      n < smallRequest ? Split{} : splitSites<T>(search.method, n, search.nx, threadCount(services));
  search.useOrder(sites.ascending());
  if (split.tasks > 0)
    runTasks(services, split.tasks, split.tasks, [&](std::int64_t task, std::int64_t) {
      searchRun(search, sites, task * split.share, (task + 1) * split.share, cells);
    });
  return searchRun(search, sites, split.tasks * split.share, n, cells);
}

// Without blocks. (Not inlined, since many sites would wait for the registers that it needs.)
template <class T>
[[gnu::noinline]] std::int32_t searchFew(const Search<T>& search, std::int64_t n, const T* sites, void* cells,
                                         bool wide) {
  if (wide)
    cells::findAlone(search, sites, n, static_cast<std::int64_t*>(cells));
  else
    cells::findAlone(search, sites, n, static_cast<std::int32_t*>(cells));
  return DFStatusOk;
}

template <class T>
std::int32_t search(const DFTask* task, std::int64_t n, const T* sites, const SearchRequest<T>& request,
                    void* cells, const zyn_threading* services) {
  if (!task) return DFStatusNoTask;
  Method method;
  if (const std::int32_t status = chooseMethod(*task, request, method); status < 0) return status;
  if (!task->int_width && task->nx > std::numeric_limits<std::int32_t>::max()) return DFStatusBadNx;

  Search<T> search = planSearch(*task, request, method);
  if (n < smallRequest && byBuckets(method) && request.siteHint != DFSitesUniform)
    return searchFew(search, n, sites, cells, task->int_width);
  n = std::max<std::int64_t>(n, 0);
  // A larger request compares a short partition breakpoint by breakpoint, where a NaN exceeds them all.
  if (n >= smallRequest && task->nx <= (sizeof(T) == sizeof(double) ? 8 : 32)) search.cellOfNaN = task->nx;
  const Sites<T> all(sites, n, request.siteHint == DFSitesUniform);
  return task->int_width ? searchAll(search, all, n, static_cast<std::int64_t*>(cells), services)
                         : searchAll(search, all, n, static_cast<std::int32_t*>(cells), services);
}

}  // namespace
}  // namespace fit

using namespace fit;

std::int32_t zyn_df_kernel_dDFSearch1D(const DFTask* task, std::int64_t, std::int64_t n, const double* sites,
                                       std::int64_t site_hint, const double* data_hint, void* cells,
                                       dDFSearchCallback* callback, void* params,
                                       const zyn_threading* threading) {
  return search<double>(task, n, sites, {site_hint, data_hint, callback, params}, cells, threading);
}

std::int32_t zyn_df_kernel_sDFSearch1D(const DFTask* task, std::int64_t, std::int64_t n, const float* sites,
                                       std::int64_t site_hint, const float* data_hint, void* cells,
                                       sDFSearchCallback* callback, void* params,
                                       const zyn_threading* threading) {
  return search<float>(task, n, sites, {site_hint, data_hint, callback, params}, cells, threading);
}
