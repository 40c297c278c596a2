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
// to none. `rank` gets the number of variables without these. A covariance in double may be that of floats,
// whose own rounding counts as nothing.
template <class T>
std::int32_t invertInUnits(std::int64_t p, T* covariance, bool ofFloats, std::int64_t* rank = nullptr);
// Its answer for a covariance in floats that has too few digits, since a variable nearly follows from others
constexpr std::int32_t needsDoubles = 1;

}  // namespace stats
