// What a user would write instead of a call: plain loops, compiled for this machine alone and with sums in
// any order. Values stand variable after variable (rows) or observation after observation.
#pragma once
#include <cstdint>

namespace plain {

template <class T>
void variances(const T* x, std::int64_t p, std::int64_t n, bool rows, T* mean, T* variance);
// Those of variables j <= k, at k p + j
template <class T>
void covariances(const T* x, std::int64_t p, std::int64_t n, bool rows, T* mean, T* covariance);

}  // namespace plain
