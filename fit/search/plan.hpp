// How the sites of a call are searched: from what the task knows of its partition, and the caller of the
// sites.
#pragma once
#include "fit/search/cells.hpp"
#include "fit/task/task.hpp"

namespace fit {

template <class Function>
struct Own {  // a function of the caller's, if any
  Function* function;
  void* parameters;
};

template <class T>
struct SearchRequest {
  std::int64_t siteHint;
  // Null, or an array whose entry 1 names the kind of hint. Entry 4, the peak cell, is read for
  // the peak kind alone.
  const T* dataHint;
  SearchCallback<T>* callback = nullptr;
  void* parameters = nullptr;
};

// The first match wins: a callback, then what the task knows of its partition, then sorted sites.
// A data hint is looked at only after these, so on a uniform partition a bad one goes unnoticed.
// On refusal `method` stays unset, and the caller must return before reading it.
template <class T>
[[gnu::always_inline]] inline std::int32_t chooseMethod(const DFTask& task, const SearchRequest<T>& request,
                                                        Method& method) {
  const bool uniform = task.x_hint == DFPartitionUniform;
  const T* const hint = request.dataHint;
  if (request.callback)
    method = uniform ? Method::uniformCallback : Method::callback;
  else if (uniform)
    method = Method::uniform;
  else if (task.x_hint == DFPartitionQuasiUniform)
    method = Method::quasiUniform;
  else if (request.siteHint == DFSitesSorted)
    method = Method::sorted;
  else if (!hint || hint[1] == T(DFDataHintNone))
    method = Method::hybrid;
  else if (hint[1] == T(DFDataHintPeak) && hint[4] >= 0 && hint[4] <= static_cast<T>(task.nx))
    method = Method::peak;
  else
    return DFStatusBadDataHint;
  return DFStatusOk;
}

// Needs a method that chooseMethod accepted, since for the peak it reads dataHint[4] without
// asking again. A uniform partition from 0 to 10 with nx = 11 gets the parameter (11 - 1) / (10 -
// 0) = 1 cell per unit length.
template <class T>
[[gnu::always_inline]] inline Search<T> planSearch(const DFTask& task, const SearchRequest<T>& request,
                                                   Method method) {
  Search<T> search = {.method = method, .x = static_cast<const T*>(task.x), .nx = task.nx, .parameter = 0};
  search.callback = request.callback;
  search.callbackParameters = request.parameters;
  if (method == Method::peak)
    search.parameter = request.dataHint[4];
  else if (search.uniform() || method == Method::quasiUniform)  // beyond 2^24 cells a float cannot count them
    search.parameter = static_cast<T>(static_cast<double>(task.nx - 1) / (search.last() - search.x[0]));
  else if (byBuckets(method))
    search.parameter = static_cast<T>(task.bucket_scale), search.buckets = task.buckets.data(),
    search.lastBucket = static_cast<T>(task.bucket_count);
  return search;
}

}  // namespace fit
