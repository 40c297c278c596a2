// What a user would write instead of a call: plain loops, compiled for this machine and with sums in any
// order.
#pragma once
#include <cstdint>

namespace plain {

// Of p variables with n values each, which stand variable after variable (rows) or observation after
// observation. The variances need the means, and the covariances, a full matrix of which only one triangle is
// written, too.
template <class T>
void means(const T* x, std::int64_t p, std::int64_t n, bool rows, T* mean);
template <class T>
void variances(const T* x, std::int64_t p, std::int64_t n, bool rows, const T* mean, T* variance);
template <class T>
void covariances(const T* x, std::int64_t p, std::int64_t n, bool rows, const T* mean, T* covariance);

}  // namespace plain
