// Rank test and inverse of covariance matrices, in place, on the lower triangle by columns.
#pragma once
#include <cstdint>

namespace stats {

// Lifts the diagonal a little when an eigenvalue is next to zero; negative when none is usable.
template <class T>
std::int32_t testRank(std::int64_t p, T* covariance);
template <class T>
std::int32_t invert(std::int64_t p, T* covariance);

// Both, with all variables in like units: the test takes a variance of a billionth for none, and would lift
// it. A variable that has none gets no part in the inverse.
template <class T>
std::int32_t invertInUnits(std::int64_t p, T* covariance);

}  // namespace stats
