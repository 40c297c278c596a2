// Rank test and inverse of covariance matrices, in place, on the lower triangle by columns.
#pragma once
#include <cstdint>

namespace stats {

// Lifts the diagonal a little when an eigenvalue is next to zero; negative when none is usable.
template <class T>
std::int32_t testRank(std::int64_t p, T* covariance);
template <class T>
std::int32_t invert(std::int64_t p, T* covariance);

// The inverse of any covariance, with all variables in like units: the test above takes a variance of a
// billionth for none. A variable that never changes has no part in it, and one that follows from others next
// to none. `rank` gets the number of variables without these.
template <class T>
std::int32_t invertInUnits(std::int64_t p, T* covariance, std::int64_t* rank = nullptr);

}  // namespace stats
