// The single methods under their exported names.
#include <limits>

#include "fit/search/cells.hpp"

namespace fit {
namespace {

// Callers may leave rubbish in the arguments that their method does not read.
template <class T>
Search<T> fromArguments(Method method, const T* x, std::int64_t nx, T parameter, const DFBucket* buckets,
                        SearchCallback<T>* callback, void* params, void* library_params) {
  Search<T> search = {.method = method, .x = x, .nx = nx, .parameter = parameter};
  // Only the hybrid method reads the table, so the sorted names search with `buckets` null even if
  // one is passed. The branch also guards x[nx - 1], which a uniform partition, given by its two
  // ends, need not have.
  if (method == Method::hybrid && buckets) {
    search.buckets = buckets;
    // The last bucket that holds a piece: those behind are for the last breakpoint alone.
    std::int64_t end = bucketOf(x[nx - 1], x[0], parameter, std::numeric_limits<std::int32_t>::max());
    while (end > 0 && buckets[end].lower == nx - 1) --end;
    // Kept as T because placeOf clamps in T before the cast. If the last breakpoint falls into
    // bucket 16, and entry 16 begins at nx - 1 but entry 15 does not, the limit is 15.
    search.lastBucket = static_cast<T>(end);
  }
  search.callback = callback, search.callbackParameters = params, search.libraryParameters = library_params;
  return search;
}

// `bound` goes in and out for the sorted method alone, so that a run of ascending sites may be cut
// into several calls. The other methods start from 0 and leave the pointer unread, so it may be
// null for them. A negative n counts as 0.
template <class T, class Bound, class Cell>
std::int32_t searchIn(const Search<T>& search, std::int64_t n, const T* sites, Bound* bound, Cell* cells,
                      std::int32_t* final) {
  const bool sorted = search.method == Method::sorted;
  std::int64_t carried = sorted ? *bound : 0;
  const std::int32_t status = findCells(search, sites, std::max<std::int64_t>(n, 0), carried, cells, final);
  // Written back whatever the status is.
  if (sorted) *bound = static_cast<Bound>(carried);
  return status;
}

// The plain names choose the width of the cells by flags.
template <class T>
std::int32_t searchIn(const Search<T>& search, std::int64_t n, const T* sites, std::int64_t* bound,
                      void* cells, std::int32_t* final, std::int32_t flags) {
  // Only the two low bits count: flags 2 and 6 give cells of 32 bits, 0, 1 and 3 give 64. The
  // bound has 64 bits either way. Without `flags` the calls reach the template above, not this
  // one.
  return (flags & 3) == 2 ? searchIn(search, n, sites, bound, static_cast<std::int32_t*>(cells), final)
                          : searchIn(search, n, sites, bound, static_cast<std::int64_t*>(cells), final);
}

}  // namespace
}  // namespace fit

using namespace fit;

// Flat: where g++ leaves the choice of the method to run time, a single site takes up to a third longer.
#define EXPORT_SEARCHER(Name, T, Callback, Bound, Cell, method, ...)                                       \
  [[gnu::flatten]] std::int32_t Name(                                                                      \
      std::int64_t nx, const T* x, std::int64_t n, const T* sites, Bound* bound, T parameter, const void*, \
      std::int64_t, const DFBucket* buckets, Cell* cells, [[maybe_unused]] std::int32_t flags,             \
      Callback* callback, void* params, void* library_params, std::int32_t* is_final) {                    \
    return searchIn(fromArguments(method, x, nx, parameter, buckets, callback, params, library_params), n, \
                    sites, bound, cells, is_final __VA_OPT__(, ) __VA_ARGS__);                             \
  }
// The plain name hands `flags` on as a last argument and so reaches the searchIn that picks the
// width; the other three leave it out and carry the width in their types. The names are pasted
// together: d and Uniform give zyn_df_kernel_dDFUniformSearch1D.
#define EXPORT_METHOD(type, T, Name, method)                                                               \
  EXPORT_SEARCHER(zyn_df_kernel_##type##DF##Name##Search1D, T, type##DFSearchCallback, std::int64_t, void, \
                  method, flags)                                                                           \
  EXPORT_SEARCHER(zyn_df_kernel_##type##DF##Name##Search1D32, T, type##DFSearchCallback, std::int32_t,     \
                  std::int32_t, method)                                                                    \
  EXPORT_SEARCHER(zyn_df_kernel_##type##DF##Name##Search1D64, T, type##DFSearchCallback, std::int64_t,     \
                  std::int64_t, method)                                                                    \
  EXPORT_SEARCHER(zyn_df_kernel_##type##DF##Name##Search1D64Pack, T, type##DFSearchCallback, std::int64_t, \
                  std::int64_t, method)
// Seven methods with four names each make 28 functions for a type. Method::given gets none.
#define EXPORT_METHODS(type, T)                              \
  EXPORT_METHOD(type, T, Uniform, Method::uniform)           \
  EXPORT_METHOD(type, T, QuasiUniform, Method::quasiUniform) \
  EXPORT_METHOD(type, T, Sorted, Method::sorted)             \
  EXPORT_METHOD(type, T, Peak, Method::peak)                 \
  EXPORT_METHOD(type, T, Hybrid, Method::hybrid)             \
  EXPORT_METHOD(type, T, UserDef, Method::callback)          \
  EXPORT_METHOD(type, T, UniUserDef, Method::uniformCallback)

EXPORT_METHODS(d, double)
EXPORT_METHODS(s, float)
