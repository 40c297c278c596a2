// Distributions whose inverse is a logarithm: with E = -ln u, a + beta times
//   exponential E, Gumbel ln E, Laplace +-E, Rayleigh sqrt(E), Weibull E^(1 / alpha)
#include "rng/distributions/frame.hpp"

namespace rng {
namespace {

constexpr std::int32_t block = 1024;

// Turns r = ln u, which is at most 0, into a + beta * E. With u = 0.5, a = 2 and beta = 3 this is
// 2 + 0.693 * 3 = 4.079. The limit a is for a logarithm that rounding left slightly above 0.
template <class T>
void stretchNegative(std::int32_t n, T* r, T a, T beta) {
  each(n, [=](std::int32_t k) { r[k] = atLeast(a, a - r[k] * beta); });
}
template <class T>
void negate(std::int32_t n, T* r) {
  for (std::int32_t k = 0; k < n; ++k) r[k] = -r[k];
}

// Works in place. After a failed draw r holds no logarithms, so callers must look at the status
// before they go on.
template <class T>
std::int32_t drawLogarithms(StreamHeader* stream, std::int32_t n, T* r) {
  const std::int32_t status = draw(stream, n, r);
  if (status >= 0) apply(Kernels<T>::ln, n, r, r);
  return status;
}

template <class T>
std::int32_t exponential(StreamHeader* stream, std::int32_t n, T* r, T a, T beta) {
  if (n <= 0) return 0;
  return quietly(answerAll<T>, n, [=](std::int32_t n) {
    const std::int32_t status = drawLogarithms(stream, n, r);
    if (status >= 0) stretchNegative(n, r, a, beta);
    return status;
  });
}

template <class T>
std::int32_t gumbel(StreamHeader* stream, std::int32_t n, T* r, T a, T beta) {
  if (n <= 0) return 0;
  return quietly(answerAll<T>, n, [=](std::int32_t n) {
    const std::int32_t status = drawLogarithms(stream, n, r);
    if (status < 0) return status;
    // Leaves E itself, held to 0 or more, since the second logarithm has no value for a negative
    // number. For u = 0.5, E is 0.693 and ln E is -0.367.
    stretchNegative(n, r, T{0}, T{1});
    apply(Kernels<T>::ln, n, r, r);
    for (std::int32_t k = 0; k < n; ++k) r[k] = r[k] * beta + a;
    return status;
  });
}

// The second number of a pair tells the side.
template <class T>
void chooseSides(std::int32_t n, const T* pairs, T* r, T a, T beta) {
  // r still holds ln u, so the factor -beta leads above a and beta below it. With a = 0 and beta =
  // 1 the pair (0.5, 0.3) gives 0.693 and (0.5, 0.8) gives -0.693.
  each(n,
       [=](std::int32_t k) { r[k] = a + (pairs[2 * k + 1] <= static_cast<T>(0.5) ? -beta : beta) * r[k]; });
}
template <class T>
std::int32_t laplace(StreamHeader* stream, std::int32_t n, T* r, T a, T beta) {
  if (n <= 0) return 0;
  return quietly(answerAll<T>, n, [=](std::int32_t n) {
    return inParts<block>(n, [&](std::int64_t start, auto m) {
      // Each result takes two uniform numbers, twice what r can hold, hence the buffer and the
      // parts.
      T pairs[2 * m.most];
      const std::int32_t status = draw(stream, 2 * m, pairs);
      if (status < 0) return status;
      T* const now = r + start;
      // The logarithm needs its numbers side by side; the second of each pair stays behind for
      // chooseSides.
      for (std::int32_t k = 0; k < m; ++k) now[k] = pairs[2 * k];
      apply(Kernels<T>::ln, m, now, now);
      chooseSides(m, pairs, now, a, beta);
      return status;
    });
  });
}

template <class T>
std::int32_t rayleigh(StreamHeader* stream, std::int32_t n, T* r, T a, T beta) {
  if (n <= 0) return 0;
  return quietly(answerSingularity<T>, n, [=](std::int32_t n) {
    const std::int32_t status = drawLogarithms(stream, n, r);
    if (status < 0) return status;
    // Must come before the root. No factor 2 stands under it: for the length of two normal numbers
    // of deviation sigma, beta has to be sigma * sqrt(2).
    negate(n, r);
    roots(n, r);
    stretch(n, r, a, beta);
    return status;
  });
}

template <class T>
std::int32_t weibull(StreamHeader* stream, std::int32_t n, T* r, T alpha, T a, T beta) {
  if (n <= 0) return 0;
  return quietly(answerSingularity<T>, n, [=](std::int32_t n) {
    const std::int32_t status = drawLogarithms(stream, n, r);
    if (status < 0) return status;
    negate(n, r);
    // With alpha = 1 the power would change nothing. With alpha = 2 and u = 0.5 it is 0.693^0.5 =
    // 0.833, as in rayleigh.
    if (alpha != 1) callKernel(Kernels<T>::powx, Kernels<T>::fast, n, r, 1 / alpha, r);
    stretch(n, r, a, beta);
    return status;
  });
}

}  // namespace
}  // namespace rng

// T is deduced from r, a and beta together, so the three must agree in type within each entry.
#define ENTRY(name, function)                                                                          \
  std::int32_t _ebodRng##name(std::int32_t, StreamHeader* stream, std::int32_t n, double* r, double a, \
                              double beta) {                                                           \
    return rng::function(stream, n, r, a, beta);                                                       \
  }                                                                                                    \
  std::int32_t _ebosRng##name(std::int32_t, StreamHeader* stream, std::int32_t n, float* r, float a,   \
                              float beta) {                                                            \
    return rng::function(stream, n, r, a, beta);                                                       \
  }
ENTRY(Exponential, exponential)
ENTRY(Gumbel, gumbel)
ENTRY(Laplace, laplace)
ENTRY(Rayleigh, rayleigh)

std::int32_t _ebodRngWeibull(std::int32_t, StreamHeader* stream, std::int32_t n, double* r, double alpha,
                             double a, double beta) {
  return rng::weibull(stream, n, r, alpha, a, beta);
}
std::int32_t _ebosRngWeibull(std::int32_t, StreamHeader* stream, std::int32_t n, float* r, float alpha,
                             float a, float beta) {
  return rng::weibull(stream, n, r, alpha, a, beta);
}
