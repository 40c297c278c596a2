/*
 * Offers the selection and sorting templates for doubles and floats as plain functions, which work
 * in place on the caller's array.
 */
#include "stats/util/sort.hpp"

#include "zyn_stats.h"

using namespace stats;

double __ebodQSortSelect(std::int64_t n, double* a, std::int64_t k) {
  return quickSelect(Strided<double>{a, 1}, n, k);
}
float __ebosQSortSelect(std::int64_t n, float* a, std::int64_t k) {
  return quickSelect(Strided<float>{a, 1}, n, k);
}

std::int32_t __ebodQSort(std::int64_t n, double* a) {
  quickSort(Strided<double>{a, 1}, n);
  return 0;
}
std::int32_t __ebosQSort(std::int64_t n, float* a) {
  quickSort(Strided<float>{a, 1}, n);
  return 0;
}

// Element i is a[i * stride]: the stride counts elements, and those in between keep their values.
std::int32_t __ebodQSortStep(std::int64_t n, double* a, std::int64_t stride) {
  quickSort(Strided<double>{a, stride}, n);
  return 0;
}
std::int32_t __ebosQSortStep(std::int64_t n, float* a, std::int64_t stride) {
  quickSort(Strided<float>{a, stride}, n);
  return 0;
}
